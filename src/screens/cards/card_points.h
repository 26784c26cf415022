#pragma once

#include "screens/cards/card_screen.h"

QList<Action<ShownCard>> cardPointActions();
