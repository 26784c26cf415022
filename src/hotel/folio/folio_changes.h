#pragma once

#include "base/reply.h"
#include "hotel/folio/folio.h"
#include "remote/fault.h"

struct FolioRequest;

// What changes a folio and must not be done twice when its answer gets lost. `begun` is the moment of the order: what
// is sent again for it is the same.
namespace FolioChanges {

// A room, or several that are linked, for a day or half of it.
void addRoomCharge(const AccountDto &request, const QString &room, const QDateTime &begun, const Reply<> &posted,
                   const Reply<Fault> &failed);
// The settlements of an account, the latest first.
void listSettlements(Num account, const Reply<QVariantList> &listed);
// Who left with it is in the house again.
void takeBack(Num account, Num settlement, const QDateTime &begun, const Reply<> &done, const Reply<Fault> &failed);
// Lines are reversed, split or moved together. They are given as they stand when that is done, which tells it from what
// a colleague did to them. With another amount or for another account it is another order.
using Send = std::function<void(const Reply<> &done, const Reply<Fault> &failed)>;
void changeLines(const QList<Account> &changed, const QString &text, const QDateTime &begun, const Send &send,
                 const Reply<> &done, const Reply<Fault> &failed);
// Before these accounts are settled: `free` is called unless a room charge, or a change to their lines, still may
// arrive.
void afterEarlier(const QList<Num> &accounts, const Reply<> &free, const Reply<Fault> &told);
// The same before only these lines are settled, which nothing else on the bill holds up.
void afterChangesTo(const QList<Num> &lines, const Reply<> &free, const Reply<Fault> &told);
// Settles lines and answers the settlement's number, which they have when its answer got lost.
void settleLines(const FolioRequest &request, const Reply<Num> &settled, const Reply<Fault> &failed);
// That number, if one settlement has closed them all.
void findSettlement(const FolioRequest &request, const Reply<std::optional<Num>> &found, const Reply<Fault> &failed);
// Of each room with who shares it: a reservation doesn't list its rooms.
void listLines(QList<Num> rooms, bool openOnly, const Reply<QList<Account>> &listed, const Reply<Fault> &failed);
// Posted every night from then on, so a second one costs the guest more than once.
void addFixedCharge(const FixedCharge &charge, const Reply<> &done, const Reply<Fault> &failed);

} // namespace FolioChanges
