#pragma once

#include "base/callback.h"
#include "hotel/cashier/accredit.h"
#include "hotel/folio/folio_view.h"
#include "remote/fault.h"

// Amounts that the cards of guests hold. Who pays in another way gets them back.
namespace CardHolds {

// What a phone holds is released there.
bool isPhoneHold(const Accredit &hold);
// One amount; the notices name who has left it.
void release(Accredit hold, const QString &payer, const Callback<> &released, const Callback<Fault> &failed);
// All of them. Asks first, and says when it is done.
void release(const FolioView &view, const QList<Num> &accounts, const Callback<> &done = {});
// Who has left a moment ago is still at the desk.
void notifyOpenHolds(const FolioView &view, const QList<Num> &leaving);
// Who doesn't come, in a stay or a whole reservation, as it was just before or is now.
void notifyHoldsOfCancelled(const FMasterDto &stay);
// Who comes after all, or is here again, keeps what is held.
void dismissNotices(const FMasterDto &stay);

} // namespace CardHolds
