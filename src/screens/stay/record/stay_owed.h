#pragma once

#include "hotel/calls/unfinished.h"
#include "hotel/stay/stay.h"
#include "remote/fault.h"

// What follows a change of stays, above all the reports to the police: it is still to be done when the answer gets lost
// or the program ends.
class StayOwed : public std::enable_shared_from_this<StayOwed>
{
public:
    struct Change
    {
        QStringList stays;       // that the hotel knows
        FMasterDto before{};     // new where nobody was in the house
        bool isLeaving = false;  // who is taken out of the room
        bool isOneOfMany = true; // several come in at once
        bool hasArrived = false; // as the hotel said
        QDateTime sentAt = QDateTime::currentDateTime();
    };
    // Before the change leaves for the hotel.
    static std::shared_ptr<StayOwed> keep(const Change &change);
    StayOwed(const Change &change, const Unfinished &work);

    const QStringList &stays() const { return change.stays; }
    void done() const { work.done(); }
    // The hotel has done it, and nobody else does what follows.
    void arrived();
    void unheard(const Fault &fault);
    // The hotel is asked about each stay until it is known what became of it.
    void follow();

    // To the police's machine, which never heard of who was reserved only.
    static void tellLeft(const FMasterDto &guest);
    // Of new guests whose check-in got lost. As soon as the hotel tells that they are in, the message goes by itself,
    // and what it kept waiting goes on.
    static void tellUnheard(const Fault &fault);
    // After a login: changes that arrived although the program didn't live to hear of it.
    static void resume();

private:
    void look(const QString &id);
    void lookLater(const QString &id);
    void ask(const QString &id);

    Change change;
    const Unfinished work;
    QSet<QString> documents; // of who is in one of the rooms
    QStringList together;    // rooms in which somebody came along
};
