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

void RoomGuests::nameLeft(int guest)
{
    if (!has(guest))
        return;
    ways.take();
    const auto asked = at(guest), booked = stored(guest);
    const auto &name = asked.masterGuest.name, former = booked.masterGuest.name;
    const auto &facts = tracesOf(asked).facts;
    const bool isNew = facts.meant().value("name") != name;
    lay(guest, [&](ToldFacts &facts) { facts.typeName(name); });
    if (at(guest).masterGuest != asked.masterGuest)
        Q_EMIT changed(guest);
    // A letter may have been wrong, and nobody else has come.
    const bool isLeft = facts.meant().last == Meant::Another && MasterUtil::isKnown(booked.masterGuest);
    if (!isLeft && !MasterUtil::isKnown(asked.masterGuest) && MasterUtil::isKnown(at(guest).masterGuest))
        withdrawDocument(); // they are there again
    if (isNew && isLeft && at(guest).masterGuest.idNo.isEmpty() && (!ways.hasBooked || !ways.hasBooked(former))) {
        isOffered = [=, this] {
            const int guest = find(asked);
            return guest >= 0 && at(guest).masterGuest.name == name && at(guest).masterGuest.idNo.isEmpty();
        };
        const auto say = [=, this](Meant who) {
            const int guest = find(asked);
            if (!isOffered())
                return;
            lay(guest, [&](ToldFacts &facts) { facts.say(who); });
            Q_EMIT changed(guest);
            stay.edited();
        };
        offerCorrection(name, former, {this, [say] { say(Meant::Another); }}, {this, [say] { say(Meant::Same); }});
    }
    spell(guest);
}

// The Latin name goes with the name.
void RoomGuests::spell(int guest)
{
    const auto take = [this, asked = at(guest)](const QString &latin) {
        const auto &name = asked.masterGuest.name;
        const int guest = find(asked);
        if (guest < 0 || at(guest).masterGuest.name != name || at(guest).masterGuest.name2 != asked.masterGuest.name2)
            return;
        lay(guest, [&](ToldFacts &facts) { facts.spell(name, latin); });
        Q_EMIT changed(guest);
        stay.edited();
    };
    const auto name = at(guest).masterGuest.name;
    if (name.isEmpty())
        return take({});
    NameSplitUtil::splitName(
        name, {this, [take, open = identity->asking()](const TextInputEvent &name) { take(name.latin()); }});
}

bool RoomGuests::hasOtherDocument(const MasterGuest &person)
{
    return !person.idNo.isEmpty() && !IdentityCheck::hasNationalKind(person);
}

// A form begins with the country of most guests, of which another document than the national one tells nothing.
void RoomGuests::doubtCountry(int guest)
{
    const auto &person = at(guest).masterGuest;
    const auto known = tracesOf(at(guest)).facts.meant();
    const bool isBegun =
        known.by("nation") == Teller::Form && person.nation == u"CN" && known.value("nation") == person.nation;
    if (!isBegun || !hasOtherDocument(person))
        return;
    lay(guest, [](ToldFacts &facts) { facts.tell({Teller::Form, {{"nation", ""}}}); });
    Q_EMIT changed(guest);
}

void RoomGuests::askWhoIsMeant(int guest, const Reply<> &allowed)
{
    ways.take();
    if (guest >= count()) {
        forgetWishes();
        if (ways.inLines)
            guessUnseen();
        return allowed();
    }
    doubtCountry(guest);
    const auto asked = at(guest);
    const auto known = tracesOf(asked).facts.meant();
    const auto name = asked.masterGuest.name, before = known.former();
    if (!known.isAsked())
        return askWhoIsMeant(guest + 1, allowed);
    const auto answer = [=, this](TheAlert::Button pressed) {
        const int guest = find(asked);
        if (pressed == TheAlert::CANCEL || guest < 0)
            return;
        const bool isAnother = pressed == TheAlert::YES;
        lay(guest, [&](ToldFacts &facts) { facts.say(isAnother ? Meant::Another : Meant::Same); });
        tracesOf(asked).isNewcomer |= isAnother && (ways.inLines || !asked.masterGuest.idNo.isEmpty());
        Q_EMIT changed(guest);
        stay.edited();
        confirm(allowed);
    };
    bool isBeside = false; // whoever was typed over
    for (int i = 0; i < count(); ++i)
        isBeside |= i != guest && MasterUtil::isSameName(at(i).masterGuest.name, before);
    if (isBeside || (ways.hasBooked && ways.hasBooked(before) && !MasterUtil::isSlip(name, before)))
        return answer(TheAlert::YES);
    TheAlert::show(LanguageUtil::getMessage(Language::text("guest_is_another"), name, before), Language::infoAlert(),
                   TheAlert::YES | TheAlert::NO | TheAlert::CANCEL, nullptr, {this, answer},
                   {.defaultButtonFlag = TheAlert::NO});
}
