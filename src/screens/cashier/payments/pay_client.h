#pragma once

#include "app/window/module_area.h"
#include "hotel/cashier/article_sale.h"

class ActionBar;
class ActionList;
class FieldTable;
class Grid;
class ListView;
class NumericTextinput;
class PaymentForm;
class QLabel;
class SuggestDataInput;

// The screen for selling articles that are paid immediately. The earlier sales are listed beside the form, where they
// can be printed again or reversed. HistroyClient is the base class of all screens.
class PayClient : public HistroyClient
{
    Q_OBJECT

public:
    PayClient();
    void opened() override;
    void closed() override;
    void refresh() override;
    void confirmLeave(const Callback<> &leave) override;
    QString memberSearchPurpose() const override;

private:
    void createActions();
    QWidget *createSaleForm();
    void createOutletInputRow();
    void createArticleInputRow();
    void setEnteringSale(bool on);
    void tryStartNewSale(); // a current sale may have to be completed first
    void startNewSale();
    void refundAndDiscardEnteredSale();
    void refundCardsAndDiscardSale();
    void discardEnteredSale();
    void addPaymentsAndPostIfPaid(const QList<CardPayment> &payments);
    void handleLatePayment(const CardPayment &latePayment);
    void addArticle();
    void removeSelectedArticle();
    void applyArticleGridEdit();
    void showEnteredOrSelectedSale();
    void reloadClosedSales();
    void showSelectedSale();
    void handlePayWayChanged();
    void resetVoucherNumber(const CodeTransaction &paymentCode);
    void showNextVoucherNumber();
    bool completeAndValidateSale();
    void collectPaymentOrPostFullyPaidSale();
    void ensureNoPendingSaleAndCollectPayment();
    void collectPayment();
    enum PostingPurpose {
        CompleteSale,
        // Repeats a request that got no reply. If the sale is posted now, it stays posted. Otherwise, its payments are
        // refunded.
        CancelSale
    };
    void postSale(PostingPurpose purpose = CompleteSale);
    void assignVoucherNumbersAndPost(PostingPurpose purpose);
    void sendSalePostingRequest(PostingPurpose purpose);
    void handleSalePosted(const QString &settlement);
    void handlePostingFault(Fault fault, PostingPurpose purpose);
    void printSaleReceipt(const QString &settlement);
    void reverseSale(const ArticleSale &closedSale, const Callback<> &done);
    void sendSaleReversal(const QString &settlement, const Callback<> &done);

    bool isEnteringSale = false;
    bool isAwaitingReply = false;      // from the card terminal, or from the server that posts the sale
    ArticleSale enteredOrSelectedSale; // the user is entering it, or has selected it in the list of closed sales
    // Set from the first attempt to post the sale until its outcome is known. The server recognises a repeated request
    // by this timestamp.
    QDateTime postingStartedAt;
    QString shownPaymentMethodCode; // the payment code for which the voucher number is shown
    StaleReplyFilter latestVoucherNumberRequest;

    SuggestDataInput *businessPro, *article; // the outlet, such as a shop, and one of its articles
    NumericTextinput *quantity;
    QWidget *outletInputRow, *articleInputRow;
    Grid *dg; // the articles of the sale
    FieldTable *fields;
    PaymentForm *payment;
    QLabel *sumEditDg, *paidLabel; // the total, and what was paid
    QPushButton *okBtn, *cancelBtn;
    ListView *closedSaleList; // the earlier sales, which are paid and posted
    ActionList *actions;
    ActionBar *actionBar;
};
