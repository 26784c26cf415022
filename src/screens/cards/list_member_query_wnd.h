#pragma once

#include "base/callback.h"

#include <QVariant>

class Popup;

// The purpose of a search for a member card. An empty purpose has the same effect as UseCard.
namespace MemberSearchPurpose {
inline constexpr QLatin1String UseCard{"use"};          // asks whether the guest is the holder of the card
inline constexpr QLatin1String SelectCard{"card"};      // doesn't ask, because only the number of the card is needed
inline constexpr QLatin1String PayWithMoney{"account"}; // like SelectCard, but finds only cards with stored value
inline constexpr QLatin1String PayWithPoints{"point"};  // like SelectCard
inline constexpr QLatin1String UseCoupon{"coupon"}; // like SelectCard, but accepts invalid cards: coupons remain valid
inline constexpr QLatin1String ShowCard{"list"};    // offers actions that open the card's screens
} // namespace MemberSearchPurpose

// The window that searches for a member card. Only one can be open at a time.
namespace ListMemberQueryWnd {
// The first argument is one of the following texts, and the second one is the selected card.
using SelectionCallback = Callback<QString, QVariant>;
inline constexpr QLatin1String guestIsHolder{"self"}; // also if the window doesn't ask
inline constexpr QLatin1String guestIsNotHolder{"notSelf"};
inline constexpr QLatin1String closedWithoutCard{"close"};

// Opens the window. If `searchStr` isn't empty, the search starts immediately. `purpose` is one of MemberSearchPurpose.
Popup *open(const QString &searchStr, const SelectionCallback &handleSelection, const QString &purpose = {});
} // namespace ListMemberQueryWnd
