#pragma once

#include "screens/cards/card_screen.h"

// Shows the points of a member card: the balance, and the entries that added or deducted points.
class CardPointClient : public CardScreen
{
    Q_OBJECT

public:
    CardPointClient();

protected:
    void reloadOrClearCardLists() override;
};
