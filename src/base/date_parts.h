#pragma once

#include <QDateTime>
#include <QString>
#include <array>
#include <optional>

// What a text holds at the letters of a date mask.
struct DateParts
{
    enum Part { Year, Month, Day, Hour, Minute, Second, Count };
    std::array<std::optional<int>, Count> numbers;

    // None while the part is missing or blank, as in "2024-05-06 __:__".
    std::optional<int> operator[](Part part) const { return numbers[part]; }
    int orZero(Part part) const { return numbers[part].value_or(0); }
};

// Nothing when the text doesn't fit the mask. Separators may differ, a number may have fewer digits than its letters,
// and what follows a blank after the last part doesn't count. A year of two digits lies between 1970 and 2069.
std::optional<DateParts> parseDateParts(const QString &text, const QString &mask);

// Some days had no midnight, and some hours never were: the clock had just been set forward. This is the moment then.
QDateTime dateTimeAt(QDate day, QTime time);
