#pragma once

#include "local/codes/code_tables.h"

// Market codes, which tell where a guest comes from. Each belongs to some rate-code categories.
namespace MivoUtil {

// Those of a rate-code category; all of them without one.
QList<CodeBase> filterMarketCode(const QString &category);
// Those for the guests of a company "C", a travel agent "G" or a booking centre "A".
QList<CodeBase> filterCompanyMarketLink(const QString &companyKind);

} // namespace MivoUtil
