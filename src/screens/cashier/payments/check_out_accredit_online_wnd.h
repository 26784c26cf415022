#pragma once

#include "hotel/cashier/card_payments.h"
#include "ui/panels/dialog.h"

class Grid;
class QCheckBox;
class QLabel;

// Takes an amount by card: first from what the guest's cards hold for the account, each for as much as is still due and
// as it still holds, then the rest as a payment. What was taken is never lost by closing it.
class CheckOutAccreditOnlineWnd : public AbstractWnd
{
    Q_OBJECT

public:
    struct Bill
    {
        Account line;            // the whole amount as one payment
        QString who{};           // pays
        QString accntType = "F"; // a member's card, "M", holds nothing
        QList<Num> heldFor{};    // also for these accounts
        bool heldFirst = true;
        bool isSale = false; // see CardPayment
        QString settled{};
    };
    // Hears once of all that was taken, mostly one payment; or why nothing was, which is empty where the user knows.
    static void take(const Bill &bill, const Reply<QList<CardPayment>> &taken, const Reply<QString> &failed);

    // What a card pays of the amount that is due.
    static Money part(const Accredit &held, Money due) { return std::min(held.rest(), due); }

private:
    CheckOutAccreditOnlineWnd(const Bill &bill, const Reply<QList<CardPayment>> &taken, const Reply<QString> &failed);
    void closeRequested() override;
    void showHeld(const QList<Accredit> &amounts);
    void showDue();
    void goOn();
    void takeHeld(int row);
    void charge();
    void payOffline();
    void operate(const CardPayment &payment, std::optional<int> row = {});
    void setWorking(bool on);
    void arrived(const CardPayment &payment);
    void refuse(const CardFault &fault);
    void end(const QString &why = {});

    const Bill bill;
    const Reply<QList<CardPayment>> taken;
    const Reply<QString> failed;
    QList<Accredit> held;
    QList<CardPayment> payments;
    Money due;
    bool isWorking = false;
    bool once = false; // the user picks what is taken
    Grid *dg, *dg1;
    QLabel *authAmountLB, *unDealAmount, *note;
    QCheckBox *useCreditFinishFirst;
    QPushButton *offBtn, *oneKeyBtn, *cancelBtn;
};
