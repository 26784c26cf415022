#pragma once

#include "base/reply.h"
#include "hotel/receivable/receivable_account.h"
#include "hotel/receivable/receivable_entry.h"
#include "local/codes/code_tables.h"
#include "remote/fault.h"

// What changes a receivable account and must not be done twice when its answer gets lost: what is sent again with its
// moment is the same.
namespace ReceivableChanges {

// A new account, which takes every charge. Answers its id.
void open(const ArAccountDto &account, const QDateTime &begun, const Reply<Num> &opened, const Reply<Fault> &failed);

// A charge or a payment, by its code.
ArAccount entryOf(const QString &account, const CodeTransaction &code, Money amount, const QDateTime &begun);
// The same of a payment as cashiers take it.
ArAccount entryOf(const Account &payment);
Account lineOf(const ArAccount &entry);
// With the code on a phone the hotel collects the payment there.
void post(const ArAccount &entry, const QString &phoneCode, const Reply<Num> &posted, const Reply<Fault> &failed);
// Before a card pays: see Deposits::afterEarlier.
void afterEarlier(Num account, const Reply<> &free, const Reply<Fault> &told);

void writeOff(const QList<ArApplyDetailDto> &pairs, const QDateTime &begun, const Reply<> &done,
              const Reply<Fault> &failed);
void takeBack(const QString &account, Num closeId, const QDateTime &begun, const Reply<> &done,
              const Reply<Fault> &failed);

} // namespace ReceivableChanges
