#pragma once

#include "base/callback.h"
#include "hotel/doorcard/door_card.h"

// The hotel's rules for door cards.
struct DoorCardSettings
{
    bool usesEncoderWithoutGateway = false; // connects to the encoder without the device gateway

    std::optional<int> validMinutesBeforeArrival, validMinutesAfterDeparture;
    bool areCardsValidImmediately = false; // cards are valid immediately, not only from the guest's arrival
    bool showsOneRowPerRoom = false;
    int maxCardsPerCheckedInGuest = 0, maxCardsPerExpectedGuest = 0; // 0 if unlimited

    // Values of `cardSeriesNumberScope`: new cards are counted for each room, or together for the whole hotel. Any
    // other value also means "for the whole hotel", except for an empty one if the hotel uses the device gateway.
    static constexpr QLatin1String CountedByRoom{"1"}, CountedByHotel{"2"};
    QString cardSeriesNumberScope;
    bool storesSeriesNumberFromEncoder = false; // the encoder generates the numbers, and they have to be stored
    bool reportsOverwrittenCard = false;
    bool subtractsCancelledCardFromGuest = false; // cancelling a card reduces the number of the selected guest's cards
    bool requiresCheckIn = false;
    bool allowsCardsWithoutGuest = false;       // allows cards for a room that has no guest
    bool allowsRefreshingExistingCards = false; // existing cards can be written again, without counting as further ones
    QTime lateDepartureTime{18, 0};             // a button extends cards to this time on the day of departure

    static DoorCardSettings load();
    bool areSeriesNumbersCountedByRoom() const { return cardSeriesNumberScope == CountedByRoom; }
    bool areSeriesNumbersCountedByHotel() const
    {
        const bool areCardsUncounted = !usesEncoderWithoutGateway && cardSeriesNumberScope.isEmpty();
        return !areSeriesNumbersCountedByRoom() && !areCardsUncounted;
    }
    int maxCardsPerGuest(bool isGuestCheckedIn) const
    {
        return isGuestCheckedIn ? maxCardsPerCheckedInGuest : maxCardsPerExpectedGuest;
    }
};

// To be called after the cards were loaded. With showsOneRowPerRoom, first merges the cards of each room. Then sets the
// validity of each card, and whether it is a new card or a copy. A new card invalidates all earlier cards of the room.
// So only the first card of a room can be a new one, and only if the room has no card yet, or if its card was lost.
void prepareCardsForMaking(QList<DoorcardMakeDto> &cards, const DoorCardSettings &rules, const QDateTime &now,
                           const QStringList &roomsWithLostCard = {});
// To be called after the user has changed the card in `row`. If it is now the new card of its room, the room's other
// cards become copies. For an encoder without a gateway, also sets the begin of all new cards, to `now`.
void updateCardsAfterEdit(QList<DoorcardMakeDto> &cards, int row, const DoorCardSettings &rules, const QDateTime &now);
// Some encoders require that a copy becomes valid at the same time as the original card. Fetches that time from the
// server's log and passes the changed cards. The original may belong to any guest in the room.
void copyValidityStartFromOriginalCards(const QList<DoorcardMakeDto> &cards, const DoorCardSettings &rules,
                                        const Callback<QList<DoorcardMakeDto>> &done);
// Returns one row for each room, with the names of all its guests. Used if every guest of a room gets a card. The
// result has the number of cards to make in `adult`, because the record has no field for it.
QList<DoorcardMakeDto> mergeGuestsByRoom(const QList<DoorcardMakeDto> &cards);

// Returns the cards for the selected rows. With `makesCardForEachGuest`, adds a copy for each further guest in the
// room.
QList<DoorcardMakeDto> listCardsToMakeForSelectedRows(const QList<DoorcardMakeDto> &cards, bool makesCardForEachGuest);
bool hasGuestReachedCardLimit(const DoorcardMakeDto &card, int limit);

struct RoomAndExistingCardCounts
{
    int roomCount = 0, existingCardCount = 0;
};
RoomAndExistingCardCounts countRoomsAndExistingCards(const QList<DoorcardMakeDto> &cards);
