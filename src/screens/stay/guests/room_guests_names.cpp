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

// Anybody may come in place of who booked; who was named since is meant, also where the name is mended.
bool RoomGuests::forgetFormer(int guest, FMasterDto former)
{
    auto booked = stay.loaded();
    const auto *known = at(guest).isNew() ? nullptr : StayDesk::guestOf(booked, at(guest).masterBase.id);
    const auto &before = former.masterGuest;
    const bool isAskedLater =
        MasterUtil::isKnown(before) && MasterUtil::isSlip(at(guest).masterGuest.name, before.name);
    if (!known || known->masterGuest.name != before.name || isAskedLater)
        former.masterBase.sta.clear();
    if (!MasterUtil::forgetFormer(at(guest), former))
        return false;
    readNumber(at(guest).masterGuest);                               // both may be women
    if (at(guest).masterBase.memberNo == former.masterBase.memberNo) // whoever came may have brought theirs
        forgetCard(guest);
    return true;
}

// A letter may have been wrong, and nobody else has come.
void RoomGuests::offerFormer(const FMasterDto &asked, FMasterDto former)
{
    const auto &before = former.masterGuest;
    if (!MasterUtil::isKnown(before))
        return;
    tracesOf(asked).replaced = former;
    const auto same = [=, this] {
        const int guest = find(asked);
        if (guest < 0 || at(guest).masterGuest.name != asked.masterGuest.name || !at(guest).masterGuest.idNo.isEmpty())
            return;
        tracesOf(asked).replaced.reset();
        auto &person = at(guest);
        MasterUtil::giveBack(person, former);
        const auto &base = former.masterBase;
        // The card had brought no rate.
        if (person.masterBase.memberNo.isEmpty() && stored(guest).masterBase.memberNo == base.memberNo) {
            person.masterBase.setCard(base.memberNo, base.innerCardId);
            person.masterDes.cardLevelDes = former.masterDes.cardLevelDes;
        }
        tracesOf(person).lookedAt = person;
        Q_EMIT changed(guest);
        stay.edited();
        if (person.masterBase.memberNo != base.memberNo)
            useCard(person, "self", base.memberNo);
    };
    if (asked.masterGuest.name == before.name || MasterUtil::isSlip(asked.masterGuest.name, before.name)) {
        withdrawDocument();
        same();
        noteName(find(asked), former);
    } else if (!ways.hasBooked || !ways.hasBooked(before.name)) {
        offerCorrection(asked.masterGuest.name, before.name, {this, [=, this] { tracesOf(asked).replaced.reset(); }},
                        {this, same});
    }
}

// The Latin name goes with the name.
void RoomGuests::nameLeft(int guest)
{
    if (!has(guest))
        return;
    ways.take();
    auto &known = tracesOf(at(guest));
    const auto former = known.beforeNumber.value_or(known.lookedAt);
    const bool hasNumber = at(guest).masterGuest.idNo == former.masterGuest.idNo;
    if (forgetFormer(guest, former)) {
        known.lookedAt = at(guest);
        known.beforeNumber.reset();
        Q_EMIT changed(guest);
        if (hasNumber)
            offerFormer(at(guest), former);
    } else if (const auto &now = at(guest).masterGuest; known.replaced && !now.name.isEmpty() && now.idNo.isEmpty() &&
                                                        now.name != known.lookedAt.masterGuest.name) {
        known.lookedAt.masterGuest.name = now.name;
        offerFormer(at(guest), *known.replaced);
    }
    noteName(guest, known.lookedAt);
    const auto take = [this, asked = at(guest)](const QString &latin) {
        change(asked, [&](FMasterDto &guest) {
            if (guest.masterGuest.name == asked.masterGuest.name && guest.masterGuest.name2 == asked.masterGuest.name2)
                guest.masterGuest.name2 = latin;
        });
    };
    const auto name = at(guest).masterGuest.name;
    if (name.isEmpty())
        return take({});
    NameSplitUtil::splitName(name, {this, [take, open = identity->asking()](const TextInputEvent &name) {
                                        take(name.name2().trimmed().left(60));
                                    }});
}

void RoomGuests::makeWay(int guest, FMasterDto former)
{
    former.masterBase.sta = StaySta::RESERVED; // somebody comes in their place
    if (MasterUtil::forgetFormer(at(guest), former))
        forgetCard(guest);
    isMeant(guest);
    Q_EMIT changed(guest);
}

void RoomGuests::isMeant(int guest)
{
    auto &known = tracesOf(at(guest));
    if (const auto idNo = known.lookedAt.masterGuest.idNo; idNo != at(guest).masterGuest.idNo)
        isNobodys(idNo);
    known = {.lookedAt = at(guest), .wishes = known.wishes, .isNewcomer = known.isNewcomer};
}

void RoomGuests::noteName(int guest, const FMasterDto &former)
{
    auto &renamed = tracesOf(at(guest)).renamed;
    const auto before = renamed ? renamed->former.masterGuest : former.masterGuest;
    const auto &person = at(guest).masterGuest;
    // Who mends a letter beside the number that they typed themselves has one guest in mind.
    const bool isMended = typed.contains(person.idNo) && !(person.profileId.orZero() > 0) &&
                          person.name.startsWith(before.name.left(1), Qt::CaseInsensitive);
    if (isMended || !MasterUtil::isRenamed(person, before))
        return renamed.reset();
    NoticeBar::takeBack("holder" + before.idNo);
    if (renamed)
        return;
    auto was = at(guest);
    was.masterGuest.name = before.name;
    was.masterGuest.name2 = before.name2;
    renamed = {was, {}};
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
    const auto asked = at(guest);
    const auto was = tracesOf(asked).renamed.value_or(Renamed());
    const auto name = asked.masterGuest.name, before = was.former.masterGuest.name;
    if (!MasterUtil::isRenamed(asked.masterGuest, was.former.masterGuest) || was.corrected == name)
        return askWhoIsMeant(guest + 1, allowed);
    const auto answer = [=, this](TheAlert::Button pressed) {
        const int guest = find(asked);
        if (pressed == TheAlert::CANCEL || guest < 0)
            return;
        if (pressed == TheAlert::YES) {
            makeWay(guest, was.former);
            nameLeft(guest);
            if (ways.inLines)
                tracesOf(asked).isNewcomer = true;
        } else if (auto &renamed = tracesOf(asked).renamed) {
            renamed->corrected = name;
        }
        confirm(allowed);
    };
    if (ways.hasBooked && ways.hasBooked(before))
        return answer(TheAlert::YES);
    TheAlert::show(LanguageUtil::getMessage(Language::text("guest_is_another"), name, before), Language::infoAlert(),
                   TheAlert::YES | TheAlert::NO | TheAlert::CANCEL, nullptr, {this, answer},
                   {.defaultButtonFlag = TheAlert::NO});
}
