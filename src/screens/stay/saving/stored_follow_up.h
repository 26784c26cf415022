#pragma once

#include "hotel/calls/pending_task.h"
#include "hotel/stay/stay.h"
#include "remote/fault.h"

// Makes sure that StaySaveFollowUp runs after stays that already exist on the server were changed or checked in, mainly
// for the reports to the police. This object is stored before the change is sent. So the reports are sent even if the
// server's reply is lost or the program ends.
//
// After the change, call one of these functions:
// - after the reply: loadStaysAndRun(), or discard() if the caller runs the follow-up itself
// - after a fault: checkOutcomeAfterFault(), which begins to ask the server after a minute, or
//   runFollowUpForSucceededChanges(), which asks it at once
//
//     const auto followUp = StoredFollowUp::store({.stayIds = {id}, .stayBeforeChange = stay});
//     changeStay(id, {login, [=] { followUp->loadStaysAndRun(); }},
//                {login, [=](const Fault &fault) { followUp->checkOutcomeAfterFault(fault); }});
class StoredFollowUp : public std::enable_shared_from_this<StoredFollowUp>
{
public:
    struct Change
    {
        QStringList stayIds; // ids of the changed stays
        // A new record if the guests weren't in the house yet.
        FMasterDto stayBeforeChange{};
        bool removesGuest = false; // the change removes the guest in `stayBeforeChange` from the room
        // Also greets the guest, offers a door card, and warns about nights without a price.
        bool isSingleCheckIn = false;
        bool isConfirmedByServer = false; // the server has replied that it has processed the change
        QDateTime sentAt = QDateTime::currentDateTime();
    };
    // Stores the follow-up. Call before the change is sent.
    static std::shared_ptr<StoredFollowUp> store(const Change &change);
    StoredFollowUp(const Change &change, const PendingTask &storedTask); // use store() instead

    // Returns the changed stays whose follow-up isn't finished yet.
    const QStringList &changedStayIds() const { return change.stayIds; }
    void discard() const { storedTask.markDone(); }
    void loadStaysAndRun();
    // Checks later whether the server has processed the failed request. Discards the follow-up if that is impossible.
    void checkOutcomeAfterFault(const Fault &fault);
    // Loads each stay until the server's data shows whether the change has succeeded. If so, runs the follow-up. Can
    // also be called after a reply if `isConfirmedByServer` was set from the beginning.
    void runFollowUpForSucceededChanges();

    // Reports to the police that the guest has left. Does nothing if the guest was only reserved, because the arrival
    // was never reported.
    static void reportCheckOutToPolice(const FMasterDto &guest);
    // Continues what an earlier run of the program didn't finish. Call after a login.
    static void resumeAll();

private:
    void runFollowUpIfChangeSucceeded(const QString &id);
    void checkChangeOutcomeLater(const QString &id);
    void fetchStayAndFollowUp(const QString &id);
    // Runs the follow-up if the server's stay shows that the change has succeeded. If the change may still arrive on
    // the server, checks again later.
    void followUpOrCheckLater(const QString &id, std::optional<FMasterDto> current);
    void runFollowUp(const FMasterDto &before, const FMasterDto &current);
    bool mayChangeBeInTransit() const;
    void collectGuestNamesOfSharedRoom(const FMasterDto &room);
    void finishStay(const QString &id);

    Change change;
    const PendingTask storedTask;
    QSet<QString> idNosAlreadyReportedToPolice; // ID numbers of guests in rooms that were already handled
    QStringList guestNamesPerSharedRoom;        // for a message about co-guests who were checked in, too
};
