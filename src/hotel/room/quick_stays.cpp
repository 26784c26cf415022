#include "hotel/room/quick_stays.h"

#include "base/date_parts.h"
#include "base/date_utils.h"
#include "base/text/language.h"
#include "hotel/rate/market_codes.h"
#include "hotel/rate/rate_categories.h"
#include "hotel/shared/constants.h"
#include "hotel/stay/new_stay_defaults.h"
#include "hotel/stay/stay_time.h"
#include "local/options.h"

FMasterDto QuickStays::newStay(const QString &guestKind, bool byHour)
{
    FMasterDto sale;
    MivoUtil::resetDefaultReserveValues(sale, guestKind);
    auto &base = sale.masterBase;
    base.rmtype.clear();
    if (!byHour)
        return sale;
    base.rsvClass = StayClass::DAY_USE;
    base.dep = base.arr.addSecs(3600);
    if (const auto category = MivoUtil::getRatecodeCatagoryByFlag(StaticConst::CODE_ZDF))
        base.ratecodeCategory = category->code;
    if (const auto market = MivoUtil::getDefaultMarket(StaticConst::CODE_ZDF); !market.isEmpty())
        base.market = market;
    base.ratecode = optionValue("ratecode", guestKind == StaticConst::GUEST_VIP ? "DU-MVC" : "DU-RACK");
    return sale;
}

QString QuickStays::duplicateIdError(const FMasterDto &sale, qsizetype rooms)
{
    const auto &guest = sale.masterGuest;
    const bool isTwice = rooms > 1 && !guest.idNo.isEmpty() && guest.idCode == optionValue("profile", "cn_id_code") &&
                         optionValue("walkin", "allow_same_idno_f") == u"F";
    return isTwice ? Language::text("system_set_no_one_card_to_more_house") : QString();
}

QList<FMasterDto> QuickStays::createStays(FMasterDto sale, int length, const QList<Room> &rooms,
                                          const QHash<QString, Rate> &rates)
{
    auto &base = sale.masterBase;
    base.arr = sale.isDayuse() ? DateUtils::serverTime() : currentArrivalTime();
    if (sale.isDayuse()) {
        base.dep = base.arr.addSecs(length * 3600);
        sale.liveHour = length;
    } else {
        base.dep = dateTimeAt(base.arr.date().addDays(length), base.dep.time());
        sale.liveDayNum = length;
        // For a stay without a night, the check-out time may already be over. Then the guest can stay for two hours.
        if (base.dep <= base.arr)
            base.dep = base.arr.addSecs(2 * 3600);
    }
    base.isWalkin = "T";
    base.isResrv = "F";
    QList<FMasterDto> stays;
    for (const auto &room : rooms) {
        auto stay = sale;
        stay.serialVersionUID = FMasterDto().serialVersionUID;
        stay.masterBase.rmno = room.rmno;
        stay.masterBase.rmtype = room.rmtype;
        const auto rate = rates.value(room.rmtype);
        stay.masterBase.rackRate = stay.masterBase.negoRate = rate.rack;
        stay.masterBase.realRate = rate.real;
        stays << stay;
    }
    return stays;
}

FMasterDto QuickStays::createReservation(const QString &guestKind, const QList<Room> &rooms, int days,
                                         const VipGuestInfoDto &member, const QVariant &company,
                                         const QVariant &ratecode, const QHash<QString, Money> &rates)
{
    FMasterDto reservation;
    MivoUtil::resetDefaultReserveValues(reservation, guestKind);
    auto &base = reservation.masterBase;
    base.sta = StaySta::RESERVED;

    QVariantMap types;
    for (const auto &room : rooms) {
        auto &numbers = types[room.rmtype];
        const auto before = numbers.toString();
        numbers = before.isEmpty() ? room.rmno : before + u',' + room.rmno;
    }
    QVariantMap choice{{"rmtypeMap", types}, {"days", days}}, typed;
    for (auto rate = rates.begin(); rate != rates.end(); ++rate)
        typed.insert(rate.key(), QVariant::fromValue(*rate));
    choice["rates"] = typed;
    if (guestKind == StaticConst::GUEST_VIP) {
        choice["vipDto"] = QVariant::fromValue(member);
    } else if (!guestKind.isEmpty()) {
        const auto agreed = value(company, "code1").toString().section(u',', 0, 0);
        const auto market = value(company, "market").toString();
        choice["companyDto"] = QVariantMap{
            {"rateCodeCateGory", base.ratecodeCategory},
            {"rateCode", agreed.isEmpty() ? base.ratecode : agreed},
            {"marketCode", market.isEmpty() ? base.market : market},
            {"src", value(company, "src")},
            {"salesman", value(company, "saleman")},
            {"cmscode", value(company, "code3")},
            {guestKind == StaticConst::GUEST_COMPANY ? "company_id" : "cource_id", value(company, "id").toString()}};
    }
    if (ratecode.isValid()) {
        choice["QrRatecode"] = value(ratecode, "code");
        choice["QrRatecodeCategory"] = value(ratecode, "category");
        choice["QrPackages"] = value(ratecode, "packages");
    }
    reservation.value = choice;
    return reservation;
}
