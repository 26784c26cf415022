#pragma once

#include "hotel/sales/market_activity.h"

// The number of rooms that can be sold in a promotion (an "activity") on one day, for one room type. The server stores
// it as a text in which each value has a fixed position.
struct QuotaDay
{
    int rooms = 0, soldRooms = 0;
    bool isOpen = true;

    // Returns nothing if the room type has no quota on that day.
    static std::optional<QuotaDay> parseServerText(const QString &text);
    QString toServerText() const; // for the practice hotel, which simulates the server
    // Returns the number of sold rooms and the quota, such as "3/12", or "?" if the server's text couldn't be parsed.
    QString soldAndTotalText() const
    {
        return isServerTextValid ? QStringLiteral("%1/%2").arg(soldRooms).arg(rooms) : QStringLiteral("?");
    }

    bool isServerTextValid = true; // false if a value in the server's text couldn't be read
};

// The limits for the number of rooms that a hotel can offer in a promotion each day. They are calculated from
// percentages of its rooms. 0 is always allowed.
struct RoomQuotaLimits
{
    int lower = 0, upper = 0;

    static RoomQuotaLimits forActivity(int rooms, const MarketActivity &activity);
    bool contains(double rooms) const { return rooms == 0 || (rooms >= lower && rooms <= upper); }
};

// Parses a list of dates such as "2026-05-01|2026-05-08". Returns nothing if one of them is invalid.
std::optional<QList<QDate>> parseQuotaDates(const QString &text);

// The user's input for a quota. For each weekday it has a number of rooms and a price rule, such as "*|0.9" for a price
// that is multiplied by 0.9.
struct QuotaFormData
{
    QString rmtypes;
    QList<std::pair<QDate, QDate>> periods;
    // The input for each weekday. For Sunday, "w0" is the price rule, "w0Num" the number of rooms, and "w0Open" whether
    // they can be sold. The keys for Monday begin with "w1", and so on.
    QVariantMap weekdayQuotaValues;

    // Joins two fields of `row` to a price rule such as "*|0.9". `operationField` is the name of the field with "*",
    // and `factorField` the name of the field with "0.9".
    static QString encodePriceRule(const QVariant &row, const QByteArray &operationField,
                                   const QByteArray &factorField);
    // Converts a saved quota, a MarketActivityHotelLimit, to the format of `weekdayQuotaValues`.
    static QVariantMap weekdayValuesFromQuota(const QVariant &quota);
    // Returns the records to save, one for each period. Returns an empty list if no weekday has a number of rooms.
    // `begin` and `end` are the names of the fields that get the dates of the period.
    QVariantList toRecords(const QByteArray &begin, const QByteArray &end) const;
};

// Returns a text with the price rule and the number of rooms for a weekday, or an empty string if it has no quota. 0 is
// Sunday.
QString quotaTextForWeekday(const QVariant &quota, int day);

// Converts a list of promotions to a tree. Promotions that belong to the same group become the children of a row for
// that group.
QVariantList groupPromotionsIntoTree(const QVariantList &activities);
