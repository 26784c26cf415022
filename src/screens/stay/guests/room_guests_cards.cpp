#include "hotel/member/member_service.h"
#include "hotel/rate/rate_kind.h"
#include "hotel/stay/stay_desk.h"
#include "hotel/stay/stay_field_locks.h"
#include "screens/cards/list_member_query_wnd.h"
#include "screens/stay/guests/document_scanner.h"
#include "screens/stay/guests/identity_check.h"
#include "screens/stay/guests/room_guests.h"

// The guests' member cards.

void RoomGuests::handleCardEdited(int guest, const QString &typed, bool isTyped)
{
    if (!isValidIndex(guest))
        return;
    options.applyInput();
    auto &base = at(guest).masterBase;
    if (typed == base.memberNo && !isTyped)
        return;
    if (!typed.isEmpty())
        return searchMember(at(guest), typed);
    removeCard(guest);
    Q_EMIT changed(guest);
}

FMasterDto RoomGuests::serverGuest(int guest)
{
    auto before = stay.loaded();
    const auto *known = at(guest).isNew() ? nullptr : StayDesk::findGuest(before, at(guest).masterBase.id);
    return known ? *known : FMasterDto();
}

bool RoomGuests::offerCardHolder(int guest, const GuestFacts &holder, const std::function<void(IdentityMatch)> &take)
{
    if (holder.userDecision || stateOf(at(guest)).facts.currentIdentity().match(holder) != IdentityMatch::Unsure)
        return false;
    offerReplacement(guest, holder.values["name"].toString(), holder.values["idNo"].toString(), "card_in_place",
                     [take](const FMasterDto &) { take(IdentityMatch::Different); });
    Q_EMIT changed(guest); // with the card from before
    return true;
}

void RoomGuests::removeCard(int guest)
{
    auto &base = at(guest).masterBase;
    at(guest).masterDes.cardLevelDes = "";
    base.setCard("");
    if (guest == 0 && (stay->isNew() || !MasterUtil::isCrsOrder(stay->masterBase)))
        Q_EMIT stay.memberRemoved();
}

// To whoever is meant by now. A member's rate that was agreed needs the card that brought it.
void RoomGuests::updateCard(int guest, const QString &own)
{
    auto &base = at(guest).masterBase;
    const auto agreed = serverGuest(guest);
    const auto isMembers = [](const MasterBase &sold) {
        return !sold.memberNo.isEmpty() && RateKind::ofCategory(sold.ratecodeCategory).partner == RateKind::Member;
    };
    const bool isAgreed = isMembers(base) && isMembers(agreed.masterBase);
    if (!isAgreed && !base.memberNo.isEmpty())
        removeCard(guest);
    if (isAgreed || (!own.isEmpty() && own == agreed.masterBase.memberNo)) {
        base.setCard(agreed.masterBase.memberNo, agreed.masterBase.innerCardId);
        at(guest).masterDes.cardLevelDes = agreed.masterDes.cardLevelDes;
    } else if (!own.isEmpty())
        applyCard(at(guest), "self", own);
}

void RoomGuests::searchMember(const FMasterDto &asked, const QString &typed)
{
    ListMemberQueryWnd::open(typed, {this, [this, asked](const QString &action, const QVariant &card) {
                                         if (action != u"close")
                                             applyCard(asked, action, value(card, "card_no").toString());
                                         else if (const int guest = indexOf(asked); guest >= 0)
                                             Q_EMIT changed(guest); // with the card from before
                                     }});
}

void RoomGuests::applyCard(const FMasterDto &guest, const QString &action, const QString &cardNo)
{
    if (cardNo.isEmpty())
        return;
    options.applyInput();
    FMemberFacadeService::findCardHolder(cardNo,
                                         {this, [=, this, open = identity->holdSave()](const VipGuestInfoDto &member) {
                                              applyMember(guest, member, action == u"self");
                                          }});
}

// The rate follows the main guest's card; a sharer's stays the sharer's own.
void RoomGuests::applyMember(const FMasterDto &asked, const VipGuestInfoDto &member, bool isSelf, const QString &number,
                             std::optional<IdentityMatch> said)
{
    const StayFieldLocks locks(*stay);
    const int guest = indexOf(asked);
    if (locks.all || locks.card || guest < 0)
        return;
    auto holder = GuestFacts::fromSource(GuestSource::Member, QVariant::fromValue(member), number);
    holder.userDecision = said;
    if (isSelf &&
        offerCardHolder(guest, holder, [=, this](IdentityMatch who) { applyMember(asked, member, true, number, who); }))
        return;
    if (!isSelf)
        holder = {FactSource::FormDefault, {{"masterBase.memberNo", member.cardNo}}};
    at(guest).masterDes.cardLevelDes = member.cardLevelDes.toString();
    applyFacts(guest, holder, member.innerCardNo.toDouble());
    if (guest == 0)
        Q_EMIT stay.memberAssigned(member, isSelf);
}

void RoomGuests::applyCard(const FMasterDto &asked, const MemberWithCardDto &read) { applyCard(asked, read, {}); }

void RoomGuests::applyCard(const FMasterDto &asked, const MemberWithCardDto &read, std::optional<IdentityMatch> said)
{
    const StayFieldLocks locks(*stay);
    const int guest = indexOf(asked);
    if (locks.all || locks.card || guest < 0)
        return;
    auto holder = GuestFacts::fromSource(GuestSource::Card, QVariant::fromValue(read));
    holder.userDecision = said;
    if (offerCardHolder(guest, holder, [=, this](IdentityMatch who) { applyCard(asked, read, who); }))
        return;
    const auto &card = read.cardInfoDto.cardBase;
    applyFacts(guest, holder, card.innerCardNo.toDouble());
    if (guest != 0)
        return;
    VipGuestInfoDto member;
    member.innerCardNo = card.innerCardNo;
    member.cardNo = card.cardNo;
    member.salesman = card.salesman;
    member.rateCode = card.ratecode;
    member.name = read.memberInfoDto.memberBase.name;
    Q_EMIT stay.memberAssigned(member, true);
}
