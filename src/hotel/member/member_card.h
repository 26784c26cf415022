#pragma once

#include "local/options.h"

namespace MivoUtil {

// Whether a card with the status `sta` can be used.
inline bool isCardStatusActive(const QString &sta)
{
    constexpr QLatin1String valid{"I"}, alreadyUsed{"Y"};
    return sta == valid || sta == alreadyUsed;
}

// Whether the holder has to enter the card's password. Some hotels accept cards without one.
inline bool showPassword(const QString &passwordValidate, const QString &password)
{
    return passwordValidate == u'T' && (!password.isEmpty() || !isOptionOn("member", "password_empty"));
}

// Returns "T" if card levels are shown, otherwise "F".
inline QString getIsShowCardLevel() { return optionValue("house", "is_card_level"); }

} // namespace MivoUtil
