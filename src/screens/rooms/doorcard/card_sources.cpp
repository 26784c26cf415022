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

bool isSingleStayScope(const DoorCardScope &stay) { return stay.kind == DoorCardScope::SingleStay; }
bool hasLinkedRooms(const DoorCardScope &stay) { return isSingleStayScope(stay) && stay.linkId.orZero() > 0; }
bool belongsToGroup(const DoorCardScope &stay) { return isSingleStayScope(stay) && stay.groupId.orZero() > 0; }
bool isRoomShared(const DoorCardScope &stay) { return isSingleStayScope(stay) && stay.hasSharers; }
bool isReservationScope(const DoorCardScope &stay) { return stay.kind == DoorCardScope::Reservation; }
bool isSelectedStaysScope(const DoorCardScope &stay) { return stay.kind == DoorCardScope::SelectedStays; }

// Returns a callback that receives the existing cards of the room's guests, and passes `card` to `loaded`. If the room
// has cards already, this card is made as a copy, because a new card would invalidate them.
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

void fetchCardToMakeForRoom(const DoorCardScope &stay, const CardsCallback &loaded)
{
    const auto createCard = [stay, loaded](Num existingCardCount) {
        DoorcardMakeDto card;
        card.id = stay.id;
        card.rmno = stay.rmno;
        card.name = stay.name;
        card.arr = stay.arr;
        card.dep = stay.dep;
        card.linkId = stay.linkId;
        card.rsvId = stay.groupId;
        card.adult = stay.adult;
        card.num = existingCardCount.orZero();
        // masterIdRead() fetches all guests who share the room.
        masterIdRead(stay.id, passAsCopyIfRoomHasCards(card, loaded));
    };
    sumDoorcardByaccnt(stay.id, stay.rmno, {UserManager::sessionContext(), createCard});
}

void fetchCardForEncoderWithoutGateway(const DoorCardScope &stay, const CardsCallback &loaded)
{
    const auto passCard = [stay, loaded](const std::optional<DoorcardMakeDto> &card) {
        const QList<DoorcardMakeDto> noCards;
        if (card)
            getLiveMakeCardDto(stay.id.toString(), passAsCopyIfRoomHasCards(*card, loaded));
        else
            loaded(noCards);
    };
    getMasterMakeCardDto(stay.id.toString(), {UserManager::sessionContext(), passCard});
}

// Fetches one row for each room, for the tab on which every guest of a room gets a card.
void fetchCardRowsMergedByRoom(const DoorCardScope &stay, const CardsCallback &loaded)
{
    const CardsCallback mergeCardsOfGuests{
        UserManager::sessionContext(), [=](const QList<DoorcardMakeDto> &cards) { loaded(mergeGuestsByRoom(cards)); }};
    if (hasLinkedRooms(stay))
        linkDoorcardRead(stay.linkId, mergeCardsOfGuests);
    else if (isRoomShared(stay))
        masterIdRead(stay.id, mergeCardsOfGuests);
    else
        fetchCardToMakeForRoom(stay, mergeCardsOfGuests);
}

} // namespace

QList<DoorCardTab> createDoorCardTabs(bool usesEncoderWithoutGateway)
{
    QList<DoorCardTab> tabs{
        {.caption = "door_card_this_room",
         .isAvailable = isSingleStayScope,
         .fetchCardsToMake = usesEncoderWithoutGateway ? fetchCardForEncoderWithoutGateway : fetchCardToMakeForRoom,
         .promptsForEachCard = false}};
    if (usesEncoderWithoutGateway)
        tabs += QList<DoorCardTab>{
            {"door_card_linked", hasLinkedRooms,
             [](const DoorCardScope &stay, const CardsCallback &loaded) {
                 getLinkedMakeCardDto(stay.linkId.toString(), loaded);
             }},
            {"door_card_group", belongsToGroup,
             [](const DoorCardScope &stay, const CardsCallback &loaded) {
                 getGroupMakeCardDto(stay.groupId.toString(), loaded);
             }},
            {"door_card_sharers", isRoomShared,
             [](const DoorCardScope &stay, const CardsCallback &loaded) {
                 getLiveMakeCardDto(stay.id.toString(), loaded);
             }},
        };
    else
        tabs += QList<DoorCardTab>{
            {"door_card_sharers", isRoomShared,
             [](const DoorCardScope &stay, const CardsCallback &loaded) { masterIdRead(stay.id, loaded); }},
            {"door_card_linked", hasLinkedRooms,
             [](const DoorCardScope &stay, const CardsCallback &loaded) { linkDoorcardRead(stay.linkId, loaded); }},
            {"door_card_group", belongsToGroup,
             [](const DoorCardScope &stay, const CardsCallback &loaded) { groupDoorcardRead(stay.groupId, loaded); }},
            {.caption = "door_card_people",
             .isAvailable = isSingleStayScope,
             .fetchCardsToMake = fetchCardRowsMergedByRoom,
             .makesOneCardPerPerson = true},
        };
    const auto fetchCardsOfExpectedGuests = [usesEncoderWithoutGateway](const DoorCardScope &stay,
                                                                        const CardsCallback &loaded) {
        if (usesEncoderWithoutGateway)
            getResrvMakeCardDto(stay.id.toString(), StaySta::RESERVED, loaded);
        else
            rsvDoorcardRead(stay.id.toString(), loaded);
    };
    tabs += QList<DoorCardTab>{
        {.caption = "door_card_reserved",
         .isAvailable = isReservationScope,
         .fetchCardsToMake = fetchCardsOfExpectedGuests,
         .isForCheckedInGuests = false},
        {"door_card_arrived", isReservationScope,
         [](const DoorCardScope &stay, const CardsCallback &loaded) {
             getResrvMakeCardDto(stay.id.toString(), StaySta::IN_HOUSE, loaded);
         }},
        {"door_card_chosen", isSelectedStaysScope,
         [](const DoorCardScope &stay, const CardsCallback &loaded) {
             getBatchMakeCardDto(stay.idsOfSelectedStays, loaded);
         }},
    };
    return tabs;
}
