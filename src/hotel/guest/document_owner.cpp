#include "hotel/guest/document_owner.h"

#include "hotel/shared/constants.h"

using namespace MasterUtil;

bool isUnnamed(const MasterGuest &guest)
{
    return guest.idNo.isEmpty() && (guest.name.isEmpty() || guest.name == StaticConst::NoName);
}

static bool isKnownByNameOnly(const PresentGuest &guest)
{
    const bool isOnlyBooked =
        guest.nameSource <= FactSource::Booking && (guest.person.idNo.isEmpty() || guest.hasOtherRooms);
    return guest.idNoSource <= FactSource::Booking && (isOnlyBooked || guest.isNameBeingTyped);
}

bool isReplaceable(const PresentGuest &guest)
{
    const auto &person = guest.person;
    const bool isAwaited =
        (guest.requiresIdNo && guest.isIdNoMissing) || (guest.isDocumentRequested && person.idNo.isEmpty());
    return isUnnamed(person) || (isKnownByNameOnly(guest) && !guest.isKeptByUser) || (isAwaited && !guest.hasMobile) ||
           (guest.isDocumentScanned && guest.isInOtherRoom) || (guest.isDocumentRequested && person.name.isEmpty());
}

DocumentOwner DocumentOwner::find(const MasterGuest &read, const QList<PresentGuest> &guests, int shown)
{
    using Guest = const PresentGuest &;
    const auto isNamed = [&](Guest guest) { return isSameGuest(guest.person, read); };
    const auto isNamedAndBorn = [&](Guest guest) {
        return isNamed(guest) && read.birth.isValid() && guest.person.birth.isValid(); // on the same day
    };
    const auto isSlip = [&](Guest guest) {
        const auto &name = guest.person.name;
        return guest.person.idNo.isEmpty() &&
               (MasterUtil::isTypo(name, read.name) || (!read.name2.isEmpty() && MasterUtil::isTypo(name, read.name2)));
    };
    const auto isNearlyNamed = [&](Guest guest) {
        return (guest.person.idNo.isEmpty() && isPartialName(guest.person, read)) ||
               (isSlip(guest) && (read.name.size() > 4 || guest.requiresIdNo || isReplaceable(guest)));
    };
    // One character makes another name of a short one; and Zhou Min may be 周敏, whom the hotel can't spell.
    const auto mayBeNamed = [&](Guest guest) {
        const bool isSpelled = isLatin(guest.person.name) && !isLatin(read.name + read.name2);
        return isSlip(guest) || (guest.person.idNo.isEmpty() && isSpelled);
    };
    const auto isUnnamed = [](Guest guest) { return ::isUnnamed(guest.person); };
    enum Whom { Shown, Anybody }; // the shown one first
    const struct
    {
        Whom whom;
        std::function<bool(Guest)> holds;
        Action answer;
    } rules[] = {
        {Anybody, [](Guest guest) { return guest.hasSwappedIdNo; }, AssignToGuest},
        {Anybody, [&](Guest guest) { return !read.idNo.isEmpty() && guest.person.idNo == read.idNo; }, AssignToGuest},
        // Their first one, or a newer one than the hotel knows.
        {Anybody,
         [&](Guest guest) { return isNamed(guest) && (!guest.isDocumentScanned || guest.isDocumentRequested); },
         AssignToGuest},
        {Anybody, isNamedAndBorn, AssignToGuest}, // such as their passport after their identity card
        {Anybody, isNamed, AskUser},              // a second one of their own, or a namesake's
        {Shown, isUnnamed, AssignToGuest},        // a son has his father's family name
        {Anybody, isNearlyNamed, AssignToGuest},
        {Shown, isReplaceable, AssignToGuest},
        {Anybody, mayBeNamed, AskUser},
        // Who booked comes after somebody else was read.
        {Anybody, [&](Guest guest) { return isSameGuest(guest.bookedGuest, read); }, AddGuest},
        {Anybody, isUnnamed, AssignToGuest},
        {Anybody, isReplaceable, AssignToGuest},
        {Anybody, [](Guest guest) { return guest.isKeptByUser && isKnownByNameOnly(guest); }, AskUser},
        {Anybody, [](Guest guest) { return guest.idNoSource == FactSource::Booking; },
         AskUser}, // and hasn't been seen yet
    };
    for (const auto &[whom, holds, answer] : rules) {
        if (holds(guests[shown]))
            return {answer, shown};
        const auto found = whom == Anybody ? std::ranges::find_if(guests, holds) : guests.end();
        if (found != guests.end())
            return {answer, int(found - guests.begin())};
    }
    return {AddGuest, shown};
}
