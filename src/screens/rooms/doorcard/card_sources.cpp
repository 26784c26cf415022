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
            .linkId = stay.masterLinkList.isEmpty() ? Num(0) : base.linkId,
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

// A new card invalidates the existing cards of the room. If the room has cards already, the next one is made as a copy.
void markAsCopyIfRoomHasCards(const DoorCardScope &stay, DoorcardMakeDto card, bool usesDirectEncoder,
                              const CardsCallback &loaded)
{
    const CardsCallback markCopiesAndReturn{UserManager::sessionContext(),
                                            [=](const QList<DoorcardMakeDto> &guests) mutable {
                                                if (std::ranges::any_of(guests, [&](const DoorcardMakeDto &guest) {
                                                        return guest.rmno == card.rmno && guest.num.orZero() != 0;
                                                    }))
                                                    card.cardType = false;
                                                loaded({card});
                                            }};
    usesDirectEncoder ? getLiveMakeCardDto({}, stay.id.toString(), markCopiesAndReturn)
                      : masterIdRead(stay.id, markCopiesAndReturn);
}

void fetchCardToMakeForRoom(const DoorCardScope &stay, const CardsCallback &loaded)
{
    sumDoorcardByaccnt(stay.id, stay.rmno, {UserManager::sessionContext(), [=](Num cardCount) {
                                                DoorcardMakeDto card;
                                                card.id = stay.id;
                                                card.rmno = stay.rmno;
                                                card.name = stay.name;
                                                card.arr = stay.arr;
                                                card.dep = stay.dep;
                                                card.linkId = stay.linkId;
                                                card.rsvId = stay.groupId;
                                                card.adult = stay.adult;
                                                card.num = cardCount.orZero();
                                                markAsCopyIfRoomHasCards(stay, card, false, loaded);
                                            }});
}

void fetchCardForDirectEncoder(const DoorCardScope &stay, const CardsCallback &loaded)
{
    getMasterMakeCardDto(stay.id.toString(),
                         {UserManager::sessionContext(), [=](const std::optional<DoorcardMakeDto> &card) {
                              card ? markAsCopyIfRoomHasCards(stay, *card, true, loaded) : loaded({});
                          }});
}

void fetchCardRowsMergedByRoom(const DoorCardScope &stay, const CardsCallback &loaded)
{
    const CardsCallback mergeCardsOfGuests{
        UserManager::sessionContext(), [=](const QList<DoorcardMakeDto> &cards) { loaded(mergeGuestsByRoom(cards)); }};
    if (hasLinkedRooms(stay))
        linkDoorcardRead(stay.linkId, mergeCardsOfGuests);
    else
        isRoomShared(stay) ? masterIdRead(stay.id, mergeCardsOfGuests)
                           : fetchCardToMakeForRoom(stay, mergeCardsOfGuests);
}

} // namespace

QList<DoorCardTab> createDoorCardTabs(bool usesDirectEncoder)
{
    QList<DoorCardTab> sources;
    if (usesDirectEncoder)
        sources = {
            {"door_card_this_room", isSingleStayScope, fetchCardForDirectEncoder},
            {"door_card_linked", hasLinkedRooms,
             [](const DoorCardScope &stay, const CardsCallback &loaded) {
                 getLinkedMakeCardDto({}, stay.linkId.toString(), loaded);
             },
             true},
            {"door_card_group", belongsToGroup,
             [](const DoorCardScope &stay, const CardsCallback &loaded) {
                 getGroupMakeCardDto({}, stay.groupId.toString(), loaded);
             },
             true},
            {"door_card_sharers", isRoomShared,
             [](const DoorCardScope &stay, const CardsCallback &loaded) {
                 getLiveMakeCardDto({}, stay.id.toString(), loaded);
             },
             true},
        };
    else
        sources = {
            {"door_card_this_room", isSingleStayScope, fetchCardToMakeForRoom},
            {"door_card_sharers", isRoomShared,
             [](const DoorCardScope &stay, const CardsCallback &loaded) { masterIdRead(stay.id, loaded); }, true},
            {"door_card_linked", hasLinkedRooms,
             [](const DoorCardScope &stay, const CardsCallback &loaded) { linkDoorcardRead(stay.linkId, loaded); },
             true},
            {"door_card_group", belongsToGroup,
             [](const DoorCardScope &stay, const CardsCallback &loaded) { groupDoorcardRead(stay.groupId, loaded); },
             true},
            {"door_card_people", isSingleStayScope, fetchCardRowsMergedByRoom, true, true},
        };
    return sources + QList<DoorCardTab>{
                         {.caption = "door_card_reserved",
                          .isAvailable = isReservationScope,
                          .fetchCardsToMake =
                              [=](const DoorCardScope &stay, const CardsCallback &loaded) {
                                  usesDirectEncoder ? getResrvMakeCardDto({}, stay.id.toString(), "R", loaded)
                                                    : rsvDoorcardRead(stay.id.toString(), loaded);
                              },
                          .promptsForEachCard = true,
                          .isForCheckedInGuests = false},
                         {.caption = "door_card_arrived",
                          .isAvailable = isReservationScope,
                          .fetchCardsToMake =
                              [](const DoorCardScope &stay, const CardsCallback &loaded) {
                                  getResrvMakeCardDto({}, stay.id.toString(), "I", loaded);
                              },
                          .promptsForEachCard = true},
                         {.caption = "door_card_chosen",
                          .isAvailable = isSelectedStaysScope,
                          .fetchCardsToMake =
                              [](const DoorCardScope &stay, const CardsCallback &loaded) {
                                  getBatchMakeCardDto({}, stay.idsOfSelectedStays, loaded);
                              },
                          .promptsForEachCard = true},
                     };
}
