#pragma once

#include "hotel/cashier/card_payments.h"
#include "local/codes/code_tables.h"
#include "local/codes/payment_kind.h"

struct CardBase;

// A line of what is sold at the desk.
struct SoldArticle : Record
{
    Q_GADGET
    FIELDS(QString, "", code, descript, descriptEn)
    FIELD(Quantity, num, 1)
    FIELD(Money, price, 0)
    FIELD(bool, isFree)

    Money worth() const { return num.toDouble() * price.toDouble(); }
    Money amount() const { return isFree ? Money(0) : worth(); }
};

// Articles for somebody who pays at once, guest or not. The charge and all payments reach the hotel's business account
// in one call, once, however often it is sent after a failure.
struct ArticleSale
{
    QList<SoldArticle> articles;
    QList<CardPayment> payments; // those by card are charged already
    QString taNo, remark;
    bool hasAutoVoucherNumber = false; // the voucher's number is the program's own and goes with the payment
    QString closeId;                   // of one that was sold earlier
    QDateTime soldAt;

    // The account; unset where the hotel has set none.
    static Num businessAccount();
    // Whether a payment says from which bank card it came.
    static bool hasCardNumber(const CodeTransaction &way);
    // Whether it isn't known yet what became of the one that was sent last.
    static bool hasPendingSale();

    Quantity quantity() const;
    Money total() const;
    Money amountDue() const;
    QList<CardPayment> terminalPayments() const; // by a terminal
    QString paidText() const;                    // "Cash 20.00, Bank Card 8.00"
    // The sale didn't reach the hotel's books. What was refused can be changed, so that only cards have paid; after
    // another failure just the last payment is entered once more.
    void discardFailedPayments(const Fault &fault);
    // Why it can't be paid yet.
    QString validationError() const;

    // Before a card is charged: `free` is called unless an earlier sale of the same amount arrived unheard, or still
    // may.
    void ensureNonePending(const Callback<> &free, const Callback<Fault> &told) const;

    Account chargeLine() const;
    QList<AccountArticle> articleLines() const;
    // Answers its number. The moment tells it from another sale of the same amount.
    void post(const QDateTime &begun, const Callback<QString> &posted, const Callback<Fault> &failed) const;

    // An earlier one from the list of all: a row an article, and one without an article for each payment.
    static ArticleSale of(const QVariantList &closedRows, const QString &closeId);
};

// What the hotel has to know to take a payment from a member's card.
void applyMemberCard(Account &payment, PaymentKind kind, const CardBase &card);
