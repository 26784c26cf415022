#pragma once

#include "hotel/member/member.h"
#include "hotel/stay/stay.h"

// A guest who becomes a member, and the type and level of the new card.
struct NewMember
{
    MasterGuest person;
    QString cardType, cardLevel, src, salesman; // `src` is a code of the list "card_src"

    // Creates the member and the card. If the reply gets lost, a retry doesn't create a second card. `alreadyMember` is
    // called if there is already a member with the same ID number.
    void registerMember(const Callback<CardBase> &registered, const Callback<> &alreadyMember,
                        const Callback<Fault> &failed) const;
};
