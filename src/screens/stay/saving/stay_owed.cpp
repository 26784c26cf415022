#include "screens/stay/saving/stay_owed.h"

#include "hotel/guest/guest_registration.h"
#include "hotel/staff/session.h"
#include "hotel/stay/stay_desk.h"
#include "local/options.h"
#include "remote/background.h"
#include "screens/stay/saving/nameless_rooms.h"
#include "screens/stay/saving/stay_follow_up.h"
#include "ui/panels/fault_message.h"
#include "ui/panels/passing_note.h"
#include "ui/panels/the_alert.h"

static const char *const kind = "owed";

StayOwed::StayOwed(const Change &change, const Unfinished &work)
    : change(change)
    , work(work)
{}

std::shared_ptr<StayOwed> StayOwed::keep(const Change &change)
{
    const auto *way = change.isLeaving ? "out " : change.before.isNew() ? "in " : "";
    const Unfinished work(kind, way + change.stays.value(0));
    work.keep(QVariantMap{{"stays", change.stays},
                          {"before", QVariant::fromValue(change.before)},
                          {"isLeaving", change.isLeaving},
                          {"sentAt", change.sentAt}});
    work.claim();
    return std::make_shared<StayOwed>(change, work);
}

void StayOwed::arrived()
{
    work.letGo();
    change.hasArrived = true;
    change.sentAt = QDateTime::currentDateTime();
    keep(change)->follow();
}

void StayOwed::unheard(const Fault &fault)
{
    if (Underway::isRefused(fault))
        return done();
    for (const auto &id : std::as_const(change.stays))
        lookLater(id);
}

void StayOwed::follow()
{
    for (const auto &id : QStringList(change.stays))
        look(id);
}

// Another program may be at it, or what the last login has sent.
void StayOwed::look(const QString &id)
{
    work.attempt([id, self = shared_from_this()] { self->ask(id); });
}

void StayOwed::lookLater(const QString &id)
{
    Unfinished::later([id, self = shared_from_this()] { self->look(id); });
}

static QStringList guestsOf(const FMasterDto &room)
{
    QStringList names{room.called()};
    for (const auto &sharer : room.masterLiveList)
        if (sharer.masterBase.sta == StaySta::IN_HOUSE)
            names << sharer.masterGuest.name;
    return names;
}

void StayOwed::ask(const QString &id)
{
    auto *login = UserManager::whileLoggedIn();
    const auto told = [=, this, self = shared_from_this()](std::optional<FMasterDto> now) {
        if (!work.isOpen())
            return;
        // Whoever was added to the room since came with another save.
        if (now && !change.before.isNew())
            now->masterLiveList.removeIf([before = change.before](const FMasterDto &sharer) mutable {
                return !StayDesk::guestOf(before, sharer.masterBase.id);
            });
        const bool isInHouse = now && now->masterBase.sta == StaySta::IN_HOUSE;
        const bool isGone = !now || now->masterBase.sta == StaySta::DELETED;
        auto before = change.before;
        // The deposit is asked for where the stay is opened.
        if (now && before.isNew())
            before.masterBase.extraFlag = now->masterBase.extraFlag;
        // Who came along was on no list.
        if (isInHouse && now->isRoomMain() && change.hasArrived && before.isNew()) {
            const auto names = guestsOf(*now);
            if (names.size() > 1)
                together << names.join(", ");
        }
        if (isInHouse)
            (change.sentAt < UserManager::getLoginTimeClient() ? NamelessRooms::tell : NamelessRooms::await)(*now);
        if (change.isLeaving && isGone) {
            tellLeft(before);
        } else if (!change.isLeaving && isInHouse &&
                   (change.hasArrived || !StayDesk::followUps(before, *now, {}, {}).police.isEmpty())) {
            StayFollowUp{.goesOn = change.isOneOfMany, .isOneOfMany = change.isOneOfMany, .elsewhere = documents}.begin(
                before, *now);
            for (const auto &guest : now->masterLiveList + QList{*now})
                documents << guest.masterGuest.idNo;
        } else if (!change.hasArrived &&
                   change.sentAt.addSecs(Underway::longestWay.count()) > QDateTime::currentDateTime()) {
            return lookLater(id);
        }
        change.stays.removeOne(id);
        if (!change.stays.isEmpty())
            return;
        work.done();
        if (!together.isEmpty())
            sayInPassing(TheAlert::about(Language::text("checked_in_together"), together));
    };
    const LookUp background(login);
    StayDesk::load(id.toDouble(), false, {login, told},
                   {login, [id, self = shared_from_this()](const Fault &) { self->lookLater(id); }});
}

void StayOwed::tellLeft(const FMasterDto &guest)
{
    if (guest.masterBase.sta != StaySta::RESERVED && isOn("interface", "send_to_police"))
        MasterUtil::sendDataToPolice(guest, MasterUtil::CHECK_OUT, false);
}

void StayOwed::resume()
{
    for (const auto &work : Unfinished::all(kind)) {
        const auto kept = work.what();
        const Change change{.stays = value(kept, "stays").toStringList(),
                            .before = toRecord<FMasterDto>(value(kept, "before")),
                            .isLeaving = value(kept, "isLeaving").toBool(),
                            .sentAt = value(kept, "sentAt").toDateTime()};
        // What this login owes it looks after itself.
        if (change.sentAt < UserManager::getLoginTimeClient())
            std::make_shared<StayOwed>(change, work)->follow();
    }
}
