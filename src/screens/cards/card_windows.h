#pragma once

#include "screens/cards/card_screen.h"

// Accounts are opened with their first payment, and closed when they are empty.
void openAccount(const CardView &view, const Done &done);
// Amounts that are held back until a date.
void showFrozen(const CardView &view, const Done &done);
