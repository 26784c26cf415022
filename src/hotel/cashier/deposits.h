#pragma once

#include "hotel/cashier/accredit.h"
#include "hotel/folio/folio.h"
#include "hotel/stay/stay.h"
#include "local/codes/code_tables.h"

// Posts deposits and pre-authorisations. A deposit is a payment to the guest's account (the "folio"), and a
// pre-authorisation is an amount that is only reserved on a card. If a request is repeated because its reply got lost,
// the guest doesn't pay twice.
namespace Deposits {

// The user's input for a deposit or a pre-authorisation.
struct EnteredPayment
{
    CodeTransaction code;
    Money amount;
    QString cardNo, authNo, bank, remark;
    QString taNo;             // number of the paper voucher
    QDateTime entryStartedAt; // time of the entry; distinguishes payments of the same amount
    QString memberCardNumber;
    Num memberCardId;
    QString payingCompanyAccountNumber; // number of the company's account that the amount is charged to, if any
};

// Whether the server generates the voucher numbers for payments with this code.
bool usesServerVoucherNumbers(const CodeTransaction &code);

// Whether the amount is much too low or too high for a deposit at this room price. Then the user has probably entered a
// number that belongs in another field.
bool isUnusualAmount(const FMasterDto &stay, Money amount);
// Whether the amount is at least ten times the amount due, probably because the user has typed a zero too many. Smaller
// differences are normal, for example if the guest gets change.
bool isAtLeastTenTimesAmountDue(Money due, Money amount);

Account toFolioLine(const FMasterDto &stay, const EnteredPayment &payment);
Accredit toHoldRecord(const FMasterDto &stay, const EnteredPayment &payment);

// Posts a payment or a charge to the account in `line`, and passes the id of the new account line. `phoneCode` is the
// payment code that was scanned from the guest's phone: the server uses it to collect the payment. `settled` are the
// ids of the account lines that the payment is for, if the guest only pays some of them.
void postPaymentOrCharge(const Account &line, const Callback<Num> &posted, const Callback<Fault> &failed,
                         const QString &phoneCode = {}, const QList<Num> &settled = {});
// To be called before the user pays for the `chosen` account lines. Returns the ids of payments that the server has
// already posted for these lines, but whose reply got lost. A payment for which two requests are stored is returned
// only once. Marks the requests of these payments as done. `open` are all lines that aren't settled.
QList<Num> recoverLinesOfLostPayments(const QList<Num> &chosen, const QList<Account> &open);
// To be called if a card payment for some account lines succeeds after the form has already shown an error. Stores the
// payment, so that recoverLinesOfLostPayments() finds it before the user pays for these lines again. `settled` are the
// ids of the lines.
void storeLateCardPaymentLocally(const QString &settled, const Account &line, const QString &user);
// To be called if a payment whose reply was lost has been found in the guest's account. Marks its request as done, so
// that it isn't sent again.
void markPaymentRequestDone(const Account &line, const Callback<> &done);
void saveHoldOnServer(const Accredit &hold, const Callback<> &saved, const Callback<Fault> &failed);
// Fetches the amounts that are reserved on cards for these accounts.
void fetchHolds(const QList<Num> &accounts, const Callback<QList<Accredit>> &listed, const Callback<Fault> &failed = {},
                const QString &accountType = Accredit::StayAccount);
// To be called before one of the accounts is settled or paid in another way. Calls `proceed` if no earlier payment is
// pending. Otherwise calls `failed`, because a payment whose reply got lost may have changed the amount due.
void ensureNoPendingPayment(const QList<Num> &accounts, const Callback<> &proceed, const Callback<Fault> &failed);
// Whether the last payment or charge that was sent for this account is known to be posted. Doesn't query the server.
// Returns false if nothing was sent.
bool isLastPaymentPosted(Num account);

} // namespace Deposits
