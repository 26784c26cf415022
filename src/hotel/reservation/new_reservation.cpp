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
    return category ? category->code : QString();
}

void assignNonEmptyValue(QString &field, const QString &code)
{
    if (!code.isEmpty())
        field = code;
}

// Adds a block for each room type that the user has selected in the room overview.
void addSelectedRoomTypes(FMasterDto &reservation, const RsvSrc &defaultBlock)
{
    auto &base = reservation.masterBase;
    const auto &selection = reservation.value;
    const auto fieldText = [](const QVariant &row, const char *name) { return value(row, name).toString(); };
    QString category, ratecode, market;
    if (const auto memberData = value(selection, "vipDto"); memberData.isValid()) {
        const auto member = toRecord<VipGuestInfoDto>(memberData);
        category = rateCategoryCodeByFlag(RateFlag::MEMBER);
        ratecode = member.rateCode.isEmpty() ? optionValue("ratecode", StaticConst::MEMBER_RATECODE) : member.rateCode;
        assignNonEmptyValue(base.market, MivoUtil::getDefaultMarket(RateFlag::MEMBER));
        copyMemberDataToGuest(reservation, member);
        reservation.masterGuest.name2 = member.name;
        base.setMemberCard(member.cardNo, member.innerCardNo.toDouble());
        assignNonEmptyValue(base.salesman, member.salesman);
    } else if (const auto company = value(selection, "companyDto"); company.isValid()) {
        category = fieldText(company, "rateCodeCateGory");
        ratecode = fieldText(company, "rateCode");
        market = fieldText(company, "marketCode");
        assignNonEmptyValue(base.src, fieldText(company, "src"));
        assignNonEmptyValue(base.salesman, fieldText(company, "salesman"));
        assignNonEmptyValue(base.cmscode, fieldText(company, "cmscode"));
        const char profile = RateKind::forCategoryCode(category).profileType;
        const auto *idField = profile == ProfileType::BOOKING_CENTRE ? "cource_id" : "company_id";
        if (profile)
            setCompany(reservation, profile, value(company, idField).toDouble());
    }
    assignNonEmptyValue(ratecode, fieldText(selection, "QrRatecode"));
    assignNonEmptyValue(category, fieldText(selection, "QrRatecodeCategory"));
    assignNonEmptyValue(base.ratecode, ratecode);
    assignNonEmptyValue(base.ratecodeCategory, category);
    assignNonEmptyValue(base.market, market);

    const auto rooms = value(selection, "rmtypeMap").toMap();
    for (auto type = rooms.begin(); type != rooms.end(); ++type) {
        RsvSrc block = defaultBlock;
        block.rmtype = type.key();
        assignNonEmptyValue(block.ratecode, ratecode);
        assignNonEmptyValue(block.ratecodeCategory, category);
        assignNonEmptyValue(block.packages, fieldText(selection, "QrPackages"));
        block.market = base.market;
        block.rmnum = int(type->toString().split(u',', Qt::SkipEmptyParts).size());
        // The price that the user has promised to the guest. The check whether the user has the right to change the
        // price follows later.
        if (const auto price = value(selection, "rates").toMap().value(type.key()); price.isValid())
            block.realRate = price.value<Money>();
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
    // Keeps a phone number that was entered by the user, unless the member has one.
    for (auto *number : {&base.mobile, &guest.phone, &guest.mobile})
        if (!member.mobile.isEmpty() || *number == formerNumber)
            *number = member.mobile;
    guest.email = member.email;
    guest.birth = member.birth;
}

void setReservationDefaults(FMasterDto &reservation, bool onOnePage)
{
    if (!reservation.rsvSrcList.isEmpty())
        return;
    auto &base = reservation.masterBase;
    auto &guest = reservation.masterGuest;
    const bool longStay = !onOnePage && isOptionOn("walkin", "room_long");
    const HotelIds hotel;
    base.hotelGroupId = hotel.group;
    base.hotelId = hotel.hotel;
    base.sta = StaySta::RESERVED;
    base.isResrv = "T";
    base.rsvClass = StayClass::ORDINARY;
    base.rmnum = 1;
    guest.nation = guest.country = "CN";
    guest.profileType = "GUEST";

    const std::tuple<QString &, const char *, const char *> defaultOptions[] = {
        {base.rmtype, "walkin", "default_rmtype"},
        {guest.idCode, "walkin", "default_card_type"},
        {guest.sex, "walkin", "default_sex"},
        {base.ratecode, "walkin", longStay ? "default_ratecode_l" : "default_code_rate"},
        {base.market, longStay ? "reserve" : "walkin", longStay ? "default_market_l" : "default_market"},
        {base.src, "reserve", "default_src"},
        {base.promotion, "walkin", "default_promotion"},
        {base.channel, "reserve", "default_channel"},
        {base.ratecodeCategory, "walkin", "rate_code_category"},
    };
    for (const auto &[field, catalog, item] : defaultOptions)
        assignNonEmptyValue(field, optionValue(catalog, item));
    guest.name = guest.name2 = onOnePage ? QString() : optionValue("walkin", "default_name");
    MivoUtil::setResrvDefaultData(reservation);
    if (base.rsvType.isEmpty())
        assignNonEmptyValue(base.rsvType, optionValue("reserve", "resrv_type"));
    if (longStay)
        assignNonEmptyValue(base.ratecodeCategory, rateCategoryCodeByFlag(RateFlag::LONG_STAY));

    const auto today = DateUtils::serverTime().date();
    const auto arrivalDate = qMax(today, DateUtils::bizDate.value().date());
    base.arr = dateTimeAt(arrivalDate, MivoUtil::defaultArrivalTime());
    base.dep =
        dateTimeAt(arrivalDate.addDays(longStay ? 30 : 1), MivoUtil::defaultDepartureTime({onOnePage ? 12 : 14, 0}));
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
    if (value(reservation.value, "rmtypeMap").isValid())
        addSelectedRoomTypes(reservation, block);
    else
        reservation.rsvSrcList = {block};
}

FMasterDto createDefaultReservation(bool onOnePage)
{
    FMasterDto reservation;
    setReservationDefaults(reservation, onOnePage);
    return reservation;
}
