#include "hotel/rate/pricing.h"

#include "base/text/language.h"
#include "hotel/staff/rights_service.h"
#include "remote/call_context.h"

void Pricing::resetPrice()
{
    lastPriceQuery = priceQuery();
    hasPriceQueryFailed = false;
    hourlyOffer = {};
    defaultHourCount = 0;
    const auto currentFields = pricedFields();
    // The last accepted price comes from the server's record. The form may have been restored with another price, which
    // still needs approval.
    const auto &savedBase = loadedStay.masterBase;
    const auto savedBlock = loadedStay.rsvSrcList.value(currentBlockIndex);
    const auto savedNegoRate = isBlock() ? savedBlock.negoRate : savedBase.negoRate;
    const auto savedRealRate = isBlock() ? savedBlock.realRate : savedBase.realRate;
    savedPriceWithoutReason.reset();
    if (!isNew() && (isBlock() ? savedBlock.dscReason : savedBase.dscReason).isEmpty())
        savedPriceWithoutReason = savedRealRate;
    lastAcceptedPrice = isNew() || currentFields.negoRate != savedNegoRate ? currentFields.negoRate : savedRealRate;
    // If the offer is already known, the user needn't wait for it after changing to another block or screen.
    const auto isCurrentOffer = [&](const auto &offer) {
        return offer.first == lastPriceQuery && offer.second.price == currentFields.negoRate;
    };
    const auto offer = std::ranges::find_if(offerCache, isCurrentOffer);
    const bool isOfferCached = offer != offerCache.end();
    if (isOfferCached)
        hourlyOffer = offer->second;
    const auto createQuery = [](const auto &sold, QDate night, bool byHour) {
        return PriceQuery{sold.ratecode, sold.upRmtype.isEmpty() ? sold.rmtype : sold.upRmtype, night, byHour};
    };
    const auto storedQuery =
        isBlock() ? createQuery(savedBlock, savedBlock.rsvArrDate.date(), false)
                  : createQuery(savedBase, firstNight({savedBase.arr, savedBase.dep}), loadedStay.isDayuse());
    const bool isPriceUnknown = !isOfferCached && (isNew() || needsNewPrice(storedQuery, lastPriceQuery));
    keepsAgreedPrice = isPriceUnknown && !isNew() && shouldKeepAgreedPrice(storedQuery, lastPriceQuery);
    if (isPriceUnknown || !currentFields.realRate.hasValue())
        fetchAndApplyPrice();
}

void Pricing::fetchAndApplyPrice()
{
    const auto wanted = lastPriceQuery = priceQuery();
    hasPriceQueryFailed = false;
    if (wanted.ratecode.isEmpty() || wanted.rmtype.isEmpty()) {
        // Without a rate code there is no price, and the previous one must not be shown.
        if (usesGuestType() && (isBlock() || isNew()))
            applyPrice(0);
        return;
    }
    if (rateKind().priceUnit == RateKind::Free)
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
    const auto isWanted = [this, wanted] { return lastPriceQuery == wanted && rateKind().priceUnit != RateKind::Free; };
    const BackgroundCallScope backgroundScope(createFailureHandler([this, isWanted] {
        if (!isWanted())
            return;
        // The previous price belongs to another selection.
        if (!keepsAgreedPrice)
            applyPrice(0);
        hasPriceQueryFailed = true;
    }));
    fetchPriceOffer(*this, wanted,
                    {this, pendingReplies.add([this, wanted, isWanted](const std::optional<PriceOffer> &offer) {
                         if (!isWanted())
                             return;
                         const bool isRateRestored = restoreRateIfMemberPaysMore(offer ? offer->price : Money());
                         if (isRateRestored)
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
    const bool isNewDayUse = isSoldByHour() && isNew();
    return isNewDayUse && !isInHourlyRentalWindows(hourlyOffer.openTime, days.arr.time())
               ? Language::text("inlive_time_noin_opened_hourroom")
               : QString();
}

QString Pricing::dayUseDurationError(const StayPeriod &days) const
{
    const bool isLimited = isSoldByHour() && isNew() && hourlyOffer.maxHours > 0;
    return isLimited && days.arr.secsTo(days.dep) / 60 > hourlyOffer.maxHours * 60
               ? Language::text("hours_at_most", hourlyOffer.maxHours)
               : QString();
}

void Pricing::clearUnneededPriceReason()
{
    if (!requiresPriceReason())
        pricedFields().dscReason = "";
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
    clearUnneededPriceReason();
    Q_EMIT rateFieldsRecalculated();
}

void Pricing::setUserPrice(Money price)
{
    const auto currentFields = pricedFields();
    currentFields.realRate = price;
    // While replies are pending, the last allowed price may still belong to the previous selection.
    if (!pendingReplies.isEmpty())
        lastAcceptedPrice = Money();
    clearUnneededPriceReason();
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
    if (usesGuestType()) { // only these forms report changed prices to the server
        currentFields.rateChanged = requiresPriceReason();
        if (currentFields.rateChanged)
            currentFields.oldRate = currentFields.negoRate.toDouble();
    }
    const auto enteredPrice = currentFields.realRate;
    if (rateKind().priceUnit == RateKind::Free || enteredPrice == lastAcceptedPrice || !enteredPrice.hasValue())
        return allowed(); // the form itself reports a missing price
    // Without `allowed`, the user has only left the price field, and may already be entering the reason. The check then
    // runs in the background.
    std::optional<BackgroundCallScope> background;
    if (!allowed)
        background.emplace(this, &Pricing::queryFailed);
    UserRatePrivilegeFacadeService::discounted(
        currentFields.paidRmtype(), currentFields.ratecode,
        isBlock() ? currentFields.arr.date().startOfDay() : QDateTime(), enteredPrice,
        {this, pendingReplies.ignoreAfterReset([this, enteredPrice, allowed](bool isAllowed) {
             if (pricedFields().realRate != enteredPrice)
                 return;
             if (isAllowed) {
                 lastAcceptedPrice = enteredPrice;
                 clearUnneededPriceReason();
                 Q_EMIT rateFieldsRecalculated();
                 return allowed();
             }
             if (!allowed)
                 return Q_EMIT enteredPriceRejected();
             pricedFields().realRate = lastAcceptedPrice.hasValue() ? lastAcceptedPrice : pricedFields().negoRate;
             clearUnneededPriceReason();
             Q_EMIT rateFieldsRecalculated();
             Q_EMIT rateSelectionRejected("price_not_allow_beyond");
         })});
}
