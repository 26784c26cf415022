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
    bool focusStart() override;
    void setPageValues() override;
    void getPageValues() override {}
    QString memberUse() const override { return QStringLiteral("account"); }
    QString unfinished() const override;

private:
    void take();
    void send();
    void taken(const QList<Num> &lines);
    void paidLate(const CardPayment &late, bool isPosted);
    void clear();

    PaymentForm *payment;
    QPushButton *takeBtn;
    QLabel *failure;
    Num begunFor = -1;
    Money refused;    // at the check-in, which has told the user
    QString underWay; // what is being taken; nothing else is until it is known what became of it
};
