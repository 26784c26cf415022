#include "hotel/rate/pricing.h"

#include "base/constants.h"
#include "base/date_parts.h"
#include "base/date_utils.h"
#include "hotel/company/company.h"
#include "hotel/company/company_service.h"
#include "hotel/guest/guest_registration.h"
#include "hotel/rate/market_codes.h"
#include "hotel/rate/rate_categories.h"
#include "hotel/rate/stay_rates.h"
#include "hotel/reservation/blocks.h"
#include "hotel/room/room_service.h"
#include "hotel/stay/new_stay_defaults.h"
#include "hotel/stay/stay_field_locks.h"
#include "local/options.h"
#include "remote/call_context.h"

namespace {

void take(QString &field, const QString &code)
{
    if (!code.isEmpty())
        field = code;
}

// A profile of the hotel group may have one that this hotel doesn't use, or doesn't sell at these rates.
QString companyMarket(const QVariant &company, const QString &category)
{
    const auto market = value(company, "market").toString();
    const auto fitting = MivoUtil::filterMarketCode(category);
    const auto isIt = [&](const CodeBase &code) { return code.code == market; };
    return std::any_of(fitting.begin(), fitting.end(), isIt) ? market : QString();
}

// How a stay is sold by its class: the flag of its category, and the options with the usual category and rate code.
struct ClassRates
{
    char rsvClass, flag;
    const char *category, *catalog, *ratecode;
    int nights;
};
constexpr ClassRates classes[] = {{'F', '1', "rate_code_category", "walkin", "default_code_rate", 1},
                                  {'D', '9', "rate_code_category_9", "ratecode", "DU-RACK", 0},
                                  {'L', '7', "", "walkin", "default_ratecode_l", 30},
                                  {'G', '2', "", "", "", 1}};

// Of a stay, and who brings it. Of a day only the hour is brought.
const QList<AutoFill::Field> autoFillFields{{"market", {"company", "ratecode", "category"}, true},
                                            {"src", {"ratecode", "company"}, true},
                                            {"channel", {"category"}},
                                            {"salesman", {"card", "company"}},
                                            {"cmscode", {"company", "ratecode"}},
                                            {"packages", {"card", "ratecode"}},
                                            {"dep", {"card"}},
                                            {"cutoffDate", {"card"}}};

// How a stay is sold, but for its days.
void copySaleTerms(MasterBase &base, const MasterBase &from)
{
    using Base = MasterBase;
    for (const auto code : {&Base::rsvClass, &Base::ratecodeCategory, &Base::ratecode, &Base::packages, &Base::market,
                            &Base::src, &Base::channel, &Base::salesman, &Base::cmscode, &Base::memberType,
                            &Base::promotion, &Base::mktactCode, &Base::dscReason})
        base.*code = from.*code;
    for (const auto rate : {&Base::rackRate, &Base::negoRate, &Base::realRate})
        base.*rate = from.*rate;
    for (const auto company : {&Base::companyId, &Base::agentId, &Base::sourceId})
        base.*company = from.*company;
}

// As the buttons of a form call it.
char classOf(const MasterBase &base)
{
    return base.rsvClass == StayClass::DAY_USE                       ? 'D'
           : RateKind::ofCategory(base.ratecodeCategory).flag == '7' ? 'L'
                                                                     : 'F';
}

} // namespace

Pricing::Pricing(std::function<FMasterDto &()> stay, InputMode asks)
    : stay(std::move(stay))
    , formInputMode(asks)
    , selectedGuestType(asks == ByGuestType ? &RateGuestType::of(RateGuestType::Individual) : nullptr)
    , autoFill(
          autoFillFields,
          [this](const QByteArray &field) -> QVariant {
              if (field == "packages")
                  return pricedFields().packages;
              if (field == "dep")
                  return pricedFields().dep.time();
              const auto value = RecordType::of<MasterBase>().field(field)->value(&this->stay().masterBase);
              return value.typeId() == QMetaType::QDateTime ? value.toDateTime().time() : value;
          },
          [this](const QByteArray &field, const QVariant &value) {
              auto &base = this->stay().masterBase;
              if (field == "packages")
                  pricedFields().packages = value.toString();
              else if (field == "cutoffDate")
                  base.cutoffDate = roomHoldDeadline(base.arr, value.toTime());
              else if (field != "dep")
                  RecordType::of<MasterBase>().field(field)->setValue(&base, value);
              else if (pricedFields().dep.time() != value.toTime()) {
                  pricedFields().dep = dateTimeAt(pricedFields().dep.date(), value.toTime());
                  if (block >= 0)
                      updateTotalsFromBlocks(this->stay());
                  Q_EMIT daysChanged();
              }
          })
{}

Callback<Fault> Pricing::trackFailure(std::function<void()> then)
{
    return {this, [this, asked = recordNumber, then](const Fault &fault) {
                if (asked != recordNumber)
                    return;
                --pendingReplies;
                afterPendingReplies = {}; // nothing is saved by itself any more
                if (then)
                    then();
                Q_EMIT failed(fault);
            }};
}

Pricing::PricedFields Pricing::pricedFields() const
{
    auto &base = stay().masterBase;
    if (block < 0)
        return {base.arr,      base.dep,         base.rmtype,    base.upRmtype, base.ratecodeCategory,
                base.ratecode, base.packages,    base.dscReason, base.rackRate, base.negoRate,
                base.realRate, base.rateChanged, base.oldRate};
    auto &own = stay().rsvSrcList[block];
    return {own.rsvArrDate, own.rsvDepDate,  own.rmtype,    own.upRmtype, own.ratecodeCategory,
            own.ratecode,   own.packages,    own.dscReason, own.rackRate, own.negoRate,
            own.realRate,   own.rateChanged, own.oldRate};
}

void Pricing::load(const FMasterDto &received, int shownBlock)
{
    ++recordNumber;
    pendingReplies = 0;
    afterPendingReplies = {};
    block = shownBlock;
    serverStay = received;
    if (selectedGuestType)
        selectedGuestType = &RateGuestType::of(stay());
    handledCategoryFlag = rateKind().flag;
    pricedQuery = currentQuery();
    // The blocks of a reservation are for the same company and card.
    if (block < 0 || value(selectedCompany, "id").toDouble() != payingCompanyId(stay(), payerRateKind()))
        selectedCompany = {};
    if (block < 0 || card.number != stay().masterBase.memberNo)
        card = {};
    if (std::exchange(autoFillRecord, stay().serialVersionUID) == stay().serialVersionUID)
        autoFill.keepCurrentValues({"packages", "dep"}); // of the block before
    else {
        autoFill.keepCurrentValues();
        offerCache.clear();
        if (isNew())
            card = {}; // the same holder may reserve twice
    }
    hourlyOffer = {};
    defaultHours = 0;
    priceFailed = false;
    termsBeforeMember = {};
    termsBeforeCard.reset();
    ratecodeCache = {};

    const auto now = pricedFields();
    defaultDepartureTime = isByHour() ? QTime(12, 0) : now.dep.time();
    originalTerms.reset();
    // A price that was typed and parked may not have been allowed yet.
    const auto &before = received.masterBase;
    const auto source = received.rsvSrcList.value(block);
    const auto negoRate = block < 0 ? before.negoRate : source.negoRate;
    const auto realRate = block < 0 ? before.realRate : source.realRate;
    priceWithoutReason.reset();
    if (!isNew() && (block < 0 ? before.dscReason : source.dscReason).isEmpty())
        priceWithoutReason = realRate;
    allowedPrice = isNew() || now.negoRate != negoRate ? now.negoRate : realRate;
    // Who goes on to another block or screen doesn't wait for the price.
    const auto isIt = [&](const auto &told) { return told.first == pricedQuery && told.second.price == now.negoRate; };
    const auto told = std::ranges::find_if(offerCache, isIt);
    const bool isTold = told != offerCache.end();
    if (isTold)
        hourlyOffer = told->second;
    const auto askedFor = [](const auto &sold, QDate night, bool byHour) {
        return PriceQuery{sold.ratecode, sold.upRmtype.isEmpty() ? sold.rmtype : sold.upRmtype, night, byHour};
    };
    const auto stored = block < 0 ? askedFor(before, firstNight({before.arr, before.dep}), received.isDayuse())
                                  : askedFor(source, source.rsvArrDate.date(), false);
    const bool isLate = !isTold && (isNew() || needsNewPrice(stored, pricedQuery));
    isPriceAgreed = isLate && !isNew() && isOnlyDateChanged(stored, pricedQuery);
    if (isLate || !now.realRate.isSet())
        fetchPrice();
}

void Pricing::copyPayer(const Pricing &first)
{
    selectedGuestType = first.selectedGuestType;
    selectedCompany = first.selectedCompany;
    card = first.card;
}

bool Pricing::isArranged() const { return block >= 0 && hasArrangedRooms(stay().rsvSrcList[block]); }

bool Pricing::hasArrangedRooms(const RsvSrc &block) const { return arrangedRooms(stay(), block) > 0; }

const RateKind &Pricing::payerRateKind() const
{
    return selectedGuestType ? RateKind::of(QString(QLatin1Char(selectedGuestType->categoryFlag))) : rateKind();
}

bool Pricing::hasSpecialRates() const { return isByHour() || (block < 0 && rateKind().flag == '7'); }

bool Pricing::setsReservationCodes() const { return !selectedGuestType || block <= 0; }

bool Pricing::isExistingStay() const { return selectedGuestType && block < 0 && !stay().isNew(); }

bool Pricing::isNew() const { return block < 0 ? stay().isNew() : stay().rsvSrcList[block].isNew(); }

Pricing::PriceQuery Pricing::currentQuery() const
{
    const auto now = pricedFields();
    return {now.ratecode, now.paidRmtype(), block < 0 ? firstNight(now.stayTime()) : now.arr.date(), isByHour()};
}

// What the booking centre has agreed stays on other days.
bool Pricing::needsNewPrice(const PriceQuery &before, const PriceQuery &now) const
{
    return now != before &&
           (now.rmtype != before.rmtype || now.byHour != before.byHour || isNew() || !StayFieldLocks(stay()).rate);
}

bool Pricing::isOnlyDateChanged(const PriceQuery &before, const PriceQuery &now) const
{
    const PriceQuery sameDay{before.ratecode, before.rmtype, now.night, before.byHour};
    return sameDay == now && before != now && isCustomPrice();
}

void Pricing::applySelection()
{
    auto &base = stay().masterBase;
    if (block >= 0 && setsReservationCodes() && !isArranged()) {
        base.ratecodeCategory = pricedFields().ratecodeCategory;
        base.ratecode = pricedFields().ratecode;
    }
    // A reservation has one category, whatever block it was chosen for; only rooms that have somebody keep theirs.
    if (block >= 0 && !selectedGuestType && !isArranged())
        for (auto &other : stay().rsvSrcList)
            if (!hasArrangedRooms(other))
                other.ratecodeCategory = base.ratecodeCategory;
    if (rateKind().flag != handledCategoryFlag) {
        resetForRateKind();
        // The guest has shown a card already.
        if (rateKind().partner == RateKind::Member && !base.memberNo.isEmpty())
            return chooseCard(base.memberNo, true);
    }
    const auto before = std::exchange(pricedQuery, currentQuery());
    if (before == pricedQuery && !pricedFields().realRate.isSet())
        fetchPrice(); // the hotel may have one by now
    if (!needsNewPrice(before, pricedQuery))
        return;
    isPriceAgreed = isOnlyDateChanged(before, pricedQuery);
    if (!isPriceAgreed)
        priceWithoutReason.reset();
    if (pricedQuery.ratecode != before.ratecode)
        base.mktactCode = "";
    if (pricedQuery.ratecode.isEmpty())
        autoFill.revert("ratecode");
    else if (pricedQuery.ratecode != before.ratecode)
        findRatecode([this](const QVariant &row) { applyRatecodeDefaults(row); });
    if (selectedGuestType && pricedQuery.byHour && pricedQuery.ratecode.isEmpty() &&
        (!before.byHour || pricedQuery.rmtype != before.rmtype))
        findHourRate([this](const RoomTypeHourDto &) { return pricedFields().ratecode.isEmpty(); });
    fetchPrice();
    Q_EMIT changed();
}

// Another kind of rates begins with the hotel's defaults, and what belonged to the one before leaves with it.
void Pricing::resetForRateKind()
{
    const auto &rate = rateKind(), &before = RateKind::of(QString(QLatin1Char(handledCategoryFlag)));
    ++rateKindNumber;
    handledCategoryFlag = rate.flag;
    isPriceAgreed = false;
    auto &base = stay().masterBase;
    const auto now = pricedFields();
    now.ratecode.clear();
    for (const auto *by : {"company", "ratecode"})
        autoFill.revert(by);
    autoFill.apply("card", {{"packages", {}}});
    selectedCompany = {};
    base.companyId = base.agentId = base.sourceId = 0;
    base.memberType = base.promotion = "";
    card.isRatecodeFixed = false;
    clearCardUnlessMemberPays(rate);
    if (!isExistingStay())
        applyRateKindDefaults(rate);
    now.realRate = allowedPrice;
    // A reservation is complimentary as a whole, and costs what it did before when it isn't any more.
    auto &blocks = stay().rsvSrcList;
    if (rate.price == RateKind::Free) {
        pricesBeforeFree = {stay().serialVersionUID, blocks};
        applyPrice(0);
        for (auto &other : blocks)
            if (!hasArrangedRooms(other))
                other.realRate = 0;
    } else if (before.price == RateKind::Free) {
        for (int i = 0; i < blocks.size(); ++i) {
            const auto was =
                pricesBeforeFree.stay == stay().serialVersionUID ? pricesBeforeFree.blocks.value(i) : RsvSrc();
            const bool isKnown = was.id == blocks[i].id && was.rmtype == blocks[i].rmtype && was.realRate > Money(0);
            if (i != block && !hasArrangedRooms(blocks[i]))
                blocks[i].realRate = isKnown ? was.realRate : Money(); // is asked for when it is shown
        }
    }
    Q_EMIT changed();
}

// The hotel's defaults for these rates.
void Pricing::applyRateKindDefaults(const RateKind &kind)
{
    const auto market = MivoUtil::getDefaultMarket(QString(QLatin1Char(kind.flag)));
    const auto channel = optionValue("reserve", QLatin1String("default_channel_") + QLatin1Char(kind.optionSuffix));
    autoFill.apply("category", {{"market", AutoFill::codeOrNull(market)}, {"channel", AutoFill::codeOrNull(channel)}});
}

Pricing::SaleTerms Pricing::currentTerms() const { return {stay().masterBase, stay().companyDes, card, allowedPrice}; }

void Pricing::restoreTerms(const SaleTerms &before)
{
    copySaleTerms(stay().masterBase, before.base);
    stay().companyDes = before.companyDes;
    card = before.card;
    allowedPrice = before.allowedPrice;
    selectedCompany = {};
    ++rateKindNumber;
    if (selectedGuestType)
        selectedGuestType = &RateGuestType::of(stay());
    handledCategoryFlag = rateKind().flag;
    pricedQuery = currentQuery();
    priceFailed = false;
}

void Pricing::chooseClass(const QString &rsvClass)
{
    const auto sold = std::find_if(std::begin(classes), std::end(classes),
                                   [&](const ClassRates &each) { return rsvClass == QLatin1Char(each.rsvClass); });
    auto &base = stay().masterBase;
    // A group may turn out to be individual guests; what was reserved for them stays.
    if (block >= 0 && !stay().isNew() && rsvClass != u"G")
        base.rsvClass = StayClass::ORDINARY;
    if (sold == std::end(classes) || (!stay().isNew() && sold->rsvClass != 'G' && !isExistingStay()))
        return;
    // Arrows come by other classes on their way to one, and back.
    if (isExistingStay()) {
        if (!originalTerms)
            originalTerms = currentTerms();
        base.arr = originalTerms->base.arr;
        base.dep = originalTerms->base.dep;
        copySaleTerms(base, originalTerms->base);
        if (sold->rsvClass == classOf(base)) {
            restoreTerms(*std::exchange(originalTerms, {}));
            Q_EMIT daysChanged();
            return void(Q_EMIT changed());
        }
    }
    const bool isReservation = block >= 0;
    const auto now = pricedFields();
    // Who stays on by the hour after nights does so from now, and who came on this business day since then; others stay
    // a night at least, also after hours beyond midnight.
    const bool isOther = rsvClass == u"D" || stay().isDayuse() || now.stayTime().nights() < 1;
    if (stay().isNew() || (isExistingStay() && isOther)) {
        auto days = now.stayTime();
        const auto time = DateUtils::serverTime();
        const bool hasNights = days.arr.date() < DateUtils::bizDate.value().date();
        if (!isReservation && (stay().isNew() || (rsvClass == u"D" && hasNights)))
            days.arr = rsvClass == u"D" ? time : currentArrivalTime();
        if (rsvClass == u"D") {
            const int begun = StayTime{days.arr, time}.hours();
            defaultHours = begun > 0 ? 0 : 1;
            days.setHours(std::max(1, begun));
        } else {
            days.dep = dateTimeAt(days.dep.date(), defaultDepartureTime);
            days.setNights(isExistingStay() ? 1 : sold->nights);
        }
        now.arr = days.arr;
        now.dep = days.dep;
    }
    base.rsvClass = rsvClass == u"L" ? QString(StayClass::ORDINARY) : rsvClass;

    auto category = isReservation || rsvClass == u"D" ? QString() : optionValue("walkin", sold->category);
    if (category.isEmpty())
        if (const auto usual = MivoUtil::getRatecodeCatagoryByFlag(QString(QLatin1Char(sold->flag))))
            category = usual->code;
    if (category.isEmpty() && rsvClass == u"D")
        category = optionValue("walkin", sold->category);
    if (category.isEmpty())
        Q_EMIT rejected("hour_category_missing");
    now.ratecodeCategory = category;
    Q_EMIT daysChanged();
    if (selectedGuestType)
        selectedGuestType = &RateGuestType::of(rsvClass == u"G" ? RateGuestType::Group : RateGuestType::Individual);
    resetForRateKind();
    if (isReservation && rsvClass == u"G")
        for (auto &other : stay().rsvSrcList)
            other.ratecode.clear();
    else if (!isReservation && (!isExistingStay() || rsvClass != u"F"))
        take(now.ratecode, optionValue(sold->catalog, sold->ratecode));
    if (selectedGuestType && !isReservation && stay().isNew())
        MivoUtil::setClassDefaults(stay());
    // The guest has shown a card already.
    const auto members = MivoUtil::getRatecodeCatagoryByFlag(StaticConst::CODE_HYJ);
    if (members && formInputMode != ByRatecode && !isReservation && stay().isNew() && rsvClass == u"F" &&
        !base.memberNo.isEmpty()) {
        now.ratecodeCategory = members->code;
        if (selectedGuestType)
            selectedGuestType = &RateGuestType::of(RateGuestType::Member);
    }
    applySelection();
    Q_EMIT changed();
}

void Pricing::chooseGuestType(RateGuestType::Type type)
{
    selectedGuestType = &RateGuestType::of(type);
    const auto now = pricedFields();
    // What was reserved keeps its rate until another one is chosen.
    const auto own = hasSpecialRates() || (block >= 0 && !stay().isNew()) ? now.ratecode : QString();
    if (own.isEmpty())
        if (const auto category =
                MivoUtil::getRatecodeCatagoryByFlag(QString(QLatin1Char(selectedGuestType->categoryFlag))))
            now.ratecodeCategory = category->code;
    stay().masterBase.cmscode = "";
    resetForRateKind();
    now.ratecode = own;
    // The guest has shown a card already.
    if (const auto &cardNo = stay().masterBase.memberNo;
        type == RateGuestType::Member && own.isEmpty() && !cardNo.isEmpty())
        return chooseCard(cardNo, true);
    applySelection();
}

void Pricing::chooseCompany(const QVariant &profile)
{
    auto &base = stay().masterBase;
    const auto text = [&](const char *name) { return value(profile, name).toString(); };
    selectedCompany = profile;
    const char type = text("sys_cat").isEmpty() ? 0 : text("sys_cat")[0].toLatin1();
    setCompany(stay(), selectedGuestType || !type ? payerRateKind().profileType : type,
               value(profile, "id").toDouble());
    autoFill.revert("company");
    if (!profile.isValid()) {
        base.cmscode.clear();
        return chooseRatecode(formInputMode == ByRatecode ? pricedFields().ratecode : QString());
    }
    const auto &rate = payerRateKind();
    autoFill.apply("company", {{"salesman", AutoFill::codeOrNull(text("saleman"))}});
    if (block < 0 || selectedGuestType || type == rate.profileType)
        autoFill.apply("company", {{"src", AutoFill::codeOrNull(text("src"))}});
    if (value(profile, "isGroupCompany").toBool() && setsReservationCodes()) {
        const BackgroundScope quiet(this, &Pricing::failed);
        CompanyProfileFacadeService::copyGroupToHotel({}, Num(value(profile, "companyId").toDouble()).toString());
    }
    // Another kind of company has no rates of this category; only a reservation by categories takes an agent's for
    // those of companies.
    if (!isArranged() && (type == rate.profileType || (block >= 0 && !selectedGuestType && rate.flag != '2'))) {
        // A code that asked for the company stays unless there is another one.
        if (const auto code = text("code1").section(u',', 0, 0); !code.isEmpty() || formInputMode != ByRatecode)
            pricedFields().ratecode = code;
        autoFill.apply("company",
                       {{"cmscode", AutoFill::codeOrNull(text("code3"))},
                        {"market", AutoFill::codeOrNull(companyMarket(profile, pricedFields().ratecodeCategory))}});
        applySelection();
    }
    Q_EMIT changed();
}

// The first offer for the room type that suits.
void Pricing::findHourRate(const std::function<bool(const RoomTypeHourDto &)> &suits)
{
    const BackgroundScope quiet(trackFailure());
    FRoomFacadeService::rateQueryHourRoom(
        {}, {this, trackReply([=, this, asked = rateKindNumber](const QList<RoomTypeHourDto> &offers) {
                 for (const auto &offer : offers)
                     if (asked == rateKindNumber && offer.rmtype == pricedFields().rmtype && suits(offer))
                         return chooseRatecode(offer.rateCode);
             })});
}

void Pricing::chooseRatecode(const QString &code)
{
    if (isArranged())
        return;
    pricedFields().ratecode = code;
    applySelection();
    Q_EMIT changed();
}

// Who pays for the code before has nothing to do with this one.
void Pricing::applyCategory(const QString &category)
{
    const auto now = pricedFields();
    now.ratecodeCategory = category;
    if (rateKind().flag == handledCategoryFlag)
        return;
    const auto code = now.ratecode;
    resetForRateKind();
    now.ratecode = code;
    fetchPrice(); // what costs nothing has no price, and the other way round
    if (const auto &cardNo = stay().masterBase.memberNo; rateKind().partner == RateKind::Member && !cardNo.isEmpty())
        chooseCard(cardNo, true);
}

void Pricing::findRatecode(const std::function<void(const QVariant &row)> &take)
{
    listRatecodes({this, trackReply([this, take, code = pricedFields().ratecode](const QVariantList &rows) {
                       for (const auto &row : rows)
                           if (value(row, "code").toString() == code && pricedFields().ratecode == code)
                               return take(row);
                   })});
}

void Pricing::applyRatecodeDefaults(const QVariant &ratecode)
{
    auto &base = stay().masterBase;
    const auto text = [&](const char *name) { return value(ratecode, name).toString(); };
    if (selectedGuestType)
        clearCardUnlessMemberPays(payerRateKind());
    QString market;
    if (const auto category = text("category"); selectedGuestType && !category.isEmpty() && !hasSpecialRates()) {
        const auto before = std::exchange(pricedFields().ratecodeCategory, category);
        handledCategoryFlag = rateKind().flag;
        take(market, MivoUtil::getDefaultMarket(QString(QLatin1Char(handledCategoryFlag))));
        if (rateKind().price != RateKind::ofCategory(before).price)
            fetchPrice();
    } else if (formInputMode == ByRatecode && !isByHour()) {
        applyCategory(category);
    }
    take(market, text("market"));
    autoFill.apply("ratecode", {{"packages", text("packages")}});
    if (selectedGuestType && block >= 0) {
        const auto agreed = companyMarket(selectedCompany, pricedFields().ratecodeCategory);
        take(stay().rsvSrcList[block].market, agreed.isEmpty() ? market : agreed);
        take(stay().rsvSrcList[block].src, text("src"));
    }
    if (setsReservationCodes()) {
        base.ratecodeCategory = pricedFields().ratecodeCategory;
        autoFill.apply("ratecode", {{"market", AutoFill::codeOrNull(market)},
                                    {"src", AutoFill::codeOrNull(text("src"))},
                                    {"cmscode", AutoFill::codeOrNull(text("cms_code"))}});
        // What was agreed with the company goes first.
        autoFill.apply(
            "company",
            {{"market", AutoFill::codeOrNull(companyMarket(selectedCompany, pricedFields().ratecodeCategory))},
             {"cmscode", AutoFill::codeOrNull(value(selectedCompany, "code3").toString())}});
    }
    Q_EMIT changed();
}

void Pricing::setArrivalToNow()
{
    if (block >= 0 || !stay().isNew() || stay().masterBase.sta != StaySta::IN_HOUSE)
        return;
    const auto now = isByHour() ? DateUtils::serverTime() : currentArrivalTime();
    auto days = pricedFields().stayTime();
    days.moveToActualArrival(now, isByHour(), MivoUtil::isSameDayDeparture(DateUtils::serverTime()));
    pricedFields().arr = days.arr;
    pricedFields().dep = days.dep;
    Q_EMIT daysChanged();
    applySelection();
}
