#include "hotel/member/member_service.h"
#include "hotel/rate/rate_kind.h"
#include "hotel/stay/stay_field_locks.h"
#include "screens/cards/list_member_query_wnd.h"
#include "screens/stay/guests/identity_check.h"
#include "screens/stay/guests/room_guests.h"

// Assigns member cards to guests. A `snapshot` is an earlier copy of a guest: indexOf() finds this guest again, even if
// others were added or removed.

void RoomGuests::handleMemberCardEdited(int guestIndex, const QString &cardNo, bool isTyped)
{
    if (!isValidIndex(guestIndex))
        return;
    options.writeInputToGuestsCallback();
    auto &base = at(guestIndex).masterBase;
    if (cardNo == base.memberNo && !isTyped) // a number that was typed again is checked again
        return;
    if (!cardNo.isEmpty())
        return openMemberSearch(at(guestIndex), cardNo);
    removeMemberCard(guestIndex);
    Q_EMIT guestChanged(guestIndex);
}

bool RoomGuests::askIfGuestIsMemberCardHolder(int guestIndex, const GuestFacts &holder,
                                              const std::function<void(IdentityMatch)> &replace)
{
    const auto match = stateOf(at(guestIndex)).factLog.currentIdentity().compareNewFacts(holder);
    const bool hasUserDecided = holder.userIdentityDecision.has_value();
    if (hasUserDecided || match != IdentityMatch::Unsure)
        return false;
    // "Yes" means that the holder is another person.
    const auto replaceGuest = [replace](const FMasterDto &) { replace(IdentityMatch::Different); };
    showReplaceOrAddNotice(guestIndex, holder.values["name"].toString(), holder.values["idNo"].toString(),
                           "card_in_place", replaceGuest);
    Q_EMIT guestChanged(guestIndex); // shows the previous card again
    return true;
}

void RoomGuests::removeMemberCard(int guestIndex)
{
    auto &base = at(guestIndex).masterBase;
    at(guestIndex).masterDes.cardLevelDes = "";
    base.setMemberCard("");
    const bool wasBookedByCentre = !stay->isNew() && MasterUtil::isCrsOrder(stay->masterBase);
    if (guestIndex == mainGuestIndex && !wasBookedByCentre) // may change the rate, unless the booking centre has set it
        Q_EMIT stay.memberCardRemoved();
}

// Updates the card after the guest was replaced. If the stay was loaded with a member's rate and still has one, it
// keeps the card that it was loaded with, because the rate is based on this card.
void RoomGuests::updateCardAfterGuestReplacement(int guestIndex, const QString &cardNo)
{
    auto &base = at(guestIndex).masterBase;
    const auto loadedGuest = guestAsLoaded(guestIndex);
    const auto hasMemberRate = [](const MasterBase &stayBase) {
        return !stayBase.memberNo.isEmpty() &&
               RateKind::forCategoryCode(stayBase.ratecodeCategory).requiredPartner == RateKind::Member;
    };
    const bool wasLoadedWithMemberRate = hasMemberRate(loadedGuest.masterBase);
    const bool keepsRateCard = wasLoadedWithMemberRate && hasMemberRate(base);
    if (!keepsRateCard && !base.memberNo.isEmpty())
        removeMemberCard(guestIndex);
    const bool isLoadedCard = !cardNo.isEmpty() && cardNo == loadedGuest.masterBase.memberNo;
    if (keepsRateCard || isLoadedCard) { // the loaded stay contains all data of this card
        base.setMemberCard(loadedGuest.masterBase.memberNo, loadedGuest.masterBase.innerCardId);
        at(guestIndex).masterDes.cardLevelDes = loadedGuest.masterDes.cardLevelDes;
    } else if (!cardNo.isEmpty()) {
        assignMemberCard(at(guestIndex), ListMemberQueryWnd::guestIsHolder, cardNo);
    }
}

void RoomGuests::openMemberSearch(const FMasterDto &snapshot, const QString &input)
{
    const auto handleAnswer = [this, snapshot](const QString &action, const QVariant &card) {
        if (action != ListMemberQueryWnd::closedWithoutCard)
            return assignMemberCard(snapshot, action, value(card, "card_no").toString());
        const int guestIndex = indexOf(snapshot);
        if (guestIndex >= 0)
            Q_EMIT guestChanged(guestIndex); // shows the previous card again
    };
    ListMemberQueryWnd::open(input, {this, handleAnswer});
}

void RoomGuests::assignMemberCard(const FMasterDto &guest, const QString &action, const QString &cardNo)
{
    if (cardNo.isEmpty())
        return;
    options.writeInputToGuestsCallback();
    const bool isGuestCardHolder = action == ListMemberQueryWnd::guestIsHolder;
    const auto applyMember = [=, this](const VipGuestInfoDto &member) {
        applyMemberDataToGuest(guest, member, isGuestCardHolder);
    };
    FMemberFacadeService::fetchCardHolder(cardNo,
                                          {this, releaseAfter(identityCheck->createSaveDelayToken(), applyMember)});
}

void RoomGuests::applyMemberDataToGuest(const FMasterDto &snapshot, const VipGuestInfoDto &member,
                                        bool isGuestCardHolder, const QString &searchedIdNo,
                                        std::optional<IdentityMatch> userDecision)
{
    const StayFieldLocks locks(*stay);
    const int guestIndex = indexOf(snapshot);
    if (locks.areAllFieldsLocked || locks.isMemberCardLocked || guestIndex < 0)
        return;
    auto holder = GuestFacts::fromSourceData(GuestDataSource::Member, QVariant::fromValue(member), searchedIdNo);
    holder.userIdentityDecision = userDecision;
    const auto continueAfterAnswer = [=, this](IdentityMatch decision) {
        applyMemberDataToGuest(snapshot, member, isGuestCardHolder, searchedIdNo, decision);
    };
    const bool isUserAsked = isGuestCardHolder && askIfGuestIsMemberCardHolder(guestIndex, holder, continueAfterAnswer);
    if (isUserAsked)
        return;
    if (!isGuestCardHolder) // the guest gets only the card, and no data of its holder
        holder = {cardOfOtherPerson, {{"masterBase.memberNo", member.cardNo}}};
    at(guestIndex).masterDes.cardLevelDes = member.cardLevelDes.toString();
    applyServerOrMemberCardFacts(guestIndex, holder, member.innerCardNo.toDouble());
    if (guestIndex == mainGuestIndex) // a co-guest's card doesn't change the rate
        Q_EMIT stay.memberCardAssigned(member, isGuestCardHolder);
}

void RoomGuests::assignMemberCard(const FMasterDto &snapshot, const MemberWithCardDto &scannedCard)
{
    const std::optional<IdentityMatch> notAskedYet;
    assignMemberCard(snapshot, scannedCard, notAskedYet);
}

void RoomGuests::assignMemberCard(const FMasterDto &snapshot, const MemberWithCardDto &scannedCard,
                                  std::optional<IdentityMatch> userDecision)
{
    const StayFieldLocks locks(*stay);
    const int guestIndex = indexOf(snapshot);
    if (locks.areAllFieldsLocked || locks.isMemberCardLocked || guestIndex < 0)
        return;
    auto holder = GuestFacts::fromSourceData(GuestDataSource::Card, QVariant::fromValue(scannedCard));
    holder.userIdentityDecision = userDecision;
    const auto continueAfterAnswer = [=, this](IdentityMatch decision) {
        assignMemberCard(snapshot, scannedCard, decision);
    };
    const bool isUserAsked = askIfGuestIsMemberCardHolder(guestIndex, holder, continueAfterAnswer);
    if (isUserAsked)
        return;
    const auto &card = scannedCard.cardInfoDto.cardBase;
    applyServerOrMemberCardFacts(guestIndex, holder, card.innerCardNo.toDouble());
    if (guestIndex != mainGuestIndex) // a co-guest's card doesn't change the rate
        return;
    VipGuestInfoDto member;
    member.innerCardNo = card.innerCardNo;
    member.cardNo = card.cardNo;
    member.salesman = card.salesman;
    member.rateCode = card.ratecode;
    member.name = scannedCard.memberInfoDto.memberBase.name;
    constexpr bool isGuestCardHolder = true;
    Q_EMIT stay.memberCardAssigned(member, isGuestCardHolder);
}
