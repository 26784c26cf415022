#include "hotel/room/quick_stays.h"

#include "base/date_parts.h"
#include "base/date_utils.h"
#include "base/text/language.h"
#include "hotel/rate/market_codes.h"
#include "hotel/rate/rate_categories.h"
#include "hotel/rate/rate_kind.h"
#include "hotel/shared/constants.h"
#include "hotel/stay/new_stay_defaults.h"
#include "hotel/stay/stay_period.h"
#include "local/options.h"

static constexpr int secondsPerHour = 3600;

FMasterDto QuickStays::createDefaultStay(const QString &guestKind, bool byHour)
{
    FMasterDto stay;
    MivoUtil::resetDefaultReserveValues(stay, guestKind);
    auto &base = stay.masterBase;
    base.rmtype.clear(); // the user selects rooms instead
    if (!byHour)
        return stay;
    base.rsvClass = StayClass::DAY_USE;
    base.dep = base.arr.addSecs(secondsPerHour);
    if (const auto category = MivoUtil::getRatecodeCatagoryByFlag(RateFlag::DAY_USE))
        base.ratecodeCategory = category->code;
    if (const auto market = MivoUtil::getDefaultMarket(RateFlag::DAY_USE); !market.isEmpty())
        base.market = market;
    const auto ratecodeOption =
        guestKind == StaticConst::GUEST_VIP ? StaticConst::MEMBER_DAY_USE_RATECODE : StaticConst::DAY_USE_RATECODE;
    base.ratecode = optionValue("ratecode", ratecodeOption);
    return stay;
}

QString QuickStays::documentInSeveralRoomsError(const FMasterDto &stay, qsizetype roomCount)
{
    const auto &guest = stay.masterGuest;
    const bool hasChineseIdCard = !guest.idNo.isEmpty() && guest.idCode == optionValue("profile", "cn_id_code");
    const bool needsCardForEachRoom = optionValue("walkin", "allow_same_idno_f") == u"F";
    const bool isCardMissing = roomCount > 1 && hasChineseIdCard && needsCardForEachRoom;
    return isCardMissing ? Language::text("system_set_no_one_card_to_more_house") : QString();
}

bool QuickStays::isNightOfPlannedArrivalEnding(const QDateTime &plannedArrival)
{
    const auto now = DateUtils::serverTime();
    return plannedArrival.date() < now.date() && MivoUtil::isArrivalForPreviousNight(now);
}

// `nightsOrHours` are hours for a day use.
QList<FMasterDto> QuickStays::createWalkInStays(FMasterDto stay, int nightsOrHours, const QList<SelectedRoom> &rooms,
                                                const QHash<QString, RoomTypeRate> &rates)
{
    auto &base = stay.masterBase;
    if (stay.isDayuse()) {
        base.arr = DateUtils::serverTime();
        base.dep = base.arr.addSecs(nightsOrHours * secondsPerHour);
        stay.liveHour = nightsOrHours;
    } else {
        const bool isFirstNightEnding = isNightOfPlannedArrivalEnding(base.arr);
        // The next business date can begin before midnight. The guest then arrives on that date.
        base.arr = currentArrivalTime();
        const int nights = isFirstNightEnding ? std::max(0, nightsOrHours - 1) : nightsOrHours;
        base.dep = dateTimeAt(base.arr.date().addDays(nights), base.dep.time());
        stay.liveDayNum = nights;
        // For a stay without a night, the check-out time may already be over. Then the guest can stay for two hours.
        if (base.dep <= base.arr)
            base.dep = base.arr.addSecs(2 * secondsPerHour);
    }
    base.isWalkin = "T";
    base.isResrv = "F";
    QList<FMasterDto> stays;
    for (const auto &room : rooms) {
        auto roomStay = stay;
        roomStay.serialVersionUID = FMasterDto::createUniqueSerial(); // identifies the stay until it is saved
        roomStay.masterBase.rmno = room.rmno;
        roomStay.masterBase.rmtype = room.rmtype;
        const auto rate = rates.value(room.rmtype);
        // As in Pricing::applyPrice(), the price of the rate code also counts as the normal price (`rackRate`).
        roomStay.masterBase.rackRate = roomStay.masterBase.negoRate = rate.priceOfRatecode;
        roomStay.masterBase.realRate = rate.priceToPay;
        stays << roomStay;
    }
    return stays;
}

// Returns the part of the selection that describes the company. The id of a booking centre has the misspelled key
// "cource_id".
static QVariantMap selectedCompanyData(const QVariant &company, const QString &guestKind, const MasterBase &defaults)
{
    const auto ratecodesOfCompany = value(company, "code1").toString(); // separated by commas
    const auto companyRatecode = ratecodesOfCompany.section(u',', 0, 0);
    const auto companyMarket = value(company, "market").toString();
    const auto commissionCode = value(company, "code3");
    const auto *idKey = guestKind == StaticConst::GUEST_COMPANY ? "company_id" : "cource_id";
    return {{"rateCodeCateGory", defaults.ratecodeCategory},
            {"rateCode", companyRatecode.isEmpty() ? defaults.ratecode : companyRatecode},
            {"marketCode", companyMarket.isEmpty() ? defaults.market : companyMarket},
            {"src", value(company, "src")},
            {"salesman", value(company, "saleman")}, // misspelled on the server
            {"cmscode", commissionCode},
            {idKey, value(company, "id").toString()}};
}

FMasterDto QuickStays::createUnsavedReservation(const QString &guestKind, const QList<SelectedRoom> &rooms, int days,
                                                const VipGuestInfoDto &member, const QVariant &company,
                                                const QVariant &ratecode, const QHash<QString, Money> &rates)
{
    FMasterDto reservation;
    MivoUtil::resetDefaultReserveValues(reservation, guestKind);
    auto &base = reservation.masterBase;
    base.sta = StaySta::RESERVED;

    QVariantMap roomNumbersByType; // separated by commas
    for (const auto &room : rooms) {
        auto &numbers = roomNumbersByType[room.rmtype];
        const auto previous = numbers.toString();
        numbers = previous.isEmpty() ? room.rmno : previous + u',' + room.rmno;
    }
    QVariantMap enteredRates;
    for (const auto &[rmtype, rate] : rates.asKeyValueRange())
        enteredRates.insert(rmtype, QVariant::fromValue(rate));
    // setReservationDefaults() reads this map and creates the blocks of the reservation from it.
    QVariantMap selection{{"rmtypeMap", roomNumbersByType}, {"days", days}, {"rates", enteredRates}};
    const bool isForMember = guestKind == StaticConst::GUEST_VIP;
    const bool isForCompany = !isForMember && !guestKind.isEmpty();
    if (isForMember)
        selection["vipDto"] = QVariant::fromValue(member);
    if (isForCompany)
        selection["companyDto"] = selectedCompanyData(company, guestKind, base);
    if (ratecode.isValid()) { // "Qr" stands for "quick reservation"
        selection["QrRatecode"] = value(ratecode, "code");
        selection["QrRatecodeCategory"] = value(ratecode, "category");
        selection["QrPackages"] = value(ratecode, "packages");
    }
    reservation.value = selection; // the field for input from another screen
    return reservation;
}
