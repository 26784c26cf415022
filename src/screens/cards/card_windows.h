#pragma once

#include "screens/cards/card_screen.h"

// Opens a window with a list that belongs to the card. Calls `done` after each successful action.
void openListWindowForCard(const char *title, const ShownCard &shownCard, ListView *list,
                           const QList<Action<QVariant>> &actions, const CompletionHandler &done);

// Creates a new account on the card, and posts the guest's first payment into it.
void openNewCardAccountForm(const ShownCard &shownCard, const CompletionHandler &done);
// Lists the frozen amounts, which the guest can't spend before a certain date. The user can freeze and release amounts.
void openFrozenAmountsWindow(const ShownCard &shownCard, const CompletionHandler &done);
