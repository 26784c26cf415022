#pragma once

#include "hotel/member/member.h"
#include "hotel/stay/stay.h"

// Who becomes a member, with a card of that type and level.
struct NewMember
{
    MasterGuest person;
    QString cardType, cardLevel, src, salesman;

    // Whoever got their card already, and the answer was lost, gets no second one. `taken` hears of an ID number that a
    // member has.
    void registerMember(const Callback<CardBase> &joined, const Callback<> &taken, const Callback<Fault> &failed) const;
};
