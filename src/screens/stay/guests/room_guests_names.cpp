#include "app/window/notice_bar.h"
#include "base/text/language.h"
#include "hotel/guest/name_split.h"
#include "hotel/stay/stay_desk.h"
#include "local/language_util.h"
#include "screens/stay/guests/document_scanner.h"
#include "screens/stay/guests/identity_check.h"
#include "screens/stay/guests/room_guests.h"
#include "ui/panels/the_alert.h"

// Who is meant where another name is typed over a guest.

void RoomGuests::handleNameEdited(int guest)
{
    if (!isValidIndex(guest))
        return;
    options.applyInput();
    const auto asked = at(guest), booked = serverGuest(guest);
    const auto &name = asked.masterGuest.name, former = booked.masterGuest.name;
    const auto &facts = stateOf(asked).facts;
    const bool isNew = facts.currentIdentity().value("name") != name;
    updateFacts(guest, [&](GuestFactLog &facts) { facts.setTypedName(name); });
    if (at(guest).masterGuest != asked.masterGuest)
        Q_EMIT changed(guest);
    // A letter may have been wrong, and nobody else has come.
    const bool isLeft =
        facts.currentIdentity().lastMatch == IdentityMatch::Different && MasterUtil::isIdentified(booked.masterGuest);
    if (!isLeft && !MasterUtil::isIdentified(asked.masterGuest) && MasterUtil::isIdentified(at(guest).masterGuest))
        removeScanNotice(); // they are there again
    if (isNew && isLeft && at(guest).masterGuest.idNo.isEmpty() &&
        (!options.isMultiRoomBooker || !options.isMultiRoomBooker(former))) {
        isOfferValid = [=, this] {
            const int guest = indexOf(asked);
            return guest >= 0 && at(guest).masterGuest.name == name && at(guest).masterGuest.idNo.isEmpty();
        };
        const auto say = [=, this](IdentityMatch who) {
            const int guest = indexOf(asked);
            if (!isOfferValid())
                return;
            updateFacts(guest, [&](GuestFactLog &facts) { facts.setUserDecision(who); });
            Q_EMIT changed(guest);
            stay.notifyEdited();
        };
        showRenameNotice(name, former, {this, [say] { say(IdentityMatch::Different); }},
                         {this, [say] { say(IdentityMatch::Same); }});
    }
    fetchLatinName(guest);
}

// The Latin name goes with the name.
void RoomGuests::fetchLatinName(int guest)
{
    const auto take = [this, asked = at(guest)](const QString &latin) {
        const auto &name = asked.masterGuest.name;
        const int guest = indexOf(asked);
        if (guest < 0 || at(guest).masterGuest.name != name || at(guest).masterGuest.name2 != asked.masterGuest.name2)
            return;
        updateFacts(guest, [&](GuestFactLog &facts) { facts.setLatinName(name, latin); });
        Q_EMIT changed(guest);
        stay.notifyEdited();
    };
    const auto name = at(guest).masterGuest.name;
    if (name.isEmpty())
        return take({});
    NameSplitUtil::splitName(
        name, {this, [take, open = identity->holdSave()](const TextInputEvent &name) { take(name.latinName()); }});
}

bool RoomGuests::hasNonNationalDocument(const MasterGuest &person)
{
    return !person.idNo.isEmpty() && !IdentityCheck::hasNationalIdType(person);
}

// A form begins with the country of most guests, of which another document than the national one tells nothing.
void RoomGuests::clearDefaultCountry(int guest)
{
    const auto &person = at(guest).masterGuest;
    const auto known = stateOf(at(guest)).facts.currentIdentity();
    const bool isBegun = known.sourceOf("nation") == FactSource::FormDefault && person.nation == u"CN" &&
                         known.value("nation") == person.nation;
    if (!isBegun || !hasNonNationalDocument(person))
        return;
    updateFacts(guest, [](GuestFactLog &facts) { facts.add({FactSource::FormDefault, {{"nation", ""}}}); });
    Q_EMIT changed(guest);
}

void RoomGuests::confirmIdentities(int guest, const Callback<> &allowed)
{
    options.applyInput();
    if (guest >= count()) {
        removeUnsavedPreferences();
        if (options.isOneLinePerGuest)
            fillHiddenFields();
        return allowed();
    }
    clearDefaultCountry(guest);
    const auto asked = at(guest);
    const auto known = stateOf(asked).facts.currentIdentity();
    const auto name = asked.masterGuest.name, before = known.formerName();
    if (!known.needsUserDecision())
        return confirmIdentities(guest + 1, allowed);
    const auto answer = [=, this](TheAlert::Button pressed) {
        const int guest = indexOf(asked);
        if (pressed == TheAlert::CANCEL || guest < 0)
            return;
        const bool isAnother = pressed == TheAlert::YES;
        updateFacts(guest, [&](GuestFactLog &facts) {
            facts.setUserDecision(isAnother ? IdentityMatch::Different : IdentityMatch::Same);
        });
        stateOf(asked).isNewcomer |= isAnother && (options.isOneLinePerGuest || !asked.masterGuest.idNo.isEmpty());
        Q_EMIT changed(guest);
        stay.notifyEdited();
        confirm(allowed);
    };
    bool isBeside = false; // whoever was typed over
    for (int i = 0; i < count(); ++i)
        isBeside |= i != guest && MasterUtil::isSameName(at(i).masterGuest.name, before);
    if (isBeside ||
        (options.isMultiRoomBooker && options.isMultiRoomBooker(before) && !MasterUtil::isTypo(name, before)))
        return answer(TheAlert::YES);
    TheAlert::show(LanguageUtil::getMessage(Language::text("guest_is_another"), name, before), Language::infoAlert(),
                   TheAlert::YES | TheAlert::NO | TheAlert::CANCEL, nullptr, {this, answer},
                   {.defaultButtonFlag = TheAlert::NO});
}
