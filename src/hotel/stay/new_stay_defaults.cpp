#include "hotel/stay/new_stay_defaults.h"

#include "base/date_parts.h"
#include "base/date_utils.h"
#include "hotel/rate/rate_categories.h"
#include "hotel/rate/rate_kind.h"
#include "hotel/shared/constants.h"
#include "hotel/stay/stay.h"
#include "hotel/stay/stay_period.h"
#include "local/options.h"

namespace MivoUtil {

namespace {

struct FieldDefaultFromHotelOption
{
    const char *catalog;
    QLatin1String item;
    QString &field;
};

void fillStayFromHotelOptions(std::initializer_list<FieldDefaultFromHotelOption> defaults)
{
    for (const auto &[catalog, item, field] : defaults)
        if (const auto option = LocalDBUtil::getSysOption(QLatin1String(catalog), item))
            field = option->setValue; // the value that the hotel has set
}

void setRateCategoryByFlag(FMasterDto &stay, const QString &flag)
{
    if (const auto category = getRatecodeCatagoryByFlag(flag))
        stay.masterBase.ratecodeCategory = category->code;
}

// Whether a guest who arrives now comes for the night that is ending.
bool isBeforePreviousNightCutoff(const QDateTime &now) { return now.time() < previousNightCutoffTime(); }

// Sets the departure to `time` after this number of nights. If the hotel has no usual time of departure, `time` is
// invalid, and the departure gets the same time of day as the arrival.
void setNightsAndDeparture(FMasterDto &stay, int nights, QTime time)
{
    auto &base = stay.masterBase;
    if (time.isValid())
        base.dep = dateTimeAt(base.arr.date().addDays(nights), time);
    else
        base.dep = DateUtils::addDays(base.arr, nights);
    stay.liveDayNum = nights;
}

} // namespace

QTime readTimeOption(const QString &catalog, const QString &item, QTime fallback)
{
    const auto optionText = optionValue(catalog, item).trimmed();
    for (const char *format : {"H:m", "H:m:s"})
        if (const auto time = QTime::fromString(optionText, QLatin1String(format)); time.isValid())
            return time;
    return fallback;
}

QTime defaultArrivalTime() { return readTimeOption("reserve", StaticConst::DEFAULT_ARR_TIME, {18, 0}); }

QTime defaultDepartureTime(QTime fallback)
{
    return readTimeOption("reserve", StaticConst::DEFAULT_DEP_TIME, fallback);
}

QTime previousNightCutoffTime()
{
    return readTimeOption("ratemode", QLatin1String("morning_time_half_rmrate"), {0, 0});
}

bool isArrivalForPreviousNight(const QDateTime &arrival)
{
    const bool isBeforeBusinessDate = DateUtils::dateCompare(arrival, DateUtils::bizDate) < 0;
    return isBeforePreviousNightCutoff(arrival) && DateUtils::bizDate.value().isValid() && !isBeforeBusinessDate;
}

void setDefaultData(FMasterDto &stay)
{
    auto &base = stay.masterBase;
    auto &guest = stay.masterGuest;
    const bool isHouseAccount = base.rsvClass == StayClass::HOUSE_ACCOUNT;
    // With this option, long stays are the default.
    const bool isLongStay = !isHouseAccount && isOptionOn("walkin", "room_long");

    if (const auto option = LocalDBUtil::getSysOption("walkin", StaticConst::ROOMBASEHOUR)) { // length of a day use
        bool isNumber;
        const double hours = option->setValue.toDouble(&isNumber);
        const bool isValid = isNumber || option->setValue.isEmpty(); // an empty option means 0 hours
        stay.liveHour = isValid ? Num(hours) : Num();
    }
    fillStayFromHotelOptions({{"walkin", StaticConst::DEFAULT_NAME, guest.name},
                              {"walkin", StaticConst::DEFAULT_CARDTYPE, guest.idCode},
                              {"walkin", StaticConst::DEFAULT_SEX, guest.sex},
                              {"walkin", StaticConst::DEFAULT_CODERATE, base.ratecode},
                              {"walkin", StaticConst::DEFAULT_SRC, base.src},
                              {"walkin", StaticConst::DEFAULT_CHANNEL, base.channel},
                              {"walkin", StaticConst::DEFAULT_PROMOTION, base.promotion}});
    if (isLongStay) {
        setRateCategoryByFlag(stay, RateFlag::LONG_STAY);
        fillStayFromHotelOptions({{"reserve", StaticConst::DEFAULT_MARKET_L, base.market}});
        if (const auto code = optionValue("walkin", StaticConst::DEFAULT_RATECODE_L); !code.isEmpty())
            base.ratecode = code; // replaces the general default from above
    } else {
        fillStayFromHotelOptions({{"walkin", StaticConst::DEFAULT_CODERATETYPE, base.ratecodeCategory},
                                  {"walkin", StaticConst::DEFAULT_MARKET, base.market}});
    }

    if (isHouseAccount) // has a room type, although it has no room
        fillStayFromHotelOptions({{"walkin", StaticConst::DEFAULT_RMTYPE, base.rmtype}});
    else
        base.rsvClass = StayClass::ORDINARY;

    base.sta = StaySta::IN_HOUSE;
    base.rmnum = 1;
    base.isWalkin = QStringLiteral("T");
    base.isSend = base.isResrv = QStringLiteral("F");
    guest.race = StaticConst::RACE_HAN;
    guest.nation = guest.country = QStringLiteral("CN");
    guest.profileType = QStringLiteral("GUEST");
    stay.selectedStepName = StaticConst::MASTER_STEP1; // the first step of the check-in form

    base.arr = currentArrivalTime();
    const auto departureTime = defaultDepartureTime();
    int nights = isLongStay ? defaultLongStayNights : 1;
    // Without a usual time of departure, a stay of 0 nights would end at its arrival.
    if (departureTime.isValid() && isArrivalForPreviousNight(DateUtils::serverTime()))
        nights = 0; // also for a long stay
    setNightsAndDeparture(stay, nights, departureTime);
}

void setStayClassDefaults(FMasterDto &stay)
{
    auto &base = stay.masterBase;
    base.salesman = "";
    fillStayFromHotelOptions(
        {{"walkin", StaticConst::DEFAULT_SRC, base.src}, {"walkin", StaticConst::DEFAULT_CHANNEL, base.channel}});
    if (stay.isDayuse())
        fillStayFromHotelOptions({{"walkin", StaticConst::DEFAULT_HOURMRAKET, base.market},
                                  // Despite its name, this option contains a rate code.
                                  {"walkin", StaticConst::DEFAULT_HOUR_CODERATETYPE, base.ratecode}});
    else if (RateKind::forCategoryCode(base.ratecodeCategory).isLongStay())
        fillStayFromHotelOptions({{"reserve", StaticConst::DEFAULT_MARKET_L, base.market},
                                  {"reserve", StaticConst::DEFAULT_CHANNEL_L, base.channel},
                                  {"reserve", StaticConst::DEFAULT_RATECODE_L, base.ratecode}});
    else
        fillStayFromHotelOptions({{"walkin", StaticConst::DEFAULT_MARKET, base.market}});
}

void resetDefaultReserveValues(FMasterDto &stay, const QString &guestKind)
{
    auto &base = stay.masterBase;
    auto &guest = stay.masterGuest;
    fillStayFromHotelOptions({{"walkin", StaticConst::DEFAULT_RMTYPE, base.rmtype},
                              {"walkin", StaticConst::DEFAULT_NAME, guest.name},
                              {"walkin", StaticConst::DEFAULT_NAME, guest.name2},
                              {"walkin", StaticConst::DEFAULT_CARDTYPE, guest.idCode},
                              {"walkin", StaticConst::DEFAULT_SEX, guest.sex},
                              {"reserve", StaticConst::DEFAULT_SRC, base.src},
                              {"reserve", StaticConst::DEFAULT_CHANNEL, base.channel}});
    if (guestKind == StaticConst::GUEST_COMPANY) {
        setRateCategoryByFlag(stay, RateFlag::COMPANY);
        fillStayFromHotelOptions({{"walkin", StaticConst::DEFAULT_RATECODE_C, base.ratecode},
                                  {"reserve", StaticConst::DEFAULT_MARKET_C, base.market}});
    } else if (guestKind == StaticConst::GUEST_SOURCE) {
        setRateCategoryByFlag(stay, RateFlag::BOOKING_CENTRE);
        fillStayFromHotelOptions({{"walkin", StaticConst::DEFAULT_DATECODE_S /* "default_ratecode_s" */, base.ratecode},
                                  {"reserve", StaticConst::DEFAULT_MARKET_S, base.market}});
    } else if (guestKind == StaticConst::GUEST_VIP) {
        setRateCategoryByFlag(stay, RateFlag::MEMBER);
        fillStayFromHotelOptions({{"ratecode", StaticConst::MEMBER_RATECODE, base.ratecode},
                                  {"reserve", StaticConst::DEFAULT_MARKET_M, base.market}});
    } else {
        fillStayFromHotelOptions({{"walkin", StaticConst::DEFAULT_CODERATE, base.ratecode},
                                  {"walkin", StaticConst::DEFAULT_CODERATETYPE, base.ratecodeCategory},
                                  {"walkin", StaticConst::DEFAULT_MARKET, base.market}});
    }

    base.rsvClass = StayClass::ORDINARY;
    base.sta = StaySta::IN_HOUSE; // the caller changes it for a reservation
    base.rmnum = 1;
    guest.nation = guest.country = QStringLiteral("CN");
    guest.profileType = QStringLiteral("GUEST");
    // Only the time of day is used.
    const auto placeholderDate = QDate::fromString(StaticConst::DEFAULT_DATE_STRING, Qt::ISODate);
    base.cutoffDate = QDateTime(placeholderDate, readTimeOption("reserve", StaticConst::DEFAULT_KEEP_TIME, {20, 0}));

    base.arr = currentArrivalTime();
    const auto departureTime = defaultDepartureTime();
    const auto now = DateUtils::serverTime();
    // Unlike for isArrivalForPreviousNight(), the night audit must have closed yesterday.
    const bool hasAuditClosedYesterday = DateUtils::dateEquals(DateUtils::bizDate, now);
    const bool isForPreviousNight = isBeforePreviousNightCutoff(now) && hasAuditClosedYesterday;
    const bool hasUsualDepartureTime = departureTime.isValid();
    const QTime midnight(0, 0);
    if (isForPreviousNight) // without a usual time of departure, a stay of 0 nights would end at its arrival
        setNightsAndDeparture(stay, hasUsualDepartureTime ? 0 : 1, departureTime);
    else
        setNightsAndDeparture(stay, 1, hasUsualDepartureTime ? departureTime : midnight);
}

void setResrvDefaultData(FMasterDto &stay)
{
    fillStayFromHotelOptions({{"reserve", QLatin1String("default_rsv_type"), stay.masterBase.rsvType}});
}

} // namespace MivoUtil

FMasterDto DataUtil::generateInitFMasterDto(const QString &rsvClass)
{
    FMasterDto stay;
    stay.masterBase.rsvClass = rsvClass;
    const HotelIds currentHotel;
    stay.masterBase.hotelGroupId = currentHotel.group;
    stay.masterBase.hotelId = currentHotel.hotel;
    MivoUtil::setDefaultData(stay);
    return stay;
}
