#pragma once

#include "hotel/calls/unfinished.h"
#include "hotel/stay/stay.h"
#include "remote/fault.h"

// What follows a change of stays that the hotel knows, above all the reports to the police: it is still to be done when
// the answer gets lost or the program ends.
//     const auto owed = StayOwed::keep({.stays = {id}, .before = stay}); // before the change leaves
//     change(id, {login, [=] { owed->done(); }}, {login, [=](const Fault &fault) { owed->unheard(fault); }});
class StayOwed : public std::enable_shared_from_this<StayOwed>
{
public:
    struct Change
    {
        QStringList stays;       // by their ids
        FMasterDto before{};     // new where nobody was in the house
        bool isLeaving = false;  // who is taken out of the room
        bool isOneOfMany = true; // several come in at once
        bool hasArrived = false; // as the hotel said
        QDateTime sentAt = QDateTime::currentDateTime();
    };
    static std::shared_ptr<StayOwed> keep(const Change &change);
    StayOwed(const Change &change, const Unfinished &work);

    const QStringList &stays() const { return change.stays; }
    // The hotel has answered, and whoever changed the stay does what follows.
    void done() const { work.done(); }
    // It has answered, and what follows is done here.
    void arrived();
    // There was no answer, unless the hotel refused.
    void unheard(const Fault &fault);
    // The hotel is asked about each stay until it is known what became of it.
    void follow();

    // To the police's machine, which never heard of who was reserved only.
    static void tellLeft(const FMasterDto &guest);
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
