#pragma once

#include "base/callback.h"
#include "base/merge.h"
#include "hotel/calls/pending_request.h"
#include "hotel/stay/stay.h"

struct ResrvListDto;
struct StayPeriod;

namespace StayDesk {

// Whether the stay can only be viewed: history, cancelled, no-show or deleted.
bool isReadOnly(const FMasterDto &stay);
// Whether the guest has left, or the stay is read-only. Edits of such a stay can't be saved.
bool hasEnded(const FMasterDto &stay);
bool isNewOrReserved(const FMasterDto &stay);
// Whether the user has changed the stay since it was loaded. Ignores fields that the server keeps updating, and the
// difference between null and empty texts.
bool isStayEdited(const FMasterDto &stay, const FMasterDto &loaded);

// Merges the edits that the user has made since `loaded` into `serverStay`, the server's current stay. `preferred`
// decides which value wins if a colleague has changed the same field.
FMasterDto mergeUserEdits(const FMasterDto &serverStay, const FMasterDto &edited, FMasterDto loaded,
                          MergePreference preferred = MergePreference::Mine);
// Returns the stay to use as `loaded` in the next merge. It is the server's current stay, but fields with a conflict
// have their old values. So the next merge finds the same conflicts again, until the user has resolved them.
FMasterDto createBaseForNextMerge(FMasterDto serverStay, FMasterDto edited, FMasterDto loaded);

// Call before a merge if the user may have replaced a guest by another one. It prevents that a colleague's changes to
// the former guest are applied to the new one. If a colleague has removed or replaced the same sharer, the user's new
// guest becomes an additional sharer.
void prepareReplacedGuestsForMerge(FMasterDto &edited, FMasterDto &loaded, const FMasterDto &serverStay);
bool isGuestReplacedOnServer(const FMasterDto &edited, const FMasterDto &loaded, const FMasterDto &serverStay);
// Whether the user has edited data of the guest, not only of the stay.
bool isGuestEdited(const FMasterDto &edited, const FMasterDto &loaded);

// Returns the main guest or the sharer with this id, or null.
FMasterDto *findGuestInStay(FMasterDto &stay, Num id);
const FMasterDto *findGuestInStay(const FMasterDto &stay, Num id);

// Returns StaticConst::CLIENT_RESRV or CLIENT_MASTER.
QLatin1String detailScreenName(const FMasterDto &stay);
// Load the whole stay, or nothing if it doesn't exist. `isHistory`: the stay is in the archive of closed stays.
void load(Num id, const Callback<std::optional<FMasterDto>> &loaded, const Callback<Fault> &failed = {});
void load(Num id, bool isHistory, const Callback<std::optional<FMasterDto>> &loaded,
          const Callback<Fault> &failed = {});

// Fetches the server's current version of a stay without edits. Fails if a colleague has closed the stay, or given its
// room to another guest.
void fetchCurrentStay(const FMasterDto &stay, const Callback<FMasterDto> &done, const Callback<Fault> &failed);
// Merges the user's edits into the server's current stay. Calls `done` with the result, and with the current stay.
void fetchAndMergeStay(const FMasterDto &edited, const FMasterDto &loaded, const Callback<FMasterDto, FMasterDto> &done,
                       const Callback<Fault> &failed);

// The following functions, up to fetchSavedVersion(), are in stay_sending.cpp.

// Checks in a new guest, or saves any other stay. After a lost reply, the user can simply save again: the guest isn't
// checked in twice, and later edits are saved. Changes that colleagues have made since `loaded` are kept. If `loaded`
// is a new record, all values count as edits.
void checkInOrSaveStay(const FMasterDto &edited, const FMasterDto &loaded, const Callback<FMasterDto> &saved,
                       const Callback<Fault> &failed);
// Like checkInOrSaveStay(), but `merged` already contains the changes of colleagues.
void checkInOrSaveMergedStay(const FMasterDto &merged, const FMasterDto &serverStay, const Callback<FMasterDto> &saved,
                             const Callback<Fault> &failed);
// Saves a merged stay that was changed from nights to hours, or back.
void convertBetweenNightsAndHours(const FMasterDto &stay, const Callback<> &saved, const Callback<Fault> &failed);
using MergeAndSaveCallback = Callback<Callback<Fault>>; // its argument must be called if the merge or the save fails
// Calls `mergeAndSave`. If a colleague saves the same stay between the merge and the save, the server refuses the
// request, and `mergeAndSave` is called once more. If this fails, too, the user gets an error text and has to save
// again.
void retryAfterConflict(const MergeAndSaveCallback &mergeAndSave, const Callback<Fault> &failed);

// Whether a check-in of the stay's new guests was sent before. The server may have processed it, even without a reply.
bool wasCheckInSent(const FMasterDto &stay);

// Saves the guests of a room that belongs to a reservation. If the room is still reserved, also checks them in. It may
// already be checked in, because several rooms can be checked in together before their guests are known. `block` is the
// id of the reservation's block to which the room belongs.
void saveGuestsAndCheckIn(const FMasterDto &merged, const FMasterDto &serverStay, const QString &block,
                          const Callback<FMasterDto> &saved, const Callback<Fault> &failed);

// Saves the guests of a reserved room without checking them in.
void saveGuestsWithoutCheckIn(const QString &block, const FMasterDto &stay, const Callback<FMasterDto> &saved,
                              const Callback<Fault> &failed);

// Adjusts the dates of a reservation after some of its rooms were cancelled or restored individually.
void updateReservationDatesFromRooms(Num reservation, const Callback<> &done, const Callback<Fault> &failed);

// Checks in a new guest and the sharers of the room, who are all registered with the police already. The server also
// marks their police records as checked in.
void checkInRegisteredGuests(const FMasterDto &stay, const Callback<FMasterDto> &saved, const Callback<Fault> &failed);
// Checks in several rooms with one request. If the reply gets lost and the user repeats the check-in of a room, this
// room isn't checked in twice. Calls `saved` for each room, with the stay from `rooms` and its new id.
void checkInSeveralRooms(const QList<FMasterDto> &rooms, const Callback<FMasterDto> &saved,
                         const Callback<Fault> &failed);
// Checks a guest into the reserved room `room`, which another person (`booker`) has booked. After the check-in, the
// server's stay still has the data of that person. `saveGuest` must replace it by the guest's data, and then call
// `saved`. Until then, the check-in counts as pending.
using ReplaceBookerDataFunction = std::function<void(const FMasterDto &checkedIn, const Callback<FMasterDto> &saved)>;
void checkInToRoomBookedByOther(FMasterDto guest, const ResrvListDto &room, const QString &booker,
                                const ReplaceBookerDataFunction &saveGuest, const Callback<FMasterDto> &saved,
                                const Callback<Fault> &failed);
// `sentGuest` is the guest who was stored with a pending check-in. Returns the name of the booker if the check-in was
// sent by checkInToRoomBookedByOther(), and nothing for other check-ins.
std::optional<QString> readStoredBookerName(const FMasterDto &sentGuest);

// Finds the stay that was created by a check-in whose reply got lost.
void fetchStayAfterLostReply(const PendingRequest &sent, const Callback<std::optional<FMasterDto>> &found,
                             const Callback<Fault> &failed);
// Call before a new stay is saved. After a lost reply, its guest may already be checked in. `found` has two arguments:
// 1. The server's stay if the guest is checked in, otherwise nothing.
// 2. The stay to save: the data from `edited`, with the ids of the server's stay if there is one.
void fetchAlreadyCheckedInStay(const FMasterDto &edited, const Callback<std::optional<FMasterDto>, FMasterDto> &found,
                               const Callback<Fault> &failed);
// Fetches the saved version of the record in a form, or nothing if there is none. A new reservation has one if an
// earlier save has reached the server, but its reply got lost. It is then searched by the guest's name.
void fetchSavedVersion(const FMasterDto &edited, const Callback<std::optional<FMasterDto>> &found);

// Returns a new sharer of the room: with the main guest's dates and rates, but without personal data and charges.
FMasterDto createSharer(const FMasterDto &main);

struct LinkedRoom
{
    QString rmno, sta;
    Num id; // id of the main guest's stay
};
// Returns the stay's room and the rooms that are linked with it, occupied ones first. Returns nothing if none is
// linked.
QList<LinkedRoom> ownAndLinkedRooms(const FMasterDto &stay);

// Returns 1 for a reservation, which needs at least one night. Returns 0 for guests in house, who may leave on the day
// of arrival.
int minNights(const FMasterDto &loaded);

// Loads the stay of the room's main guest, with all sharers.
void fetchMainGuestStay(const FMasterDto &stay, const Callback<FMasterDto> &loaded, const Callback<Fault> &failed);
// Returns the time from the first arrival to the last departure of the room's guests.
StayPeriod roomOccupancyPeriod(const FMasterDto &room);
// Applies the changes to the main guest's stay since `before` to the sharers. Values that a sharer has agreed
// individually are kept, such as an earlier departure.
void applyChangesToSharers(FMasterDto &stay, const FMasterDto &before);

struct FollowUpTasks
{
    struct GuestReport
    {
        QString eventCode; // "CHECKIN", or "GUESTCHGIN" if the guest has another document
        FMasterDto guest;
    };
    QList<GuestReport> serverPoliceReports; // reports for the server's queue
    // Guests to report to the local police system, because they are new or have moved to another room.
    QList<FMasterDto> guestsForLocalPoliceReport;
    QList<FMasterDto> guestsWithNewDocument; // to check whether their member cards have a messaging account
    bool hasCheckedIn = false;
    bool hasRoomChanged = false;
    bool needsDeposit = false;         // the hotel asks for a deposit, and didn't before this save
    bool needsNightPriceCheck = false; // the user must be warned if a night has no price
    bool isBirthday = false;
};
// Returns the tasks after a stay was saved. `rateCategoryFlag` is one of RateFlag. It tells for whom the rate is, such
// as groups; empty if it doesn't matter.
FollowUpTasks findFollowUpTasks(const FMasterDto &loaded, const FMasterDto &saved, const QString &rateCategoryFlag,
                                QDate today);

} // namespace StayDesk
