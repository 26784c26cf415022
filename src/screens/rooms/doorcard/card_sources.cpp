#include "screens/rooms/doorcard/card_sources.h"

#include "hotel/doorcard/door_card_service.h"
#include "hotel/staff/session.h"
#include "hotel/stay/stay.h"

using namespace DoorcardFacadeService;
using Loaded = Reply<QList<DoorcardMakeDto>>;

CardStay CardStay::of(const FMasterDto &stay)
{
    const auto &base = stay.masterBase;
    return {.kind = stay.isReservation() ? Reservation : Stay,
            .id = base.id,
            .group = base.grpAccnt,
            .linked = stay.masterLinkList.isEmpty() ? Num(0) : base.linkId,
            .rmno = base.rmno,
            .name = stay.masterGuest.name,
            .arr = base.arr,
            .dep = base.dep,
            .adult = base.adult,
            .hasSharers = !stay.masterLiveList.isEmpty()};
}

namespace {

bool isStay(const CardStay &stay) { return stay.kind == CardStay::Stay; }
bool isLinked(const CardStay &stay) { return isStay(stay) && stay.linked.orZero() > 0; }
bool isInGroup(const CardStay &stay) { return isStay(stay) && stay.group.orZero() > 0; }
bool isShared(const CardStay &stay) { return isStay(stay) && stay.hasSharers; }
bool isReservation(const CardStay &stay) { return stay.kind == CardStay::Reservation; }
bool areSeveral(const CardStay &stay) { return stay.kind == CardStay::Several; }

// Another new card would lock out whoever of the room has one already.
void withOthers(const CardStay &stay, DoorcardMakeDto own, bool isDirect, const Loaded &loaded)
{
    const Loaded known{UserManager::whileLoggedIn(), [=](const QList<DoorcardMakeDto> &guests) mutable {
                           if (std::ranges::any_of(guests, [&](const DoorcardMakeDto &guest) {
                                   return guest.rmno == own.rmno && guest.num.orZero() != 0;
                               }))
                               own.cardType = false;
                           loaded({own});
                       }};
    isDirect ? getLiveMakeCardDto({}, stay.id.toString(), known) : masterIdRead(stay.id, known);
}

void ownRoom(const CardStay &stay, const Loaded &loaded)
{
    sumDoorcardByaccnt(stay.id, stay.rmno, {UserManager::whileLoggedIn(), [=](Num made) {
                                                DoorcardMakeDto card;
                                                card.id = stay.id;
                                                card.rmno = stay.rmno;
                                                card.name = stay.name;
                                                card.arr = stay.arr;
                                                card.dep = stay.dep;
                                                card.linkId = stay.linked;
                                                card.rsvId = stay.group;
                                                card.adult = stay.adult;
                                                card.num = made.orZero();
                                                withOthers(stay, card, false, loaded);
                                            }});
}

void ownRow(const CardStay &stay, const Loaded &loaded)
{
    getMasterMakeCardDto(stay.id.toString(),
                         {UserManager::whileLoggedIn(), [=](const std::optional<DoorcardMakeDto> &card) {
                              card ? withOthers(stay, *card, true, loaded) : loaded({});
                          }});
}

void eachGuest(const CardStay &stay, const Loaded &loaded)
{
    const Loaded guests{UserManager::whileLoggedIn(),
                        [=](const QList<DoorcardMakeDto> &cards) { loaded(joinedByRoom(cards)); }};
    if (isLinked(stay))
        linkDoorcardRead(stay.linked, guests);
    else
        isShared(stay) ? masterIdRead(stay.id, guests) : ownRoom(stay, guests);
}

} // namespace

QList<CardSource> cardSources(bool isDirect)
{
    QList<CardSource> sources;
    if (isDirect)
        sources = {
            {"door_card_this_room", isStay, ownRow},
            {"door_card_linked", isLinked,
             [](const CardStay &stay, const Loaded &loaded) {
                 getLinkedMakeCardDto({}, stay.linked.toString(), loaded);
             },
             true},
            {"door_card_group", isInGroup,
             [](const CardStay &stay, const Loaded &loaded) { getGroupMakeCardDto({}, stay.group.toString(), loaded); },
             true},
            {"door_card_sharers", isShared,
             [](const CardStay &stay, const Loaded &loaded) { getLiveMakeCardDto({}, stay.id.toString(), loaded); },
             true},
        };
    else
        sources = {
            {"door_card_this_room", isStay, ownRoom},
            {"door_card_sharers", isShared,
             [](const CardStay &stay, const Loaded &loaded) { masterIdRead(stay.id, loaded); }, true},
            {"door_card_linked", isLinked,
             [](const CardStay &stay, const Loaded &loaded) { linkDoorcardRead(stay.linked, loaded); }, true},
            {"door_card_group", isInGroup,
             [](const CardStay &stay, const Loaded &loaded) { groupDoorcardRead(stay.group, loaded); }, true},
            {"door_card_people", isStay, eachGuest, true, true},
        };
    return sources +
           QList<CardSource>{
               {.caption = "door_card_reserved",
                .isThere = isReservation,
                .load =
                    [=](const CardStay &stay, const Loaded &loaded) {
                        isDirect ? getResrvMakeCardDto({}, stay.id.toString(), "R", loaded)
                                 : rsvDoorcardRead(stay.id.toString(), loaded);
                    },
                .oneByOne = true,
                .ofStay = false},
               {.caption = "door_card_arrived",
                .isThere = isReservation,
                .load = [](const CardStay &stay,
                           const Loaded &loaded) { getResrvMakeCardDto({}, stay.id.toString(), "I", loaded); },
                .oneByOne = true},
               {.caption = "door_card_chosen",
                .isThere = areSeveral,
                .load = [](const CardStay &stay, const Loaded &loaded) { getBatchMakeCardDto({}, stay.stays, loaded); },
                .oneByOne = true},
           };
}
