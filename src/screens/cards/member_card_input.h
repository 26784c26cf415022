#pragma once

#include "hotel/member/member.h"
#include "screens/cards/list_member_query_wnd.h"
#include "ui/fields/inputs.h"

// Input field for the member card with which a guest pays. When the user leaves the field, it searches for the entered
// number. The user has to select a card from the result; the number alone isn't accepted.
class MemberCardInput : public MemberCardNumberInput
{
    Q_OBJECT

public:
    explicit MemberCardInput(QWidget *parent = nullptr);

    // Returns the selected card and its holder. Empty if no card is selected, or if the number was edited afterwards.
    const MemberWithCardDto &member() const;
    void clear(); // also removes the selected card

    QString purpose = MemberSearchPurpose::SelectCard; // one of MemberSearchPurpose; the form can set another one
    // Shows a card that was found in the member search, and fetches its holder. `card` is a row with `card_no` and
    // `sta`.
    void loadCardIfUsable(const QVariant &card);

Q_SIGNALS:
    void memberLoaded(); // after the user has selected a card; member() returns it now

private:
    void openCardSearch();

    MemberWithCardDto selectedMember;
    StaleReplyFilter latestMemberRequest; // ignores replies about a card that was entered before
};
