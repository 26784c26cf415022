#pragma once

#include "screens/cards/card_screen.h"

class CardPointClient : public CardScreen
{
    Q_OBJECT

public:
    CardPointClient();

protected:
    void cardChanged() override;
};
