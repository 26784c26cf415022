#pragma once

#include <QDateTime>
#include <QProperty>
#include <QVariant>

// Dates as the hotel writes them. An invalid QDateTime is a missing date; all others are read and written in the
// workstation's local time.
//
// Letters of a mask: YYYY YY year, MM M month, DD D day, EEEE EEE weekday, JJ J hour 0-23, HH hour 1-24, NN minute,
// SS second, QQQ millisecond. Everything else is copied.
namespace DateUtils {

extern QProperty<QDateTime> bizDate; // the hotel's business date
extern QString bizDateStr;           // the same as the server wrote it

extern QString dateformat;
extern QString weekformat;
extern QString timeformat;
extern QString hmsformat;
extern QString hmformat;
extern QString YMD_SHORT;
inline constexpr QLatin1String YMD_NS{"YYYYMMDD"};
inline constexpr QLatin1String MM_DD{"MM-DD"};
inline constexpr QLatin1String YYMMDD_NO_SLASH{"YYMMDD"};
inline constexpr QLatin1String HHMMSS_NO_SLASH{"JJNNSS"};

// The server's clock when it last answered; it stands still between answers.
QDateTime serverTime();
void setLastTimestamp(qint64 milliseconds);
// A moment of this workstation's clock, by the server's.
QDateTime toServerTime(const QDateTime &moment);
QDateTime localTime();
QDateTime today();
QString currDateTimeString();

// Of a date or a date text; anything else is none.
QDateTime toDate(const QVariant &value);
// Takes the same. Without a mask: date and time.
QString format(const QVariant &value, const QString &mask = {});
QString format(const QDateTime &date, const QString &mask = {});
QString formatDate(const QVariant &value);
// May the year be left out? Who reads "12-31" thinks of the nearest one.
bool canOmitYear(const QDateTime &date);
QString formatTimestamp(qint64 milliseconds, const QString &mask = {});
QString serverDateStr(const QString &mask = {});
QString convertFormat(const QString &text, const QString &fromMask, const QString &toMask);
QString getWeekNameOfDayNum(int sundayIsZero);
QString getWeekNameOfDay(const QDateTime &date);

// "2024-1-5", "2024/01/05 9:30", "2024-01-05 09:30:00"
QDateTime parseDateString(const QString &text);
QDateTime stringToDate(const QString &text, const QString &mask);
QDateTime shortDate(const QDateTime &date, const QString &mask = QStringLiteral("YYYY-MM-DD"));

// Days and weeks are calendar days, so a clock change doesn't move the hour; a fraction of a day is time.
QDateTime addSeconds(const QDateTime &date, double seconds);
QDateTime addMinutes(const QDateTime &date, double minutes);
QDateTime addHours(const QDateTime &date, double hours);
QDateTime addDays(const QDateTime &date, double days);
QDateTime addWeeks(const QDateTime &date, double weeks);
QDateTime cutDateTime(const QDateTime &date);
QDateTime getFisrtDayOfMonth(const QDateTime &date);
inline QDateTime utc0800(const QDateTime &date) { return date; }

// 0 when either date is missing.
int dayDifference(const QDateTime &from, const QDateTime &to);
double hourDifference(const QDateTime &from, const QDateTime &to);
double minutesDifference(const QDateTime &from, const QDateTime &to);
double secondDifference(const QDateTime &a, const QDateTime &b);

int dateCompare(const QDateTime &a, const QDateTime &b);     // by day
int datetimeCompare(const QDateTime &a, const QDateTime &b); // to the second
bool dateEquals(const QDateTime &a, const QDateTime &b);
bool datetimeEqual(const QDateTime &a, const QDateTime &b);
bool lessEqual(const QDateTime &a, const QDateTime &b);
QDateTime max(const QDateTime &a, const QDateTime &b);
QDateTime min(const QDateTime &a, const QDateTime &b);
// Takes dates and date texts; a missing first date is less than anything.
bool less(const QVariant &a, const QVariant &b, bool byDay = true);
// Periods that touch on one day overlap.
bool isOverlaps(const QDateTime &start1, const QDateTime &end1, const QDateTime &start2, const QDateTime &end2);

} // namespace DateUtils

// Writes a value for a list or a grid; the options are up to the formatter.
using IFormatUtils = std::function<QString(const QVariant &value, const QVariant &options)>;

namespace DateFormatUtils {
QString format(const QVariant &value, const QVariant &mask = {});
}

namespace DateLabelFunctionFactory {
// The text of a date column: the row's field with date and time.
std::function<QString(const QVariant &row)> bind(const QByteArray &field);
} // namespace DateLabelFunctionFactory
