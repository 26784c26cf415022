#include "hotel/stay/stay_desk.h"

#include "base/rows.h"
#include "base/text/language.h"
#include "hotel/calls/common_service.h"
#include "hotel/calls/send_once.h"
#include "hotel/reservation/blocks.h"
#include "hotel/staff/session.h"
#include "hotel/stay/registered_guests.h"
#include "hotel/stay/stay_lists.h"
#include "hotel/stay/stay_period.h"
#include "hotel/stay/stay_service.h"

// Saves stays and reservations so that no guest is checked in twice and no room is reserved twice, even if a reply gets
// lost.
//
// SendOnce sends these requests. If the reply to an earlier attempt got lost, it first searches the server for the
// record, with `findResultOnServer` or `fetchSimilarRecords`. If the record is there, `updateRecordOfEarlierAttempt`
// applies the user's edits to it. `send` only creates it if it isn't there. All handlers belong to the session: none is
// called after a logout.

namespace {

bool isSamePerson(const FMasterDto &a, const FMasterDto &b)
{
    const auto &one = a.masterGuest, &other = b.masterGuest;
    return one.name == other.name && one.idCode == other.idCode && one.idNo == other.idNo;
}

// Copies the id, the creator and the times of the server's record into the edited one. A save then updates the existing
// record instead of creating another. The assignment only copies the fields of the base class OperationInfo.
void copyServerMetadata(OperationInfo &edited, const OperationInfo &existing) { edited = existing; }

// Does the same for all parts of a stay, and copies the fields that the server has changed during the check-in.
void copyStayMetadataAndStatus(FMasterDto &edited, const FMasterDto &existing)
{
    auto &base = edited.masterBase;
    const auto &existingBase = existing.masterBase;
    // A guest who has checked in meanwhile must not become reserved again.
    if (base.sta == StaySta::RESERVED && existingBase.sta == StaySta::IN_HOUSE) {
        base.sta = existingBase.sta;
        base.arr = existingBase.arr;
    }
    if (base.isNew()) { // the server has filled in these fields when it created the stay
        base.masterId = existingBase.masterId;
        base.rsvSrcId = existingBase.rsvSrcId;
        base.bizDate = existingBase.bizDate;
        base.extraFlag = existingBase.extraFlag;
    }
    copyServerMetadata(edited.masterBase, existing.masterBase);
    copyServerMetadata(edited.masterGuest, existing.masterGuest);
    copyServerMetadata(edited.masterSub, existing.masterSub);
    edited.masterStalog = existing.masterStalog;
}

// Gives the guests in `stay` the ids of the guests that the server has. Used if an earlier attempt has already saved
// the stay, so that the next save updates the guests instead of creating duplicates.
FMasterDto assignServerGuestIds(const FMasterDto &existing, FMasterDto stay)
{
    copyStayMetadataAndStatus(stay, existing);
    QList<FMasterDto> unmatched;
    for (const auto &known : existing.masterLiveList) {
        if (auto *guest = StayDesk::findGuestInStay(stay, known.masterBase.id))
            copyStayMetadataAndStatus(*guest, known);
        else
            unmatched << known;
    }
    const auto matchNewSharers = [&](bool (*isMatch)(const FMasterDto &known, const FMasterDto &sharer)) {
        for (auto &sharer : stay.masterLiveList) {
            if (!sharer.isNew())
                continue;
            const auto match = std::find_if(unmatched.begin(), unmatched.end(),
                                            [&](const FMasterDto &known) { return isMatch(known, sharer); });
            if (match == unmatched.end())
                continue;
            copyStayMetadataAndStatus(sharer, *match);
            unmatched.erase(match);
        }
    };
    matchNewSharers(isSamePerson);
    // If a new guest has no match, the user has changed the name since the earlier attempt. Such guests are matched
    // with the remaining ones in their order.
    const auto acceptAnySharer = [](const FMasterDto &, const FMasterDto &) { return true; };
    matchNewSharers(acceptAnySharer);
    return stay;
}

// Marks faults in their `extendedData` if a colleague has saved the stay at the same time. retryAfterConflict() then
// tries again.
const QString faultConflictFlagKey("isConflict");

// Returns time and user of the latest change to the stay, one of its guests or one of its blocks.
OperationInfo latestChangeTimeAndUser(const FMasterDto &stay)
{
    // Only the fields of the base class OperationInfo are copied.
    QList<OperationInfo> changes(stay.rsvSrcList.begin(), stay.rsvSrcList.end());
    for (const auto &guest : QList<FMasterDto>{stay} + stay.masterLiveList)
        changes += {guest.masterBase, guest.masterGuest, guest.masterSub};
    return *std::ranges::max_element(changes, {}, &OperationInfo::modifyDatetime);
}

bool hasColleagueSavedSince(const OperationInfo &sentChange, const FMasterDto &current)
{
    const auto latestChange = latestChangeTimeAndUser(current);
    return latestChange.modifyDatetime > sentChange.modifyDatetime && UserManager::isColleague(latestChange.modifyUser);
}

// Finds out whether a colleague has saved the stay after `sentChange`. If so, replaces the technical `fault` by a text
// for the user. If the latest change is by the user's own account, keeps the fault: the server may have processed a
// part of the request before the error.
void reportConflictOrFault(Num stayId, const OperationInfo &sentChange, const Fault &fault,
                           const Callback<Fault> &failed)
{
    const auto reportCause = [=](const std::optional<FMasterDto> &current) {
        if (!current || !hasColleagueSavedSince(sentChange, *current))
            return failed(fault);
        auto conflict = Fault::createLocalBusinessFault(Language::text("saved_at_same_moment"));
        conflict.extendedData[faultConflictFlagKey] = true;
        failed(conflict);
    };
    const auto reportFault = [=](const Fault &) { failed(fault); };
    auto *login = UserManager::sessionContext();
    StayDesk::load(stayId, {login, reportCause}, {login, reportFault});
}

// Returns a fault handler for a request that sends the existing `stay`. The server refuses the request with a technical
// error if a colleague has saved the stay since it was loaded.
Callback<Fault> makeFaultHandlerWithConflictCheck(const FMasterDto &stay, const Callback<Fault> &failed)
{
    const bool canHaveConflict = !stay.isNew();
    if (!canHaveConflict || !failed) // without `failed`, the program shows its general error message
        return failed;
    const auto handleFault = [failed, id = stay.masterBase.id,
                              sentChange = latestChangeTimeAndUser(stay)](const Fault &fault) {
        if (fault.kind == Fault::UnexpectedServerError)
            reportConflictOrFault(id, sentChange, fault, failed);
        else
            failed(fault);
    };
    return {UserManager::sessionContext(), handleFault};
}

void updateStay(const FMasterDto &stay, const Callback<FMasterDto> &saved, const Callback<Fault> &failed)
{
    FMasterFacadeService::updateMaster(stay, saved, makeFaultHandlerWithConflictCheck(stay, failed));
}

void updateCheckedInStay(const FMasterDto &stay, const FMasterDto &existing, const Callback<FMasterDto> &saved,
                         const Callback<Fault> &failed)
{
    updateStay(assignServerGuestIds(existing, stay), saved, failed);
}

// `subject` identifies the record that the request creates or changes. It is also the `key`, which identifies the
// content of the request. If the same record can have several requests, the caller adds to the `key`, for example the
// new sharers. `text` describes the request to the user.
PendingRequest makePendingStayRequest(const QString &subject, const FMasterDto &stay, const QString &text)
{
    PendingRequest request;
    request.subject = request.key = subject;
    request.text = text;
    request.what = QVariant::fromValue(stay);
    return request;
}

using FoundStayCallback = Callback<std::optional<FMasterDto>>;

// Finds the stay of the guests who are now in the room. Returns it only if `isExpected` accepts it.
template <class Test>
void fetchMatchingStayInRoom(const QString &rmno, Test isExpected, const FoundStayCallback &found,
                             const Callback<Fault> &failed)
{
    CRSQueryDto room;
    room.rmno = rmno;
    room.sta = StaySta::IN_HOUSE;
    const auto reportIfExpected = [=](const std::optional<FMasterDto> &existing) {
        found(existing && isExpected(*existing) ? existing : std::nullopt);
    };
    FMasterFacadeService::findMasterBaseInHotel(room, {UserManager::sessionContext(), reportIfExpected}, failed);
}

// Whether `existing` is the stay that the check-in `sent` has created. For a reserved room, compares ids, because the
// stay may still have the name of the person who has booked it.
bool isStayMatchingCheckInRequest(const FMasterDto &existing, const PendingRequest &sent)
{
    const auto guest = toRecord<FMasterDto>(sent.what);
    const auto reservedRoom = value(guest.value, "reservedRoom"); // from checkInToRoomBookedByOther()
    // A quick check-in has no name yet, so a colleague's stay in the same room would look the same.
    if (!reservedRoom.isValid())
        return isSamePerson(existing, guest) && sent.mayUserHaveCreatedRow(QVariant::fromValue(existing));
    const auto room = toRecord<ResrvListDto>(reservedRoom);
    const auto &base = existing.masterBase;
    const bool hadOwnStay = room.id > 0; // only a reserved room with a number has one
    if (hadOwnStay)
        return base.id == room.id;
    return room.rsvId > 0 && base.rsvId == room.rsvId; // only the reservation was known
}

QString checkInRequestSubject(const FMasterDto &stay)
{
    return SubjectPrefix::CheckInRequests + stay.localId().toString();
}

SendOnce<FMasterDto> makeCheckInRequest(const FMasterDto &stay)
{
    const HotelIds currentHotel;
    return {.request = makePendingStayRequest(checkInRequestSubject(stay), stay, stay.roomAndGuestName()),
            .send = std::bind_front(FMasterFacadeService::saveWalkIn.forHotel(currentHotel), stay),
            .findResultOnServer = StayDesk::fetchStayAfterLostReply,
            .updateRecordOfEarlierAttempt = std::bind_front(updateCheckedInStay, stay)};
}

QString newSharersRequestSubject(const FMasterDto &stay)
{
    return SubjectPrefix::NewSharerRequests + stay.masterBase.id.toString();
}

QList<FMasterDto> unsavedSharers(const FMasterDto &stay)
{
    auto sharers = stay.masterLiveList;
    sharers.removeIf([](const FMasterDto &sharer) { return !sharer.isNew(); });
    return sharers;
}

// Returns the request for a save that adds sharers. In the request, the existing guests have their data from before the
// save. If the reply gets lost, a comparison with the server's stay then shows who has just checked in, and must still
// be reported to the police, for example.
//
// The text of the request names the new guests. If the save also checks in reserved guests (`isCheckIn`), it names
// them, too.
PendingRequest makePendingNewSharersRequest(const FMasterDto &stay, const FMasterDto &before, bool isCheckIn)
{
    auto stored = stay;
    const auto restoreGuestData = [&](FMasterDto &guest) {
        const auto *known = StayDesk::findGuestInStay(before, guest.masterBase.id);
        if (known && !guest.isNew())
            guest.masterGuest = known->masterGuest;
    };
    restoreGuestData(stored);
    std::ranges::for_each(stored.masterLiveList, restoreGuestData);

    QStringList names;
    const auto addNameOfArrivingGuest = [&](const FMasterDto &guest, const FMasterDto &storedGuest) {
        // Rooms can be checked in before their guests are known. Then the guest had no name before this save.
        const bool isNewInRoom = guest.isNew() || storedGuest.masterGuest.name.isEmpty();
        const bool isCheckedInNow = isCheckIn && guest.masterBase.sta == StaySta::RESERVED;
        if (isNewInRoom || isCheckedInNow)
            names << guest.masterGuest.name;
    };
    addNameOfArrivingGuest(stay, stored);
    for (qsizetype i = 0; i < stay.masterLiveList.size(); ++i)
        addNameOfArrivingGuest(stay.masterLiveList[i], stored.masterLiveList[i]);
    auto request =
        makePendingStayRequest(newSharersRequestSubject(stay), stored, stay.masterBase.rmno + u' ' + names.join(u", "));
    for (const auto &sharer : unsavedSharers(stay))
        request.key += ' ' + sharer.localId().toString();
    return request;
}

using SaveStayFunction =
    std::function<void(const FMasterDto &stay, const Callback<FMasterDto> &saved, const Callback<Fault> &failed)>;

// Returns a handler for the reply to a request that saves guests. The handler sends a second request, `followUp`, and
// then calls `finished`. Without a `followUp`, returns `finished`.
//
// If the server certainly hasn't processed `followUp`, `refused` reports this directly to the caller. `failed` belongs
// to SendOnce, which would mark the first request as refused. The next attempt would then create its guests again.
Callback<FMasterDto> makeReplyHandlerWithFollowUp(const SaveStayFunction &followUp,
                                                  const Callback<FMasterDto> &finished, const Callback<Fault> &failed,
                                                  const Callback<Fault> &refused)
{
    if (!followUp)
        return finished;
    auto *login = UserManager::sessionContext();
    const auto handleFault = [=](const Fault &fault) {
        if (PendingRequest::isCertainlyNotProcessed(fault))
            refused(fault);
        else
            failed(fault);
    };
    const Callback<Fault> followUpFailed{login, handleFault};
    return {login, [=](const FMasterDto &existing) { followUp(existing, finished, followUpFailed); }};
}

// Completes a check-in that the server has processed, and then calls `completed`.
using CompleteCheckInFunction = std::function<void(const FMasterDto &existing, const Callback<FMasterDto> &completed,
                                                   const Callback<Fault> &failed)>;

// Searches the server for a check-in whose reply got lost. If it is found, also sends the requests that follow it.
void fetchStayAndCompleteCheckIn(const CompleteCheckInFunction &complete, const PendingRequest &sent,
                                 const FoundStayCallback &found, const Callback<Fault> &failed)
{
    auto *login = UserManager::sessionContext();
    const Callback<FMasterDto> reportCompleted{login, [found](const FMasterDto &stay) { found(stay); }};
    const auto completeIfFound = [=](const std::optional<FMasterDto> &existing) {
        if (existing)
            complete(*existing, reportCompleted, failed);
        else
            found({});
    };
    StayDesk::fetchStayAfterLostReply(sent, {login, completeIfFound}, failed);
}

// Saves a stay with `change`, and makes sure that new sharers are created only once, even if a reply gets lost. If the
// stay has no new sharers, simply calls `change`, because changes to existing guests may be repeated. `followUp` is an
// optional second request, such as the check-in. It is sent after `change`. If an earlier attempt has already created
// the sharers, only `followUp` is sent.
void saveWithoutDuplicatingSharers(const FMasterDto &stay, const FMasterDto &before, const SaveStayFunction &change,
                                   const SaveStayFunction &followUp, const Callback<FMasterDto> &saved,
                                   const Callback<Fault> &failed)
{
    const auto send = [=](const Callback<FMasterDto> &requestDone, const Callback<Fault> &requestFailed) {
        const auto &followUpRefused = failed; // reports to the caller, and not to SendOnce
        const auto handleReply = makeReplyHandlerWithFollowUp(followUp, requestDone, requestFailed, followUpRefused);
        change(stay, handleReply, requestFailed);
    };
    if (unsavedSharers(stay).isEmpty())
        return send(saved, failed);
    const CompleteCheckInFunction sendFollowUp = [=](const FMasterDto &existing, const Callback<FMasterDto> &completed,
                                                     const Callback<Fault> &followUpFailed) {
        const auto continueAfterSave = makeReplyHandlerWithFollowUp(followUp, completed, followUpFailed, failed);
        continueAfterSave(existing);
    };
    const bool isCheckIn = bool(followUp);
    const SendOnce<FMasterDto> saveOnce{.request = makePendingNewSharersRequest(stay, before, isCheckIn),
                                        .send = send,
                                        .findResultOnServer =
                                            std::bind_front(fetchStayAndCompleteCheckIn, sendFollowUp),
                                        .updateRecordOfEarlierAttempt = std::bind_front(updateCheckedInStay, stay)};
    saveOnce(saved, failed);
}

// Returns the subject that identifies the request to create `stay`. After a lost reply, the user may have closed the
// form and entered the same data in a new one. So if a request for the same record is still pending, returns the
// subject of that request. Then the record isn't created twice.
template <class Test>
QString pendingOrNewRequestSubject(const QString &prefix, const FMasterDto &stay, Test isSame)
{
    for (const auto &sent : PendingRequest::all()) {
        const bool isPendingOfSameKind = !sent.isDone && sent.subject.startsWith(prefix);
        const auto sentStay = toRecord<FMasterDto>(sent.what);
        const bool isSameArrivalDay = sentStay.masterBase.arr.date() == stay.masterBase.arr.date();
        if (isPendingOfSameKind && isSameArrivalDay && isSame(sentStay, stay))
            return sent.subject;
    }
    return prefix + stay.localId().toString();
}

bool isSameReservation(const FMasterDto &a, const FMasterDto &b)
{
    return isSamePerson(a, b) && a.masterGuest.mobile == b.masterGuest.mobile &&
           std::ranges::equal(a.rsvSrcList, b.rsvSrcList, [](const RsvSrc &a, const RsvSrc &b) {
               return a.rmtype == b.rmtype && a.rmnum == b.rmnum;
           });
}

// Fetches the reservations under the same guest name.
void fetchReservationsByName(const PendingRequest &sent, const Callback<QVariantList> &reservations,
                             const Callback<Fault> &failed)
{
    MasterQueryDto query;
    query.sta = StaySta::RESERVED;
    query.gname = toRecord<FMasterDto>(sent.what).masterGuest.name;
    const auto returnReservations = [=](const Container &answer) {
        // The list also contains the rooms of each reservation, which have an id of their own. The id of the
        // reservation is in the field "accnt".
        reservations(copyFieldToIdOfRows(filterRows(answer.results, FrontDesk::isWholeReservationRow), "accnt"));
    };
    constexpr int firstPage = 1, allRows = 0;
    FMasterFacadeService::listReserve1WithBusyCursor(query, firstPage, allRows,
                                                     StayLists::serverListNumber(StayLists::Reservations), {},
                                                     {UserManager::sessionContext(), returnReservations}, failed);
}

void fetchReservationMatchingRequest(const PendingRequest &sent, const QVariant &row, const FoundStayCallback &found,
                                     const Callback<Fault> &failed)
{
    const auto reportIfSame = [=, stay = toRecord<FMasterDto>(sent.what)](const std::optional<FMasterDto> &existing) {
        found(existing && isSameReservation(*existing, stay) ? existing : std::nullopt);
    };
    FMasterFacadeService::findByMasterId(value(row, "id").toDouble(), {UserManager::sessionContext(), reportIfSame},
                                         failed);
}

// Gives the reservation in the form, which is still new, the ids of the server's records. Used if an earlier attempt
// has already created the reservation, so that the next save updates it. Also works for house accounts.
FMasterDto assignServerReservationIds(const FMasterDto &existing, FMasterDto stay)
{
    copyStayMetadataAndStatus(stay, existing);
    stay.masterBase.rsvId = existing.masterBase.rsvId;
    stay.masterBase.rsvNo = existing.masterBase.rsvNo;
    // The blocks are matched by their order.
    for (qsizetype i = 0; i < std::min(stay.rsvSrcList.size(), existing.rsvSrcList.size()); ++i) {
        copyServerMetadata(stay.rsvSrcList[i], existing.rsvSrcList[i]);
        stay.rsvSrcList[i].accnt = existing.rsvSrcList[i].accnt;
    }
    return stay;
}

void fetchHouseAccounts(const PendingRequest &, const Callback<QVariantList> &accounts, const Callback<Fault> &failed)
{
    FCommonFacadeService::listBySyslistMeta("list_hmaster_f", {}, accounts, failed);
}

bool isSameHouseAccount(const FMasterDto &a, const FMasterDto &b) { return a.masterGuest.name == b.masterGuest.name; }

void fetchHouseAccountMatchingRequest(const PendingRequest &sent, const QVariant &row, const FoundStayCallback &found,
                                      const Callback<Fault> &failed)
{
    const auto reportIfSame = [=, account = toRecord<FMasterDto>(sent.what)](const auto &existing) {
        found(existing && isSameHouseAccount(*existing, account) ? existing : std::nullopt);
    };
    FMasterFacadeService::findByMasterId(value(row, "id").toDouble(), {UserManager::sessionContext(), reportIfSame},
                                         failed);
}

void updateHouseAccount(const FMasterDto &account, const Callback<FMasterDto> &saved, const Callback<Fault> &failed)
{
    FMasterFacadeService::updateHMaster(account, saved, failed);
}

// The beginnings of PendingRequest::subject that only this file uses. The others are in SubjectPrefix.
constexpr auto newReservationSubjectPrefix = "reservation ", blocksSubjectPrefix = "blocks ",
               houseAccountSubjectPrefix = "house account ";

SendOnce<FMasterDto> makeHouseAccountRequest(const FMasterDto &account)
{
    const auto subject = pendingOrNewRequestSubject(houseAccountSubjectPrefix, account, isSameHouseAccount);
    const auto updateCreatedAccount = [account](const FMasterDto &existing, const Callback<FMasterDto> &done,
                                                const Callback<Fault> &failed) {
        updateHouseAccount(assignServerReservationIds(existing, account), done, failed);
    };
    const HotelIds currentHotel;
    return {.request = makePendingStayRequest(subject, account, account.roomAndGuestName()),
            .send = std::bind_front(FMasterFacadeService::saveHMaster.forHotel(currentHotel), account),
            .updateRecordOfEarlierAttempt = updateCreatedAccount,
            .fetchSimilarRecords = fetchHouseAccounts,
            .matchRowWithRequest = fetchHouseAccountMatchingRequest};
}

QList<RsvSrc> unsavedBlocks(const FMasterDto &reservation)
{
    auto blocks = reservation.rsvSrcList;
    blocks.removeIf([](const RsvSrc &block) { return !block.isNew(); });
    return blocks;
}

// Returns the blocks that the server has created from the new blocks in `sent`. Returns nothing if one is missing.
std::optional<QList<RsvSrc>> findCreatedBlocks(const FMasterDto &sent, const FMasterDto &existing)
{
    auto unmatched = existing.rsvSrcList;
    unmatched.removeIf([&](const RsvSrc &block) {
        return std::any_of(sent.rsvSrcList.begin(), sent.rsvSrcList.end(),
                           [&](const RsvSrc &known) { return known.id == block.id; });
    });
    QList<RsvSrc> created;
    for (const auto &block : unsavedBlocks(sent)) {
        const auto isSameBlock = [&](const RsvSrc &other) {
            const bool hasSameDays = other.rsvArrDate.date() == block.rsvArrDate.date() &&
                                     other.rsvDepDate.date() == block.rsvDepDate.date();
            // `rmnum` doesn't count rooms that have got a guest or a number since.
            const int roomCount = other.rmnum + countBlockRoomsWithGuestOrNumber(existing, other);
            return other.rmtype == block.rmtype && other.ratecode == block.ratecode && hasSameDays &&
                   roomCount == block.rmnum;
        };
        const auto same = std::find_if(unmatched.begin(), unmatched.end(), isSameBlock);
        if (same == unmatched.end())
            return {};
        created.append(*same);
        unmatched.erase(same);
    }
    return created;
}

void fetchReservationIfBlocksCreated(const PendingRequest &sent, const FoundStayCallback &found,
                                     const Callback<Fault> &failed)
{
    const auto reservation = toRecord<FMasterDto>(sent.what);
    const auto reportIfCreated = [=](const std::optional<FMasterDto> &existing) {
        found(existing && findCreatedBlocks(reservation, *existing) ? existing : std::nullopt);
    };
    FMasterFacadeService::findByMasterId(reservation.masterBase.id, {UserManager::sessionContext(), reportIfCreated},
                                         failed);
}

// Only searches for the result of an earlier request, so it needs no `request` and no `send`.
const SendOnce<FMasterDto> newReservationFinder{.fetchSimilarRecords = fetchReservationsByName,
                                                .matchRowWithRequest = fetchReservationMatchingRequest};

// After a restart, the program uses these handlers to check requests whose replies got lost. Their constructor
// registers them. These requests don't change the balance of an account.
const LostRequestHandler lostReservationRequestHandlers[]{
    {newReservationSubjectPrefix, LostRequestHandler::NoAccount, newReservationFinder},
    {blocksSubjectPrefix, LostRequestHandler::NoAccount,
     SendOnce<FMasterDto>{.findResultOnServer = fetchReservationIfBlocksCreated}},
    {houseAccountSubjectPrefix, LostRequestHandler::NoAccount,
     SendOnce<FMasterDto>{.fetchSimilarRecords = fetchHouseAccounts,
                          .matchRowWithRequest = fetchHouseAccountMatchingRequest}},
};

// Gives the new blocks of the reservation the ids of those that the server has already created, so that the next save
// updates them.
FMasterDto assignCreatedBlockIds(FMasterDto reservation, QList<RsvSrc> created)
{
    // The merge with the server's reservation has already added the created blocks. They would be duplicates.
    reservation.rsvSrcList.removeIf([&](const RsvSrc &block) {
        return std::any_of(created.begin(), created.end(), [&](const RsvSrc &other) { return other.id == block.id; });
    });
    const auto matchNewBlocks = [&](bool (*isMatch)(const RsvSrc &known, const RsvSrc &block)) {
        for (auto &block : reservation.rsvSrcList) {
            if (!block.isNew())
                continue;
            const auto match = std::find_if(created.begin(), created.end(),
                                            [&](const RsvSrc &known) { return isMatch(known, block); });
            if (match == created.end())
                continue;
            copyServerMetadata(block, *match);
            block.accnt = match->accnt;
            created.erase(match);
        }
    };
    matchNewBlocks([](const RsvSrc &known, const RsvSrc &block) { return known.rmtype == block.rmtype; });
    // If a block has no match, the user has changed its room type since.
    const auto acceptAnyBlock = [](const RsvSrc &, const RsvSrc &) { return true; };
    matchNewBlocks(acceptAnyBlock);
    return reservation;
}

const QString alwaysF("F"); // last argument of saveReserve() and updateReserve()

// Makes sure that new blocks are created only once. Changes to existing blocks may be repeated.
void updateReservation(const FMasterDto &stay, const Callback<FMasterDto> &saved, const Callback<Fault> &failed)
{
    const auto sendUpdate = [stay](const Callback<FMasterDto> &requestDone, const Callback<Fault> &requestFailed) {
        FMasterFacadeService::updateReserve(stay, alwaysF, requestDone,
                                            makeFaultHandlerWithConflictCheck(stay, requestFailed));
    };
    if (unsavedBlocks(stay).isEmpty())
        return sendUpdate(saved, failed);
    const auto subject = blocksSubjectPrefix + stay.masterBase.id.toString();
    auto request = makePendingStayRequest(subject, stay, stay.roomAndGuestName());
    request.key += ' ' + stay.localId().toString(); // identifies the form in which the blocks were entered
    const auto updateCreatedBlocks = [=](const FMasterDto &existing, const Callback<FMasterDto> &updated,
                                         const Callback<Fault> &updateFailed) {
        auto stayWithBlockIds = stay;
        if (const auto earlier = PendingRequest::find(subject)) {
            const auto created = findCreatedBlocks(toRecord<FMasterDto>(earlier->what), existing);
            stayWithBlockIds = assignCreatedBlockIds(stay, created.value_or(QList<RsvSrc>()));
            earlier->deleteFromStore(); // otherwise, updateReservation() would search for its blocks again
        }
        updateReservation(stayWithBlockIds, updated, updateFailed);
    };
    const SendOnce<FMasterDto> saveOnce{.request = request,
                                        .send = sendUpdate,
                                        .findResultOnServer = fetchReservationIfBlocksCreated,
                                        .updateRecordOfEarlierAttempt = updateCreatedBlocks};
    saveOnce(saved, failed);
}

// Reserves the rooms that were selected on the room board, except for those whose block the user has deleted.
void createReservation(const FMasterDto &stay, const Callback<FMasterDto> &saved, const Callback<Fault> &failed)
{
    const bool areRoomsSelected = stay.value.isValid(); // a new reservation only gets a value from the room board
    if (!areRoomsSelected)
        return FMasterFacadeService::saveReserve(stay, alwaysF, saved, failed);
    QString rooms;
    const auto selectedRooms = value(stay.value, "rmtypeMap").toMap(); // room numbers, such as "101,102", by room type
    for (const auto &block : stay.rsvSrcList)
        if (selectedRooms.contains(block.rmtype))
            rooms += selectedRooms[block.rmtype].toString() + u',';
    FMasterFacadeService::saveReserveFixedRmnos(stay, rooms, saved, failed);
}

void saveEditsToCreatedReservation(const FMasterDto &stay, const FMasterDto &existing,
                                   const Callback<FMasterDto> &saved, const Callback<Fault> &failed)
{
    updateReservation(assignServerReservationIds(existing, stay), saved, failed);
}

void saveReservation(const FMasterDto &stay, const Callback<FMasterDto> &saved, const Callback<Fault> &failed)
{
    if (!stay.isNew())
        return updateReservation(stay, saved, failed);
    const auto subject = pendingOrNewRequestSubject(newReservationSubjectPrefix, stay, isSameReservation);
    const SendOnce<FMasterDto> createOnce{.request = makePendingStayRequest(subject, stay, stay.roomAndGuestName()),
                                          .send = std::bind_front(createReservation, stay),
                                          .updateRecordOfEarlierAttempt =
                                              std::bind_front(saveEditsToCreatedReservation, stay),
                                          .fetchSimilarRecords = fetchReservationsByName,
                                          .matchRowWithRequest = fetchReservationMatchingRequest};
    createOnce(saved, failed);
}

} // namespace

// Returns a reply handler for a check-in. If the reply contains no stay, calls `failed` with a server fault, which
// makes SendOnce search the server for the stay.
static FoundStayCallback makeCheckInReplyHandler(const Callback<FMasterDto> &done, const Callback<Fault> &failed)
{
    const auto handleReply = [=](const std::optional<FMasterDto> &existing) {
        if (existing)
            return done(*existing);
        Fault fault;
        fault.kind = Fault::UnexpectedServerError;
        fault.faultString = Language::text("data_error");
        failed(fault);
    };
    return {UserManager::sessionContext(), handleReply};
}

namespace {

struct QuickCheckInRequest
{
    FMasterDto stay;
    Callback<FMasterDto> done;
    Callback<Fault> failed;
};

// The stay that is returned after a quick check-in: the complete one from the server, or the sent one with its new id.
enum class ReturnedStay { FromServer, AsSent };

// Sends all stays with one call.
void sendQuickCheckIns(const QList<QuickCheckInRequest> &requests, ReturnedStay returned)
{
    QList<FMasterDto> stays;
    for (const auto &request : requests)
        stays << request.stay;
    const auto finishAll = [=](const QList<ResrvListDto> &rooms) {
        for (const auto &request : requests) {
            const auto reply = makeCheckInReplyHandler(request.done, request.failed);
            const auto room = std::ranges::find(rooms, request.stay.masterBase.rmno, &ResrvListDto::rmno);
            if (room == rooms.end()) {
                reply(std::nullopt); // calls `failed`
            } else if (returned == ReturnedStay::FromServer) {
                StayDesk::load(room->id, reply, request.failed);
            } else {
                auto stay = request.stay;
                stay.masterBase.id = room->id;
                reply(stay);
            }
        }
    };
    const auto failAll = [=](const Fault &fault) {
        for (const auto &request : requests)
            request.failed(fault);
    };
    auto *login = UserManager::sessionContext();
    FMasterFacadeService::quickCheckIn(stays, {login, finishAll}, {login, failAll});
}

// Checks in all new stays with one request. It doesn't contain stays that were already sent before, because the program
// first searches the server for these.
void quickCheckIn(const QList<SendOnce<FMasterDto>> &walkIns, ReturnedStay returned, const Callback<FMasterDto> &saved,
                  const Callback<Fault> &failed)
{
    // For a stay that wasn't sent before, SendOnce calls its `send` function at once. This only adds the stay to the
    // list, so that one request contains all stays. If `send` is called later, for example to try again, the stay is
    // sent alone.
    struct CollectedRequests
    {
        QList<QuickCheckInRequest> requests;
        bool isComplete = false;
    };
    const auto collected = std::make_shared<CollectedRequests>();
    for (auto checkInRequest : walkIns) {
        checkInRequest.send = [=, stay = toRecord<FMasterDto>(checkInRequest.request.what)](
                                  const Callback<FMasterDto> &requestDone, const Callback<Fault> &requestFailed) {
            const QuickCheckInRequest request{stay, requestDone, requestFailed};
            if (collected->isComplete)
                sendQuickCheckIns({request}, returned);
            else
                collected->requests.append(request);
        };
        checkInRequest(saved, failed);
    }
    collected->isComplete = true;
    const auto requests = std::exchange(collected->requests, {});
    if (!requests.isEmpty())
        sendQuickCheckIns(requests, returned);
}

} // namespace

bool StayDesk::wasCheckInSent(const FMasterDto &stay)
{
    if (stay.isNew())
        return PendingRequest::find(checkInRequestSubject(stay)).has_value();
    const auto sent = PendingRequest::find(newSharersRequestSubject(stay));
    if (!sent)
        return false;
    const auto sentSerials = sent->key.split(u' '); // makePendingNewSharersRequest() has added them to the key
    return std::ranges::any_of(unsavedSharers(stay), [&](const FMasterDto &sharer) {
        return sentSerials.contains(sharer.localId().toString());
    });
}

void StayDesk::checkInRegisteredGuests(const FMasterDto &stay, const Callback<FMasterDto> &saved,
                                       const Callback<Fault> &failed)
{
    quickCheckIn({makeCheckInRequest(stay)}, ReturnedStay::FromServer, saved, failed);
}

void StayDesk::checkInSeveralRooms(const QList<FMasterDto> &rooms, const Callback<FMasterDto> &saved,
                                   const Callback<Fault> &failed)
{
    QList<SendOnce<FMasterDto>> walkIns;
    for (const auto &stay : rooms) {
        auto checkInRequest = makeCheckInRequest(stay);
        // If the reply gets lost and the user checks in the room again, the form creates a new stay with another serial
        // number. So the request is identified by the room number instead.
        checkInRequest.request.subject = SubjectPrefix::CheckInRequests + stay.masterBase.rmno;
        const auto updateIfSameGuest = [stay](const FMasterDto &existing, const Callback<FMasterDto> &updated,
                                              const Callback<Fault> &updateFailed) {
            if (isSamePerson(existing, stay))
                updateCheckedInStay(stay, existing, updated, updateFailed);
            else
                updated(existing); // the room is already taken by the guest of the earlier attempt, who remains
        };
        checkInRequest.updateRecordOfEarlierAttempt = updateIfSameGuest;
        walkIns << checkInRequest;
    }
    quickCheckIn(walkIns, ReturnedStay::AsSent, saved, failed); // the caller only needs the new ids
}

void StayDesk::checkInToRoomBookedByOther(FMasterDto guest, const ResrvListDto &room, const QString &booker,
                                          const ReplaceBookerDataFunction &saveGuest, const Callback<FMasterDto> &saved,
                                          const Callback<Fault> &failed)
{
    auto *login = UserManager::sessionContext();
    // Stored with the request, to find its result after a lost reply.
    guest.value = QVariantMap{{"reservedRoom", QVariant::fromValue(room)}, {"booker", booker}};
    guest.valueMap = room.valueMap;
    auto checkInRequest = makeCheckInRequest(guest);
    checkInRequest.send = [=](const Callback<FMasterDto> &requestDone, const Callback<Fault> &requestFailed) {
        const auto saveGuestData = [=](const FMasterDto &checkedIn) { saveGuest(checkedIn, requestDone); };
        FMasterFacadeService::arrangeAndCheckIn({room}, makeCheckInReplyHandler({login, saveGuestData}, requestFailed),
                                                requestFailed);
    };
    const CompleteCheckInFunction saveGuestOfExistingStay =
        [saveGuest](const FMasterDto &existing, const Callback<FMasterDto> &completed, const Callback<Fault> &) {
            saveGuest(existing, completed);
        };
    checkInRequest.findResultOnServer = std::bind_front(fetchStayAndCompleteCheckIn, saveGuestOfExistingStay);
    // `findResultOnServer` has already saved the guest's data.
    checkInRequest.updateRecordOfEarlierAttempt = [](const FMasterDto &existing, const Callback<FMasterDto> &updated,
                                                     const Callback<Fault> &) { updated(existing); };
    checkInRequest(saved, failed);
}

std::optional<QString> StayDesk::readStoredBookerName(const FMasterDto &sentGuest)
{
    const auto booker = value(sentGuest.value, "booker");
    return booker.isValid() ? std::optional(booker.toString()) : std::nullopt;
}

// Whether the server's stay has all new sharers of the stay that was sent.
static bool hasAllNewSharers(const FMasterDto &existing, const FMasterDto &sent)
{
    const auto isSaved = [&](const FMasterDto &newSharer) {
        return std::ranges::any_of(existing.masterLiveList, [&](const FMasterDto &other) {
            const bool wasThereBefore = StayDesk::findGuestInStay(sent, other.masterBase.id);
            return !wasThereBefore && isSamePerson(other, newSharer);
        });
    };
    return std::ranges::all_of(unsavedSharers(sent), isSaved);
}

void StayDesk::fetchStayAfterLostReply(const PendingRequest &sent, const Callback<std::optional<FMasterDto>> &found,
                                       const Callback<Fault> &failed)
{
    const auto stay = toRecord<FMasterDto>(sent.what);
    if (stay.isNew()) {
        const auto isCreatedStay = [sent](const FMasterDto &existing) {
            return isStayMatchingCheckInRequest(existing, sent);
        };
        return fetchMatchingStayInRoom(stay.masterBase.rmno, isCreatedStay, found, failed);
    }
    const auto reportIfSharersAdded = [=](const std::optional<FMasterDto> &existing) {
        found(existing && hasAllNewSharers(*existing, stay) ? existing : std::nullopt);
    };
    FMasterFacadeService::findByMasterId(stay.masterBase.id, {UserManager::sessionContext(), reportIfSharersAdded},
                                         failed);
}

void StayDesk::fetchAlreadyCheckedInStay(const FMasterDto &edited,
                                         const Callback<std::optional<FMasterDto>, FMasterDto> &found,
                                         const Callback<Fault> &failed)
{
    const auto sent = edited.isNew() ? PendingRequest::find(checkInRequestSubject(edited)) : std::nullopt;
    const bool isCheckedInWithoutReply = sent && sent->isDone && sent->wasFoundOnServer();
    if (!isCheckedInWithoutReply)
        return found({}, edited);
    const auto booker = readStoredBookerName(toRecord<FMasterDto>(sent->what));
    const auto returnEdits = [=](const std::optional<FMasterDto> &existing) {
        if (!existing)
            return found({}, edited);
        found(existing, booker ? RegisteredGuests::replaceBookerData(*existing, edited, *booker)
                               : assignServerGuestIds(*existing, edited));
    };
    fetchStayAfterLostReply(*sent, {UserManager::sessionContext(), returnEdits}, failed);
}

void StayDesk::fetchSavedVersion(const FMasterDto &edited, const Callback<std::optional<FMasterDto>> &found)
{
    if (!edited.isNew())
        return load(edited.masterBase.id, found);
    const auto sent = PendingRequest::find(newReservationSubjectPrefix + edited.localId().toString());
    const Callback<Fault> noFaultHandler; // the program shows its general error message
    if (sent)
        newReservationFinder.findRequestResult(*sent, found, noFaultHandler);
    else
        found({});
}

// Gives new sharers the room and the dates of the stay, which may have changed since they were added to the form. If
// the main guest is already in the house, the arrival of new sharers is now.
static FMasterDto copyRoomAndDatesToNewSharers(FMasterDto stay)
{
    const bool joinsGuestInHouse = !stay.isNew() && stay.masterBase.sta == StaySta::IN_HOUSE;
    // From now until the last guest leaves.
    StayPeriod remainingDays{currentArrivalTime(), stay.masterBase.dep};
    for (const auto &other : std::as_const(stay.masterLiveList))
        if (!other.isNew() && other.masterBase.sta == StaySta::IN_HOUSE)
            remainingDays.dep = std::max(remainingDays.dep, other.masterBase.dep);
    remainingDays.dep = std::max(remainingDays.dep, remainingDays.arr);
    for (auto &sharer : stay.masterLiveList) {
        if (!sharer.isNew())
            continue;
        const auto enteredBase = sharer.masterBase;
        sharer.masterBase = StayDesk::createSharer(stay).masterBase;
        sharer.masterBase.copyGuestFieldsFrom(enteredBase);
        if (joinsGuestInHouse) {
            sharer.masterBase.arr = remainingDays.arr;
            sharer.masterBase.dep = remainingDays.dep;
        }
    }
    return stay;
}

void StayDesk::retryAfterConflict(const MergeAndSaveCallback &mergeAndSave, const Callback<Fault> &failed)
{
    if (!failed) // without a fault handler, makeFaultHandlerWithConflictCheck() doesn't look for conflicts
        return mergeAndSave(failed);
    const auto retryIfConflict = [=](const Fault &fault) {
        if (fault.extendedData.contains(faultConflictFlagKey))
            mergeAndSave(failed);
        else
            failed(fault);
    };
    mergeAndSave({UserManager::sessionContext(), retryIfConflict});
}

void StayDesk::checkInOrSaveStay(const FMasterDto &edited, const FMasterDto &loaded, const Callback<FMasterDto> &saved,
                                 const Callback<Fault> &failed)
{
    const bool hasSavedVersion = !edited.isNew() && !loaded.isNew();
    const bool isHouseAccount = edited.masterBase.rsvClass == StayClass::HOUSE_ACCOUNT;
    const bool needsMerge = hasSavedVersion && !isHouseAccount;
    if (!needsMerge)
        return checkInOrSaveMergedStay(edited, loaded, saved, failed);
    auto *login = UserManager::sessionContext();
    const auto mergeAndSave = [=](const Callback<Fault> &saveFailed) {
        const auto save = [=](const FMasterDto &stay, const FMasterDto &serverStay) {
            checkInOrSaveMergedStay(stay, serverStay, saved, saveFailed);
        };
        fetchAndMergeStay(edited, loaded, {login, save}, saveFailed);
    };
    retryAfterConflict({login, mergeAndSave}, failed);
}

// Also saves reservations and house accounts, which are stored as stays.
void StayDesk::checkInOrSaveMergedStay(const FMasterDto &merged, const FMasterDto &serverStay,
                                       const Callback<FMasterDto> &saved, const Callback<Fault> &failed)
{
    const auto stay = copyRoomAndDatesToNewSharers(merged);
    const auto &base = stay.masterBase;
    const bool isHouseAccount = base.rsvClass == StayClass::HOUSE_ACCOUNT;
    const bool isReservation = stay.isNew() ? base.sta == StaySta::RESERVED : stay.isWholeReservation();
    const SaveStayFunction noFollowUp;
    if (isHouseAccount && stay.isNew())
        makeHouseAccountRequest(stay)(saved, failed);
    else if (isHouseAccount)
        updateHouseAccount(stay, saved, failed);
    else if (isReservation)
        saveReservation(stay, saved, failed);
    else if (stay.isNew())
        makeCheckInRequest(stay)(saved, failed);
    else
        saveWithoutDuplicatingSharers(stay, serverStay, updateStay, noFollowUp, saved, failed);
}

void StayDesk::convertBetweenNightsAndHours(const FMasterDto &stay, const Callback<> &saved,
                                            const Callback<Fault> &failed)
{
    const bool becomesDayUse = stay.isDayuse(); // the stay already has its new class
    const auto &convert =
        becomesDayUse ? FMasterFacadeService::updateNormalToDayUse : FMasterFacadeService::updateDayUseToNormal;
    convert(stay, {UserManager::sessionContext(), [saved](const QVariant &) { saved(); }},
            makeFaultHandlerWithConflictCheck(stay, failed));
}

// Returns the stay as it is after the check-in: all guests are in the house, except for sharers who arrive on a later
// day.
static FMasterDto changeStatusToCheckedIn(FMasterDto stay)
{
    stay.masterBase.sta = StaySta::IN_HOUSE;
    for (auto &sharer : stay.masterLiveList) {
        auto &base = sharer.masterBase;
        if (base.sta == StaySta::RESERVED && base.arr.date() <= stay.masterBase.arr.date())
            base.sta = StaySta::IN_HOUSE;
    }
    return stay;
}

// Fetches the stay after its check-in. If this fails, passes the stay as it should be to `saved`.
static void fetchCheckedInStay(const FMasterDto &beforeCheckIn, const Callback<FMasterDto> &saved)
{
    auto *login = UserManager::sessionContext();
    const auto expected = changeStatusToCheckedIn(beforeCheckIn);
    const auto reportStay = [=](const std::optional<FMasterDto> &current) { saved(current.value_or(expected)); };
    const auto reportExpected = [=](const Fault &) { saved(expected); };
    StayDesk::load(beforeCheckIn.masterBase.id, {login, reportStay}, {login, reportExpected});
}

// If the reply to a check-in gets lost, the guests are most likely in the house, and must be reported to the police. To
// find out, loads the stay.
static void checkStatusAfterLostReply(Num stayId, const Fault &fault, const Callback<FMasterDto> &saved,
                                      const Callback<Fault> &failed)
{
    auto *login = UserManager::sessionContext();
    const auto reportIfInHouse = [=](const std::optional<FMasterDto> &current) {
        if (current && current->masterBase.sta == StaySta::IN_HOUSE)
            saved(*current);
        else
            failed(fault);
    };
    StayDesk::load(stayId, {login, reportIfInHouse}, {login, [=](const Fault &) { failed(fault); }});
}

// Checks in the guests of a reserved room, who were just saved.
static void checkInReservedRoom(const FMasterDto &existing, const Callback<FMasterDto> &saved,
                                const Callback<Fault> &failed)
{
    if (existing.masterBase.sta != StaySta::RESERVED)
        return saved(existing);
    auto *login = UserManager::sessionContext();
    const auto id = existing.masterBase.id;
    const auto handleReply = [=](const std::optional<FMasterDto> &) { fetchCheckedInStay(existing, saved); };
    const auto handleFault = [=](const Fault &fault) {
        if (PendingRequest::isCertainlyNotProcessed(fault))
            failed(fault);
        else
            checkStatusAfterLostReply(id, fault, saved, failed);
    };
    const Num noReservation; // the id of the stay is enough
    FMasterFacadeService::checkIn(noReservation, {id.toString()}, {login, handleReply}, {login, handleFault});
}

void StayDesk::saveGuestsWithoutCheckIn(const QString &block, const FMasterDto &stay, const Callback<FMasterDto> &saved,
                                        const Callback<Fault> &failed)
{
    const int mode = stay.isNew() ? 0 : 1;
    FMasterFacadeService::saveOrUpdateCheckInPeople(stay, block, mode, saved,
                                                    makeFaultHandlerWithConflictCheck(stay, failed));
}

void StayDesk::saveGuestsAndCheckIn(const FMasterDto &merged, const FMasterDto &serverStay, const QString &block,
                                    const Callback<FMasterDto> &saved, const Callback<Fault> &failed)
{
    const auto stay = copyRoomAndDatesToNewSharers(merged);
    if (!stay.isNew())
        return saveWithoutDuplicatingSharers(stay, serverStay, std::bind_front(saveGuestsWithoutCheckIn, block),
                                             checkInReservedRoom, saved, failed);
    const auto checkInRoom = [=](const FMasterDto &existing) { checkInReservedRoom(existing, saved, failed); };
    saveGuestsWithoutCheckIn(block, stay, {UserManager::sessionContext(), checkInRoom}, failed);
}

static void saveDatesIfChanged(const FMasterDto &reservation, const Callback<> &done, const Callback<Fault> &failed)
{
    auto updated = reservation;
    updateReservationFromBlocks(updated);
    const auto &newBase = updated.masterBase, &oldBase = reservation.masterBase;
    const bool haveDatesChanged = newBase.arr.date() != oldBase.arr.date() || newBase.dep.date() != oldBase.dep.date();
    if (!haveDatesChanged)
        return done();
    const auto reportDone = [done](const FMasterDto &) { done(); };
    StayDesk::checkInOrSaveMergedStay(updated, reservation, {UserManager::sessionContext(), reportDone}, failed);
}

void StayDesk::updateReservationDatesFromRooms(Num reservation, const Callback<> &done, const Callback<Fault> &failed)
{
    auto *login = UserManager::sessionContext();
    const auto loadAndUpdate = [=](const Callback<Fault> &updateFailed) {
        const auto updateDates = [=](const std::optional<FMasterDto> &current) {
            if (current && !isReadOnly(*current))
                saveDatesIfChanged(*current, done, updateFailed);
            else
                done();
        };
        load(reservation, {login, updateDates}, updateFailed);
    };
    retryAfterConflict({login, loadAndUpdate}, failed);
}
