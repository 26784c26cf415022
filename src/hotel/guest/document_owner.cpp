#include "hotel/guest/document_owner.h"

#include "hotel/shared/constants.h"

using namespace GuestMatching;

bool isUnnamed(const MasterGuest &guest)
{
    return guest.idNo.isEmpty() && (guest.name.isEmpty() || guest.name == StaticConst::NoName);
}

static bool isOnlyNameOfGuestKnown(const DocumentOwnerCandidate &guest)
{
    const bool isNameFromBooking =
        guest.nameSource <= FactSource::Booking && (guest.dataInForm.idNo.isEmpty() || guest.hasOtherRooms);
    return guest.idNoSource <= FactSource::Booking && (isNameFromBooking || guest.isNameBeingTyped);
}

bool isGuestReplaceableWithoutAsking(const DocumentOwnerCandidate &guest)
{
    const auto &person = guest.dataInForm;
    const bool isDocumentMissing =
        (guest.requiresIdNoForCheckIn && guest.isRequiredIdNoMissing) || (guest.isScanTarget && person.idNo.isEmpty());
    return isUnnamed(person) || (isOnlyNameOfGuestKnown(guest) && !guest.hasUserRefusedReplacement) ||
           (isDocumentMissing && !guest.hasTypedMobile) || (guest.isDocumentScanned && guest.isIdNoUsedInOtherRoom) ||
           (guest.isScanTarget && person.name.isEmpty());
}

DocumentOwner DocumentOwner::find(const MasterGuest &holder, const QList<DocumentOwnerCandidate> &guests,
                                  int shownIndex)
{
    using Guest = const DocumentOwnerCandidate &;
    const auto hasSameName = [&](Guest guest) { return isSameGuest(guest.dataInForm, holder); };
    const auto hasSameNameAndBirthday = [&](Guest guest) {
        return hasSameName(guest) && holder.birth.isValid() && guest.dataInForm.birth.isValid();
    };
    const auto hasTypo = [&](Guest guest) {
        const auto &name = guest.dataInForm.name;
        return guest.dataInForm.idNo.isEmpty() &&
               (GuestMatching::differsByOneTypo(name, holder.name) ||
                (!holder.name2.isEmpty() && GuestMatching::differsByOneTypo(name, holder.name2)));
    };
    const auto hasSimilarName = [&](Guest guest) {
        return (guest.dataInForm.idNo.isEmpty() && isPartialNameOf(guest.dataInForm, holder)) ||
               (hasTypo(guest) &&
                (holder.name.size() > 4 || guest.requiresIdNoForCheckIn || isGuestReplaceableWithoutAsking(guest)));
    };
    // Whether the names are so similar that the user has to decide. In a short name, a different character may be a
    // typing error, or mean another person. If the document has no Latin name, "Zhou Min" may or may not be 周敏.
    const auto mayHaveSameName = [&](Guest guest) {
        const bool isOnlyNamedInLatin =
            hasLatinLetters(guest.dataInForm.name) && !hasLatinLetters(holder.name + holder.name2);
        return hasTypo(guest) || (guest.dataInForm.idNo.isEmpty() && isOnlyNamedInLatin);
    };
    const auto isUnnamed = [](Guest guest) { return ::isUnnamed(guest.dataInForm); };
    // Whether a rule only checks the guest that the form shows, or all guests, beginning with the shown one.
    enum Scope { ShownGuest, AnyGuest };
    const struct
    {
        Scope scope;
        std::function<bool(Guest)> matches;
        Action action;
    } rules[] = {
        {AnyGuest, [](Guest guest) { return guest.isIdNoSwappedWithOtherGuest; }, AssignToGuest},
        {AnyGuest, [&](Guest guest) { return !holder.idNo.isEmpty() && guest.dataInForm.idNo == holder.idNo; },
         AssignToGuest},
        // This is the guest's first document, or a newer one that the user has scanned for this guest.
        {AnyGuest, [&](Guest guest) { return hasSameName(guest) && (!guest.isDocumentScanned || guest.isScanTarget); },
         AssignToGuest},
        {AnyGuest, hasSameNameAndBirthday, AssignToGuest}, // a further document of the guest, such as a passport
        {AnyGuest, hasSameName,
         AskUserToReplaceOrAdd}, // a second document of the guest, or of another person with the same name
        {ShownGuest, isUnnamed, AssignToGuest}, // before hasSimilarName: a son's name is similar to his father's
        {AnyGuest, hasSimilarName, AssignToGuest},
        {ShownGuest, isGuestReplaceableWithoutAsking, AssignToGuest},
        {AnyGuest, mayHaveSameName, AskUserToReplaceOrAdd},
        // In the form, another guest's document has replaced the guest who booked. Now the guest who booked arrives,
        // too.
        {AnyGuest, [&](Guest guest) { return isSameGuest(guest.savedData, holder); }, AddGuest},
        {AnyGuest, isUnnamed, AssignToGuest},
        {AnyGuest, isGuestReplaceableWithoutAsking, AssignToGuest},
        {AnyGuest, [](Guest guest) { return guest.hasUserRefusedReplacement && isOnlyNameOfGuestKnown(guest); },
         AskUserToReplaceOrAdd},
        {AnyGuest, [](Guest guest) { return guest.idNoSource == FactSource::Booking; },
         AskUserToReplaceOrAdd}, // the guest's document hasn't been scanned yet
    };
    for (const auto &[scope, matches, action] : rules) {
        if (matches(guests[shownIndex]))
            return {action, shownIndex};
        const auto matchingGuest = scope == AnyGuest ? std::ranges::find_if(guests, matches) : guests.end();
        if (matchingGuest != guests.end())
            return {action, int(matchingGuest - guests.begin())};
    }
    return {AddGuest, shownIndex};
}
