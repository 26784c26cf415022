#pragma once

#include "hotel/rate/rate.h"

#include <array>

// What the price calendar shows of a day.
struct RPVo
{
    QDateTime date;
    QString price;
    bool isPreview = false; // not saved yet
    QString priceColor{};
};

// New prices of a rate code, by weekday of a period. 0 is Sunday.
struct WeekdayPrices
{
    QString rmtypes; // separated by ","
    QDateTime begin, end;
    std::array<QString, 7> prices; // empty for a weekday that keeps its price

    CodeRatecodeDetailDtoS toRequest(const CodeRatecode &ratecode) const;
    // The calendar from a day on, with these prices in their places.
    QList<RPVo> preview(const QList<RPVo> &now, const QDateTime &from, int days) const;
};

// Of what is set for the weekdays of a period. Lines that nobody looked at begin with zero; those of weekdays beyond
// the period change nothing.
bool hasZeroValue(const std::array<QString, 7> &weekdays, const QDateTime &begin, const QDateTime &end);
// A rate code without dates is valid always.
bool isValidOn(const CodeRatecode &ratecode, const QDateTime &day);
// The first such weekday from a day on.
QDateTime firstWeekday(const QDateTime &from, int weekday);
