#include "hotel/rate/pricing.h"

#include "base/text/language.h"
#include "hotel/staff/rights_service.h"
#include "remote/call_context.h"

// Returns the query whose price the server's record has.
PriceQuery Pricing::savedPriceQuery() const
{
    const auto createQuery = [](const auto &sold, QDate night, bool byHour) {
        const bool isUpgraded = !sold.upRmtype.isEmpty(); // `upRmtype` is the type from before the upgrade
        const auto &paidRmtype = isUpgraded ? sold.upRmtype : sold.rmtype;
        return PriceQuery{sold.ratecode, paidRmtype, night, byHour};
    };
    const auto &base = loadedStay.masterBase;
    if (!isBlock())
        return createQuery(base, firstNight({base.arr, base.dep}), loadedStay.isDayuse());
    const auto block = loadedStay.rsvSrcList.value(currentBlockIndex);
    return createQuery(block, block.rsvArrDate.date(), false);
}

void Pricing::initializePriceOfShownRecord()
{
    lastPriceQuery = priceQuery();
    hasPriceQueryFailed = false;
    hourlyOffer = {};
    defaultHourCount = 0;
    initializeAcceptedPrice();
    const bool isOfferCached = restoreCachedOffer();
    const auto savedQuery = savedPriceQuery();
    const bool isPriceUnknown = !isOfferCached && (isNew() || needsNewPrice(savedQuery, lastPriceQuery));
    // Protects an agreed price from the reply to the price query below.
    keepsAgreedPrice = isPriceUnknown && !isNew() && shouldKeepAgreedPrice(savedQuery, lastPriceQuery);
    if (isPriceUnknown || !pricedFields().realRate.hasValue())
        fetchAndApplyPrice();
}

// The last accepted price comes from the server's record. The form may have been restored with another price, which
// still needs approval.
void Pricing::initializeAcceptedPrice()
{
    const auto currentFields = pricedFields();
    const auto &savedBase = loadedStay.masterBase;
    const auto savedBlock = loadedStay.rsvSrcList.value(currentBlockIndex);
    const auto savedNegoRate = isBlock() ? savedBlock.negoRate : savedBase.negoRate;
    const auto savedRealRate = isBlock() ? savedBlock.realRate : savedBase.realRate;
    const auto savedReason = isBlock() ? savedBlock.dscReason : savedBase.dscReason;
    savedPriceWithoutReason.reset();
    if (!isNew() && savedReason.isEmpty())
        savedPriceWithoutReason = savedRealRate;
    // Whether the price in the form was offered after the record was saved.
    const bool hasNewOffer = isNew() || currentFields.negoRate != savedNegoRate;
    lastAcceptedPrice = hasNewOffer ? currentFields.negoRate : savedRealRate;
}

// Returns whether the offer is already known. Then the user needn't wait for it after changing to another block or
// screen.
bool Pricing::restoreCachedOffer()
{
    const auto isCurrentOffer = [this, price = pricedFields().negoRate](const CachedOffer &cached) {
        return cached.query == lastPriceQuery && cached.offer.price == price;
    };
    const auto cachedOffer = std::ranges::find_if(offerCache, isCurrentOffer);
    const bool isOfferCached = cachedOffer != offerCache.end();
    if (isOfferCached)
        hourlyOffer = cachedOffer->offer;
    return isOfferCached;
}

void Pricing::fetchAndApplyPrice()
{
    const auto wanted = lastPriceQuery = priceQuery();
    hasPriceQueryFailed = false;
    if (wanted.ratecode.isEmpty() || wanted.rmtype.isEmpty()) {
        // Until both are selected, single-page forms (those with a guest type) show no price. All other forms keep the
        // previous one, and so do saved stays.
        const bool isSavedStay = !isBlock() && !isNew();
        if (usesGuestType() && !isSavedStay)
            applyPrice(0);
        return;
    }
    if (rateKind().isFree())
        return applyPrice(0);
    // A new stay or block begins with a default rate code. The packages of this rate code are filled in with the first
    // price.
    const bool lacksFirstPrice = isNew() && pricedFields().negoRate == Money(0);
    const bool needsPackages = formRateSelectionCriterion != FetchPriceOnly;
    if (needsPackages && lacksFirstPrice && pricedFields().packages.isEmpty())
        fetchSelectedRatecodeRow([this](const QVariant &row) {
            autoFill.apply("ratecode", {{"packages", value(row, "packages").toString()}});
            Q_EMIT rateFieldsRecalculated();
        });
    if (hasBlockAssignedRooms()) // rooms that already have a guest or a number keep their price
        return;
    const BackgroundCallScope backgroundScope(
        createFailureHandler([this, wanted] { handlePriceQueryFailure(wanted); }));
    const auto handleOffer = [this, wanted](const std::optional<PriceOffer> &offer) {
        handlePriceOffer(wanted, offer);
    };
    fetchPriceOffer(*this, wanted, {this, pendingReplies.add(handleOffer)});
}

bool Pricing::isPriceWanted(const PriceQuery &query) const { return lastPriceQuery == query && !rateKind().isFree(); }

void Pricing::handlePriceQueryFailure(const PriceQuery &query)
{
    if (!isPriceWanted(query))
        return;
    // The previous price belongs to another selection.
    if (!keepsAgreedPrice)
        applyPrice(0);
    hasPriceQueryFailed = true;
}

void Pricing::handlePriceOffer(const PriceQuery &query, const std::optional<PriceOffer> &offer)
{
    if (!isPriceWanted(query))
        return;
    const bool isRateRestored = restoreRateIfMemberPaysMore(offer ? offer->price : Money());
    if (isRateRestored)
        return;
    if (offer) {
        offerCache.append({query, *offer});
        return applyPriceOffer(*offer);
    }
    // Without an offer, the previous price must not be saved.
    keepsAgreedPrice = false;
    applyPrice(Money());
    if (!isBlock())
        Q_EMIT rateSelectionRejected("house_price_no_define");
}

void Pricing::applyPriceOffer(const PriceOffer &offer)
{
    applyPrice(offer.price);
    if (!isSoldByHour())
        return;
    hourlyOffer = offer;
    const auto currentFields = pricedFields(); // references to the fields of the record
    auto days = currentFields.stayPeriod();
    const int hours = days.hoursRoundedUp();
    const int minimumHours = int(std::ceil(offer.includedHours));
    // If the offer includes 3 hours, 1 hour becomes 3. 5 hours are kept if the user has entered them, but become 3 if
    // they were filled in for a previous offer.
    const bool isEnteredByUser = hours != defaultHourCount;
    const bool hasUserEnteredMoreHours = isEnteredByUser && hours > offer.includedHours;
    if (hours == minimumHours || hasUserEnteredMoreHours)
        return;
    defaultHourCount = minimumHours;
    days.setHours(offer.includedHours);
    currentFields.dep = days.dep;
    if (hours < offer.includedHours)
        Q_EMIT stayHoursIncreasedToMinimum(offer.includedHours);
    Q_EMIT stayDatesAdjustedToRate();
}

QString Pricing::dayUseOpeningHoursError(const StayPeriod &days) const
{
    const bool isNewDayUse = isSoldByHour() && isNew();
    const bool isClosed = isNewDayUse && !isInHourlyRentalWindows(hourlyOffer.openTime, days.arr.time());
    // "Day use isn't offered at this arrival time."
    return isClosed ? Language::text("inlive_time_noin_opened_hourroom") : QString();
}

QString Pricing::dayUseDurationError(const StayPeriod &days) const
{
    const bool isLimited = isSoldByHour() && isNew() && hourlyOffer.maxHours > 0;
    const auto minutes = days.arr.secsTo(days.dep) / 60;
    const bool isTooLong = isLimited && minutes > hourlyOffer.maxHours * 60;
    return isTooLong ? Language::text("hours_at_most", hourlyOffer.maxHours) : QString();
}

void Pricing::clearUnneededPriceReason()
{
    if (!requiresPriceReason())
        pricedFields().dscReason = "";
}

// Sets the price that the server offers. If the user has entered another price in the meantime, that one is kept.
void Pricing::applyPrice(Money price)
{
    const auto currentFields = pricedFields(); // references to the fields of the record
    const bool isPriceMissing = !currentFields.realRate.hasValue();
    const bool isEnteredByUser = !isPriceMissing && currentFields.realRate != lastAcceptedPrice;
    if (!isEnteredByUser && !keepsAgreedPrice)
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

void Pricing::updatePriceChangeFields()
{
    if (!usesGuestType()) // only these forms report changed prices to the server
        return;
    const auto currentFields = pricedFields();
    currentFields.rateChanged = requiresPriceReason();
    if (currentFields.rateChanged)
        currentFields.oldRate = currentFields.negoRate.toDouble();
}

void Pricing::checkPricePermission(const Callback<> &allowed)
{
    if (!pendingReplies.isEmpty()) {
        if (allowed) // otherwise, the price is only checked when the form is saved
            pendingReplies.runAfterLast({this, [this, allowed] { checkPricePermission(allowed); }});
        return;
    }
    updatePriceChangeFields();
    const auto currentFields = pricedFields();
    const auto enteredPrice = currentFields.realRate;
    const bool needsNoPermission = rateKind().isFree() || enteredPrice == lastAcceptedPrice;
    const bool isMissing = !enteredPrice.hasValue(); // the form itself reports this
    if (needsNoPermission || isMissing)
        return allowed(); // does nothing if `allowed` is empty
    // Without `allowed`, the user has only left the price field, and may already be entering the reason. The check then
    // runs in the background.
    std::optional<BackgroundCallScope> background;
    if (!allowed)
        background.emplace(this, &Pricing::queryFailed);
    const auto handlePermission = [this, enteredPrice, allowed](bool isAllowed) {
        if (pricedFields().realRate == enteredPrice)
            handlePricePermission(enteredPrice, isAllowed, allowed);
    };
    const QDateTime anyDay;
    const auto checkedDay = isBlock() ? currentFields.arr.date().startOfDay() : anyDay;
    UserRatePrivilegeFacadeService::discounted(currentFields.paidRmtype(), currentFields.ratecode, checkedDay,
                                               enteredPrice, {this, pendingReplies.ignoreAfterReset(handlePermission)});
}

void Pricing::handlePricePermission(Money enteredPrice, bool isAllowed, const Callback<> &allowed)
{
    if (isAllowed) {
        lastAcceptedPrice = enteredPrice;
        clearUnneededPriceReason();
        Q_EMIT rateFieldsRecalculated();
        allowed();
    } else if (!allowed) {
        Q_EMIT enteredPriceRejected();
    } else {
        pricedFields().realRate = lastAcceptedPrice.hasValue() ? lastAcceptedPrice : pricedFields().negoRate;
        clearUnneededPriceReason();
        Q_EMIT rateFieldsRecalculated();
        Q_EMIT rateSelectionRejected("price_not_allow_beyond");
    }
}
