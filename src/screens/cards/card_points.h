#pragma once

#include "screens/cards/card_screen.h"

// What can be done with the points on a card.
QList<Action<CardView>> cardPointActions();
