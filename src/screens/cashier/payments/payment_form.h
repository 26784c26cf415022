#pragma once

#include "hotel/cashier/deposits.h"
#include "ui/forms/form.h"

#include <QWidget>

class SingleChoiceButtonBar;
class ElidedLabel;
struct CardPayment;
class FieldTable;
struct FormField;
class MemberCardInput;
class NumericTextinput;
class QLineEdit;
class SuggestDataInput;
enum class PaymentKind;
struct PayWay;

// The payment fields of any form: the payment method, the amount and the details for that method. If a payment is sent
// again after a failure, the guest isn't charged twice. A card payment continues even if the form is closed.
class PaymentForm : public QWidget
{
    Q_OBJECT

public:
    enum Purpose {
        Deposit,
        Hold,       // an amount that is only reserved on a card
        Settlement, // of a bill
        Sale,       // of articles that are paid immediately
        Receivable  // a payment to a receivable account
    };
    struct ResultCallbacks
    {
        // Gets the ids of the payment's folio lines, its entries in the guest's account. A held amount has none.
        Callback<QList<Num>> onPaid;
        Callback<QString> onFailed; // the text is empty if the user has already seen the error
    };

    // `SingleLine` and `WithVoucher` are for deposits at the check-in. `SingleLine` uses a single line if possible, and
    // `WithVoucher` adds the voucher number and the number of receipts.
    enum FieldLayout { TwoColumnsWithRemark, SingleLine, WithVoucher };
    explicit PaymentForm(const FormLayout::Measures &measures = FormLayout::fullWidthFormMeasures,
                         FieldLayout layout = TwoColumnsWithRemark);
    // Creates the buttons for choosing between a deposit and a held amount.
    SingleChoiceButtonBar *createHoldOrDepositModeButtons();
    // Selects one of these buttons, and keeps the entered amount. Users without the permission to hold amounts get a
    // message, and the form takes a deposit instead.
    void setHoldOrDepositMode(Purpose holdOrDeposit);
    // Whether the payment is only authorised: the amount is held on a card instead of paid.
    bool inAuth() const { return purpose == Hold; }

    // Clears the fields for another payment. A negative amount is a refund. Without `payWay`, selects the default
    // payment method, mostly cash.
    void resetForNewPayment(Purpose newPurpose, Money amount = 0, const QString &payWay = {});
    Money amount() const;
    // Changes the amount and keeps the payment method.
    void setDueAndEnteredAmount(Money amount);
    // Changes the due amount. If the user has entered a partial amount, the field keeps it.
    void setDueAmount(Money amount);
    // Changes the amount after a failed payment. The next submit is a new payment.
    void resetForRetry(Money amount);
    // Other accounts that belong to the bill, such as those of linked rooms. Amounts that are held for them can be used
    // for this payment. If card payments for them are still pending, these are completed first, because they may have
    // been meant for this bill.
    QList<Num> holdAccounts;
    // The folio lines to settle. Refunds go to the cards that paid for them.
    QList<Num> lineIdsToSettle;
    QStringList cardsForPointRefunds; // the guest's member cards; only these can get back points
    bool onlyPhonePayments = false;   // the user may accept only payments that guests make with a phone app
    bool isCheckOut = false;          // the payment is part of a check-out
    // Sets whether the payment is made before the guest's arrival. Keeps the entered values.
    void setIsBeforeArrival(bool beforeArrival);
    // The guest's company. If the payment is deferred, the company's receivable account is suggested.
    Num company;
    // Uses a card from the member search, if the payment method accepts one.
    void setMemberCardIfAccepted(const QVariant &card);
    bool acceptsMemberCard() const;
    void focusAmountOrPhoneCode();
    // Focuses an amount that the user hasn't seen yet, for example the rest after a partial payment.
    void focusUnreadAmount();
    void rejectAmount(const QString &reason);
    // Submits the payment, and returns whether the fields are valid. If they are, one of `answers` is called later. For
    // a receivable account, `stay` contains its number. With `guestInNotices`, errors are shown under this name in the
    // notice bar instead of a message box, because the user may already be entering the next guest.
    bool submitPayment(const FMasterDto &stay, const ResultCallbacks &answers, const QString &guestInNotices = {});
    // Returns whether the fields are valid, and otherwise shows the errors.
    bool validate() const;
    // Call this before submitPayment(). Validates the fields, and asks the user about an amount that is unusual for the
    // stay.
    void validateAndConfirm(const FMasterDto &stay, const Callback<> &proceed);
    // Submits the deposit during a check-in. If the payment fails, the guest remains checked in. Prints the receipt or
    // shows an error. `done` receives whether the payment has succeeded, and its folio lines.
    void submitCheckInDeposit(const FMasterDto &stay, const Callback<bool, QList<Num>> &done);
    // Returns the entered values of a failed payment as a map {"deposit": values}. The check-in passes it on to the
    // deposit step, which calls restoreFailedPaymentFields(). Returns nothing while the payment may still succeed.
    QVariant failedPaymentFieldValues() const;
    void restoreFailedPaymentFields(const QVariantMap &values);
    // Submits the payment for a sale. Cards are charged immediately; other payments are posted later, together with the
    // sale. The holder of a member card is verified first. Returns true if neither callback was called yet, because the
    // terminal is still working. `stopWaiting` receives the error, or an empty text. After an empty text, `paid` can
    // still follow, for example when a member has entered the card's password.
    bool collectSalePayment(Num account, const QString &remark, const Callback<QList<CardPayment>> &paid,
                            const Callback<QString> &stopWaiting);
    // Returns the balance of the member card as text for an error message, if the card holds less than the amount that
    // was sent last. The guest can then pay a part with it. Otherwise returns an empty text.
    QString insufficientCardBalanceText() const;
    // Returns the code under which the payment is posted. It depends on the selected payment method and on the stage of
    // the stay. Empty if no method is selected, or if the hotel has no code for it.
    CodeTransaction paymentCode() const;
    // Returns the amount of the last submitted payment, for messages. Negative for a refund. If only a part of it was
    // paid by card, returns this part. If the user has posted an equal lost payment together with it, returns the sum
    // of both.
    Money lastSubmittedAmountWithSign() const;
    // Whether the form still contains the payment that was submitted last, and it is unknown whether this payment has
    // succeeded.
    bool isOutcomeUnknown() const
    {
        return mayStillSucceed && !isBlockedByEarlierPayment && amount() == lastSubmittedAmount;
    }

Q_SIGNALS:
    void payWayChanged();
    void holdOrDepositModeChanged(bool isHold);

protected:
    void showEvent(QShowEvent *event) override;

private:
    QList<FormField> createFieldDefinitions();
    bool isPostedToAccountImmediately() const { return purpose != Hold && purpose != Sale; }
    bool needsCardNumber() const;
    bool needsPhoneCode() const;
    // Each returns the language key or the text of the error, or an empty text.
    QString payWayError() const;
    QString memberCardError() const;
    QString amountError() const;
    void storeDueAmount(Money amount);
    void fetchCashierBooksStatus();
    CodeTransaction codeForPayWay(const QVariant &way) const;
    PaymentKind paymentKind() const;
    bool isMemberPayment() const;
    bool reducesDueAmount() const { return purpose == Settlement || purpose == Receivable; }
    // Whether the payment gets one of the codes for payments before the arrival. The layout `WithVoucher` always uses
    // them for deposits.
    bool isPaidBeforeArrival() const { return purpose == Deposit && (hasVoucherFields || isBeforeArrival); }
    QString defaultPayWay() const;
    bool isUnusualAmount(const FMasterDto &stay) const;
    void confirmAmountAndCardHolder(const FMasterDto &stay, const Callback<> &proceed);
    void verifyMemberCardHolder(Money amount, const Callback<> &proceed);
    void updateFieldsForPaymentMethod();
    void suggestCompanyAsPayer();
    QList<PayWay> availablePayWays(const QString &typed = {}) const;
    void showNextVoucherNumber();
    Deposits::EnteredPayment enteredPayment() const;
    Account createFolioLine(const FMasterDto &stay, const Deposits::EnteredPayment &payment) const;
    Account createSalePaymentLine(Num account, Deposits::EnteredPayment payment) const;
    void submitHold(const FMasterDto &stay, const Deposits::EnteredPayment &payment, const ResultCallbacks &answers,
                    const Callback<QString> &terminalFailed, const QString &guestInNotices);
    void submitFolioPayment(const FMasterDto &stay, const Deposits::EnteredPayment &payment,
                            const ResultCallbacks &answers, const Callback<QString> &earlierPaymentPending,
                            const QString &guestInNotices);
    void sendPayment(const std::function<void(const Callback<Fault> &failed)> &postPayment,
                     const ResultCallbacks &answers, const QString &guestInNotices);
    void handlePostingFault(Fault fault, const QString &balanceText, const ResultCallbacks &answers,
                            const QString &guestInNotices);
    void reportPendingOrProcessedPayment(const Fault &fault, const ResultCallbacks &answers,
                                         const QString &guestInNotices);
    void payOrRefundByCard(const Account &line, const QString &roomAndGuest, const Callback<QList<CardPayment>> &paid,
                           const Callback<QString> &failed);
    void refundByCard(const Account &line, const QString &roomAndGuest, const Callback<QList<CardPayment>> &paid,
                      const Callback<QString> &failed);
    void sendToTerminal(const CardPayment &payment, const Callback<CardPayment> &done, const Callback<QString> &failed);

    const bool hasVoucherFields; // the layout is WithVoucher
    const bool isAtCheckIn;      // the layout is WithVoucher or SingleLine
    Purpose purpose = Deposit;
    bool isBeforeArrival = false;
    bool isRefund = false;
    bool areAllArticlesFree = false;              // in a sale
    Money lastSubmittedAmount = 0, dueAmount = 0; // never negative; `isRefund` tells the direction
    bool mayStillSucceed = false;                 // the reply to the last payment is missing
    bool isBlockedByEarlierPayment = false;       // not sent yet, because the outcome of an earlier payment is unknown
    bool isLostPaymentPostedToo = false;          // the user has chosen "Post 2 × 100.00"
    Account lateCardPaymentFolioLine;             // a card payment that was posted since the form was submitted
    bool areCashierBooksClosed = false;           // the user has no open shift, so the server refuses their payments
    QDateTime paymentStartedAt; // tells a retry from a new payment of the same amount; unset before a new payment
    SingleChoiceButtonBar *payGroup = nullptr; // selects a deposit or a held amount
    SuggestDataInput *codeTransactionInput;    // the payment method
    NumericTextinput *monTI;                   // the amount
    QLineEdit *phoneCode;
    MemberCardInput *memberCardInput;
    ElidedLabel *cardCaption; // depends on the kind of card
    FieldTable *fields;
    SuggestDataInput *payer; // the receivable account for a deferred payment
    StaleReplyFilter latestVoucherNumberRequest, latestPayerRequest;
};
