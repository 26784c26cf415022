#include "app/window/notice_bar.h"
#include "base/text/language.h"
#include "hotel/guest/name_split.h"
#include "hotel/stay/stay_desk.h"
#include "screens/stay/guests/document_scanner.h"
#include "screens/stay/guests/identity_check.h"
#include "screens/stay/guests/room_guests.h"
#include "ui/panels/the_alert.h"

// Handles edits of a guest's name. A new name may be a correction, or may mean another person. A `snapshot` is an
// earlier copy of a guest: indexOf() finds this guest again, even if others were added or removed.

void RoomGuests::handleNameEdited(int guestIndex)
{
    if (!isValidIndex(guestIndex))
        return;
    options.writeInputToGuestsCallback();
    const auto loadedGuest = guestAsLoaded(guestIndex);
    const auto enteredGuest = at(guestIndex); // a copy, because the guest is updated below
    const auto &name = enteredGuest.masterGuest.name;
    const bool isNameChanged = stateOf(enteredGuest).factLog.currentIdentity().value("name") != name;
    // If the name means a different guest, this removes the data of the former one. If the user enters the former name
    // again, the data comes back.
    logFactsAndUpdateGuest(guestIndex, [&](GuestFactLog &facts) { facts.setTypedName(name); });
    if (at(guestIndex).masterGuest != enteredGuest.masterGuest)
        Q_EMIT guestChanged(guestIndex);
    // The correction of a typo doesn't mean another guest.
    const auto updatedIdentity = stateOf(enteredGuest).factLog.currentIdentity();
    const bool isOtherPerson = updatedIdentity.lastComparisonResult == IdentityMatch::Different;
    const bool isKnownGuestReplaced = isOtherPerson && GuestMatching::hasIdNoOrProfile(loadedGuest.masterGuest);
    const bool isKnownGuestRestored = !GuestMatching::hasIdNoOrProfile(enteredGuest.masterGuest) &&
                                      GuestMatching::hasIdNoOrProfile(at(guestIndex).masterGuest);
    if (isKnownGuestRestored && !isKnownGuestReplaced)
        removeGuestReplacementQuestion();
    const bool hasIdNo = !at(guestIndex).masterGuest.idNo.isEmpty(); // tells who the guest is
    const bool needsAnswer = isNameChanged && isKnownGuestReplaced && !hasIdNo;
    const auto &loadedName = loadedGuest.masterGuest.name;
    // A booker of several rooms stays in one of them, so another name in this room means another guest.
    if (needsAnswer && !isBookerOfSeveralRooms(loadedName))
        askIfNameMeansOtherGuest(enteredGuest, loadedName);
    fetchLatinNameOfGuest(guestIndex);
}

void RoomGuests::askIfNameMeansOtherGuest(const FMasterDto &snapshot, const QString &formerName)
{
    const auto name = snapshot.masterGuest.name;
    isGuestReplacementQuestionValid = [=, this] {
        const int guestIndex = indexOf(snapshot);
        return guestIndex >= 0 && at(guestIndex).masterGuest.name == name && at(guestIndex).masterGuest.idNo.isEmpty();
    };
    const auto applyDecision = [=, this](IdentityMatch decision) {
        const int guestIndex = indexOf(snapshot);
        if (!isGuestReplacementQuestionValid())
            return;
        logFactsAndUpdateGuest(guestIndex, [&](GuestFactLog &facts) { facts.setUserIdentityDecision(decision); });
        Q_EMIT guestChanged(guestIndex);
        stay.notifyRecordChanged();
    };
    askIfRenamedGuestIsDifferent(name, formerName, {this, [applyDecision] { applyDecision(IdentityMatch::Different); }},
                                 {this, [applyDecision] { applyDecision(IdentityMatch::Same); }});
}

// Updates the Latin name after the name has changed.
void RoomGuests::fetchLatinNameOfGuest(int guestIndex)
{
    const auto applyLatinName = [this, snapshot = at(guestIndex)](const QString &latin) {
        const auto &name = snapshot.masterGuest.name;
        const int guestIndex = indexOf(snapshot);
        if (guestIndex < 0)
            return;
        const auto &person = at(guestIndex).masterGuest;
        const bool wasNameEdited = person.name != name || person.name2 != snapshot.masterGuest.name2;
        if (wasNameEdited)
            return;
        logFactsAndUpdateGuest(guestIndex, [&](GuestFactLog &facts) { facts.setLatinName(name, latin); });
        Q_EMIT guestChanged(guestIndex);
        stay.notifyRecordChanged();
    };
    const auto name = at(guestIndex).masterGuest.name;
    if (name.isEmpty())
        return applyLatinName(QString());
    const auto handleReply = [applyLatinName](const TextInputEvent &splitName) {
        applyLatinName(splitName.latinName());
    };
    NameSplitUtil::splitName(name, {this, releaseAfter(identityCheck->createSaveDelayToken(), handleReply)});
}

bool RoomGuests::hasNonNationalDocument(const MasterGuest &person)
{
    return !person.idNo.isEmpty() && !IdentityCheck::hasNationalIdType(person);
}

// Removes the default country, which is China, if the guest has a document other than the national ID. It is probably
// wrong then.
void RoomGuests::clearDefaultCountryUnlessIdCard(int guestIndex)
{
    const auto &person = at(guestIndex).masterGuest;
    const auto knownIdentity = stateOf(at(guestIndex)).factLog.currentIdentity();
    const bool isUnedited = knownIdentity.value("nation") == person.nation;
    const bool isDefaultCountry =
        person.nation == u"CN" && isUnedited && knownIdentity.sourceOf("nation") == FactSource::FormDefault;
    if (!isDefaultCountry || !hasNonNationalDocument(person))
        return;
    logFactsAndUpdateGuest(guestIndex, [](GuestFactLog &facts) {
        facts.addFacts({FactSource::FormDefault, {{"nation", ""}}});
    });
    Q_EMIT guestChanged(guestIndex);
}

void RoomGuests::finishSaveChecks(const Callback<> &allowed)
{
    removeEditedPreferencesFromLoadedStay();
    if (options.showsOneLinePerGuest)
        copyHiddenFieldsFromMainGuest();
    allowed();
}

void RoomGuests::checkNamesAndCountries(int guestIndex, const Callback<> &allowed)
{
    options.writeInputToGuestsCallback();
    const bool areAllGuestsChecked = guestIndex >= count();
    if (areAllGuestsChecked)
        return finishSaveChecks(allowed);
    clearDefaultCountryUnlessIdCard(guestIndex);
    const auto snapshot = at(guestIndex);
    const auto knownIdentity = stateOf(snapshot).factLog.currentIdentity();
    const auto name = snapshot.masterGuest.name, formerName = knownIdentity.knownName();
    if (!knownIdentity.needsUserDecision())
        return checkNamesAndCountries(guestIndex + 1, allowed);
    const auto handleAnswer = [=, this](TheAlert::Button pressed) {
        const int guestIndex = indexOf(snapshot);
        if (pressed == TheAlert::CANCEL || guestIndex < 0)
            return;
        applyRenamedGuestDecision(guestIndex, snapshot,
                                  pressed == TheAlert::YES ? IdentityMatch::Different : IdentityMatch::Same);
        runSaveChecks(allowed); // starts again, because the guest's data may have changed
    };
    if (isClearlyAnotherPerson(guestIndex, formerName))
        return handleAnswer(TheAlert::YES);
    TheAlert::ask(Language::text("guest_is_another", name, formerName), TheAlert::YES | TheAlert::NO | TheAlert::CANCEL,
                  {this, handleAnswer}, {.defaultButtonFlag = TheAlert::NO});
}

bool RoomGuests::isClearlyAnotherPerson(int renamedGuest, const QString &formerName)
{
    for (int i = 0; i < count(); ++i) {
        const bool isFormerGuest = GuestMatching::isSameName(at(i).masterGuest.name, formerName);
        if (i != renamedGuest && isFormerGuest)
            return true;
    }
    // Somebody who has booked several rooms stays in only one of them. In the others, guests replace this name.
    const auto &newName = at(renamedGuest).masterGuest.name;
    return isBookerOfSeveralRooms(formerName) && !GuestMatching::differsByOneTypo(newName, formerName);
}

// `renamedGuest` is the guest as it was before the question.
void RoomGuests::applyRenamedGuestDecision(int guestIndex, const FMasterDto &renamedGuest, IdentityMatch decision)
{
    logFactsAndUpdateGuest(guestIndex, [&](GuestFactLog &facts) { facts.setUserIdentityDecision(decision); });
    const bool isOtherPerson = decision == IdentityMatch::Different;
    const bool hadFormerGuestIdNo = !renamedGuest.masterGuest.idNo.isEmpty();
    // The form with one line per guest always warns once if the other person has no number.
    const bool warnsAboutMissingIdNo = hadFormerGuestIdNo || options.showsOneLinePerGuest;
    if (isOtherPerson && warnsAboutMissingIdNo)
        stateOf(renamedGuest).isIdNoWarningPending = true; // for validateBeforeSave()
    Q_EMIT guestChanged(guestIndex);
    stay.notifyRecordChanged();
}
