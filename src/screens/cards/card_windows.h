#pragma once

#include "screens/cards/card_screen.h"

void openCardList(const char *title, const CardView &view, ListView *list, const QList<Action<QVariant>> &actions,
                  const CompletionHandler &done);

// Opens a new account on the card. The first payment into the account is part of this.
void openAccount(const CardView &view, const CompletionHandler &done);
// Lists the amounts on the card that can't be spent before a certain date.
void showFrozenAmounts(const CardView &view, const CompletionHandler &done);
