#pragma once

#include "hotel/calls/pending_task.h"
#include "hotel/stay/stay.h"
#include "remote/fault.h"

// Does what has to follow a change of stored stays, mainly the reports to the police. The task is stored before the
// change is sent, so it is done even if the server's reply is lost or the program ends.
//     const auto followUp = PendingFollowUp::save({.stays = {id}, .before = stay}); // before the change is sent
//     change(id, {login, [=] { followUp->markDone(); }},
//            {login, [=](const Fault &fault) { followUp->handleFault(fault); }});
class PendingFollowUp : public std::enable_shared_from_this<PendingFollowUp>
{
public:
    struct Change
    {
        QStringList stays;      // ids of the changed stays
        FMasterDto before{};    // the stay before the change; a new record if the guests weren't in the house yet
        bool isLeaving = false; // the change removes the guest in `before` from the room
        bool isBatch = true;    // several stays are checked in at once
        bool isConfirmedByServer = false;
        QDateTime sentAt = QDateTime::currentDateTime();
    };
    static std::shared_ptr<PendingFollowUp> save(const Change &change);
    PendingFollowUp(const Change &change, const PendingTask &work);

    const QStringList &stays() const { return change.stays; }
    // Call if the server has replied and the caller does the follow-up itself.
    void markDone() const { task.markDone(); }
    // Call if the server has replied. Runs the follow-up.
    void runAfterReply();
    // Call if the request has failed. If the server may have processed it anyway, its outcome is checked later.
    void handleFault(const Fault &fault);
    // Asks the server about each stay until the outcome is known.
    void checkStays();

    // Reports the departure to the police. Guests who were only reserved were never reported.
    static void reportDeparture(const FMasterDto &guest);
    // Call after a login: continues what an earlier run of the program didn't finish.
    static void resume();

private:
    void checkStay(const QString &id);
    void checkStayLater(const QString &id);
    void fetchStay(const QString &id);

    Change change;
    const PendingTask task;
    QSet<QString> reportedIdNos; // ID numbers of guests in rooms that were already handled
    QStringList sharedRooms;     // guest names of each room with co-guests
};
