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
    const bool belongsToCentreOrder = MasterUtil::isCrsOrder(stay().masterBase); // the card came with the order
    if (isBlock() && payer.requiredPartner != RateKind::Member && !belongsToCentreOrder)
        removeCardFromStay();
}

// Restores the rate from before applyMember() if members would pay more, or if there is no price for them. Returns
// whether it has restored the rate.
bool Pricing::restoreRateIfMemberPaysMore(Money price)
{
    const auto formerTerms = std::exchange(replacedTerms.beforeMember, {});
    const bool isMemberRatePending = formerTerms && formerTerms->rateKindVersion == rateKindVersion;
    if (!isMemberRatePending)
        return false;
    const bool isMemberPriceBetter = price.hasValue() && price <= formerTerms->terms.base.realRate;
    if (isMemberPriceBetter)
        return false;
    const auto currentCard = card;
    restoreRateTerms(formerTerms->terms);
    card = {.number = currentCard.number, .holderName = currentCard.holderName, .isRatecodeFixed = false};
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

void Pricing::applySelectedCard(const QString &cardNo, bool isSelf, bool keepsRatecode)
{
    setCardNumber(cardNo);
    if (auto &base = stay().masterBase; base.memberNo != cardNo)
        base.setMemberCard(cardNo); // also clears the internal number of the previous card
    Q_EMIT rateFieldsRecalculated();
    const BackgroundCallScope backgroundScope(createFailureHandler());
    const CardRequest request{cardNo, isSelf, keepsRatecode, rateKindVersion};
    const auto handleMember = [this, request](const std::optional<MemberWithCardDto> &member) {
        if (member && stay().masterBase.memberNo == request.cardNo)
            applyCardData(*member, request);
    };
    CardFacadeService::fetchCardAndHolder(cardNo, {this, pendingReplies.add(handleMember)});
}

// Applies the data of the card's holder, and fetches the benefits of the card.
void Pricing::applyCardData(const MemberWithCardDto &member, const CardRequest &request)
{
    auto &base = stay().masterBase;
    const auto &cardBase = member.cardInfoDto.cardBase;
    base.innerCardId = cardBase.innerCardNo.toDouble();
    card.holderName = member.memberInfoDto.memberBase.name;
    if (!cardBase.salesman.isEmpty())
        autoFill.apply("card", {{"salesman", cardBase.salesman}});
    Q_EMIT rateFieldsRecalculated();
    if (request.rateKindVersion != rateKindVersion)
        return;
    const BackgroundCallScope backgroundScope(createFailureHandler());
    const auto handleBenefits = [this, request, cardRatecode = cardBase.ratecode](CardBenefits benefits) {
        if (request.rateKindVersion != rateKindVersion || stay().masterBase.memberNo != request.cardNo)
            return;
        if (!cardRatecode.isEmpty()) {
            benefits.ratecodes = {cardRatecode};
            benefits.determinesRatecode = benefits.hasOwnRatecode = true;
        }
        if (request.keepsRatecode || formRateSelectionCriterion == SelectRatecode)
            benefits.determinesRatecode = false;
        applyCardBenefits(benefits);
        Q_EMIT cardBenefitsApplied(benefits);
    };
    CardBenefits::fetch(base.innerCardId, request.isSelf, appliesAllCardBenefits(),
                        {this, pendingReplies.add(handleBenefits)},
                        {this, [this](const Fault &fault) { Q_EMIT queryFailed(fault); }});
}

static bool isCardRatecodeFixed(const QStringList &ratecodes)
{
    return ratecodes.size() == 1 && isOptionOn("reserve", "vip_rateCode_f");
}

void Pricing::applyCardBenefits(const CardBenefits &benefits)
{
    const auto previousPackages = pricedFields().packages;
    const auto previousDepartureTime = pricedFields().dep.time();
    const bool isDepartureOpen = stay().isNew() || (isBlock() && !hasBlockAssignedRooms());
    if (isDepartureOpen)
        applyAllowedDepartureTime(benefits.checkOutTime);
    if (appliesAllCardBenefits() && !hasBlockAssignedRooms()) {
        const auto holdTime =
            benefits.reservationHeldUntil.isValid() ? QVariant(benefits.reservationHeldUntil) : QVariant();
        autoFill.apply(
            "card", {{"cutoffDate", holdTime}, {"packages", AutoFill::emptyCodeToNull(benefits.packages.join(u','))}});
    }
    // Multi-step forms price one block at a time, but the card is for all blocks.
    if (isMultiStepReservation() && stay().isNew()) {
        for (auto &other : stay().rsvSrcList) {
            // The packages of a rate code are only filled in when the block is shown. Blocks that weren't shown yet
            // have none, and get them here.
            const bool lacksPackages = other.packages.isEmpty() && !benefits.packages.isEmpty();
            const bool hadPackagesOfCurrentBlock = other.packages == previousPackages;
            if (hadPackagesOfCurrentBlock || lacksPackages)
                other.packages = pricedFields().packages;
            if (other.rsvDepDate.time() == previousDepartureTime)
                other.rsvDepDate = dateTimeAt(other.rsvDepDate.date(), pricedFields().dep.time());
        }
        updateReservationFromBlocks(stay());
    }
    Q_EMIT rateFieldsRecalculated();
    if (!benefits.determinesRatecode)
        return;
    card.isRatecodeFixed = benefits.hasOwnRatecode || isCardRatecodeFixed(benefits.ratecodes);
    if (benefits.ratecodes.size() > 1)
        return Q_EMIT ratecodeSelectionRequired(benefits.ratecodes);
    const auto defaultCode = isBlock() ? QString() : optionValue("ratecode", StaticConst::MEMBER_RATECODE);
    const auto code = benefits.ratecodes.value(0, defaultCode);
    // A reservation in a multi-step form loses its rate code if there is none for the card.
    if (!code.isEmpty() || isMultiStepReservation())
        applySelectedRatecode(code);
}

void Pricing::fetchCardHolderAndBenefits()
{
    const auto cardNo = stay().masterBase.memberNo;
    const bool isHolderKnown = !card.holderName.isEmpty() && card.number == cardNo;
    if (payerRateKind().requiredPartner != RateKind::Member || cardNo.isEmpty() || isHolderKnown)
        return;
    // A member who was found on the room board has a rate code already, and only lacks the other benefits.
    const auto memberFromBoard = value(stay().value, "vipDto");
    const bool isFormRestored = stay().isTray; // the tray is the list of open forms
    if (stay().isNew() && !isFormRestored && memberFromBoard.isValid()) {
        constexpr bool keepsRatecode = true;
        return applySelectedCard(cardNo, value(memberFromBoard, "isSelf").toBool(), keepsRatecode);
    }
    const BackgroundCallScope backgroundScope(this, &Pricing::queryFailed);
    const auto showHolder = [this, cardNo](const std::optional<MemberWithCardDto> &member) {
        if (!member || stay().masterBase.memberNo != cardNo)
            return;
        card.holderName = member->memberInfoDto.memberBase.name;
        card.number = cardNo;
        if (!stay().isNew()) {
            const auto &cardInfo = member->cardInfoDto;
            // The rate code of this single card, or else those of its level.
            const auto ratecodes = cardInfo.cardBase.ratecode.isEmpty()
                                       ? cardInfo.getExtraMutilValue("RateCode").split(u',', Qt::SkipEmptyParts)
                                       : QStringList(cardInfo.cardBase.ratecode);
            card.isRatecodeFixed = isCardRatecodeFixed(ratecodes);
        }
        Q_EMIT rateFieldsRecalculated();
    };
    CardFacadeService::fetchCardAndHolder(cardNo, {this, pendingReplies.ignoreAfterReset(showHolder)});
}

// Selects the day-use rate of the member's card, or the hotel's one for members.
void Pricing::selectHourRateOfMember(const VipGuestInfoDto &member, const QString &isCardHolder)
{
    const auto selectHourRate = [this, versionWhenSent = rateKindVersion](const QString &code) {
        if (versionWhenSent == rateKindVersion)
            selectFirstMatchingHourRate([code](const RoomTypeHourDto &offer) { return offer.rateCode == code; });
    };
    if (member.innerCardNo.isEmpty())
        return selectHourRate(optionValue("ratecode", StaticConst::MEMBER_DAY_USE_RATECODE));
    const BackgroundCallScope backgroundScope(createFailureHandler());
    CardFacadeService::getExtraItemByCardId(member.innerCardNo, StaticConst::CARD_LEVEL_EXTRA_DURRATECODE, isCardHolder,
                                            {this, pendingReplies.add(selectHourRate)});
}

void Pricing::fetchDepartureTimeOfMember(const VipGuestInfoDto &member, const QString &isCardHolder)
{
    const IgnoreFailuresScope backgroundCallScope;
    const auto applyTime = [this, cardNo = member.cardNo](const QString &time) {
        if (stay().masterBase.memberNo == cardNo)
            applyAllowedDepartureTime(parseMemberCheckOutTime(time));
    };
    CardFacadeService::getExtraItemByCardId(member.innerCardNo, StaticConst::CARD_LEVEL_EXTRA_DEP, isCardHolder,
                                            {this, pendingReplies.ignoreAfterReset(applyTime)});
}

void Pricing::applyMember(const VipGuestInfoDto &member, bool isSelf, bool atAnyPrice)
{
    const auto termsWithoutMember = currentRateTerms();
    // The price 0 only counts if the stay is free of charge. Otherwise, the price may not be known yet.
    const bool hasPriceToCompare = rateKind().isFree() || termsWithoutMember.base.realRate > Money(0);
    const bool keepsLowerPrice = hasPriceToCompare && !atAnyPrice;
    auto &base = stay().masterBase;
    const QString isCardHolder = isSelf ? "T" : "F";
    setCardNumber(member.cardNo);
    if (usesGuestType() && !hasNegotiatedRate()) {
        selectedGuestType = &GuestTypeDefinition::forType(GuestTypeDefinition::Member);
        card.holderName = member.name;
        autoFill.apply("card", {{"salesman", AutoFill::emptyCodeToNull(member.salesman)}});
        Q_EMIT rateFieldsRecalculated();
    }
    if (isSoldByHour())
        return selectHourRateOfMember(member, isCardHolder);
    // In single-page forms, guests who keep their rate also keep their time of departure.
    const bool keepsDepartureTime = usesGuestType() && (hasNegotiatedRate() || isLongStayOrDayUse());
    if (!member.innerCardNo.isEmpty() && !keepsDepartureTime)
        fetchDepartureTimeOfMember(member, isCardHolder);
    if (hasNegotiatedRate()) {
        base.setMemberCard(member.cardNo, member.innerCardNo.toDouble());
        card.holderName = member.name;
        return Q_EMIT rateFieldsRecalculated();
    }
    const bool keepsRate = base.rsvClass != StayClass::ORDINARY || rateKind().isLongStay();
    if (!keepsRate) // otherwise, only the card's number matters, which the screen has already stored in the stay
        changeToMemberRate(member, isSelf, termsWithoutMember, keepsLowerPrice);
}

void Pricing::changeToMemberRate(const VipGuestInfoDto &member, bool isSelf, const RateTerms &termsWithoutMember,
                                 bool keepsLowerPrice)
{
    const auto category = MivoUtil::getRatecodeCatagoryByFlag(RateFlag::MEMBER);
    if (!category)
        return;
    // A new stay with the default price needn't be restored if the card is removed: it gets the defaults again.
    const bool hasAgreedTerms = !stay().isNew() || isCustomPrice();
    if (!isBlock() && hasAgreedTerms && rateKind().requiredPartner != RateKind::Member)
        replacedTerms.beforeCard = {lastPriceQuery, termsWithoutMember};
    pricedFields().ratecodeCategory = category->code;
    resetForNewRateKind();
    lastPriceQuery = {}; // another card may have the same rate code, whose defaults are needed again
    if (keepsLowerPrice)
        replacedTerms.beforeMember = {termsWithoutMember, member, isSelf, rateKindVersion};
    applySelectedCard(member.cardNo, isSelf);
}

void Pricing::removeMember()
{
    auto &base = stay().masterBase;
    autoFill.revertFieldsFilledBy("card");
    card = {};
    ++rateKindVersion; // ignores pending replies about the card
    const bool keepsRate = hasNegotiatedRate() || payerRateKind().requiredPartner != RateKind::Member;
    if (keepsRate) // the screen has already removed the card from the stay
        return;
    base.setMemberCard("");
    if (usesGuestType())
        selectedGuestType = &GuestTypeDefinition::forType(GuestTypeDefinition::Individual);
    if (isLongStayOrDayUse()) // their rates are the same for all guests
        return Q_EMIT rateFieldsRecalculated();
    const auto termsBeforeCard = std::exchange(replacedTerms.beforeCard, {});
    if (termsBeforeCard) {
        restoreRateTerms(termsBeforeCard->terms);
        card = {};
        lastPriceQuery = termsBeforeCard->priceQuery; // the room and the dates may have changed since
        handleEditedRateFields();
        return Q_EMIT rateFieldsRecalculated();
    }
    const auto applyDefault = [](const char *item, QString &field) {
        if (const auto code = optionValue("walkin", item); !code.isEmpty())
            field = code;
    };
    applyDefault("rate_code_category", pricedFields().ratecodeCategory);
    handleEditedRateFields(); // clears the values of the member's rate, so the other defaults come afterwards
    applyDefault("default_market", base.market);
    applyDefault("default_src", base.src);
    applyDefault("default_channel", base.channel);
    applySelectedRatecode(optionValue("walkin", "default_code_rate"));
}
