#pragma once

#include "local/codes/code_tables.h"

#include <optional>

struct FMasterDto;

// Market codes classify guests by their origin. Each code belongs to certain rate categories.
namespace MivoUtil {

// Returns the market codes of a rate category, or all codes if `category` is empty.
QList<CodeBase> filterMarketCode(const QString &category);
// Returns the market codes for guests of a company "C", a travel agent "G" or a booking centre "A". These letters
// differ from those of ProfileType.
QList<CodeBase> filterCompanyMarketLink(const QString &companyKind);
// Returns the first category of market codes with this flag. Not used by this program.
std::optional<CodeBase> getMarketCatagoryByFlag(const QString &flag);

// Returns the hotel's default market code for the rate category with this flag; empty if none is set.
QString getDefaultMarket(const QString &flag = {});
// Gives the stay this default market code.
void resetDefaultMarket(FMasterDto &stay, const QString &flag);

} // namespace MivoUtil
