#pragma once

#include <QDateTime>
#include <QString>
#include <array>
#include <optional>

// The numbers in a date that was entered as text. For "2024-05-06" and the mask "YYYY-MM-DD", these are 2024, 5 and 6.
struct DateParts
{
    enum Part { Year, Month, Day, Hour, Minute, Second, Count };
    std::array<std::optional<int>, Count> numbers;

    // Returns nullopt if the part is missing or blank, like the hour in "2024-05-06 __:__".
    std::optional<int> operator[](Part part) const { return numbers[part]; }
    int orZero(Part part) const { return numbers[part].value_or(0); }
};

// Returns nullopt if the text doesn't match the mask. Separators may differ from the mask, leading zeros may be
// missing, and the date may be followed by a space and any other text. Two-digit years mean 1970 to 2069.
std::optional<DateParts> parseDateParts(const QString &text, const QString &mask);

// Returns the local time. If it doesn't exist because the change to summer time skips it, returns the corresponding
// time after the change, such as 01:00 instead of midnight.
QDateTime dateTimeAt(QDate day, QTime time);
