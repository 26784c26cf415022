#pragma once

#include "base/reply.h"
#include "hotel/doorcard/card_rules.h"

struct FMasterDto;

// Whose cards are made: those of a stay, of a reservation, or of several stays.
struct CardStay
{
    enum Kind { Stay, Reservation, Several };

    Kind kind = Stay;
    Num id, group, linked;
    QString rmno, name;
    QDateTime arr, dep;
    int adult = 1;
    bool hasSharers = false;
    QStringList stays{};

    static CardStay of(const FMasterDto &stay);
};

// Where the rows of the window come from: the room itself, and those that go with it.
struct CardSource
{
    const char *caption;
    std::function<bool(const CardStay &stay)> isThere;
    std::function<void(const CardStay &stay, const Reply<QList<DoorcardMakeDto>> &loaded)> load;
    bool oneByOne = false;
    bool byPerson = false;
    bool ofStay = true;
};
QList<CardSource> cardSources(bool isDirect);
