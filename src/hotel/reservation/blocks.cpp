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
    const int limit = int(optionValue("reserve", item).toDouble());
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
        return "group_not_null";
    case ProfileType::COMPANY:
        return "treaty_cmp_not_null";
    default:
        return "zhongjie_not_null";
    }
}

bool lacksDiscountReason(const RsvSrc &block, const RsvSrc *savedBlock)
{
    const bool isSaved = savedBlock && savedBlock->dscReason.isEmpty() && savedBlock->realRate == block.realRate &&
                         savedBlock->ratecode == block.ratecode && savedBlock->rmtype == block.rmtype;
    return block.negoRate != block.realRate && block.dscReason.isEmpty() && !isSaved;
}

} // namespace

int maxNights(const RsvSrc &block, const FMasterDto &loaded)
{
    const auto *savedBlock = findSavedBlock(block, loaded);
    return qMax(limitFromOption(StaticConst::MAX_LIVEDAY_ITEM, 90),
                savedBlock ? periodOfBlock(*savedBlock).nights() : 0);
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
    return std::none_of(loaded.rsvSrcList.begin(), loaded.rsvSrcList.end(), [&](const RsvSrc &savedBlock) {
        return !block.isNew() && savedBlock.id == block.id &&
               rateFields(loaded, savedBlock) == rateFields(reservation, block);
    });
}

int maxRoomsPerBlock() { return limitFromOption(StaticConst::ALLOW_LIVE_MAXHOUSE_NUM, 999); }

bool doesStayStatusOccupyRoom(const QString &sta)
{
    return sta != StaySta::CANCELLED && sta != StaySta::NO_SHOW && sta != StaySta::DELETED;
}

int countBlockRoomsWithGuestOrNumber(const FMasterDto &reservation, const RsvSrc &block)
{
    QSet<QString> rooms;
    for (const auto &stay : reservation.masterLinkList)
        if (!block.isNew() && stay.masterBase.masterRsvSrcId == block.id &&
            doesStayStatusOccupyRoom(stay.masterBase.sta))
            // A guest without a room number needs a room, too.
            rooms.insert(stay.masterBase.rmno.isEmpty() ? u'#' + stay.masterBase.masterId.toString()
                                                        : stay.masterBase.rmno);
    return int(rooms.size());
}

bool isBlockEditable(const FMasterDto &reservation, const RsvSrc &block)
{
    return block.isNew() || (block.rmnum != 0 && countBlockRoomsWithGuestOrNumber(reservation, block) == 0);
}

RsvSrc copyAsNewBlock(const RsvSrc &block)
{
    RsvSrc copy = block;
    const RsvSrc defaults;
    copy.id = defaults.id;
    copy.rsvOccId = defaults.rsvOccId;
    copy.rateChanged = false;
    copy.oldRate = defaults.oldRate;
    copy.rmtype = copy.upRmtype = copy.packages = copy.dscReason = "";
    copy.rmnum = 1;
    copy.length.nights = 0; // if the arrival changes, the departure is kept, because the guests usually leave together
    copy.rackRate = copy.negoRate = copy.realRate = 0;
    return copy;
}

void copyPricesOfAllBlocks(FMasterDto &target, const FMasterDto &source)
{
    for (qsizetype i = 0; i < qMin(target.rsvSrcList.size(), source.rsvSrcList.size()); ++i) {
        auto &block = target.rsvSrcList[i];
        for (const auto rate : {&RsvSrc::rackRate, &RsvSrc::negoRate, &RsvSrc::realRate})
            block.*rate = source.rsvSrcList[i].*rate;
        block.packages = source.rsvSrcList[i].packages;
    }
}

StayPeriod periodOfAllBlocks(const FMasterDto &reservation)
{
    const auto hasRoom = [&](const RsvSrc &block) {
        return block.rmnum > 0 || countBlockRoomsWithGuestOrNumber(reservation, block) > 0;
    };
    const bool hasNoRooms = std::ranges::none_of(reservation.rsvSrcList, hasRoom);
    StayPeriod period;
    for (const auto &block : reservation.rsvSrcList) {
        if (!hasNoRooms && !hasRoom(block))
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
    const auto &[blocks, stays] = std::tie(reservation.rsvSrcList, reservation.masterLinkList);
    return std::ranges::any_of(blocks, [](const RsvSrc &block) { return block.rmnum > 0; }) ||
           std::ranges::any_of(stays,
                               [](const FMasterDto &stay) { return doesStayStatusOccupyRoom(stay.masterBase.sta); });
}

bool hasBlockOwnArrivalTime(const RsvSrc &block, const FMasterDto &reservation)
{
    return block.rsvArrDate.time() != reservation.masterBase.arr.time();
}

void setReservationArrivalTime(FMasterDto &reservation, QTime hour)
{
    for (auto &block : reservation.rsvSrcList)
        if (!hasBlockOwnArrivalTime(block, reservation))
            block.rsvArrDate = dateTimeAt(block.rsvArrDate.date(), hour);
    reservation.masterBase.arr = dateTimeAt(reservation.masterBase.arr.date(), hour);
}

void setArrivalAndHoldDeadline(MasterBase &base, const QDateTime &arrival)
{
    auto &deadline = base.cutoffDate;
    const auto holdSeconds = base.arr.secsTo(deadline);
    const bool isOnArrivalDayOrInNightAfter =
        deadline.date() == base.arr.date() || (base.arr < deadline && deadline < base.arr.addDays(1));
    if (isOnArrivalDayOrInNightAfter)
        deadline = deadline.addDays(base.arr.date().daysTo(arrival.date()));
    if (deadline.isValid() && deadline < arrival && holdSeconds >= 0)
        deadline = arrival.addSecs(holdSeconds);
    base.arr = arrival;
}

QDateTime roomHoldDeadline(const QDateTime &arrival, QTime hour)
{
    const bool isNextDay = hour < qMin(arrival.time(), MivoUtil::previousNightCutoffTime());
    return dateTimeAt(arrival.date().addDays(isNextDay ? 1 : 0), hour);
}

QString nightArrivalError(const QDateTime &arrival, const FMasterDto &loaded)
{
    const auto timeText = arrival.toString("HH:mm");
    const auto hasSameTime = [&](const QDateTime &savedArrival) { return savedArrival.toString("HH:mm") == timeText; };
    const bool isAlreadySaved =
        !loaded.isNew() && (hasSameTime(loaded.masterBase.arr) ||
                            std::ranges::any_of(loaded.rsvSrcList, hasSameTime, &RsvSrc::rsvArrDate));
    const bool isDefaultTime = arrival.time() == MivoUtil::defaultArrivalTime(); // the user hasn't entered this time
    // For example, the user enters an arrival on May 2 at 2:00. If that is still in the future, the guest comes in the
    // night after May 1, so the error text proposes May 1. If it has already passed, the user means the coming night,
    // and the text proposes May 2. If the night audit has already closed May 1, no guest can be booked for this day,
    // and the arrival is accepted.
    const bool isInFuture = arrival > DateUtils::serverTime();
    const bool isComingNight = isInFuture && arrival.date() == DateUtils::bizDate.value().date();
    const bool isAccepted = isDefaultTime || isAlreadySaved || isComingNight || loaded.isDayuse();
    if (isAccepted || arrival.time() >= MivoUtil::previousNightCutoffTime())
        return {};
    const auto proposedDay = isInFuture ? arrival.addDays(-1) : arrival;
    return Language::text("resrv_night_arrival", timeText, DateUtils::format(proposedDay, DateUtils::MM_DD));
}

void updateDuplicateDateFields(RsvSrc &block)
{
    for (const auto &[day, moment] :
         {std::pair(&block.arrDate, block.rsvArrDate), std::pair(&block.depDate, block.rsvDepDate)})
        if (day->date() != moment.date())
            *day = moment.date().startOfDay();
}

void updateReservationFromBlocks(FMasterDto &reservation)
{
    auto &base = reservation.masterBase;
    const auto [arr, dep] = periodOfAllBlocks(reservation);
    // The guest's time of arrival may differ from that of the blocks.
    if (arr.isValid() && arr.date() != base.arr.date())
        setArrivalAndHoldDeadline(base, dateTimeAt(arr.date(), base.arr.isValid() ? base.arr.time() : arr.time()));
    if (dep.isValid())
        base.dep = dep;
    base.rmnum = reservationRoomCount(reservation);
}

BlockError validateBlock(const FMasterDto &reservation, int index, const FMasterDto &loaded)
{
    const auto &base = reservation.masterBase;
    const auto &block = reservation.rsvSrcList[index];
    if (!isBlockEditable(reservation, block))
        return {};
    const auto &rateKind = RateKind::forCategoryCode(block.ratecodeCategory);
    const auto arrival = block.rsvArrDate.date(), departure = block.rsvDepDate.date();
    const auto *savedBlock = findSavedBlock(block, loaded);
    const bool hasSavedDates =
        savedBlock && savedBlock->rsvArrDate.date() == arrival && savedBlock->rsvDepDate.date() == departure;
    const auto arrivalError = arrivalTooFarError(arrival),
               departureError = tooManyNightsError(periodOfBlock(block), maxNights(block, loaded)),
               nightError = nightArrivalError(block.rsvArrDate, loaded),
               lengthError = rateKind.isLongStay() ? longStayTooShortError(int(arrival.daysTo(departure))) : QString();
    const struct
    {
        bool isInvalid;
        BlockError error;
    } checks[] = {
        {!arrival.isValid(), {"arrDate", "inlive_datetime_not_null"}},
        {!departure.isValid(), {"depDate", "leave_date_not_null"}},
        {arrival < DateUtils::bizDate.value().date(), {"arrDate", "inlive_datetime_not_g_now_datetime"}},
        {!arrivalError.isEmpty(), {"arrDate", arrivalError}},
        {arrival > departure || (arrival == departure && block.rsvArrDate > block.rsvDepDate),
         {"arrDate", "unlawfulness_time"}},
        {arrival == departure && !hasSavedDates && !reservation.isDayuse(), {"depDate", "outhotel_no_lg_inlivetime"}},
        {!departureError.isEmpty(), {"depDate", departureError}},
        {!lengthError.isEmpty(), {"nights", lengthError}},
        {block.rmtype.isEmpty(), {"rmtype", "res_house_type_not_null"}},
        {block.isNew() && block.rmnum == 0, {"rmnum", "res_house_count_not_null"}},
        {block.ratecodeCategory.isEmpty(), {"ratecodeCategory", "house_price_type_not_null"}},
        {rateKind.requiredPartner == RateKind::Company && payingCompanyId(reservation, rateKind) <= 0,
         {"company", missingCompanyTextKey(rateKind.profileType)}},
        {rateKind.requiredPartner == RateKind::Member && base.memberNo.isEmpty(), {"memberNo", "vip_no_not_null"}},
        {block.ratecode.isEmpty(), {"ratecode", "room_rate_code_null"}},
        {!block.realRate.hasValue(), {"realRate", "first_house_price_not_null"}},
        {rateKind.priceUnit == RateKind::Free && block.realRate.cents() != 0, {"realRate", "free_house_price_null"}},
        {rateKind.priceUnit != RateKind::Free && lacksDiscountReason(block, savedBlock),
         {"dscReason", "houseprice_modify_choice_reason"}},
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
    if (index < 0 || index >= reservation.rsvSrcList.size())
        return stay;
    const auto &block = reservation.rsvSrcList[index];
    auto &base = stay.masterBase;
    base.rsvSrcId = block.id;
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
    auto room = blockAsStay(reservation, index).cloneEx();
    room.rsvSrcList.clear();
    room.masterLinkList.clear();
    auto &base = room.masterBase;
    base.rsvId = reservation.masterBase.id;
    base.masterRsvSrcId = reservation.rsvSrcList[index].id;
    base.rmnum = 1;
    return room;
}
