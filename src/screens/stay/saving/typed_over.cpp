#include "screens/stay/saving/typed_over.h"

#include "base/date_utils.h"
#include "hotel/guest/who_is_meant.h"
#include "hotel/reservation/blocks.h"
#include "hotel/room/rooms_sold.h"
#include "hotel/staff/session.h"
#include "hotel/stay/stay_desk.h"
#include "ui/forms/field_table.h"
#include "ui/panels/the_alert.h"
#include "ui/theme/texts.h"

namespace {

// What a user would miss, with its caption, beside what forms show of the guests. Other fields follow from these.
using Facts = QList<std::pair<const char *, const char *>>;

const Facts ofStay{{"masterBase.rmno", "room_no_colon"},
                   {"masterBase.market", "market_colon"},
                   {"masterBase.src", "source_colon"},
                   {"masterBase.channel", "mem_channel"},
                   {"masterBase.companyId", "company"},
                   {"masterBase.salesman", "salesman_colon"},
                   {"masterBase.cmscode", "commission_code_colon"},
                   {"masterBase.rsvMan", "res_p_colon"},
                   {"masterBase.mobile", "cellphone_colon"},
                   {"masterBase.cutoffDate", "resrv_hold_until_colon"}};
const Facts ofRoom{
    {"arr", "arriving_colon"},         {"rsvArrDate", "arriving_colon"},     {"dep", "leaving_colon"},
    {"rsvDepDate", "leaving_colon"},   {"rmtype", "room_type_colon"},        {"ratecode", "room_rate_code_colon"},
    {"realRate", "house_price_colon"}, {"dscReason", "preferential_reason"}, {"packages", "packrate_colon"}};

// What a stay says there; named by the record's id and the field.
struct FactValue
{
    QByteArray name;
    QString caption;
    QVariant value;
};

QList<FactValue> factsOf(const FMasterDto &stay)
{
    QList<FactValue> all;
    const auto tell = [&](Num id, QByteArray field, const QString &caption, const QVariant &value) {
        all.append({id.toString().toLatin1() + ' ' + field.replace('.', ' '), caption, value});
    };
    const auto add = [&](const auto &record, Num id, const Facts &facts, const QString &whose = {}) {
        const auto row = QVariant::fromValue(record);
        for (const auto &[field, caption] : facts)
            if (const auto known = value(row, field); known.isValid())
                tell(id, field, whose + captionText(caption), known);
    };
    const auto addGuest = [&](const FMasterDto &guest, const QString &whose = {}) {
        const auto id = guest.masterBase.id;
        for (const auto &field : MasterUtil::guestFields())
            if (const auto *caption = MasterUtil::captionOf(field))
                tell(id, field, whose + captionText(caption), MasterUtil::guestField(guest, field));
        add(guest, id, {{"masterBase.remark", "remark"}}, whose);
    };
    const auto &base = stay.masterBase;
    addGuest(stay);
    add(stay, base.id, ofStay);
    for (const auto &sharer : stay.masterLiveList)
        addGuest(sharer, sharer.masterGuest.name + ", ");
    if (stay.rsvSrcList.isEmpty())
        add(base, base.id, ofRoom);
    for (const auto &block : stay.rsvSrcList) {
        const auto whose = stay.rsvSrcList.size() > 1 ? block.rmtype + ", " : QString();
        add(block, block.id, ofRoom, whose);
        tell(block.id, "rooms", whose + captionText("resrv_rooms_colon"), block.rmnum + arrangedRooms(stay, block));
    }
    return all;
}

// Something was typed of a guest who isn't there any more: nobody else gets it.
QString whoIsGone(const FMasterDto &typed, FMasterDto loaded, FMasterDto now)
{
    for (const auto &guest : QList<FMasterDto>{typed} + typed.masterLiveList) {
        const auto id = guest.masterBase.id;
        const auto *known = guest.isNew() ? nullptr : StayDesk::guestOf(loaded, id),
                   *there = StayDesk::guestOf(now, id);
        if (!known || !StayDesk::isGuestTyped(guest, *known) || MasterUtil::isAnother(guest, *known))
            continue;
        const auto &name = known->masterGuest.name;
        if (!there)
            return name + ": " + Language::text("stay_closed_meanwhile");
        if (StayDesk::isGivenAway(guest, *known, *there))
            return LanguageUtil::getMessage(Language::text("guest_replaced_meanwhile"), name, there->masterGuest.name);
    }
    return {};
}

// The user has seen why, and wants it otherwise.
Fault givenUp()
{
    auto told = Fault::business({});
    told.isTold = true;
    return told;
}

} // namespace

void typedOver(const FMasterDto &typed, const FMasterDto &loaded, const Reply<FMasterDto, FMasterDto> &go,
               const Reply<Fault> &failed)
{
    const auto lay = [=](const FMasterDto &stay, const FMasterDto &now) {
        auto *login = UserManager::whileLoggedIn();
        auto mine = typed, received = loaded;
        StayDesk::settleGuests(mine, received, now);
        if (const auto gone = whoIsGone(mine, received, now); !gone.isEmpty())
            return void(TheAlert::show(gone, Language::infoAlert(), TheAlert::OK, nullptr,
                                       {login, [failed](TheAlert::Button) { failed(givenUp()); }}));
        QVariantMap before, there;
        for (const auto &fact : factsOf(received))
            before.insert(fact.name, fact.value);
        for (const auto &fact : factsOf(now))
            there.insert(fact.name, fact.value);
        Typed changes;
        for (const auto &fact : factsOf(mine))
            if (before.contains(fact.name) && there.contains(fact.name) && fact.value != before[fact.name])
                changes.edits.append({{}, fact.name, fact.caption, before[fact.name], fact.value, false});
        changes.layOver(there, {login, [=](const QVariant &) { go(stay, now); }},
                        {login, [failed] { failed(givenUp()); }});
    };
    StayDesk::asItIs(typed, loaded, {UserManager::whileLoggedIn(), lay}, failed);
}

void saveTyped(const FMasterDto &typed, const FMasterDto &loaded, const Reply<FMasterDto> &saved,
               const Reply<Fault> &failed, const Reply<FMasterDto, FMasterDto> &leaving)
{
    endNotSaved();
    auto *login = UserManager::whileLoggedIn();
    const auto sell = [=](const FMasterDto &stay, const FMasterDto &now) {
        const auto send = [=] {
            leaving(stay, now);
            StayDesk::send(stay, now, saved, failed);
        };
        askDays(stay, now, {login, send}, failed);
    };
    typed.isNew() ? sell(typed, loaded) : typedOver(typed, loaded, {login, sell}, failed);
}

// Where there is such a question, Enter says no, which saves nothing and fails with a fault that is told.
static void askTyped(const QString &question, const Reply<> &goOn, const Reply<Fault> &failed)
{
    endNotSaved();
    if (question.isEmpty())
        return goOn();
    const auto answered = [=](TheAlert::Button pressed) {
        if (pressed == TheAlert::YES)
            return goOn();
        failed(givenUp());
        sayNotSaved(); // whoever didn't read it hands out the room
    };
    TheAlert::show(question, Language::infoAlert(), TheAlert::YES | TheAlert::CANCEL, nullptr,
                   {UserManager::whileLoggedIn(), answered}, {.defaultButtonFlag = TheAlert::CANCEL});
}

void askDays(const FMasterDto &stay, const FMasterDto &now, const Reply<> &goOn, const Reply<Fault> &failed)
{
    auto *login = UserManager::whileLoggedIn();
    const auto ask = [=, sold = roomsSold(stay, now)](const QString &full, bool isRefused) {
        const auto today = DateUtils::bizDate.value().date();
        if (std::ranges::any_of(sold, [&](const RoomsSold &rooms) { return rooms.from < today; }))
            return failed(Fault::business(Language::text("inlive_datetime_not_g_now_datetime")));
        if (isRefused)
            return failed(Fault::business(full));
        askTyped(full.isEmpty() ? full : LanguageUtil::getMessage(Language::text("rooms_sold_out"), full), goOn,
                 failed);
    };
    const auto look = [=] { findSoldOut(stay, now, {login, ask}); };
    const auto typeAnother = [failed](Fault fault) {
        fault.extendedData["field"] = "dep";
        failed(fault);
    };
    askTyped(askPast(stay.masterBase, now.masterBase), {login, look}, {login, typeAnother});
}
