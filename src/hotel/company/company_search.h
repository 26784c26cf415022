#pragma once

#include "base/callback.h"

struct FMasterDto;

namespace MivoUtil {

// The condition for profiles of some kinds, such as "AC", that a typed id, number or name goes with. Without kinds any
// will do. Who is sold to may need a contract that holds today; who is owed something for earlier nights doesn't.
QString companyCondition(const QString &kinds, const QString &typed, bool isGroupSearch, bool isSoldTo = true);

// Returns " OR b.name2 LIKE ..." for a search by name, and nothing in Chinese, where the English name isn't shown.
QString orEnglishName(const QString &typed);

// What every search for companies, travel agents and booking centres adds to its condition: the profiles that this
// hotel may see, or those of the hotel group.
QString companyIsGroupSearchFilterSql(bool isGroupSearch = false);

// Nothing where nobody knows it.
void companyName(const QString &id, const Callback<QString> &name);
// The company of a stay. One that this workstation doesn't know yet stands there as its number, and is asked for.
void companyName(const FMasterDto &stay, const Callback<QString> &name);

} // namespace MivoUtil
