#include "hotel/member/member_service.h"
#include "hotel/rate/rate_kind.h"
#include "hotel/shared/event_types.h"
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

bool RoomGuests::hasDocument(int guest)
{
    const auto &idNo = at(guest).masterGuest.idNo;
    return scanner->hasRead(idNo) || (!idNo.isEmpty() && stored(guest).masterGuest.idNo == idNo);
}

bool RoomGuests::offerHolder(const FMasterDto &asked, const MasterGuest &holder, const std::function<void()> &take)
{
    const int guest = find(asked);
    if (guest < 0)
        return false;
    const auto &person = at(guest).masterGuest;
    const bool livesHere = stored(guest).masterBase.sta == StaySta::IN_HOUSE;
    if (person.name.isEmpty() || (!livesHere && person.idNo.isEmpty()) || MasterUtil::isSameGuest(person, holder) ||
        (!person.idNo.isEmpty() && person.idNo == holder.idNo))
        return false;
    const auto come = [this, asked, holder, take] {
        const int guest = find(asked);
        if (guest < 0)
            return;
        const auto former = at(guest);
        at(guest).masterGuest.name = holder.name;
        makeWay(guest, former);
        take();
    };
    offerDocument(holder.name, person.name, {this, come}, "card_in_place");
    Q_EMIT changed(guest); // with the card from before
    return true;
}

void RoomGuests::takeCard(int guest)
{
    auto &base = at(guest).masterBase;
    at(guest).masterDes.cardLevelDes = "";
    base.setCard("");
    if (guest == 0 && (stay->isNew() || !MasterUtil::isCrsOrder(stay->masterBase)))
        EventLocator::dispatchEvent(EventTypes::VIP_WALKOUT);
}

// The card of whom somebody else came in place. A member's rate that was agreed needs the card that brought it.
void RoomGuests::forgetCard(int guest)
{
    auto &base = at(guest).masterBase;
    if (base.memberNo.isEmpty() || lent.contains(base.memberNo))
        return;
    const auto agreed = stored(guest);
    const auto isMembers = [](const MasterBase &sold) {
        return !sold.memberNo.isEmpty() && RateKind::ofCategory(sold.ratecodeCategory).partner == RateKind::Member;
    };
    if (!isMembers(base) || !isMembers(agreed.masterBase))
        return takeCard(guest);
    base.setCard(agreed.masterBase.memberNo, agreed.masterBase.innerCardId);
    at(guest).masterDes.cardLevelDes = agreed.masterDes.cardLevelDes;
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
void RoomGuests::takeMember(const FMasterDto &asked, const VipGuestInfoDto &member, bool isSelf, bool hasDocument)
{
    const StayLocks locks(*stay);
    if (locks.all || locks.card)
        return;
    const auto known = QVariant::fromValue(member);
    if (isSelf && offerHolder(asked, MasterUtil::guestOf(GuestSource::Member, known), [=, this] {
            if (const int guest = find(asked); guest >= 0)
                takeMember(at(guest), member, true);
        }))
        return;
    if (const int guest = find(asked); guest >= 0)
        hasDocument |= this->hasDocument(guest);
    isSelf ? void(lent.remove(member.cardNo)) : void(lent.insert(member.cardNo));
    const int guest = change(asked, [&](FMasterDto &guest) {
        if (isSelf)
            MasterUtil::takeKnown(guest, asked, GuestSource::Member, known, hasDocument);
        else if (guest.isNew() && guest.masterBase.memberNo == member.cardNo && guest.masterGuest.name == member.name) {
            // Somebody has said before that it is the holder who stays.
            const auto holder = guest;
            guest.masterGuest.name = guest.masterGuest.idNo = "";
            MasterUtil::forgetFormer(guest, holder, true);
        }
        guest.masterBase.setCard(member.cardNo, member.innerCardNo.toDouble());
        guest.masterDes.cardLevelDes = member.cardLevelDes.toString();
    });
    complete(guest, isSelf && !hasDocument ? MasterUtil::guestOf(GuestSource::Member, known) : MasterGuest());
    if (guest == 0)
        EventLocator::dispatchEvent(EventTypes::VIP_WALKIN, member, isSelf);
}

void RoomGuests::useCard(const FMasterDto &holder, const MemberWithCardDto &read)
{
    const StayLocks locks(*stay);
    if (locks.all || locks.card)
        return;
    const auto known = QVariant::fromValue(read);
    if (offerHolder(holder, MasterUtil::guestOf(GuestSource::Card, known), [=, this] { useCard(holder, read); }))
        return;
    const int asked = find(holder);
    const bool isKnown = asked >= 0 && hasDocument(asked);
    const int guest = change(
        holder, [&](FMasterDto &guest) { MasterUtil::takeKnown(guest, guest, GuestSource::Card, known, isKnown); });
    complete(guest, isKnown ? MasterGuest() : MasterUtil::guestOf(GuestSource::Card, known));
    if (guest != 0)
        return;
    const auto &card = read.cardInfoDto.cardBase;
    VipGuestInfoDto member;
    member.innerCardNo = card.innerCardNo;
    member.cardNo = card.cardNo;
    member.salesman = card.salesman;
    member.rateCode = card.ratecode;
    member.name = read.memberInfoDto.memberBase.name;
    EventLocator::dispatchEvent(EventTypes::VIP_WALKIN, member, true);
}
