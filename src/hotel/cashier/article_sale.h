#pragma once

#include "hotel/cashier/card_payments.h"
#include "local/codes/code_tables.h"
#include "local/codes/payment_kind.h"

struct CardBase;

struct SoldArticle : Record
{
    Q_GADGET
    FIELDS_WITH_DEFAULT(QString, "", code, descript, descriptEn)
    FIELD(DecimalQuantity, num, 1) // quantity
    FIELD(Money, price, 0)
    FIELD(bool, isFree)

    Money fullAmount() const { return num.toDouble() * price.toDouble(); }
    Money amount() const { return isFree ? Money(0) : fullAmount(); }
};

// A sale of articles that is paid immediately, by a guest or any other customer. One request posts the charge together
// with its payments, and settles them (marks them as paid). If it is repeated because the reply got lost, the sale
// isn't posted twice.
struct ArticleSale
{
    QList<SoldArticle> articles;
    QList<CardPayment> payments; // also cash and others; only those by card have `st`, the terminal's data
    QString taNo;                // the voucher number
    QString remark;
    bool hasGeneratedVoucherNumber = false; // the program has generated `taNo`
    QString closeId;                        // the settlement's number; only set if the sale was already posted
    QDateTime saleTime;

    // The account to which all sales are posted; unset if the hotel hasn't configured one.
    static Num salesAccount();
    // Whether payments with this code are made with a bank card, whose number the user has to enter.
    static bool paymentNeedsBankCardNumber(const CodeTransaction &code);
    // Whether the reply to a sale is still missing, so that it is unknown whether the sale was posted.
    static bool hasSaleAwaitingReply();

    DecimalQuantity quantity() const;
    Money totalPrice() const;
    Money amountDue() const;
    QList<CardPayment> chargedPayments() const; // by a card terminal, or entered as already charged
    QString paymentsText() const;               // "Cash 20.00, Bank Card 8.00"
    // Called if the sale couldn't be posted. Removes payments, so that the user can enter them again: all of them if
    // the server has refused the sale, otherwise only the last one. Payments for which a card was charged always stay.
    void discardUnchargedPayments(const Fault &fault);
    // Returns an error text if the sale can't be paid yet, for example because it has no articles. Returns an empty
    // string if it can.
    QString validationError() const;

    // To be called before a card is charged, because the check in post() would come too late for that. The reply to an
    // earlier sale of the same amount may be missing. Then this may be the same sale, which the server already has.
    // Calls `proceed` if there is no such sale, otherwise `failed`.
    void ensureNoPendingSaleOfSameAmount(const Callback<> &proceed, const Callback<Fault> &failed) const;

    // The parts of the request that post() sends.
    Account createChargeLine() const;
    QList<AccountArticle> createArticleLines() const;
    QList<Account> createPaymentLines() const;
    // Posts the sale and passes the settlement's number. `startedAt` is the time at which the user started the sale. It
    // distinguishes a repeated request from a new sale of the same amount.
    void post(const QDateTime &startedAt, const Callback<QString> &posted, const Callback<Fault> &failed) const;

    // Creates the record of an earlier sale, to show it again. `closedRows` is the server's list of sales, with a row
    // for each article and for each payment.
    static ArticleSale fromRowsOfSettlement(const QVariantList &closedRows, const QString &closeId);
};

// Adds the data that the server needs to pay from the balance of a member's card.
void addMemberCardToPayment(Account &payment, PaymentKind kind, const CardBase &card);
