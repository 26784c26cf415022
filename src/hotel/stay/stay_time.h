#pragma once

#include "base/date_parts.h"

#include <QDateTime>
#include <QString>

struct MasterBase;

// Arrival and departure of a stay while one of them is typed: the others follow. Nothing here changes what the user
// didn't touch.
struct StayTime
{
    QDateTime arr, dep;
    bool operator==(const StayTime &) const = default;

    // Calendar days.
    int nights() const;
    // The departure follows and keeps its hour, or gets the usual one after a day without a night.
    void setNights(int nights, QTime usual = {});
    // Never before today. A departure that would lie before it moves to the next day.
    void setArrival(const QDateTime &arrival, const QDateTime &now);

    // Begun hours count whole.
    int hours() const;
    double exactHours() const { return double(arr.secsTo(dep)) / 3600; }
    void setHours(double hours) { dep = arr.addSecs(qRound64(hours * 3600)); }
    // The next time after the arrival that the clock says so.
    void setNextDepartureTime(QTime clock) { dep = dateTimeAt(arr.date().addDays(clock <= arr.time()), clock); }

    // On the day of arrival nobody leaves before he came.
    void ensureDepartureAfterArrival();
    // The end of the day was only for that.
    void replacePlaceholderDeparture(QTime usual);
    // Who only now comes, whenever the form was begun, stays as many nights or hours.
    void moveToActualArrival(const QDateTime &now, bool byHour, bool isNightEnding);
};

// What somebody has chosen of the length of a stay, which another arrival leaves alone.
struct ChosenStayLength
{
    int nights = 0;          // typed, and no departure since
    QDate chosenDeparture;   // the departure that was chosen or stood there,
    QDate adjustedDeparture; // and where an arrival behind it has pushed it

    bool operator==(const ChosenStayLength &) const = default;
    // As StayTime::setArrival. A departure that a slip has pushed on goes back when the arrival is put right.
    void setArrival(StayTime &days, const QDateTime &arrival, const QDateTime &now, QTime usual);
};

// Who comes for a night comes on the hotel's day, which may have begun before midnight already.
QDateTime currentArrivalTime();
// Who leaves on the day of arrival has come for the night that is ending.
QDate firstNight(const StayTime &days);

// What can only be a slip in the year, as a text for the user; empty when it is none.
QString arrivalDateError(const QDate &arrival);
QString departureDateError(const StayTime &days, int mostNights = 999);
// A departure before today, unless it was so already.
QString pastDepartureError(const QDateTime &departure, const QDateTime &before);
// A question about a guest in the house whose new hour of departure has passed, as 4 for the afternoon has.
QString pastDepartureQuestion(const MasterBase &now, const MasterBase &before);
// The nights since somebody left who is in house again, as a text for the user: only the desk knows whether they slept
// here. Empty when no day has ended meanwhile.
QString nightsSinceCheckOutNotice(const MasterBase &stay, const QDateTime &left);
// Fewer nights than the hotel wants of a long stay.
QString longStayError(int nights);

// Whether the hotel rents rooms by the hour then. The windows read "08:00-12:00,14:00-18:00"; what isn't a window
// closes nothing.
bool isWithinTimeWindows(const QString &windows, const QTime &time);

// "13:30" of a member's card, whatever follows; none for other texts.
QTime parseCheckOutTime(const QString &text);
