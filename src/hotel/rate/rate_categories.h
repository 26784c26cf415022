#pragma once

#include "local/codes/code_tables.h"

#include <optional>

// Each rate code belongs to a rate category. The flag of the category tells for which guests it is, such as members.
// The flags are the constants of RateFlag.
namespace MivoUtil {

// Returns the first rate category with this flag. If there is none, the user gets a message, except for day uses.
std::optional<CodeBase> getRatecodeCatagoryByFlag(const QString &flag);
std::optional<CodeBase> getRatecodeCatagoryByCode(const QString &code);

// Returns the rate categories that are available for a new stay. `individual` is false for a group.
QList<CodeBase> getRateCodeCategroy(bool individual = true, bool longStay = false);

// Returns the rows whose rate code belongs to the category. If `category` is empty, or the rows have no field for it,
// returns all of them.
template <class Rows>
Rows filterRateCode(const QString &category, const Rows &rows)
{
    if (category.isEmpty())
        return rows;
    Rows found;
    for (const auto &row : rows) {
        const auto categoryOfRow = value(row, "category");
        if (!categoryOfRow.isValid())
            return rows;
        if (categoryOfRow.toString() == category)
            found.append(row);
    }
    return found;
}

} // namespace MivoUtil
