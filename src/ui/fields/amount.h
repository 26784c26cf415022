#pragma once

#include <QString>
#include <optional>

// How an amount is typed and shown.
struct AmountFormat
{
    int intFigure = 9;          // digits before the point
    int floatFigure = 2;        // digits after it that can be typed; without any there is no point
    bool isMoney = true;        // shows all decimals: 5.00
    bool isNonNegative = false; // takes nothing below it
};

// The amount that somebody means by a text, in its final form: "1,250" is 1250.00, and an empty one stays empty. "3o0",
// "12,50", mere blanks and what has more digits than fit are none.
std::optional<QString> parseTypedAmount(const QString &text, const AmountFormat &form);
// The number that the text begins with as it shows when nobody types, rounded to the last decimal, halves up. Never cut
// short, whatever the form allows to be typed.
QString formatAmount(const QString &text, const AmountFormat &form);
