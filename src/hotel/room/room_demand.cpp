#include "hotel/room/room_demand.h"

#include "base/date_utils.h"
#include "base/text/language.h"
#include "hotel/audit/business_day.h"
#include "hotel/room/room_conflict.h"
#include "hotel/room/room_service.h"
#include "hotel/staff/session.h"
#include "hotel/stay/stay_desk.h"
#include "remote/service.h"

QList<RoomDemand> additionalRoomDemand(const FMasterDto &stay, const FMasterDto &now, const StayTime &room)
{
    QList<RoomDemand> sold;
    const auto &base = stay.masterBase, &known = now.masterBase;
    if (stay.isDayuse() || base.rsvClass == StayClass::HOUSE_ACCOUNT)
        return sold;
    // What one block gives back another may take.
    QMap<std::pair<QString, QDate>, int> more;
    const auto count = [&](const QString &rmtype, const QDateTime &arr, const QDateTime &dep, int rooms) {
        const auto today = DateUtils::bizDate.value().date();
        for (auto night = std::max(arr.date(), today); night < dep.date(); night = night.addDays(1))
            more[{rmtype, night}] += rooms;
    };
    // Who shares the room may have it longer.
    const auto wanted = StayDesk::roomOccupancyPeriod(stay), had = StayDesk::roomOccupancyPeriod(now);
    if (stay.rsvSrcList.isEmpty())
        count(base.rmtype, wanted.arr, wanted.dep, 1);
    for (const auto &block : stay.rsvSrcList)
        count(block.rmtype, block.rsvArrDate, block.rsvDepDate, block.rmnum);
    if (!now.isNew()) {
        if (stay.rsvSrcList.isEmpty() && room.arr.isValid())
            count(known.rmtype, std::min(had.arr, room.arr), std::max(had.dep, room.dep), -1);
        else if (stay.rsvSrcList.isEmpty())
            count(known.rmtype, had.arr, had.dep, -1);
        for (const auto &block : now.rsvSrcList)
            count(block.rmtype, block.rsvArrDate, block.rsvDepDate, -block.rmnum);
    }
    for (auto night = more.cbegin(); night != more.cend(); ++night) {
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

void checkAvailability(const FMasterDto &stay, const FMasterDto &now, const Callback<QString, bool> &answer)
{
    struct Answers
    {
        qsizetype open = 2;
        bool hasLooked = false, isRefused = false;
        QStringList full;
    };
    const auto gained = addedPeriods(stay.masterBase, now.masterBase);
    if (gained.isEmpty() && additionalRoomDemand(stay, now).isEmpty())
        return answer({}, false);
    const auto answers = std::make_shared<Answers>();
    auto *login = UserManager::sessionContext();
    const auto take = [=](const QString &fault) {
        if (!fault.isEmpty() && !answers->full.contains(fault))
            answers->full << fault;
        if (--answers->open == 0)
            answer(answers->full.join(u'\n'), answers->isRefused);
    };
    // The look goes on in the background, and the save waits for it all the same, as do the keys typed ahead.
    const auto looked = [=] {
        if (!std::exchange(answers->hasLooked, true))
            take({});
    };
    BusinessDay::refresh({login, [looked, busy = Service::showBusy({login, looked})] { looked(); }});
    const Callback<Fault> unknown{login, [take](const Fault &) { take({}); }};
    const auto sell = [=](const StayTime &room) {
        const auto sold = additionalRoomDemand(stay, now, room);
        answers->open += sold.size();
        for (const auto &wanted : sold) {
            RateQueryDto query;
            query.arr = wanted.from.startOfDay();
            query.dateDayCount = double(wanted.from.daysTo(wanted.to));
            const auto look = [=](const QVariantList &free) {
                int left = 0;
                for (const auto &type : free)
                    if (value(type, "code").toString() == wanted.rmtype) {
                        const auto sellable = value(type, "sellable");
                        left = sellable.isValid() ? sellable.toInt() : wanted.rooms;
                    }
                take(left >= wanted.rooms
                         ? QString()
                         : LanguageUtil::getMessage(Language::text(left > 0 ? "rmtype_left" : "rmtype_full"),
                                                    wanted.rmtype, left));
            };
            FRoomFacadeService::rateQuery({}, {}, query, {login, look}, unknown);
        }
    };
    const auto sellUnseen = [=](const Fault &) {
        sell({});
        take({});
    };
    if (gained.isEmpty())
        return sellUnseen({});
    // Who doesn't wait for the room any longer is asked when it is known.
    const auto busy = std::make_shared<BusyToken>();
    *busy = Service::showBusy({login, [busy = std::weak_ptr(busy)] {
                                   if (const auto held = busy.lock())
                                       held->reset();
                               }});
    const auto enter = [=, busy = busy](const RoomToopTip &room) {
        const auto &base = stay.masterBase;
        const auto fault = roomConflict(room, stay, now);
        answers->isRefused = !fault.isEmpty() && base.sta == StaySta::IN_HOUSE && base.rmno != now.masterBase.rmno;
        const auto goOn = [=](const StayTime &days) {
            sell(days);
            take(fault);
        };
        StayDesk::loadMainStay(
            now, {login, [goOn](const FMasterDto &shared) { goOn(StayDesk::roomOccupancyPeriod(shared)); }},
            {login, [goOn](const Fault &) { goOn({}); }});
    };
    FRoomFacadeService::findRoomToopTipByRoomNo(stay.masterBase.rmno, {}, {login, enter}, {login, sellUnseen});
}
