#pragma once

#include "screens/cards/card_screen.h"

// The money and the paid uses on a card: its accounts, the entries of the selected one, and what can be booked there.
class CardAccountClient : public CardScreen
{
    Q_OBJECT

public:
    CardAccountClient();

protected:
    void cardChanged() override;

private:
    void loadSelectedAccount();

    StaleReplyFilter latestAccount;
    ListView *accounts;
};
