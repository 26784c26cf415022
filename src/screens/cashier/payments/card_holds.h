#pragma once

#include "base/callback.h"
#include "hotel/cashier/accredit.h"
#include "hotel/folio/shown_folio.h"
#include "remote/fault.h"

// Releases amounts that the hotel has held on guests' cards to secure a later payment. This is necessary if the guest
// pays in another way.
namespace CardHolds {

// Whether the amount is held by a phone payment instead of on a card. Such amounts can't be released here.
bool isPhonePaymentHold(const Accredit &hold);
// Releases one held amount. `payer` is shown in notices, such as "703 Yang Jianguo". If the user cancels, or if the
// card terminal refuses the release and shows an error, neither callback is called.
void releaseHold(Accredit hold, const QString &payer, const Callback<> &done, const Callback<Fault> &serverFailed);
// Releases the amounts held for these accounts, after a confirmation by the user. `view` is the guests' folio, which
// contains their names.
void confirmAndReleaseHolds(const ShownFolio &view, const QList<Num> &accounts, const Callback<> &done = {});
// Reminds the user of amounts that are still held for departing guests.
void showOpenHoldNotices(const ShownFolio &view, const QList<Num> &accounts);
// Reminds the user of amounts that are still held for a cancelled stay or reservation. `stay` can be the record from
// before or after the cancellation.
void showCancelledStayHoldNotices(const FMasterDto &stay);
// Removes the reminders for a stay. Called if cancelled guests arrive after all, or if departed guests come back,
// because their amounts should remain held.
void dismissNotices(const FMasterDto &stay);

} // namespace CardHolds
