#pragma once

#include "base/callback.h"
#include "hotel/receivable/receivable_account.h"
#include "hotel/receivable/receivable_entry.h"
#include "local/codes/code_tables.h"
#include "remote/fault.h"

// Changes to receivable accounts, which are for customers who pay later. If the reply gets lost and the user tries
// again, the change isn't made twice. `startedAt` is the time at which the user started the operation. Pass the same
// time again when the user repeats the operation.
namespace ReceivableChanges {

// Creates an account to which all kinds of charges can be posted, and passes its id.
void openAccount(const ArAccountDto &account, const QDateTime &startedAt, const Callback<Num> &opened,
                 const Callback<Fault> &failed);

// Returns a new entry, which isn't posted yet. The type of `code` decides whether it is a charge or a payment.
ArAccount createUnpostedEntry(const QString &account, const CodeTransaction &code, Money amount,
                              const QDateTime &startedAt);
// Convert a payment between the types for receivable accounts and for folios. The payment form uses that for folios.
ArAccount createUnpostedEntry(const Account &payment);
Account toFolioLine(const ArAccount &entry);
// Posts an entry and passes its id. `phoneCode` is the payment code that was scanned from the customer's phone: the
// server uses it to collect the payment.
void postEntry(const ArAccount &entry, const QString &phoneCode, const Callback<Num> &posted,
               const Callback<Fault> &failed);
// To be called before the account is paid in another way. Calls `proceed` if no earlier entry for it is pending.
// Otherwise calls `failed`, because an entry whose reply got lost may have changed the amount owed.
void ensureNoPendingEntry(Num account, const Callback<> &proceed, const Callback<Fault> &failed);

// Transfers open entries of an account to another one. Calls `failed` if a colleague has settled or transferred one of
// them meanwhile. The server doesn't check this, because the request contains only the ids of the entries.
void transferEntries(const QList<ArAccount> &entries, const QString &targetAccount, const QString &remark,
                     const Callback<> &done, const Callback<Fault> &failed);

// Assigns payments to charges, see PaymentMatch. undoPaymentMatch() opens them again.
void postPaymentMatch(const QList<ArApplyDetailDto> &pairs, const QDateTime &startedAt, const Callback<> &done,
                      const Callback<Fault> &failed);
void undoPaymentMatch(const QString &account, Num closeId, const QDateTime &startedAt, const Callback<> &done,
                      const Callback<Fault> &failed);

} // namespace ReceivableChanges
