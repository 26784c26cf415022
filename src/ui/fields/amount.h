#pragma once

#include <QString>
#include <optional>

// How the user may type an amount, and how it is displayed.
struct AmountFormat
{
    int intFigure = 9;          // digits before the decimal point
    int floatFigure = 2;        // digits after the decimal point; 0 allows no decimal point
    bool isMoney = true;        // whether all decimals are always displayed: 5.00
    bool isNonNegative = false; // whether negative amounts are rejected
};

// Checks an amount that the user has typed, and returns it as it is displayed and stored. For example, "1,250" becomes
// "1250.00". An empty text stays empty. Returns nothing if the text isn't a valid amount, such as "3o0" or "12,50", or
// has too many digits.
std::optional<QString> normalizeTypedAmount(const QString &text, const AmountFormat &format);
// Formats the number at the beginning of the text, and ignores the rest. Decimals are rounded half up. The number may
// have more digits than the user is allowed to type.
QString formatAmount(const QString &text, const AmountFormat &format);
