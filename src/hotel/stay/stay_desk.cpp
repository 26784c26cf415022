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
    const auto isIgnored = [&](const RecordField &field) {
        return std::any_of(ignoredFields.begin(), ignoredFields.end(),
                           [&](const char *name) { return field.name == name; });
    };
    const auto &fields = RecordType::of<T>().fields;
    return std::all_of(fields.begin(), fields.end(),
                       [&](const RecordField &field) { return isIgnored(field) || hasSameValue(field, &a, &b); });
}

bool hasSameStayData(const FMasterDto &a, const FMasterDto &b)
{
    // Ignores fields that no user edits: the server or the program changes them.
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

void mergeMasterBase(MasterBase &edited, const MasterBase &loaded, const MasterBase &serverBase,
                     MergePreference preferred)
{
    const bool hasUserChangedCompany = companyAgentAndSourceIds(edited) != companyAgentAndSourceIds(loaded);
    const bool hasColleagueChangedCompany = companyAgentAndSourceIds(serverBase) != companyAgentAndSourceIds(loaded);
    const bool keepsEditedCompany =
        hasUserChangedCompany && (preferred == MergePreference::Mine || !hasColleagueChangedCompany);
    const auto baseWithCompany = keepsEditedCompany ? edited : serverBase; // a copy, because merge() changes `edited`
    merge(edited, loaded, serverBase, preferred);
    companyAgentAndSourceIds(edited) = companyAgentAndSourceIds(baseWithCompany);
    edited.sta = serverBase.sta; // no form edits the status
}

// Merges the sharers or the blocks of a stay with those of the server. Entries that a colleague has removed stay
// removed, and new ones of the user are kept.
template <class Entry, class MergeEntry>
void mergeExistingEntries(QList<Entry> &edited, const QList<Entry> &loaded, const QList<Entry> &serverEntries,
                          const MergeEntry &mergeEntry)
{
    const auto findEntry = [](const QList<Entry> &list, const Entry &entry) -> const Entry * {
        const auto found =
            std::find_if(list.begin(), list.end(), [&](const Entry &other) { return idOf(other) == idOf(entry); });
        return found == list.end() ? nullptr : &*found;
    };
    const auto isNew = [](const Entry &entry) { return idOf(entry).orZero() <= 0; };
    const auto hasColleagueRemoved = [&](const Entry &entry) {
        return !isNew(entry) && !findEntry(serverEntries, entry);
    };
    edited.removeIf(hasColleagueRemoved);
    for (auto &entry : edited)
        if (const auto *before = findEntry(loaded, entry); before && !isNew(entry))
            mergeEntry(entry, *before, *findEntry(serverEntries, entry));
}

// Merges the blocks of a reservation. Returns whether the dates of the reservation have to be calculated again. This is
// so if the user's edits of a block are discarded, because a colleague has deleted it or assigned its first rooms.
bool mergeBlocks(FMasterDto &stay, const FMasterDto &loaded, const FMasterDto &serverStay, MergePreference preferred)
{
    bool areFirstRoomsAssigned = false;
    const auto mergeBlock = [&](RsvSrc &block, const RsvSrc &before, const RsvSrc &current) {
        // `rmnum` only counts rooms without a number, so it also changes if a colleague assigns or cancels rooms. For
        // example, it is 3 if two of five rooms are assigned. To find the user's edits, the total numbers of rooms are
        // compared, which are 5 here.
        const int assignedBefore = countBlockRoomsWithGuestOrNumber(loaded, before);
        const int assignedNow = countBlockRoomsWithGuestOrNumber(serverStay, current);
        const int loadedTotal = before.rmnum + assignedBefore;
        const int currentTotal = current.rmnum + assignedNow;
        const int editedTotal = block.rmnum + countBlockRoomsWithGuestOrNumber(stay, block);
        const bool hasUserChangedTotal = editedTotal != loadedTotal;
        const bool hasColleagueChangedTotal = currentTotal != loadedTotal;
        const bool keepsEditedTotal =
            hasUserChangedTotal && (preferred == MergePreference::Mine || !hasColleagueChangedTotal);
        merge(block, before, current, preferred);
        // Rooms with a number have their own nights and rates. So once a colleague has assigned the first rooms, the
        // user can't change those of the block any more, except for the times of day.
        const bool hasColleagueAssignedFirstRooms = assignedBefore == 0 && assignedNow > 0;
        if (hasColleagueAssignedFirstRooms) {
            areFirstRoomsAssigned = true;
            const auto arrival = block.rsvArrDate.time(), departure = block.rsvDepDate.time();
            block = current;
            block.rsvArrDate = dateTimeAt(current.rsvArrDate.date(), arrival);
            block.rsvDepDate = dateTimeAt(current.rsvDepDate.date(), departure);
        }
        block.rmnum = keepsEditedTotal ? std::max(0, editedTotal - assignedNow) : current.rmnum;
    };
    const auto blockCountBefore = stay.rsvSrcList.size();
    mergeExistingEntries(stay.rsvSrcList, loaded.rsvSrcList, serverStay.rsvSrcList, mergeBlock);
    const bool isBlockDeleted = stay.rsvSrcList.size() < blockCountBefore;
    for (const auto &block : serverStay.rsvSrcList) {
        const bool isKnown = std::ranges::find(stay.rsvSrcList, block.id, &RsvSrc::id) != stay.rsvSrcList.end();
        if (!isKnown)
            stay.rsvSrcList.append(block);
    }
    return areFirstRoomsAssigned || isBlockDeleted;
}

// Merges the stay, and calls itself for each sharer. Call prepareReplacedGuestsForMerge() once before, for all guests
// together. If a colleague has replaced the guest, the data of the two guests isn't mixed: `preferred` decides which
// guest remains.
void mergeEditsWithServerStay(FMasterDto &stay, FMasterDto loaded, const FMasterDto &serverStay,
                              MergePreference preferred)
{
    if (StayDesk::isGuestReplacedOnServer(stay, loaded, serverStay)) {
        const bool keepsEditedGuest = preferred == MergePreference::Mine && StayDesk::isGuestEdited(stay, loaded);
        if (keepsEditedGuest)
            GuestMatching::copyPersonalFields(loaded, serverStay); // merge() then finds no change by the colleague
        else
            GuestMatching::copyPersonalFields(stay, serverStay);
    }
    mergeMasterBase(stay.masterBase, loaded.masterBase, serverStay.masterBase, preferred);
    merge(stay.masterGuest, loaded.masterGuest, serverStay.masterGuest, preferred);
    merge(stay.masterSub, loaded.masterSub, serverStay.masterSub, preferred);
    stay.masterStalog = serverStay.masterStalog;
    const auto mergeSharer = [&](FMasterDto &sharer, const FMasterDto &before, const FMasterDto &current) {
        mergeEditsWithServerStay(sharer, before, current, preferred);
    };
    mergeExistingEntries(stay.masterLiveList, loaded.masterLiveList, serverStay.masterLiveList, mergeSharer);
    const bool needsNewDates = mergeBlocks(stay, loaded, serverStay, preferred);
    // The rooms are only updated now, because mergeBlocks() needs the ones that the user saw.
    stay.masterLinkList = serverStay.masterLinkList;
    if (needsNewDates)
        updateReservationFromBlocks(stay);
    else if (!stay.rsvSrcList.isEmpty())
        stay.masterBase.rmnum = reservationRoomCount(stay);
}

bool isStayClosed(const FMasterDto &stay)
{
    return isOneOf(stay.masterBase.sta, {StaySta::CHECKED_OUT, StaySta::CANCELLED, StaySta::NO_SHOW, StaySta::DELETED});
}

// A reservation isn't closed by a check-out: it can still be edited after its guests have left.
bool isClosedByCheckOut(const FMasterDto &stay)
{
    return stay.masterBase.sta == StaySta::CHECKED_OUT && !stay.isWholeReservation();
}

bool isReservedOrInHouse(const MasterBase &guest) { return isOneOf(guest.sta, {StaySta::RESERVED, StaySta::IN_HOUSE}); }

// Adds sharers that the server has, but not `stay`. Either a colleague has added them, or an earlier save has created
// them, and its reply got lost. In the second case, `stay` still contains the same guests as new ones without an id.
// These are replaced by those from the server. Sharers whom the user has removed don't return, because they are deleted
// on the server at once.
void addSharersFromServer(FMasterDto &stay, const FMasterDto &serverStay)
{
    for (const auto &sharer : serverStay.masterLiveList) {
        if (StayDesk::findGuestInStay(stay, sharer.masterBase.id))
            continue;
        const auto isSameNewSharer = [&known = sharer.masterGuest](const FMasterDto &userSharer) {
            const auto &edited = userSharer.masterGuest;
            const bool hasSameName = !known.name.isEmpty() && edited.name == known.name;
            const bool hasSameIdNo = edited.idNo == known.idNo; // or both have none, and the names must be the same
            return userSharer.isNew() && hasSameIdNo && (hasSameName || !known.idNo.isEmpty());
        };
        stay.masterLiveList.removeIf(isSameNewSharer);
        stay.masterLiveList.append(sharer);
    }
}

QList<FMasterDto> mainGuestAndSharers(const FMasterDto &stay) { return QList<FMasterDto>{stay} + stay.masterLiveList; }

// Returns the sharer's time of arrival or departure after that of the main guest was changed. Only changes it if both
// had the same day.
QDateTime followMainGuestTime(const QDateTime &sharerTime, const QDateTime &oldMainTime, const QDateTime &newMainTime)
{
    if (sharerTime.date() != oldMainTime.date())
        return sharerTime;
    const bool hadSameTime = sharerTime.time() == oldMainTime.time();
    return dateTimeAt(newMainTime.date(), hadSameTime ? newMainTime.time() : sharerTime.time());
}

bool haveNoCommonNight(const MasterBase &before, const MasterBase &after)
{
    const auto dayAfterLastNight = [](const MasterBase &stay) {
        return std::max(stay.dep.date(), stay.arr.date().addDays(1));
    };
    return after.arr.date() >= dayAfterLastNight(before) || dayAfterLastNight(after) <= before.arr.date();
}

// Returns the dates of a sharer after those of the main guest were changed. If both had the same day of arrival or
// departure, the sharer's changes, too. Other dates of the sharer are kept, unless the room isn't available then, or
// the stay has moved to other nights.
StayPeriod adjustSharerPeriod(const MasterBase &sharer, const MasterBase &mainBefore, const MasterBase &mainNow)
{
    const StayPeriod sharerDays{sharer.arr, sharer.dep}, mainDays{mainNow.arr, mainNow.dep};
    const bool becomesDayUse = mainNow.isDayuse() && !mainBefore.isDayuse();
    // The sharer's arrival only changes with the main guest's if both have the same status. Otherwise, they arrive
    // separately. If the stay becomes a day use, a sharer in the house keeps the arrival, too.
    const bool mayHaveSleptHere = becomesDayUse && sharer.sta == StaySta::IN_HOUSE;
    const bool arrivesWithMainGuest = sharer.sta == mainNow.sta && !mayHaveSleptHere;
    StayPeriod days = sharerDays;
    if (arrivesWithMainGuest)
        days.arr = followMainGuestTime(sharer.arr, mainBefore.arr, mainNow.arr);
    // If a sharer joins the room after its time of departure, the sharer's departure is equal to the arrival. That
    // isn't a real time of departure, so the main guest's is used.
    const bool hasPlaceholderDeparture = sharer.dep <= sharer.arr && sharer.dep.date() == mainBefore.dep.date();
    days.dep = hasPlaceholderDeparture ? mainNow.dep : followMainGuestTime(sharer.dep, mainBefore.dep, mainNow.dep);
    if (becomesDayUse)
        days.dep = std::min(days.dep, mainNow.dep);
    const bool isReserved = sharer.sta == StaySta::RESERVED;
    const bool losesAllNights = sharerDays.nights() > 0 && days.nights() < 1;
    const bool needsNight = isReserved && !mainNow.isDayuse();
    const bool areDatesImpossible = days.dep < days.arr || (needsNight && losesAllNights);
    if (areDatesImpossible)
        days = sharerDays;
    const bool hasMovedToOtherNights = isReserved && haveNoCommonNight(mainBefore, mainNow);
    const bool arrivesBeforeRoomIsAvailable =
        sharer.arr.date() >= mainBefore.arr.date() && days.arr.date() < mainNow.arr.date();
    const bool needsDaysOfMainGuest = arrivesWithMainGuest && (hasMovedToOtherNights || arrivesBeforeRoomIsAvailable);
    return needsDaysOfMainGuest ? mainDays : days;
}

// Whether both the user and a colleague have given the room to another guest, but not to the same one.
bool isRoomGivenToOtherGuest(const MasterGuest &edited, const MasterGuest &loaded, const MasterGuest &serverGuest)
{
    const bool hasUserChangedName = edited.name != loaded.name;
    const bool hasColleagueChangedName = serverGuest.name != loaded.name;
    const bool hasColleagueOnlyFixedTypo = GuestMatching::differsByOneTypo(serverGuest.name, loaded.name);
    return hasUserChangedName && hasColleagueChangedName && edited.name != serverGuest.name &&
           !hasColleagueOnlyFixedTypo;
}

// Returns the name of the guest whose data must not be overwritten: the user has entered another guest, but a colleague
// has meanwhile checked in the former one, or given the room to a third one.
QString nameOfOtherGuestInRoom(const FMasterDto &edited, const FMasterDto &loaded, const FMasterDto &serverStay)
{
    if (serverStay.masterBase.rmno.isEmpty())
        return {};
    if (isRoomGivenToOtherGuest(edited.masterGuest, loaded.masterGuest, serverStay.masterGuest))
        return serverStay.masterGuest.name;
    for (const auto &guest : mainGuestAndSharers(edited)) {
        const auto *before = StayDesk::findGuestInStay(loaded, guest.masterBase.id),
                   *current = StayDesk::findGuestInStay(serverStay, guest.masterBase.id);
        if (!before || !current)
            continue;
        const bool isCheckedInMeanwhile =
            before->masterBase.sta == StaySta::RESERVED && current->masterBase.sta == StaySta::IN_HOUSE;
        if (isCheckedInMeanwhile && GuestMatching::isDifferentGuest(guest, *before) &&
            GuestMatching::isDifferentGuest(guest, *current))
            return current->masterGuest.name;
    }
    return {};
}

// Gives the blocks of `serverStay` the values from `loaded` in fields that both the user and a colleague have changed.
// The next merge then finds the same conflicts again.
void restoreBlockConflicts(FMasterDto &serverStay, FMasterDto edited, FMasterDto loaded)
{
    // `rmnum` only counts rooms without a number, so it also changes if a colleague assigns rooms. To compare the total
    // numbers of rooms, the assigned ones are added to it, and subtracted again at the end.
    for (auto *reservation : {&serverStay, &edited, &loaded})
        for (auto &block : reservation->rsvSrcList)
            block.rmnum += countBlockRoomsWithGuestOrNumber(*reservation, block);
    for (auto &block : serverStay.rsvSrcList) {
        const auto editedBlock = std::ranges::find(edited.rsvSrcList, block.id, &RsvSrc::id),
                   loadedBlock = std::ranges::find(loaded.rsvSrcList, block.id, &RsvSrc::id);
        const int assignedRooms = countBlockRoomsWithGuestOrNumber(serverStay, block);
        if (editedBlock != edited.rsvSrcList.end() && loadedBlock != loaded.rsvSrcList.end()) {
            // If a colleague has assigned the first rooms, the form only keeps the user's number of rooms.
            auto keptEdits = *editedBlock;
            const bool hasColleagueAssignedFirstRooms =
                assignedRooms > 0 && countBlockRoomsWithGuestOrNumber(loaded, *loadedBlock) == 0;
            if (hasColleagueAssignedFirstRooms) {
                keptEdits = *loadedBlock;
                keptEdits.rmnum = editedBlock->rmnum;
            }
            resetConflictsToLoaded(block, keptEdits, *loadedBlock);
        }
        block.rmnum -= assignedRooms;
    }
}

// Returns an error text if the user's edits can't be merged with the server's stay `serverStay`; empty otherwise.
QString mergeRefusalReason(const FMasterDto &edited, const FMasterDto &loaded,
                           const std::optional<FMasterDto> &serverStay)
{
    if (!serverStay)
        return Language::text("stay_gone");
    if (const auto otherGuest = nameOfOtherGuestInRoom(edited, loaded, *serverStay); !otherGuest.isEmpty())
        return Language::text("stay_given_meanwhile", serverStay->masterBase.rmno, otherGuest);
    const bool isClosedMeanwhile = isStayClosed(*serverStay) && !isStayClosed(loaded);
    return isClosedMeanwhile ? Language::text("stay_closed_meanwhile") : QString();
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

bool StayDesk::hasEnded(const FMasterDto &stay) { return isReadOnly(stay) || isClosedByCheckOut(stay); }

bool StayDesk::isStayEdited(const FMasterDto &stay, const FMasterDto &loaded)
{
    const bool isCancelledOrNoShow = isOneOf(stay.masterBase.sta, {StaySta::CANCELLED, StaySta::NO_SHOW});
    if (isClosedByCheckOut(stay) || isCancelledOrNoShow)
        return false;
    return !hasSameStayData(stay, loaded) ||
           !areListsEqual(stay.masterLiveList, loaded.masterLiveList, hasSameStayData) ||
           !areListsEqual(stay.rsvSrcList, loaded.rsvSrcList, hasSameBlockData);
}

void StayDesk::fetchCurrentStay(const FMasterDto &stay, const Callback<FMasterDto> &done, const Callback<Fault> &failed)
{
    const auto passStay = [done](const FMasterDto &merged, const FMasterDto &) { done(merged); };
    const auto &loaded = stay; // the stay has no edits
    // In {done, passStay}, the new callback gets the same owner as `done`.
    fetchAndMergeStay(stay, loaded, {done, passStay}, failed);
}

void StayDesk::fetchAndMergeStay(const FMasterDto &edited, const FMasterDto &loaded,
                                 const Callback<FMasterDto, FMasterDto> &done, const Callback<Fault> &failed)
{
    const auto mergeWithServerStay = [=](const std::optional<FMasterDto> &serverStay) {
        if (const auto error = mergeRefusalReason(edited, loaded, serverStay); !error.isEmpty())
            return failed(Fault::createLocalBusinessFault(error));
        auto merged = edited, before = loaded;
        prepareReplacedGuestsForMerge(merged, before, *serverStay);
        mergeEditsWithServerStay(merged, before, *serverStay, MergePreference::Mine);
        // After an earlier attempt to save, the server may already have the form's new sharers. Then they are matched
        // later, when the stay is sent.
        if (!wasCheckInSent(merged))
            addSharersFromServer(merged, *serverStay);
        applyChangesToSharers(merged, *serverStay);
        done(merged, *serverStay);
    };
    load(edited.masterBase.id, {UserManager::sessionContext(), mergeWithServerStay}, failed);
}

bool StayDesk::isGuestEdited(const FMasterDto &edited, const FMasterDto &loaded)
{
    return std::ranges::any_of(GuestMatching::personalFields(loaded.masterBase), [&](const QByteArray &field) {
        const bool isShownInForms = GuestMatching::fieldCaptionKey(field) != nullptr;
        return isShownInForms && GuestMatching::guestFieldValue(edited, field).toString() !=
                                     GuestMatching::guestFieldValue(loaded, field).toString();
    });
}

bool StayDesk::isGuestReplacedOnServer(const FMasterDto &edited, const FMasterDto &loaded, const FMasterDto &serverStay)
{
    return GuestMatching::isDifferentGuest(serverStay, loaded) && GuestMatching::isDifferentGuest(serverStay, edited);
}

void StayDesk::prepareReplacedGuestsForMerge(FMasterDto &edited, FMasterDto &loaded, const FMasterDto &serverStay)
{
    const auto reconcileGuest = [&](FMasterDto &guest) {
        const auto id = guest.masterBase.id;
        auto *former = findGuestInStay(loaded, id);
        const auto *serverGuest = findGuestInStay(serverStay, id);
        const bool hasUserReplacedGuest = !guest.isNew() && former && GuestMatching::isDifferentGuest(guest, *former);
        if (!hasUserReplacedGuest)
            return;
        const bool isSharer = &guest != &edited;
        const bool isFormerGuestOnServer = serverGuest && !GuestMatching::isDifferentGuest(*serverGuest, *former);
        if (isFormerGuestOnServer) // the merge then finds no changes by a colleague
            GuestMatching::copyPersonalFields(*former, *serverGuest);
        else if (isSharer && (!serverGuest || isGuestReplacedOnServer(guest, *former, *serverGuest)))
            guest = guest.cloneEx(); // becomes an additional sharer, as a colleague has removed or replaced this one
    };
    reconcileGuest(edited);
    std::ranges::for_each(edited.masterLiveList, reconcileGuest);
}

FMasterDto StayDesk::createBaseForNextMerge(FMasterDto serverStay, FMasterDto edited, FMasterDto loaded)
{
    prepareReplacedGuestsForMerge(edited, loaded, serverStay);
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
        const auto serverCompany = companyAgentAndSourceIds(received.masterBase);
        const auto editedCompany = companyAgentAndSourceIds(editedGuest->masterBase),
                   loadedCompany = companyAgentAndSourceIds(loadedGuest->masterBase);
        const bool isCompanyConflict =
            serverCompany != editedCompany && serverCompany != loadedCompany && editedCompany != loadedCompany;
        if (isCompanyConflict)
            companyAgentAndSourceIds(received.masterBase) = loadedCompany;
        resetConflictsToLoaded(received.masterBase, editedGuest->masterBase, loadedGuest->masterBase);
        resetConflictsToLoaded(received.masterGuest, editedGuest->masterGuest, loadedGuest->masterGuest);
    };
    restoreConflicts(serverStay);
    std::ranges::for_each(serverStay.masterLiveList, restoreConflicts);
    restoreBlockConflicts(serverStay, edited, loaded);
    return serverStay;
}

// Only merges a stay that is displayed or printed. Before a save, fetchAndMergeStay() is called.
FMasterDto StayDesk::mergeUserEdits(const FMasterDto &serverStay, const FMasterDto &edited, FMasterDto loaded,
                                    MergePreference preferred)
{
    if (hasEnded(serverStay) || !isStayEdited(edited, loaded))
        return serverStay; // for example, a colleague has cancelled the stay, and the edits are discarded
    auto mergedEdits = edited;
    prepareReplacedGuestsForMerge(mergedEdits, loaded, serverStay);
    mergeEditsWithServerStay(mergedEdits, loaded, serverStay, preferred);
    addSharersFromServer(mergedEdits, serverStay);
    auto stay = serverStay;
    stay.masterBase = mergedEdits.masterBase;
    stay.masterGuest = mergedEdits.masterGuest;
    stay.masterSub = mergedEdits.masterSub;
    stay.masterLiveList = mergedEdits.masterLiveList;
    stay.rsvSrcList = mergedEdits.rsvSrcList;
    return stay;
}

template <class Stay> // FMasterDto or const FMasterDto
static Stay *findMainGuestOrSharer(Stay &stay, Num id)
{
    if (!id.hasValue())
        return nullptr;
    if (stay.masterBase.id == id)
        return &stay;
    for (auto &sharer : stay.masterLiveList)
        if (sharer.masterBase.id == id)
            return &sharer;
    return nullptr;
}

FMasterDto *StayDesk::findGuestInStay(FMasterDto &stay, Num id) { return findMainGuestOrSharer(stay, id); }

const FMasterDto *StayDesk::findGuestInStay(const FMasterDto &stay, Num id) { return findMainGuestOrSharer(stay, id); }

QLatin1String StayDesk::detailScreenName(const FMasterDto &stay)
{
    return stay.isWholeReservation() ? StaticConst::CLIENT_RESRV : StaticConst::CLIENT_MASTER;
}

void StayDesk::load(Num id, const Callback<std::optional<FMasterDto>> &loaded, const Callback<Fault> &failed)
{
    FMasterFacadeService::findByMasterId(id, loaded, failed);
}

void StayDesk::load(Num id, bool isHistory, const Callback<std::optional<FMasterDto>> &loaded,
                    const Callback<Fault> &failed)
{
    if (!isHistory)
        return load(id, loaded, failed);
    const auto markAsHistory = [loaded](std::optional<FMasterDto> stay) {
        if (stay)
            stay->msType = QStringLiteral("history");
        loaded(stay);
    };
    const QVariant currentGroup, currentHotel; // null stands for those of the user
    FMasterFacadeService::findHistoryByMasterId(currentGroup, currentHotel, id,
                                                {UserManager::sessionContext(), markAsHistory}, failed);
}

FMasterDto StayDesk::createSharer(const FMasterDto &main)
{
    FMasterDto sharer = main.cloneEx();
    sharer.prepareAsCheckInPeople();
    sharer.serialVersionUID = FMasterDto::createUniqueSerial();
    sharer.valueMap.clear();
    sharer.stayRsvRate.clear();

    auto &base = sharer.masterBase;
    base.linkId = main.masterBase.id;
    base.pkgLinkId = 0;
    base.rmno = main.masterBase.rmno; // was removed by prepareAsCheckInPeople()
    base.charge = base.pay = base.credit = base.limitAmt = 0;
    base.creditMoney = Num();
    base.packages = base.payCode = base.creditNo = base.creditMan = base.creditCompany = QStringLiteral("");
    base.remark = base.coMsg = QStringLiteral("");
    base.extraFlag = MasterBase().extraFlag; // no marks

    // A new guest begins with these values of the main guest, until the user corrects them.
    const auto &mainGuest = main.masterGuest;
    MasterGuest guest;
    guest.hotelGroupId = mainGuest.hotelGroupId;
    guest.hotelId = mainGuest.hotelId;
    guest.profileType = mainGuest.profileType;
    guest.idCode = mainGuest.idCode;
    guest.sex = mainGuest.sex;
    guest.race = mainGuest.race;
    guest.nation = mainGuest.nation;
    guest.country = mainGuest.country;
    guest.language = mainGuest.language;
    sharer.masterGuest = guest;
    return sharer;
}

QList<StayDesk::LinkedRoom> StayDesk::ownAndLinkedRooms(const FMasterDto &stay)
{
    QList<LinkedRoom> rooms;
    if (stay.isNew() || stay.masterLinkList.isEmpty())
        return rooms;
    for (const auto &other : stay.masterLinkList + QList<FMasterDto>{stay}) {
        const auto &base = other.masterBase;
        const bool isListed = // all guests of a room have the same `masterId`
            std::any_of(rooms.begin(), rooms.end(), [&](const LinkedRoom &room) { return room.id == base.masterId; });
        if (!isListed && !other.isWholeReservation())
            rooms.append({base.rmno, base.sta, base.masterId});
    }
    // By status, so that "I" (in the house) comes before "R" (reserved).
    std::sort(rooms.begin(), rooms.end(), [](const LinkedRoom &a, const LinkedRoom &b) {
        return std::tie(a.sta, a.rmno) < std::tie(b.sta, b.rmno);
    });
    return rooms;
}

int StayDesk::minNights(const FMasterDto &loaded)
{
    const auto &base = loaded.masterBase;
    const bool isReserved = !loaded.isNew() && base.sta == StaySta::RESERVED;
    const bool isForNights = !loaded.isDayuse() && base.arr.date() < base.dep.date();
    return isReserved && isForNights ? 1 : 0;
}

void StayDesk::fetchMainGuestStay(const FMasterDto &stay, const Callback<FMasterDto> &loaded,
                                  const Callback<Fault> &failed)
{
    if (!stay.isSharer())
        return loaded(stay);
    const auto returnMainOrSharer = [=](const std::optional<FMasterDto> &main) { loaded(main.value_or(stay)); };
    load(stay.masterBase.masterId, {UserManager::sessionContext(), returnMainOrSharer}, failed);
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
        // Copies the main guest's fields of this group, except for those in which the sharer already differed.
        const auto copyFieldsThatWereEqual = [&](const char *group) {
            for (const auto &field : RecordType::of<MasterBase>().fieldsInQtClassInfo(group))
                if (hasSameValue(field, &sharerBase, &mainBefore))
                    field.setValue(&sharerBase, field.value(&mainNow));
        };
        copyFieldsThatWereEqual("room");
        const auto days = adjustSharerPeriod(sharerBase, mainBefore, mainNow);
        sharerBase.arr = days.arr;
        sharerBase.dep = days.dep;
        // For example, the sharer stays for nights, and the main guest for hours.
        const bool hasOtherStayClass = sharerBase.rsvClass != mainBefore.rsvClass;
        const bool staysLongerThanDayUse = mainNow.isDayuse() && !mainBefore.isDayuse() && sharerBase.dep > mainNow.dep;
        if (hasOtherStayClass || staysLongerThanDayUse)
            continue; // keeps the price
        copyFieldsThatWereEqual("sale");
        // The night audit only changes the main guest's price. So even if the old prices differed, the sharer gets the
        // new price of the main guest. A sharer who pays nothing, unlike the main guest, keeps the price 0.
        const bool isOnlySharerFree = sharerBase.realRate == Money(0) && mainBefore.realRate != Money(0);
        if (!isOnlySharerFree) {
            sharerBase.negoRate = mainNow.negoRate;
            sharerBase.realRate = mainNow.realRate;
        }
    }
}

// Rooms that are checked in together get their guests later, and are nameless until then.
static bool isNamelessGuest(const FMasterDto &guest)
{
    return guest.masterGuest.name.isEmpty() && guest.masterGuest.idNo.isEmpty();
}

// Finds the guests whose document is new, and those who have to be reported to the police. There are two ways to report
// them: through the hotel's server, and to the local police system.
static void addTasksForGuests(StayDesk::FollowUpTasks &todo, const FMasterDto &loaded, const FMasterDto &saved)
{
    auto guestsBefore = loaded.isNew() ? QList<FMasterDto>() : mainGuestAndSharers(loaded),
         guests = mainGuestAndSharers(saved);
    guestsBefore.removeIf(isNamelessGuest);
    guests.removeIf(isNamelessGuest);
    for (const auto &guest : std::as_const(guests)) {
        const auto guestBefore = std::find_if(guestsBefore.begin(), guestsBefore.end(), [&](const FMasterDto &other) {
            return other.masterBase.id == guest.masterBase.id;
        });
        const bool isNew = guestBefore == guestsBefore.end();
        const bool hasDocument = !guest.masterGuest.idNo.isEmpty();
        const bool hasDocumentChanged = !isNew && !hasSameDocument(*guestBefore, guest);
        if (isNew || hasDocumentChanged) {
            const auto eventCode = isNew ? QStringLiteral("CHECKIN") : QStringLiteral("GUESTCHGIN");
            if (guest.masterBase.sta != StaySta::RESERVED) // reserved guests are reported when they check in
                todo.serverPoliceReports.append({eventCode, guest});
            if (hasDocument)
                todo.guestsWithNewDocument.append(guest);
        }
        // `isSend` may still say that the former guest was reported to the police.
        const bool isOtherPerson =
            hasDocumentChanged && !GuestMatching::isSameGuest(guestBefore->masterGuest, guest.masterGuest);
        const bool needsReport = guest.masterBase.isSend != u'T' || todo.hasRoomChanged || isOtherPerson;
        if (hasDocument && needsReport && guest.masterBase.sta == StaySta::IN_HOUSE)
            todo.guestsForLocalPoliceReport.append(guest);
    }
    // If one guest of a new stay has a document, the member cards of all its guests are checked, even of those without
    // a document.
    if (loaded.isNew() && !todo.guestsWithNewDocument.isEmpty())
        todo.guestsWithNewDocument = guests;
}

StayDesk::FollowUpTasks StayDesk::findFollowUpTasks(const FMasterDto &loaded, const FMasterDto &saved,
                                                    const QString &rateCategoryFlag, QDate today)
{
    FollowUpTasks todo;
    const bool hadNoGuest = loaded.isNew() || isNamelessGuest(loaded);
    todo.hasCheckedIn = hadNoGuest && !isNamelessGuest(saved) && saved.masterBase.sta == StaySta::IN_HOUSE;
    todo.hasRoomChanged = !loaded.isNew() && loaded.masterBase.rmno != saved.masterBase.rmno;
    todo.needsDeposit = StayMark::requiresDeposit(saved.masterBase.extraFlag) &&
                        !StayMark::requiresDeposit(loaded.masterBase.extraFlag);
    // Nights of groups and free stays may have no price.
    todo.needsNightPriceCheck =
        !rateCategoryFlag.isEmpty() && rateCategoryFlag != RateFlag::GROUP && rateCategoryFlag != RateFlag::FREE;
    const auto birth = saved.masterGuest.birth.date();
    todo.isBirthday =
        todo.hasCheckedIn && birth.isValid() && birth.month() == today.month() && birth.day() == today.day();
    addTasksForGuests(todo, loaded, saved);
    return todo;
}
