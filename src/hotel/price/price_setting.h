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

    // The date that can't be: missing, out of order, or outside the time in which the rate code is valid.
    enum WrongDate { None, Begin, End };
    WrongDate wrongDate(const CodeRatecode &ratecode) const;
    CodeRatecodeDetailDtoS request(const CodeRatecode &ratecode) const;
    // The calendar from a day on, with these prices in their places.
    QList<RPVo> preview(const QList<RPVo> &now, const QDateTime &from, int days) const;
};

// The first such weekday from a day on.
QDateTime firstWeekday(const QDateTime &from, int weekday);
