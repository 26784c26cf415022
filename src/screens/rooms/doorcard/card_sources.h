#pragma once

#include "base/callback.h"
#include "hotel/doorcard/door_card_settings.h"

struct FMasterDto;

// Defines for which stays door cards are made: for a single stay, for a reservation or for several stays.
struct DoorCardScope
{
    enum Kind { SingleStay, Reservation, SelectedStays };

    Kind kind = SingleStay;
    Num id, groupId;
    Num linkId; // the same for all stays whose rooms are linked
    QString rmno, name;
    QDateTime arr, dep;
    int adult = 1;
    bool hasSharers = false;
    QStringList idsOfSelectedStays{};

    static DoorCardScope fromStay(const FMasterDto &stay);
};

// A tab of the door card window, such as the room itself or its linked rooms. `fetchCardsToMake` fetches the rows of
// the tab.
struct DoorCardTab
{
    const char *caption;
    std::function<bool(const DoorCardScope &stay)> isAvailable;
    std::function<void(const DoorCardScope &stay, const Callback<QList<DoorcardMakeDto>> &loaded)> fetchCardsToMake;
    bool promptsForEachCard = true;
    bool makesOneCardPerPerson = false;
    bool isForCheckedInGuests = true;
};
QList<DoorCardTab> createDoorCardTabs(bool usesDirectEncoder);
