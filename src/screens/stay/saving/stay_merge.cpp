#include "screens/stay/saving/stay_merge.h"

#include "base/date_utils.h"
#include "hotel/guest/guest_identity.h"
#include "hotel/reservation/blocks.h"
#include "hotel/room/room_demand.h"
#include "hotel/staff/session.h"
#include "hotel/stay/stay_desk.h"
#include "ui/forms/field_table.h"
#include "ui/panels/the_alert.h"
#include "ui/theme/texts.h"

namespace {

// What a user would miss, with its caption, beside what forms show of the guests. Other fields follow from these.
using FieldCaptions = QList<std::pair<const char *, const char *>>;

const FieldCaptions stayFields{{"masterBase.rmno", "room_no_colon"},
                               {"masterBase.market", "market_colon"},
                               {"masterBase.src", "source_colon"},
                               {"masterBase.channel", "mem_channel"},
                               {"masterBase.companyId", "company"},
                               {"masterBase.salesman", "salesman_colon"},
                               {"masterBase.cmscode", "commission_code_colon"},
                               {"masterBase.rsvMan", "res_p_colon"},
                               {"masterBase.mobile", "cellphone_colon"},
                               {"masterBase.cutoffDate", "resrv_hold_until_colon"}};
const FieldCaptions roomFields{
    {"arr", "arriving_colon"},         {"rsvArrDate", "arriving_colon"},     {"dep", "leaving_colon"},
    {"rsvDepDate", "leaving_colon"},   {"rmtype", "room_type_colon"},        {"ratecode", "room_rate_code_colon"},
    {"realRate", "house_price_colon"}, {"dscReason", "preferential_reason"}, {"packages", "packrate_colon"}};

// What a stay says there; named by the record's id and the field.
struct FieldValue
{
    QByteArray name;
    QString caption;
    QVariant value;
};

QList<FieldValue> factsOf(const FMasterDto &stay)
{
    QList<FieldValue> all;
    const auto tell = [&](Num id, QByteArray field, const QString &caption, const QVariant &value) {
        all.append({id.toString().toLatin1() + ' ' + field.replace('.', ' '), caption, value});
    };
    const auto add = [&](const auto &record, Num id, const FieldCaptions &facts, const QString &whose = {}) {
        const auto row = QVariant::fromValue(record);
        for (const auto &[field, caption] : facts)
            if (const auto known = value(row, field); known.isValid())
                tell(id, field, whose + captionText(caption), known);
    };
    const auto addGuest = [&](const FMasterDto &guest, const QString &whose = {}) {
        const auto id = guest.masterBase.id;
        for (const auto &field : MasterUtil::guestFields())
            if (const auto *caption = MasterUtil::fieldCaptionKey(field))
                tell(id, field, whose + captionText(caption), MasterUtil::guestField(guest, field));
        add(guest, id, {{"masterBase.remark", "remark"}}, whose);
    };
    const auto &base = stay.masterBase;
    addGuest(stay);
    add(stay, base.id, stayFields);
    for (const auto &sharer : stay.masterLiveList)
        addGuest(sharer, sharer.masterGuest.name + ", ");
    if (stay.rsvSrcList.isEmpty())
        add(base, base.id, roomFields);
    for (const auto &block : stay.rsvSrcList) {
        const auto whose = stay.rsvSrcList.size() > 1 ? block.rmtype + ", " : QString();
        add(block, block.id, roomFields, whose);
        tell(block.id, "rooms", whose + captionText("resrv_rooms_colon"), block.rmnum + arrangedRooms(stay, block));
    }
    return all;
}

// Something was typed of a guest who isn't there any more: nobody else gets it.
QString removedGuestText(const FMasterDto &typed, FMasterDto loaded, FMasterDto now)
{
    for (const auto &guest : QList<FMasterDto>{typed} + typed.masterLiveList) {
        const auto id = guest.masterBase.id;
        const auto *known = guest.isNew() ? nullptr : StayDesk::findGuest(loaded, id),
                   *there = StayDesk::findGuest(now, id);
        if (!known || !StayDesk::isGuestEdited(guest, *known) || MasterUtil::isGuestReplaced(guest, *known))
            continue;
        const auto &name = known->masterGuest.name;
        if (!there)
            return name + ": " + Language::text("stay_closed_meanwhile");
        if (StayDesk::isGuestReplacedOnServer(guest, *known, *there))
            return LanguageUtil::getMessage(Language::text("guest_replaced_meanwhile"), name, there->masterGuest.name);
    }
    return {};
}

// The user has seen why, and wants it otherwise.
Fault makeCancelledFault()
{
    auto told = Fault::businessFault({});
    told.isReported = true;
    return told;
}

} // namespace

void mergeWithServer(const FMasterDto &typed, const FMasterDto &loaded, const Callback<FMasterDto, FMasterDto> &go,
                     const Callback<Fault> &failed)
{
    const auto lay = [=](const FMasterDto &stay, const FMasterDto &now) {
        auto *login = UserManager::sessionContext();
        auto mine = typed, received = loaded;
        StayDesk::reconcileGuests(mine, received, now);
        if (const auto gone = removedGuestText(mine, received, now); !gone.isEmpty())
            return void(TheAlert::show(gone, Language::infoAlert(), TheAlert::OK, nullptr,
                                       {login, [failed](TheAlert::Button) { failed(makeCancelledFault()); }}));
        QVariantMap before, there;
        for (const auto &fact : factsOf(received))
            before.insert(fact.name, fact.value);
        for (const auto &fact : factsOf(now))
            there.insert(fact.name, fact.value);
        FormEdits changes;
        for (const auto &fact : factsOf(mine))
            if (before.contains(fact.name) && there.contains(fact.name) && fact.value != before[fact.name])
                changes.edits.append({{}, fact.name, fact.caption, before[fact.name], fact.value, false});
        changes.mergeInto(there, {login, [=](const QVariant &) { go(stay, now); }},
                          {login, [failed] { failed(makeCancelledFault()); }});
    };
    StayDesk::fetchCurrentStay(typed, loaded, {UserManager::sessionContext(), lay}, failed);
}

void saveEdits(const FMasterDto &typed, const FMasterDto &loaded, const Callback<FMasterDto> &saved,
               const Callback<Fault> &failed, const Callback<FMasterDto, FMasterDto> &leaving)
{
    hideNotSavedToast();
    auto *login = UserManager::sessionContext();
    const auto sell = [=](const FMasterDto &stay, const FMasterDto &now) {
        const auto send = [=] {
            leaving(stay, now);
            StayDesk::send(stay, now, saved, failed);
        };
        confirmDates(stay, now, {login, send}, failed);
    };
    typed.isNew() ? sell(typed, loaded) : mergeWithServer(typed, loaded, {login, sell}, failed);
}

// Where there is such a question, Enter says no, which saves nothing and fails with a fault that is told.
static void confirmOrFail(const QString &question, const Callback<> &goOn, const Callback<Fault> &failed)
{
    hideNotSavedToast();
    if (question.isEmpty())
        return goOn();
    const auto answered = [=](TheAlert::Button pressed) {
        if (pressed == TheAlert::YES)
            return goOn();
        failed(makeCancelledFault());
        showNotSavedToast(); // whoever didn't read it hands out the room
    };
    TheAlert::show(question, Language::infoAlert(), TheAlert::YES | TheAlert::CANCEL, nullptr,
                   {UserManager::sessionContext(), answered}, {.defaultButtonFlag = TheAlert::CANCEL});
}

void confirmDates(const FMasterDto &stay, const FMasterDto &now, const Callback<> &goOn, const Callback<Fault> &failed)
{
    auto *login = UserManager::sessionContext();
    const auto ask = [=, sold = additionalRoomDemand(stay, now)](const QString &full, bool isRefused) {
        const auto today = DateUtils::bizDate.value().date();
        if (std::ranges::any_of(sold, [&](const RoomDemand &rooms) { return rooms.from < today; }))
            return failed(Fault::businessFault(Language::text("inlive_datetime_not_g_now_datetime")));
        if (isRefused)
            return failed(Fault::businessFault(full));
        confirmOrFail(full.isEmpty() ? full : LanguageUtil::getMessage(Language::text("rooms_sold_out"), full), goOn,
                      failed);
    };
    const auto look = [=] { checkAvailability(stay, now, {login, ask}); };
    const auto typeAnother = [failed](Fault fault) {
        fault.extendedData["field"] = "dep";
        failed(fault);
    };
    confirmOrFail(pastDepartureQuestion(stay.masterBase, now.masterBase), {login, look}, {login, typeAnother});
}
