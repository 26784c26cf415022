#include "hotel/guest/document_owner.h"

#include "hotel/shared/constants.h"

using namespace GuestMatching;

bool isUnnamed(const MasterGuest &guest)
{
    return guest.idNo.isEmpty() && (guest.name.isEmpty() || guest.name == StaticConst::NoName);
}

static bool isUnconfirmed(FactSource source)
{
    return source == FactSource::FormDefault || source == FactSource::Booking;
}

static bool isOnlyNameOfGuestKnown(const DocumentOwnerCandidate &guest)
{
    const bool isOnlyNameBooked =
        isUnconfirmed(guest.nameSource) && (guest.dataInForm.idNo.isEmpty() || guest.hasOtherRooms);
    return isUnconfirmed(guest.idNoSource) && (isOnlyNameBooked || guest.isNameBeingTyped);
}

bool isGuestReplaceableWithoutAsking(const DocumentOwnerCandidate &guest)
{
    const auto &person = guest.dataInForm;
    if (isUnnamed(person) || (guest.isScanTarget && person.name.isEmpty()))
        return true;
    if (isOnlyNameOfGuestKnown(guest) && !guest.hasUserRefusedReplacement)
        return true;
    const bool isDocumentMissing =
        (guest.requiresIdNoForCheckIn && guest.isRequiredIdNoMissing) || (guest.isScanTarget && person.idNo.isEmpty());
    const bool livesInOtherRoom = guest.isDocumentScanned && guest.isIdNoUsedInOtherRoom;
    return livesInOtherRoom || (isDocumentMissing && !guest.hasTypedMobile);
}

DocumentOwner DocumentOwner::find(const MasterGuest &holder, const QList<DocumentOwnerCandidate> &guests,
                                  int shownIndex)
{
    using Guest = const DocumentOwnerCandidate &;
    const auto hasSameIdNo = [&](Guest guest) {
        return !holder.idNo.isEmpty() && guest.dataInForm.idNo == holder.idNo;
    };
    const auto hasSameName = [&](Guest guest) { return isSameGuest(guest.dataInForm, holder); };
    const auto hasSameNameAndBirthday = [&](Guest guest) {
        const bool haveBirthdays = holder.birth.isValid() && guest.dataInForm.birth.isValid();
        return haveBirthdays && hasSameName(guest); // isSameGuest() also compares the birthdays
    };
    // Whether this is the guest's first document, or a newer one that the user has scanned for this guest.
    const auto isExpectedDocument = [&](Guest guest) {
        return hasSameName(guest) && (!guest.isDocumentScanned || guest.isScanTarget);
    };
    const auto hasTypo = [&](Guest guest) {
        const auto &name = guest.dataInForm.name;
        return guest.dataInForm.idNo.isEmpty() && (differsByOneTypo(name, holder.name) ||
                                                   (!holder.name2.isEmpty() && differsByOneTypo(name, holder.name2)));
    };
    const auto hasSimilarName = [&](Guest guest) {
        if (guest.dataInForm.idNo.isEmpty() && isPartialNameOf(guest.dataInForm, holder))
            return true;
        // In a short name, a different character may mean another person.
        const bool isLongName = holder.name.size() > 4;
        return hasTypo(guest) && (isLongName || guest.requiresIdNoForCheckIn || isGuestReplaceableWithoutAsking(guest));
    };
    // Whether the names are so similar that the user has to decide. If the document has no Latin name, "Zhou Min" may
    // or may not be 周敏.
    const auto mayHaveSameName = [&](Guest guest) {
        const bool isOnlyNamedInLatin =
            hasLatinLetters(guest.dataInForm.name) && !hasLatinLetters(holder.name + holder.name2);
        return hasTypo(guest) || (guest.dataInForm.idNo.isEmpty() && isOnlyNamedInLatin);
    };
    const auto hasNoName = [](Guest guest) { return isUnnamed(guest.dataInForm); };
    // Whether a rule only checks the guest that the form shows, or all guests, beginning with the shown one.
    enum Scope { ShownGuest, AnyGuest };
    const struct
    {
        Scope scope;
        std::function<bool(Guest)> matches;
        Action action;
    } rules[] = {
        {AnyGuest, [](Guest guest) { return guest.isIdNoSwappedWithOtherGuest; }, AssignToGuest},
        {AnyGuest, hasSameIdNo, AssignToGuest},
        {AnyGuest, isExpectedDocument, AssignToGuest},
        {AnyGuest, hasSameNameAndBirthday, AssignToGuest}, // a further document of the guest, such as a passport
        // This is a second document of the guest, or belongs to another person with the same name.
        {AnyGuest, hasSameName, AskUserToReplaceOrAdd},
        {ShownGuest, hasNoName, AssignToGuest}, // before hasSimilarName: a son's name is similar to his father's
        {AnyGuest, hasSimilarName, AssignToGuest},
        {ShownGuest, isGuestReplaceableWithoutAsking, AssignToGuest},
        {AnyGuest, mayHaveSameName, AskUserToReplaceOrAdd},
        // In the form, another guest's document has replaced the guest who booked. Now the guest who booked arrives,
        // too.
        {AnyGuest, [&](Guest guest) { return isSameGuest(guest.savedData, holder); }, AddGuest},
        {AnyGuest, hasNoName, AssignToGuest},
        {AnyGuest, isGuestReplaceableWithoutAsking, AssignToGuest},
        {AnyGuest, [](Guest guest) { return guest.hasUserRefusedReplacement && isOnlyNameOfGuestKnown(guest); },
         AskUserToReplaceOrAdd},
        // The guest's document hasn't been scanned yet.
        {AnyGuest, [](Guest guest) { return guest.idNoSource == FactSource::Booking; }, AskUserToReplaceOrAdd},
    };
    for (const auto &[scope, matches, action] : rules) {
        if (matches(guests[shownIndex]))
            return {action, shownIndex};
        if (scope == ShownGuest)
            continue;
        const auto matchingGuest = std::ranges::find_if(guests, matches);
        if (matchingGuest != guests.end())
            return {action, int(matchingGuest - guests.begin())};
    }
    return {AddGuest, shownIndex};
}
