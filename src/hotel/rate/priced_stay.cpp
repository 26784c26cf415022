#include "hotel/rate/priced_stay.h"

#include "base/date_utils.h"
#include "hotel/guest/guest_registration.h"
#include "hotel/reservation/blocks.h"
#include "hotel/stay/stay_field_locks.h"

PricedStay::PricedStay(std::function<FMasterDto &()> stay, RateSelectionCriterion criterion)
    : stay(std::move(stay))
    , formRateSelectionCriterion(criterion)
    , selectedGuestType(
          criterion == SelectGuestType ? &GuestTypeDefinition::forTypeOrStay(GuestTypeDefinition::Individual) : nullptr)
{}

PricedStay::PricedFields PricedStay::pricedFields() const
{
    auto &base = stay().masterBase;
    if (!isBlock())
        return {base.arr,      base.dep,         base.rmtype,    base.upRmtype, base.ratecodeCategory,
                base.ratecode, base.packages,    base.dscReason, base.rackRate, base.negoRate,
                base.realRate, base.rateChanged, base.oldRate};
    auto &block = stay().rsvSrcList[currentBlockIndex];
    return {block.rsvArrDate, block.rsvDepDate,  block.rmtype,    block.upRmtype, block.ratecodeCategory,
            block.ratecode,   block.packages,    block.dscReason, block.rackRate, block.negoRate,
            block.realRate,   block.rateChanged, block.oldRate};
}

PriceQuery PricedStay::priceQuery() const
{
    const auto currentFields = pricedFields();
    return {currentFields.ratecode, currentFields.paidRmtype(),
            isBlock() ? currentFields.arr.date() : firstNight(currentFields.stayPeriod()), isSoldByHour()};
}

const RateKind &PricedStay::payerRateKind() const
{
    return usesGuestType() ? RateKind::forCategoryFlag(QChar(selectedGuestType->defaultRateCategoryFlag)) : rateKind();
}

bool PricedStay::isNew() const { return isBlock() ? stay().rsvSrcList[currentBlockIndex].isNew() : stay().isNew(); }

bool PricedStay::isLongStayOrDayUse() const { return isSoldByHour() || (!isBlock() && rateKind().categoryFlag == '7'); }

bool PricedStay::hasBlockAssignedRooms() const
{
    return isBlock() && hasAssignedRooms(stay().rsvSrcList[currentBlockIndex]);
}

bool PricedStay::hasAssignedRooms(const RsvSrc &block) const
{
    return countBlockRoomsWithGuestOrNumber(stay(), block) > 0;
}

bool PricedStay::isSavedStayWithGuestType() const { return usesGuestType() && !isBlock() && !stay().isNew(); }

bool PricedStay::setsReservationCodes() const { return !usesGuestType() || currentBlockIndex <= 0; }

bool PricedStay::appliesAllBenefits() const { return stay().isNew() || (usesGuestType() && isBlock()); }

bool PricedStay::hasNegotiatedRate() const
{
    const auto &base = stay().masterBase;
    if (base.grpAccnt.orZero() > 0)
        return true;
    return !stay().isNew() && (MasterUtil::isCrsOrder(base) || base.companyId.orZero() > 0 ||
                               base.sourceId.orZero() > 0 || base.agentId.orZero() > 0);
}

bool PricedStay::isCustomPrice() const
{
    return rateKind().priceUnit != RateKind::Free && pricedFields().realRate != pricedFields().negoRate;
}

// A price that the booking centre controls stays the same if only the date or the rate code changes.
bool PricedStay::needsNewPrice(const PriceQuery &before, const PriceQuery &now) const
{
    return now != before && (now.rmtype != before.rmtype || now.byHour != before.byHour || isNew() ||
                             !StayFieldLocks(stay()).isRateLocked);
}

bool PricedStay::shouldKeepAgreedPrice(const PriceQuery &before, const PriceQuery &now) const
{
    const PriceQuery sameDay{before.ratecode, before.rmtype, now.firstNight, before.byHour};
    return sameDay == now && before != now && isCustomPrice();
}

QStringList PricedStay::ratecodeListCacheKey() const
{
    const auto currentFields = pricedFields();
    QStringList key{currentFields.paidRmtype(), DateUtils::formatDate(currentFields.arr),
                    DateUtils::formatDate(currentFields.dep), stay().masterBase.memberNo, isSoldByHour() ? "D" : "F"};
    if (formRateSelectionCriterion != SelectRatecode)
        key << currentFields.ratecodeCategory << Num(payingCompanyId(stay(), payerRateKind())).toString()
            << value(selectedCompany, "isGroupCompany").toString();
    return key;
}
