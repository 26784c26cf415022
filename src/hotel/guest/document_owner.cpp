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
        return isNamed(guest) && read.birth.isValid() && guest.person.birth.isValid();
    };
    const auto hasTypo = [&](Guest guest) {
        const auto &name = guest.person.name;
        return guest.person.idNo.isEmpty() &&
               (MasterUtil::isTypo(name, read.name) || (!read.name2.isEmpty() && MasterUtil::isTypo(name, read.name2)));
    };
    const auto isNearlyNamed = [&](Guest guest) {
        return (guest.person.idNo.isEmpty() && isPartialName(guest.person, read)) ||
               (hasTypo(guest) && (read.name.size() > 4 || guest.requiresIdNo || isReplaceable(guest)));
    };
    // Similar names for which the user has to decide. In a short name, one different character may mean another person.
    // "Zhou Min" may be 周敏 if the document has no Latin name.
    const auto mayBeNamed = [&](Guest guest) {
        const bool isSpelled = isLatin(guest.person.name) && !isLatin(read.name + read.name2);
        return hasTypo(guest) || (guest.person.idNo.isEmpty() && isSpelled);
    };
    const auto isUnnamed = [](Guest guest) { return ::isUnnamed(guest.person); };
    // The rules are for the guest that the form shows, or for all guests, beginning with the shown one.
    enum Scope { Shown, Anybody };
    const struct
    {
        Scope scope;
        std::function<bool(Guest)> matches;
        Action action;
    } rules[] = {
        {Anybody, [](Guest guest) { return guest.hasSwappedIdNo; }, AssignToGuest},
        {Anybody, [&](Guest guest) { return !read.idNo.isEmpty() && guest.person.idNo == read.idNo; }, AssignToGuest},
        // The guest's first document, or a newer one that the user has scanned for this guest.
        {Anybody,
         [&](Guest guest) { return isNamed(guest) && (!guest.isDocumentScanned || guest.isDocumentRequested); },
         AssignToGuest},
        {Anybody, isNamedAndBorn, AssignToGuest}, // such as a passport after the identity card
        {Anybody, isNamed, AskUser},       // a second document of the guest, or of another person with the same name
        {Shown, isUnnamed, AssignToGuest}, // before isNearlyNamed, because a son has his father's family name
        {Anybody, isNearlyNamed, AssignToGuest},
        {Shown, isReplaceable, AssignToGuest},
        {Anybody, mayBeNamed, AskUser},
        // The guest who booked arrives after another guest's document was scanned.
        {Anybody, [&](Guest guest) { return isSameGuest(guest.bookedGuest, read); }, AddGuest},
        {Anybody, isUnnamed, AssignToGuest},
        {Anybody, isReplaceable, AssignToGuest},
        {Anybody, [](Guest guest) { return guest.isKeptByUser && isKnownByNameOnly(guest); }, AskUser},
        {Anybody, [](Guest guest) { return guest.idNoSource == FactSource::Booking; },
         AskUser}, // the guest's document hasn't been scanned yet
    };
    for (const auto &[scope, matches, action] : rules) {
        if (matches(guests[shown]))
            return {action, shown};
        const auto found = scope == Anybody ? std::ranges::find_if(guests, matches) : guests.end();
        if (found != guests.end())
            return {action, int(found - guests.begin())};
    }
    return {AddGuest, shown};
}
