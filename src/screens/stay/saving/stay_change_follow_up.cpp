#include "screens/stay/saving/stay_change_follow_up.h"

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

StayChangeFollowUp::StayChangeFollowUp(const Change &change, const PendingTask &work)
    : change(change)
    , storedTask(work)
{}

std::shared_ptr<StayChangeFollowUp> StayChangeFollowUp::storeFollowUpBeforeSending(const Change &change)
{
    const auto *prefix = change.removesGuest ? "out " : change.stayBeforeChange.isNew() ? "in " : "";
    const PendingTask work(followUpTaskCategory, prefix + change.stayIds.value(0));
    work.save(QVariantMap{{"stays", change.stayIds},
                          {"before", QVariant::fromValue(change.stayBeforeChange)},
                          {"isLeaving", change.removesGuest},
                          {"sentAt", change.sentAt}});
    work.claim();
    return std::make_shared<StayChangeFollowUp>(change, work);
}

void StayChangeFollowUp::loadStaysAndRun()
{
    storedTask.releaseClaim();
    change.isConfirmedByServer = true;
    change.sentAt = QDateTime::currentDateTime();
    storeFollowUpBeforeSending(change)->runFollowUpForSucceededChanges();
}

void StayChangeFollowUp::checkOutcomeAfterFault(const Fault &fault)
{
    if (PendingRequest::isCertainlyNotProcessed(fault))
        return discardStoredFollowUp();
    for (const auto &id : std::as_const(change.stayIds))
        checkChangeOutcomeLater(id);
}

void StayChangeFollowUp::runFollowUpForSucceededChanges()
{
    for (const auto &id : QStringList(change.stayIds))
        runFollowUpIfChangeSucceeded(id);
}

// If another process is working on the same task, waits until that is finished.
void StayChangeFollowUp::runFollowUpIfChangeSucceeded(const QString &id)
{
    storedTask.runAfterClaiming([id, self = shared_from_this()] { self->fetchStayAndFollowUp(id); });
}

void StayChangeFollowUp::checkChangeOutcomeLater(const QString &id)
{
    PendingTask::retryLater([id, self = shared_from_this()] { self->runFollowUpIfChangeSucceeded(id); });
}

static QStringList inHouseGuestNamesOfRoom(const FMasterDto &room)
{
    QStringList names{room.roomAndGuestName()};
    for (const auto &sharer : room.masterLiveList)
        if (sharer.masterBase.sta == StaySta::IN_HOUSE)
            names << sharer.masterGuest.name;
    return names;
}

void StayChangeFollowUp::fetchStayAndFollowUp(const QString &id)
{
    auto *login = UserManager::sessionContext();
    const auto handleStay = [=, this, self = shared_from_this()](std::optional<FMasterDto> current) {
        if (!storedTask.isPending())
            return;
        // Ignores co-guests who were added after this change. The save that has added them has its own follow-up.
        if (current && !change.stayBeforeChange.isNew())
            current->masterLiveList.removeIf([before = change.stayBeforeChange](const FMasterDto &sharer) mutable {
                return !StayDesk::findGuestInStay(before, sharer.masterBase.id);
            });
        const bool isInHouse = current && current->masterBase.sta == StaySta::IN_HOUSE;
        const bool isRemoved = !current || current->masterBase.sta == StaySta::DELETED;
        auto before = change.stayBeforeChange;
        // Copies the marks in `extraFlag`, so that they don't count as changed. The new mark "deposit required" would
        // trigger the request for a deposit, which the user gets anyway when the stay is opened.
        if (current && before.isNew())
            before.masterBase.extraFlag = current->masterBase.extraFlag;
        // If the user has selected main guests in a list, the server has also checked in their co-guests. So the
        // message below names all guests of the room.
        if (isInHouse && current->isMainGuest() && change.isConfirmedByServer && before.isNew()) {
            const auto names = inHouseGuestNamesOfRoom(*current);
            if (names.size() > 1)
                guestNamesPerSharedRoom << names.join(", ");
        }
        if (isInHouse)
            (change.sentAt < UserManager::getLoginTimeClient() ? NamelessRooms::showMissingGuestNameNotice
                                                               : NamelessRooms::trackMissingGuestName)(*current);
        if (change.removesGuest && isRemoved) {
            reportCheckOutToPolice(before);
        } else if (!change.removesGuest && isInHouse &&
                   (change.isConfirmedByServer ||
                    !StayDesk::findFollowUpTasks(before, *current, {}, {}).serverPoliceReports.isEmpty())) {
            StaySaveFollowUp{.omitsMinorNotices = change.isBatch,
                             .isPartOfBatch = change.isBatch,
                             .idNosAlreadyReportedToPolice = idNosAlreadyReportedToPolice}
                .run(before, *current);
            for (const auto &guest : current->masterLiveList + QList{*current})
                idNosAlreadyReportedToPolice << guest.masterGuest.idNo;
        } else if (!change.isConfirmedByServer &&
                   change.sentAt.addSecs(PendingRequest::maxTransitTimeAfterDisconnect.count()) >
                       QDateTime::currentDateTime()) {
            return checkChangeOutcomeLater(id);
        }
        change.stayIds.removeOne(id);
        if (!change.stayIds.isEmpty())
            return;
        storedTask.markDone();
        if (!guestNamesPerSharedRoom.isEmpty())
            showToast(
                TheAlert::formatQuestionWithNames(Language::text("checked_in_together"), guestNamesPerSharedRoom));
    };
    const LookupScope background(login);
    StayDesk::load(id.toDouble(), false, {login, handleStay},
                   {login, [id, self = shared_from_this()](const Fault &) { self->checkChangeOutcomeLater(id); }});
}

void StayChangeFollowUp::reportCheckOutToPolice(const FMasterDto &guest)
{
    if (guest.masterBase.sta != StaySta::RESERVED && isOptionOn("interface", "send_to_police"))
        MasterUtil::sendDataToPolice(guest, MasterUtil::CHECK_OUT, false);
}

void StayChangeFollowUp::resumeAll()
{
    for (const auto &work : PendingTask::all(followUpTaskCategory)) {
        const auto data = work.data();
        const Change change{.stayIds = value(data, "stays").toStringList(),
                            .stayBeforeChange = toRecord<FMasterDto>(value(data, "before")),
                            .removesGuest = value(data, "isLeaving").toBool(),
                            .sentAt = value(data, "sentAt").toDateTime()};
        // Changes that were sent since this login already have a running follow-up.
        if (change.sentAt < UserManager::getLoginTimeClient())
            std::make_shared<StayChangeFollowUp>(change, work)->runFollowUpForSucceededChanges();
    }
}
