#include "hotel/rate/pricing.h"

#include "base/constants.h"
#include "base/date_parts.h"
#include "base/date_utils.h"
#include "hotel/company/company.h"
#include "hotel/company/company_service.h"
#include "hotel/rate/market_codes.h"
#include "hotel/rate/rate_categories.h"
#include "hotel/rate/stay_rates.h"
#include "hotel/reservation/blocks.h"
#include "hotel/room/room_service.h"
#include "hotel/shared/constants.h"
#include "hotel/stay/new_stay_defaults.h"
#include "hotel/stay/stay_field_locks.h"
#include "local/options.h"
#include "remote/call_context.h"

namespace {

void assignNonEmptyValue(QString &field, const QString &code)
{
    if (!code.isEmpty())
        field = code;
}

// Returns the company's market code if the hotel uses it for the rate category; empty otherwise. Companies of the hotel
// group may have codes that this hotel doesn't use.
QString validCompanyMarketCode(const QVariant &company, const QString &category)
{
    const auto market = value(company, "market").toString();
    const auto marketsOfCategory = MivoUtil::filterMarketCode(category);
    const auto isCompanyMarket = [&](const CodeBase &code) { return code.code == market; };
    return std::any_of(marketsOfCategory.begin(), marketsOfCategory.end(), isCompanyMarket) ? market : QString();
}

// Defaults for a class of stays, such as day uses. The rate category and the rate code come from options of the hotel.
struct StayClassDefaults
{
    QLatin1String rsvClass, rateFlag;
    const char *rateCategoryOption, *ratecodeOptionCatalog;
    QLatin1String ratecodeOption;
    int nights;
};
constexpr StayClassDefaults stayClassDefaults[] = {
    // class, category flag, option for the category, catalog and name of the option for the rate code, nights
    // The 9 in "rate_code_category_9" is RateFlag::DAY_USE.
    {StayClass::ORDINARY, RateFlag::RACK, "rate_code_category", "walkin", StaticConst::DEFAULT_CODERATE, 1},
    {StayClass::DAY_USE, RateFlag::DAY_USE, "rate_code_category_9", "ratecode", StaticConst::DAY_USE_RATECODE, 0},
    {StayClass::LONG_STAY, RateFlag::LONG_STAY, "", "walkin", StaticConst::DEFAULT_RATECODE_L,
     MivoUtil::defaultLongStayNights},
    {StayClass::GROUP, RateFlag::GROUP, "", "", QLatin1String(""), 1}};

// Returns the code of the rate category for a class of stays; empty if the hotel has none. The code can come from an
// option of the hotel. Otherwise, it is the first category with the flag for this class. For day uses and blocks, the
// category with the flag takes precedence, and only day uses then fall back on the option.
QString findDefaultRateCategory(const StayClassDefaults &defaults, bool isBlock)
{
    const bool byHour = defaults.rsvClass == StayClass::DAY_USE;
    const bool prefersOption = !isBlock && !byHour;
    auto category = prefersOption ? optionValue("walkin", defaults.rateCategoryOption) : QString();
    if (category.isEmpty())
        if (const auto defaultCategory = MivoUtil::getRatecodeCatagoryByFlag(defaults.rateFlag))
            category = defaultCategory->code;
    if (category.isEmpty() && byHour)
        category = optionValue("walkin", defaults.rateCategoryOption);
    return category;
}

constexpr bool ignoresEmptyValues = true;

// Fields, and the selections that may fill them in automatically, such as the company. In `dep` and `cutoffDate`, only
// the time of day is filled in.
const QList<AutoFill::Field> autoFillFields{{"market", {"company", "ratecode", "category"}, ignoresEmptyValues},
                                            {"src", {"ratecode", "company"}, ignoresEmptyValues},
                                            {"channel", {"category"}},
                                            {"salesman", {"card", "company"}},
                                            {"cmscode", {"company", "ratecode"}},
                                            {"packages", {"card", "ratecode"}},
                                            {"dep", {"card"}},
                                            {"cutoffDate", {"card"}}};

// Copies the prices of a stay and the codes that determine them, but not the dates.
void copyRateTerms(MasterBase &base, const MasterBase &from)
{
    using Base = MasterBase; // each list below contains pointers to fields of the same type
    for (const auto codeField : {&Base::rsvClass, &Base::ratecodeCategory, &Base::ratecode, &Base::packages,
                                 &Base::market, &Base::src, &Base::channel, &Base::salesman, &Base::cmscode,
                                 &Base::memberType, &Base::promotion, &Base::mktactCode, &Base::dscReason})
        base.*codeField = from.*codeField;
    for (const auto rateField : {&Base::rackRate, &Base::negoRate, &Base::realRate})
        base.*rateField = from.*rateField;
    for (const auto companyField : {&Base::companyId, &Base::agentId, &Base::sourceId})
        base.*companyField = from.*companyField;
}

// Returns the class of the stay as forms show it. Unlike in the stay itself, a long stay has a class of its own.
QLatin1String stayClassInForm(const MasterBase &base)
{
    if (base.rsvClass == StayClass::DAY_USE)
        return StayClass::DAY_USE;
    return RateKind::forCategoryCode(base.ratecodeCategory).isLongStay() ? StayClass::LONG_STAY : StayClass::ORDINARY;
}

} // namespace

Pricing::Pricing(std::function<FMasterDto &()> stay, RateSelectionCriterion criterion)
    : PricedStay(std::move(stay), criterion)
    , autoFill(
          autoFillFields, [this](const QByteArray &field) { return autoFillFieldValue(field); },
          [this](const QByteArray &field, const QVariant &value) { setAutoFillFieldValue(field, value); })
{}

QVariant Pricing::autoFillFieldValue(const QByteArray &field) const
{
    if (field == "packages")
        return pricedFields().packages;
    if (field == "dep")
        return pricedFields().dep.time();
    const auto value = RecordType::of<MasterBase>().field(field)->value(&stay().masterBase);
    return value.typeId() == QMetaType::QDateTime ? value.toDateTime().time() : value;
}

void Pricing::setAutoFillFieldValue(const QByteArray &field, const QVariant &value)
{
    auto &base = stay().masterBase;
    if (field == "packages") {
        pricedFields().packages = value.toString();
    } else if (field == "cutoffDate") {
        base.cutoffDate = roomHoldDeadline(base.arr, value.toTime());
    } else if (field != "dep") {
        RecordType::of<MasterBase>().field(field)->setValue(&base, value);
    } else if (pricedFields().dep.time() != value.toTime()) {
        pricedFields().dep = dateTimeAt(pricedFields().dep.date(), value.toTime());
        if (isBlock())
            updateReservationFromBlocks(stay());
        Q_EMIT stayDatesAdjustedToRate();
    }
}

Callback<Fault> Pricing::createFailureHandler(std::function<void()> then)
{
    const auto handleFailure = [this, then](const Fault &fault) {
        pendingReplies.removeFailed();
        if (then)
            then();
        Q_EMIT queryFailed(fault);
    };
    return {this, pendingReplies.ignoreAfterReset(handleFailure)};
}

void Pricing::resetForLoadedStay(const FMasterDto &received, int block)
{
    pendingReplies.reset();
    currentBlockIndex = block;
    loadedStay = received;
    if (usesGuestType())
        selectedGuestType = &GuestTypeDefinition::forStay(stay());
    lastRateKind = &rateKind();
    clearPayerOfOtherRecord();
    initializeAutoFill();
    replacedTerms = {};
    ratecodeCache = {};
    const QTime noon(12, 0);
    overnightDepartureTime = isSoldByHour() ? noon : pricedFields().dep.time();
    initializePriceOfShownRecord();
}

// All blocks of a reservation have the same company and card, so both are kept when another block is shown.
void Pricing::clearPayerOfOtherRecord()
{
    const bool isSameCompany = value(selectedCompany, "id").toDouble() == payingCompanyId(stay(), payerRateKind());
    if (!isBlock() || !isSameCompany)
        selectedCompany = {};
    const bool isSameCard = card.number == stay().masterBase.memberNo;
    if (!isBlock() || !isSameCard)
        card = {};
}

void Pricing::initializeAutoFill()
{
    const bool isSameRecord = autoFillTargetRecordId == stay().localId();
    autoFillTargetRecordId = stay().localId();
    if (isSameRecord) {
        autoFill.treatCurrentValuesAsOriginal({"packages", "dep"}); // the values were filled in for the previous block
    } else {
        autoFill.treatCurrentValuesAsOriginal();
        offerCache.clear();
        if (isNew())
            card = {}; // fetches the benefits again, even if the member is the same
    }
}

void Pricing::copyPayerFromOtherBlock(const Pricing &other)
{
    selectedGuestType = other.selectedGuestType;
    selectedCompany = other.selectedCompany;
    card = other.card;
}

// Copies the codes of the current block to the reservation. In multi-step forms, all blocks also get its rate category,
// except for those with assigned rooms.
void Pricing::copyRateCodesToReservation()
{
    if (!isBlock() || hasBlockAssignedRooms())
        return;
    auto &base = stay().masterBase;
    if (setsReservationCodes()) {
        base.ratecodeCategory = pricedFields().ratecodeCategory;
        base.ratecode = pricedFields().ratecode;
    }
    if (usesGuestType())
        return;
    for (auto &other : stay().rsvSrcList)
        if (!hasAssignedRooms(other))
            other.ratecodeCategory = base.ratecodeCategory;
}

void Pricing::handleEditedRateFields()
{
    copyRateCodesToReservation();
    auto &base = stay().masterBase;
    const bool hasRateKindChanged = &rateKind() != lastRateKind;
    if (hasRateKindChanged) {
        resetForNewRateKind();
        const bool isCardForRateKnown = rateKind().requiredPartner == RateKind::Member && !base.memberNo.isEmpty();
        if (isCardForRateKnown)
            return applyKnownCardToNewRate(); // fetches the card's rate code, and then its price
    }
    const auto previousQuery = std::exchange(lastPriceQuery, priceQuery());
    const bool isPriceStillMissing = previousQuery == lastPriceQuery && !pricedFields().realRate.hasValue();
    if (isPriceStillMissing)
        fetchAndApplyPrice(); // the server may have a price now
    if (!needsNewPrice(previousQuery, lastPriceQuery))
        return;
    keepsAgreedPrice = shouldKeepAgreedPrice(previousQuery, lastPriceQuery);
    if (!keepsAgreedPrice)
        savedPriceWithoutReason.reset();
    updateFieldsOfRatecode(previousQuery);
    selectHourlyRatecodeIfMissing(previousQuery);
    fetchAndApplyPrice();
    Q_EMIT rateFieldsRecalculated();
}

// Replaces the values that belong to the previous rate code, such as its promotion.
void Pricing::updateFieldsOfRatecode(const PriceQuery &previousQuery)
{
    const bool hasRatecodeChanged = lastPriceQuery.ratecode != previousQuery.ratecode;
    if (hasRatecodeChanged)
        stay().masterBase.mktactCode = ""; // the promotion
    if (lastPriceQuery.ratecode.isEmpty())
        autoFill.revertFieldsFilledBy("ratecode");
    else if (hasRatecodeChanged)
        fetchSelectedRatecodeRow([this](const QVariant &row) { applyRatecodeDefaults(row); });
}

// In forms with a guest type, the user needn't select a rate code for a day use.
void Pricing::selectHourlyRatecodeIfMissing(const PriceQuery &previousQuery)
{
    const bool lacksHourlyRatecode = lastPriceQuery.byHour && lastPriceQuery.ratecode.isEmpty();
    const bool hasHourlyProductChanged = !previousQuery.byHour || lastPriceQuery.rmtype != previousQuery.rmtype;
    if (usesGuestType() && lacksHourlyRatecode && hasHourlyProductChanged) {
        // Accepts any rate, unless the user has selected one while waiting for the reply.
        const auto isStillMissing = [this](const RoomTypeHourDto &) { return pricedFields().ratecode.isEmpty(); };
        selectFirstMatchingHourRate(isStillMissing);
    }
}

// Applies the defaults of the new kind of rate, and removes the values of the previous one.
void Pricing::resetForNewRateKind()
{
    const auto &rate = rateKind();
    const auto *previousRate = std::exchange(lastRateKind, &rate);
    ++rateKindVersion;
    keepsAgreedPrice = false;
    auto &base = stay().masterBase;
    const auto currentFields = pricedFields(); // references to the fields of the record
    currentFields.ratecode.clear();
    for (const auto *by : {"company", "ratecode"})
        autoFill.revertFieldsFilledBy(by);
    // The packages of a member card belong to the previous rate.
    const QVariant noPackages;
    autoFill.apply("card", {{"packages", noPackages}});
    selectedCompany = {};
    base.companyId = base.agentId = base.sourceId = 0;
    base.memberType = base.promotion = "";
    card.isRatecodeFixed = false;
    clearCardUnlessMemberPays(rate);
    if (!isSavedStayWithGuestType())
        applyRateKindDefaults(rate);
    currentFields.realRate = lastAcceptedPrice; // removes a price that the user has entered for the previous rate
    // If one block becomes free of charge, the whole reservation does. If the user then selects another kind of rate,
    // the blocks get their previous prices again.
    if (rate.isFree())
        makeAllBlocksFree();
    else if (previousRate && previousRate->isFree())
        restorePricesBeforeFreeRate();
    Q_EMIT rateFieldsRecalculated();
}

void Pricing::makeAllBlocksFree()
{
    auto &blocks = stay().rsvSrcList;
    pricesBeforeFreeRate = {stay().localId(), blocks};
    applyPrice(0);
    for (auto &block : blocks)
        if (!hasAssignedRooms(block))
            block.realRate = 0;
}

void Pricing::restorePricesBeforeFreeRate()
{
    const bool isSameRecord = pricesBeforeFreeRate.recordSerial == stay().localId();
    auto &blocks = stay().rsvSrcList;
    for (int i = 0; i < blocks.size(); ++i) {
        auto &block = blocks[i];
        if (i == currentBlockIndex || hasAssignedRooms(block))
            continue;
        const auto previous = isSameRecord ? pricesBeforeFreeRate.blocks.value(i) : RsvSrc();
        const bool canRestorePrice =
            previous.id == block.id && previous.rmtype == block.rmtype && previous.realRate > Money(0);
        block.realRate = canRestorePrice ? previous.realRate : Money(); // fetched when the block is shown
    }
}

void Pricing::applyRateKindDefaults(const RateKind &kind)
{
    const auto market = MivoUtil::getDefaultMarket(QChar(kind.categoryFlag));
    const auto channel = optionValue("reserve", QLatin1String("default_channel_") + QLatin1Char(kind.optionNameSuffix));
    autoFill.apply("category",
                   {{"market", AutoFill::emptyCodeToNull(market)}, {"channel", AutoFill::emptyCodeToNull(channel)}});
}

Pricing::RateTerms Pricing::currentRateTerms() const
{
    return {stay().masterBase, stay().companyDes, card, lastAcceptedPrice};
}

void Pricing::restoreRateTerms(const RateTerms &before)
{
    copyRateTerms(stay().masterBase, before.base);
    stay().companyDes = before.companyDes;
    card = before.card;
    lastAcceptedPrice = before.lastAcceptedPrice;
    selectedCompany = {};
    ++rateKindVersion;
    if (usesGuestType())
        selectedGuestType = &GuestTypeDefinition::forStay(stay());
    lastRateKind = &rateKind();
    lastPriceQuery = priceQuery();
    hasPriceQueryFailed = false;
}

// A user who changes the class with the arrow keys also selects the classes in between. So each class begins with the
// values that the stay had in its saved class.
void Pricing::restoreFieldsOfSavedStayClass()
{
    auto &base = stay().masterBase;
    const auto &savedBase = replacedTerms.ofSavedStayClass->base;
    base.arr = savedBase.arr;
    base.dep = savedBase.dep;
    copyRateTerms(base, savedBase);
}

void Pricing::returnToSavedStayClass()
{
    const auto savedTerms = *replacedTerms.ofSavedStayClass;
    replacedTerms.ofSavedStayClass.reset();
    restoreRateTerms(savedTerms);
    Q_EMIT stayDatesAdjustedToRate();
    Q_EMIT rateFieldsRecalculated();
}

void Pricing::applySelectedStayClass(const QString &rsvClass)
{
    const auto classDefaults =
        std::find_if(std::begin(stayClassDefaults), std::end(stayClassDefaults),
                     [&](const StayClassDefaults &defaults) { return rsvClass == defaults.rsvClass; });
    const bool byHour = rsvClass == StayClass::DAY_USE, isGroup = rsvClass == StayClass::GROUP;
    auto &base = stay().masterBase;
    // A saved reservation for a group can turn out to be for individual guests. Then only its class changes, and the
    // reserved rates stay.
    if (isBlock() && !stay().isNew() && !isGroup)
        base.rsvClass = StayClass::ORDINARY;
    const bool isKnownClass = classDefaults != std::end(stayClassDefaults);
    const bool replacesRate = stay().isNew() || isGroup || isSavedStayWithGuestType();
    if (!isKnownClass || !replacesRate)
        return;
    if (isSavedStayWithGuestType()) {
        if (!replacedTerms.ofSavedStayClass)
            replacedTerms.ofSavedStayClass = currentRateTerms();
        restoreFieldsOfSavedStayClass();
        const bool isBackToSavedClass = rsvClass == stayClassInForm(base);
        if (isBackToSavedClass)
            return returnToSavedStayClass();
    }
    setDatesForStayClass(byHour, classDefaults->nights);
    base.rsvClass = rsvClass == StayClass::LONG_STAY ? QString(StayClass::ORDINARY) : rsvClass;

    const auto category = findDefaultRateCategory(*classDefaults, isBlock());
    if (category.isEmpty() && byHour) // for other classes, the search for the category has already told the user
        Q_EMIT rateSelectionRejected("hour_category_missing");
    const auto currentFields = pricedFields();
    currentFields.ratecodeCategory = category;
    Q_EMIT stayDatesAdjustedToRate();
    if (usesGuestType())
        selectedGuestType =
            &GuestTypeDefinition::forType(isGroup ? GuestTypeDefinition::Group : GuestTypeDefinition::Individual);
    resetForNewRateKind();
    const bool isSavedStayChangedToNights = isSavedStayWithGuestType() && rsvClass == StayClass::ORDINARY;
    if (isBlock() && isGroup) // resetForNewRateKind() has only cleared the code of the current block
        for (auto &other : stay().rsvSrcList)
            other.ratecode.clear();
    else if (!isBlock() && !isSavedStayChangedToNights)
        assignNonEmptyValue(currentFields.ratecode,
                            optionValue(classDefaults->ratecodeOptionCatalog, classDefaults->ratecodeOption));
    if (usesGuestType() && !isBlock() && stay().isNew())
        MivoUtil::setStayClassDefaults(stay());
    selectMemberRateIfCardKnown(rsvClass);
    handleEditedRateFields();
    Q_EMIT rateFieldsRecalculated();
}

void Pricing::selectMemberRateIfCardKnown(const QString &rsvClass)
{
    const auto memberCategory = MivoUtil::getRatecodeCatagoryByFlag(RateFlag::MEMBER);
    const bool isNewStayOfMember =
        !isBlock() && stay().isNew() && rsvClass == StayClass::ORDINARY && !stay().masterBase.memberNo.isEmpty();
    const bool followsCategory = formRateSelectionCriterion != SelectRatecode; // the rate code depends on the category
    if (!memberCategory || !isNewStayOfMember || !followsCategory)
        return;
    pricedFields().ratecodeCategory = memberCategory->code;
    if (usesGuestType())
        selectedGuestType = &GuestTypeDefinition::forType(GuestTypeDefinition::Member);
}

// Sets the dates after the class of the stay has changed. If it changes from nights to hours, the hours begin now, or
// at the arrival if the guest has arrived on this business day. If it changes from hours to nights, the stay lasts one
// night, even if the hours went beyond midnight.
void Pricing::setDatesForStayClass(bool byHour, int nights)
{
    const auto currentFields = pricedFields();
    auto days = currentFields.stayPeriod();
    const bool needsNewDates = byHour || stay().isDayuse() || days.nights() < 1;
    const bool canChangeDates = stay().isNew() || (isSavedStayWithGuestType() && needsNewDates);
    if (!canChangeDates)
        return;
    const auto now = DateUtils::serverTime();
    const bool hasArrivedEarlier = days.arr.date() < DateUtils::bizDate.value().date();
    const bool beginsNow = stay().isNew() || (byHour && hasArrivedEarlier);
    if (!isBlock() && beginsNow)
        days.arr = byHour ? now : currentArrivalTime();
    if (byHour) {
        const int hoursSinceArrival = StayPeriod{days.arr, now}.hoursRoundedUp();
        const bool isGuestAlreadyHere = hoursSinceArrival > 0;
        defaultHourCount = isGuestAlreadyHere ? 0 : 1; // the hours since the arrival aren't a default
        days.setHours(std::max(1, hoursSinceArrival));
    } else {
        days.dep = dateTimeAt(days.dep.date(), overnightDepartureTime);
        days.setNights(isSavedStayWithGuestType() ? 1 : nights);
    }
    currentFields.arr = days.arr;
    currentFields.dep = days.dep;
}

void Pricing::applySelectedGuestType(GuestTypeDefinition::Type type)
{
    selectedGuestType = &GuestTypeDefinition::forType(type);
    const auto currentFields = pricedFields();
    // A saved reservation keeps its rate code until the user selects another one.
    const bool isSavedReservation = isBlock() && !stay().isNew();
    const bool keepsRatecode = isLongStayOrDayUse() || isSavedReservation;
    const auto keptRatecode = keepsRatecode ? currentFields.ratecode : QString();
    if (keptRatecode.isEmpty())
        if (const auto category = MivoUtil::getRatecodeCatagoryByFlag(selectedGuestType->defaultRateCategoryFlag))
            currentFields.ratecodeCategory = category->code;
    stay().masterBase.cmscode = "";
    resetForNewRateKind();
    currentFields.ratecode = keptRatecode;
    if (type == GuestTypeDefinition::Member && keptRatecode.isEmpty() && !stay().masterBase.memberNo.isEmpty())
        return applyKnownCardToNewRate();
    handleEditedRateFields();
}

void Pricing::applySelectedCompany(const QVariant &profile)
{
    auto &base = stay().masterBase;
    const auto fieldText = [&](const char *name) { return value(profile, name).toString(); };
    selectedCompany = profile;
    const auto typeText = fieldText("sys_cat"); // one of ProfileType, if the profile has a type
    const char profileType = typeText.isEmpty() ? 0 : typeText[0].toLatin1();
    const bool isTypeGivenByRate = usesGuestType() || !profileType;
    const auto companyId = value(profile, "id").toDouble(); // 0 removes the company
    setCompany(stay(), isTypeGivenByRate ? payerRateKind().profileType : profileType, companyId);
    autoFill.revertFieldsFilledBy("company");
    if (!profile.isValid()) {
        base.cmscode.clear();
        // If the user selects the rate code in this form, it doesn't depend on the company.
        const bool keepsRatecode = formRateSelectionCriterion == SelectRatecode;
        return applySelectedRatecode(keepsRatecode ? pricedFields().ratecode : QString());
    }
    const auto &rate = payerRateKind();
    const bool hasTypeOfRate = profileType == rate.profileType;
    autoFill.apply("company", {{"salesman", AutoFill::emptyCodeToNull(fieldText("saleman"))}});
    if (!isMultiStepReservation() || hasTypeOfRate)
        autoFill.apply("company", {{"src", AutoFill::emptyCodeToNull(fieldText("src"))}});
    if (value(profile, "isGroupCompany").toBool() && setsReservationCodes()) {
        // Gives the hotel its own copy of the profile. The form continues with the data of the hotel group.
        const BackgroundCallScope backgroundScope(this, &Pricing::queryFailed);
        CompanyProfileFacadeService::copyGroupToHotel(Num(value(profile, "companyId").toDouble()).toString());
    }
    // The company's rate code is only used if the company has the right type for this kind of rate. Multi-step forms
    // for reservations also accept other types, except in groups.
    const bool acceptsOtherTypes = isMultiStepReservation() && !rate.isGroup();
    if (!hasBlockAssignedRooms() && (hasTypeOfRate || acceptsOtherTypes)) {
        const auto ratecodesOfCompany = fieldText("code1"); // separated by commas
        const auto ratecode = ratecodesOfCompany.section(u',', 0, 0);
        const auto commissionCode = fieldText("code3");
        // A rate code that the user has selected is only replaced if the company has one.
        const bool keepsSelectedRatecode = ratecode.isEmpty() && formRateSelectionCriterion == SelectRatecode;
        if (!keepsSelectedRatecode)
            pricedFields().ratecode = ratecode;
        const auto market = validCompanyMarketCode(profile, pricedFields().ratecodeCategory);
        autoFill.apply("company", {{"cmscode", AutoFill::emptyCodeToNull(commissionCode)},
                                   {"market", AutoFill::emptyCodeToNull(market)}});
        handleEditedRateFields();
    }
    Q_EMIT rateFieldsRecalculated();
}

// Selects the first hourly rate that is for the current room type, and that `suits` accepts.
void Pricing::selectFirstMatchingHourRate(const std::function<bool(const RoomTypeHourDto &)> &suits)
{
    const BackgroundCallScope backgroundScope(createFailureHandler());
    const auto selectFirstMatch = [=, this, versionWhenSent = rateKindVersion](const QList<RoomTypeHourDto> &offers) {
        if (versionWhenSent != rateKindVersion)
            return;
        for (const auto &offer : offers)
            if (offer.rmtype == pricedFields().rmtype && suits(offer))
                return applySelectedRatecode(offer.rateCode);
    };
    FRoomFacadeService::rateQueryHourRoom({this, pendingReplies.add(selectFirstMatch)});
}

void Pricing::applySelectedRatecode(const QString &code)
{
    if (hasBlockAssignedRooms())
        return;
    pricedFields().ratecode = code;
    handleEditedRateFields();
    Q_EMIT rateFieldsRecalculated();
}

// Sets the category of a rate code that the user has selected. If this changes the kind of rate, the company or member
// that paid the previous rate is removed.
void Pricing::setRateCategory(const QString &category)
{
    const auto currentFields = pricedFields();
    currentFields.ratecodeCategory = category;
    if (&rateKind() == lastRateKind)
        return;
    const auto ratecode = currentFields.ratecode;
    resetForNewRateKind(); // also clears the rate code
    currentFields.ratecode = ratecode;
    fetchAndApplyPrice(); // the price differs if one of the two kinds is free of charge
    const bool isCardForRateKnown =
        rateKind().requiredPartner == RateKind::Member && !stay().masterBase.memberNo.isEmpty();
    if (isCardForRateKnown)
        applyKnownCardToNewRate(); // keeps the selected rate code and its price
}

void Pricing::fetchRatecodes(const Callback<QVariantList> &answer, const Callback<Fault> &failed)
{
    const auto key = ratecodeListCacheKey();
    // Caches the list, because the form and this class often need the same one.
    if (!ratecodeCache || ratecodeCache->queryKey != key)
        ratecodeCache = std::make_shared<RatecodeCache>(RatecodeCache{key, {}, {}});
    const auto cache = ratecodeCache;
    if (cache->rows)
        return answer(*cache->rows);
    cache->waitingRequests.append({answer, failed});
    const bool isQueryRunning = cache->waitingRequests.size() > 1;
    if (isQueryRunning)
        return;
    const auto storeRows = [cache](const QVariantList &rows) {
        cache->rows = rows;
        const auto requests = std::exchange(cache->waitingRequests, {});
        for (const auto &request : requests)
            request.answer(rows);
    };
    const auto reportFailure = [this, cache](const Fault &fault) { reportRatecodesFailure(*cache, fault); };
    fetchOfferedRatecodes(*this, {this, storeRows}, {this, reportFailure});
}

void Pricing::reportRatecodesFailure(RatecodeCache &cache, const Fault &fault)
{
    pendingReplies.cancelSave();
    const auto requests = std::exchange(cache.waitingRequests, {});
    cache.queryKey.clear(); // the next call tries again
    for (const auto &request : requests)
        if (request.failed)
            request.failed(fault);
        else
            request.answer({});
    Q_EMIT queryFailed(fault);
}

void Pricing::fetchSelectedRatecodeRow(const std::function<void(const QVariant &row)> &take)
{
    const auto takeSelectedRow = [this, take, code = pricedFields().ratecode](const QVariantList &rows) {
        const bool isStillSelected = pricedFields().ratecode == code;
        for (const auto &row : rows)
            if (isStillSelected && value(row, "code").toString() == code)
                return take(row);
    };
    fetchRatecodes({this, pendingReplies.add(takeSelectedRow)});
}

void Pricing::applyRatecodeDefaults(const QVariant &ratecode)
{
    auto &base = stay().masterBase;
    const auto fieldText = [&](const char *name) { return value(ratecode, name).toString(); };
    if (usesGuestType())
        clearCardUnlessMemberPays(payerRateKind());
    // The market code of the company takes precedence over that of the rate code, and this one over the default of the
    // category.
    QString market;
    const auto category = fieldText("category");
    const bool followsCategoryOfRatecode = usesGuestType() && !category.isEmpty() && !isLongStayOrDayUse();
    if (followsCategoryOfRatecode) {
        const auto previousCategory = std::exchange(pricedFields().ratecodeCategory, category);
        lastRateKind = &rateKind();
        assignNonEmptyValue(market, MivoUtil::getDefaultMarket(QChar(lastRateKind->categoryFlag)));
        if (lastRateKind->priceUnit != RateKind::forCategoryCode(previousCategory).priceUnit)
            fetchAndApplyPrice();
    } else if (formRateSelectionCriterion == SelectRatecode && !isSoldByHour()) {
        setRateCategory(category);
    }
    assignNonEmptyValue(market, fieldText("market"));
    autoFill.apply("ratecode", {{"packages", fieldText("packages")}});
    const auto companyMarket = validCompanyMarketCode(selectedCompany, pricedFields().ratecodeCategory);
    if (isSinglePageReservation()) {
        auto &block = stay().rsvSrcList[currentBlockIndex];
        assignNonEmptyValue(block.market, companyMarket.isEmpty() ? market : companyMarket);
        assignNonEmptyValue(block.src, fieldText("src"));
    }
    if (setsReservationCodes()) {
        base.ratecodeCategory = pricedFields().ratecodeCategory;
        autoFill.apply("ratecode", {{"market", AutoFill::emptyCodeToNull(market)},
                                    {"src", AutoFill::emptyCodeToNull(fieldText("src"))},
                                    {"cmscode", AutoFill::emptyCodeToNull(fieldText("cms_code"))}});
        // Agreements with the company take precedence.
        const auto commissionCode = value(selectedCompany, "code3").toString();
        autoFill.apply("company", {{"market", AutoFill::emptyCodeToNull(companyMarket)},
                                   {"cmscode", AutoFill::emptyCodeToNull(commissionCode)}});
    }
    Q_EMIT rateFieldsRecalculated();
}

void Pricing::checkRatecodeIsOffered(const Callback<> &allowed)
{
    const auto code = pricedFields().ratecode;
    const bool isBlockRateEdited = isBlock() && isBlockEditable(stay(), stay().rsvSrcList[currentBlockIndex]) &&
                                   !StayFieldLocks(stay()).isRateLocked &&
                                   haveBlockRateFieldsChanged(stay(), currentBlockIndex, loadedStay);
    const bool needsCheck = isBlock() ? isBlockRateEdited : isNew();
    // Forms report a missing rate code themselves.
    if (code.isEmpty() || !needsCheck)
        return allowed();
    const auto checkCode = pendingReplies.ignoreAfterReset([=, this](const QVariantList &offered) {
        const auto isCurrentCode = [&](const QVariant &row) { return value(row, "code").toString() == code; };
        if (std::ranges::any_of(offered, isCurrentCode))
            return allowed();
        // The card no longer fixes the rate code, so that the user can select another one.
        if (card.isRatecodeFixed) {
            card.isRatecodeFixed = false;
            Q_EMIT rateFieldsRecalculated();
        }
        Q_EMIT ratecodeNotOffered(code);
    });
    fetchRatecodes({this, checkCode}, {this, [](const Fault &) {}}); // fetchRatecodes() has already reported the fault
}

void Pricing::setWalkInArrivalToNow()
{
    if (isBlock() || !stay().isNew() || stay().masterBase.sta != StaySta::IN_HOUSE)
        return;
    const auto arrivalTime = isSoldByHour() ? DateUtils::serverTime() : currentArrivalTime();
    auto days = pricedFields().stayPeriod();
    days.moveToActualArrival(arrivalTime, isSoldByHour(), MivoUtil::isArrivalForPreviousNight(DateUtils::serverTime()));
    pricedFields().arr = days.arr;
    pricedFields().dep = days.dep;
    Q_EMIT stayDatesAdjustedToRate();
    handleEditedRateFields();
}
