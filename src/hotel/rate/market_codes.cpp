#include "hotel/rate/market_codes.h"

#include "base/constants.h"
#include "hotel/rate/rate_kind.h"
#include "hotel/stay/stay.h"
#include "local/codes/code_lists.h"
#include "local/options.h"

namespace MivoUtil {

static QList<CodeBase> allMarketCodes() { return LocalDBUtil::getCodeBaseByParentCode(StaticConst::MARKET); }

QList<CodeBase> filterMarketCode(const QString &category)
{
    auto marketsOfRateCategory = allMarketCodes();
    if (!category.isEmpty())
        marketsOfRateCategory.removeIf(
            [&](const CodeBase &market) { return !market.codeCategory.split(u',').contains(category); });
    return marketsOfRateCategory;
}

QList<CodeBase> filterCompanyMarketLink(const QString &companyKind)
{
    static const QHash<QString, QString> flags{
        {"C", RateFlag::COMPANY}, {"G", RateFlag::GROUP}, {"A", RateFlag::BOOKING_CENTRE}};
    auto marketsOfCompanyKind = allMarketCodes();
    if (companyKind.isEmpty())
        return marketsOfCompanyKind;
    const auto flag = flags.value(companyKind);
    marketsOfCompanyKind.removeIf([&](const CodeBase &market) {
        const auto categories = market.codeCategory.split(u',');
        return flag.isEmpty() || std::none_of(categories.begin(), categories.end(), [&](const QString &category) {
                   return LocalDBUtil::getCodeBaseFlagByParentCodeKeyCode(StaticConst::RATECODE_CATEGROY, category) ==
                          flag;
               });
    });
    return marketsOfCompanyKind;
}

std::optional<CodeBase> getMarketCatagoryByFlag(const QString &flag)
{
    for (const auto &category : LocalDBUtil::getCodeBaseByParentCode(StaticConst::MARKET_CATEGORY))
        if (category.flag == flag)
            return category;
    return {};
}

QString getDefaultMarket(const QString &flag)
{
    return optionValue("reserve", QLatin1String("default_market_") +
                                      QLatin1Char(RateKind::forCategoryFlag(flag).optionNameSuffix));
}

void resetDefaultMarket(FMasterDto &stay, const QString &flag) { stay.masterBase.market = getDefaultMarket(flag); }

} // namespace MivoUtil
