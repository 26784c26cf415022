#include "hotel/stay/stay_text.h"

#include "base/date_utils.h"
#include "base/text/language.h"
#include "base/text/string_utils.h"
#include "hotel/shared/constants.h"
#include "hotel/stay/stay.h"
#include "local/codes/code_texts.h"

namespace MivoUtil {

using StringUtils::isNotEmpty;

// Fills in the descriptions of the stay's codes.
void translatePageValues(FMasterDto &stay)
{
    const auto &base = stay.masterBase;
    const struct
    {
        QString &text;
        QString (*describeCode)(const QString &group, const QString &code);
        QString group, code;
    } texts[] = {
        {stay.rmtypeDes, translateToLocalLanguage, "room_type", base.rmtype},
        {stay.salemanDes, translateToLocalLanguage, "sales_man", base.salesman},
        {stay.cmsCodeDes, translateToLocalLanguage, "code_cms", base.cmscode},
        {stay.rsvTypeDes, translateToLocalLanguage, "code_rsv_type", base.rsvType},
        {stay.marketDes, codeBaseCodeToDescript, StaticConst::MARKET, base.market},
        {stay.srcDes, codeBaseCodeToDescript, StaticConst::SRC, base.src},
        {stay.channelDes, codeBaseCodeToDescript, StaticConst::CHANNEL, base.channel},
        {stay.ratecodeCateDes, codeBaseCodeToDescript, StaticConst::RATECODE_CATEGROY, base.ratecodeCategory},
    };
    for (const auto &[text, describeCode, group, code] : texts)
        text = isNotEmpty(code) ? describeCode(group, code) : QStringLiteral("");

    // Travel agents and booking centres are companies, too.
    for (const Num id : {base.companyId, base.agentId, base.sourceId})
        if (id > 0) {
            stay.companyDes = translateToLocalLanguage("company_base", id.toString());
            break;
        }

    const auto &serverTexts = stay.masterDes;
    if (isNotEmpty(serverTexts.salesManDes))
        stay.salemanDes = serverTexts.salesManDes;
    if (isNotEmpty(serverTexts.companyDes))
        stay.companyDes = serverTexts.companyDes;
    if (isNotEmpty(serverTexts.rsvTypeDes))
        stay.rsvTypeDes = serverTexts.rsvTypeDes;
}

QString sharerNoticeNamingMainGuest(const FMasterDto &stay)
{
    if (!stay.isSharer())
        return {};
    // The stay screen adds the main guest's name to `valueMap` when it has fetched it.
    const auto nameOrRoom = stay.valueMap.value("mainGuest", stay.masterBase.rmno).toString();
    return Language::text("room_is_of", nameOrRoom);
}

static Money parseAmount(const QString &text)
{
    const auto cents = parseScaledDecimal(text, 2);
    return cents ? Money::ofCents(*cents) : Money();
}

// `rule` is, for example, "0.85,1,2": a factor, the unit to round to (0: tens, 1: ones, 2: tenths) and the direction
// (0: up, 1: nearest, 2: down). Calculates with integers, so that the result is exact.
static Money scaleAndRoundRate(Money rate, const QString &rule)
{
    constexpr int factorDecimals = 8;
    constexpr qint64 factorScale = 100'000'000;
    auto parts = rule.split(u',');
    const auto scaledFactor = parseScaledDecimal(parts[0], factorDecimals);
    if (!scaledFactor || !rate.hasValue())
        return {};
    if (parts.size() != 3)
        parts = {parts[0], "1", "1"}; // rounds to the nearest whole number
    const auto &unitCode = parts[1], &direction = parts[2];
    qint64 unitCents = 100;
    if (unitCode == u"0") // tens
        unitCents = 1000;
    else if (unitCode == u"2") // tenths
        unitCents = 10;
    const qint64 scaledUnit = unitCents * factorScale;
    const qint64 scaledResult = rate.cents() * *scaledFactor;
    qint64 units = scaledResult / scaledUnit, rest = scaledResult % scaledUnit;
    if (rest < 0) { // a negative result is first rounded down
        rest += scaledUnit;
        --units;
    }
    const bool roundsUp = direction == u"0", roundsDown = direction == u"2";
    const bool roundsToNearest = !roundsUp && !roundsDown;
    if ((roundsUp && rest > 0) || (roundsToNearest && rest * 2 >= scaledUnit))
        ++units;
    return Money::ofCents(units * unitCents);
}

Money depositAffectedByCancellation(const FMasterDto &stay)
{
    auto deposit = std::max(stay.masterBase.pay - stay.masterBase.charge, Money(0));
    auto staysCancelledWithIt = stay.masterLiveList;
    if (stay.isWholeReservation())
        staysCancelledWithIt += stay.masterLinkList; // its rooms, each with its own list of sharers
    for (const auto &other : std::as_const(staysCancelledWithIt))
        if (other.masterBase.sta == StaySta::RESERVED) // only reserved stays are cancelled
            deposit += depositAffectedByCancellation(other);
    return deposit;
}

QString appendDepositNotice(const QString &question, Money deposit)
{
    if (deposit == Money(0))
        return question;
    const auto notice = Language::text("resrv_cancel_money", deposit);
    return (question + u'\n' + notice).trimmed(); // `question` can be empty
}

// Returns the rate after a market activity has changed it, or nothing if the type of the activity is unknown.
static std::optional<Money> applyMarketActivity(Money rate, const QString &type, const QString &rule)
{
    using namespace MarketActivityConstant;
    if (type == DIS_RMFEE_FIX)
        return parseAmount(rule);
    if (type == DIS_RMFEE_SCALE)
        return scaleAndRoundRate(rate, rule);
    const bool isDeduction = type == DIS_RMFEE_AD, isSurcharge = type == DIS_RMFEE_AP;
    if (!isDeduction && !isSurcharge)
        return {};
    // The rule of a deduction can be "50,8", of which only the first number counts.
    const auto change = parseAmount(isDeduction ? rule.section(u',', 0, 0) : rule);
    if (!rate.hasValue() || !change.hasValue())
        return Money();
    return isDeduction ? rate - change : rate + change;
}

TonightRate getRealRateByMarketActivity(const QVariantList &rows)
{
    TonightRate result;
    for (const auto &row : rows) {
        const bool isTonight = DateUtils::dateEquals(value(row, "rsvDate").toDateTime(), DateUtils::bizDate);
        if (!isTonight)
            continue;
        const auto type = value(row, "type").toString();
        const bool isNormalRate = type == MarketActivityConstant::DIS_RMFEE;
        if (isNormalRate) { // this row comes before those that change the rate
            result.realRate = Money(value(row, "realRate").toDouble());
        } else if (const auto rate = applyMarketActivity(result.realRate, type, value(row, "value").toString())) {
            result.realRate = *rate;
            result.hasMarketActivity = true;
        }
    }
    return result;
}

bool isFMasterDtoPriceRight(const FMasterDto &stay)
{
    const auto &base = stay.masterBase;
    constexpr auto freeCategory = u"O", groupCategory = u"G"; // codes, not flags as in RateFlag
    const bool isFreeOrGroup = base.ratecodeCategory == freeCategory || base.ratecodeCategory == groupCategory;
    const bool hasRoom = base.rsvClass != StayClass::HOUSE_ACCOUNT && isNotEmpty(base.rmtype);
    return base.realRate != Money(0) || isFreeOrGroup || !hasRoom;
}

} // namespace MivoUtil
