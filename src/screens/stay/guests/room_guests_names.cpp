#include "app/window/notice_bar.h"
#include "base/text/language.h"
#include "hotel/guest/name_split.h"
#include "hotel/stay/stay_desk.h"
#include "screens/stay/guests/document_scanner.h"
#include "screens/stay/guests/identity_check.h"
#include "screens/stay/guests/room_guests.h"
#include "ui/panels/the_alert.h"

// Handles edits of a guest's name. A new name may be a correction, or may mean another person.

void RoomGuests::handleNameEdited(int guest)
{
    if (!isValidIndex(guest))
        return;
    options.writeInputToGuestsCallback();
    const auto snapshot = at(guest);
    const auto loadedGuest = guestAsLoaded(guest);
    const auto &name = snapshot.masterGuest.name;
    const auto &formerName = loadedGuest.masterGuest.name;
    const auto &factLog = stateOf(snapshot).factLog;
    const bool isNameChanged = factLog.currentIdentity().value("name") != name;
    logFactsAndUpdateGuest(guest, [&](GuestFactLog &facts) { facts.setTypedName(name); });
    if (at(guest).masterGuest != snapshot.masterGuest)
        Q_EMIT guestChanged(guest);
    // The correction of a typo doesn't mean another guest.
    const auto newIdentity = factLog.currentIdentity();
    const bool isDifferentGuest = newIdentity.lastComparisonResult == IdentityMatch::Different &&
                                  GuestMatching::hasIdNoOrProfile(loadedGuest.masterGuest);
    const bool isPreviousGuestRestored = !GuestMatching::hasIdNoOrProfile(snapshot.masterGuest) &&
                                         GuestMatching::hasIdNoOrProfile(at(guest).masterGuest);
    if (!isDifferentGuest && isPreviousGuestRestored)
        removeGuestReplacementQuestion();
    const bool needsAnswer = isNameChanged && isDifferentGuest && at(guest).masterGuest.idNo.isEmpty();
    if (needsAnswer && !isBookerOfSeveralRooms(formerName))
        askIfNameMeansOtherGuest(snapshot, formerName);
    fetchLatinNameOfGuest(guest);
}

void RoomGuests::askIfNameMeansOtherGuest(const FMasterDto &snapshot, const QString &formerName)
{
    const auto name = snapshot.masterGuest.name;
    isGuestReplacementQuestionValid = [=, this] {
        const int guest = indexOf(snapshot);
        return guest >= 0 && at(guest).masterGuest.name == name && at(guest).masterGuest.idNo.isEmpty();
    };
    const auto applyDecision = [=, this](IdentityMatch decision) {
        const int guest = indexOf(snapshot);
        if (!isGuestReplacementQuestionValid())
            return;
        logFactsAndUpdateGuest(guest, [&](GuestFactLog &facts) { facts.setUserIdentityDecision(decision); });
        Q_EMIT guestChanged(guest);
        stay.notifyRecordChanged();
    };
    askIfRenamedGuestIsDifferent(name, formerName, {this, [applyDecision] { applyDecision(IdentityMatch::Different); }},
                                 {this, [applyDecision] { applyDecision(IdentityMatch::Same); }});
}

// Updates the Latin name after the name has changed.
void RoomGuests::fetchLatinNameOfGuest(int guest)
{
    const auto applyLatinName = [this, snapshot = at(guest)](const QString &latin) {
        const auto &name = snapshot.masterGuest.name;
        const int guest = indexOf(snapshot);
        if (guest < 0)
            return;
        const auto &person = at(guest).masterGuest;
        const bool wasNameEdited = person.name != name || person.name2 != snapshot.masterGuest.name2;
        if (wasNameEdited)
            return;
        logFactsAndUpdateGuest(guest, [&](GuestFactLog &facts) { facts.setLatinName(name, latin); });
        Q_EMIT guestChanged(guest);
        stay.notifyRecordChanged();
    };
    const auto name = at(guest).masterGuest.name;
    if (name.isEmpty())
        return applyLatinName({});
    const auto handleReply = [applyLatinName](const TextInputEvent &name) { applyLatinName(name.latinName()); };
    NameSplitUtil::splitName(name, {this, releaseAfter(identityCheck->createSaveDelayToken(), handleReply)});
}

bool RoomGuests::hasNonNationalDocument(const MasterGuest &person)
{
    return !person.idNo.isEmpty() && !IdentityCheck::hasNationalIdType(person);
}

// Removes the default country, which is China, if the guest has a document other than the national ID. It is probably
// wrong then.
void RoomGuests::clearDefaultCountryUnlessIdCard(int guest)
{
    const auto &person = at(guest).masterGuest;
    const auto knownIdentity = stateOf(at(guest)).factLog.currentIdentity();
    const bool isUnedited = knownIdentity.value("nation") == person.nation;
    const bool isDefaultCountry =
        person.nation == u"CN" && isUnedited && knownIdentity.sourceOf("nation") == FactSource::FormDefault;
    if (!isDefaultCountry || !hasNonNationalDocument(person))
        return;
    logFactsAndUpdateGuest(guest, [](GuestFactLog &facts) {
        facts.addFacts({FactSource::FormDefault, {{"nation", ""}}});
    });
    Q_EMIT guestChanged(guest);
}

void RoomGuests::confirmRenamedGuests(int guest, const Callback<> &allowed)
{
    options.writeInputToGuestsCallback();
    if (guest >= count()) {
        removePreferencesFromMergeBase();
        if (options.showsOneLinePerGuest)
            copyHiddenFieldsFromMainGuest();
        return allowed();
    }
    clearDefaultCountryUnlessIdCard(guest);
    const auto snapshot = at(guest);
    const auto knownIdentity = stateOf(snapshot).factLog.currentIdentity();
    const auto name = snapshot.masterGuest.name, formerName = knownIdentity.knownName();
    if (!knownIdentity.needsUserDecision())
        return confirmRenamedGuests(guest + 1, allowed);
    const auto handleAnswer = [=, this](TheAlert::Button pressed) {
        const int guest = indexOf(snapshot);
        if (pressed == TheAlert::CANCEL || guest < 0)
            return;
        const bool isOtherPerson = pressed == TheAlert::YES;
        logFactsAndUpdateGuest(guest, [&](GuestFactLog &facts) {
            facts.setUserIdentityDecision(isOtherPerson ? IdentityMatch::Different : IdentityMatch::Same);
        });
        const bool hadFormerGuestIdNo = !snapshot.masterGuest.idNo.isEmpty();
        if (isOtherPerson && (options.showsOneLinePerGuest || hadFormerGuestIdNo))
            stateOf(snapshot).isConfirmedNewPerson = true;
        Q_EMIT guestChanged(guest);
        stay.notifyRecordChanged();
        runSaveChecks(allowed);
    };
    bool isFormerGuestInOtherLine = false;
    for (int i = 0; i < count(); ++i)
        isFormerGuestInOtherLine |= i != guest && GuestMatching::isSameName(at(i).masterGuest.name, formerName);
    const bool isBookerReplaced =
        isBookerOfSeveralRooms(formerName) && !GuestMatching::differsByOneTypo(name, formerName);
    if (isFormerGuestInOtherLine || isBookerReplaced)
        return handleAnswer(TheAlert::YES);
    TheAlert::ask(Language::text("guest_is_another", name, formerName), TheAlert::YES | TheAlert::NO | TheAlert::CANCEL,
                  {this, handleAnswer}, {.defaultButtonFlag = TheAlert::NO});
}
