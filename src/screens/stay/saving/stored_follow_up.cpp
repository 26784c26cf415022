#include "screens/stay/saving/stored_follow_up.h"

#include "hotel/guest/guest_registration.h"
#include "hotel/staff/session.h"
#include "hotel/stay/stay_desk.h"
#include "local/options.h"
#include "screens/stay/saving/nameless_rooms.h"
#include "screens/stay/saving/stay_save_follow_up.h"
#include "ui/panels/fault_message.h"
#include "ui/panels/the_alert.h"
#include "ui/panels/toast.h"

static const char *const followUpTaskCategory = "owed";

StoredFollowUp::StoredFollowUp(const Change &change, const PendingTask &storedTask)
    : change(change)
    , storedTask(storedTask)
{}

// Returns the key of the stored task. A check-in, a removal and another change of the same stay have different keys, so
// that they don't replace each other.
static QString followUpTaskKey(const StoredFollowUp::Change &change)
{
    const auto firstId = change.stayIds.value(0);
    if (change.removesGuest)
        return "out " + firstId;
    return change.stayBeforeChange.isNew() ? "in " + firstId : firstId;
}

std::shared_ptr<StoredFollowUp> StoredFollowUp::store(const Change &change)
{
    const PendingTask task(followUpTaskCategory, followUpTaskKey(change));
    task.save(QVariantMap{{"stays", change.stayIds},
                          {"before", QVariant::fromValue(change.stayBeforeChange)},
                          {"isLeaving", change.removesGuest},
                          {"sentAt", change.sentAt}});
    task.claim();
    return std::make_shared<StoredFollowUp>(change, task);
}

void StoredFollowUp::loadStaysAndRun()
{
    change.isConfirmedByServer = true;
    change.sentAt = QDateTime::currentDateTime();
    // Replaces the stored task by one with the new time. A new object for that task continues.
    storedTask.releaseClaim();
    store(change)->runFollowUpForSucceededChanges();
}

void StoredFollowUp::checkOutcomeAfterFault(const Fault &fault)
{
    if (PendingRequest::isCertainlyNotProcessed(fault))
        return discard();
    for (const auto &id : std::as_const(change.stayIds))
        checkChangeOutcomeLater(id);
}

void StoredFollowUp::runFollowUpForSucceededChanges()
{
    const auto ids = change.stayIds; // a copy, because finishStay() removes ids
    for (const auto &id : ids)
        runFollowUpIfChangeSucceeded(id);
}

// If another process is working on the same task, waits until that is finished.
void StoredFollowUp::runFollowUpIfChangeSucceeded(const QString &id)
{
    storedTask.runAfterClaiming([id, self = shared_from_this()] { self->fetchStayAndFollowUp(id); });
}

void StoredFollowUp::checkChangeOutcomeLater(const QString &id)
{
    PendingTask::retryLater([id, self = shared_from_this()] { self->runFollowUpIfChangeSucceeded(id); });
}

void StoredFollowUp::fetchStayAndFollowUp(const QString &id)
{
    auto *login = UserManager::sessionContext();
    const auto self = shared_from_this(); // keeps this object until the reply arrives
    const auto handleStay = [id, self](const std::optional<FMasterDto> &current) {
        if (self->storedTask.isPending()) // false if the follow-up was done or replaced meanwhile
            self->followUpOrCheckLater(id, current);
    };
    const auto handleFault = [id, self](const Fault &) { self->checkChangeOutcomeLater(id); };
    const LookupScope backgroundCallScope(login);
    StayDesk::load(id.toDouble(), {login, handleStay}, {login, handleFault});
}

// Removes differences that the follow-up must ignore.
static void removeUnrelatedDifferences(FMasterDto &before, FMasterDto &current)
{
    if (before.isNew()) {
        // The follow-up asks for a deposit if the mark for it is new, so both versions get the same marks. The user is
        // asked anyway when the stay is opened.
        before.masterBase.extraFlag = current.masterBase.extraFlag;
        return;
    }
    // Co-guests may have been added after this change. The save that has added them has its own follow-up.
    current.masterLiveList.removeIf(
        [&](const FMasterDto &sharer) { return !StayDesk::findGuestInStay(before, sharer.masterBase.id); });
}

static void remindOfMissingGuestName(const FMasterDto &stay, const QDateTime &changeSentAt)
{
    // After a new login, the user isn't about to enter a missing name.
    const bool wasSentBeforeLogin = changeSentAt < UserManager::getLoginTimeClient();
    if (wasSentBeforeLogin)
        NamelessRooms::showMissingGuestNameNotice(stay);
    else
        NamelessRooms::trackMissingGuestName(stay);
}

// Whether the server's stay shows that the change has succeeded. `current` is empty if the stay doesn't exist any more.
static bool hasChangeSucceeded(const StoredFollowUp::Change &change, const FMasterDto &before,
                               const std::optional<FMasterDto> &current)
{
    if (change.removesGuest)
        return !current || current->masterBase.sta == StaySta::DELETED;
    const bool isInHouse = current && current->masterBase.sta == StaySta::IN_HOUSE;
    if (!isInHouse)
        return false;
    // After a lost reply, only a check-in or a changed guest can be recognised: the guest still has to be reported.
    return change.isConfirmedByServer || StaySaveFollowUp::needsPoliceReport(before, *current);
}

void StoredFollowUp::followUpOrCheckLater(const QString &id, std::optional<FMasterDto> current)
{
    auto before = change.stayBeforeChange;
    if (current) // empty if the stay doesn't exist any more
        removeUnrelatedDifferences(before, *current);
    const bool isInHouse = current && current->masterBase.sta == StaySta::IN_HOUSE;
    if (isInHouse) {
        collectGuestNamesOfSharedRoom(*current);
        remindOfMissingGuestName(*current, change.sentAt);
    }
    const bool hasSucceeded = hasChangeSucceeded(change, before, current);
    if (!hasSucceeded && mayChangeBeInTransit())
        return checkChangeOutcomeLater(id);
    if (hasSucceeded && change.removesGuest)
        reportCheckOutToPolice(before);
    else if (hasSucceeded)
        runFollowUp(before, *current);
    finishStay(id); // a change that has failed needs no follow-up
}

void StoredFollowUp::runFollowUp(const FMasterDto &before, const FMasterDto &current)
{
    StaySaveFollowUp{.omitsNightPriceWarning = !change.isSingleCheckIn,
                     .isPartOfBatch = !change.isSingleCheckIn,
                     .idNosAlreadyReportedToPolice = idNosAlreadyReportedToPolice}
        .run(before, current);
    for (const auto &guest : current.masterLiveList + QList{current})
        idNosAlreadyReportedToPolice << guest.masterGuest.idNo;
}

// Whether the request may still arrive on the server.
bool StoredFollowUp::mayChangeBeInTransit() const
{
    const auto latestArrival = change.sentAt.addSecs(PendingRequest::maxTransitTimeAfterDisconnect.count());
    return !change.isConfirmedByServer && latestArrival > QDateTime::currentDateTime();
}

// Collects the names for the message of finishStay(). If the user has selected main guests in a list, the server has
// also checked in their co-guests, so the message names all of them.
void StoredFollowUp::collectGuestNamesOfSharedRoom(const FMasterDto &room)
{
    const bool isConfirmedCheckIn = change.isConfirmedByServer && change.stayBeforeChange.isNew();
    if (!isConfirmedCheckIn || !room.isMainGuest())
        return;
    QStringList names{room.roomAndGuestName()};
    for (const auto &sharer : room.masterLiveList)
        if (sharer.masterBase.sta == StaySta::IN_HOUSE)
            names << sharer.masterGuest.name;
    if (names.size() > 1)
        guestNamesPerSharedRoom << names.join(", ");
}

void StoredFollowUp::finishStay(const QString &id)
{
    change.stayIds.removeOne(id);
    if (!change.stayIds.isEmpty())
        return;
    storedTask.markDone();
    if (guestNamesPerSharedRoom.isEmpty())
        return;
    const auto messageWithNames =
        TheAlert::formatQuestionWithNames(Language::text("checked_in_together"), guestNamesPerSharedRoom);
    showToast(messageWithNames);
}

// Only to the local police system: the server's police queue has no reports of departures.
void StoredFollowUp::reportCheckOutToPolice(const FMasterDto &guest)
{
    if (guest.masterBase.sta != StaySta::RESERVED && isOptionOn("interface", "send_to_police"))
        MasterUtil::sendDataToPolice(guest, MasterUtil::CHECK_OUT, MasterUtil::ReportedFlag::Unchanged);
}

void StoredFollowUp::resumeAll()
{
    for (const auto &task : PendingTask::all(followUpTaskCategory)) {
        const auto data = task.data();
        // Whether the server has confirmed the change isn't stored, so its success is checked again.
        const Change change{.stayIds = value(data, "stays").toStringList(),
                            .stayBeforeChange = toRecord<FMasterDto>(value(data, "before")),
                            .removesGuest = value(data, "isLeaving").toBool(),
                            .sentAt = value(data, "sentAt").toDateTime()};
        // Changes that were sent since this login already have a running follow-up.
        if (change.sentAt < UserManager::getLoginTimeClient())
            std::make_shared<StoredFollowUp>(change, task)->runFollowUpForSucceededChanges();
    }
}
