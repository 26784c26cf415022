#include "hotel/police/registered_guests.h"

#include "base/date_parts.h"
#include "base/date_utils.h"
#include "base/rows.h"
#include "hotel/guest/guest_registration.h"
#include "hotel/guest/who_is_meant.h"
#include "hotel/stay/new_stay_defaults.h"
#include "hotel/stay/stay_desk.h"
#include "local/codes/code_lists.h"
#include "local/options.h"

namespace {

template <class F>
RegisteredGuests::Guests filtered(RegisteredGuests::Guests guests, F keeps)
{
    guests.removeIf([&](const PoliceGuestLog &guest) { return !keeps(guest); });
    return guests;
}

bool isDone(const PoliceGuestLog &guest) { return guest.isDone == u"T"; }

void take(FMasterDto &stay, const PoliceGuestLog &guest)
{
    auto row = toMap(QVariant::fromValue(guest));
    row["idType"] = guest.idCode;
    row["id"] = 0.; // no profile of the hotel's
    MasterUtil::takeKnown(stay, stay, GuestSource::Chosen, row, false);
    stay.masterGuest.language = LocalDBUtil::getLanguageByCountry(stay.masterGuest.nation);
    stay.masterBase.isSend = "T";
}

bool hasNumberOf(const FMasterDto &stay, const FMasterDto &typed)
{
    return !typed.masterGuest.idNo.isEmpty() && stay.masterGuest.idNo == typed.masterGuest.idNo;
}

void takeTyped(FMasterDto &stay, const FMasterDto &typed)
{
    const bool isKnown = hasNumberOf(stay, typed); // what the record doesn't tell of them stays
    const auto &person = stay.masterGuest;
    const bool isChosen = !stay.isNew() && !person.language.isEmpty() &&
                          person.language != LocalDBUtil::getLanguageByCountry(person.nation);
    for (const auto *name : {"name", "name2", "idCode", "idNo", "sex", "birth", "street", "nation", "race", "division"})
        if (const auto told = MasterUtil::guestField(typed, name); !isKnown || !plainText(told).isEmpty())
            MasterUtil::setGuestField(stay, name, told);
    if (!isKnown && !isChosen)
        stay.masterGuest.language = typed.masterGuest.language;
    if (stay.masterGuest.mobile.isEmpty())
        stay.masterGuest.mobile = typed.masterGuest.mobile;
    stay.masterBase.isSend = "T";
}

// How a check-in tells for whom it is.
QVariantMap handled(const RegisteredGuests::Guests &guests)
{
    QStringList ids;
    for (const auto &guest : guests)
        ids << guest.id.toString();
    return {{"pglIdStr", ids.join(u',')}};
}

} // namespace

QVariantList RegisteredGuests::asked(const QList<ScannedGuest> &registered)
{
    QVariantList guests;
    for (const auto &each : registered) {
        PoliceGuestLog guest;
        guest.name = each.name;
        guest.sex = each.sex;
        guest.race = each.race;
        guest.idCode = each.idType;
        guest.idNo = each.idNo;
        guest.country = each.country;
        guest.division = each.division;
        guest.address = each.address;
        guest.birth = each.birth.isValid() ? each.birth.startOfDay() : QDateTime();
        guest.rmno = each.rmno;
        guest.serialNo = each.serialNo;
        guests << QVariant::fromValue(guest);
    }
    return guests;
}

RegisteredGuests::Guests RegisteredGuests::listed(const Guests &all, bool done, const QString &rmno)
{
    return filtered(all, [&](const PoliceGuestLog &guest) {
        return isDone(guest) == done && (done || rmno.isEmpty() || guest.rmno == rmno);
    });
}

RegisteredGuests::Guests RegisteredGuests::ofRoom(const Guests &all, const QString &rmno)
{
    return filtered(all, [&](const PoliceGuestLog &guest) { return guest.rmno == rmno; });
}

RegisteredGuests::Guests RegisteredGuests::companions(const PoliceGuestLog &guest, const Guests &others)
{
    if (guest.rmtype.isEmpty() || joins(guest) || isDone(guest))
        return {};
    return filtered(ofRoom(others, guest.rmno),
                    [&](const PoliceGuestLog &other) { return other.name != guest.name && !isDone(other); });
}

bool RegisteredGuests::joins(const PoliceGuestLog &guest)
{
    return guest.hasLive == u"T" && !guest.hasMasterId.isEmpty() && !isDone(guest);
}

const char *RegisteredGuests::fault(const std::optional<PoliceGuestLog> &guest, bool isReserved)
{
    if (!guest)
        return "police_choose_record";
    if (isDone(*guest))
        return "police_record_done";
    if (guest->isAllowFlag == u"F")
        return "police_no_such_room";
    return joins(*guest) && isReserved ? "police_reserved_no_sharer" : nullptr;
}

FMasterDto RegisteredGuests::walkIn(const PoliceGuestLog &guest)
{
    FMasterDto stay;
    // Checked in once, however often the record is chosen. What was typed for others counts upwards.
    if (!guest.isNew())
        stay.serialVersionUID = -guest.id.toDouble();
    MivoUtil::resetDefaultReserveValues(stay);
    auto &base = stay.masterBase;
    stay.liveDayNum = MivoUtil::leavesToday(DateUtils::serverTime()) ? 0 : 1;
    base.dep = momentAt(base.arr.date().addDays(int(stay.liveDayNum.orZero())), MivoUtil::departureTime({12, 0}));
    base.isWalkin = "T";
    base.rmtype = guest.rmtype;
    base.rmno = guest.rmno;
    base.memberNo = guest.cardNo;
    // Members have a rate of their own, or the one that all of them have.
    if (!guest.cardNo.isEmpty())
        for (const auto &code : {option("ratecode", "MVC"), guest.rateCode})
            if (!code.isEmpty())
                base.ratecode = code;
    if (joins(guest)) // pays nothing
        base.ratecode.clear();
    take(stay, guest);
    return stay;
}

void RegisteredGuests::bring(FMasterDto &stay, const PoliceGuestLog &guest, const Guests &companions)
{
    for (const auto &companion : companions) {
        stay.masterLiveList << StayDesk::newSharer(stay);
        take(stay.masterLiveList.last(), companion);
    }
    stay.valueMap = handled(Guests{guest} + companions);
}

const FMasterDto &RegisteredGuests::join(FMasterDto &there, const PoliceGuestLog &guest, const FMasterDto &typed)
{
    // A room may be sold before its guest is named, or before they have shown a document.
    const auto isAwaited = [&person = typed.masterGuest](const FMasterDto &other) {
        const auto &known = other.masterGuest;
        return known.idNo.isEmpty() &&
               (known.name.isEmpty() || MasterUtil::isSameName(known, person) || MasterUtil::isPart(known, person));
    };
    auto &others = there.masterLiveList;
    const auto find = [&](const auto &isMeant) {
        const auto other = std::ranges::find_if(others, isMeant);
        return isMeant(there) ? &there : other == others.end() ? nullptr : &*other;
    };
    // Who walked in with this document is here already.
    auto *known = find([&](const FMasterDto &other) { return hasNumberOf(other, typed); });
    if (!known)
        known = find(isAwaited);
    if (!known) {
        others << StayDesk::newSharer(there);
        known = &others.last();
    }
    takeTyped(*known, typed);
    MasterUtil::prepareData(*known);
    known->valueMap.insert(handled({guest}));
    return *known;
}

ResrvListDto RegisteredGuests::reserved(const QVariant &line, const PoliceGuestLog &guest, const FMasterDto &typed)
{
    const auto id = [&](const char *field) { return Num(value(line, field).toDouble()); };
    ResrvListDto room;
    room.type = "detail";
    room.sta = StaySta::RESERVED;
    room.isselect = true;
    room.id = value(line, "rmno").toString().isEmpty() ? Num(0) : id("id");
    room.rsvId = id("rsvId");
    room.masterRsvSrcId = id("rsvSrcId").toString();
    room.rmtype = guest.rmtype;
    room.rmno = guest.rmno;
    room.rmnum = "1";
    room.name = typed.masterGuest.name;
    room.arr = value(line, "arr").toDateTime();
    room.dep = value(line, "dep").toDateTime();
    room.stayDays = int(typed.masterBase.arr.date().daysTo(typed.masterBase.dep.date()));
    room.valueMap = handled({guest});
    return room;
}

FMasterDto RegisteredGuests::named(FMasterDto there, const FMasterDto &typed, const QString &booker)
{
    auto booked = there;
    booked.masterBase.sta = StaySta::RESERVED;
    booked.masterGuest.name = booker;
    there.masterGuest.name = typed.masterGuest.name;
    MasterUtil::forgetFormer(there, booked);
    takeTyped(there, typed);
    auto &base = there.masterBase;
    base.arr = typed.masterBase.arr; // the departure is the reservation's, whatever card the guest has
    if (!typed.masterBase.remark.isEmpty())
        base.remark = typed.masterBase.remark;
    MasterUtil::prepareData(there);
    return there;
}
