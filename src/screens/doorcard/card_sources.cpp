#include "screens/doorcard/card_sources.h"

#include "hotel/doorcard/door_card_service.h"
#include "hotel/staff/session.h"
#include "hotel/stay/stay.h"

using namespace DoorcardFacadeService;
using Loaded = Reply<QList<DoorcardMakeDto>>;

CardStay CardStay::of(const FMasterDto &stay)
{
    const auto &base = stay.masterBase;
    return {.id = base.id,
            .group = base.grpAccnt,
            .linked = stay.masterLinkList.isEmpty() ? Num(0) : base.linkId,
            .reservation = base.rsvId,
            .rmno = base.rmno,
            .name = stay.masterGuest.name,
            .arr = base.arr,
            .dep = base.dep,
            .adult = base.adult,
            .hasSharers = !stay.masterLiveList.isEmpty()};
}

namespace {

bool always(const CardStay &) { return true; }
bool isLinked(const CardStay &stay) { return stay.linked.orZero() > 0; }
bool isInGroup(const CardStay &stay) { return stay.group.orZero() > 0; }
bool isShared(const CardStay &stay) { return stay.hasSharers; }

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
                                                loaded({card});
                                            }});
}

void eachGuest(const CardStay &stay, const Loaded &loaded)
{
    if (!isLinked(stay))
        return ownRoom(stay, loaded);
    linkDoorcardRead(stay.linked, {UserManager::whileLoggedIn(),
                                   [=](const QList<DoorcardMakeDto> &cards) { loaded(joinedByRoom(cards)); }});
}

} // namespace

QList<CardSource> cardSources(bool isDirect)
{
    if (isDirect)
        return {
            {"door_card_this_room", always,
             [](const CardStay &stay, const Loaded &loaded) {
                 getMasterMakeCardDto(stay.id.toString(),
                                      {UserManager::whileLoggedIn(), [=](const std::optional<DoorcardMakeDto> &card) {
                                           loaded(card ? QList{*card} : QList<DoorcardMakeDto>());
                                       }});
             }},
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
             true}};
    return {{"door_card_this_room", always, ownRoom},
            {"door_card_sharers", isShared,
             [](const CardStay &stay, const Loaded &loaded) { masterIdRead(stay.id, loaded); }, true},
            {"door_card_linked", isLinked,
             [](const CardStay &stay, const Loaded &loaded) { linkDoorcardRead(stay.linked, loaded); }, true},
            {"door_card_group", isInGroup,
             [](const CardStay &stay, const Loaded &loaded) { groupDoorcardRead(stay.group, loaded); }, true},
            {"door_card_people", always, eachGuest, true, true}};
}
