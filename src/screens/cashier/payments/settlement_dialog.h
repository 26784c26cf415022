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
        QString defaultPayWay{}; // code of the preselected payment method; if empty, the usual one
        bool isCheckOut() const;
    };
    // `settledOrUnknown` receives the accounts that check out. It is also called if the server's reply was lost, so
    // that the outcome is unknown. `refreshFolio` is called after each payment, and when the bill may have changed in
    // another way. It receives the lines to select in the folio.
    SettlementDialog(const Bill &bill, const Callback<QList<Num>> &settledOrUnknown,
                     const Callback<QList<Num>> &refreshFolio);

    // Asks the user the questions that the server returns for a check-out of these rooms. `rooms` contains one account
    // for each room. If `notice` is set, it is displayed too, and Enter doesn't confirm the dialog.
    static void confirmCheckOut(const ShownFolio &view, const QList<Num> &rooms, const CompletionHandler &proceed,
                                const QString &notice = {});

private:
    void handleCloseRequest() override;
    void createLayout();
    void addRooms(QVBoxLayout *column);
    FolioOperationParameters createSettlementParameters() const;
    FMasterDto payer() const;
    QList<Num> selectedGuestAccounts() const;
    QList<Num> departingAccounts() const;
    bool settlesWholeBill() const { return lineIdsToSettle.isEmpty(); }
    // Fetches the balance and shows it. If the last payment has covered the rest, settles the bill. `payIfUnchanged` is
    // only passed right before a payment. It is called if the balance is still the same as on the screen.
    void fetchBalance(const std::function<void()> &payIfUnchanged = {});
    // The steps of fetchBalance().
    void fetchTotalsIfLinesAreOpen(const QList<Account> &openLines, const std::function<void()> &payIfUnchanged);
    void fetchTotals(const std::function<void()> &payIfUnchanged);
    Callback<Fault> createBalanceFaultHandler(const std::function<void()> &payIfUnchanged);
    void showBalanceError(const QString &error);
    void showTotals(Money charged, Money received);
    void showBalanceAndContinue(const QString &sums, const std::function<void()> &payIfUnchanged);
    void showAmountDue(Money due, bool hasChangedBeforePayment);
    QString amountDueNote(Money due, bool hasChangedBeforePayment) const;
    void updatePaymentFields(Money due, bool hasChangedBeforePayment);

    void submitPaymentOrSettle();
    void confirmCheckOutOfSelectedRooms();
    void submitPayment();
    void handlePaid(const QList<Num> &postedLineIds);
    void handlePaymentFailure(const QString &error);
    void setPayingOrSettling(bool isInProgress);
    bool isPayingOrSettling() const;
    void settleOrCheckOut();
    void handleSettlementFault(const Fault &fault);
    void allowPaymentAfterFailure(const QString &error);
    void closeAfterSettlement(Num settlement);
    void handleLatePayment(const CardPayment &late);
    QString paidButDeselectedRoomsText() const;
    void showNote(const QString &text);

    const Bill bill;
    const Callback<QList<Num>> onSettledOrUnknown;
    const Callback<QList<Num>> refreshFolio;
    // Set if all selected lines belong to one guest. Payments are then posted to this guest.
    const std::optional<FMasterDto> guestOwningAllLines;
    QList<Num> lineIdsToSettle; // empty if the whole bill is settled
    // If the user can select rooms: the accounts for which they have confirmed the check-out.
    QList<Num> confirmedCheckOutAccounts;
    QWidget *roomSelectionWidget;
    QList<QCheckBox *> roomCheckBoxes;
    TextLabel *charge, *pay, *owedLabel; // the totals: charges, payments, and what is still due
    QLabel *noteLabel;
    PaymentForm *payment;
    QCheckBox *printBillCheckBox;
    QPushButton *okBtn, *cancelBtn;
    std::optional<Money> balance; // unset until the server has returned it
    // If the last payment has covered the rest, the bill is settled automatically. If that fails, the amount is unset,
    // so that the user decides about the next attempt.
    Money lastPaidAmount;
    QMap<Num, Money> paidAmountsByAccount; // payments made in this window
    // Set if a part of the last payment was posted, but the rest has failed. Shown together with the new balance.
    QString errorAfterPartialPayment;
    bool hasPaymentFailed = false;    // at least once since the window was opened
    bool mayAlreadyBeSettled = false; // by this window or by a colleague; the caller then reloads the folio
    // The last request to settle the bill got no reply. If the lines are found to be settled, this request may have
    // done it, and not a colleague.
    bool isSettleReplyLost = false;
    StaleReplyFilter latestBalanceRequest;
};
