#pragma once

#include "screens/cards/card_screen.h"

// What belongs to a card, in a window of its own that the actions close, too.
void openCardList(const char *title, const CardView &view, ListView *list, const QList<Action<QVariant>> &actions,
                  const CompletionHandler &done);

// Accounts are opened with their first payment, and closed when they are empty.
void openAccount(const CardView &view, const CompletionHandler &done);
// Amounts that are held back until a date.
void showFrozenAmounts(const CardView &view, const CompletionHandler &done);
