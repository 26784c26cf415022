#pragma once

#include "hotel/company/company.h"

namespace CompanyProfileRules {

// Returns a new company with a contract that is valid for a year from the current business date.
CompanyProfileDto createDefaultCompany();
// Whether this is a new company whose contract begins before the current business date.
bool doesNewContractStartInPast(const CompanyProfileDto &company);

// Returns the rate codes that are meant for this category of companies. Returns all of them if the category is unknown.
QVariantList rateCodes(const QString &category, const QVariantList &allRatecodes);
// Returns the market codes that can be selected for guests of companies in this category.
QVariantList marketCodesOfCategory(const QString &category);

// Returns an SQL condition for the stays of this company's guests. Depending on its category, a stay refers to it as
// company, travel agent or booking centre.
QString staysSqlCondition(const CompanyProfileDto &company);

} // namespace CompanyProfileRules
