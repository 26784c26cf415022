#pragma once

#include "base/callback.h"

#include <QVariant>

class Popup;

// The window that searches for a member card. Only one can be open at a time.
namespace ListMemberQueryWnd {
// The first argument is "self" if the guest is the holder of the card, and otherwise "notSelf". The second argument is
// the selected card. If the user closes the window without selecting a card, the first argument is "close".
using SelectionCallback = Callback<QString, QVariant>;

// Opens the window. If `searchStr` isn't empty, the search starts immediately. `wndType` is the purpose of the search:
// - empty or "use": asks whether the guest is the holder of the card
// - "account": finds only cards with stored value
// - "coupon": also accepts invalid cards, because their coupons remain valid
// - "list": offers actions that open the card's screens
Popup *open(const QString &searchStr, const SelectionCallback &handleSelection, const QString &wndType = {});
} // namespace ListMemberQueryWnd
