#pragma once

#include "base/callback.h"

#include <QVariant>

class Popup;

// The window that searches for a member card. Only one can be open at a time.
namespace ListMemberQueryWnd {
// The first argument is one of the following texts, and the second one is the selected card.
using SelectionCallback = Callback<QString, QVariant>;
inline constexpr QLatin1String guestIsHolder{"self"}, guestIsNotHolder{"notSelf"};
inline constexpr QLatin1String closedWithoutCard{"close"};

// Opens the window. If `searchStr` isn't empty, the search starts immediately. `wndType` is the purpose of the search:
// - empty or "use": asks whether the guest is the holder of the card
// - "account": finds only cards with stored value
// - "coupon": also accepts invalid cards, because their coupons remain valid
// - "list": offers actions that open the card's screens
Popup *open(const QString &searchStr, const SelectionCallback &handleSelection, const QString &wndType = {});
} // namespace ListMemberQueryWnd
