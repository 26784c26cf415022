#pragma once

#include "hotel/company/company.h"

// The rules over the file of a company, a travel agent or a booking centre.
namespace CompanyProfileRules {

// A company whose terms hold for a year from the business day.
CompanyProfileDto createDefault();
// Those of a new one hold from the business day on, or later.
bool startsInPast(const CompanyProfileDto &company);

// The rate codes, of those that came, that are meant for such companies; all of them for an unknown category.
QVariantList rateCodes(const QString &category, const QVariantList &rows);
// The market codes that their guests may have.
QVariantList marketCodes(const QString &category);

// Whose stays are counted as theirs, as a condition over the columns of the server's list.
QString staysCondition(const CompanyProfileDto &company);

} // namespace CompanyProfileRules
