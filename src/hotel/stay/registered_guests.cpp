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

bool hasCheckedIn(const PoliceGuestLog &guest) { return guest.isDone == u"T"; }

void applyPoliceRecord(FMasterDto &stay, const PoliceGuestLog &guest)
{
    auto row = toMap(QVariant::fromValue(guest));
    row["idType"] = guest.idCode; // type of the document; applyFoundGuestData() expects this name
    row["id"] = 0.;               // the record's own id isn't that of a guest profile
    // The second `stay` would show which fields the user has edited since the search. There are none.
    GuestMatching::applyFoundGuestData(stay, stay, GuestDataSource::ScannedOrSelectedRow, row);
    stay.masterGuest.language = LocalDBUtil::getLanguageByCountry(stay.masterGuest.nation);
    stay.masterBase.isSend = "T"; // the police already know the guest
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
    const auto bookedBirthday = reserved.masterGuest.birth, birthday = edited.masterGuest.birth;
    const bool haveDifferentBirthdays =
        bookedBirthday.isValid() && birthday.isValid() && bookedBirthday.date() != birthday.date();
    // If the names are spelt differently, the server has removed the booked guest's ID number. Without this number,
    // different birthdays are enough to tell the guests apart.
    const bool isIdNoRemovedByServer = reserved.masterGuest.idNo.isEmpty();
    if (isIdNoRemovedByServer && haveDifferentBirthdays)
        return true; // if only the booked birthday was wrong, the guest gets a second profile, which can be merged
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
    if (isCardNeeded)
        edited.masterBase.setMemberCard(base.memberNo, base.innerCardId);
    else
        edited.masterBase.setMemberCard({});
    GuestMatching::copyPersonalFields(stay, edited);
}

void copyFormDataAndMarkReported(FMasterDto &stay, const FMasterDto &edited)
{
    const bool hasSameDocument = hasSameIdNo(stay, edited);
    const auto &person = stay.masterGuest;
    // If the language isn't that of the country, a user has selected it. A new sharer only has the main guest's one.
    const bool isLanguageSelected = !stay.isNew() && !person.language.isEmpty() &&
                                    person.language != LocalDBUtil::getLanguageByCountry(person.nation);
    for (const auto &name : policeRegistrationFields) {
        const auto formValue = GuestMatching::guestFieldValue(edited, name);
        const bool keepsKnownValue = hasSameDocument && valueToText(formValue).isEmpty();
        if (!keepsKnownValue)
            GuestMatching::setGuestFieldValue(stay, name, formValue);
    }
    const bool keepsLanguage = hasSameDocument || isLanguageSelected;
    if (!keepsLanguage)
        stay.masterGuest.language = edited.masterGuest.language;
    if (stay.masterGuest.mobile.isEmpty())
        stay.masterGuest.mobile = edited.masterGuest.mobile;
    stay.masterBase.isSend = "T"; // the police already know the guest
}

// Returns the ids of the police records that a check-in completes, as a value for FMasterDto::valueMap.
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

RegisteredGuests::PoliceRecords RegisteredGuests::guestsAlreadyCheckedIn(const PoliceRecords &all)
{
    return filterGuests(all, hasCheckedIn);
}

RegisteredGuests::PoliceRecords RegisteredGuests::guestsToCheckIn(const PoliceRecords &all, const QString &rmno)
{
    return filterGuests(all, [&](const PoliceGuestLog &guest) {
        return !hasCheckedIn(guest) && (rmno.isEmpty() || guest.rmno == rmno);
    });
}

RegisteredGuests::PoliceRecords RegisteredGuests::guestsRegisteredForRoom(const PoliceRecords &all, const QString &rmno)
{
    return filterGuests(all, [&](const PoliceGuestLog &guest) { return guest.rmno == rmno; });
}

RegisteredGuests::PoliceRecords RegisteredGuests::findCompanionsToCheckIn(const PoliceGuestLog &guest,
                                                                          const PoliceRecords &all)
{
    const bool isRoomTypeMissing = guest.rmtype.isEmpty(); // the server fills it in if it knows the room
    if (isRoomTypeMissing || joinsOccupiedRoom(guest) || hasCheckedIn(guest))
        return {};
    return filterGuests(guestsRegisteredForRoom(all, guest.rmno), [&](const PoliceGuestLog &other) {
        const bool isSameGuest = other.name == guest.name;
        return !isSameGuest && !hasCheckedIn(other);
    });
}

bool RegisteredGuests::joinsOccupiedRoom(const PoliceGuestLog &guest)
{
    const auto &idOfStayInRoom = guest.hasMasterId;
    const bool isRoomOccupied = guest.hasLive == u"T" && !idOfStayInRoom.isEmpty();
    return isRoomOccupied && !hasCheckedIn(guest);
}

const char *RegisteredGuests::checkInError(const std::optional<PoliceGuestLog> &guest, bool isReserved)
{
    if (!guest)
        return "police_choose_record";
    if (hasCheckedIn(*guest))
        return "police_record_done"; // "This guest is already checked in."
    const bool isRoomUnknown = guest->isAllowFlag == u"F";
    if (isRoomUnknown)
        return "police_no_such_room";
    // "A guest with a reservation can't join an occupied room. Clear the reserved room first."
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
    // Replaces the departure that was just filled in: a guest from the police system leaves at 12:00 if the hotel has
    // no usual time of departure.
    const int nights = MivoUtil::isArrivalForPreviousNight(DateUtils::serverTime()) ? 0 : 1;
    stay.liveDayNum = nights;
    base.dep = dateTimeAt(base.arr.date().addDays(nights), MivoUtil::defaultDepartureTime({12, 0}));
    base.isWalkin = "T";
    base.rmtype = guest.rmtype;
    base.rmno = guest.rmno;
    base.memberNo = guest.cardNo;
    // Members get the rate code of their card, or else the default one for members.
    const auto memberRatecode =
        guest.rateCode.isEmpty() ? optionValue("ratecode", StaticConst::MEMBER_RATECODE) : guest.rateCode;
    const bool isMember = !guest.cardNo.isEmpty();
    if (isMember && !memberRatecode.isEmpty())
        base.ratecode = memberRatecode;
    if (joinsOccupiedRoom(guest)) // a sharer pays nothing, and needs no rate code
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
        const bool mayHaveSameName = stayGuest.name.isEmpty() || GuestMatching::isSameName(stayGuest, person) ||
                                     GuestMatching::isPartialNameOf(stayGuest, person);
        return stayGuest.idNo.isEmpty() && mayHaveSameName;
    };
    auto &others = stay.masterLiveList;
    const auto findMainGuestOrSharer = [&](const auto &matches) -> FMasterDto * {
        if (matches(stay))
            return &stay;
        const auto matchingSharer = std::ranges::find_if(others, matches);
        return matchingSharer == others.end() ? nullptr : &*matchingSharer;
    };
    // Looks for a guest with the same document first, and then for one whose document is still missing.
    auto *stayGuest = findMainGuestOrSharer([&](const FMasterDto &other) { return hasSameIdNo(other, edited); });
    if (!stayGuest)
        stayGuest = findMainGuestOrSharer(mayBeSameGuest);
    const bool isNewInRoom = !stayGuest;
    if (isNewInRoom) {
        others << StayDesk::createSharer(stay);
        stayGuest = &others.last();
    }
    copyFormDataAndMarkReported(*stayGuest, edited);
    MasterUtil::prepareData(*stayGuest); // fills in missing data
    stayGuest->valueMap.insert(policeRecordIds({guest}));
    return *stayGuest;
}

ResrvListDto RegisteredGuests::createRoomAssignmentForCheckIn(const QVariant &reservedRoom, const PoliceGuestLog &guest,
                                                              const FMasterDto &edited)
{
    const auto fieldId = [&](const char *field) { return Num(value(reservedRoom, field).toDouble()); };
    const bool hasNumber = !value(reservedRoom, "rmno").toString().isEmpty();
    ResrvListDto room;
    room.type = "detail"; // a single room, not a block
    room.sta = StaySta::RESERVED;
    room.isselect = true;
    room.id = hasNumber ? fieldId("id") : Num(0); // id of the stay; a room without a number has none yet
    room.rsvId = fieldId("rsvId");
    room.masterRsvSrcId = fieldId("rsvSrcId").toString();
    room.rmtype = guest.rmtype;
    room.rmno = guest.rmno;
    room.rmnum = "1";
    room.name = edited.masterGuest.name;
    room.arr = value(reservedRoom, "arr").toDateTime();
    room.dep = value(reservedRoom, "dep").toDateTime();
    // The form's nights can differ from the reserved ones.
    room.stayDays = int(edited.masterBase.arr.date().daysTo(edited.masterBase.dep.date()));
    room.valueMap = policeRecordIds({guest});
    return room;
}

FMasterDto RegisteredGuests::replaceBookerData(FMasterDto stay, const FMasterDto &edited, const QString &booker)
{
    // The check-in has changed the status and the name. To compare the guest with the booker, both are changed back.
    auto reservedStay = stay;
    reservedStay.masterBase.sta = StaySta::RESERVED;
    reservedStay.masterGuest.name = booker;
    if (isOtherGuest(reservedStay, edited))
        replaceGuestDataInStay(stay, edited);
    copyFormDataAndMarkReported(stay, edited);
    auto &base = stay.masterBase;
    base.arr = edited.masterBase.arr; // the departure stays as reserved, even if the guest's card allows another time
    if (!edited.masterBase.remark.isEmpty())
        base.remark = edited.masterBase.remark;
    MasterUtil::prepareData(stay); // fills in missing data
    return stay;
}

FMasterDto RegisteredGuests::restoreBookedProfile(FMasterDto stay, const MasterGuest &booked)
{
    auto &guest = stay.masterGuest;
    const bool hasProfile = guest.profileId > 0;
    // Only a passport gets another number when it is renewed. A national ID keeps its number.
    const bool hasPassportOfSameType = !MasterUtil::hasNationalId(guest) && guest.idCode == booked.idCode;
    const bool hasSameNationality = !booked.nation.isEmpty() && guest.nation == booked.nation;
    const bool hasSameBirthday = booked.birth.isValid() && guest.birth.date() == booked.birth.date();
    const bool isSamePerson = hasSameNationality && hasSameBirthday &&
                              GuestMatching::isSameNameWithGivenNamesInOrder(guest.name, booked.name);
    if (!hasProfile && hasPassportOfSameType && isSamePerson)
        guest.profileId = booked.profileId;
    return stay;
}

// Saves the stay. If the guest has no profile, first looks for that of the booked guest in the reservation.
static void saveWithBookedProfile(const FMasterDto &stay, const Callback<FMasterDto> &saved,
                                  const Callback<Fault> &failed)
{
    const auto reservationId = stay.masterBase.rsvId;
    const bool hasReservation = reservationId > 0;
    if (stay.masterGuest.profileId > 0 || !hasReservation)
        return FMasterFacadeService::updateMaster(stay, saved, failed);
    const auto save = [=](const std::optional<FMasterDto> &reservation) {
        const auto stayToSave =
            reservation ? RegisteredGuests::restoreBookedProfile(stay, reservation->masterGuest) : stay;
        FMasterFacadeService::updateMaster(stayToSave, saved, failed);
    };
    // With bindToCallContext(), the save also runs in the background if the loading does.
    StayDesk::load(reservationId, {UserManager::sessionContext(), bindToCallContext(save)}, failed);
}

void RegisteredGuests::saveGuestData(const FMasterDto &checkedIn, const FMasterDto &edited, const QString &booker,
                                     const Callback<FMasterDto> &saved, const Callback<Fault> &failed)
{
    const auto save = [=](const std::optional<FMasterDto> &current) {
        saveWithBookedProfile(replaceBookerData(current.value_or(checkedIn), edited, booker), saved, failed);
    };
    // With bindToCallContext(), the save also runs in the background if the loading does.
    StayDesk::load(checkedIn.masterBase.id, {UserManager::sessionContext(), bindToCallContext(save)}, failed);
}

FMasterDto RegisteredGuests::markReportedToPolice(FMasterDto stay)
{
    stay.masterBase.isSend = "T";
    return stay;
}
