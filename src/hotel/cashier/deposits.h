#pragma once

#include "hotel/cashier/accredit.h"
#include "hotel/folio/folio.h"
#include "hotel/stay/stay.h"
#include "local/codes/code_tables.h"

// Money that a guest gives in advance: a deposit is a line of the folio, a pre-authorisation is held on a card. Either
// is taken once, however often it is sent after a failure.
namespace Deposits {

// As it is typed.
struct Payment
{
    CodeTransaction code;
    Money amount;
    QString cardNo, authNo, bank, remark;
    QString taNo;       // of the voucher
    QDateTime begun;    // tells it from another one of the same amount
    QString memberCard; // that it is taken from
    Num memberCardId;
    QString payer; // the receivable account that owes it from now on
};

// The hotel counts the vouchers of this code itself.
bool hasAutoVoucherNumber(const CodeTransaction &code);

// Whether no stay at this price explains the sum: mostly a number that was meant for another field.
bool isUnusualAmount(const FMasterDto &stay, Money amount);
// The same of a bill: a little more is change, or a deposit that goes back before a card pays.
bool isUnusualAmount(Money due, Money amount);

Account toFolioLine(const FMasterDto &stay, const Payment &payment);
Accredit toHold(const FMasterDto &stay, const Payment &payment);

// Answers the line's id. With the code on a guest's phone the hotel collects the payment there. The line of a
// receivable account goes there. What settles chosen lines is never a deposit that is typed again, nor what settles
// others.
void post(const Account &line, const Callback<Num> &posted, const Callback<Fault> &failed,
          const QString &phoneCode = {}, const QList<Num> &settled = {});
// Those of the open lines that paid unheard for a part of the chosen ones. They are known from now on.
QList<Num> acceptUnreportedPayments(const QList<Num> &chosen, const QList<Account> &open);
// The same of a payment by card, which arrived when nobody waited for it any longer.
void storePaymentForLines(const QString &settled, const Account &line, const QString &user);
// Whoever sent it has found it there, and nobody looks for it any longer.
void acknowledge(const Account &line, const Callback<> &known);
void postHold(const Accredit &amount, const Callback<> &held, const Callback<Fault> &failed);
// What cards hold for these accounts: "F" those of guests, "A" receivable ones.
void fetchHolds(const QList<Num> &accounts, const Callback<QList<Accredit>> &listed, const Callback<Fault> &failed = {},
                const QString &kind = QStringLiteral("F"));
// Before one of the accounts is paid in another way, or settled: `free` is called unless an earlier payment has arrived
// unheard, or still may.
void ensureNonePending(const QList<Num> &accounts, const Callback<> &free, const Callback<Fault> &failed);

} // namespace Deposits
