#pragma once

#include "hotel/folio/folio_request.h"
#include "hotel/stay/stay.h"
#include "ui/panels/completion_handler.h"
#include "ui/panels/dialog.h"

struct CardPayment;
struct FolioView;
class PaymentForm;
class QLabel;
class TextLabel;
class QCheckBox;

// One bill: of a room, of all that are linked, of some of them, or of chosen lines. It is paid in as many ways as it
// takes, and settled as soon as nothing is owed.
class SettlementPanel : public AbstractWnd
{
    Q_OBJECT

public:
    struct Room
    {
        Num accnt;
        QString name; // "703 Yang Jianguo"
    };
    struct Bill
    {
        const char *title;
        FMasterDto stay; // takes the payments, or another room where this one isn't settled
        QList<Room> rooms;
        QList<AccountTransRmDto> lines{}; // only these; everybody stays then
        bool canSelectRooms = false;
        QString defaultPayWay{}; // is offered first
        bool isCheckOut() const; // with what is paid here
    };
    // Hears once that it is settled, or may be, with the accounts of who leaves, and once more of each payment before.
    SettlementPanel(const Bill &bill, const Callback<QList<Num>> &settled, const Callback<QList<Num>> &paid);

    // What should be asked at the desk before these rooms leave. Enter doesn't go on past a notice.
    static void confirmCheckOut(const FolioView &view, const QList<Num> &rooms, const CompletionHandler &goOn,
                                const QString &notice = {});

private:
    void closeRequested() override;
    FolioRequest folioRequest() const;
    FMasterDto payer() const;
    QList<Num> guestAccounts() const;
    QList<Num> departingAccounts() const;
    void fetchBalance(const std::function<void()> &goOn = {});
    void showBalance(const QString &sums, const std::function<void()> &goOn);
    void submit();
    void setPaymentInProgress(bool taking);
    void settle();
    void finishSettlement(Num number);
    void handleLatePayment(const CardPayment &late);
    QString otherRoomPaymentsText() const;
    void showNote(const QString &text);

    const Bill bill;
    const Callback<QList<Num>> onSettled;
    const Callback<QList<Num>> onPaid;
    const std::optional<FMasterDto> lineOwner; // of the chosen lines, who takes the payments
    QList<Num> lines;
    QList<Num> confirmedAccounts; // the accounts that may leave, where rooms are chosen
    QWidget *rooms;
    QList<QCheckBox *> roomBoxes;
    TextLabel *charge, *pay, *owed;
    QLabel *note;
    PaymentForm *payment;
    QCheckBox *printsBill;
    QPushButton *okBtn, *cancelBtn;
    std::optional<Money> balance;   // unless the hotel couldn't be asked
    Money lastPayment;              // last, unless the bill couldn't be settled then
    QMap<Num, Money> paidByAccount; // here, by account
    bool hasPaymentFailed = false;
    bool isOutcomeUnknown = false;  // nobody knows whether it is settled
    bool isSettleReplyLost = false; // that it was asked for here, and no answer came
    StaleReplyFilter latest;
};
