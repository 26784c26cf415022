#pragma once

#include "hotel/cashier/card_payments.h"
#include "ui/panels/dialog.h"

class Grid;
class QCheckBox;
class QLabel;

// Collects an amount by card, at the check-out and for all other payments. Uses amounts held on the guest's cards
// first, then takes a new payment for the rest. Payments that were made remain valid if the window is closed.
class CheckOutAccreditOnlineWnd : public AbstractWnd
{
    Q_OBJECT

public:
    struct CardPaymentRequest
    {
        static constexpr QLatin1String MemberCard{"M"}; // no amounts can be held for the account of a member card

        Account line;                              // the whole amount as one payment
        QString roomAndGuest{};                    // for notices, such as "703 Yang Jianguo"
        QString accntType = Accredit::StayAccount; // or MemberCard
        QList<Num> holdAccounts{};                 // other accounts whose held amounts can be used
        bool usesHoldsFirst = true;
        bool isForArticleSale = false; // then the caller posts the payments, together with the sale
        QString lineIdsToSettle{};     // "10001,10002"
    };
    // Calls `paid` with all payments that were made, usually one. Calls `failed` if no payment was made, or if an error
    // has ended the collection. The error text is empty if the user has closed the window. Without a payment code, does
    // nothing.
    static void collectFromHoldsAndCards(const CardPaymentRequest &bill, const Callback<QList<CardPayment>> &paid,
                                         const Callback<QString> &failed);

    // Returns the part of `remainingDue` that a held amount can pay.
    static Money capturableAmount(const Accredit &held, Money remainingDue)
    {
        return std::min(held.uncapturedAmount(), remainingDue);
    }

private:
    CheckOutAccreditOnlineWnd(const CardPaymentRequest &bill, const Callback<QList<CardPayment>> &paid,
                              const Callback<QString> &failed);
    void handleCloseRequest() override;
    void createLayout();
    void fetchHoldsAndStart();
    void confirmAndCaptureHold(const QVariant &row);
    void showHolds(const QList<Accredit> &newHolds);
    void showRemainingDue();
    void payWithNextHoldOrCard();
    void captureHold(int row);
    void chargeRemainingDueAsNewCardPayment();
    void recordOfflinePayment();
    QDateTime timestampOfNextPayment() const;
    void executeCardPayment(const CardPayment &payment, std::optional<int> capturedHoldRow = {});
    void setBusy(bool on);
    void handlePaymentSuccess(const CardPayment &payment);
    void handlePaymentFailure(const CardPaymentError &fault);
    void closeAndReportResult(const QString &error = {});

    const CardPaymentRequest bill;
    const Callback<QList<CardPayment>> onPaid;
    const Callback<QString> onPaymentFailed;
    QList<Accredit> holds;
    QList<CardPayment> collectedPayments;
    Money remainingDue;
    bool isBusy = false;
    bool hasUserPickedHold = false;      // by a double click; then the next payment doesn't start automatically
    Grid *dg, *dg1;                      // the held amounts, and the guests who may own the card
    QLabel *authAmountLB, *unDealAmount; // the sum of all held amounts, and the amount that is still due
    QLabel *busyLabel;
    QCheckBox *useCreditFinishFirst; // charges the held amounts before another card payment
    QPushButton *offBtn;             // records a card payment that was made without this program
    QPushButton *oneKeyBtn;          // charges the held amounts and the card
    QPushButton *cancelBtn;
};
