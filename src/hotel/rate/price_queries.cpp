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

void fetchPriceOffer(const PricedStay &stay, const PriceQuery &wanted,
                     const Callback<std::optional<PriceOffer>> &answer)
{
    if (wanted.byHour)
        return FRoomFacadeService::findRoomDayuseDefineByRmtypeAndRateCode(
            wanted.rmtype, wanted.ratecode,
            {answer, [answer](const std::optional<RoomDayuseDefine> &rate) {
                 answer(rate ? std::optional(PriceOffer{rate->baseRate, rate->baseHour.toDouble(),
                                                        rate->maxHour.toDouble(), rate->openTime})
                             : std::nullopt);
             }});
    // Nights that are over can't be sold any more.
    const auto day =
        dateTimeAt(std::max(wanted.firstNight, DateUtils::bizDate.value().date()), stay.pricedFields().arr.time());
    FRoomFacadeService::findRateCodeDetailByCodeRmtypeDate(
        wanted.ratecode, day, wanted.rmtype, {answer, [answer](const std::optional<CodeRatecodeDetail> &rate) {
                                                  answer(rate ? std::optional(PriceOffer{rate->rate1}) : std::nullopt);
                                              }});
}

void fetchPriceOfRoomType(const PricedStay &stay, const QString &rmtype, const Callback<Money> &answer)
{
    if (stay.rateKind().priceUnit == RateKind::Free)
        return answer(0);
    auto wanted = stay.priceQuery();
    wanted.rmtype = rmtype;
    const BackgroundCallScope backgroundScope{Callback<Fault>(answer, [answer](const Fault &) { answer(Money()); })};
    fetchPriceOffer(stay, wanted, {answer, [answer](const std::optional<PriceOffer> &offer) {
                                       answer(offer ? offer->price : Money());
                                   }});
}

void fetchNightlyRates(const PricedStay &stay, const Callback<QVariantList> &answer)
{
    const auto fields = stay.pricedFields();
    if (stay.isSoldByHour() || fields.stayPeriod().nights() < 1 || fields.ratecode.isEmpty() || fields.rmtype.isEmpty())
        return answer({});
    // The condition is built now, because the record may change until the reply arrives.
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
    const auto blockId = stay.isBlock() ? record.rsvSrcList[stay.blockIndex()].id : record.masterBase.rsvSrcId;
    const IgnoreFailuresScope backgroundCallScope;
    FMasterFacadeService::listRsvRate(blockId, fields.rmtype, fields.ratecode, {answer, useNightlyRates});
}

void fetchPricesOfAddedNights(const FMasterDto &stay, QDate firstNight, QDate departure,
                              const Callback<QList<CodeRatecodeDetail>> &answer)
{
    FRoomFacadeService::findCodeRatecodeDetailByCodeAndDateAndRmtypes(stay.masterBase.ratecode, firstNight.startOfDay(),
                                                                      departure.startOfDay(), paidRmtype(stay), answer);
}

// Returns the rate categories whose codes the user can select.
static QStringList offeredRateCategories(const PricedStay &stay)
{
    const auto criterion = stay.rateSelectionCriterion();
    const auto *guestType = stay.guestType();
    QStringList categories;
    if (criterion == PricedStay::SelectRateCategory)
        categories.append(stay.pricedFields().ratecodeCategory);
    QString flags(QLatin1Char(stay.rateKind().categoryFlag));
    if (criterion == PricedStay::SelectRatecode)
        flags = QStringLiteral("1345678"); // all flags except those of groups and day uses
    if (guestType && !stay.isLongStayOrDayUse()) {
        flags.clear();
        for (const auto flag : guestType->offeredRateCategoryFlags)
            flags += flag;
    }
    // An individual guest can also reserve a long stay.
    if (stay.isBlock() && guestType && guestType->type == GuestTypeDefinition::Individual)
        flags += RateFlag::LONG_STAY;
    if (stay.isBlock() || criterion != PricedStay::SelectRateCategory)
        for (const auto &category : LocalDBUtil::getCodeBaseByParentCode(StaticConst::RATECODE_CATEGROY))
            if (flags.contains(RateKind::forCategoryFlag(category.flag).categoryFlag) &&
                !categories.contains(category.code))
                categories.append(category.code);
    return categories;
}

void fetchOfferedRatecodes(const PricedStay &stay, const Callback<QVariantList> &answer, const Callback<Fault> &failed)
{
    const auto &record = stay.record();
    if (stay.isSoldByHour()) {
        FRoomFacadeService::listHourRateCodeByRateQueryDto(
            makeHourRatecodeQuery(record),
            {answer, [answer](const QList<RateCodeHourDto> &rows) { answer(toVariantRows(rows)); }}, failed);
        return;
    }
    const auto fields = stay.pricedFields();
    const auto &rate = stay.isLongStayOrDayUse() ? stay.rateKind() : stay.payerRateKind();
    if (rate.priceUnit == RateKind::Free && stay.rateSelectionCriterion() == PricedStay::SelectRateCategory) {
        FCommonFacadeService::listBySyslistMeta(
            "list_ratecode_f", bindSqlValues(u"a.category = ?", {fields.ratecodeCategory}), answer, failed);
        return;
    }
    RateCustomer customer{RateFlag::MEMBER, record.masterBase.memberNo, 0};
    if (stay.rateSelectionCriterion() != PricedStay::SelectRatecode)
        customer = {QChar(rate.categoryFlag), record.masterBase.memberNo, payingCompanyId(record, rate),
                    value(stay.company(), "isGroupCompany").toBool()};
    auto query = makeRatecodeSearchQuery(record, customer);
    if (stay.isBlock()) {
        query.arr = fields.arr;
        query.dateDayCount = fields.stayPeriod().nights();
        query.rmtypes = fields.rmtype;
    }
    FRoomFacadeService::listByRateQueryDto(
        {}, {}, query,
        {answer,
         [answer, categories = offeredRateCategories(stay)](const QVariantList &rows) {
             QVariantList found;
             for (const auto &category : categories)
                 found += MivoUtil::filterRateCode(category, rows);
             answer(found);
         }},
        failed);
}
