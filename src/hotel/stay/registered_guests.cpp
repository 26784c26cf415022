#include "hotel/stay/registered_guests.h"

#include "base/date_parts.h"
#include "base/date_utils.h"
#include "base/rows.h"
#include "hotel/guest/guest_identity.h"
#include "hotel/guest/guest_registration.h"
#include "hotel/rate/rate_kind.h"
#include "hotel/shared/constants.h"
#include "hotel/staff/session.h"
#include "hotel/stay/new_stay_defaults.h"
#include "hotel/stay/stay_desk.h"
#include "hotel/stay/stay_service.h"
#include "local/codes/code_lists.h"
#include "local/options.h"
#include "remote/call_context.h"

namespace {

template <class F>
RegisteredGuests::PoliceRecords filterGuests(RegisteredGuests::PoliceRecords guests, F isIncluded)
{
    guests.removeIf([&](const PoliceGuestLog &guest) { return !isIncluded(guest); });
    return guests;
}

bool isDone(const PoliceGuestLog &guest) { return guest.isDone == u"T"; }

void applyPoliceRecord(FMasterDto &stay, const PoliceGuestLog &guest)
{
    auto row = toMap(QVariant::fromValue(guest));
    row["idType"] = guest.idCode;
    row["id"] = 0.; // the record's own id isn't that of a guest profile
    GuestMatching::applyFoundGuestData(stay, stay, GuestDataSource::ScannedOrSelectedRow, row);
    stay.masterGuest.language = LocalDBUtil::getLanguageByCountry(stay.masterGuest.nation);
    stay.masterBase.isSend = "T";
}

bool hasSameIdNo(const FMasterDto &stay, const FMasterDto &edited)
{
    return !edited.masterGuest.idNo.isEmpty() && stay.masterGuest.idNo == edited.masterGuest.idNo;
}

const QByteArrayList policeRegistrationFields{"name",  "name2",  "idCode", "idNo", "sex",
                                              "birth", "street", "nation", "race", "division"};

// Whether the registered guest is another person than the one whose stay was reserved.
bool isOtherGuest(const FMasterDto &reserved, const FMasterDto &edited)
{
    const auto &bookedGuest = reserved.masterGuest;
    const auto birthday = edited.masterGuest.birth;
    // Without the booked guest's ID number, only the birthdays can show that it is another person with a similar name.
    // The server removes the number if the names are written differently. If the booked birthday was wrong, the guest
    // gets a second profile. Profiles can be merged, but the data of two people can't be separated.
    if (bookedGuest.idNo.isEmpty() && bookedGuest.birth.isValid() && birthday.isValid() &&
        bookedGuest.birth.date() != birthday.date())
        return true;
    GuestFacts registered{FactSource::ScannedOrSelected};
    for (const auto &field : policeRegistrationFields)
        registered.values[field] = GuestMatching::guestFieldValue(edited, field);
    return GuestFactLog(reserved).currentIdentity().compareNewFacts(registered) == IdentityMatch::Different;
}

// Replaces all data of the guest. The former guest's card is only kept if the room was sold at the rate for this card.
void replaceGuestDataInStay(FMasterDto &stay, FMasterDto edited)
{
    const auto &base = stay.masterBase;
    const bool isCardNeeded = RateKind::forCategoryCode(base.ratecodeCategory).requiredPartner == RateKind::Member;
    edited.masterBase.setMemberCard(isCardNeeded ? base.memberNo : QString(), isCardNeeded ? base.innerCardId : Num());
    GuestMatching::copyPersonalFields(stay, edited);
}

void copyFormDataToStay(FMasterDto &stay, const FMasterDto &edited)
{
    const bool hasSameDocument = hasSameIdNo(stay, edited); // if so, empty fields don't replace known data
    const auto &person = stay.masterGuest;
    const bool isLanguageSelected = !stay.isNew() && !person.language.isEmpty() &&
                                    person.language != LocalDBUtil::getLanguageByCountry(person.nation);
    for (const auto &name : policeRegistrationFields)
        if (const auto formValue = GuestMatching::guestFieldValue(edited, name);
            !hasSameDocument || !valueToText(formValue).isEmpty())
            GuestMatching::setGuestFieldValue(stay, name, formValue);
    if (!hasSameDocument && !isLanguageSelected)
        stay.masterGuest.language = edited.masterGuest.language;
    if (stay.masterGuest.mobile.isEmpty())
        stay.masterGuest.mobile = edited.masterGuest.mobile;
    stay.masterBase.isSend = "T";
}

QVariantMap policeRecordIds(const RegisteredGuests::PoliceRecords &guests)
{
    QStringList ids;
    for (const auto &guest : guests)
        ids << guest.id.toString();
    return {{"pglIdStr", ids.join(u',')}};
}

} // namespace

QVariantList RegisteredGuests::toPoliceGuestLogs(const QList<ScannedGuest> &registered)
{
    QVariantList guests;
    for (const auto &scanned : registered) {
        PoliceGuestLog guest;
        guest.name = scanned.name;
        guest.sex = scanned.sex;
        guest.race = scanned.race;
        guest.idCode = scanned.idType;
        guest.idNo = scanned.idNo;
        guest.country = scanned.country;
        guest.division = scanned.division;
        guest.address = scanned.address;
        guest.birth = scanned.birth.isValid() ? scanned.birth.startOfDay() : QDateTime();
        guest.rmno = scanned.rmno;
        guest.serialNo = scanned.serialNo;
        guests << QVariant::fromValue(guest);
    }
    return guests;
}

RegisteredGuests::PoliceRecords RegisteredGuests::filterByCheckInStatusAndRoom(const PoliceRecords &all,
                                                                               bool isCheckedIn, const QString &rmno)
{
    return filterGuests(all, [&](const PoliceGuestLog &guest) {
        return isDone(guest) == isCheckedIn && (isCheckedIn || rmno.isEmpty() || guest.rmno == rmno);
    });
}

RegisteredGuests::PoliceRecords RegisteredGuests::guestsRegisteredForRoom(const PoliceRecords &all, const QString &rmno)
{
    return filterGuests(all, [&](const PoliceGuestLog &guest) { return guest.rmno == rmno; });
}

RegisteredGuests::PoliceRecords RegisteredGuests::findCompanionsToCheckIn(const PoliceGuestLog &guest,
                                                                          const PoliceRecords &others)
{
    if (guest.rmtype.isEmpty() || joinsOccupiedRoom(guest) || isDone(guest))
        return {};
    return filterGuests(guestsRegisteredForRoom(others, guest.rmno),
                        [&](const PoliceGuestLog &other) { return other.name != guest.name && !isDone(other); });
}

bool RegisteredGuests::joinsOccupiedRoom(const PoliceGuestLog &guest)
{
    return guest.hasLive == u"T" && !guest.hasMasterId.isEmpty() && !isDone(guest);
}

const char *RegisteredGuests::checkInError(const std::optional<PoliceGuestLog> &guest, bool isReserved)
{
    if (!guest)
        return "police_choose_record";
    if (isDone(*guest))
        return "police_record_done";
    if (guest->isAllowFlag == u"F")
        return "police_no_such_room";
    return joinsOccupiedRoom(*guest) && isReserved ? "police_reserved_no_sharer" : nullptr;
}

FMasterDto RegisteredGuests::createWalkIn(const PoliceGuestLog &guest)
{
    FMasterDto stay;
    // The stay's serial number is derived from the id of the police record, so that the same guest isn't checked in
    // twice. It is negative, because the numbers of other new stays are positive.
    if (!guest.isNew())
        stay.serialVersionUID = -guest.id.toDouble();
    MivoUtil::resetDefaultReserveValues(stay);
    auto &base = stay.masterBase;
    stay.liveDayNum = MivoUtil::isArrivalForPreviousNight(DateUtils::serverTime()) ? 0 : 1;
    base.dep =
        dateTimeAt(base.arr.date().addDays(int(stay.liveDayNum.orZero())), MivoUtil::defaultDepartureTime({12, 0}));
    base.isWalkin = "T";
    base.rmtype = guest.rmtype;
    base.rmno = guest.rmno;
    base.memberNo = guest.cardNo;
    // Members get the rate code of their card, or else the default one for members.
    if (!guest.cardNo.isEmpty())
        for (const auto &code : {optionValue("ratecode", StaticConst::MEMBER_RATECODE), guest.rateCode})
            if (!code.isEmpty())
                base.ratecode = code;
    if (joinsOccupiedRoom(guest)) // a sharer pays nothing
        base.ratecode.clear();
    applyPoliceRecord(stay, guest);
    return stay;
}

void RegisteredGuests::addCompanionsAsSharers(FMasterDto &stay, const PoliceGuestLog &guest,
                                              const PoliceRecords &companions)
{
    for (const auto &companion : companions) {
        stay.masterLiveList << StayDesk::createSharer(stay);
        applyPoliceRecord(stay.masterLiveList.last(), companion);
    }
    stay.valueMap = policeRecordIds(PoliceRecords{guest} + companions);
}

const FMasterDto &RegisteredGuests::addOrUpdateGuestInStay(FMasterDto &stay, const PoliceGuestLog &guest,
                                                           const FMasterDto &edited)
{
    // A room may be sold before its guest is named, or before the guest has shown a document.
    const auto mayBeSameGuest = [&person = edited.masterGuest](const FMasterDto &other) {
        const auto &stayGuest = other.masterGuest;
        return stayGuest.idNo.isEmpty() && (stayGuest.name.isEmpty() || GuestMatching::isSameName(stayGuest, person) ||
                                            GuestMatching::isPartialNameOf(stayGuest, person));
    };
    auto &others = stay.masterLiveList;
    const auto findGuest = [&](const auto &matches) -> FMasterDto * {
        if (matches(stay))
            return &stay;
        const auto matchingSharer = std::ranges::find_if(others, matches);
        return matchingSharer == others.end() ? nullptr : &*matchingSharer;
    };
    // Looks for a guest with the same document first, and then for one whose document is still missing.
    auto *stayGuest = findGuest([&](const FMasterDto &other) { return hasSameIdNo(other, edited); });
    if (!stayGuest)
        stayGuest = findGuest(mayBeSameGuest);
    if (!stayGuest) {
        others << StayDesk::createSharer(stay);
        stayGuest = &others.last();
    }
    copyFormDataToStay(*stayGuest, edited);
    MasterUtil::prepareData(*stayGuest);
    stayGuest->valueMap.insert(policeRecordIds({guest}));
    return *stayGuest;
}

ResrvListDto RegisteredGuests::createRoomAssignmentForCheckIn(const QVariant &line, const PoliceGuestLog &guest,
                                                              const FMasterDto &edited)
{
    const auto fieldId = [&](const char *field) { return Num(value(line, field).toDouble()); };
    ResrvListDto room;
    room.type = "detail";
    room.sta = StaySta::RESERVED;
    room.isselect = true;
    room.id = value(line, "rmno").toString().isEmpty() ? Num(0) : fieldId("id");
    room.rsvId = fieldId("rsvId");
    room.masterRsvSrcId = fieldId("rsvSrcId").toString();
    room.rmtype = guest.rmtype;
    room.rmno = guest.rmno;
    room.rmnum = "1";
    room.name = edited.masterGuest.name;
    room.arr = value(line, "arr").toDateTime();
    room.dep = value(line, "dep").toDateTime();
    room.stayDays = int(edited.masterBase.arr.date().daysTo(edited.masterBase.dep.date()));
    room.valueMap = policeRecordIds({guest});
    return room;
}

FMasterDto RegisteredGuests::replaceBookerData(FMasterDto stay, const FMasterDto &edited, const QString &booker)
{
    // The check-in has already entered the guest's name, but the other data is still that of the reservation.
    auto stayBeforeCheckIn = stay;
    stayBeforeCheckIn.masterBase.sta = StaySta::RESERVED;
    stayBeforeCheckIn.masterGuest.name = booker;
    if (isOtherGuest(stayBeforeCheckIn, edited))
        replaceGuestDataInStay(stay, edited);
    copyFormDataToStay(stay, edited);
    auto &base = stay.masterBase;
    base.arr = edited.masterBase.arr; // the departure stays as reserved, even if the guest's card allows another time
    if (!edited.masterBase.remark.isEmpty())
        base.remark = edited.masterBase.remark;
    MasterUtil::prepareData(stay);
    return stay;
}

FMasterDto RegisteredGuests::restoreBookedProfile(FMasterDto stay, const MasterGuest &booked)
{
    auto &guest = stay.masterGuest;
    const bool hasSamePassportData = !MasterUtil::hasNationalId(guest) && guest.idCode == booked.idCode &&
                                     !booked.nation.isEmpty() && guest.nation == booked.nation &&
                                     booked.birth.isValid() && guest.birth.date() == booked.birth.date();
    if (!(guest.profileId > 0) && hasSamePassportData && GuestMatching::isSameNameInOrder(guest.name, booked.name))
        guest.profileId = booked.profileId;
    return stay;
}

void RegisteredGuests::saveGuestData(const FMasterDto &checkedIn, const FMasterDto &edited, const QString &booker,
                                     const Callback<FMasterDto> &saved, const Callback<Fault> &failed)
{
    auto *login = UserManager::sessionContext();
    const auto saveWithGuestData = [=](const std::optional<FMasterDto> &current) {
        const auto stay = replaceBookerData(current.value_or(checkedIn), edited, booker);
        const auto saveWithProfile = [=](const std::optional<FMasterDto> &reservation) {
            FMasterFacadeService::updateMaster(
                reservation ? restoreBookedProfile(stay, reservation->masterGuest) : stay, saved, failed);
        };
        const auto reservationId = stay.masterBase.rsvId;
        if (stay.masterGuest.profileId > 0 || !(reservationId > 0))
            return saveWithProfile({});
        StayDesk::load(reservationId, {login, bindToCallContext(saveWithProfile)}, failed);
    };
    StayDesk::load(checkedIn.masterBase.id, {login, bindToCallContext(saveWithGuestData)}, failed);
}

FMasterDto RegisteredGuests::markReportedToPolice(FMasterDto stay)
{
    stay.masterBase.isSend = "T";
    return stay;
}
