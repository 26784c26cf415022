#pragma once

#include "base/callback.h"

#include <QVariant>

class Popup;

// The window that searches for a member card. Only one can be open at a time.
namespace ListMemberQueryWnd {
// Receives the selected card, and "self" if the guest is its holder or "notSelf" otherwise. If the user closes the
// window without selecting a card, receives "close".
using SelectionCallback = Callback<QString, QVariant>;

// Opens the window. If `searchStr` isn't empty, the search starts immediately. `wndType` is the purpose of the search:
// "account" finds only cards with stored value, and "list" offers actions that open the card's screens. If it is empty
// or "use", the window asks whether the guest is the holder of the card. Invalid cards are accepted only for "coupon",
// because their coupons remain valid.
Popup *open(const QString &searchStr, const SelectionCallback &handleSelection, const QString &wndType = {});
} // namespace ListMemberQueryWnd
