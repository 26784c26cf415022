#include "hotel/rate/market_codes.h"

#include "base/constants.h"
#include "hotel/rate/rate_kind.h"
#include "hotel/stay/stay.h"
#include "local/codes/code_lists.h"
#include "local/options.h"

namespace MivoUtil { // functions for the whole program, which is called Mivo; other headers add more of them

static QList<CodeBase> allMarketCodes() { return LocalDBUtil::getCodeBaseByParentCode(StaticConst::MARKET); }

QList<CodeBase> filterMarketCode(const QString &category)
{
    auto marketsOfRateCategory = allMarketCodes();
    const auto isForOtherCategories = [&](const CodeBase &market) {
        const auto rateCategories = market.codeCategory.split(u',');
        return !rateCategories.contains(category);
    };
    if (!category.isEmpty())
        marketsOfRateCategory.removeIf(isForOtherCategories);
    return marketsOfRateCategory;
}

QList<CodeBase> filterCompanyMarketLink(const QString &companyKind)
{
    if (companyKind.isEmpty())
        return allMarketCodes();
    // "C" is a company, "G" a travel agent, who pays for groups, and "A" a booking centre. ProfileType has other
    // letters.
    static const QHash<QString, QString> rateFlagsByCompanyKind{
        {"C", RateFlag::COMPANY}, {"G", RateFlag::GROUP}, {"A", RateFlag::BOOKING_CENTRE}};
    const auto flag = rateFlagsByCompanyKind.value(companyKind);
    if (flag.isEmpty())
        return {};
    const auto hasFlag = [&](const QString &category) {
        return LocalDBUtil::getCodeBaseFlagByParentCodeKeyCode(StaticConst::RATECODE_CATEGROY, category) == flag;
    };
    auto marketsOfCompanyKind = allMarketCodes();
    marketsOfCompanyKind.removeIf([&](const CodeBase &market) {
        const auto rateCategories = market.codeCategory.split(u',');
        return std::none_of(rateCategories.begin(), rateCategories.end(), hasFlag);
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
    const QLatin1Char suffix(RateKind::forCategoryFlag(flag).optionNameSuffix);
    return optionValue("reserve", QLatin1String("default_market_") + suffix);
}

void resetDefaultMarket(FMasterDto &stay, const QString &flag) { stay.masterBase.market = getDefaultMarket(flag); }

} // namespace MivoUtil
