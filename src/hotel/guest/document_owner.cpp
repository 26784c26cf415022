#include "hotel/guest/document_owner.h"

#include "hotel/shared/constants.h"

using namespace GuestMatching;

bool hasNeitherNameNorIdNo(const MasterGuest &guest)
{
    return guest.idNo.isEmpty() && (guest.name.isEmpty() || guest.name == StaticConst::NoName);
}

static bool isUnconfirmed(FactSource source)
{
    return source == FactSource::FormDefault || source == FactSource::Booking;
}

// Whether only the guest's name is known, and it comes from the booking or is still being typed. So the person who
// arrives may be another one.
static bool isIdentityUnconfirmed(const DocumentOwnerCandidate &guest)
{
    if (!isUnconfirmed(guest.idNoSource))
        return false;
    if (guest.isNameBeingTyped) // the user hasn't entered more than the name yet
        return true;
    // A booker's ID number is in all booked rooms, but the booker only stays in one of them.
    const bool mayBeBookersIdNo = guest.hasOtherRooms;
    const bool isOwnIdNoUnknown = guest.dataInForm.idNo.isEmpty() || mayBeBookersIdNo;
    return isUnconfirmed(guest.nameSource) && isOwnIdNoUnknown;
}

bool isGuestReplaceableWithoutAsking(const DocumentOwnerCandidate &guest)
{
    const auto &person = guest.dataInForm;
    const bool getsNameFromScan = guest.isScanTarget && person.name.isEmpty();
    if (hasNeitherNameNorIdNo(person) || getsNameFromScan)
        return true;
    if (isIdentityUnconfirmed(guest) && !guest.mustAskBeforeReplacement)
        return true;
    // The document was scanned here, but the guest lives in another room.
    const bool wasScannedByMistake = guest.isDocumentScanned && guest.isIdNoUsedInOtherRoom;
    if (wasScannedByMistake)
        return true;
    // In the cases above, the user may have entered the phone number for the document's holder. Here, it belongs to
    // this guest, and the holder must not get it.
    if (guest.hasTypedMobile)
        return false;
    // isRequiredIdNoMissing can also be true for guests in house, who aren't replaced for this reason.
    const bool isRequiredDocumentMissing = guest.requiresIdNoForCheckIn && guest.isRequiredIdNoMissing;
    const bool isFirstDocument = guest.isScanTarget && person.idNo.isEmpty();
    return isRequiredDocumentMissing || isFirstDocument;
}

DocumentOwner DocumentOwner::find(const MasterGuest &holder, const QList<DocumentOwnerCandidate> &guests,
                                  int shownIndex)
{
    using Guest = const DocumentOwnerCandidate &; // the parameter of all rules
    const auto hasSameIdNo = [&](Guest guest) {
        return !holder.idNo.isEmpty() && guest.dataInForm.idNo == holder.idNo;
    };
    const auto hasSameNameAndNoOtherBirthday = [&](Guest guest) { return isSameGuest(guest.dataInForm, holder); };
    const auto hasSameNameAndBirthday = [&](Guest guest) {
        const bool haveBirthdays = holder.birth.isValid() && guest.dataInForm.birth.isValid();
        return haveBirthdays && hasSameNameAndNoOtherBirthday(guest);
    };
    // Whether this is the guest's first document, or a newer one that the user has scanned for this guest.
    const auto isExpectedDocument = [&](Guest guest) {
        return hasSameNameAndNoOtherBirthday(guest) && (!guest.isDocumentScanned || guest.isScanTarget);
    };
    // Names that are only similar are compared for guests without an ID number.
    const auto hasTypo = [&](Guest guest) {
        const auto &name = guest.dataInForm.name;
        return guest.dataInForm.idNo.isEmpty() && (differsByOneTypo(name, holder.name) ||
                                                   (!holder.name2.isEmpty() && differsByOneTypo(name, holder.name2)));
    };
    const auto hasSimilarName = [&](Guest guest) {
        if (guest.dataInForm.idNo.isEmpty() && isPartialNameOf(guest.dataInForm, holder))
            return true;
        if (!hasTypo(guest))
            return false;
        // In a short name, a different character may mean another person. But if a guest still has to show a document,
        // it is probably this one.
        constexpr int longestChineseName = 4;
        const bool isLongName = holder.name.size() > longestChineseName;
        const bool isDocumentExpected = guest.requiresIdNoForCheckIn;
        return isLongName || isDocumentExpected || isGuestReplaceableWithoutAsking(guest);
    };
    // Whether the names are so similar that the user has to decide. If the document has no Latin name, "Zhou Min" may
    // or may not be 周敏.
    const auto mayHaveSameName = [&](Guest guest) {
        const bool isOnlyNamedInLatin =
            hasLatinLetters(guest.dataInForm.name) && !hasLatinLetters(holder.name + holder.name2);
        return hasTypo(guest) || (guest.dataInForm.idNo.isEmpty() && isOnlyNamedInLatin);
    };
    const auto isUnknown = [](Guest guest) { return hasNeitherNameNorIdNo(guest.dataInForm); };
    // Whether a rule only checks the guest that the form shows, or all guests, beginning with the shown one.
    enum Scope { ShownGuest, AnyGuest };
    const struct
    {
        Scope scope;
        std::function<bool(Guest)> matches;
        Action action;
    } rules[] = {
        // Before hasSameIdNo, which would find the guest who has this number by mistake.
        {AnyGuest, [](Guest guest) { return guest.isHolderWithSwappedIdNo; }, AssignToGuest},
        {AnyGuest, hasSameIdNo, AssignToGuest},
        {AnyGuest, isExpectedDocument, AssignToGuest},
        {AnyGuest, hasSameNameAndBirthday, AssignToGuest}, // a further document of the guest, such as a passport
        // This is a second document of the guest, or belongs to another person with the same name.
        {AnyGuest, hasSameNameAndNoOtherBirthday, AskUserToReplaceOrAdd},
        // The form shows an empty guest. This comes before hasSimilarName, because a son's name may be similar to that
        // of his father, who is already in the room.
        {ShownGuest, isUnknown, AssignToGuest},
        {AnyGuest, hasSimilarName, AssignToGuest},
        {ShownGuest, isGuestReplaceableWithoutAsking, AssignToGuest},
        {AnyGuest, mayHaveSameName, AskUserToReplaceOrAdd},
        // This guest was saved with the holder's name, but the user has entered another name since. So someone else has
        // arrived first, and now the holder arrives, too.
        {AnyGuest, [&](Guest guest) { return isSameGuest(guest.savedData, holder); }, AddGuest},
        {AnyGuest, isUnknown, AssignToGuest},
        {AnyGuest, isGuestReplaceableWithoutAsking, AssignToGuest},
        // This guest would otherwise be replaced without a question.
        {AnyGuest, [](Guest guest) { return guest.mustAskBeforeReplacement && isIdentityUnconfirmed(guest); },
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
    return {AddGuest, shownIndex}; // the holder is none of the guests
}
