#pragma once

#include "base/callback.h"
#include "hotel/doorcard/door_card_settings.h"

struct FMasterDto;

// Defines for which stays door cards are made: for a single stay, for a reservation or for several stays.
struct DoorCardScope
{
    enum Kind { SingleStay, Reservation, SelectedStays };

    Kind kind = SingleStay;
    Num id;             // of the stay or reservation
    Num groupId;        // id of the group's reservation; 0 for individual guests
    Num linkId;         // the same for all stays whose rooms are linked; 0 if no other room is linked
    QString rmno, name; // room and guest
    QDateTime arr, dep;
    int adult = 1;                    // number of adults
    bool hasSharers = false;          // other guests stay in the same room
    QStringList idsOfSelectedStays{}; // only for SelectedStays, which needs none of the other fields

    static DoorCardScope fromStay(const FMasterDto &stay);
};

// A tab of the door card window, such as the room itself or its linked rooms. `fetchCardsToMake` fetches the rows of
// the tab.
struct DoorCardTab
{
    const char *caption;
    std::function<bool(const DoorCardScope &scope)> isAvailable;
    std::function<void(const DoorCardScope &scope, const Callback<QList<DoorcardMakeDto>> &loaded)> fetchCardsToMake;
    bool promptsForEachCard = true;     // asks the user to put each card on the encoder
    bool makesOneCardPerPerson = false; // otherwise, makes one card for each row
    bool isForCheckedInGuests = true;   // otherwise, for guests who haven't arrived yet
};
// The device gateway connects the program to the hotel's devices. Some encoders are connected without it.
QList<DoorCardTab> createDoorCardTabs(bool usesEncoderWithoutGateway);
