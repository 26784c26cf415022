#pragma once

#include "base/callback.h"
#include "hotel/folio/folio.h"
#include "remote/fault.h"

struct FolioOperationParameters;

// Changes to a guest's account (the "folio"). If the reply gets lost and the user tries again, the change isn't made
// twice. `startedAt` is the time at which the user started the operation. Pass the same time if it is repeated.
namespace FolioChanges {

// Adds the price of a room to its account, for a whole day or half a day. The request can also contain several linked
// rooms. `room` describes it to the user.
void addRoomCharge(const AccountDto &request, const QString &room, const QDateTime &startedAt, const Callback<> &done,
                   const Callback<Fault> &failed);
// Lists the settlements of an account, the latest first. A settlement marks a group of charges and payments as paid.
void fetchSettlements(Num account, const Callback<QVariantList> &listed);
// Reverses a settlement, so that its lines are open again. If guests have checked out with it, their check-out is
// reversed, too.
void reverseSettlement(Num account, Num settlement, const QDateTime &startedAt, const Callback<> &done,
                       const Callback<Fault> &failed);
// Reverses, splits or moves several lines. `send` sends the request, and `changed` are the lines as they should be
// afterwards. If the reply gets lost, they are compared with the lines on the server to find out whether the change has
// arrived. `text` describes the change to the user.
using SendRequest = std::function<void(const Callback<> &done, const Callback<Fault> &failed)>;
void sendLineChangeRequest(const QList<Account> &changed, const QString &text, const QDateTime &startedAt,
                           const SendRequest &send, const Callback<> &done, const Callback<Fault> &failed);
// To be called before these accounts are settled. If the reply to an earlier change got lost, it may still arrive and
// change the amount due. Calls `proceed` if there is no such change, otherwise `failed`.
void ensureNoPendingAccountChanges(const QList<Num> &accounts, const Callback<> &proceed,
                                   const Callback<Fault> &failed);
// Like ensureNoPendingAccountChanges(), but for settling only some lines. Pending changes to other lines are ignored.
void ensureNoPendingLineChanges(const QList<Num> &lines, const Callback<> &proceed, const Callback<Fault> &failed);
// Settles lines and passes the settlement's number. This needs no `startedAt`: if the reply gets lost, the number is
// read from the lines on the server.
void settleLines(const FolioOperationParameters &request, const Callback<Num> &settled, const Callback<Fault> &failed);
// Passes the number of the settlement that contains all lines of the request, or nothing if there is none.
void fetchSettlementContainingAllLines(const FolioOperationParameters &request,
                                       const Callback<std::optional<Num>> &found, const Callback<Fault> &failed);
// Lists the lines of these accounts, and of the other guests in the same rooms. If an account belongs to a whole
// reservation, the lines of the reservation's rooms aren't included. `accounts` must not be empty.
void fetchLinesOfAccounts(QList<Num> accounts, bool openOnly, const Callback<QList<Account>> &listed,
                          const Callback<Fault> &failed);
// Adds a charge that the server posts every night. Its `createDatetime` is the time at which the user started.
void addFixedCharge(const FixedCharge &charge, const Callback<> &done, const Callback<Fault> &failed);

} // namespace FolioChanges
