#include "hotel/company/company_profile_rules.h"

#include "base/date_utils.h"
#include "base/rows.h"
#include "hotel/calls/sql.h"
#include "hotel/rate/market_codes.h"
#include "hotel/rate/rate_categories.h"
#include "hotel/rate/rate_kind.h"
#include "hotel/shared/constants.h"
#include "local/codes/code_lists.h"

namespace {

struct CompanyCategory
{
    QString code;
    QString rateCodeFlag; // flag of the rate codes for this category
    QString marketFlag;   // flag of the market codes for this category
    QString column;       // the column of a stay that contains the company's id
};

const CompanyCategory *findCompanyCategoryByCode(const QString &code)
{
    // Beware: "A" is the category of travel agents, but the market flag of booking centres.
    static const QList<CompanyCategory> categories{
        {CompanyType::Company, RateFlag::COMPANY, "C", "a.company_id"},
        {CompanyType::TravelAgent, RateFlag::GROUP, "G", "a.agent_id"},
        {CompanyType::BookingCentre, RateFlag::BOOKING_CENTRE, "A", "a.source_id"}};
    const auto matchingCategory = std::ranges::find(categories, code, &CompanyCategory::code);
    return matchingCategory == categories.end() ? nullptr : &*matchingCategory;
}

} // namespace

CompanyProfileDto CompanyProfileRules::createDefaultCompany()
{
    CompanyProfileDto company;
    company.companyType.sysCat = CompanyType::Company;
    company.companyBase.strict = u'.' + HotelIds().hotel.toString();
    const auto today = DateUtils::bizDate.value().date();
    company.companyType.validBegin = today.startOfDay();
    // One year later. For 29 February, that is 1 March. With addYears(1), it would be 28 February.
    const QDate sameMonthNextYear(today.year() + 1, today.month(), 1);
    company.companyType.validEnd = sameMonthNextYear.addDays(today.day() - 1).startOfDay();
    return company;
}

bool CompanyProfileRules::doesNewContractStartInPast(const CompanyProfileDto &company)
{
    const auto begin = company.companyType.validBegin.date();
    return company.isNew() && begin.isValid() && begin < DateUtils::bizDate.value().date();
}

QVariantList CompanyProfileRules::rateCodes(const QString &category, const QVariantList &allRatecodes)
{
    const auto *companyCategory = findCompanyCategoryByCode(category);
    QVariantList found;
    for (const auto &rateCategory : LocalDBUtil::getCodeBaseByParentCode(StaticConst::RATECODE_CATEGROY))
        if (!companyCategory || rateCategory.flag == companyCategory->rateCodeFlag)
            found += MivoUtil::filterRateCode(rateCategory.code, allRatecodes);
    return found;
}

QVariantList CompanyProfileRules::marketCodesOfCategory(const QString &category)
{
    const auto *companyCategory = findCompanyCategoryByCode(category);
    return toVariantRows(MivoUtil::filterCompanyMarketLink(companyCategory ? companyCategory->marketFlag : QString()));
}

QString CompanyProfileRules::staysSqlCondition(const CompanyProfileDto &company)
{
    const auto *category = findCompanyCategoryByCode(company.companyType.sysCat);
    const auto column = category ? category->column : QStringLiteral("-1"); // "-1 = <id>" matches no stay
    return bindSqlValues(column + " = ?", {company.companyBase.id.orZero()});
}
