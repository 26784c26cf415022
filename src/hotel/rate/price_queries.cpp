#include "hotel/rate/price_queries.h"

#include "base/date_parts.h"
#include "base/date_utils.h"
#include "base/rows.h"
#include "hotel/calls/common_service.h"
#include "hotel/calls/sql.h"
#include "hotel/rate/rate_categories.h"
#include "hotel/rate/stay_rates.h"
#include "hotel/room/room_service.h"
#include "hotel/shared/constants.h"
#include "hotel/stay/stay_service.h"
#include "local/codes/code_lists.h"
#include "remote/call_context.h"

static PriceOffer toPriceOffer(const CodeRatecodeDetail &night) { return {.price = night.rate1}; }

static PriceOffer toPriceOffer(const RoomDayuseDefine &dayUse)
{
    return {.price = dayUse.baseRate,
            .includedHours = dayUse.baseHour.toDouble(),
            .maxHours = dayUse.maxHour.toDouble(),
            .openTime = dayUse.openTime};
}

void fetchPriceOffer(const PricedStay &stay, const PriceQuery &wanted,
                     const Callback<std::optional<PriceOffer>> &answer)
{
    // `rate` is one of the two records above.
    const auto reportOffer = [answer](const auto &rate) {
        answer(rate ? std::optional(toPriceOffer(*rate)) : std::nullopt);
    };
    // In {answer, reportOffer}, the new callback gets the same owner as `answer`.
    if (wanted.byHour)
        return FRoomFacadeService::findRoomDayuseDefineByRmtypeAndRateCode(wanted.rmtype, wanted.ratecode,
                                                                           {answer, reportOffer});
    // Nights that are over can't be sold any more.
    const auto night = std::max(wanted.firstNight, DateUtils::bizDate.value().date());
    const auto nightToSell = dateTimeAt(night, stay.pricedFields().arr.time()); // usually the arrival itself
    FRoomFacadeService::findRateCodeDetailByCodeRmtypeDate(wanted.ratecode, nightToSell, wanted.rmtype,
                                                           {answer, reportOffer});
}

void fetchPriceOfRoomType(const PricedStay &stay, const QString &rmtype, const Callback<Money> &answer)
{
    if (stay.rateKind().isFree())
        return answer(0);
    auto wanted = stay.priceQuery();
    wanted.rmtype = rmtype;
    const auto reportPrice = [answer](const std::optional<PriceOffer> &offer) {
        answer(offer ? offer->price : Money());
    };
    const auto reportNoPrice = [answer](const Fault &) { answer(Money()); };
    // Handles a fault of fetchPriceOffer(), which has no parameter for it.
    const BackgroundCallScope backgroundScope{Callback<Fault>(answer, reportNoPrice)};
    fetchPriceOffer(stay, wanted, {answer, reportPrice});
}

void fetchNightlyRates(const PricedStay &stay, const Callback<QVariantList> &answer)
{
    const auto fields = stay.pricedFields();
    const bool hasNights = !stay.isSoldByHour() && fields.stayPeriod().nights() > 0;
    if (!hasNights || fields.ratecode.isEmpty() || fields.rmtype.isEmpty())
        return answer({});
    // The condition is built now, because the record may change until the reply arrives. `a` is the table of prices.
    const auto ratecodeCondition = bindSqlValues(
        u"a.code = ? AND a.rmtype = ? AND a.date >= ? AND a.date < ?",
        {fields.ratecode, fields.paidRmtype(), DateUtils::formatDate(fields.arr), DateUtils::formatDate(fields.dep)});
    const auto listRatecodePrices = [answer, ratecodeCondition] {
        const IgnoreFailuresScope backgroundCallScope;
        FCommonFacadeService::listBySyslistMeta("list_ratecode_detail_f", ratecodeCondition, answer);
    };
    if (stay.isNew())
        return listRatecodePrices();
    // After a change of the rate code or room type, the stay has no nightly rates yet.
    const auto useNightlyRates = [answer, listRatecodePrices](const QList<RsvRate> &rows) {
        if (rows.isEmpty())
            listRatecodePrices();
        else
            answer(toVariantRows(rows));
    };
    const auto &record = stay.record();
    // A stay has the nightly rates of its block or of its main guest's stay.
    const auto ownerOfRates = stay.isBlock() ? record.rsvSrcList[stay.blockIndex()].id : record.masterBase.rsvSrcId;
    // Unlike prices, these rates are stored under the type of the room itself, also after an upgrade.
    const IgnoreFailuresScope backgroundCallScope;
    FMasterFacadeService::listRsvRate(ownerOfRates, fields.rmtype, fields.ratecode, {answer, useNightlyRates});
}

void fetchPricesOfAddedNights(const FMasterDto &stay, QDate firstNight, QDate departure,
                              const Callback<QList<CodeRatecodeDetail>> &answer)
{
    FRoomFacadeService::findCodeRatecodeDetailByCodeAndDateAndRmtypes(stay.masterBase.ratecode, firstNight.startOfDay(),
                                                                      departure.startOfDay(), paidRmtype(stay), answer);
}

// Returns the flags of the rate categories whose codes the user can select.
static QStringList offeredRateCategoryFlags(const PricedStay &stay)
{
    using namespace RateFlag;
    const auto *guestType = stay.guestType();
    QStringList flags;
    const bool dependsOnGuestType = guestType && !stay.isLongStayOrDayUse();
    if (dependsOnGuestType)
        flags = {guestType->offeredRateCategoryFlags.begin(), guestType->offeredRateCategoryFlags.end()};
    else if (stay.rateSelectionCriterion() == PricedStay::SelectRatecode) // the form has no field for the category
        flags = {RACK, COMPANY, BOOKING_CENTRE, MEMBER, PROMOTION, LONG_STAY, FREE};
    else
        flags = {QString(QLatin1Char(stay.rateKind().categoryFlag))};
    // An individual guest can also reserve a long stay.
    if (stay.isBlock() && guestType && guestType->type == GuestTypeDefinition::Individual)
        flags << LONG_STAY;
    return flags;
}

// Returns the rate categories whose codes the user can select.
static QStringList offeredRateCategories(const PricedStay &stay)
{
    QStringList categories;
    if (stay.rateSelectionCriterion() == PricedStay::SelectRateCategory) {
        categories.append(stay.pricedFields().ratecodeCategory);
        const bool alsoOffersCategoriesWithSameFlag = stay.isBlock();
        if (!alsoOffersCategoriesWithSameFlag)
            return categories;
    }
    const auto flags = offeredRateCategoryFlags(stay);
    for (const auto &category : LocalDBUtil::getCodeBaseByParentCode(StaticConst::RATECODE_CATEGROY)) {
        // An unknown flag counts as RateFlag::RACK.
        const QLatin1Char flag(RateKind::forCategoryFlag(category.flag).categoryFlag);
        if (flags.contains(QString(flag)) && !categories.contains(category.code))
            categories.append(category.code);
    }
    return categories;
}

// Returns the member or company whose rate codes are searched.
static RateCustomer findRateCustomer(const PricedStay &stay, const RateKind &rate)
{
    const auto &record = stay.record();
    // The user selects from the rate codes of all categories. So the member's own codes are included, but not those of
    // a company.
    if (stay.rateSelectionCriterion() == PricedStay::SelectRatecode)
        return {.rateCategoryFlag = RateFlag::MEMBER, .cardNo = record.masterBase.memberNo};
    return {.rateCategoryFlag = QChar(rate.categoryFlag),
            .cardNo = record.masterBase.memberNo,
            .companyId = payingCompanyId(record, rate),
            .isGroupCompany = value(stay.company(), "isGroupCompany").toBool()};
}

void fetchOfferedRatecodes(const PricedStay &stay, const Callback<QVariantList> &answer, const Callback<Fault> &failed)
{
    const auto &record = stay.record();
    if (stay.isSoldByHour()) {
        const auto reportRows = [answer](const QList<RateCodeHourDto> &rows) { answer(toVariantRows(rows)); };
        FRoomFacadeService::listHourRateCodeByRateQueryDto(makeHourRatecodeQuery(record), {answer, reportRows}, failed);
        return;
    }
    const auto fields = stay.pricedFields();
    // The rates of long stays and day uses don't depend on who pays.
    const auto &rate = stay.isLongStayOrDayUse() ? stay.rateKind() : stay.payerRateKind();
    const bool isFreeCategorySelected =
        rate.isFree() && stay.rateSelectionCriterion() == PricedStay::SelectRateCategory;
    if (isFreeCategorySelected) { // all its rate codes are offered, because none needs a price
        FCommonFacadeService::listBySyslistMeta(
            "list_ratecode_f", bindSqlValues(u"a.category = ?", {fields.ratecodeCategory}), answer, failed);
        return;
    }
    auto query = makeRatecodeSearchQuery(record, findRateCustomer(stay, rate));
    if (stay.isBlock()) {
        query.arr = fields.arr;
        query.dateDayCount = fields.stayPeriod().nights();
        query.rmtypes = fields.rmtype;
    }
    const auto reportOfferedRows = [answer, categories = offeredRateCategories(stay)](const QVariantList &rows) {
        QVariantList offered;
        for (const auto &category : categories)
            offered += MivoUtil::filterRateCode(category, rows);
        answer(offered);
    };
    FRoomFacadeService::listByRateQueryDto(query, {answer, reportOfferedRows}, failed);
}
