#pragma once

#include "screens/stay/record/stay_screen_step.h"

class QLabel;
struct CardPayment;
class PaymentForm;
class QPushButton;

// Takes a deposit for a stay, or holds an amount on the guest's card.
class AdvanceReceipt : public StayScreenStep
{
    Q_OBJECT

public:
    explicit AdvanceReceipt(ShownStay &stay);

    void opened() override;
    bool focusPreferredInitialField() override;
    void setPageValues() override;
    void getPageValues() override {} // a payment isn't part of the stay's record
    QString memberSearchPurpose() const override { return QStringLiteral("account"); } // to pay with the card
    QString enteredDepositNotTakenWarning() const override;

private:
    void confirmAndSendPayment();
    void sendPayment();
    void handlePaymentPosted(const QList<Num> &lines, bool isHeld);
    void handlePaymentFailed(Num account, const QString &reason);
    bool isUnansweredPaymentPosted() const;
    void handleLateCardPayment(const CardPayment &latePayment, bool isPosted);
    void clearForm();

    PaymentForm *paymentForm;
    QPushButton *takeDepositButton;
    QLabel *failureLabel;
    Num shownStayId = -1; // -1 before the first stay is shown; unset for a new stay
    // The amount of a deposit that failed during the check-in. The user was told about the failure, so the program
    // doesn't warn again that this deposit wasn't taken.
    Money failedDepositAmount;
    QString pendingPaymentText; // the payment in progress; blocks others until its outcome is known
};
