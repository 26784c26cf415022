#include "hotel/rate/priced_stay.h"

#include "base/date_utils.h"
#include "hotel/guest/guest_registration.h"
#include "hotel/reservation/blocks.h"
#include "hotel/stay/stay_field_locks.h"

PricedStay::PricedStay(std::function<FMasterDto &()> stay, RateSelectionCriterion criterion)
    : stay(std::move(stay))
    , formRateSelectionCriterion(criterion)
    , selectedGuestType(criterion == SelectGuestType ? &GuestTypeDefinition::forType(GuestTypeDefinition::Individual)
                                                     : nullptr)
{}

// `negoRate` is the price of the rate code, and `realRate` the one that the guest pays.
PricedStay::PricedFields PricedStay::pricedFields() const
{
    auto &base = stay().masterBase;
    if (!isBlock())
        return {.arr = base.arr,
                .dep = base.dep,
                .rmtype = base.rmtype,
                .upRmtype = base.upRmtype,
                .ratecodeCategory = base.ratecodeCategory,
                .ratecode = base.ratecode,
                .packages = base.packages,
                .dscReason = base.dscReason,
                .rackRate = base.rackRate,
                .negoRate = base.negoRate,
                .realRate = base.realRate,
                .rateChanged = base.rateChanged,
                .oldRate = base.oldRate};
    auto &block = stay().rsvSrcList[currentBlockIndex];
    return {.arr = block.rsvArrDate,
            .dep = block.rsvDepDate,
            .rmtype = block.rmtype,
            .upRmtype = block.upRmtype,
            .ratecodeCategory = block.ratecodeCategory,
            .ratecode = block.ratecode,
            .packages = block.packages,
            .dscReason = block.dscReason,
            .rackRate = block.rackRate,
            .negoRate = block.negoRate,
            .realRate = block.realRate,
            .rateChanged = block.rateChanged,
            .oldRate = block.oldRate};
}

PriceQuery PricedStay::priceQuery() const
{
    const auto currentFields = pricedFields();
    // Guests who come after midnight are reserved for the previous evening (see nightArrivalError()), so the first
    // night of a block is that of the arrival.
    const auto night = isBlock() ? currentFields.arr.date() : firstNight(currentFields.stayPeriod());
    return {currentFields.ratecode, currentFields.paidRmtype(), night, isSoldByHour()};
}

const RateKind &PricedStay::payerRateKind() const
{
    return usesGuestType() ? RateKind::forCategoryFlag(selectedGuestType->defaultRateCategoryFlag) : rateKind();
}

bool PricedStay::isNew() const { return isBlock() ? stay().rsvSrcList[currentBlockIndex].isNew() : stay().isNew(); }

bool PricedStay::isLongStayOrDayUse() const { return isSoldByHour() || (!isBlock() && rateKind().isLongStay()); }

bool PricedStay::hasBlockAssignedRooms() const
{
    return isBlock() && hasAssignedRooms(stay().rsvSrcList[currentBlockIndex]);
}

bool PricedStay::hasAssignedRooms(const RsvSrc &block) const
{
    return countBlockRoomsWithGuestOrNumber(stay(), block) > 0;
}

bool PricedStay::isSavedStayWithGuestType() const { return usesGuestType() && !isBlock() && !stay().isNew(); }

bool PricedStay::setsReservationCodes() const
{
    // Single-page forms price all blocks at once. In other forms, the block that the user edits sets the codes.
    const bool isFurtherBlockOfSinglePage = isSinglePageReservation() && currentBlockIndex > 0;
    return !isFurtherBlockOfSinglePage;
}

bool PricedStay::appliesAllCardBenefits() const { return stay().isNew() || isSinglePageReservation(); }

bool PricedStay::hasNegotiatedRate() const
{
    const auto &base = stay().masterBase;
    const bool belongsToGroup = base.grpAccnt.orZero() > 0;
    const bool hasCompany = base.companyId.orZero() > 0 || base.sourceId.orZero() > 0 || base.agentId.orZero() > 0;
    const bool wasBooked = !stay().isNew(); // in a new stay, the user may have just selected the company
    const bool isBookedByCompanyOrCentre = wasBooked && (hasCompany || MasterUtil::isCrsOrder(base));
    return belongsToGroup || isBookedByCompanyOrCentre;
}

bool PricedStay::isCustomPrice() const
{
    return !rateKind().isFree() && pricedFields().realRate != pricedFields().negoRate;
}

bool PricedStay::needsNewPrice(const PriceQuery &before, const PriceQuery &now) const
{
    if (now == before)
        return false;
    const bool isOtherProduct = now.rmtype != before.rmtype || now.byHour != before.byHour;
    if (isOtherProduct || isNew())
        return true;
    // Only the date or the rate code has changed. Then a price that the booking centre controls stays the same.
    return !StayFieldLocks(stay()).isRateLocked;
}

bool PricedStay::shouldKeepAgreedPrice(const PriceQuery &before, const PriceQuery &now) const
{
    auto beforeWithNewDate = before;
    beforeWithNewDate.firstNight = now.firstNight;
    const bool hasOnlyDateChanged = before != now && beforeWithNewDate == now;
    return hasOnlyDateChanged && isCustomPrice();
}

QStringList PricedStay::ratecodeListCacheKey() const
{
    const auto currentFields = pricedFields();
    QStringList key{currentFields.paidRmtype(), DateUtils::formatDate(currentFields.arr),
                    DateUtils::formatDate(currentFields.dep), stay().masterBase.memberNo,
                    isSoldByHour() ? StayClass::DAY_USE : StayClass::ORDINARY};
    // If the user selects the rate code directly, the codes of all categories and payers are listed.
    if (formRateSelectionCriterion != SelectRatecode)
        key << currentFields.ratecodeCategory << Num(payingCompanyId(stay(), payerRateKind())).toString()
            << value(selectedCompany, "isGroupCompany").toString();
    return key;
}
