#pragma once

#include "base/callback.h"
#include "hotel/doorcard/door_card_rules.h"

struct FMasterDto;

// Whose cards are made: those of a stay, of a reservation, or of several stays.
struct DoorCardScope
{
    enum Kind { Stay, Reservation, MultipleStays };

    Kind kind = Stay;
    Num id, groupId, linkId;
    QString rmno, name;
    QDateTime arr, dep;
    int adult = 1;
    bool hasSharers = false;
    QStringList stayIds{};

    static DoorCardScope fromStay(const FMasterDto &stay);
};

// Where the rows of the window come from: the room itself, and those that go with it.
struct CardSource
{
    const char *caption;
    std::function<bool(const DoorCardScope &stay)> isAvailable;
    std::function<void(const DoorCardScope &stay, const Callback<QList<DoorcardMakeDto>> &loaded)> load;
    bool confirmsEachCard = false;
    bool onePerPerson = false;
    bool isForStay = true;
};
QList<CardSource> cardSources(bool isDirect);
