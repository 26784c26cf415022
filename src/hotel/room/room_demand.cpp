#include "hotel/room/room_demand.h"

#include "base/date_utils.h"
#include "base/text/language.h"
#include "hotel/audit/business_day.h"
#include "hotel/room/room_conflict.h"
#include "hotel/room/room_service.h"
#include "hotel/staff/session.h"
#include "hotel/stay/stay_desk.h"
#include "remote/service.h"

namespace {

// Number of rooms by room type and night. Negative if rooms become free.
using RoomsByTypeAndNight = QMap<std::pair<QString, QDate>, int>;

QList<RoomDemand> combineConsecutiveNights(const RoomsByTypeAndNight &additionalRooms)
{
    QList<RoomDemand> demand;
    for (const auto &[typeAndNight, rooms] : additionalRooms.asKeyValueRange()) { // sorted by room type, then by night
        const auto &[rmtype, night] = typeAndNight;
        if (rooms <= 0 || rmtype.isEmpty())
            continue;
        const bool continuesLastDemand = !demand.isEmpty() && demand.last().rmtype == rmtype &&
                                         demand.last().to == night && demand.last().rooms == rooms;
        if (continuesLastDemand)
            demand.last().to = night.addDays(1);
        else
            demand.append({rmtype, night, night.addDays(1), rooms});
    }
    return demand;
}

} // namespace

QList<RoomDemand> additionalRoomDemand(const FMasterDto &stay, const FMasterDto &saved,
                                       const StayPeriod &periodOfAllGuests)
{
    const bool needsNoRoomAtNight = stay.isDayuse() || stay.masterBase.rsvClass == StayClass::HOUSE_ACCOUNT;
    if (needsNoRoomAtNight)
        return {};
    RoomsByTypeAndNight additionalRooms; // of all blocks together: one block can use the rooms that another one frees
    const auto addRooms = [&](int rooms, const QString &rmtype, const StayPeriod &days) {
        const auto today = DateUtils::bizDate.value().date(); // past nights don't count
        for (auto night = std::max(days.arr.date(), today); night < days.dep.date(); night = night.addDays(1))
            additionalRooms[{rmtype, night}] += rooms;
    };
    const bool isSingleRoom = stay.rsvSrcList.isEmpty();
    if (isSingleRoom) // another guest in the same room may stay longer, so the dates of all its guests are used
        addRooms(1, stay.masterBase.rmtype, StayDesk::roomOccupancyPeriod(stay));
    for (const auto &block : stay.rsvSrcList)
        addRooms(block.rmnum, block.rmtype, {block.rsvArrDate, block.rsvDepDate});
    if (saved.isNew())
        return combineConsecutiveNights(additionalRooms);

    // Subtracts the rooms that are already booked.
    if (isSingleRoom) {
        auto bookedPeriod = StayDesk::roomOccupancyPeriod(saved);
        const bool areOtherGuestsKnown = periodOfAllGuests.arr.isValid();
        // The room is also booked while only another guest is there. If it isn't needed in all of these nights, that
        // has no effect: only missing rooms count.
        if (areOtherGuestsKnown)
            bookedPeriod = {std::min(bookedPeriod.arr, periodOfAllGuests.arr),
                            std::max(bookedPeriod.dep, periodOfAllGuests.dep)};
        addRooms(-1, saved.masterBase.rmtype, bookedPeriod);
    }
    for (const auto &block : saved.rsvSrcList)
        addRooms(-block.rmnum, block.rmtype, {block.rsvArrDate, block.rsvDepDate});
    return combineConsecutiveNights(additionalRooms);
}

namespace {

// Returns an error text if fewer rooms are available than needed; empty otherwise.
QString roomTypeShortageError(const RoomDemand &needed, const QVariantList &freeRoomTypes)
{
    int availableRooms = 0;
    for (const auto &type : freeRoomTypes)
        if (value(type, "code").toString() == needed.rmtype) {
            const auto sellable = value(type, "sellable");
            const bool isNumberKnown = sellable.isValid(); // if not, the stay isn't refused
            availableRooms = isNumberKnown ? sellable.toInt() : needed.rooms;
        }
    if (availableRooms >= needed.rooms)
        return {};
    return Language::text(availableRooms > 0 ? "rmtype_left" : "rmtype_full", needed.rmtype, availableRooms);
}

// The requests that check whether the rooms for an edited stay are available. They run at the same time. After the last
// reply, `done` is called.
class RoomAvailabilityCheck : public std::enable_shared_from_this<RoomAvailabilityCheck>
{
public:
    RoomAvailabilityCheck(const FMasterDto &stay, const FMasterDto &saved, const Callback<QString, bool> &done)
        : stay(stay)
        , saved(saved)
        , done(done)
    {}

    // Blocks the window until the reply arrives, because the stay must not be saved before. If the user stops waiting,
    // the check continues with the old date.
    void refreshBusinessDate()
    {
        // Runs when the reply arrives, or before that if the user stops waiting.
        const auto continueOnce = [self = shared_from_this()] {
            if (self->hasContinuedAfterDate)
                return;
            self->hasContinuedAfterDate = true;
            self->addResult({});
        };
        const Callback<> whenUserStopsWaiting{login, continueOnce};
        auto windowBlock = Service::createWindowBlockingToken(whenUserStopsWaiting);
        BusinessDay::fetchBusinessDate({login, releaseAfter(std::move(windowBlock), continueOnce)});
    }

    // Checks the room, and then its room type. If the user stops waiting, the window can be used again immediately. The
    // result is shown when the reply arrives.
    void checkRoomAndType()
    {
        // The request holds this pointer until the reply arrives. createEarlyRelease() clears the token inside it.
        const auto windowBlock = std::make_shared<WindowBlockingToken>();
        const Callback<> whenUserStopsWaiting{login, createEarlyRelease(windowBlock)};
        *windowBlock = Service::createWindowBlockingToken(whenUserStopsWaiting);
        const auto self = shared_from_this();
        const auto checkConflicts = [self](const RoomStaysAndClosures &room) { self->checkConflictsInRoom(room); };
        const auto skipRoom = [self](const Fault &) { self->addRoomResultAndCheckTypes(); };
        FRoomFacadeService::findRoomToopTipByRoomNo(
            stay.masterBase.rmno, {login, releaseAfter(windowBlock, checkConflicts)}, {login, skipRoom});
    }

    // Call when the room was checked, or if it needn't or can't be checked. Checks the room types. `roomError` is empty
    // if there is no conflict. For `periodOfAllGuests`, see additionalRoomDemand().
    void addRoomResultAndCheckTypes(const QString &roomError = {}, const StayPeriod &periodOfAllGuests = {})
    {
        checkRoomTypes(periodOfAllGuests);
        addResult(roomError); // comes last, because `done` is called as soon as no result is pending
    }

private:
    // Checks whether enough rooms of each type are free.
    void checkRoomTypes(const StayPeriod &periodOfAllGuests)
    {
        const auto self = shared_from_this();
        const auto demand = additionalRoomDemand(stay, saved, periodOfAllGuests);
        pendingResultCount += demand.size();
        for (const auto &needed : demand) {
            RateQueryDto query;
            query.arr = needed.from.startOfDay();
            query.dateDayCount = double(needed.from.daysTo(needed.to));
            const auto compareWithDemand = [self, needed](const QVariantList &freeRoomTypes) {
                self->addResult(roomTypeShortageError(needed, freeRoomTypes));
            };
            const auto ignoreFault = [self](const Fault &) { self->addResult({}); };
            FRoomFacadeService::rateQuery(query, {login, compareWithDemand}, {login, ignoreFault});
        }
    }

    void checkConflictsInRoom(const RoomStaysAndClosures &room)
    {
        const auto error = roomConflictError(room, stay, saved);
        const bool isInHouse = stay.masterBase.sta == StaySta::IN_HOUSE;
        const bool movesNow = isInHouse && stay.masterBase.rmno != saved.masterBase.rmno;
        isSaveImpossible = movesNow && !error.isEmpty(); // a guest can't move into a room that isn't free
        const auto self = shared_from_this();
        const auto checkWithAllGuests = [self, error](const FMasterDto &mainGuest) {
            self->addRoomResultAndCheckTypes(error, StayDesk::roomOccupancyPeriod(mainGuest));
        };
        const auto checkWithSavedGuests = [self, error](const Fault &) { self->addRoomResultAndCheckTypes(error); };
        StayDesk::fetchMainGuestStay(saved, {login, checkWithAllGuests}, {login, checkWithSavedGuests});
    }

    // `error` is empty if the room is available, or if the request has failed.
    void addResult(const QString &error)
    {
        if (!error.isEmpty() && !errors.contains(error))
            errors << error;
        if (--pendingResultCount > 0)
            return;
        errors.sort(); // the replies arrive in any order
        done(errors.join(u'\n'), isSaveImpossible);
    }

    const FMasterDto stay, saved;
    const Callback<QString, bool> done;
    QObject *const login = UserManager::sessionContext();
    qsizetype pendingResultCount = 2; // business date and room; then one more for each demand
    bool hasContinuedAfterDate = false, isSaveImpossible = false;
    QStringList errors;
};

} // namespace

void checkRoomAvailability(const FMasterDto &stay, const FMasterDto &saved, const Callback<QString, bool> &done)
{
    const bool needsRoom = !newlyNeededRoomPeriods(stay.masterBase, saved.masterBase).isEmpty();
    if (!needsRoom && additionalRoomDemand(stay, saved).isEmpty())
        return done({}, false);
    const auto check = std::make_shared<RoomAvailabilityCheck>(stay, saved, done);
    // Updates DateUtils::bizDate, with which `done` can find nights that are over. The other checks don't wait for it.
    check->refreshBusinessDate();
    if (needsRoom)
        check->checkRoomAndType();
    else
        check->addRoomResultAndCheckTypes();
}
