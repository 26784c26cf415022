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
    bool isApart = false;                   // what a form has typed and not saved isn't part of it
    bool isOneOfMany = false;               // nobody is greeted, nor asked about each door card
    bool isRegistered = false;              // the police told of the guests, and hear nothing new
    // Whose documents are those of guests in other rooms. They have booked several; who lives in this one is reported
    // once they are named.
    QSet<QString> elsewhere;
    // Another call where the hotel has the stay already, such as a reserved room.
    std::function<void(const Reply<FMasterDto> &saved, const Reply<Fault> &failed)> send;

    // Who comes into a dirty room is asked about first.
    void begin();
    // What follows where the hotel has it already.
    void followUp(const FMasterDto &answer);

Q_SIGNALS:
    // A dirty room, and the user wants another one.
    void declined();
    // What the hotel refused, the user has read.
    void failed(const Fault &fault);
    void saved(const FMasterDto &answer);
    // The hotel knows more of a guest since.
    void learned(Num guest, const std::function<void(FMasterDto &guest)> &change);

private:
    bool comesIn() const;
    void save();
    void sendNow();
    void sendTyped(const Reply<FMasterDto> &saved, const Reply<Fault> &failed);
    void tellDesk(const FMasterDto &answer, const StayDesk::FollowUps &todo);
    void offerDoorCard(const FMasterDto &answer);
    void report(const StayDesk::FollowUps::Report &report, const std::shared_ptr<void> &alive);
    void keepDocument(const FMasterDto &answer);

    FMasterDto stay, loaded;
    bool hasLookedAgain = false;
};
