#pragma once

#include "base/callback.h"
#include "hotel/folio/folio.h"
#include "remote/fault.h"

struct FolioRequest;

// What changes a folio and must not be done twice when its answer gets lost. `begun` is the moment of the order: what
// is sent again for it is the same.
namespace FolioChanges {

// A room, or several that are linked, for a day or half of it.
void addRoomCharge(const AccountDto &request, const QString &room, const QDateTime &begun, const Callback<> &posted,
                   const Callback<Fault> &failed);
// The settlements of an account, the latest first.
void listSettlements(Num account, const Callback<QVariantList> &listed);
// Who left with it is in the house again.
void reverseSettlement(Num account, Num settlement, const QDateTime &begun, const Callback<> &done,
                       const Callback<Fault> &failed);
// Lines are reversed, split or moved together. They are given as they stand when that is done, which tells it from what
// a colleague did to them. With another amount or for another account it is another order.
using Send = std::function<void(const Callback<> &done, const Callback<Fault> &failed)>;
void changeLines(const QList<Account> &changed, const QString &text, const QDateTime &begun, const Send &send,
                 const Callback<> &done, const Callback<Fault> &failed);
// Before these accounts are settled: `free` is called unless a room charge, or a change to their lines, still may
// arrive.
void ensureNonePending(const QList<Num> &accounts, const Callback<> &free, const Callback<Fault> &told);
// The same before only these lines are settled, which nothing else on the bill holds up.
void ensureNoPendingChangesTo(const QList<Num> &lines, const Callback<> &free, const Callback<Fault> &told);
// Settles lines and answers the settlement's number, which they have when its answer got lost.
void settleLines(const FolioRequest &request, const Callback<Num> &settled, const Callback<Fault> &failed);
// That number, if one settlement has closed them all.
void findSettlement(const FolioRequest &request, const Callback<std::optional<Num>> &found,
                    const Callback<Fault> &failed);
// Of each room with who shares it: a reservation doesn't list its rooms.
void listLines(QList<Num> rooms, bool openOnly, const Callback<QList<Account>> &listed, const Callback<Fault> &failed);
// Posted every night from then on, so a second one costs the guest more than once.
void addFixedCharge(const FixedCharge &charge, const Callback<> &done, const Callback<Fault> &failed);

} // namespace FolioChanges
