#pragma once

#include "screens/cards/card_screen.h"

// Puts money on a card that the guest pays by phone. If this payment is refunded, the money is returned by phone, too.
void topUpByPhone(const CardView &view, const CompletionHandler &done);
// Calls `whole` if no part of the selected payment has been refunded yet. Otherwise, calls `failed`.
void ifNotRefunded(const CardView &view, const Callback<> &whole, const Callback<Fault> &failed);
