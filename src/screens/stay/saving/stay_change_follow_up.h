#pragma once

#include "hotel/calls/pending_task.h"
#include "hotel/stay/stay.h"
#include "remote/fault.h"

// Makes sure that StaySaveFollowUp runs after stays that already exist on the server were changed or checked in, mainly
// for the reports to the police. This object is stored before the change is sent. So the reports are sent even if the
// server's reply is lost or the program ends.
//
//     const auto followUp = StayChangeFollowUp::storeFollowUp({.stayIds = {id}, .stayBeforeChange = stay});
//     changeStay(id, {login, [=] { followUp->loadStaysAndRun(); }},
//                {login, [=](const Fault &fault) { followUp->checkOutcomeAfterFault(fault); }});
class StayChangeFollowUp : public std::enable_shared_from_this<StayChangeFollowUp>
{
public:
    struct Change
    {
        QStringList stayIds; // ids of the changed stays
        // A new record if the guests weren't in the house yet.
        FMasterDto stayBeforeChange{};
        bool removesGuest = false; // the change removes the guest in `stayBeforeChange` from the room
        // Also omits the warning about nights without a price. Only false for the check-in of a single stay.
        bool omitsGreetingAndDoorCard = true;
        bool isConfirmedByServer = false; // the server has replied that it has processed the change
        QDateTime sentAt = QDateTime::currentDateTime();
    };
    // Stores the follow-up. Call before the change is sent.
    static std::shared_ptr<StayChangeFollowUp> storeFollowUp(const Change &change);
    StayChangeFollowUp(const Change &change, const PendingTask &storedTask); // use storeFollowUp() instead

    // Returns the changed stays whose follow-up isn't finished yet.
    const QStringList &changedStayIds() const { return change.stayIds; }
    // Call if the server has replied and the caller does the follow-up itself.
    void discardStoredFollowUp() const { storedTask.markDone(); }
    // Loads the changed stays and runs the follow-up for them. Call if the server has replied.
    void loadStaysAndRun();
    // Checks later whether the server has processed the failed request. Discards the follow-up if that is impossible.
    void checkOutcomeAfterFault(const Fault &fault);
    // Loads each stay until the server's data shows whether the change has succeeded. If so, runs the follow-up. Call
    // if the reply was lost, or if `isConfirmedByServer` was set from the beginning.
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
    QStringList guestNamesPerSharedRoom;        // guest names of each room with co-guests
};
