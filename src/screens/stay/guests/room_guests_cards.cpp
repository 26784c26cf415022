#include "hotel/member/member_service.h"
#include "hotel/rate/rate_kind.h"
#include "hotel/stay/stay_desk.h"
#include "hotel/stay/stay_locks.h"
#include "screens/cards/list_member_query_wnd.h"
#include "screens/stay/guests/document_scanner.h"
#include "screens/stay/guests/identity_check.h"
#include "screens/stay/guests/room_guests.h"

// The guests' member cards.

void RoomGuests::cardLeft(int guest, const QString &typed, bool isTyped)
{
    if (!has(guest))
        return;
    ways.take();
    auto &base = at(guest).masterBase;
    if (typed == base.memberNo && !isTyped)
        return;
    if (!typed.isEmpty())
        return findCard(at(guest), typed);
    takeCard(guest);
    Q_EMIT changed(guest);
}

FMasterDto RoomGuests::stored(int guest)
{
    auto before = stay.loaded();
    const auto *known = at(guest).isNew() ? nullptr : StayDesk::guestOf(before, at(guest).masterBase.id);
    return known ? *known : FMasterDto();
}

bool RoomGuests::offerHolder(int guest, const Telling &holder, const std::function<void(Meant)> &take)
{
    if (holder.said || tracesOf(at(guest)).facts.meant().whoIsMeant(holder) != Meant::Unsure)
        return false;
    offer(guest, holder.facts["name"].toString(), holder.facts["idNo"].toString(), "card_in_place",
          [take](const FMasterDto &) { take(Meant::Another); });
    Q_EMIT changed(guest); // with the card from before
    return true;
}

void RoomGuests::takeCard(int guest)
{
    auto &base = at(guest).masterBase;
    at(guest).masterDes.cardLevelDes = "";
    base.setCard("");
    if (guest == 0 && (stay->isNew() || !MasterUtil::isCrsOrder(stay->masterBase)))
        Q_EMIT stay.memberLeft();
}

// To whoever is meant by now. A member's rate that was agreed needs the card that brought it.
void RoomGuests::followCard(int guest, const QString &own)
{
    auto &base = at(guest).masterBase;
    const auto agreed = stored(guest);
    const auto isMembers = [](const MasterBase &sold) {
        return !sold.memberNo.isEmpty() && RateKind::ofCategory(sold.ratecodeCategory).partner == RateKind::Member;
    };
    const bool isAgreed = isMembers(base) && isMembers(agreed.masterBase);
    if (!isAgreed && !base.memberNo.isEmpty())
        takeCard(guest);
    if (isAgreed || (!own.isEmpty() && own == agreed.masterBase.memberNo)) {
        base.setCard(agreed.masterBase.memberNo, agreed.masterBase.innerCardId);
        at(guest).masterDes.cardLevelDes = agreed.masterDes.cardLevelDes;
    } else if (!own.isEmpty())
        useCard(at(guest), "self", own);
}

void RoomGuests::findCard(const FMasterDto &asked, const QString &typed)
{
    ListMemberQueryWnd::open(typed, {this, [this, asked](const QString &action, const QVariant &card) {
                                         if (action != u"close")
                                             useCard(asked, action, value(card, "card_no").toString());
                                         else if (const int guest = find(asked); guest >= 0)
                                             Q_EMIT changed(guest); // with the card from before
                                     }});
}

void RoomGuests::useCard(const FMasterDto &guest, const QString &action, const QString &cardNo)
{
    if (cardNo.isEmpty())
        return;
    ways.take();
    FMemberFacadeService::findHolder(cardNo,
                                     {this, [=, this, open = identity->asking()](const VipGuestInfoDto &member) {
                                          takeMember(guest, member, action == u"self");
                                      }});
}

// The rate follows the main guest's card; a sharer's stays the sharer's own.
void RoomGuests::takeMember(const FMasterDto &asked, const VipGuestInfoDto &member, bool isSelf, const QString &number,
                            std::optional<Meant> said)
{
    const StayLocks locks(*stay);
    const int guest = find(asked);
    if (locks.all || locks.card || guest < 0)
        return;
    auto holder = Telling::of(GuestSource::Member, QVariant::fromValue(member), number);
    holder.said = said;
    if (isSelf && offerHolder(guest, holder, [=, this](Meant who) { takeMember(asked, member, true, number, who); }))
        return;
    if (!isSelf)
        holder = {Teller::Form, {{"masterBase.memberNo", member.cardNo}}};
    at(guest).masterDes.cardLevelDes = member.cardLevelDes.toString();
    tell(guest, holder, member.innerCardNo.toDouble());
    if (guest == 0)
        Q_EMIT stay.memberCame(member, isSelf);
}

void RoomGuests::useCard(const FMasterDto &asked, const MemberWithCardDto &read) { useCard(asked, read, {}); }

void RoomGuests::useCard(const FMasterDto &asked, const MemberWithCardDto &read, std::optional<Meant> said)
{
    const StayLocks locks(*stay);
    const int guest = find(asked);
    if (locks.all || locks.card || guest < 0)
        return;
    auto holder = Telling::of(GuestSource::Card, QVariant::fromValue(read));
    holder.said = said;
    if (offerHolder(guest, holder, [=, this](Meant who) { useCard(asked, read, who); }))
        return;
    const auto &card = read.cardInfoDto.cardBase;
    tell(guest, holder, card.innerCardNo.toDouble());
    if (guest != 0)
        return;
    VipGuestInfoDto member;
    member.innerCardNo = card.innerCardNo;
    member.cardNo = card.cardNo;
    member.salesman = card.salesman;
    member.rateCode = card.ratecode;
    member.name = read.memberInfoDto.memberBase.name;
    Q_EMIT stay.memberCame(member, true);
}
