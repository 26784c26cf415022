#include "hotel/room/room_demand.h"

#include "base/date_utils.h"
#include "base/text/language.h"
#include "hotel/audit/business_day.h"
#include "hotel/room/room_conflict.h"
#include "hotel/room/room_service.h"
#include "hotel/staff/session.h"
#include "hotel/stay/stay_desk.h"
#include "remote/service.h"

QList<RoomDemand> additionalRoomDemand(const FMasterDto &stay, const FMasterDto &current, const StayPeriod &roomPeriod)
{
    QList<RoomDemand> demand;
    const auto &base = stay.masterBase, &savedBase = current.masterBase;
    if (stay.isDayuse() || base.rsvClass == StayClass::HOUSE_ACCOUNT)
        return demand;
    // The number of additional rooms for each room type and night. A reservation can consist of several blocks of
    // rooms. If one of them becomes smaller, another one can use its rooms.
    QMap<std::pair<QString, QDate>, int> additionalRooms;
    const auto addNights = [&](const QString &rmtype, const QDateTime &arr, const QDateTime &dep, int rooms) {
        const auto today = DateUtils::bizDate.value().date();
        for (auto night = std::max(arr.date(), today); night < dep.date(); night = night.addDays(1))
            additionalRooms[{rmtype, night}] += rooms;
    };
    // Another guest in the same room may stay longer. So the dates of all guests in the room are used.
    const auto requestedPeriod = StayDesk::roomOccupancyPeriod(stay),
               savedPeriod = StayDesk::roomOccupancyPeriod(current);
    if (stay.rsvSrcList.isEmpty())
        addNights(base.rmtype, requestedPeriod.arr, requestedPeriod.dep, 1);
    for (const auto &block : stay.rsvSrcList)
        addNights(block.rmtype, block.rsvArrDate, block.rsvDepDate, block.rmnum);
    if (!current.isNew()) {
        if (stay.rsvSrcList.isEmpty() && roomPeriod.arr.isValid())
            addNights(savedBase.rmtype, std::min(savedPeriod.arr, roomPeriod.arr),
                      std::max(savedPeriod.dep, roomPeriod.dep), -1);
        else if (stay.rsvSrcList.isEmpty())
            addNights(savedBase.rmtype, savedPeriod.arr, savedPeriod.dep, -1);
        for (const auto &block : current.rsvSrcList)
            addNights(block.rmtype, block.rsvArrDate, block.rsvDepDate, -block.rmnum);
    }
    for (auto night = additionalRooms.cbegin(); night != additionalRooms.cend(); ++night) {
        const auto &[rmtype, day] = night.key();
        if (*night <= 0 || rmtype.isEmpty())
            continue;
        const bool continuesLastDemand =
            !demand.isEmpty() && demand.last() == RoomDemand{rmtype, demand.last().from, day, *night};
        if (continuesLastDemand)
            demand.last().to = day.addDays(1);
        else
            demand.append({rmtype, day, day.addDays(1), *night});
    }
    return demand;
}

void checkRoomAvailability(const FMasterDto &stay, const FMasterDto &current, const Callback<QString, bool> &done)
{
    struct Progress
    {
        qsizetype pendingReplyCount = 2; // business date and room; then one more for each demand
        bool isBusinessDateRefreshed = false, isSaveImpossible = false;
        QStringList errors;
    };
    const auto addedTimes = newlyNeededRoomPeriods(stay.masterBase, current.masterBase);
    if (addedTimes.isEmpty() && additionalRoomDemand(stay, current).isEmpty())
        return done({}, false);
    const auto progress = std::make_shared<Progress>();
    auto *login = UserManager::sessionContext();
    const auto addResult = [=](const QString &fault) {
        if (!fault.isEmpty() && !progress->errors.contains(fault))
            progress->errors << fault;
        if (--progress->pendingReplyCount > 0)
            return;
        progress->errors.sort(); // the replies arrive in any order
        done(progress->errors.join(u'\n'), progress->isSaveImpossible);
    };
    // The window shows that it is busy until the business date is refreshed, because the stay must not be saved before.
    // If the user stops waiting, the check continues with the old date.
    const auto finishRefresh = [=] {
        if (progress->isBusinessDateRefreshed)
            return;
        progress->isBusinessDateRefreshed = true;
        addResult({});
    };
    BusinessDay::fetchBusinessDate(
        {login, releaseAfter(Service::createWindowBlockingToken({login, finishRefresh}), finishRefresh)});
    const Callback<Fault> ignoreFault{login, [addResult](const Fault &) { addResult({}); }};
    const auto checkRoomTypes = [=](const StayPeriod &roomPeriod) {
        const auto demand = additionalRoomDemand(stay, current, roomPeriod);
        progress->pendingReplyCount += demand.size();
        for (const auto &needed : demand) {
            RateQueryDto query;
            query.arr = needed.from.startOfDay();
            query.dateDayCount = double(needed.from.daysTo(needed.to));
            const auto compareWithDemand = [=](const QVariantList &freeRoomTypes) {
                int availableRooms = 0;
                for (const auto &type : freeRoomTypes)
                    if (value(type, "code").toString() == needed.rmtype) {
                        const auto sellable = value(type, "sellable");
                        availableRooms = sellable.isValid() ? sellable.toInt() : needed.rooms;
                    }
                addResult(availableRooms >= needed.rooms
                              ? QString()
                              : Language::text(availableRooms > 0 ? "rmtype_left" : "rmtype_full", needed.rmtype,
                                               availableRooms));
            };
            FRoomFacadeService::rateQuery({}, {}, query, {login, compareWithDemand}, ignoreFault);
        }
    };
    const auto checkRoomTypesOnly = [=](const Fault &) {
        checkRoomTypes({});
        addResult({});
    };
    if (addedTimes.isEmpty())
        return checkRoomTypesOnly({});
    // If the user stops waiting, the window can be used again immediately. The result of the check is shown when the
    // reply arrives.
    const auto busy = std::make_shared<WindowBlockingToken>();
    *busy = Service::createWindowBlockingToken({login, createEarlyRelease(busy)});
    const auto checkRoom = releaseAfter(busy, [=](const RoomToopTip &room) {
        const auto &base = stay.masterBase;
        const auto fault = roomConflictError(room, stay, current);
        progress->isSaveImpossible =
            !fault.isEmpty() && base.sta == StaySta::IN_HOUSE && base.rmno != current.masterBase.rmno;
        const auto finishRoomCheck = [=](const StayPeriod &days) {
            checkRoomTypes(days);
            addResult(fault);
        };
        StayDesk::fetchMainGuestStay(
            current,
            {login,
             [finishRoomCheck](const FMasterDto &shared) { finishRoomCheck(StayDesk::roomOccupancyPeriod(shared)); }},
            {login, [finishRoomCheck](const Fault &) { finishRoomCheck({}); }});
    });
    FRoomFacadeService::findRoomToopTipByRoomNo(stay.masterBase.rmno, {login, checkRoom}, {login, checkRoomTypesOnly});
}
