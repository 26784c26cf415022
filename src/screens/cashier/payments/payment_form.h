#pragma once

#include "hotel/cashier/deposits.h"
#include "ui/forms/form.h"

#include <QWidget>

class ButtonBar;
class ElidedLabel;
struct CardPayment;
class FieldTable;
class MemberCardInput;
class NumericTextinput;
class QLineEdit;
class SuggestDataInput;
enum class PaymentKind;
struct PayWay;

// How somebody pays, as a part of any form: the way, the amount, and what that way asks for. What is taken is taken
// once: a payment that is sent again after a failure is the same payment, and one by card outlives the form.
class PaymentForm : public QWidget
{
    Q_OBJECT

public:
    enum Purpose { Deposit, Hold, Settlement, Sale, Receivable };
    struct Callbacks
    {
        Callback<QList<Num>> onPaid; // the lines on the folio; none for an amount that is held
        Callback<QString> onFailed;
    };

    // In a form that holds more than the payment: a single line where it can be, or with the voucher's number and how
    // many receipts print.
    enum FormStyle { Standalone, SingleLine, WithVoucher };
    explicit PaymentForm(const FormLayout::Measures &measures = FormLayout::wide, FormStyle room = Standalone);
    // The choice between a deposit and an amount that is held, to stand with the fields.
    ButtonBar *createPurposeButtons();
    // As if chosen there; what is typed stays.
    void setInAuth(bool inAuth);
    bool inAuth() const { return purpose == Hold; }

    // Empties the fields for another payment; a negative amount is given back.
    void startPayment(Purpose use, Money amount = 0, const QString &way = {});
    Money amount() const;
    // What is owed has changed, and how it is paid hasn't.
    void setAmount(Money amount);
    // The same, while a part that somebody typed stays.
    void setDue(Money amount);
    // The same after a payment that failed: what is sent next is another one.
    void resetForRetry(Money amount);
    // Whose cards hold an amount for what is paid here, or may have paid it, beside the stay's own.
    QList<Num> holdAccounts;
    // Lines that are settled here: what is given back goes to the cards that paid those.
    QList<Num> settledLines;
    QStringList payerCards;         // of who pays
    bool onlyPhonePayments = false; // who may take nothing else
    bool isCheckOut = false;        // with what is paid here
    // Whether who pays hasn't come yet. What is typed stays.
    void setBeforeArrival(bool reserved);
    // A company whose receivable account is offered when it pays later.
    Num company;
    // From a member's card that was found, where that is the way.
    void selectMemberCard(const QVariant &card);
    bool acceptsMemberCard() const;
    void focusAmount();
    // After a part was paid, or an amount refused: another Enter may be on its way, and takes none of what is left.
    void focusAmountIgnoringEnter();
    void rejectAmount(const QString &reason);
    // For a receivable account its number stands for that of the stay.
    // Answers whether the fields are right; one of the answers follows then. While somebody may go on with the next
    // guest, what is asked about this one names them, and takes no keys.
    bool submitPayment(const FMasterDto &stay, const Callbacks &answers, const QString &who = {});
    // Says what isn't.
    bool validate() const;
    // Comes before it is taken: submits the fields, and asks about an amount that the stay doesn't explain.
    void confirm(const FMasterDto &stay, const Callback<> &sure);
    // With a check-in, which stands whatever becomes of the money. The receipt prints, and what wasn't taken is told.
    // Answers whether it was, and the lines on the folio.
    void submitAtCheckIn(const FMasterDto &stay, const Callback<bool, QList<Num>> &done);
    // What was refused then, as `value` of the stay for the form that asks for it again; nothing while the money may
    // still arrive.
    QVariant failedPaymentValues() const;
    void restoreFailedPayment(const QVariantMap &refused);
    // What is sold is posted with its payments. Only a card is charged here, and answers whether a terminal is at work;
    // a member first shows that theirs is the card.
    bool submitForSale(Num account, const QString &remark, const Callback<QList<CardPayment>> &taken,
                       const Callback<QString> &failed);
    // Text for a refusal: the balance of a member's card that holds less than what was sent last, so that the guest can
    // pay a part with it. Otherwise empty.
    QString shortBalance() const;
    // How it is paid, as the field stands.
    CodeTransaction paymentCode() const;
    // What was sent last, for the text that tells of it; negative where it was given back.
    Money lastSentAmount() const { return returnsMoney ? -lastAmount : lastAmount; }
    // The fields still say what was sent last, and nobody knows what became of it.
    bool isOutcomeUnknown() const { return mayStillArrive && !isBlockedByEarlier && amount() == lastAmount; }

Q_SIGNALS:
    void payWayChanged();
    void inAuthChanged(bool inAuth);

protected:
    void showEvent(QShowEvent *event) override;

private:
    void storeDueAmount(Money amount);
    void updateBooksState();
    CodeTransaction codeForPayWay(const QVariant &way) const;
    PaymentKind paymentKind() const;
    bool isMemberPayment() const;
    // What is owed is paid, whole or in part.
    bool isBillPayment() const { return purpose == Settlement || purpose == Receivable; }
    // Before the guest is in.
    bool isPaidBeforeArrival() const { return purpose == Deposit && (hasVoucherFields || isBeforeArrival); }
    QString defaultPayWay() const;
    void confirmAmount(const FMasterDto &stay, const Callback<> &sure);
    void verifyMemberPayment(Money amount, const Callback<> &passed);
    void updateForPayWay();
    void suggestPayer();
    QList<PayWay> availablePayWays(const QString &typed = {}) const;
    void showVoucherNumber();
    Deposits::Payment enteredPayment() const;
    void send(const std::function<void(const Callback<Fault> &failed)> &post, const Callbacks &answers,
              const QString &who);
    void reportEarlierPayment(const Fault &earlier, const Callbacks &answers, const QString &who);
    void payByCard(const Account &line, const QString &who, const Callback<QList<CardPayment>> &taken,
                   const Callback<QString> &failed);
    void sendToTerminal(const CardPayment &payment, const Callback<CardPayment> &done, const Callback<QString> &failed);

    const bool hasVoucherFields, isAtCheckIn;
    Purpose purpose = Deposit;
    bool isBeforeArrival = false;
    bool returnsMoney = false;
    bool isFreeSale = false; // all that is sold
    Money lastAmount = 0, due = 0;
    bool mayStillArrive = false;
    bool isBlockedByEarlier = false; // an earlier one, and wasn't sent yet
    Account lateCardPayment;         // of a card, and in the books since the form was sent
    bool areBooksClosed = false;
    QDateTime startedAt;
    ButtonBar *payGroup = nullptr;
    SuggestDataInput *codeTransactionInput;
    NumericTextinput *monTI;
    QLineEdit *phoneCode;
    MemberCardInput *memberCard;
    ElidedLabel *cardCaption; // whichever card it is
    FieldTable *fields;
    SuggestDataInput *payer; // the account that pays later
    StaleReplyFilter latestNumber, latestPayer;
};
