#pragma once

#include "hotel/member/member.h"

#include "ui/fields/inputs.h"

// The card that a member pays with. Its number is searched for when the field is left, and only a picked card counts.
class MemberCardInput : public CardNumberInput
{
    Q_OBJECT

public:
    explicit MemberCardInput(QWidget *parent = nullptr);

    // Empty until a card was picked, and once another number is typed over it.
    const MemberWithCardDto &member() const;
    void clear();
    QString purpose = "card"; // "account" or "point": what the card pays with; "coupon": any card, also a lost one
    // A card of the member search, with its `card_no` and `sta`.
    void setCard(const QVariant &card);

private:
    void find();

    MemberWithCardDto selectedMember;
    StaleReplyFilter latest;
};
