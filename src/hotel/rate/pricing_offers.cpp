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
#include "hotel/stay/stay_locks.h"
#include "hotel/stay/stay_service.h"
#include "local/codes/code_lists.h"
#include "remote/background.h"

// The rate codes and prices that the hotel has for what was chosen.

QStringList Pricing::ratecodeKey() const
{
    const auto now = part();
    QStringList key{now.paidRmtype(), DateUtils::formatDate(now.arr), DateUtils::formatDate(now.dep),
                    stay().masterBase.memberNo, isByHour() ? "D" : "F"};
    if (asksFor != ForRatecode)
        key << now.ratecodeCategory << Num(companyOf(stay(), payer())).toString()
            << value(company, "isGroupCompany").toString();
    return key;
}

QStringList Pricing::offeredCategories() const
{
    QStringList categories;
    if (!guest && asksFor == ForCategory)
        categories.append(part().ratecodeCategory);
    QString flags(QLatin1Char(kind().flag));
    if (asksFor == ForRatecode)
        flags = QStringLiteral("1345678"); // neither groups nor hours
    if (guest && !hasOwnRates())
        flags = QLatin1String(guest->offered);
    // Who reserves a room may do so for a month.
    if (block >= 0 && guest && guest->order == GuestKind::Individual)
        flags += u'7';
    if (block >= 0 || asksFor != ForCategory)
        for (const auto &category : LocalDBUtil::getCodeBaseByParentCode(StaticConst::RATECODE_CATEGROY))
            if (flags.contains(RateKind::of(category.flag).flag) && !categories.contains(category.code))
                categories.append(category.code);
    return categories;
}

void Pricing::listRatecodes(const Reply<QVariantList> &answer, const Reply<Fault> &unknown)
{
    const auto now = part();
    const auto &rate = hasOwnRates() ? kind() : payer();
    const auto key = ratecodeKey();
    // The field and the program itself often want the same list.
    if (!ratecodes || ratecodes->key != key)
        ratecodes = std::make_shared<Ratecodes>(Ratecodes{key, {}, {}});
    const auto list = ratecodes;
    if (list->rows)
        return answer(*list->rows);
    list->waiting.append({answer, unknown});
    if (list->waiting.size() > 1)
        return;
    const auto take = [list](const QVariantList &rows) {
        list->rows = rows;
        for (const auto &[answer, unknown] : std::exchange(list->waiting, {}))
            answer(rows);
    };
    const Reply<Fault> failure{this, [this, list](const Fault &fault) {
                                   whenKnown = {};
                                   const auto waiting = std::exchange(list->waiting, {});
                                   list->key.clear();
                                   for (const auto &[answer, unknown] : waiting)
                                       unknown ? unknown(fault) : answer({});
                                   Q_EMIT failed(fault);
                               }};
    if (isByHour()) {
        FRoomFacadeService::listHourRateCodeByRateQueryDto(
            {}, hourRateSearch(stay()), {this, [take](const QList<RateCodeHourDto> &rows) { take(asRows(rows)); }},
            failure);
        return;
    }
    if (rate.price == RateKind::Free && asksFor == ForCategory) {
        FCommonFacadeService::listBySyslistMeta(
            {}, "list_ratecode_f", sqlText(u"a.category = ?", {now.ratecodeCategory}), {this, take}, failure);
        return;
    }
    const auto &cardNo = stay().masterBase.memberNo;
    auto query = rateSearch(stay(), asksFor == ForRatecode
                                        ? RatePartner{StaticConst::CODE_HYJ, cardNo, 0}
                                        : RatePartner{QString(QLatin1Char(rate.flag)), cardNo, companyOf(stay(), rate),
                                                      value(company, "isGroupCompany").toBool()});
    if (block >= 0) {
        query.arr = now.arr;
        query.dateDayCount = now.days().nights();
        query.rmtypes = now.rmtype;
    }
    FRoomFacadeService::listByRateQueryDto({}, {}, query,
                                           {this,
                                            [take, categories = offeredCategories()](const QVariantList &rows) {
                                                QVariantList found;
                                                for (const auto &category : categories)
                                                    found += MivoUtil::filterRateCode(category, rows);
                                                take(found);
                                            }},
                                           failure);
}

void Pricing::listNights(const Reply<QVariantList> &answer)
{
    const auto now = part();
    if (isByHour() || now.days().nights() < 1 || now.ratecode.isEmpty() || now.rmtype.isEmpty())
        return answer({});
    // The record may be another one by the time of an answer.
    const auto ofCode =
        sqlText(u"a.code = ? AND a.rmtype = ? AND a.date >= ? AND a.date < ?",
                {now.ratecode, now.paidRmtype(), DateUtils::formatDate(now.arr), DateUtils::formatDate(now.dep)});
    const auto listThoseOfCode = [answer, ofCode] {
        const Unheard quiet;
        FCommonFacadeService::listBySyslistMeta({}, "list_ratecode_detail_f", ofCode, answer);
    };
    if (isNew())
        return listThoseOfCode();
    // With another code or room type there are none yet.
    const auto take = [answer, listThoseOfCode](const QList<RsvRate> &rows) {
        rows.isEmpty() ? listThoseOfCode() : answer(asRows(rows));
    };
    const auto nightsOf = block < 0 ? stay().masterBase.rsvSrcId : stay().rsvSrcList[block].id;
    const Unheard quiet;
    FMasterFacadeService::listRsvRate({}, nightsOf, now.rmtype, now.ratecode, {this, take});
}

void Pricing::askPrice()
{
    const auto wanted = asked = question();
    priceFailed = false;
    if (wanted.ratecode.isEmpty() || wanted.rmtype.isEmpty()) {
        // What cost something else is not told to the guest.
        if (guest && (block >= 0 || isNew()))
            takePrice(0);
        return;
    }
    if (kind().price == RateKind::Free)
        return takePrice(0);
    // Nobody has to choose the rate code that a new stay or block begins with: its packages come with the first price.
    if (asksFor != ForPrice && isNew() && part().negoRate == Money(0) && part().packages.isEmpty())
        findRatecode([this](const QVariant &row) {
            brought.bring("ratecode", {{"packages", value(row, "packages").toString()}});
            Q_EMIT changed();
        });
    if (isArranged())
        return;
    // The rate code may turn out to be free.
    const auto isWanted = [this, wanted] { return asked == wanted && kind().price != RateKind::Free; };
    const Background quiet(unanswered([this, isWanted] {
        if (!isWanted())
            return;
        // The price of what was chosen before would be taken for this one's.
        if (!isAgreed)
            takePrice(0);
        priceFailed = true;
    }));
    findOffer(wanted, {this, awaited([this, wanted, isWanted](const std::optional<Offer> &offer) {
                           if (!isWanted() || keepsRate(offer ? offer->price : Money()))
                               return;
                           if (offer) {
                               prices.append({wanted, *offer});
                               return takeOffer(*offer);
                           }
                           // Nothing is saved at the price of another code, or for a day that isn't sold.
                           isAgreed = false;
                           takePrice(Money());
                           if (block < 0)
                               Q_EMIT refused("house_price_no_define");
                       })});
}

void Pricing::findOffer(const Question &wanted, const Reply<std::optional<Offer>> &answer)
{
    if (wanted.byHour)
        return FRoomFacadeService::findRoomDayuseDefineByRmtypeAndRateCode(
            {}, wanted.rmtype, wanted.ratecode,
            {this, [answer](const std::optional<RoomDayuseDefine> &rate) {
                 answer(rate ? std::optional(Offer{rate->baseRate, rate->baseHour.toDouble(), rate->maxHour.toDouble(),
                                                   rate->openTime})
                             : std::nullopt);
             }});
    // No night that is over is sold any more.
    const auto day = momentAt(std::max(wanted.night, DateUtils::bizDate.value().date()), part().arr.time());
    FRoomFacadeService::findRateCodeDetailByCodeRmtypeDate(
        {}, wanted.ratecode, day, wanted.rmtype, {this, [answer](const std::optional<CodeRatecodeDetail> &rate) {
                                                      answer(rate ? std::optional(Offer{rate->rate1}) : std::nullopt);
                                                  }});
}

void Pricing::findPrice(const QString &rmtype, const Reply<Money> &answer)
{
    if (kind().price == RateKind::Free)
        return answer(0);
    auto wanted = question();
    wanted.rmtype = rmtype;
    const Background quiet{Reply<Fault>(this, [answer](const Fault &) { answer(Money()); })};
    findOffer(wanted, {this, [answer](const std::optional<Offer> &offer) { answer(offer ? offer->price : Money()); }});
}

void Pricing::takeOffer(const Offer &offer)
{
    takePrice(offer.price);
    if (!isByHour())
        return;
    hourly = offer;
    auto days = part().days();
    const int hours = days.hours();
    // Typed ones stay while they are enough.
    const int begun = int(std::ceil(offer.hours));
    if (hours == begun || (hours > offer.hours && hours != usualHours))
        return;
    usualHours = begun;
    days.setHours(offer.hours);
    part().dep = days.dep;
    if (hours < offer.hours)
        Q_EMIT hoursRaised(offer.hours);
    Q_EMIT daysChanged();
}

QString Pricing::openingSlip(const StayTime &days) const
{
    return !isByHour() || !isNew() || isOpenAt(hourly.openTime, days.arr.time())
               ? QString()
               : Language::text("inlive_time_noin_opened_hourroom");
}

QString Pricing::lengthSlip(const StayTime &days) const
{
    const bool isLimited = isByHour() && isNew() && hourly.mostHours > 0;
    return isLimited && days.arr.secsTo(days.dep) / 60 > hourly.mostHours * 60
               ? LanguageUtil::getMessage(Language::text("hours_at_most"), Num(hourly.mostHours).toString())
               : QString();
}

// Another price that was typed meanwhile stays.
void Pricing::takePrice(Money price)
{
    const auto now = part();
    if (now.realRate == accepted && !isAgreed)
        now.realRate = price;
    now.rackRate = now.negoRate = price;
    if (!isAgreed)
        accepted = price;
    if (!needsReason())
        now.dscReason = "";
    Q_EMIT changed();
}

void Pricing::typePrice(Money price)
{
    const auto now = part();
    now.realRate = price;
    // The price may be the one that was allowed for another choice.
    if (awaitedAnswers > 0)
        accepted = Money();
    if (!needsReason())
        now.dscReason = "";
}

void Pricing::askAgain()
{
    if (priceFailed)
        askPrice();
}

void Pricing::confirm(const Reply<> &allowed)
{
    if (awaitedAnswers > 0) {
        if (allowed)
            whenKnown = {this, [this, allowed] { confirm(allowed); }};
        return;
    }
    const auto now = part();
    if (guest) { // the hotel hears of it from the forms on one page
        now.rateChanged = needsReason();
        if (now.rateChanged)
            now.oldRate = now.negoRate.toDouble();
    }
    const auto typed = now.realRate;
    if (kind().price == RateKind::Free || typed == accepted || !typed.isSet())
        return allowed(); // the form refuses none
    // Who has only left the price types its reason meanwhile.
    std::optional<Background> typing;
    if (!allowed)
        typing.emplace(this, &Pricing::failed);
    UserRatePrivilegeFacadeService::discounted({}, now.paidRmtype(), now.ratecode,
                                               block < 0 ? QDateTime() : now.arr.date().startOfDay(), typed,
                                               {this, [this, typed, allowed, asked = record](bool may) {
                                                    if (asked != record || part().realRate != typed)
                                                        return;
                                                    if (may) {
                                                        accepted = typed;
                                                        if (!needsReason())
                                                            part().dscReason = "";
                                                        Q_EMIT changed();
                                                        return allowed();
                                                    }
                                                    if (!allowed)
                                                        return void(Q_EMIT priceDoubted());
                                                    part().realRate = accepted.isSet() ? accepted : part().negoRate;
                                                    if (!needsReason())
                                                        part().dscReason = "";
                                                    Q_EMIT changed();
                                                    Q_EMIT refused("price_not_allow_beyond");
                                                }});
}

void Pricing::confirmRatecode(const Reply<> &allowed)
{
    const auto code = part().ratecode;
    const bool isTaken = block < 0 ? !isNew()
                                   : !isOpen(stay(), stay().rsvSrcList[block]) || StayLocks(stay()).rate ||
                                         !isRatecodeNew(stay(), block, loaded);
    // One that is missing is asked for otherwise.
    if (code.isEmpty() || isTaken)
        return allowed();
    const auto look = [=, this, asked = record](const QVariantList &offered) {
        if (asked != record)
            return;
        const auto isIt = [&](const QVariant &row) { return value(row, "code").toString() == code; };
        if (std::ranges::any_of(offered, isIt))
            return allowed();
        // Whoever has a card for it takes another one.
        if (std::exchange(card.isFixed, false))
            Q_EMIT changed();
        Q_EMIT notOffered(code);
    };
    listRatecodes({this, look}, {this, [](const Fault &) {}}); // which is told already
}
