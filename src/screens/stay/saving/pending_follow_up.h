#pragma once

#include "hotel/calls/pending_task.h"
#include "hotel/stay/stay.h"
#include "remote/fault.h"

// What follows a change of stays that the hotel knows, above all the reports to the police: it is still to be done when
// the answer gets lost or the program ends.
//     const auto owed = PendingFollowUp::keep({.stays = {id}, .before = stay}); // before the change leaves
//     change(id, {login, [=] { owed->done(); }}, {login, [=](const Fault &fault) { owed->unheard(fault); }});
class PendingFollowUp : public std::enable_shared_from_this<PendingFollowUp>
{
public:
    struct Change
    {
        QStringList stays;                // by their ids
        FMasterDto before{};              // new where nobody was in the house
        bool isLeaving = false;           // who is taken out of the room
        bool isBatch = true;              // several come in at once
        bool isConfirmedByServer = false; // as the hotel said
        QDateTime sentAt = QDateTime::currentDateTime();
    };
    static std::shared_ptr<PendingFollowUp> save(const Change &change);
    PendingFollowUp(const Change &change, const PendingTask &work);

    const QStringList &stays() const { return change.stays; }
    // The hotel has answered, and whoever changed the stay does what follows.
    void markDone() const { task.markDone(); }
    // It has answered, and what follows is done here.
    void runAfterReply();
    // There was no answer, unless the hotel refused.
    void handleFault(const Fault &fault);
    // The hotel is asked about each stay until it is known what became of it.
    void checkStays();

    // To the police's machine, which never heard of who was reserved only.
    static void reportDeparture(const FMasterDto &guest);
    // After a login: changes that arrived although the program didn't live to hear of it.
    static void resume();

private:
    void checkStay(const QString &id);
    void checkStayLater(const QString &id);
    void fetchStay(const QString &id);

    Change change;
    const PendingTask task;
    QSet<QString> reportedIdNos; // of who is in one of the rooms
    QStringList sharedRooms;     // rooms in which somebody came along
};
