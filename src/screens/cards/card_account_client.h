#pragma once

#include "screens/cards/card_screen.h"

// Shows the accounts of a member card, and the entries of the selected account. An account contains either money or a
// number of prepaid uses, such as ten visits to the spa.
class CardAccountClient : public CardScreen
{
    Q_OBJECT

public:
    CardAccountClient();

protected:
    void reloadOrClearCardLists() override;

private:
    void fetchAccounts(const ListCallback &answer) const;
    QString entriesOfSelectedAccountCondition() const;
    void loadSelectedCardAccount();

    StaleReplyFilter latestAccountRequest; // ignores replies about an account that was selected before
    ListView *accountListView;
};
