#pragma once

#include "screens/cards/card_screen.h"

// Paid by the code on the guest's phone, and given back there.
void topUpByPhone(const CardView &view, const CompletionHandler &done);
// Unless a part of the selected entry went back to the phone that paid it.
void ifNotRefunded(const CardView &view, const Callback<> &whole, const Callback<Fault> &failed);
