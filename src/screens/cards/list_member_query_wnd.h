#pragma once

#include "base/callback.h"

#include <QVariant>

class Popup;

// Finds the card of a member for whoever asks. There is one such window at a time.
namespace ListMemberQueryWnd {
// "self" for a guest who holds the card, "notSelf" for another guest, "close" without a card.
using Picked = Callback<QString, QVariant>;

// Searches at once for a text that is given. For "account" only cards with stored value are offered,
// and "list" leads on to what stands on a card. Whose card it is is asked without a type, or for "use". A card that
// can't be used any more is only taken for "coupon": those that were sold to it still count.
Popup *open(const QString &searchStr, const Picked &picked, const QString &wndType = {});
} // namespace ListMemberQueryWnd
