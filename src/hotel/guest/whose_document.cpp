#include "hotel/guest/whose_document.h"

#include "hotel/shared/constants.h"

using namespace MasterUtil;

bool isUnnamed(const MasterGuest &guest)
{
    return guest.idNo.isEmpty() && (guest.name.isEmpty() || guest.name == StaticConst::NoName);
}

static bool isOnlyNamed(const GuestThere &guest)
{
    const bool isOnlyBooked = guest.nameBy <= Teller::Booking && (guest.person.idNo.isEmpty() || guest.hasOtherRooms);
    return guest.numberBy <= Teller::Booking && (isOnlyBooked || guest.isTyped);
}

bool givesWay(const GuestThere &guest)
{
    const auto &person = guest.person;
    const bool isAwaited = (guest.needsNumber && guest.lacksNumber) || (guest.isAskedFor && person.idNo.isEmpty());
    return isUnnamed(person) || (isOnlyNamed(guest) && !guest.isKept) || (isAwaited && !guest.hasMobile) ||
           (guest.isRead && guest.isRefused) || (guest.isAskedFor && person.name.isEmpty());
}

DocumentOwner DocumentOwner::of(const MasterGuest &read, const QList<GuestThere> &guests, int shown)
{
    using Guest = const GuestThere &;
    const auto isNamed = [&](Guest guest) { return isSameGuest(guest.person, read); };
    const auto isNamedAndBorn = [&](Guest guest) {
        return isNamed(guest) && read.birth.isValid() && guest.person.birth.isValid(); // on the same day
    };
    const auto isSlip = [&](Guest guest) {
        const auto &name = guest.person.name;
        return guest.person.idNo.isEmpty() &&
               (MasterUtil::isSlip(name, read.name) || (!read.name2.isEmpty() && MasterUtil::isSlip(name, read.name2)));
    };
    const auto isNearlyNamed = [&](Guest guest) {
        return (guest.person.idNo.isEmpty() && isPart(guest.person, read)) ||
               (isSlip(guest) && (read.name.size() > 4 || guest.needsNumber || givesWay(guest)));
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
        Answer answer;
    } rules[] = {
        {Anybody, [](Guest guest) { return guest.isExchanged; }, Theirs},
        {Anybody, [&](Guest guest) { return !read.idNo.isEmpty() && guest.person.idNo == read.idNo; }, Theirs},
        // Their first one, or a newer one than the hotel knows.
        {Anybody, [&](Guest guest) { return isNamed(guest) && (!guest.isRead || guest.isAskedFor); }, Theirs},
        {Anybody, isNamedAndBorn, Theirs}, // such as their passport after their identity card
        {Anybody, isNamed, Asked},         // a second one of their own, or a namesake's
        {Shown, isUnnamed, Theirs},        // a son has his father's family name
        {Anybody, isNearlyNamed, Theirs},
        {Shown, givesWay, Theirs},
        {Anybody, mayBeNamed, Asked},
        // Who booked comes after somebody else was read.
        {Anybody, [&](Guest guest) { return isSameGuest(guest.booked, read); }, Newcomers},
        {Anybody, isUnnamed, Theirs},
        {Anybody, givesWay, Theirs},
        {Anybody, [](Guest guest) { return guest.isKept && isOnlyNamed(guest); }, Asked},
        {Anybody, [](Guest guest) { return guest.numberBy == Teller::Booking; }, Asked}, // and hasn't been seen yet
    };
    for (const auto &[whom, holds, answer] : rules) {
        if (holds(guests[shown]))
            return {answer, shown};
        const auto found = whom == Anybody ? std::ranges::find_if(guests, holds) : guests.end();
        if (found != guests.end())
            return {answer, int(found - guests.begin())};
    }
    return {Newcomers, shown};
}
