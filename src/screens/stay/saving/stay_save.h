#pragma once

#include "device/commands.h"
#include "screens/stay/saving/stay_follow_up.h"

#include <QObject>

// A stay on its way to the hotel, from the save to what follows it. It outlives its form, which may show another stay
// by then, and ends with the login.
//     auto *save = new StaySave(*stay, stay.loaded()); // deletes itself
//     connect(save, &StaySave::saved, this, ...);
//     save->begin();
class StaySave : public QObject
{
    Q_OBJECT

public:
    // As it was typed, and as it was received: a new record for a new stay.
    StaySave(const FMasterDto &stay, const FMasterDto &loaded);

    StayFollowUp followUp;      // after it was saved
    bool keepsTrayItem = false; // what a form has typed and not saved isn't part of it
    // In place of the usual call where the hotel has the stay already, such as a reserved room.
    std::function<void(const Callback<FMasterDto> &saved, const Callback<Fault> &failed)> sendRequest;

    // Who comes into a dirty room is asked about first.
    void start();

Q_SIGNALS:
    // A dirty room, and the user wants another one.
    void declined();
    // What the hotel refused, the user has read.
    void failed(const Fault &fault);
    void saved(const FMasterDto &answer);

private:
    bool entersNewRoom() const;
    // It may be in the house by now, though this form never heard of it: what was typed is then a change of it.
    void findUnreportedCheckIn();
    void sendNow();
    void fail(const Fault &fault);
    // The hotel answers as it was sent, though the police may have heard of a guest since.
    FMasterDto withPoliceStatus(FMasterDto answer) const;
    // The usual call of `send`
    void sendEdits(const Callback<FMasterDto> &saved, const Callback<Fault> &failed);

    FMasterDto stay, loaded;
    bool hasRetried = false;
    QList<PoliceReport> sentPoliceReports; // meanwhile
};
