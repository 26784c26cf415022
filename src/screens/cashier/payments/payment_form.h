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
enum class PayKind;
struct PayWay;

// How somebody pays, as a part of any form: the way, the amount, and what that way asks for. What is taken is taken
// once: a payment that is sent again after a failure is the same payment, and one by card outlives the form.
class PaymentForm : public QWidget
{
    Q_OBJECT

public:
    enum Use { Deposit, Hold, Settlement, Sale, Receivable };
    struct Answers
    {
        Reply<QList<Num>> taken; // the lines on the folio; none for an amount that is held
        Reply<QString> failed;
    };

    // In a form that holds more than the payment: a single line where it can be, or with the voucher's number and how
    // many receipts print.
    enum Room { Own, Line, Shared };
    explicit PaymentForm(const FormLayout::Measures &measures = FormLayout::wide, Room room = Own);
    // The choice between a deposit and an amount that is held, to stand with the fields.
    ButtonBar *offerKinds();
    // As if chosen there; what is typed stays.
    void enter(bool inAuth);
    bool inAuth() const { return use == Hold; }

    // Empties the fields for another payment; a negative amount is given back.
    void begin(Use use, Money amount = 0, const QString &way = {});
    Money amount() const;
    // What is owed has changed, and how it is paid hasn't.
    void setAmount(Money amount);
    // The same, while a part that somebody typed stays.
    void setDue(Money amount);
    // The same after a payment that failed: what is sent next is another one.
    void askRest(Money amount);
    // Whose cards hold an amount for what is paid here, or may have paid it, beside the stay's own.
    QList<Num> heldFor;
    // Lines that are settled here: what is given back goes to the cards that paid those.
    QList<Num> lines;
    QStringList guestCards;    // of who pays
    bool byPhoneAlone = false; // who may take nothing else
    bool guestsLeave = false;  // with what is paid here
    // Whether who pays hasn't come yet. What is typed stays.
    void setReserved(bool reserved);
    // A company whose receivable account is offered when it pays later.
    Num company;
    // From a member's card that was found, where that is the way.
    void payWith(const QVariant &card);
    bool takesCard() const;
    void focusAmount();
    // After a part was paid, or an amount refused: another Enter may be on its way, and takes none of what is left.
    void focusRest();
    void refuseAmount(const QString &reason);
    // For a receivable account its number stands for that of the stay.
    // Answers whether the fields are right; one of the answers follows then. While somebody may go on with the next
    // guest, what is asked about this one names them, and takes no keys.
    bool take(const FMasterDto &stay, const Answers &answers, const QString &who = {});
    // Says what isn't.
    bool isRight() const;
    // Comes before it is taken: submits the fields, and asks about an amount that the stay doesn't explain.
    void confirm(const FMasterDto &stay, const Reply<> &sure);
    // With a check-in, which stands whatever becomes of the money. The receipt prints, and what wasn't taken is told.
    // Answers whether it was, and the lines on the folio.
    void takeAtCheckIn(const FMasterDto &stay, const Reply<bool, QList<Num>> &done);
    // What was refused then, as `value` of the stay for the form that asks for it again; nothing while the money may
    // still arrive.
    QVariant refused() const;
    void askAgain(const QVariantMap &refused);
    // What is sold is posted with its payments. Only a card is charged here, and answers whether a terminal is at work;
    // a member first shows that theirs is the card.
    bool takeForSale(Num account, const QString &remark, const Reply<QList<CardPayment>> &taken,
                     const Reply<QString> &failed);
    // How it is paid, as the field stands.
    CodeTransaction code() const;
    // What was sent last, for the text that tells of it; negative where it was given back.
    Money taken() const { return givesBack ? -last : last; }
    // The fields still say what was sent last, and nobody knows what became of it.
    bool isUnknown() const { return mayArrive && !isBehind && amount() == last; }

Q_SIGNALS:
    void wayChanged();
    void entered(bool inAuth);

protected:
    void showEvent(QShowEvent *event) override;

private:
    void owe(Money amount);
    void askBooks();
    CodeTransaction codeOf(const QVariant &way) const;
    PayKind kind() const;
    bool isByMember() const;
    // What is owed is paid, whole or in part.
    bool isBill() const { return use == Settlement || use == Receivable; }
    // Before the guest is in.
    bool isPaidFirst() const { return use == Deposit && (isShared || isReserved); }
    QString usualWay() const;
    void askAmount(const FMasterDto &stay, const Reply<> &sure);
    void askHolder(Money amount, const Reply<> &passed);
    void showWay();
    void offerPayer();
    QList<PayWay> ways(const QString &typed = {}) const;
    void showNumber();
    Deposits::Payment payment() const;
    void send(const std::function<void(const Reply<Fault> &failed)> &post, const Answers &answers, const QString &who);
    void tellEarlier(const Fault &earlier, const Answers &answers, const QString &who);
    void askTerminal(const Account &line, const QString &who, const Reply<QList<CardPayment>> &taken,
                     const Reply<QString> &failed);
    void atTerminal(const CardPayment &payment, const Reply<CardPayment> &done, const Reply<QString> &failed);

    const bool isShared, isAtCheckIn;
    Use use = Deposit;
    bool isReserved = false;
    bool givesBack = false;
    bool isFree = false; // all that is sold
    Money last = 0, due = 0;
    bool mayArrive = false;
    bool isBehind = false; // an earlier one, and wasn't sent yet
    Account late;          // of a card, and in the books since the form was sent
    bool areBooksClosed = false;
    QDateTime begun;
    ButtonBar *payGroup = nullptr;
    SuggestDataInput *codeTransactionInput;
    NumericTextinput *monTI;
    QLineEdit *phoneCode;
    MemberCardInput *memberCard;
    ElidedLabel *cardCaption; // whichever card it is
    FieldTable *fields;
    SuggestDataInput *payer; // the account that pays later
    Latest latestNumber, latestPayer;
};
