#pragma once

#include "hotel/rate/rate.h"

#include <array>

// The room price of one day ("RP"), as it is shown in a calendar.
struct RPVo
{
    QDateTime date;
    QString price;
    bool isPreview = false; // not saved yet
    QString priceColor{};   // such as "0xFF0000" for red; empty for the usual colour
};

// Returns the number that the server uses for the weekday: 0 for Sunday, 1 for Monday and so on.
int weekdayFromSunday(QDate day);

// New prices for a rate code (a price list): one for each weekday in a period.
struct WeekdayPriceChange
{
    QString rmtypes; // separated by ","
    QDateTime begin, end;
    std::array<QString, 7> prices; // by weekday; empty if the price of the weekday stays unchanged

    CodeRatecodeDetailDtoS toRequest(const CodeRatecode &ratecode) const;
    // Returns the prices of `days` days from `from` on, as they will be after saving. `current` are the current prices.
    QList<RPVo> preview(const QList<RPVo> &current, const QDateTime &from, int days) const;
};

// Whether the price or number of rooms is 0 for a weekday that occurs in the period. The fields contain 0 when the form
// is opened, so the user may have overlooked one. `values` are indexed by weekday, like the prices of a
// WeekdayPriceChange.
bool hasZeroOnAnyWeekday(const std::array<QString, 7> &values, const QDateTime &begin, const QDateTime &end);
// Whether the rate code can be used on this day. Always true if the rate code has no period of validity.
bool isRatecodeValidOn(const CodeRatecode &ratecode, const QDateTime &day);
// Returns the first day from `from` on that is this weekday. It may be `from` itself.
QDateTime findFirstDateWithWeekday(const QDateTime &from, int weekday);
