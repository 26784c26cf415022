#pragma once

#include "base/callback.h"
#include "base/merge.h"
#include "hotel/calls/pending_request.h"
#include "hotel/stay/stay.h"

struct ResrvListDto;
struct StayTime;

// What every screen that works on a stay does with it.
namespace StayDesk {

// A stay that is only shown: history, cancelled, no-show or deleted.
bool isReadOnly(const FMasterDto &stay);
// Its guests are still to come into the house.
bool isAwaitingCheckIn(const FMasterDto &stay);
// Whether a user changed something since the stay was loaded. What the hotel itself keeps counting doesn't matter, nor
// whether an empty text is missing.
bool isChanged(const FMasterDto &stay, const FMasterDto &loaded);

// What the hotel has now, with what was typed since the stay was loaded.
FMasterDto mergeUserEdits(const FMasterDto &now, const FMasterDto &typed, FMasterDto loaded,
                          Prefer whose = Prefer::Mine);
// As what it was received then, for the next save.
FMasterDto nextMergeBase(FMasterDto now, FMasterDto typed, FMasterDto loaded);

// Who a guest is goes as a whole. What a colleague has told meanwhile of whoever was typed over here goes with them,
// and counts as received; and whoever was typed over somebody who has left the room since, or has given their place to
// another one, comes in beside.
void reconcileGuests(FMasterDto &typed, FMasterDto &loaded, const FMasterDto &now);
// Whether somebody else is there by now than was known or typed here.
bool isGuestReplacedOnServer(const FMasterDto &typed, const FMasterDto &loaded, const FMasterDto &now);
// Whether something was typed that goes with the guest.
bool isGuestEdited(const FMasterDto &typed, const FMasterDto &loaded);

// The stay itself or one who shares its room.
FMasterDto *findGuest(FMasterDto &stay, Num id);

// StaticConst::CLIENT_RESRV or CLIENT_MASTER
QLatin1String screenFor(const FMasterDto &stay);
// The whole stay, marked when it comes from history; nothing when there is none.
void load(Num id, bool history, const Callback<std::optional<FMasterDto>> &loaded, const Callback<Fault> &failed = {});

// How stays reach the hotel stands in stay_sending.cpp.

// Checks a walk-in in, or saves whatever else the stay is; answers it as it stands then. Nobody is checked in twice,
// even when an answer gets lost; what was typed since then is saved all the same. What colleagues have changed since
// the stay was loaded stays; a new record as the loaded one lets everything count as typed here.
void save(const FMasterDto &stay, const FMasterDto &loaded, const Callback<FMasterDto> &saved,
          const Callback<Fault> &failed);
// The same for one that is as the hotel has it by now but for what was typed.
void send(const FMasterDto &stay, const FMasterDto &now, const Callback<FMasterDto> &saved,
          const Callback<Fault> &failed);

// Somebody new in the room has left for the hotel before, which may have them.
bool mayBeCheckedInAlready(const FMasterDto &stay);

// For changes that send the whole stay: goes on with it as the hotel has it by now. Where a colleague has closed it
// meanwhile, or given its room to somebody else, it fails.
void fetchCurrentStay(const FMasterDto &stay, const Callback<FMasterDto> &go, const Callback<Fault> &failed);
// With what was typed since it was loaded, and once more without.
void fetchCurrentStay(const FMasterDto &typed, const FMasterDto &loaded, const Callback<FMasterDto, FMasterDto> &go,
                      const Callback<Fault> &failed);

// Saves who lives in one of several rooms that came together; whose room was reserved is checked in. The block
// is the one that it was reserved in.
void saveGuests(const FMasterDto &stay, const FMasterDto &now, const QString &block, const Callback<FMasterDto> &saved,
                const Callback<Fault> &failed);

// Some of its rooms were cancelled or came back by their own ids: the reservation's days are those that are left of it.
void updateReservationDates(Num reservation, const Callback<> &done, const Callback<Fault> &failed);

// Checks a walk-in in with who came along, all known to the police; nobody twice either.
void quickCheckIn(const FMasterDto &stay, const Callback<FMasterDto> &saved, const Callback<Fault> &failed);
// The same for rooms that are sold together, in one call, and for whoever sells one of them again. Each stay is
// answered on its own, with no more than its id.
void quickCheckIn(const QList<FMasterDto> &rooms, const Callback<FMasterDto> &saved, const Callback<Fault> &failed);
// Gives a guest one of the rooms of a reservation and checks them in there, once as well.
void assignRoomAndCheckIn(const FMasterDto &guest, const ResrvListDto &room, const Callback<FMasterDto> &saved,
                          const Callback<Fault> &failed);

// The stay that a check-in made whose answer never came.
void findSentCheckIn(const PendingRequest &sent, const Callback<std::optional<FMasterDto>> &found,
                     const Callback<Fault> &failed);
// The same for a form that still has it as new, after what follows a check-in was done without it; and what is typed
// there as a change of that stay. Nothing for any other.
void findUnreportedCheckIn(const FMasterDto &typed, const Callback<std::optional<FMasterDto>, FMasterDto> &found,
                           const Callback<Fault> &failed);

// Somebody else in the same room: same days, room and rates, no identity, nothing on the folio.
FMasterDto newSharer(const FMasterDto &main);

// The rooms that are linked with that of a stay, this one among them, those in house first; none for a single room.
struct LinkedRoom
{
    QString rmno, sta;
    Num id; // of the room's main stay
};
QList<LinkedRoom> linkedRooms(const FMasterDto &stay);

// Who is here may leave on the day of arrival; nobody reserves a room for no night.
int minNights(const FMasterDto &loaded);

// The room's main guest with everybody who shares the room.
void loadMainStay(const FMasterDto &stay, const Callback<FMasterDto> &loaded, const Callback<Fault> &failed);
// From the first one who comes to the last one who leaves.
StayTime roomOccupancyPeriod(const FMasterDto &room);
// What has changed for the room's main guest since before changes for everybody who shares the room and had the same.
// What was agreed with somebody alone stays theirs, such as an earlier departure.
void applyChangesToSharers(FMasterDto &stay, const FMasterDto &before);

// What a save leaves to do.
struct FollowUps
{
    struct Report
    {
        QString point; // "CHECKIN", or "GUESTCHGIN" for a guest who got another document
        FMasterDto guest;
    };
    QList<Report> policeReports;        // for the server's queue
    QList<FMasterDto> unreportedGuests; // for the police's own machine: not told yet, or in another room now
    QList<FMasterDto>
        guestsWithNewDocument; // guests with a new document, whose member card may be linked to a messaging account
    bool checkedIn = false;
    bool roomChanged = false;
    bool needsDeposit = false;  // the hotel asks for one now
    bool hasFreeNights = false; // nights without a price have to be told
    bool isBirthday = false;
};
// The flag is that of the stay's rate-code category.
FollowUps followUps(const FMasterDto &loaded, const FMasterDto &saved, const QString &categoryFlag, QDate today);

} // namespace StayDesk
