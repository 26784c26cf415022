#pragma once

#include "base/callback.h"
#include "hotel/receivable/receivable_account.h"
#include "hotel/receivable/receivable_entry.h"
#include "local/codes/code_tables.h"
#include "remote/fault.h"

// What changes a receivable account and must not be done twice when its answer gets lost: what is sent again with its
// moment is the same.
namespace ReceivableChanges {

// A new account, which takes every charge. Answers its id.
void openAccount(const ArAccountDto &account, const QDateTime &begun, const Callback<Num> &opened,
                 const Callback<Fault> &failed);

// A charge or a payment, by its code.
ArAccount toEntry(const QString &account, const CodeTransaction &code, Money amount, const QDateTime &begun);
// The same of a payment as cashiers take it.
ArAccount toEntry(const Account &payment);
Account toFolioLine(const ArAccount &entry);
// With the code on a phone the hotel collects the payment there.
void post(const ArAccount &entry, const QString &phoneCode, const Callback<Num> &posted, const Callback<Fault> &failed);
// Before a card pays: see Deposits::afterEarlier.
void ensureNonePending(Num account, const Callback<> &free, const Callback<Fault> &told);

void writeOff(const QList<ArApplyDetailDto> &pairs, const QDateTime &begun, const Callback<> &done,
              const Callback<Fault> &failed);
void reverseWriteOff(const QString &account, Num closeId, const QDateTime &begun, const Callback<> &done,
                     const Callback<Fault> &failed);

} // namespace ReceivableChanges
