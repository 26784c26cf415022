#pragma once

#include "screens/stay/record/stay_step.h"

class QLabel;
struct CardPayment;
class PaymentForm;
class QPushButton;

// Takes a deposit for a stay, or holds an amount on the guest's card.
class AdvanceReceipt : public StayStep
{
    Q_OBJECT

public:
    explicit AdvanceReceipt(ShownStay &stay);

    void opened() override;
    bool setInitialFocus() override;
    void setPageValues() override;
    void getPageValues() override {}
    QString memberSearchPurpose() const override { return QStringLiteral("account"); }
    QString unfinishedInputText() const override;

private:
    void confirmPayment();
    void sendPayment();
    void handlePaymentTaken(const QList<Num> &lines);
    void handleLatePayment(const CardPayment &late, bool isPosted);
    void clear();

    PaymentForm *payment;
    QPushButton *takeBtn;
    QLabel *failure;
    Num shownStayId = -1;
    Money refusedAmount;        // at the check-in, which has told the user
    QString pendingPaymentText; // what is being taken; nothing else is until it is known what became of it
};
