#include "hotel/reservation/new_reservation.h"

#include "base/date_parts.h"
#include "base/date_utils.h"
#include "hotel/rate/market_codes.h"
#include "hotel/rate/rate_categories.h"
#include "hotel/rate/rate_kind.h"
#include "hotel/reservation/blocks.h"
#include "hotel/shared/constants.h"
#include "hotel/stay/new_stay_defaults.h"
#include "hotel/stay/stay.h"
#include "hotel/stay/stay_period.h"
#include "hotel/stay/stay_query.h"
#include "local/options.h"

namespace {

QString rateCategoryCodeByFlag(const QString &flag)
{
    const auto category = MivoUtil::getRatecodeCatagoryByFlag(flag);
    return category ? category->code : QString(); // empty if the hotel has no such category
}

void assignNonEmptyValue(QString &field, const QString &code)
{
    if (!code.isEmpty())
        field = code;
}

QString fieldTextOfSelection(const QVariant &row, const char *name) { return value(row, name).toString(); }

struct RateCodes
{
    QString category, ratecode;
};

RateCodes applySelectedMember(FMasterDto &reservation, const VipGuestInfoDto &member)
{
    auto &base = reservation.masterBase;
    const auto category = rateCategoryCodeByFlag(RateFlag::MEMBER);
    assignNonEmptyValue(base.market, MivoUtil::getDefaultMarket(RateFlag::MEMBER));
    copyMemberDataToGuest(reservation, member);
    reservation.masterGuest.name2 = member.name; // setReservationDefaults() has set both names to the hotel's default
    base.setMemberCard(member.cardNo, member.innerCardNo.toDouble());
    assignNonEmptyValue(base.salesman, member.salesman);
    return {category,
            member.rateCode.isEmpty() ? optionValue("ratecode", StaticConst::MEMBER_RATECODE) : member.rateCode};
}

RateCodes applySelectedCompanyData(FMasterDto &reservation, const QVariant &company)
{
    auto &base = reservation.masterBase;
    const auto category = fieldTextOfSelection(company, "rateCodeCateGory");
    assignNonEmptyValue(base.market, fieldTextOfSelection(company, "marketCode"));
    assignNonEmptyValue(base.src, fieldTextOfSelection(company, "src"));
    assignNonEmptyValue(base.salesman, fieldTextOfSelection(company, "salesman"));
    assignNonEmptyValue(base.cmscode, fieldTextOfSelection(company, "cmscode"));
    const char profileType = RateKind::forCategoryCode(category).profileType;
    constexpr auto bookingCentreIdField = "cource_id"; // misspelled in the selection, too
    const auto *idField = profileType == ProfileType::BOOKING_CENTRE ? bookingCentreIdField : "company_id";
    const bool doesCompanyPay = profileType != 0;
    if (doesCompanyPay)
        setCompany(reservation, profileType, value(company, idField).toDouble());
    return {category, fieldTextOfSelection(company, "rateCode")};
}

// Adds a block for each room type that the user has selected in the room overview. `reservation.value` contains this
// selection, see QuickStays::createUnsavedReservation().
void addSelectedRoomTypes(FMasterDto &reservation, const RsvSrc &defaultBlock)
{
    auto &base = reservation.masterBase;
    const auto &selection = reservation.value;
    RateCodes rate;
    if (const auto member = value(selection, "vipDto"); member.isValid())
        rate = applySelectedMember(reservation, toRecord<VipGuestInfoDto>(member));
    else if (const auto company = value(selection, "companyDto"); company.isValid())
        rate = applySelectedCompanyData(reservation, company);
    // A rate code that the user has selected takes precedence. "Qr" stands for "quick reservation".
    assignNonEmptyValue(rate.ratecode, fieldTextOfSelection(selection, "QrRatecode"));
    assignNonEmptyValue(rate.category, fieldTextOfSelection(selection, "QrRatecodeCategory"));
    assignNonEmptyValue(base.ratecode, rate.ratecode);
    assignNonEmptyValue(base.ratecodeCategory, rate.category);

    const auto enteredPrices = value(selection, "rates").toMap();
    const auto roomNumbersByType = value(selection, "rmtypeMap").toMap();
    for (const auto &[rmtype, roomNumbers] : roomNumbersByType.asKeyValueRange()) {
        RsvSrc block = defaultBlock;
        block.rmtype = rmtype;
        assignNonEmptyValue(block.ratecode, rate.ratecode);
        assignNonEmptyValue(block.ratecodeCategory, rate.category);
        assignNonEmptyValue(block.packages, fieldTextOfSelection(selection, "QrPackages"));
        block.market = base.market;
        // Only counts the selected rooms. Their numbers aren't assigned yet.
        block.rmnum = int(roomNumbers.toString().split(u',', Qt::SkipEmptyParts).size());
        const auto priceEnteredByUser = enteredPrices.value(rmtype);
        if (priceEnteredByUser.isValid()) // whether the user may change prices is checked later
            block.realRate = priceEnteredByUser.value<Money>();
        StayPeriod days{block.rsvArrDate, block.rsvDepDate};
        days.setNights(qMax(1, value(selection, "days").toInt()));
        block.rsvDepDate = days.dep;
        updateDuplicateDateFields(block);
        reservation.rsvSrcList.append(block);
    }
    updateReservationFromBlocks(reservation);
}

} // namespace

void copyMemberDataToGuest(FMasterDto &reservation, const VipGuestInfoDto &member, const QString &formerNumber)
{
    auto &base = reservation.masterBase;
    auto &guest = reservation.masterGuest;
    base.rsvMan = guest.name = member.name;
    guest.idCode = member.idCode;
    guest.idNo = member.idNo;
    guest.sex = member.sex;
    guest.nation = guest.country = member.nation;
    guest.street = member.address;
    // A member without a phone number only replaces the former member's number, not one that the user has entered.
    for (auto *number : {&base.mobile, &guest.phone, &guest.mobile}) {
        const bool isNumberOfFormerMember = *number == formerNumber;
        if (!member.mobile.isEmpty() || isNumberOfFormerMember)
            *number = member.mobile;
    }
    guest.email = member.email; // replaced even if the user has entered another address
    guest.birth = member.birth;
}

// The form on a single page has neither long stays nor a default name for the guest.
void setReservationDefaults(FMasterDto &reservation, bool isOnePageForm)
{
    const bool hasDefaults = !reservation.rsvSrcList.isEmpty();
    if (hasDefaults)
        return;
    auto &base = reservation.masterBase;
    auto &guest = reservation.masterGuest;
    const bool allowsOnlyLongStays = isOptionOn("walkin", "room_long");
    const bool isLongStay = !isOnePageForm && allowsOnlyLongStays;
    const HotelIds hotel;
    base.hotelGroupId = hotel.group;
    base.hotelId = hotel.hotel;
    base.sta = StaySta::RESERVED;
    base.isResrv = "T";
    base.rsvClass = StayClass::ORDINARY;
    base.rmnum = 1;
    guest.nation = guest.country = "CN";
    guest.profileType = "GUEST";

    // For each field, the group and the name of the option with its default value.
    const std::tuple<QString &, const char *, const char *> defaultOptions[] = {
        {base.rmtype, "walkin", "default_rmtype"},
        {guest.idCode, "walkin", "default_card_type"},
        {guest.sex, "walkin", "default_sex"},
        {base.ratecode, "walkin", isLongStay ? "default_ratecode_l" : "default_code_rate"}, // "l": long stay
        {base.market, isLongStay ? "reserve" : "walkin", isLongStay ? "default_market_l" : "default_market"},
        {base.src, "reserve", "default_src"},
        {base.promotion, "walkin", "default_promotion"},
        {base.channel, "reserve", "default_channel"},
        {base.ratecodeCategory, "walkin", "rate_code_category"},
    };
    for (const auto &[field, catalog, item] : defaultOptions)
        assignNonEmptyValue(field, optionValue(catalog, item));
    guest.name = guest.name2 = isOnePageForm ? QString() : optionValue("walkin", "default_name");
    MivoUtil::setResrvDefaultData(reservation); // only sets `rsvType`, the type of the reservation
    if (base.rsvType.isEmpty())
        assignNonEmptyValue(base.rsvType, optionValue("reserve", "resrv_type"));
    if (isLongStay)
        assignNonEmptyValue(base.ratecodeCategory, rateCategoryCodeByFlag(RateFlag::LONG_STAY));

    const auto today = DateUtils::serverTime().date();
    // The next business date can begin before midnight.
    const auto arrivalDate = qMax(today, DateUtils::bizDate.value().date());
    const int nights = isLongStay ? MivoUtil::defaultLongStayNights : 1;
    const QTime fallbackDepartureTime(isOnePageForm ? 12 : 14, 0); // each form has its own; used if none is configured
    base.arr = dateTimeAt(arrivalDate, MivoUtil::defaultArrivalTime());
    base.dep = dateTimeAt(arrivalDate.addDays(nights), MivoUtil::defaultDepartureTime(fallbackDepartureTime));
    base.cutoffDate = roomHoldDeadline(base.arr, MivoUtil::readTimeOption("reserve", "default_keep_time", {20, 0}));

    RsvSrc block;
    block.hotelGroupId = hotel.group;
    block.hotelId = hotel.hotel;
    block.rmtype = base.rmtype;
    block.ratecode = base.ratecode;
    block.ratecodeCategory = base.ratecodeCategory;
    block.rsvArrDate = base.arr;
    block.rsvDepDate = base.dep;
    updateDuplicateDateFields(block);
    block.rmnum = 1;
    const bool hasSelectedRoomTypes = value(reservation.value, "rmtypeMap").isValid();
    if (hasSelectedRoomTypes)
        addSelectedRoomTypes(reservation, block);
    else
        reservation.rsvSrcList = {block};
}

FMasterDto createDefaultReservation(bool isOnePageForm)
{
    FMasterDto reservation;
    setReservationDefaults(reservation, isOnePageForm);
    return reservation;
}
