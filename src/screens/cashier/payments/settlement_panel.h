#pragma once

#include "hotel/folio/folio_request.h"
#include "hotel/stay/stay.h"
#include "ui/panels/dialog.h"
#include "ui/panels/done.h"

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
        bool choosesRooms = false;
        QString payWay{};         // is offered first
        bool guestsLeave() const; // with what is paid here
    };
    // Hears once that it is settled, or may be, with the accounts of who leaves, and once more of each payment before.
    SettlementPanel(const Bill &bill, const Reply<QList<Num>> &settled, const Reply<QList<Num>> &paid);

    // What should be asked at the desk before these rooms leave. Enter doesn't go on past a notice.
    static void askBefore(const FolioView &view, const QList<Num> &rooms, const Done &goOn, const QString &notice = {});

private:
    void closeRequested() override;
    FolioRequest request() const;
    FMasterDto payer() const;
    QList<Num> everybody() const;
    QList<Num> leaving() const;
    void ask(const std::function<void()> &goOn = {});
    void show(const QString &sums, const std::function<void()> &goOn);
    void press();
    void setTaking(bool taking);
    void settle();
    void ended(Num number);
    void paidLate(const CardPayment &late);
    QString paidElsewhere() const;
    void say(const QString &text);

    const Bill bill;
    const Reply<QList<Num>> settled;
    const Reply<QList<Num>> paid;
    const std::optional<FMasterDto> owner; // of the chosen lines, who takes the payments
    QList<Num> lines;
    QList<Num> confirmed; // the accounts that may leave, where rooms are chosen
    QWidget *rooms;
    QList<QCheckBox *> boxes;
    TextLabel *charge, *pay, *owed;
    QLabel *note;
    PaymentForm *payment;
    QCheckBox *printsBill;
    QPushButton *okBtn, *cancelBtn;
    std::optional<Money> balance; // unless the hotel couldn't be asked
    Money paidHere;               // last, unless the bill couldn't be settled then
    QMap<Num, Money> paidOn;      // here, by account
    bool hasFailed = false;
    bool isInDoubt = false; // nobody knows whether it is settled
    bool isUnheard = false; // that it was asked for here, and no answer came
    Latest latest;
};
