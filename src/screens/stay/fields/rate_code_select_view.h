#pragma once

#include "base/callback.h"

#include <QString>

// Offers the rate codes that a member's card allows, when there are several.
namespace RateCodeSelectView {
// The codes are separated by ",". A user who cancels answers nothing.
void choose(const QString &rateCodeStr, Callback<QString> picked);
// The card is gone, and its codes with it.
void cancelChoice();
} // namespace RateCodeSelectView
