#pragma once

#include "base/reply.h"
#include "hotel/cashier/accredit.h"
#include "hotel/folio/folio_view.h"
#include "remote/fault.h"

// Amounts that the cards of guests hold. Who pays in another way gets them back.
namespace HeldCards {

// What a phone holds is released there.
bool isOnPhone(const Accredit &hold);
// One amount; the notices name who has left it.
void release(Accredit hold, const QString &payer, const Reply<> &released, const Reply<Fault> &failed);
// All of them. Asks first, and says when it is done.
void release(const FolioView &view, const QList<Num> &accounts, const Reply<> &done = {});
// Who has left a moment ago is still at the desk.
void tell(const FolioView &view, const QList<Num> &leaving);
// Who doesn't come, in a stay or a whole reservation, as it was just before or is now.
void tellCancelled(const FMasterDto &stay);
// Who comes after all, or is here again, keeps what is held.
void keep(const FMasterDto &stay);

} // namespace HeldCards
