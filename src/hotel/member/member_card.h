#pragma once

#include "local/options.h"

namespace MivoUtil {

// Whether a card with the status `sta` can be used.
inline bool isCardStatusActive(const QString &sta)
{
    constexpr QLatin1String valid{"I"}, usedBefore{"Y"};
    return sta == valid || sta == usedBefore;
}

// Whether the user is asked for the card's password. Some hotels accept cards without one. `passwordValidate` is the
// setting of the card's type.
inline bool showPassword(const QString &passwordValidate, const QString &password)
{
    const bool doesTypeRequirePassword = passwordValidate == u'T';
    const bool hasPassword = !password.isEmpty();
    return doesTypeRequirePassword && (hasPassword || !isOptionOn("member", "password_empty"));
}

// Returns "T" if card levels are shown.
inline QString getIsShowCardLevel() { return optionValue("house", "is_card_level"); }

} // namespace MivoUtil
