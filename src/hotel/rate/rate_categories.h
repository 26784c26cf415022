#pragma once

#include "local/codes/code_tables.h"

#include <optional>

// Rate codes belong to categories. A category's flag, one of StaticConst::CODE_..., tells whom it is for.
namespace MivoUtil {

// The first category with the flag. The user is told when the hotel has none, unless it is that of day uses.
std::optional<CodeBase> getRatecodeCatagoryByFlag(const QString &flag);
std::optional<CodeBase> getRatecodeCatagoryByCode(const QString &code);

// The categories offered for a new stay: of an individual guest, for a long time or not, or of a group.
QList<CodeBase> getRateCodeCategroy(bool individual = true, bool longStay = false);

// The rate codes of a category, records or maps. All of them without a category, or when a row doesn't tell its own.
template <class Rows>
Rows filterRateCode(const QString &category, const Rows &rows)
{
    Rows found;
    if (category.isEmpty())
        return rows;
    for (const auto &row : rows) {
        const auto own = value(row, "category");
        if (!own.isValid())
            return rows;
        if (own.toString() == category)
            found.append(row);
    }
    return found;
}

} // namespace MivoUtil
