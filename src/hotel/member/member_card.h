#pragma once

#include "local/options.h"

namespace MivoUtil {

// Whether the holder of a member card is asked for its password: by the `passwordValidate` of the card's type, and not
// where the hotel lets cards without a password pass.
inline bool showPassword(const QString &passwordValidate, const QString &password)
{
    return passwordValidate == u'T' && (!password.isEmpty() || !isOptionOn("member", "password_empty"));
}

// Whether members' card levels are shown: "T" or "F".
inline QString getIsShowCardLevel() { return optionValue("house", "is_card_level"); }

} // namespace MivoUtil
