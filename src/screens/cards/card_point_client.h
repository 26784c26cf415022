#pragma once

#include "screens/cards/card_screen.h"

// The points on a card, where they came from and what became of them.
class CardPointClient : public CardScreen
{
    Q_OBJECT

public:
    CardPointClient();

protected:
    void cardChanged() override;
};
