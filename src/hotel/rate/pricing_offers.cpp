#include "hotel/rate/pricing.h"

#include "base/date_parts.h"
#include "base/date_utils.h"
#include "base/rows.h"
#include "base/text/language.h"
#include "hotel/calls/common_service.h"
#include "hotel/calls/sql.h"
#include "hotel/rate/market_codes.h"
#include "hotel/rate/rate_categories.h"
#include "hotel/rate/stay_rates.h"
#include "hotel/reservation/blocks.h"
#include "hotel/room/room_service.h"
#include "hotel/shared/constants.h"
#include "hotel/staff/rights_service.h"
#include "hotel/stay/stay_field_locks.h"
#include "hotel/stay/stay_service.h"
#include "local/codes/code_lists.h"
#include "remote/call_context.h"

void Pricing::fetchRatecodes(const Callback<QVariantList> &answer, const Callback<Fault> &unknown)
{
    const auto key = ratecodeListCacheKey();
    // Caches the list, because the form and this class often need the same one.
    if (!ratecodeCache || ratecodeCache->queryKey != key)
        ratecodeCache = std::make_shared<RatecodeCache>(RatecodeCache{key, {}, {}});
    const auto cache = ratecodeCache;
    if (cache->rows)
        return answer(*cache->rows);
    cache->pendingCallbacks.append({answer, unknown});
    if (cache->pendingCallbacks.size() > 1)
        return;
    const auto storeRows = [cache](const QVariantList &rows) {
        cache->rows = rows;
        for (const auto &[report, reportFault] : std::exchange(cache->pendingCallbacks, {}))
            report(rows);
    };
    const auto reportFailure = [this, cache](const Fault &fault) {
        pendingReplies.cancelSave();
        const auto callbacks = std::exchange(cache->pendingCallbacks, {});
        cache->queryKey.clear();
        for (const auto &[report, reportFault] : callbacks)
            reportFault ? reportFault(fault) : report({});
        Q_EMIT queryFailed(fault);
    };
    fetchOfferedRatecodes(*this, {this, storeRows}, {this, reportFailure});
}

void Pricing::fetchAndApplyPrice()
{
    const auto wanted = lastPriceQuery = priceQuery();
    hasPriceQueryFailed = false;
    if (wanted.ratecode.isEmpty() || wanted.rmtype.isEmpty()) {
        // Without a rate code there is no price, and the previous one must not be shown.
        if (isSinglePageForm() && (isBlock() || isNew()))
            applyPrice(0);
        return;
    }
    if (rateKindOfCurrentCategory().priceUnit == RateKind::Free)
        return applyPrice(0);
    // A new stay or block begins with a default rate code. The packages of this rate code are filled in with the first
    // price.
    if (formRateSelectionCriterion != FetchPriceOnly && isNew() && pricedFields().negoRate == Money(0) &&
        pricedFields().packages.isEmpty())
        fetchSelectedRatecodeRow([this](const QVariant &row) {
            autoFill.apply("ratecode", {{"packages", value(row, "packages").toString()}});
            Q_EMIT rateFieldsRecalculated();
        });
    if (hasBlockAssignedRooms())
        return;
    // Before the reply arrives, the user may select something else, or the rate code may turn out to be free of charge.
    const auto isWanted = [this, wanted] {
        return lastPriceQuery == wanted && rateKindOfCurrentCategory().priceUnit != RateKind::Free;
    };
    const BackgroundCallScope backgroundScope(createFailureHandler([this, isWanted] {
        if (!isWanted())
            return;
        // The previous price belongs to another selection.
        if (!keepsAgreedPrice)
            applyPrice(0);
        hasPriceQueryFailed = true;
    }));
    fetchPriceOffer(wanted, pricedFields().arr.time(),
                    {this, pendingReplies.add([this, wanted, isWanted](const std::optional<PriceOffer> &offer) {
                         if (!isWanted() || restoreRateIfMemberPaysMore(offer ? offer->price : Money()))
                             return;
                         if (offer) {
                             offerCache.append({wanted, *offer});
                             return applyPriceOffer(*offer);
                         }
                         // Without an offer, the previous price must not be saved.
                         keepsAgreedPrice = false;
                         applyPrice(Money());
                         if (!isBlock())
                             Q_EMIT rateSelectionRejected("house_price_no_define");
                     })});
}

void Pricing::applyPriceOffer(const PriceOffer &offer)
{
    applyPrice(offer.price);
    if (!isSoldByHour())
        return;
    hourlyOffer = offer;
    auto days = pricedFields().stayPeriod();
    const int hours = days.hoursRoundedUp();
    // Hours that the user has entered are kept unless they are fewer than the offer includes.
    const int minimumHours = int(std::ceil(offer.includedHours));
    if (hours == minimumHours || (hours > offer.includedHours && hours != defaultHourCount))
        return;
    defaultHourCount = minimumHours;
    days.setHours(offer.includedHours);
    pricedFields().dep = days.dep;
    if (hours < offer.includedHours)
        Q_EMIT stayHoursIncreasedToMinimum(offer.includedHours);
    Q_EMIT stayDatesAdjustedToRate();
}

QString Pricing::dayUseOpeningHoursError(const StayPeriod &days) const
{
    return !isSoldByHour() || !isNew() || isInHourlyRentalWindows(hourlyOffer.openTime, days.arr.time())
               ? QString()
               : Language::text("inlive_time_noin_opened_hourroom");
}

QString Pricing::dayUseDurationError(const StayPeriod &days) const
{
    const bool isLimited = isSoldByHour() && isNew() && hourlyOffer.maxHours > 0;
    return isLimited && days.arr.secsTo(days.dep) / 60 > hourlyOffer.maxHours * 60
               ? LanguageUtil::getMessage(Language::text("hours_at_most"), Num(hourlyOffer.maxHours).toString())
               : QString();
}

// Sets the price that the server offers. If the user has entered another price in the meantime, that one is kept.
void Pricing::applyPrice(Money price)
{
    const auto currentFields = pricedFields();
    if (currentFields.realRate == lastAcceptedPrice && !keepsAgreedPrice)
        currentFields.realRate = price;
    currentFields.rackRate = currentFields.negoRate = price;
    if (!keepsAgreedPrice)
        lastAcceptedPrice = price;
    if (!requiresPriceReason())
        currentFields.dscReason = "";
    Q_EMIT rateFieldsRecalculated();
}

void Pricing::setUserPrice(Money price)
{
    const auto currentFields = pricedFields();
    currentFields.realRate = price;
    // While replies are pending, the last allowed price may still belong to the previous selection.
    if (!pendingReplies.isEmpty())
        lastAcceptedPrice = Money();
    if (!requiresPriceReason())
        currentFields.dscReason = "";
}

void Pricing::retryPriceQuery()
{
    if (hasPriceQueryFailed)
        fetchAndApplyPrice();
}

void Pricing::checkPricePermission(const Callback<> &allowed)
{
    if (!pendingReplies.isEmpty()) {
        if (allowed)
            pendingReplies.runAfterLast({this, [this, allowed] { checkPricePermission(allowed); }});
        return;
    }
    const auto currentFields = pricedFields();
    if (isSinglePageForm()) { // only single-page forms report changed prices to the server
        currentFields.rateChanged = requiresPriceReason();
        if (currentFields.rateChanged)
            currentFields.oldRate = currentFields.negoRate.toDouble();
    }
    const auto enteredPrice = currentFields.realRate;
    if (rateKindOfCurrentCategory().priceUnit == RateKind::Free || enteredPrice == lastAcceptedPrice ||
        !enteredPrice.hasValue())
        return allowed(); // the form itself reports a missing price
    // Without `allowed`, the user has only left the price field, and may already be entering the reason. The check then
    // runs in the background.
    std::optional<BackgroundCallScope> background;
    if (!allowed)
        background.emplace(this, &Pricing::queryFailed);
    UserRatePrivilegeFacadeService::discounted(
        {}, currentFields.paidRmtype(), currentFields.ratecode,
        isBlock() ? currentFields.arr.date().startOfDay() : QDateTime(), enteredPrice,
        {this, pendingReplies.ignoreAfterReset([this, enteredPrice, allowed](bool isAllowed) {
             if (pricedFields().realRate != enteredPrice)
                 return;
             if (isAllowed) {
                 lastAcceptedPrice = enteredPrice;
                 if (!requiresPriceReason())
                     pricedFields().dscReason = "";
                 Q_EMIT rateFieldsRecalculated();
                 return allowed();
             }
             if (!allowed)
                 return void(Q_EMIT enteredPriceRejected());
             pricedFields().realRate = lastAcceptedPrice.hasValue() ? lastAcceptedPrice : pricedFields().negoRate;
             if (!requiresPriceReason())
                 pricedFields().dscReason = "";
             Q_EMIT rateFieldsRecalculated();
             Q_EMIT rateSelectionRejected("price_not_allow_beyond");
         })});
}

void Pricing::checkRatecodeIsOffered(const Callback<> &allowed)
{
    const auto code = pricedFields().ratecode;
    const bool needsNoCheck = isBlock() ? !isBlockEditable(stay(), stay().rsvSrcList[currentBlockIndex]) ||
                                              StayFieldLocks(stay()).isRateLocked ||
                                              !haveBlockRateFieldsChanged(stay(), currentBlockIndex, loadedStay)
                                        : !isNew();
    // Forms report a missing rate code themselves.
    if (code.isEmpty() || needsNoCheck)
        return allowed();
    const auto checkCode = pendingReplies.ignoreAfterReset([=, this](const QVariantList &offered) {
        const auto isCurrentCode = [&](const QVariant &row) { return value(row, "code").toString() == code; };
        if (std::ranges::any_of(offered, isCurrentCode))
            return allowed();
        // The card no longer fixes the rate code, so that the user can select another one.
        if (std::exchange(card.isRatecodeFixed, false))
            Q_EMIT rateFieldsRecalculated();
        Q_EMIT ratecodeNotOffered(code);
    });
    fetchRatecodes({this, checkCode}, {this, [](const Fault &) {}}); // fetchRatecodes() has already reported the fault
}
