#pragma once

#include "base/callback.h"
#include "hotel/doorcard/door_card.h"

// How the hotel wants its door cards, read from its settings.
struct DoorCardRules
{
    bool usesDirectEncoder = false; // the program speaks to the encoder itself

    std::optional<int> minutesBeforeArrival,
        minutesAfterDeparture;         // minutes before the arrival and after the departure
    bool startsNow = false;            // a card begins when it is made
    bool oneRowPerRoom = false;        // guests of a room share a row
    int stayLimit = 0, resrvLimit = 0; // cards a row; 0 for none

    QString lotNumberSource;              // where the number of a new card's lot comes from
    bool storesLotNumber = false;         // what the encoder says of it is stored
    bool reportsOverwrittenCard = false;  // the encoder tells which card it writes over
    bool cancelsForSelectedGuest = false; // a cancelled card counts for the selected guest
    bool requiresCheckIn = false;         // no card before the check-in
    bool allowsTemporaryCards = false;    // cards for a room without a stay
    bool allowsRewriting = false;         // cards are written again without counting them
    QTime lateDepartureTime{18, 0};       // for guests who leave late

    static DoorCardRules load();
    int limit(bool ofStay) const { return ofStay ? stayLimit : resrvLimit; }
};

// Rows that were loaded become cards: their times, and one new card a room while all others are copies of it. Where a
// guest of the room has a card already, or the row is known to be a copy, all are; where one was lost the first is new.
void prepareCards(QList<DoorcardMakeDto> &cards, const DoorCardRules &rules, const QDateTime &now,
                  const QStringList &lostCards = {});
// This row has the new card of its room, or a copy.
void chooseNewCard(QList<DoorcardMakeDto> &cards, int row, const DoorCardRules &rules, const QDateTime &now);
// Where the program speaks to the encoder itself, a copy begins with the card that it copies, whoever of the room has
// that, as far as the log knows it.
void alignCopiesWithOriginals(const QList<DoorcardMakeDto> &cards, const DoorCardRules &rules,
                              const Callback<QList<DoorcardMakeDto>> &done);
// Guests of one room in its first row, for cards by person.
QList<DoorcardMakeDto> mergeGuestsByRoom(const QList<DoorcardMakeDto> &cards);

// The cards to be written: the ticked rows, and by person as many copies more as the room has guests.
QList<DoorcardMakeDto> selectedCards(const QList<DoorcardMakeDto> &cards, bool byPerson);
bool isOverLimit(const DoorcardMakeDto &card, int limit);

struct DoorCardCounts
{
    int rooms = 0, cards = 0;
};
DoorCardCounts figuresOf(const QList<DoorcardMakeDto> &cards);
