#include "hotel/rate/pricing.h"

#include "base/date_parts.h"
#include "hotel/guest/guest_registration.h"
#include "hotel/member/member_service.h"
#include "hotel/rate/rate.h"
#include "hotel/rate/rate_categories.h"
#include "hotel/reservation/blocks.h"
#include "hotel/shared/constants.h"
#include "local/options.h"
#include "remote/call_context.h"

// Removes the benefits of the previous card if the number has changed.
void Pricing::setCardNumber(const QString &cardNo)
{
    const bool isOtherCard = card.number != cardNo;
    card.number = cardNo;
    if (isOtherCard)
        autoFill.revertFieldsFilledBy("card");
}

void Pricing::removeCardFromStay()
{
    autoFill.revertFieldsFilledBy("card");
    stay().masterBase.setMemberCard("");
    card = {};
}

void Pricing::clearCardUnlessMemberPays(const RateKind &payer)
{
    if (isBlock() && payer.requiredPartner != RateKind::Member && !MasterUtil::isCrsOrder(stay().masterBase))
        removeCardFromStay();
}

// Restores the rate from before applyMember() if members would pay more, or if there is no price for them. Returns
// whether it has restored the rate.
bool Pricing::restoreRateIfMemberPaysMore(Money price)
{
    const auto formerTerms = std::exchange(replacedTerms.beforeMember, {});
    if (!formerTerms || formerTerms->rateKindVersion != rateKindVersion ||
        (price.hasValue() && price <= formerTerms->terms.base.realRate))
        return false;
    const auto currentCard = card;
    restoreRateTerms(formerTerms->terms);
    card = {currentCard.number, currentCard.holderName, false};
    Q_EMIT rateFieldsRecalculated();
    if (price.hasValue())
        Q_EMIT higherMemberPriceFound(formerTerms->member, formerTerms->isSelf, price);
    return true;
}

void Pricing::applyAllowedDepartureTime(QTime time)
{
    if (time.isValid() && !isSoldByHour())
        autoFill.apply("card", {{"dep", time}});
}

void Pricing::applySelectedCard(const QString &cardNo, bool isSelf, bool hasRatecode)
{
    setCardNumber(cardNo);
    if (auto &base = stay().masterBase; base.memberNo != cardNo)
        base.setMemberCard(cardNo);
    Q_EMIT rateFieldsRecalculated();
    const BackgroundCallScope backgroundScope(createFailureHandler());
    CardFacadeService::findPersonWithCardByCardNo(
        cardNo, "F",
        {this, pendingReplies.add(
                   [=, this, numberWhenSent = rateKindVersion](const std::optional<MemberWithCardDto> &member) {
                       auto &base = stay().masterBase;
                       if (!member || base.memberNo != cardNo)
                           return;
                       const auto &found = member->cardInfoDto.cardBase;
                       base.innerCardId = found.innerCardNo.toDouble();
                       card.holderName = member->memberInfoDto.memberBase.name;
                       if (!found.salesman.isEmpty())
                           autoFill.apply("card", {{"salesman", found.salesman}});
                       Q_EMIT rateFieldsRecalculated();
                       if (numberWhenSent != rateKindVersion)
                           return;
                       const BackgroundCallScope backgroundScope(createFailureHandler());
                       CardBenefits::fetch(
                           base.innerCardId, isSelf, appliesAllBenefits(),
                           {this, pendingReplies.add([=, this, cardRatecode = found.ratecode](CardBenefits benefits) {
                                if (numberWhenSent != rateKindVersion || stay().masterBase.memberNo != cardNo)
                                    return;
                                if (!cardRatecode.isEmpty()) {
                                    benefits.ratecodes = {cardRatecode};
                                    benefits.areRatecodesKnown = benefits.hasOwnRatecode = true;
                                }
                                if (hasRatecode || formRateSelectionCriterion == SelectRatecode)
                                    benefits.areRatecodesKnown = false;
                                applyCardBenefits(benefits);
                                Q_EMIT cardBenefitsApplied(benefits);
                            })},
                           {this, [this](const Fault &fault) { Q_EMIT queryFailed(fault); }});
                   })});
}

static bool isCardRatecodeFixed(const QStringList &ratecodes)
{
    return ratecodes.size() == 1 && isOptionOn("reserve", "vip_rateCode_f");
}

void Pricing::applyCardBenefits(const CardBenefits &benefits)
{
    const auto packages = pricedFields().packages;
    const auto departureTime = pricedFields().dep.time();
    if (stay().isNew() || (isBlock() && !hasBlockAssignedRooms()))
        applyAllowedDepartureTime(benefits.checkOutTime);
    if (appliesAllBenefits() && !hasBlockAssignedRooms()) {
        autoFill.apply("card", {{"cutoffDate",
                                 benefits.reservationHeldUntil.isValid() ? benefits.reservationHeldUntil : QVariant()},
                                {"packages", AutoFill::emptyCodeToNull(benefits.packages.join(u','))}});
    }
    // Multi-step forms price one block at a time, but the card is for all blocks.
    if (isBlock() && !usesGuestType() && stay().isNew()) {
        for (auto &other : stay().rsvSrcList) {
            // The packages of a rate code are only filled in when the block is shown. Blocks that weren't shown yet
            // have none, and get them here.
            if (other.packages == packages || (other.packages.isEmpty() && !benefits.packages.isEmpty()))
                other.packages = pricedFields().packages;
            if (other.rsvDepDate.time() == departureTime)
                other.rsvDepDate = dateTimeAt(other.rsvDepDate.date(), pricedFields().dep.time());
        }
        updateReservationFromBlocks(stay());
    }
    Q_EMIT rateFieldsRecalculated();
    if (!benefits.areRatecodesKnown)
        return;
    card.isRatecodeFixed = benefits.hasOwnRatecode || ::isCardRatecodeFixed(benefits.ratecodes);
    if (benefits.ratecodes.size() > 1)
        return Q_EMIT ratecodeSelectionRequired(benefits.ratecodes);
    const auto code =
        benefits.ratecodes.value(0, isBlock() ? QString() : optionValue("ratecode", StaticConst::MEMBER_RATECODE));
    if (!code.isEmpty() || (isBlock() && !usesGuestType()))
        applySelectedRatecode(code);
}

void Pricing::fetchCardHolderAndBenefits()
{
    const auto cardNo = stay().masterBase.memberNo;
    if (payerRateKind().requiredPartner != RateKind::Member || cardNo.isEmpty() ||
        (!card.holderName.isEmpty() && card.number == cardNo))
        return;
    // A member who was found on the room board has a rate code already, and only lacks the other benefits.
    if (const auto found = value(stay().value, "vipDto"); stay().isNew() && !stay().isTray && found.isValid())
        return applySelectedCard(cardNo, value(found, "isSelf").toBool(), true);
    const BackgroundCallScope backgroundScope(this, &Pricing::queryFailed);
    CardFacadeService::findPersonWithCardByCardNo(
        cardNo, "F",
        {this, pendingReplies.ignoreAfterReset([this, cardNo](const std::optional<MemberWithCardDto> &member) {
             if (!member || stay().masterBase.memberNo != cardNo)
                 return;
             card.holderName = member->memberInfoDto.memberBase.name;
             card.number = cardNo;
             const auto &cardRatecode = member->cardInfoDto.cardBase.ratecode;
             if (!stay().isNew())
                 card.isRatecodeFixed = ::isCardRatecodeFixed(
                     cardRatecode.isEmpty()
                         ? member->cardInfoDto.getExtraMutilValue("RateCode").split(u',', Qt::SkipEmptyParts)
                         : QStringList(cardRatecode));
             Q_EMIT rateFieldsRecalculated();
         })});
}

void Pricing::applyMember(const VipGuestInfoDto &member, bool isSelf, bool atAnyPrice)
{
    const auto termsWithoutMember = currentRateTerms();
    const bool hasPrice = rateKind().priceUnit == RateKind::Free || termsWithoutMember.base.realRate > Money(0);
    auto &base = stay().masterBase;
    const QString isCardHolder = isSelf ? "T" : "F";
    setCardNumber(member.cardNo);
    if (usesGuestType() && !hasNegotiatedRate()) {
        selectedGuestType = &GuestTypeDefinition::forTypeOrStay(GuestTypeDefinition::Member);
        card.holderName = member.name;
        autoFill.apply("card", {{"salesman", AutoFill::emptyCodeToNull(member.salesman)}});
        Q_EMIT rateFieldsRecalculated();
    }
    if (isSoldByHour()) {
        const auto selectHourRate = [this, numberWhenSent = rateKindVersion](const QString &code) {
            if (numberWhenSent == rateKindVersion)
                selectFirstMatchingHourRate([code](const RoomTypeHourDto &offer) { return offer.rateCode == code; });
        };
        if (member.innerCardNo.isEmpty())
            return selectHourRate(optionValue("ratecode", StaticConst::MEMBER_DAY_USE_RATECODE));
        const BackgroundCallScope backgroundScope(createFailureHandler());
        return CardFacadeService::getExtraItemByCardId(member.innerCardNo, StaticConst::CARD_LEVEL_EXTRA_DURRATECODE,
                                                       isCardHolder, {this, pendingReplies.add(selectHourRate)});
    }
    // In single-page forms, guests who keep their rate also keep their time of departure.
    const bool keepsDepartureTime = usesGuestType() && (hasNegotiatedRate() || isLongStayOrDayUse());
    if (!member.innerCardNo.isEmpty() && !keepsDepartureTime) {
        const IgnoreFailuresScope backgroundCallScope;
        CardFacadeService::getExtraItemByCardId(
            member.innerCardNo, StaticConst::CARD_LEVEL_EXTRA_DEP, isCardHolder,
            {this, pendingReplies.ignoreAfterReset([this, cardNo = member.cardNo](const QString &time) {
                 if (stay().masterBase.memberNo == cardNo)
                     applyAllowedDepartureTime(parseMemberCheckOutTime(time));
             })});
    }
    if (hasNegotiatedRate()) {
        base.setMemberCard(member.cardNo, member.innerCardNo.toDouble());
        card.holderName = member.name;
        return Q_EMIT rateFieldsRecalculated();
    }
    if (base.rsvClass != StayClass::ORDINARY || rateKind().isLongStay())
        return;
    const auto category = MivoUtil::getRatecodeCatagoryByFlag(RateFlag::MEMBER);
    if (!category)
        return;
    if (!isBlock() && (!stay().isNew() || isCustomPrice()) && rateKind().requiredPartner != RateKind::Member)
        replacedTerms.beforeCard = {lastPriceQuery, termsWithoutMember};
    pricedFields().ratecodeCategory = category->code;
    resetForNewRateKind();
    lastPriceQuery = {}; // another card may have the same rate code, whose defaults are needed again
    if (hasPrice && !atAnyPrice)
        replacedTerms.beforeMember = {termsWithoutMember, member, isSelf, rateKindVersion};
    applySelectedCard(member.cardNo, isSelf);
}

void Pricing::removeMember()
{
    auto &base = stay().masterBase;
    autoFill.revertFieldsFilledBy("card");
    card = {};
    ++rateKindVersion;
    if (hasNegotiatedRate() || payerRateKind().requiredPartner != RateKind::Member)
        return;
    removeCardFromStay();
    if (usesGuestType())
        selectedGuestType = &GuestTypeDefinition::forTypeOrStay(GuestTypeDefinition::Individual);
    if (isLongStayOrDayUse())
        return Q_EMIT rateFieldsRecalculated();
    if (const auto previous = std::exchange(replacedTerms.beforeCard, {})) {
        restoreRateTerms(previous->terms);
        card = {};
        lastPriceQuery = previous->priceQuery; // the room and the dates may have changed since
        handleEditedRateFields();
        return Q_EMIT rateFieldsRecalculated();
    }
    const auto applyDefault = [](const char *item, QString &field) {
        if (const auto code = optionValue("walkin", item); !code.isEmpty())
            field = code;
    };
    applyDefault("rate_code_category", pricedFields().ratecodeCategory);
    handleEditedRateFields();
    applyDefault("default_market", base.market);
    applyDefault("default_src", base.src);
    applyDefault("default_channel", base.channel);
    applySelectedRatecode(optionValue("walkin", "default_code_rate"));
}
