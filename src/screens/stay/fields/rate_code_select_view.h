#pragma once

#include "base/callback.h"

#include <QString>

// Lets the user choose a rate code if a member's card allows several.
namespace RateCodeSelectView {
// `rateCodeStr` contains the codes, separated by commas. `proceed` gets the selected code. It isn't called if the
// user cancels.
void openDialog(const QString &rateCodeStr, Callback<QString> proceed);
// Closes the dialog. Call when the card was removed.
void closeDialog();
} // namespace RateCodeSelectView
