#pragma once

#include "device/scan.h"
#include "hotel/stay/stay_desk.h"

#include <QObject>

// A stay on its way into the house, and what follows each save of one: police, photos, greetings, deposit, nights
// without a price. It outlives its form, which may show another stay by then, and ends with the login.
class StaySave : public QObject
{
    Q_OBJECT

public:
    // As it was typed, and as it was received: a new record for a new stay.
    StaySave(const FMasterDto &stay, const FMasterDto &loaded);

    QHash<QString, ScannedGuest> documents; // of the guests, by number
    bool goesOn = false;                    // the user is typing on: nothing is asked or told that can wait
    bool isOneOfMany = false;               // nobody is greeted, nor asked about each door card
    bool isRegistered = false;              // the police told of the guests, and hear nothing new
    // Whose documents are those of guests in other rooms. They have booked several; who lives in this one is reported
    // once they are named.
    QSet<QString> elsewhere;
    // Another call where the hotel has the stay already, such as a reserved room.
    std::function<void(const Reply<FMasterDto> &saved, const Reply<Fault> &failed)> send;

    // Who comes into a dirty room is asked about first.
    void begin();

    // Checks reserved stays in, each into its room; the last of them is due on this day. The hotel answers the
    // reservation when its deposit may move to one of them.
    static void checkIn(Num reservation, const QStringList &stays, const QStringList &rooms, const QDateTime &due,
                        const Reply<std::optional<FMasterDto>> &done, const Reply<Fault> &failed);
    // Checks walk-ins in, each into a room of its own; answers those who are in, if any, and tells of the others.
    static void checkIn(const QList<FMasterDto> &stays, const Reply<QList<ResrvListDto>> &done);
    // Takes somebody out of the room and answers its stay.
    static void takeOut(const FMasterDto &guest, const Reply<FMasterDto> &done);
    // After a login: check-ins that arrived although the program didn't live to hear of it.
    static void resume();

Q_SIGNALS:
    // A dirty room, and the user wants another one.
    void declined();
    // What the hotel refused, the user has read.
    void failed(const Fault &fault);
    void saved(const FMasterDto &answer);
    // The hotel knows more of a guest since.
    void learned(Num guest, const std::function<void(FMasterDto &guest)> &change);

private:
    // What is still owed to stays whose answer got lost stands in stay_owed.cpp, with check-ins of several at once.
    struct Owed;
    static std::shared_ptr<Owed> owe(const Owed &owed);
    static std::shared_ptr<Owed> owe(const FMasterDto &stay, const FMasterDto &before);
    static void forget(const std::shared_ptr<Owed> &owed);
    static void unheard(const std::shared_ptr<Owed> &owed, const Fault &fault);
    static void look(const std::shared_ptr<Owed> &owed, const QString &id);
    static void lookLater(const std::shared_ptr<Owed> &owed, const QString &id);
    static void ask(const std::shared_ptr<Owed> &owed, const QString &id);
    // Check-ins whose answers got lost: what follows them goes on as soon as the hotel tells that they arrived.
    static void hearOf(const Underway &sent);
    static void hearLater(const Fault &fault);
    static void tellUnheard(const Fault &fault);

    static void checkIn(Num reservation, const QStringList &stays, const Reply<std::optional<FMasterDto>> &done,
                        const Reply<Fault> &failed);
    bool comesIn() const;
    void save();
    void sendTyped(const Reply<FMasterDto> &saved, const Reply<Fault> &failed);
    void followUp(const FMasterDto &answer);
    void tellDesk(const FMasterDto &answer, const StayDesk::FollowUps &todo);
    void offerDoorCard(const FMasterDto &answer);
    void report(const StayDesk::FollowUps::Report &report, const std::shared_ptr<void> &alive);
    void keepDocument(const FMasterDto &answer);

    FMasterDto stay, loaded;
};
