#include "screens/rooms/doorcard/card_sources.h"

#include "hotel/doorcard/door_card_service.h"
#include "hotel/staff/session.h"
#include "hotel/stay/stay.h"

using namespace DoorcardFacadeService;
using CardsCallback = Callback<QList<DoorcardMakeDto>>;

DoorCardScope DoorCardScope::fromStay(const FMasterDto &stay)
{
    const auto &base = stay.masterBase;
    return {.kind = stay.isWholeReservation() ? Reservation : SingleStay,
            .id = base.id,
            .groupId = base.grpAccnt,
            .linkId = stay.masterLinkList.isEmpty() ? Num(0) : base.linkId, // 0 if no other room is linked
            .rmno = base.rmno,
            .name = stay.masterGuest.name,
            .arr = base.arr,
            .dep = base.dep,
            .adult = base.adult,
            .hasSharers = !stay.masterLiveList.isEmpty()};
}

namespace {

bool isSingleStayScope(const DoorCardScope &scope) { return scope.kind == DoorCardScope::SingleStay; }
bool hasLinkedRooms(const DoorCardScope &scope) { return isSingleStayScope(scope) && scope.linkId.orZero() > 0; }
bool belongsToGroup(const DoorCardScope &scope) { return isSingleStayScope(scope) && scope.groupId.orZero() > 0; }
bool isRoomShared(const DoorCardScope &scope) { return isSingleStayScope(scope) && scope.hasSharers; }
bool isReservationScope(const DoorCardScope &scope) { return scope.kind == DoorCardScope::Reservation; }
bool isSelectedStaysScope(const DoorCardScope &scope) { return scope.kind == DoorCardScope::SelectedStays; }

// Returns a callback for a request that fetches the guests of the room. It passes `card` to `loaded`. If a guest
// already has a card, `card` becomes a copy, because a new card would invalidate the existing ones.
CardsCallback passAsCopyIfRoomHasCards(const DoorcardMakeDto &card, const CardsCallback &loaded)
{
    const auto passCard = [card, loaded](const QList<DoorcardMakeDto> &guests) {
        const bool hasRoomCards = std::ranges::any_of(
            guests, [&](const DoorcardMakeDto &guest) { return guest.rmno == card.rmno && guest.num.orZero() != 0; });
        auto cardToMake = card;
        if (hasRoomCards)
            cardToMake.cardType = false; // a copy
        loaded({cardToMake});
    };
    return {UserManager::sessionContext(), passCard};
}

void fetchCardToMakeForRoom(const DoorCardScope &scope, const CardsCallback &loaded)
{
    const auto createCard = [scope, loaded](Num existingCardCount) {
        DoorcardMakeDto card;
        card.id = scope.id;
        card.rmno = scope.rmno;
        card.name = scope.name;
        card.arr = scope.arr;
        card.dep = scope.dep;
        card.linkId = scope.linkId;
        card.rsvId = scope.groupId; // id of the group's reservation
        card.adult = scope.adult;
        card.num = existingCardCount.orZero();
        // Fetches all guests who share the room.
        masterIdRead(scope.id, passAsCopyIfRoomHasCards(card, loaded));
    };
    sumDoorcardByaccnt(scope.id, scope.rmno, {UserManager::sessionContext(), createCard});
}

void fetchCardForEncoderWithoutGateway(const DoorCardScope &scope, const CardsCallback &loaded)
{
    const auto passCard = [scope, loaded](const std::optional<DoorcardMakeDto> &card) {
        const QList<DoorcardMakeDto> noCards;
        if (card)
            getLiveMakeCardDto(scope.id.toString(), passAsCopyIfRoomHasCards(*card, loaded));
        else
            loaded(noCards);
    };
    getMasterMakeCardDto(scope.id.toString(), {UserManager::sessionContext(), passCard});
}

// Fetches one row for each room, for the tab on which every guest of a room gets a card.
void fetchCardRowsMergedByRoom(const DoorCardScope &scope, const CardsCallback &loaded)
{
    const CardsCallback mergeCardsOfGuests{
        UserManager::sessionContext(), [=](const QList<DoorcardMakeDto> &cards) { loaded(mergeGuestsByRoom(cards)); }};
    if (hasLinkedRooms(scope))
        linkDoorcardRead(scope.linkId, mergeCardsOfGuests);
    else if (isRoomShared(scope))
        masterIdRead(scope.id, mergeCardsOfGuests);
    else
        fetchCardToMakeForRoom(scope, mergeCardsOfGuests);
}

} // namespace

QList<DoorCardTab> createDoorCardTabs(bool usesEncoderWithoutGateway)
{
    QList<DoorCardTab> tabs{
        {.caption = "door_card_this_room",
         .isAvailable = isSingleStayScope,
         .fetchCardsToMake = usesEncoderWithoutGateway ? fetchCardForEncoderWithoutGateway : fetchCardToMakeForRoom,
         .promptsForEachCard = false}};
    // The server has separate requests for encoders without a gateway.
    if (usesEncoderWithoutGateway)
        tabs += QList<DoorCardTab>{
            {"door_card_linked", hasLinkedRooms,
             [](const DoorCardScope &scope, const CardsCallback &loaded) {
                 getLinkedMakeCardDto(scope.linkId.toString(), loaded);
             }},
            {"door_card_group", belongsToGroup,
             [](const DoorCardScope &scope, const CardsCallback &loaded) {
                 getGroupMakeCardDto(scope.groupId.toString(), loaded);
             }},
            {"door_card_sharers", isRoomShared,
             [](const DoorCardScope &scope, const CardsCallback &loaded) {
                 getLiveMakeCardDto(scope.id.toString(), loaded);
             }},
        };
    else
        tabs += QList<DoorCardTab>{
            {"door_card_sharers", isRoomShared,
             [](const DoorCardScope &scope, const CardsCallback &loaded) { masterIdRead(scope.id, loaded); }},
            {"door_card_linked", hasLinkedRooms,
             [](const DoorCardScope &scope, const CardsCallback &loaded) { linkDoorcardRead(scope.linkId, loaded); }},
            {"door_card_group", belongsToGroup,
             [](const DoorCardScope &scope, const CardsCallback &loaded) { groupDoorcardRead(scope.groupId, loaded); }},
            {.caption = "door_card_people",
             .isAvailable = isSingleStayScope,
             .fetchCardsToMake = fetchCardRowsMergedByRoom,
             .makesOneCardPerPerson = true},
        };
    const auto fetchCardsOfExpectedGuests = [usesEncoderWithoutGateway](const DoorCardScope &scope,
                                                                        const CardsCallback &loaded) {
        if (usesEncoderWithoutGateway)
            getResrvMakeCardDto(scope.id.toString(), StaySta::RESERVED, loaded);
        else
            rsvDoorcardRead(scope.id.toString(), loaded);
    };
    tabs += QList<DoorCardTab>{
        {.caption = "door_card_reserved",
         .isAvailable = isReservationScope,
         .fetchCardsToMake = fetchCardsOfExpectedGuests,
         .isForCheckedInGuests = false},
        // For guests in the house, the request is the same for all encoders.
        {"door_card_arrived", isReservationScope,
         [](const DoorCardScope &scope, const CardsCallback &loaded) {
             getResrvMakeCardDto(scope.id.toString(), StaySta::IN_HOUSE, loaded);
         }},
        {"door_card_chosen", isSelectedStaysScope,
         [](const DoorCardScope &scope, const CardsCallback &loaded) {
             getBatchMakeCardDto(scope.idsOfSelectedStays, loaded);
         }},
    };
    return tabs;
}
