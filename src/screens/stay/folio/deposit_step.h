#pragma once

#include "screens/stay/record/stay_screen_step.h"

class QLabel;
struct CardPayment;
class PaymentForm;
class QPushButton;

// The form that takes a deposit ("advance receipt") for a stay, or holds an amount on the guest's card.
class AdvanceReceipt : public StayScreenStep
{
    Q_OBJECT

public:
    explicit AdvanceReceipt(ShownStay &stay);

    void opened() override;
    bool focusPreferredInitialField() override;
    void setPageValues() override;
    void getPageValues() override {} // a payment isn't part of the stay's record
    // The user pays with the member card that the search for members has found.
    QString memberSearchPurpose() const override { return QStringLiteral("account"); }
    QString enteredDepositNotTakenWarning() const override;

private:
    // Whether the user has selected to hold an amount on a card, instead of taking a deposit.
    bool isHoldSelected() const;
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
    // Whether the last payment that was sent holds an amount. The user may have selected a deposit since.
    bool wasHoldSent = false;
};
