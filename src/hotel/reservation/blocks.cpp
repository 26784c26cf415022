#include "hotel/reservation/blocks.h"

#include "base/constants.h"
#include "base/date_parts.h"
#include "base/date_utils.h"
#include "base/text/language.h"
#include "hotel/rate/rate_kind.h"
#include "hotel/stay/new_stay_defaults.h"
#include "hotel/stay/stay_period.h"
#include "local/options.h"

namespace {

int limitFromOption(QLatin1String item, int defaultValue)
{
    const int limit = int(optionValue("reserve", item).toDouble()); // 0 if the hotel hasn't set one
    return limit < 1 ? defaultValue : limit;
}

StayPeriod periodOfBlock(const RsvSrc &block) { return {block.rsvArrDate, block.rsvDepDate}; }

const RsvSrc *findSavedBlock(const RsvSrc &block, const FMasterDto &loaded)
{
    for (const auto &savedBlock : loaded.rsvSrcList)
        if (!block.isNew() && savedBlock.id == block.id)
            return &savedBlock;
    return nullptr;
}

const char *missingCompanyTextKey(char profileType)
{
    switch (profileType) {
    case ProfileType::TRAVEL_AGENT:
        return "group_not_null"; // "Select the group organizer."
    case ProfileType::COMPANY:
        return "treaty_cmp_not_null"; // "Select the contract company."
    default:
        return "zhongjie_not_null"; // "Select the reservation center."
    }
}

bool lacksDiscountReason(const RsvSrc &block, const RsvSrc *savedBlock)
{
    const bool isDiscounted = block.negoRate != block.realRate;
    if (!isDiscounted || !block.dscReason.isEmpty())
        return false;
    const bool hasUserDeletedReason = savedBlock && !savedBlock->dscReason.isEmpty();
    if (!savedBlock || hasUserDeletedReason)
        return true;
    // The same discount was already saved without a reason. This is accepted until the user changes the rate.
    const bool hasRateChanged = savedBlock->realRate != block.realRate || savedBlock->ratecode != block.ratecode ||
                                savedBlock->rmtype != block.rmtype;
    return hasRateChanged;
}

// Returns the time until which the room is held, after the arrival was changed. For example, the guest should arrive on
// May 1 at 14:00, and the room is held until 18:00. If the guest now arrives on May 3 at 13:00, the room is held until
// 18:00 on that day. If the guest arrives at 20:00, it is held until midnight: four hours after the arrival, as before.
QDateTime moveHoldDeadline(const QDateTime &deadline, const QDateTime &oldArrival, const QDateTime &newArrival)
{
    if (!deadline.isValid())
        return deadline;
    // The deadline moves with the day of arrival, unless the user has chosen a completely different day.
    const bool isInNightAfterArrival = oldArrival < deadline && deadline < oldArrival.addDays(1);
    const bool movesWithArrival = deadline.date() == oldArrival.date() || isInNightAfterArrival;
    const auto moved = movesWithArrival ? deadline.addDays(oldArrival.date().daysTo(newArrival.date())) : deadline;
    // If the guest now arrives after the deadline, the room is held as long after the arrival as before.
    const auto secondsAfterArrival = oldArrival.secsTo(deadline);
    const bool wasAfterArrival = secondsAfterArrival >= 0;
    const bool isNowBeforeArrival = moved < newArrival;
    return isNowBeforeArrival && wasAfterArrival ? newArrival.addSecs(secondsAfterArrival) : moved;
}

} // namespace

int maxNights(const RsvSrc &block, const FMasterDto &loaded)
{
    const int hotelLimit = limitFromOption(StaticConst::MAX_LIVEDAY_ITEM, 90);
    const auto *savedBlock = findSavedBlock(block, loaded);
    return savedBlock ? qMax(hotelLimit, periodOfBlock(*savedBlock).nights()) : hotelLimit;
}

bool haveBlockRateFieldsChanged(const FMasterDto &reservation, int index, const FMasterDto &loaded)
{
    const auto rateFields = [](const FMasterDto &stay, const RsvSrc &block) {
        const auto &base = stay.masterBase;
        return QStringList{block.ratecode,
                           block.ratecodeCategory,
                           block.rsvArrDate.date().toString(Qt::ISODate),
                           base.companyId.toString(),
                           base.agentId.toString(),
                           base.sourceId.toString()};
    };
    const auto &block = reservation.rsvSrcList[index];
    const auto *savedBlock = findSavedBlock(block, loaded);
    return !savedBlock || rateFields(loaded, *savedBlock) != rateFields(reservation, block);
}

int maxRoomsPerBlock() { return limitFromOption(StaticConst::ALLOW_LIVE_MAXHOUSE_NUM, 999); }

bool isUncancelledStayStatus(const QString &sta)
{
    return sta != StaySta::CANCELLED && sta != StaySta::NO_SHOW && sta != StaySta::DELETED;
}

bool isNewWithRoomsFromBoard(const FMasterDto &reservation)
{
    return reservation.isNew() && reservation.value.isValid();
}

int countBlockRoomsWithGuestOrNumber(const FMasterDto &reservation, const RsvSrc &block)
{
    if (block.isNew())
        return 0;
    QSet<QString> rooms; // several guests can share a room
    for (const auto &stay : reservation.masterLinkList) {
        const auto &base = stay.masterBase;
        const auto &blockOfStay = base.masterRsvSrcId;
        if (blockOfStay != block.id || !isUncancelledStayStatus(base.sta))
            continue;
        const auto mainGuestId = u'#' + base.masterId.toString(); // identifies a room that has no number yet
        rooms.insert(base.rmno.isEmpty() ? mainGuestId : base.rmno);
    }
    return int(rooms.size());
}

bool isBlockEditable(const FMasterDto &reservation, const RsvSrc &block)
{
    // Rooms with a guest or a number have dates and rates of their own. They aren't included in `rmnum`.
    const bool hasUnassignedRooms = block.rmnum != 0;
    return block.isNew() || (hasUnassignedRooms && countBlockRoomsWithGuestOrNumber(reservation, block) == 0);
}

RsvSrc copyAsNewBlock(const RsvSrc &block)
{
    RsvSrc copy = block;
    const RsvSrc defaults;
    copy.id = defaults.id; // the server assigns new ids
    copy.rsvOccId = defaults.rsvOccId;
    copy.rateChanged = false;
    copy.oldRate = defaults.oldRate;
    copy.rmtype = copy.upRmtype = copy.packages = copy.dscReason = "";
    copy.rmnum = 1;
    // 0 means that the departure was selected, not a number of nights. So it stays the same if the arrival changes,
    // because the guests usually leave together.
    copy.length.nights = 0;
    copy.rackRate = copy.negoRate = copy.realRate = 0;
    return copy;
}

void copyPricesOfAllBlocks(FMasterDto &reservation, const FMasterDto &otherVersion)
{
    // Finds the blocks by their position, because new ones have no id. One version may have further blocks at the end.
    for (qsizetype i = 0; i < qMin(reservation.rsvSrcList.size(), otherVersion.rsvSrcList.size()); ++i) {
        auto &block = reservation.rsvSrcList[i];
        const auto &sourceBlock = otherVersion.rsvSrcList[i];
        block.rackRate = sourceBlock.rackRate;
        block.negoRate = sourceBlock.negoRate;
        block.realRate = sourceBlock.realRate;
        block.packages = sourceBlock.packages;
    }
}

StayPeriod periodOfAllBlocks(const FMasterDto &reservation)
{
    const auto hasRoom = [&](const RsvSrc &block) {
        return block.rmnum > 0 || countBlockRoomsWithGuestOrNumber(reservation, block) > 0;
    };
    const bool hasAnyBlockRooms = std::ranges::any_of(reservation.rsvSrcList, hasRoom);
    StayPeriod period;
    for (const auto &block : reservation.rsvSrcList) {
        const bool isIgnored = hasAnyBlockRooms && !hasRoom(block);
        if (isIgnored)
            continue;
        if (!period.arr.isValid() || block.rsvArrDate < period.arr)
            period.arr = block.rsvArrDate;
        if (!period.dep.isValid() || block.rsvDepDate > period.dep)
            period.dep = block.rsvDepDate;
    }
    return period;
}

int reservationRoomCount(const FMasterDto &reservation)
{
    int rooms = 0;
    for (const auto &block : reservation.rsvSrcList)
        rooms += block.rmnum + countBlockRoomsWithGuestOrNumber(reservation, block);
    return rooms;
}

bool hasUncancelledRooms(const FMasterDto &reservation)
{
    const auto hasRoomWithoutGuest = [](const RsvSrc &block) { return block.rmnum > 0; };
    const auto occupiesRoom = [](const FMasterDto &stay) { return isUncancelledStayStatus(stay.masterBase.sta); };
    return std::ranges::any_of(reservation.rsvSrcList, hasRoomWithoutGuest) ||
           std::ranges::any_of(reservation.masterLinkList, occupiesRoom);
}

bool hasBlockOwnArrivalTime(const RsvSrc &block, const FMasterDto &reservation)
{
    return block.rsvArrDate.time() != reservation.masterBase.arr.time();
}

void setReservationArrivalTime(FMasterDto &reservation, QTime time)
{
    for (auto &block : reservation.rsvSrcList)
        if (!hasBlockOwnArrivalTime(block, reservation))
            block.rsvArrDate = dateTimeAt(block.rsvArrDate.date(), time);
    reservation.masterBase.arr = dateTimeAt(reservation.masterBase.arr.date(), time);
}

void setArrivalAndHoldDeadline(MasterBase &base, const QDateTime &arrival)
{
    base.cutoffDate = moveHoldDeadline(base.cutoffDate, base.arr, arrival);
    base.arr = arrival;
}

QDateTime roomHoldDeadline(const QDateTime &arrival, QTime time)
{
    // For a guest who arrives at 18:00, the deadline 02:00 is on the next day.
    const bool isAtNight = time < MivoUtil::previousNightCutoffTime();
    const bool isOnNextDay = isAtNight && time < arrival.time();
    return dateTimeAt(arrival.date().addDays(isOnNextDay ? 1 : 0), time);
}

QString nightArrivalError(const QDateTime &arrival, const FMasterDto &loaded)
{
    const bool isInNight = arrival.time() < MivoUtil::previousNightCutoffTime();
    const bool isEnteredByUser = arrival.time() != MivoUtil::defaultArrivalTime();
    if (!isInNight || !isEnteredByUser || loaded.isDayuse())
        return {};
    const auto timeText = arrival.toString("HH:mm");
    const auto hasSameTime = [&](const QDateTime &savedArrival) { return savedArrival.toString("HH:mm") == timeText; };
    const bool isAlreadySaved =
        !loaded.isNew() && (hasSameTime(loaded.masterBase.arr) ||
                            std::ranges::any_of(loaded.rsvSrcList, hasSameTime, &RsvSrc::rsvArrDate));
    if (isAlreadySaved)
        return {};
    const bool isInFuture = arrival > DateUtils::serverTime();
    const bool isOnBusinessDate = arrival.date() == DateUtils::bizDate.value().date();
    if (isInFuture && isOnBusinessDate) // the previous business date is closed, so its evening can't be booked any more
        return {};
    // The error text proposes the day on which the night begins. For example, the user enters an arrival on May 2 at
    // 2:00. If that is in the future, the night begins on May 1. If it has already passed, the guest can only come in
    // the next night, which begins on May 2.
    const auto proposedDay = isInFuture ? arrival.addDays(-1) : arrival;
    return Language::text("resrv_night_arrival", timeText, DateUtils::format(proposedDay, DateUtils::MM_DD));
}

void updateDuplicateDateFields(RsvSrc &block)
{
    if (block.arrDate.date() != block.rsvArrDate.date())
        block.arrDate = block.rsvArrDate.date().startOfDay();
    if (block.depDate.date() != block.rsvDepDate.date())
        block.depDate = block.rsvDepDate.date().startOfDay();
}

void updateReservationFromBlocks(FMasterDto &reservation)
{
    auto &base = reservation.masterBase;
    const auto [arr, dep] = periodOfAllBlocks(reservation);
    const bool hasArrivalDayChanged = arr.isValid() && arr.date() != base.arr.date();
    if (hasArrivalDayChanged) { // the reservation keeps its own time of day
        const auto time = base.arr.isValid() ? base.arr.time() : arr.time();
        setArrivalAndHoldDeadline(base, dateTimeAt(arr.date(), time));
    }
    if (dep.isValid())
        base.dep = dep;
    base.rmnum = reservationRoomCount(reservation);
}

BlockError validateBlock(const FMasterDto &reservation, int index, const FMasterDto &loaded)
{
    const auto &base = reservation.masterBase;
    const auto &block = reservation.rsvSrcList[index];
    if (!isBlockEditable(reservation, block)) // so the user couldn't correct an error
        return {};
    const auto &rateKind = RateKind::forCategoryCode(block.ratecodeCategory);
    const auto arrival = block.rsvArrDate.date(), departure = block.rsvDepDate.date();
    const auto *savedBlock = findSavedBlock(block, loaded);
    const bool hasSavedDates =
        savedBlock && savedBlock->rsvArrDate.date() == arrival && savedBlock->rsvDepDate.date() == departure;
    const bool isArrivalInPast = arrival < DateUtils::bizDate.value().date();
    const bool isDepartureBeforeArrival =
        arrival > departure || (arrival == departure && block.rsvArrDate > block.rsvDepDate);
    const bool hasNoNight = arrival == departure && !hasSavedDates && !reservation.isDayuse();
    const bool lacksCompany =
        rateKind.requiredPartner == RateKind::Company && payingCompanyId(reservation, rateKind) <= 0;
    const bool lacksMember = rateKind.requiredPartner == RateKind::Member && base.memberNo.isEmpty();
    const bool isComplimentary = rateKind.isFree();
    const auto arrivalError = arrivalTooFarError(arrival),
               departureError = tooManyNightsError(periodOfBlock(block), maxNights(block, loaded)),
               nightError = nightArrivalError(block.rsvArrDate, loaded),
               lengthError = rateKind.isLongStay() ? longStayTooShortError(int(arrival.daysTo(departure))) : QString();
    const struct
    {
        bool isInvalid;
        BlockError error; // field, and text or text key
    } checks[] = {
        {!arrival.isValid(), {"arrDate", "inlive_datetime_not_null"}},
        {!departure.isValid(), {"depDate", "leave_date_not_null"}},
        {isArrivalInPast, {"arrDate", "inlive_datetime_not_g_now_datetime"}}, // "... before the business date."
        {!arrivalError.isEmpty(), {"arrDate", arrivalError}},
        {isDepartureBeforeArrival, {"arrDate", "unlawfulness_time"}}, // "The arrival date is after the departure date."
        // "The departure date is before the arrival date." There is no text of its own for a departure on the same day.
        {hasNoNight, {"depDate", "outhotel_no_lg_inlivetime"}},
        {!departureError.isEmpty(), {"depDate", departureError}},
        {!lengthError.isEmpty(), {"nights", lengthError}},
        {block.rmtype.isEmpty(), {"rmtype", "res_house_type_not_null"}},
        {block.isNew() && block.rmnum == 0, {"rmnum", "res_house_count_not_null"}},
        {block.ratecodeCategory.isEmpty(), {"ratecodeCategory", "house_price_type_not_null"}},
        {lacksCompany, {"company", missingCompanyTextKey(rateKind.profileType)}},
        {lacksMember, {"memberNo", "vip_no_not_null"}},
        {block.ratecode.isEmpty(), {"ratecode", "room_rate_code_null"}},
        {!block.realRate.hasValue(), {"realRate", "first_house_price_not_null"}},
        {isComplimentary && block.realRate.cents() != 0, {"realRate", "free_house_price_null"}}, // "... must be 0."
        {!isComplimentary && lacksDiscountReason(block, savedBlock), {"dscReason", "houseprice_modify_choice_reason"}},
        {!nightError.isEmpty(), {"arrTime", nightError}},
    };
    for (const auto &check : checks)
        if (check.isInvalid)
            return check.error;
    return {};
}

FMasterDto blockAsStay(const FMasterDto &reservation, int index)
{
    FMasterDto stay = reservation;
    const bool hasBlock = index >= 0 && index < reservation.rsvSrcList.size(); // a single stay has no blocks
    if (!hasBlock)
        return stay;
    const auto &block = reservation.rsvSrcList[index];
    auto &base = stay.masterBase;
    base.rsvSrcId = block.id; // the daily rates of this block apply
    base.arr = block.rsvArrDate;
    base.dep = block.rsvDepDate;
    base.rmtype = block.rmtype;
    base.upRmtype = block.upRmtype;
    base.ratecode = block.ratecode;
    base.ratecodeCategory = block.ratecodeCategory;
    base.realRate = block.realRate;
    return stay;
}

FMasterDto createRoomStay(const FMasterDto &reservation, int index)
{
    auto room = blockAsStay(reservation, index).cloneEx(); // a new stay without other guests
    room.rsvSrcList.clear();
    room.masterLinkList.clear();
    auto &base = room.masterBase;
    base.rsvId = reservation.masterBase.id;
    // The block that the room belongs to. `rsvSrcId` only tells whose daily rates apply, which can change later.
    base.masterRsvSrcId = reservation.rsvSrcList[index].id;
    base.rmnum = 1;
    return room;
}
