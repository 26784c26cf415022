#include "hotel/room/room_demand.h"

#include "base/date_utils.h"
#include "base/text/language.h"
#include "hotel/audit/business_day.h"
#include "hotel/room/room_conflict.h"
#include "hotel/room/room_service.h"
#include "hotel/staff/session.h"
#include "hotel/stay/stay_desk.h"
#include "remote/service.h"

QList<RoomDemand> additionalRoomDemand(const FMasterDto &stay, const FMasterDto &current, const StayTime &room)
{
    QList<RoomDemand> sold;
    const auto &base = stay.masterBase, &known = current.masterBase;
    if (stay.isDayuse() || base.rsvClass == StayClass::HOUSE_ACCOUNT)
        return sold;
    // The number of additional rooms for each room type and night. A reservation can consist of several blocks of
    // rooms. If one of them becomes smaller, another one can use its rooms.
    QMap<std::pair<QString, QDate>, int> additional;
    const auto count = [&](const QString &rmtype, const QDateTime &arr, const QDateTime &dep, int rooms) {
        const auto today = DateUtils::bizDate.value().date();
        for (auto night = std::max(arr.date(), today); night < dep.date(); night = night.addDays(1))
            additional[{rmtype, night}] += rooms;
    };
    // Uses the time for which the whole room is needed, because another guest in it may stay longer.
    const auto wanted = StayDesk::roomOccupancyPeriod(stay), had = StayDesk::roomOccupancyPeriod(current);
    if (stay.rsvSrcList.isEmpty())
        count(base.rmtype, wanted.arr, wanted.dep, 1);
    for (const auto &block : stay.rsvSrcList)
        count(block.rmtype, block.rsvArrDate, block.rsvDepDate, block.rmnum);
    if (!current.isNew()) {
        if (stay.rsvSrcList.isEmpty() && room.arr.isValid())
            count(known.rmtype, std::min(had.arr, room.arr), std::max(had.dep, room.dep), -1);
        else if (stay.rsvSrcList.isEmpty())
            count(known.rmtype, had.arr, had.dep, -1);
        for (const auto &block : current.rsvSrcList)
            count(block.rmtype, block.rsvArrDate, block.rsvDepDate, -block.rmnum);
    }
    for (auto night = additional.cbegin(); night != additional.cend(); ++night) {
        const auto &[rmtype, day] = night.key();
        if (*night <= 0 || rmtype.isEmpty())
            continue;
        if (!sold.isEmpty() && sold.last() == RoomDemand{rmtype, sold.last().from, day, *night})
            sold.last().to = day.addDays(1);
        else
            sold.append({rmtype, day, day.addDays(1), *night});
    }
    return sold;
}

void checkAvailability(const FMasterDto &stay, const FMasterDto &current, const Callback<QString, bool> &answer)
{
    struct Answers
    {
        qsizetype open = 2;
        bool isDayKnown = false, isRefused = false;
        QStringList full;
    };
    const auto added = addedPeriods(stay.masterBase, current.masterBase);
    if (added.isEmpty() && additionalRoomDemand(stay, current).isEmpty())
        return answer({}, false);
    const auto answers = std::make_shared<Answers>();
    auto *login = UserManager::sessionContext();
    const auto addResult = [=](const QString &fault) {
        if (!fault.isEmpty() && !answers->full.contains(fault))
            answers->full << fault;
        if (--answers->open == 0)
            answer(answers->full.join(u'\n'), answers->isRefused);
    };
    // The window shows that it is busy until the business date is refreshed, because the stay must not be saved before.
    // If the user stops waiting, the check continues without it.
    const auto finishRefresh = [=] {
        if (!std::exchange(answers->isDayKnown, true))
            addResult({});
    };
    BusinessDay::refresh(
        {login, [finishRefresh, busy = Service::showBusy({login, finishRefresh})] { finishRefresh(); }});
    const Callback<Fault> unknown{login, [addResult](const Fault &) { addResult({}); }};
    const auto checkTypes = [=](const StayTime &room) {
        const auto sold = additionalRoomDemand(stay, current, room);
        answers->open += sold.size();
        for (const auto &wanted : sold) {
            RateQueryDto query;
            query.arr = wanted.from.startOfDay();
            query.dateDayCount = double(wanted.from.daysTo(wanted.to));
            const auto checkFree = [=](const QVariantList &free) {
                int left = 0;
                for (const auto &type : free)
                    if (value(type, "code").toString() == wanted.rmtype) {
                        const auto sellable = value(type, "sellable");
                        left = sellable.isValid() ? sellable.toInt() : wanted.rooms;
                    }
                addResult(left >= wanted.rooms
                              ? QString()
                              : LanguageUtil::getMessage(Language::text(left > 0 ? "rmtype_left" : "rmtype_full"),
                                                         wanted.rmtype, left));
            };
            FRoomFacadeService::rateQuery({}, {}, query, {login, checkFree}, unknown);
        }
    };
    const auto checkTypesOnly = [=](const Fault &) {
        checkTypes({});
        addResult({});
    };
    if (added.isEmpty())
        return checkTypesOnly({});
    // If the user stops waiting, the window can be used again immediately. The result of the check is shown when the
    // reply arrives.
    const auto busy = std::make_shared<BusyToken>();
    *busy = Service::showBusy({login, [busy = std::weak_ptr(busy)] {
                                   if (const auto held = busy.lock())
                                       held->reset();
                               }});
    const auto checkRoom = [=, busy = busy](const RoomToopTip &room) {
        const auto &base = stay.masterBase;
        const auto fault = roomConflict(room, stay, current);
        answers->isRefused = !fault.isEmpty() && base.sta == StaySta::IN_HOUSE && base.rmno != current.masterBase.rmno;
        const auto finishRoom = [=](const StayTime &days) {
            checkTypes(days);
            addResult(fault);
        };
        StayDesk::loadMainStay(
            current,
            {login, [finishRoom](const FMasterDto &shared) { finishRoom(StayDesk::roomOccupancyPeriod(shared)); }},
            {login, [finishRoom](const Fault &) { finishRoom({}); }});
    };
    FRoomFacadeService::findRoomToopTipByRoomNo(stay.masterBase.rmno, {}, {login, checkRoom}, {login, checkTypesOnly});
}
