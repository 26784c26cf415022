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
        Account line;              // the whole amount as one payment
        QString payerName{};       // pays
        QString accntType = "F";   // a member's card, "M", holds nothing
        QList<Num> holdAccounts{}; // also for these accounts
        bool usesHoldsFirst = true;
        bool isSale = false; // see CardPayment
        QString settledLineIds{};
    };
    // Hears once of all that was taken, mostly one payment; or why nothing was, which is empty where the user knows.
    static void collectPayment(const Bill &bill, const Callback<QList<CardPayment>> &taken,
                               const Callback<QString> &failed);

    // What a card pays of the amount that is due.
    static Money capturableAmount(const Accredit &held, Money due) { return std::min(held.remaining(), due); }

private:
    CheckOutAccreditOnlineWnd(const Bill &bill, const Callback<QList<CardPayment>> &taken,
                              const Callback<QString> &failed);
    void closeRequested() override;
    void showHolds(const QList<Accredit> &amounts);
    void showDue();
    void payNext();
    void captureHold(int row);
    void chargeCard();
    void payOffline();
    void runPayment(const CardPayment &payment, std::optional<int> row = {});
    void setBusy(bool on);
    void addPayment(const CardPayment &payment);
    void handleFailure(const CardPaymentError &fault);
    void finish(const QString &why = {});

    const Bill bill;
    const Callback<QList<CardPayment>> onPaid;
    const Callback<QString> onFailed;
    QList<Accredit> holds;
    QList<CardPayment> payments;
    Money due;
    bool isBusy = false;
    bool once = false; // the user picks what is taken
    Grid *dg, *dg1;
    QLabel *authAmountLB, *unDealAmount, *note;
    QCheckBox *useCreditFinishFirst;
    QPushButton *offBtn, *oneKeyBtn, *cancelBtn;
};
