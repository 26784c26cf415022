#include "hotel/stay/stay_desk.h"

#include "base/date_parts.h"
#include "base/text/language.h"
#include "hotel/guest/guest_identity.h"
#include "hotel/rate/rate_kind.h"
#include "hotel/reservation/blocks.h"
#include "hotel/shared/constants.h"
#include "hotel/staff/session.h"
#include "hotel/stay/stay_marks.h"
#include "hotel/stay/stay_period.h"
#include "hotel/stay/stay_service.h"

namespace {

bool isOneOf(const QString &text, std::initializer_list<QLatin1String> words)
{
    return std::find(words.begin(), words.end(), text) != words.end();
}

template <IsRecord T>
bool isEqualExcept(const T &a, const T &b, std::initializer_list<const char *> ignoredFields = {})
{
    const auto &fields = RecordType::of<T>().fields;
    return std::all_of(fields.begin(), fields.end(), [&](const RecordField &field) {
        return std::any_of(ignoredFields.begin(), ignoredFields.end(),
                           [&](const char *name) { return field.name == name; }) ||
               hasSameValue(field, &a, &b);
    });
}

bool hasSameStayData(const FMasterDto &a, const FMasterDto &b)
{
    return isEqualExcept(a.masterBase, b.masterBase,
                         {"charge", "pay", "isSend", "oldRate", "rateChanged", "innerCardId"}) &&
           isEqualExcept(a.masterSub, b.masterSub) && isEqualExcept(a.masterGuest, b.masterGuest);
}

bool hasSameBlockData(const RsvSrc &a, const RsvSrc &b) { return isEqualExcept(a, b, {"oldRate", "rateChanged"}); }

template <class List, class Test>
bool areListsEqual(const List &a, const List &b, Test isEqual)
{
    return std::equal(a.begin(), a.end(), b.begin(), b.end(), isEqual);
}

bool hasSameDocument(const FMasterDto &a, const FMasterDto &b)
{
    return a.masterGuest.idCode == b.masterGuest.idCode && a.masterGuest.idNo == b.masterGuest.idNo;
}

Num idOf(const FMasterDto &sharer) { return sharer.masterBase.id; }
Num idOf(const RsvSrc &block) { return block.id; }

// The ids of the stay's company, agency and source. The user chooses one of them, which clears the others. So they are
// merged as one value: otherwise, a stay could get two companies.
auto companyAgentAndSourceIds(auto &base) { return std::tie(base.companyId, base.agentId, base.sourceId); }

void mergeMasterBase(MasterBase &edited, const MasterBase &loaded, const MasterBase &now, MergePreference preferred)
{
    const bool keepsEditedCompany =
        companyAgentAndSourceIds(edited) != companyAgentAndSourceIds(loaded) &&
        (preferred == MergePreference::Mine || companyAgentAndSourceIds(now) == companyAgentAndSourceIds(loaded));
    const auto baseWithCompany = keepsEditedCompany ? edited : now;
    merge(edited, loaded, now, preferred);
    companyAgentAndSourceIds(edited) = companyAgentAndSourceIds(baseWithCompany);
    edited.sta = now.sta; // no form edits the status
}

// prepareReplacedGuestsForMerge() must be called first. If a colleague has replaced the guest, the data of the two
// guests isn't mixed: `preferred` decides which one is used as a whole.
void mergeEditsWithServerStay(FMasterDto &stay, FMasterDto loaded, const FMasterDto &now, MergePreference preferred)
{
    if (StayDesk::isGuestReplacedOnServer(stay, loaded, now))
        GuestMatching::copyPersonalFields(
            preferred == MergePreference::Mine && StayDesk::isGuestEdited(stay, loaded) ? loaded : stay, now);
    mergeMasterBase(stay.masterBase, loaded.masterBase, now.masterBase, preferred);
    merge(stay.masterGuest, loaded.masterGuest, now.masterGuest, preferred);
    merge(stay.masterSub, loaded.masterSub, now.masterSub, preferred);
    stay.masterStalog = now.masterStalog;
    // Guests whom a colleague has removed from the room stay removed, and so do deleted blocks.
    const auto mergeList = [&]<class T>(QList<T> FMasterDto::*list, auto mergeOne) {
        const auto findPart = [list](const FMasterDto &record, const T &part) -> const T * {
            const auto &all = record.*list;
            const auto found =
                std::find_if(all.begin(), all.end(), [&](const T &other) { return idOf(other) == idOf(part); });
            return found == all.end() ? nullptr : &*found;
        };
        const auto isNew = [](const T &part) { return idOf(part).orZero() <= 0; };
        (stay.*list).removeIf([&](const T &part) { return !isNew(part) && !findPart(now, part); });
        for (auto &part : stay.*list)
            if (const auto *before = findPart(loaded, part); before && !isNew(part))
                mergeOne(part, *before, *findPart(now, part), preferred);
    };
    mergeList(&FMasterDto::masterLiveList, mergeEditsWithServerStay);
    bool isBlockAssignedOrDeleted = false; // by a colleague; the reservation's dates may come from edits of the block
    const auto mergeBlock = [&](RsvSrc &block, const RsvSrc &before, const RsvSrc &current, MergePreference preferred) {
        // `rmnum` only counts rooms without a number, so it also changes if a colleague assigns or cancels rooms. To
        // find the user's edits, the total numbers of rooms are compared.
        const int assignedNow = countBlockRoomsWithGuestOrNumber(now, current),
                  assignedBefore = countBlockRoomsWithGuestOrNumber(loaded, before),
                  editedTotal = block.rmnum + countBlockRoomsWithGuestOrNumber(stay, block),
                  loadedTotal = before.rmnum + assignedBefore;
        const bool isUserEdit = editedTotal != loadedTotal &&
                                (preferred == MergePreference::Mine || current.rmnum + assignedNow == loadedTotal);
        merge(block, before, current, preferred);
        // A colleague has assigned the first rooms. They have their own nights and rates, so the user can't change
        // those of the block any more, except for the times of day.
        if (assignedBefore == 0 && assignedNow > 0) {
            isBlockAssignedOrDeleted = true;
            const auto arrival = block.rsvArrDate.time(), departure = block.rsvDepDate.time();
            block = current;
            block.rsvArrDate = dateTimeAt(current.rsvArrDate.date(), arrival);
            block.rsvDepDate = dateTimeAt(current.rsvDepDate.date(), departure);
        }
        block.rmnum = isUserEdit ? std::max(0, editedTotal - assignedNow) : current.rmnum;
    };
    const auto blockCount = stay.rsvSrcList.size();
    mergeList(&FMasterDto::rsvSrcList, mergeBlock);
    isBlockAssignedOrDeleted |= stay.rsvSrcList.size() < blockCount; // a colleague has deleted a block
    for (const auto &block : now.rsvSrcList)
        if (std::none_of(stay.rsvSrcList.begin(), stay.rsvSrcList.end(),
                         [&](const RsvSrc &other) { return other.id == block.id; }))
            stay.rsvSrcList.append(block);
    // The rooms are only updated now, because mergeBlock() needs the ones that the user saw.
    stay.masterLinkList = now.masterLinkList;
    if (isBlockAssignedOrDeleted)
        updateReservationFromBlocks(stay);
    else if (!stay.rsvSrcList.isEmpty())
        stay.masterBase.rmnum = reservationRoomCount(stay);
}

bool isStayClosed(const FMasterDto &stay)
{
    return isOneOf(stay.masterBase.sta, {StaySta::CHECKED_OUT, StaySta::CANCELLED, StaySta::NO_SHOW, StaySta::DELETED});
}

bool isReservedOrInHouse(const MasterBase &guest) { return isOneOf(guest.sta, {StaySta::RESERVED, StaySta::IN_HOUSE}); }

// Adds sharers that the server has, but not `stay`. Either a colleague has added them, or an earlier save has created
// them, and its reply got lost. In the second case, `stay` still contains the same guests as new ones without an id.
// These are replaced by those from the server.
void addSharersFromServer(FMasterDto &stay, const FMasterDto &now)
{
    for (const auto &sharer : now.masterLiveList) {
        if (StayDesk::findGuestInStay(stay, sharer.masterBase.id))
            continue;
        stay.masterLiveList.removeIf([&known = sharer.masterGuest](const FMasterDto &userSharer) {
            const auto &edited = userSharer.masterGuest;
            const bool hasSameName = !known.name.isEmpty() && edited.name == known.name;
            return userSharer.isNew() && edited.idNo == known.idNo && (hasSameName || !known.idNo.isEmpty());
        });
        stay.masterLiveList.append(sharer);
    }
}

QList<FMasterDto> mainGuestAndSharers(const FMasterDto &stay) { return QList<FMasterDto>{stay} + stay.masterLiveList; }

// Returns the dates of a sharer after those of the main guest were changed. If both had the same day of arrival or
// departure, the sharer's changes, too. Other dates of the sharer are kept, unless the room isn't available then, or
// the stay has moved to other nights.
StayPeriod adjustSharerPeriod(const MasterBase &sharer, const MasterBase &mainBefore, const MasterBase &mainNow)
{
    const auto followMainGuest = [](const QDateTime &sharer, const QDateTime &mainBefore, const QDateTime &mainNow) {
        return sharer.date() == mainBefore.date()
                   ? dateTimeAt(mainNow.date(), sharer.time() == mainBefore.time() ? mainNow.time() : sharer.time())
                   : sharer;
    };
    const StayPeriod sharerDays{sharer.arr, sharer.dep}, mainDays{mainNow.arr, mainNow.dep};
    const bool becomesHours = mainNow.isDayuse() && !mainBefore.isDayuse();
    // The sharer's arrival only changes with the main guest's if both have the same status. Otherwise, they arrive
    // separately. If the stay becomes a day use, a sharer in the house keeps the arrival, too, because this guest may
    // already have slept here.
    const bool comesAlong = sharer.sta == mainNow.sta && !(becomesHours && sharer.sta == StaySta::IN_HOUSE);
    StayPeriod days = sharerDays;
    if (comesAlong)
        days.arr = followMainGuest(sharer.arr, mainBefore.arr, mainNow.arr);
    // If a sharer joins the room after its time of departure, the sharer's departure is equal to the arrival. That
    // isn't a real time of departure, so the main guest's is used.
    const bool leavesWithRoom = sharer.dep <= sharer.arr && sharer.dep.date() == mainBefore.dep.date();
    days.dep = leavesWithRoom ? mainNow.dep : followMainGuest(sharer.dep, mainBefore.dep, mainNow.dep);
    if (becomesHours)
        days.dep = std::min(days.dep, mainNow.dep);
    const bool isReserved = sharer.sta == StaySta::RESERVED;
    const bool losesNights = isReserved && !mainNow.isDayuse() && sharerDays.nights() > 0 && days.nights() < 1;
    if (days.dep < days.arr || losesNights)
        days = sharerDays;
    const auto lastDate = [](const MasterBase &stay) { return std::max(stay.dep.date(), stay.arr.date().addDays(1)); };
    const bool hasMoved =
        isReserved && (mainNow.arr.date() >= lastDate(mainBefore) || lastDate(mainNow) <= mainBefore.arr.date());
    const bool isEarly = sharer.arr.date() >= mainBefore.arr.date() && days.arr.date() < mainNow.arr.date();
    return comesAlong && (hasMoved || isEarly) ? mainDays : days;
}

// Whether a colleague has given the room to another guest, and not only corrected the guest's name.
bool isRoomGivenToOtherGuest(const MasterGuest &edited, const MasterGuest &loaded, const MasterGuest &now)
{
    return now.name != loaded.name && edited.name != loaded.name && edited.name != now.name &&
           !GuestMatching::differsByOneTypo(now.name, loaded.name);
}

// Returns the name of the guest whose data must not be overwritten: the user has entered another guest, but a colleague
// has meanwhile checked in the former one, or given the room to a third one.
QString nameOfOtherGuestInRoom(const FMasterDto &edited, FMasterDto loaded, FMasterDto now)
{
    if (now.masterBase.rmno.isEmpty())
        return {};
    if (isRoomGivenToOtherGuest(edited.masterGuest, loaded.masterGuest, now.masterGuest))
        return now.masterGuest.name;
    for (const auto &guest : mainGuestAndSharers(edited)) {
        const auto *before = StayDesk::findGuestInStay(loaded, guest.masterBase.id),
                   *current = StayDesk::findGuestInStay(now, guest.masterBase.id);
        if (before && current && before->masterBase.sta == StaySta::RESERVED &&
            current->masterBase.sta == StaySta::IN_HOUSE && GuestMatching::isDifferentGuest(guest, *before) &&
            GuestMatching::isDifferentGuest(guest, *current))
            return current->masterGuest.name;
    }
    return {};
}

} // namespace

bool StayDesk::isNewOrReserved(const FMasterDto &stay)
{
    return stay.isNew() || stay.masterBase.sta == StaySta::RESERVED;
}

bool StayDesk::isReadOnly(const FMasterDto &stay)
{
    return stay.isHistory() || isOneOf(stay.masterBase.sta, {StaySta::CANCELLED, StaySta::NO_SHOW, StaySta::DELETED});
}

bool StayDesk::isStayEdited(const FMasterDto &stay, const FMasterDto &loaded)
{
    const auto &sta = stay.masterBase.sta;
    if (isOneOf(sta, {StaySta::CANCELLED, StaySta::NO_SHOW}) ||
        (sta == StaySta::CHECKED_OUT && !stay.isWholeReservation()))
        return false;
    return !hasSameStayData(stay, loaded) ||
           !areListsEqual(stay.masterLiveList, loaded.masterLiveList, hasSameStayData) ||
           !areListsEqual(stay.rsvSrcList, loaded.rsvSrcList, hasSameBlockData);
}

void StayDesk::fetchAndMergeStay(const FMasterDto &stay, const Callback<FMasterDto> &done,
                                 const Callback<Fault> &failed)
{
    fetchAndMergeStay(stay, stay, {done, [done](const FMasterDto &now, const FMasterDto &) { done(now); }}, failed);
}

void StayDesk::fetchAndMergeStay(const FMasterDto &edited, const FMasterDto &loaded,
                                 const Callback<FMasterDto, FMasterDto> &done, const Callback<Fault> &failed)
{
    const auto mergeWithServerStay = [=](const std::optional<FMasterDto> &now) {
        auto merged = edited, before = loaded;
        if (now)
            prepareReplacedGuestsForMerge(merged, before, *now);
        const auto otherGuest = now ? nameOfOtherGuestInRoom(edited, loaded, *now) : QString();
        if (now && otherGuest.isEmpty() && (isStayClosed(loaded) || !isStayClosed(*now))) {
            mergeEditsWithServerStay(merged, before, *now, MergePreference::Mine);
            if (!wasCheckInSent(merged))
                addSharersFromServer(merged, *now);
            applyChangesToSharers(merged, *now);
            return done(merged, *now);
        }
        failed(Fault::createLocalBusinessFault(
            otherGuest.isEmpty() ? Language::text(now ? "stay_closed_meanwhile" : "stay_gone")
                                 : Language::text("stay_given_meanwhile", now->masterBase.rmno, otherGuest)));
    };
    load(edited.masterBase.id, {UserManager::sessionContext(), mergeWithServerStay}, failed);
}

bool StayDesk::isGuestEdited(const FMasterDto &edited, const FMasterDto &loaded)
{
    return std::ranges::any_of(GuestMatching::personalFields(loaded.masterBase), [&](const QByteArray &field) {
        return GuestMatching::fieldCaptionKey(field) && GuestMatching::guestFieldValue(edited, field).toString() !=
                                                            GuestMatching::guestFieldValue(loaded, field).toString();
    });
}

bool StayDesk::isGuestReplacedOnServer(const FMasterDto &edited, const FMasterDto &loaded, const FMasterDto &now)
{
    return GuestMatching::isDifferentGuest(now, loaded) && GuestMatching::isDifferentGuest(now, edited);
}

void StayDesk::prepareReplacedGuestsForMerge(FMasterDto &edited, FMasterDto &loaded, const FMasterDto &now)
{
    auto serverStay = now;
    const auto reconcileGuest = [&](FMasterDto &guest) {
        const auto id = guest.masterBase.id;
        auto *former = findGuestInStay(loaded, id);
        const auto *serverGuest = findGuestInStay(serverStay, id);
        if (guest.isNew() || !former || !GuestMatching::isDifferentGuest(guest, *former))
            return;
        if (serverGuest && !GuestMatching::isDifferentGuest(*serverGuest, *former))
            GuestMatching::copyPersonalFields(*former, *serverGuest);
        else if (&guest != &edited && (!serverGuest || isGuestReplacedOnServer(guest, *former, *serverGuest)))
            guest = guest.cloneEx();
    };
    reconcileGuest(edited);
    std::ranges::for_each(edited.masterLiveList, reconcileGuest);
}

FMasterDto StayDesk::createBaseForNextMerge(FMasterDto now, FMasterDto edited, FMasterDto loaded)
{
    prepareReplacedGuestsForMerge(edited, loaded, now);
    const auto restoreConflicts = [&](FMasterDto &received) {
        const auto *editedGuest = findGuestInStay(edited, received.masterBase.id),
                   *loadedGuest = findGuestInStay(loaded, received.masterBase.id);
        if (!editedGuest || !loadedGuest)
            return;
        if (isGuestReplacedOnServer(*editedGuest, *loadedGuest, received) && isGuestEdited(*editedGuest, *loadedGuest))
            GuestMatching::copyPersonalFields(received, *loadedGuest);
        // If a colleague has checked in a guest whom the user has replaced, the next save must still notice this.
        if (GuestMatching::isDifferentGuest(*editedGuest, *loadedGuest))
            received.masterBase.sta = loadedGuest->masterBase.sta;
        auto company = companyAgentAndSourceIds(received.masterBase);
        const auto editedCompany = companyAgentAndSourceIds(editedGuest->masterBase),
                   loadedCompany = companyAgentAndSourceIds(loadedGuest->masterBase);
        if (company != editedCompany && company != loadedCompany && editedCompany != loadedCompany)
            company = loadedCompany;
        resetConflictsToLoaded(received.masterBase, editedGuest->masterBase, loadedGuest->masterBase);
        resetConflictsToLoaded(received.masterGuest, editedGuest->masterGuest, loadedGuest->masterGuest);
    };
    restoreConflicts(now);
    std::ranges::for_each(now.masterLiveList, restoreConflicts);
    // `rmnum` only counts rooms without a number. The total numbers of rooms are compared, because `rmnum` also changes
    // if a colleague assigns rooms.
    for (auto *reservation : {&now, &edited, &loaded})
        for (auto &block : reservation->rsvSrcList)
            block.rmnum += countBlockRoomsWithGuestOrNumber(*reservation, block);
    for (auto &block : now.rsvSrcList) {
        const auto editedBlock = std::ranges::find(edited.rsvSrcList, block.id, &RsvSrc::id),
                   loadedBlock = std::ranges::find(loaded.rsvSrcList, block.id, &RsvSrc::id);
        const int assignedRooms = countBlockRoomsWithGuestOrNumber(now, block);
        if (editedBlock != edited.rsvSrcList.end() && loadedBlock != loaded.rsvSrcList.end()) {
            // If a colleague has assigned the first rooms, the form only keeps the user's number of rooms.
            auto keptEdits = *editedBlock;
            if (assignedRooms > 0 && countBlockRoomsWithGuestOrNumber(loaded, *loadedBlock) == 0) {
                keptEdits = *loadedBlock;
                keptEdits.rmnum = editedBlock->rmnum;
            }
            resetConflictsToLoaded(block, keptEdits, *loadedBlock);
        }
        block.rmnum -= assignedRooms;
    }
    return now;
}

FMasterDto StayDesk::mergeUserEdits(const FMasterDto &now, const FMasterDto &edited, FMasterDto loaded,
                                    MergePreference preferred)
{
    if (isReadOnly(now) || !isStayEdited(edited, loaded))
        return now;
    auto mergedEdits = edited;
    prepareReplacedGuestsForMerge(mergedEdits, loaded, now);
    mergeEditsWithServerStay(mergedEdits, loaded, now, preferred);
    addSharersFromServer(mergedEdits, now);
    auto stay = now;
    stay.masterBase = mergedEdits.masterBase;
    stay.masterGuest = mergedEdits.masterGuest;
    stay.masterSub = mergedEdits.masterSub;
    stay.masterLiveList = mergedEdits.masterLiveList;
    stay.rsvSrcList = mergedEdits.rsvSrcList;
    return stay;
}

FMasterDto *StayDesk::findGuestInStay(FMasterDto &stay, Num id)
{
    if (!id.hasValue())
        return nullptr;
    if (stay.masterBase.id == id)
        return &stay;
    const auto found = std::find_if(stay.masterLiveList.begin(), stay.masterLiveList.end(),
                                    [id](const FMasterDto &sharer) { return sharer.masterBase.id == id; });
    return found == stay.masterLiveList.end() ? nullptr : &*found;
}

QLatin1String StayDesk::detailScreenName(const FMasterDto &stay)
{
    return stay.isWholeReservation() ? StaticConst::CLIENT_RESRV : StaticConst::CLIENT_MASTER;
}

void StayDesk::load(Num id, const Callback<std::optional<FMasterDto>> &loaded, const Callback<Fault> &failed)
{
    FMasterFacadeService::findByMasterId(id, loaded, failed);
}

void StayDesk::load(Num id, bool history, const Callback<std::optional<FMasterDto>> &loaded,
                    const Callback<Fault> &failed)
{
    if (!history)
        return load(id, loaded, failed);
    FMasterFacadeService::findHistoryByMasterId({}, {}, id,
                                                {UserManager::sessionContext(),
                                                 [=](std::optional<FMasterDto> stay) {
                                                     if (stay)
                                                         stay->msType = QStringLiteral("history");
                                                     loaded(stay);
                                                 }},
                                                failed);
}

FMasterDto StayDesk::createSharer(const FMasterDto &main)
{
    FMasterDto sharer = main.cloneEx();
    sharer.prepareAsCheckInPeople();
    sharer.serialVersionUID = FMasterDto().serialVersionUID;
    sharer.valueMap.clear();
    sharer.stayRsvRate.clear();

    auto &base = sharer.masterBase;
    const MasterBase defaultBase;
    base.linkId = main.masterBase.id;
    base.pkgLinkId = 0;
    base.rmno = main.masterBase.rmno;
    base.packages = defaultBase.packages;
    base.charge = base.pay = base.credit = base.limitAmt = 0;
    base.creditMoney = defaultBase.creditMoney;
    base.payCode = base.creditNo = base.creditMan = base.creditCompany = defaultBase.payCode;
    base.remark = base.coMsg = defaultBase.remark;
    base.extraFlag = defaultBase.extraFlag;

    // People who travel together usually have these fields in common.
    const auto &first = main.masterGuest;
    auto &guest = sharer.masterGuest = {};
    guest.hotelGroupId = first.hotelGroupId;
    guest.hotelId = first.hotelId;
    guest.profileType = first.profileType;
    guest.idCode = first.idCode;
    guest.sex = first.sex;
    guest.race = first.race;
    guest.nation = first.nation;
    guest.country = first.country;
    guest.language = first.language;
    return sharer;
}

QList<StayDesk::LinkedRoom> StayDesk::ownAndLinkedRooms(const FMasterDto &stay)
{
    QList<LinkedRoom> rooms;
    if (stay.isNew() || stay.masterLinkList.isEmpty())
        return rooms;
    for (const auto &other : stay.masterLinkList + QList<FMasterDto>{stay}) {
        const auto &base = other.masterBase;
        const bool isListed =
            std::any_of(rooms.begin(), rooms.end(), [&](const LinkedRoom &room) { return room.id == base.masterId; });
        if (!isListed && !other.isWholeReservation())
            rooms.append({base.rmno, base.sta, base.masterId});
    }
    std::sort(rooms.begin(), rooms.end(), [](const LinkedRoom &a, const LinkedRoom &b) {
        return std::tie(a.sta, a.rmno) < std::tie(b.sta, b.rmno);
    });
    return rooms;
}

int StayDesk::minNights(const FMasterDto &loaded)
{
    const auto &base = loaded.masterBase;
    const bool isForNights =
        !loaded.isNew() && base.sta == StaySta::RESERVED && !loaded.isDayuse() && base.arr.date() < base.dep.date();
    return isForNights ? 1 : 0;
}

void StayDesk::fetchMainGuestStay(const FMasterDto &stay, const Callback<FMasterDto> &loaded,
                                  const Callback<Fault> &failed)
{
    if (!stay.isSharer())
        return loaded(stay);
    const auto returnMain = [=](const std::optional<FMasterDto> &main) { loaded(main.value_or(stay)); };
    load(stay.masterBase.masterId, {UserManager::sessionContext(), returnMain}, failed);
}

StayPeriod StayDesk::roomOccupancyPeriod(const FMasterDto &room)
{
    StayPeriod days{room.masterBase.arr, room.masterBase.dep};
    for (const auto &sharer : room.masterLiveList)
        if (const auto &sharerBase = sharer.masterBase; !sharerBase.isNew() && isReservedOrInHouse(sharerBase)) {
            days.arr = std::min(days.arr, sharerBase.arr);
            days.dep = std::max(days.dep, sharerBase.dep);
        }
    return days;
}

void StayDesk::applyChangesToSharers(FMasterDto &stay, const FMasterDto &before)
{
    const auto &mainNow = stay.masterBase, &mainBefore = before.masterBase;
    if (!stay.isMainGuest()) // changes to a sharer's dates don't affect the main guest
        return;
    for (auto &sharer : stay.masterLiveList) {
        auto &sharerBase = sharer.masterBase;
        if (!isReservedOrInHouse(sharerBase))
            continue;
        const auto copyChangedFields = [&](const char *group) {
            for (const auto &field : RecordType::of<MasterBase>().fieldsInQtClassInfo(group))
                if (hasSameValue(field, &sharerBase, &mainBefore))
                    field.setValue(&sharerBase, field.value(&mainNow));
        };
        copyChangedFields("room");
        const auto days = adjustSharerPeriod(sharerBase, mainBefore, mainNow);
        sharerBase.arr = days.arr;
        sharerBase.dep = days.dep;
        // Keeps the price if the sharer has another class of stay than the main guest, for example nights instead of
        // hours. The same applies if the main guest's stay has become a day use, but the sharer stays overnight.
        if (sharerBase.rsvClass != mainBefore.rsvClass ||
            (mainNow.isDayuse() && !mainBefore.isDayuse() && sharerBase.dep > mainNow.dep))
            continue;
        copyChangedFields("sale");
        // The night audit only changes the main guest's price. So even if the old prices differed, the sharer gets the
        // new price of the main guest. A sharer who pays nothing, unlike the main guest, keeps the price 0.
        if (sharerBase.realRate != Money(0) || mainBefore.realRate == Money(0)) {
            sharerBase.negoRate = mainNow.negoRate;
            sharerBase.realRate = mainNow.realRate;
        }
    }
}

StayDesk::FollowUpTasks StayDesk::findFollowUpTasks(const FMasterDto &loaded, const FMasterDto &saved,
                                                    const QString &categoryFlag, QDate today)
{
    // Rooms that are checked in together get their guests later, and are empty until then.
    const auto isEmptyGuest = [](const FMasterDto &guest) {
        return guest.masterGuest.name.isEmpty() && guest.masterGuest.idNo.isEmpty();
    };
    FollowUpTasks todo;
    todo.hasCheckedIn =
        (loaded.isNew() || isEmptyGuest(loaded)) && !isEmptyGuest(saved) && saved.masterBase.sta == StaySta::IN_HOUSE;
    todo.hasRoomChanged = !loaded.isNew() && loaded.masterBase.rmno != saved.masterBase.rmno;
    todo.needsDeposit = StayMark::requiresDeposit(saved.masterBase.extraFlag) &&
                        !StayMark::requiresDeposit(loaded.masterBase.extraFlag);
    todo.needsNightPriceCheck =
        !categoryFlag.isEmpty() && categoryFlag != RateFlag::GROUP && categoryFlag != RateFlag::FREE;
    const auto birth = saved.masterGuest.birth.date();
    todo.isBirthday =
        todo.hasCheckedIn && birth.isValid() && birth.month() == today.month() && birth.day() == today.day();

    auto guestsBefore = loaded.isNew() ? QList<FMasterDto>() : mainGuestAndSharers(loaded),
         guests = mainGuestAndSharers(saved);
    guestsBefore.removeIf(isEmptyGuest);
    guests.removeIf(isEmptyGuest);
    for (const auto &guest : std::as_const(guests)) {
        const auto guestBefore = std::find_if(guestsBefore.begin(), guestsBefore.end(), [&](const FMasterDto &other) {
            return other.masterBase.id == guest.masterBase.id;
        });
        const bool isNew = guestBefore == guestsBefore.end();
        const bool hasDocument = !guest.masterGuest.idNo.isEmpty();
        if (isNew || !hasSameDocument(*guestBefore, guest)) {
            if (guest.masterBase.sta != StaySta::RESERVED) // reserved guests are reported when they check in
                todo.serverPoliceReports.append(
                    {isNew ? QStringLiteral("CHECKIN") : QStringLiteral("GUESTCHGIN"), guest});
            if (hasDocument)
                todo.guestsWithNewDocument.append(guest);
        }
        // `isSend` may still say that the former guest was reported to the police.
        const bool isOtherPerson = !isNew && !hasSameDocument(*guestBefore, guest) &&
                                   !GuestMatching::isSameGuest(guestBefore->masterGuest, guest.masterGuest);
        if (hasDocument && guest.masterBase.sta == StaySta::IN_HOUSE &&
            (guest.masterBase.isSend != u'T' || todo.hasRoomChanged || isOtherPerson))
            todo.guestsForLocalPoliceReport.append(guest);
    }
    if (loaded.isNew() && !todo.guestsWithNewDocument.isEmpty())
        todo.guestsWithNewDocument = guests;
    return todo;
}
