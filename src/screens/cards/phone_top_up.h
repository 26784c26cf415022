#pragma once

#include "screens/cards/card_screen.h"

// Puts money on a card. The guest pays by phone, and a refund of this payment goes back to the guest's phone, too.
void openCardTopUpByPhonePayment(const ShownCard &shownCard, const CompletionHandler &done);
// Calls `notRefunded` if no part of the selected payment has been refunded yet. Otherwise, shows an error.
// Calls `failed` if the server doesn't reply.
void checkPaymentNotRefunded(const ShownCard &shownCard, const Callback<> &notRefunded, const Callback<Fault> &failed);
