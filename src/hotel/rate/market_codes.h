#pragma once

#include "local/codes/code_tables.h"

#include <optional>

struct FMasterDto;

// Market codes, which tell where a guest comes from. Each belongs to some rate-code categories.
namespace MivoUtil {

// Those of a rate-code category; all of them without one.
QList<CodeBase> filterMarketCode(const QString &category);
// Those for the guests of a company "C", a travel agent "G" or a booking centre "A".
QList<CodeBase> filterCompanyMarketLink(const QString &companyKind);
std::optional<CodeBase> getMarketCatagoryByFlag(const QString &flag);

// The hotel's usual market for a rate-code category with the flag; empty when none is set.
QString getDefaultMarket(const QString &flag = {});
void resetDefaultMarket(FMasterDto &stay, const QString &flag);

} // namespace MivoUtil
