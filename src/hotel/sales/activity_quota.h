#pragma once

#include "hotel/sales/market_activity.h"

// What a day of an activity has of a room type. The hotel writes it into the calendar as a text with fixed places.
struct QuotaDay
{
    int rooms = 0, sold = 0;
    bool isOpen = true;

    // Nothing where the room type has no quota that day.
    static std::optional<QuotaDay> parse(const QString &text);
    QString toText() const;
    // "3/12", sold and in all; "?" where the hotel has its figures in other places.
    QString soldText() const { return isParsed ? QStringLiteral("%1/%2").arg(sold).arg(rooms) : QStringLiteral("?"); }

    bool isParsed = true;
};

// How many rooms a hotel may give to an activity on a day: none, or between its shares of all rooms.
struct QuotaBounds
{
    int lower = 0, upper = 0;

    static QuotaBounds of(int rooms, const MarketActivity &activity);
    bool contains(double rooms) const { return rooms == 0 || (rooms >= lower && rooms <= upper); }
};

// "2026-05-01|2026-05-08"; nothing when one of them is no date.
std::optional<QList<QDate>> quotaDates(const QString &text);

// A quota as it is typed: the rule for a price is one choice, "*|0.9".
struct QuotaInput
{
    QString rmtypes;
    QList<std::pair<QDate, QDate>> periods;
    QVariantMap weekdays; // "w0" is the rule of Sundays, "w0Num" its rooms, "w0Open" whether it is open

    static QString priceRule(const QVariant &row, const QByteArray &operation, const QByteArray &value);
    static QVariantMap weekdaysOf(const QVariant &quota);
    // A record for each period, with these fields for its days. None where no weekday is set.
    QVariantList toRecords(const QByteArray &begin, const QByteArray &end) const;
};

// What a quota says about a weekday, 0 is Sunday: the rule for the price, then the rooms. Empty for other weekdays.
QString quotaText(const QVariant &quota, int day);

// Activities of one group stand below it, in the place of the first.
QVariantList activityTree(const QVariantList &activities);
