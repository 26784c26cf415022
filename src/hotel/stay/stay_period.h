#pragma once

#include "base/date_parts.h"

#include <QDateTime>
#include <QString>

struct MasterBase;

// Arrival and departure of a stay. If the user changes one value, these functions adjust the values that depend on it.
//
// A guest who arrives at 18:00 and leaves on the same day can't leave at the usual time, such as 12:00. The departure
// is then set to 23:59, as a placeholder.
struct StayPeriod
{
    QDateTime arr, dep;
    bool operator==(const StayPeriod &) const = default;

    // Returns the number of nights between the two dates. The time of day doesn't matter.
    int nights() const;
    // Moves the departure to this number of nights after the arrival, and keeps its time of day. But if this time is
    // the placeholder of a stay without a night, uses `usualTime` if it is valid.
    void setNights(int newNights, QTime usualTime = {});
    // If `arrival` is before today, uses `now` instead. If the departure isn't after the arrival, moves it to the next
    // day.
    void setArrivalAndAdjustDeparture(const QDateTime &arrival, const QDateTime &now);

    // Returns the duration, rounded up.
    int hoursRoundedUp() const;
    double exactHours() const { return double(arr.secsTo(dep)) / 3600; }
    void setHours(double hours) { dep = arr.addSecs(qRound64(hours * 3600)); }
    // Sets the departure to the first time after the arrival at which the clock shows `clock`.
    void setDepartureTimeAfterArrival(QTime clock)
    {
        const bool isOnNextDay = clock <= arr.time();
        dep = dateTimeAt(arr.date().addDays(isOnNextDay ? 1 : 0), clock);
    }

    // If the departure is before the arrival on the same day, changes its time to the placeholder 23:59.
    void moveSameDayDepartureAfterArrival();
    // Replaces the placeholder 23:59 by the usual time of departure.
    void replacePlaceholderDepartureTime(QTime usualTime);
    // Sets the arrival to `now`, and keeps the number of nights or hours. Exception: if `isNightEnding` is true, the
    // guest comes for the night that is about to end, and the departure stays the same.
    void moveToActualArrival(const QDateTime &now, bool isDayUse, bool isNightEnding);
};

// The length of stay that the user has selected: a number of nights or a departure. Example for a departure on May 3:
// the user changes the arrival to May 5, which moves the departure to May 6. If the user then corrects the arrival to
// May 2, the departure is May 3 again.
struct SelectedStayLength
{
    int nights = 0;           // number entered by the user; 0 if the user has selected a departure instead
    QDate originalDeparture;  // departure as selected or loaded, before a late arrival has moved it
    QDate postponedDeparture; // departure after a late arrival has moved it; invalid if it wasn't moved

    bool operator==(const SelectedStayLength &) const = default;
    // Calls StayPeriod::setArrivalAndAdjustDeparture(), which moves the departure if the arrival is too late for it. If
    // the user corrects the arrival afterwards, restores the previous departure.
    void setArrivalAndKeepLength(StayPeriod &days, const QDateTime &arrival, const QDateTime &now, QTime usualTime);
};

// Returns the time of arrival for a guest who comes now. If the next business date has begun before midnight, the
// arrival is on that date.
QDateTime currentArrivalTime();
// Returns the date of the first night that the guest pays for. If the guest leaves on the day of arrival, that is the
// business date: the guest has come early in the morning, and pays for the night that is about to end.
QDate firstNight(const StayPeriod &days);

// Return an error text if a date is so far in the future that it must be a typing error; empty otherwise.
QString arrivalTooFarError(const QDate &arrival);
QString tooManyNightsError(const StayPeriod &days, int maxNights = 999); // forms accept three digits
// Returns an error text if the user has changed the departure to a date before today; empty otherwise.
QString pastDepartureDateError(const QDateTime &departure, const QDateTime &loadedDeparture);
// Returns a question if the user has entered a time of departure that has already passed, for example 4:00 instead of
// 16:00.
QString pastDepartureTimeQuestion(const MasterBase &edited, const MasterBase &loaded);
// For a guest who is checked in again after the check-out. Returns a notice that lists the nights in between, because
// only the user knows whether the guest slept here.
QString unchargedNightsNotice(const MasterBase &stay, const QDateTime &checkOut);
// Returns an error text if the hotel requires more nights for a long stay; empty otherwise.
QString longStayTooShortError(int nights);

// Whether rooms can be rented by the hour at this time. `windows` is, for example, "08:00-12:00,14:00-18:00". If it is
// empty or invalid, rooms can be rented at any time.
bool isInHourlyRentalWindows(const QString &windows, const QTime &time);

// The benefits of a member's card are texts. For a late check-out, the text begins with the time, such as "13:30".
// Returns this time, or an invalid one if the text doesn't begin with a time.
QTime parseMemberCheckOutTime(const QString &text);
