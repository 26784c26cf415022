#pragma once

#include "hotel/folio/folio_operation_parameters.h"
#include "hotel/folio/shown_folio.h"
#include "ui/panels/completion_handler.h"
#include "ui/panels/dialog.h"

struct CardPayment;
class PaymentForm;
class QLabel;
class TextLabel;
class QCheckBox;
class QVBoxLayout;

// The window that settles a bill: for one room, for linked rooms or for selected folio lines. The user can combine
// several payments. As soon as nothing is due, the bill is settled automatically.
class SettlementDialog : public AbstractWnd
{
    Q_OBJECT

public:
    struct Bill
    {
        const char *title;
        FMasterDto stay; // receives the payments, unless only other rooms are settled
        QList<ShownFolio::RoomAccount> rooms;
        QList<AccountTransRmDto> selectedLines{}; // settles only these lines, without a check-out
        bool canSelectRooms = false;
        QString defaultPayWay{};
        bool isCheckOut() const;
    };
    // `paid` is called after each payment. `settled` receives the accounts that check out. It is also called if the
    // server's reply was lost, so that the outcome is unknown.
    SettlementDialog(const Bill &bill, const Callback<QList<Num>> &settled, const Callback<QList<Num>> &paid);

    // Asks the user the questions that the server returns for a check-out of these rooms. If `notice` is set, it is
    // displayed too, and Enter doesn't confirm the dialog.
    static void confirmCheckOut(const ShownFolio &view, const QList<Num> &rooms, const CompletionHandler &proceed,
                                const QString &notice = {});

private:
    void handleCloseRequest() override;
    void addRooms(QVBoxLayout *column);
    FolioOperationParameters createSettlementParameters() const;
    FMasterDto payer() const;
    QList<Num> selectedGuestAccounts() const;
    QList<Num> departingAccounts() const;
    void fetchBalance(const std::function<void()> &proceed = {});
    void showBalanceOrSettle(const QString &sums, const std::function<void()> &proceed);
    void submitPaymentOrSettle();
    void setPaymentInProgress(bool isInProgress);
    void settleOrCheckOut();
    void closeAfterSettlement(Num number);
    void handleLatePayment(const CardPayment &late);
    QString paidButDeselectedRoomsText() const;
    void showNote(const QString &text);

    const Bill bill;
    const Callback<QList<Num>> onSettled;
    const Callback<QList<Num>> onEachPayment;
    const std::optional<FMasterDto>
        guestOwningAllLines; // the guest who owns `bill.selectedLines`, and to whom payments are posted
    QList<Num> lineIdsToSettle;
    QList<Num>
        confirmedCheckOutAccounts; // accounts for which the check-out was confirmed, if the user can select rooms
    QWidget *roomSelectionWidget;
    QList<QCheckBox *> roomCheckBoxes;
    TextLabel *charge, *pay, *owedLabel;
    QLabel *noteLabel;
    PaymentForm *payment;
    QCheckBox *printBillCheckBox;
    QPushButton *okBtn, *cancelBtn;
    std::optional<Money> balance;          // unset until the server has returned it
    Money lastPaidAmount;                  // unset if settling has failed afterwards
    QMap<Num, Money> paidAmountsByAccount; // payments made in this window
    bool hasPaymentFailed = false;
    bool isOutcomeUnknown = false;  // the bill may have been settled, by this window or a colleague
    bool isSettleReplyLost = false; // the reply to the last request to settle the bill was lost
    StaleReplyFilter latestBalanceRequest;
};
