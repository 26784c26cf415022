#pragma once

#include <QString>

namespace MivoUtil {

// What every search for companies, travel agents and booking centres adds to its condition: the profiles that this
// hotel may see, or those of the hotel group.
QString companyIsGroupSearchFilterSql(bool isGroupSearch = false);

} // namespace MivoUtil
