#include "hotel/reservation/blocks.h"

#include "base/constants.h"
#include "base/date_parts.h"
#include "base/date_utils.h"
#include "base/text/language.h"
#include "hotel/rate/rate_kind.h"
#include "hotel/stay/new_stay_defaults.h"
#include "hotel/stay/stay_time.h"
#include "local/options.h"

namespace {

int maximumOption(QLatin1String item, int usual)
{
    const int most = int(optionValue("reserve", item).toDouble());
    return most < 1 ? usual : most;
}

StayTime stayPeriodOf(const RsvSrc &block) { return {block.rsvArrDate, block.rsvDepDate}; }

const RsvSrc *findSavedBlock(const RsvSrc &block, const FMasterDto &loaded)
{
    for (const auto &known : loaded.rsvSrcList)
        if (!block.isNew() && known.id == block.id)
            return &known;
    return nullptr;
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
    return qMax(maximumOption(StaticConst::MAX_LIVEDAY_ITEM, 90), savedBlock ? stayPeriodOf(*savedBlock).nights() : 0);
}

bool isRatecodeNew(const FMasterDto &reservation, int index, const FMasterDto &loaded)
{
    const auto payer = [](const FMasterDto &stay, const RsvSrc &block) {
        const auto &base = stay.masterBase;
        return QStringList{block.ratecode,
                           block.ratecodeCategory,
                           block.rsvArrDate.date().toString(Qt::ISODate),
                           base.companyId.toString(),
                           base.agentId.toString(),
                           base.sourceId.toString()};
    };
    const auto &block = reservation.rsvSrcList[index];
    return std::none_of(loaded.rsvSrcList.begin(), loaded.rsvSrcList.end(), [&](const RsvSrc &known) {
        return !block.isNew() && known.id == block.id && payer(loaded, known) == payer(reservation, block);
    });
}

int maxRooms() { return maximumOption(StaticConst::ALLOW_LIVE_MAXHOUSE_NUM, 999); }

bool occupiesRoom(const QString &sta)
{
    return sta != StaySta::CANCELLED && sta != StaySta::NO_SHOW && sta != StaySta::DELETED;
}

int arrangedRooms(const FMasterDto &reservation, const RsvSrc &block)
{
    QSet<QString> rooms;
    for (const auto &line : reservation.masterLinkList)
        if (!block.isNew() && line.masterBase.masterRsvSrcId == block.id && occupiesRoom(line.masterBase.sta))
            // A guest without a room number needs a room, too.
            rooms.insert(line.masterBase.rmno.isEmpty() ? u'#' + line.masterBase.masterId.toString()
                                                        : line.masterBase.rmno);
    return int(rooms.size());
}

bool isOpen(const FMasterDto &reservation, const RsvSrc &block)
{
    return block.isNew() || (block.rmnum != 0 && arrangedRooms(reservation, block) == 0);
}

RsvSrc copyAsNewBlock(const RsvSrc &block)
{
    RsvSrc next = block;
    const RsvSrc fresh;
    next.id = fresh.id;
    next.rsvOccId = fresh.rsvOccId;
    next.rateChanged = false;
    next.oldRate = fresh.oldRate;
    next.rmtype = next.upRmtype = next.packages = next.dscReason = "";
    next.rmnum = 1;
    next.length.nights = 0; // if the arrival changes, the departure is kept, because the guests usually leave together
    next.rackRate = next.negoRate = next.realRate = 0;
    return next;
}

void copyPrices(FMasterDto &reservation, const FMasterDto &other)
{
    for (qsizetype i = 0; i < qMin(reservation.rsvSrcList.size(), other.rsvSrcList.size()); ++i) {
        auto &block = reservation.rsvSrcList[i];
        for (const auto rate : {&RsvSrc::rackRate, &RsvSrc::negoRate, &RsvSrc::realRate})
            block.*rate = other.rsvSrcList[i].*rate;
        block.packages = other.rsvSrcList[i].packages;
    }
}

StayTime stayPeriodOf(const FMasterDto &reservation)
{
    const auto hasRoom = [&](const RsvSrc &block) { return block.rmnum > 0 || arrangedRooms(reservation, block) > 0; };
    const bool isEmpty = std::ranges::none_of(reservation.rsvSrcList, hasRoom);
    StayTime days;
    for (const auto &block : reservation.rsvSrcList) {
        if (!isEmpty && !hasRoom(block))
            continue;
        if (!days.arr.isValid() || block.rsvArrDate < days.arr)
            days.arr = block.rsvArrDate;
        if (!days.dep.isValid() || block.rsvDepDate > days.dep)
            days.dep = block.rsvDepDate;
    }
    return days;
}

int totalRoomCount(const FMasterDto &reservation)
{
    int rooms = 0;
    for (const auto &block : reservation.rsvSrcList)
        rooms += block.rmnum + arrangedRooms(reservation, block);
    return rooms;
}

bool hasActiveRooms(const FMasterDto &reservation)
{
    const auto &[blocks, lines] = std::tie(reservation.rsvSrcList, reservation.masterLinkList);
    return std::ranges::any_of(blocks, [](const RsvSrc &block) { return block.rmnum > 0; }) ||
           std::ranges::any_of(lines, [](const FMasterDto &line) { return occupiesRoom(line.masterBase.sta); });
}

bool hasOwnArrivalTime(const RsvSrc &block, const FMasterDto &reservation)
{
    return block.rsvArrDate.time() != reservation.masterBase.arr.time();
}

void setArrivalTime(FMasterDto &reservation, QTime hour)
{
    for (auto &block : reservation.rsvSrcList)
        if (!hasOwnArrivalTime(block, reservation))
            block.rsvArrDate = dateTimeAt(block.rsvArrDate.date(), hour);
    reservation.masterBase.arr = dateTimeAt(reservation.masterBase.arr.date(), hour);
}

void moveArrival(MasterBase &base, const QDateTime &arrival)
{
    auto &until = base.cutoffDate;
    const auto heldFor = base.arr.secsTo(until);
    if (until.date() == base.arr.date() || (base.arr < until && until < base.arr.addDays(1)))
        until = until.addDays(base.arr.date().daysTo(arrival.date()));
    if (until.isValid() && until < arrival && heldFor >= 0)
        until = arrival.addSecs(heldFor);
    base.arr = arrival;
}

QDateTime roomHoldDeadline(const QDateTime &arrival, QTime hour)
{
    return dateTimeAt(arrival.date().addDays(hour < qMin(arrival.time(), MivoUtil::endOfNight())), hour);
}

QString nightArrivalError(const QDateTime &arrival, const FMasterDto &loaded)
{
    const auto hour = arrival.toString("HH:mm");
    const auto hasSameTime = [&](const QDateTime &savedArrival) { return savedArrival.toString("HH:mm") == hour; };
    const bool isSaved = !loaded.isNew() && (hasSameTime(loaded.masterBase.arr) ||
                                             std::ranges::any_of(loaded.rsvSrcList, hasSameTime, &RsvSrc::rsvArrDate));
    const bool isUsual = arrival.time() == MivoUtil::defaultArrivalTime(); // the user hasn't entered this time
    // Usually the guest has to be booked for the evening before. If the time has already passed today, the user means
    // the coming night instead. If the night audit has already closed the day before, nobody can be booked for it any
    // more, so the time is accepted.
    const bool isToCome = arrival > DateUtils::serverTime();
    const bool isNext = isToCome && arrival.date() == DateUtils::bizDate.value().date();
    return arrival.time() < MivoUtil::endOfNight() && !isUsual && !isSaved && !isNext && !loaded.isDayuse()
               ? LanguageUtil::getMessage(Language::text("resrv_night_arrival"), hour,
                                          DateUtils::format(arrival.addDays(-isToCome), DateUtils::MM_DD))
               : QString();
}

void syncBlockDates(RsvSrc &block)
{
    for (const auto &[day, moment] :
         {std::pair(&block.arrDate, block.rsvArrDate), std::pair(&block.depDate, block.rsvDepDate)})
        if (day->date() != moment.date())
            *day = moment.date().startOfDay();
}

void updateTotalsFromBlocks(FMasterDto &reservation)
{
    auto &base = reservation.masterBase;
    const auto [arr, dep] = stayPeriodOf(reservation);
    // The guest's time of arrival may differ from that of the blocks.
    if (arr.isValid() && arr.date() != base.arr.date())
        moveArrival(base, dateTimeAt(arr.date(), base.arr.isValid() ? base.arr.time() : arr.time()));
    if (dep.isValid())
        base.dep = dep;
    base.rmnum = totalRoomCount(reservation);
}

BlockError validateBlock(const FMasterDto &reservation, int index, const FMasterDto &loaded)
{
    const auto &base = reservation.masterBase;
    const auto &block = reservation.rsvSrcList[index];
    if (!isOpen(reservation, block))
        return {};
    const auto &rate = RateKind::ofCategory(block.ratecodeCategory);
    const auto arrival = block.rsvArrDate.date(), departure = block.rsvDepDate.date();
    const auto *savedBlock = findSavedBlock(block, loaded);
    const bool isSaved =
        savedBlock && savedBlock->rsvArrDate.date() == arrival && savedBlock->rsvDepDate.date() == departure;
    const auto slip = arrivalDateError(arrival),
               lateSlip = departureDateError(stayPeriodOf(block), maxNights(block, loaded)),
               atNight = nightArrivalError(block.rsvArrDate, loaded),
               longSlip = rate.flag == '7' ? longStayError(int(arrival.daysTo(departure))) : QString();
    const struct
    {
        bool wrong;
        BlockError fault;
    } checks[] = {
        {!arrival.isValid(), {"arrDate", "inlive_datetime_not_null"}},
        {!departure.isValid(), {"depDate", "leave_date_not_null"}},
        {arrival < DateUtils::bizDate.value().date(), {"arrDate", "inlive_datetime_not_g_now_datetime"}},
        {!slip.isEmpty(), {"arrDate", slip}},
        {arrival > departure || (arrival == departure && block.rsvArrDate > block.rsvDepDate),
         {"arrDate", "unlawfulness_time"}},
        {arrival == departure && !isSaved && !reservation.isDayuse(), {"depDate", "outhotel_no_lg_inlivetime"}},
        {!lateSlip.isEmpty(), {"depDate", lateSlip}},
        {!longSlip.isEmpty(), {"nights", longSlip}},
        {block.rmtype.isEmpty(), {"rmtype", "res_house_type_not_null"}},
        {block.isNew() && block.rmnum == 0, {"rmnum", "res_house_count_not_null"}},
        {block.ratecodeCategory.isEmpty(), {"ratecodeCategory", "house_price_type_not_null"}},
        {rate.partner == RateKind::Company && payingCompanyId(reservation, rate) <= 0,
         {"company", rate.profileType == 'A'   ? "group_not_null"
                     : rate.profileType == 'C' ? "treaty_cmp_not_null"
                                               : "zhongjie_not_null"}},
        {rate.partner == RateKind::Member && base.memberNo.isEmpty(), {"memberNo", "vip_no_not_null"}},
        {block.ratecode.isEmpty(), {"ratecode", "room_rate_code_null"}},
        {!block.realRate.isSet(), {"realRate", "first_house_price_not_null"}},
        {rate.price == RateKind::Free && block.realRate.cents() != 0, {"realRate", "free_house_price_null"}},
        {rate.price != RateKind::Free && lacksDiscountReason(block, savedBlock),
         {"dscReason", "houseprice_modify_choice_reason"}},
        {!atNight.isEmpty(), {"arrTime", atNight}},
    };
    for (const auto &check : checks)
        if (check.wrong)
            return check.fault;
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

FMasterDto roomOf(const FMasterDto &reservation, int index)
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
