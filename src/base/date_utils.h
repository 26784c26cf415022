#pragma once

#include <QDateTime>
#include <QProperty>
#include <QVariant>

// Dates in the server's formats and the workstation's local time. An invalid QDateTime means a missing date.
//
// Letters of a mask: YYYY YY year, MM M month, DD D day, EEEE EEE weekday, JJ J hour 0-23, HH hour 1-24 (midnight is
// 24), NN minute, SS second, QQQ millisecond. All other characters are copied.
namespace DateUtils {

// The hotel's business date. The next day begins when the hotel has closed its accounts at night, not at midnight.
extern QProperty<QDateTime> bizDate;
extern QString bizDateStr; // the same date as text, in the server's format

// Masks for format(). Each language sets its own dateformat and weekformat.
extern QString dateformat;
extern QString weekformat;
extern QString timeformat; // with the date, too
extern QString hmsformat;
extern QString hmformat;
extern QString YMD_SHORT;
inline constexpr QLatin1String YMD_NS{"YYYYMMDD"}; // "no slash"
inline constexpr QLatin1String MM_DD{"MM-DD"};
inline constexpr QLatin1String YYMMDD_NO_SLASH{"YYMMDD"};
inline constexpr QLatin1String HHMMSS_NO_SLASH{"JJNNSS"};

inline constexpr auto dateAndTimeMask = "YYYY-MM-DD JJ:NN";
inline constexpr auto dateAndSecondsMask = "YYYY-MM-DD JJ:NN:SS";
inline constexpr auto shortDateAndTimeMask = "YY-MM-DD JJ:NN";
inline constexpr auto dayAndTimeMask = "MM-DD JJ:NN";
inline constexpr auto timeMask = "JJ:NN";

// Returns the timestamp of the server's latest reply. It doesn't advance until the next reply.
QDateTime serverTime();
void setServerTimestamp(qint64 milliseconds);
// Converts a time of this workstation's clock to the time that the server's clock showed then.
QDateTime toServerClockTime(const QDateTime &moment);
QDateTime localTime(); // the time of this workstation's clock
QDateTime today();     // the start of the day by the same clock; for the hotel's day, see bizDate
QString currDateTimeString();

// Accepts a date or its text; otherwise returns an invalid QDateTime.
QDateTime toDateTime(const QVariant &value);
// Accepts the same as toDateTime(). The default mask is date and time.
QString format(const QVariant &value, const QString &mask = {});
QString format(const QDateTime &date, const QString &mask = {});
QString formatDate(const QVariant &value);
// Whether the date is less than half a year away. It can then be displayed without its year, since readers assume that
// "12-31" means the nearest one.
bool canOmitYear(const QDateTime &date);
// The default mask of these two functions is the date without the time.
QString formatTimestamp(qint64 milliseconds, const QString &mask = {});
QString serverDateStr(const QString &mask = {});
QString convertFormat(const QString &text, const QString &fromMask, const QString &toMask);
QString getWeekNameOfDayNum(int weekday); // 0 is Sunday
QString getWeekNameOfDay(const QDateTime &date);

// Accepts "2024-1-5", "2024/01/05 9:30" and "2024-01-05 09:30:00".
QDateTime parseDateString(const QString &text);
QDateTime stringToDate(const QString &text, const QString &mask);
// Returns the start of the day, like cutDateTime(). Don't pass a mask: with a shorter or longer one than the default,
// the result is invalid.
QDateTime shortDate(const QDateTime &date, const QString &mask = QStringLiteral("YYYY-MM-DD"));

// Adding days or weeks keeps the time of day, even if the clocks change to summer time in between. Fractions of a day
// are added as hours.
QDateTime addSeconds(const QDateTime &date, double seconds);
QDateTime addMinutes(const QDateTime &date, double minutes);
QDateTime addHours(const QDateTime &date, double hours);
QDateTime addDays(const QDateTime &date, double days);
QDateTime addWeeks(const QDateTime &date, double weeks);
QDateTime cutDateTime(const QDateTime &date); // returns the start of the day
QDateTime getFisrtDayOfMonth(const QDateTime &date);
// In spite of its name, converts nothing, because all dates are already in local time.
inline QDateTime utc0800(const QDateTime &date) { return date; }

// These return 0 if a date is missing, and a negative number if `to` is before `from`.
int dayDifference(const QDateTime &from, const QDateTime &to);
double hourDifference(const QDateTime &from, const QDateTime &to);
double minutesDifference(const QDateTime &from, const QDateTime &to);
double secondDifference(const QDateTime &a, const QDateTime &b); // never negative

int dateCompare(const QDateTime &a, const QDateTime &b);     // by day
int datetimeCompare(const QDateTime &a, const QDateTime &b); // to the second
bool dateEquals(const QDateTime &a, const QDateTime &b);
bool datetimeEqual(const QDateTime &a, const QDateTime &b); // to the millisecond, unlike datetimeCompare()
// lessEqual(), max() and min() compare only the days.
bool lessEqual(const QDateTime &a, const QDateTime &b);
QDateTime max(const QDateTime &a, const QDateTime &b);
QDateTime min(const QDateTime &a, const QDateTime &b);
// Accepts dates and date texts. Returns true if the first date is missing, even if both are.
bool less(const QVariant &a, const QVariant &b, bool byDay = true);
// Whether the two periods have at least one day in common.
bool isOverlaps(const QDateTime &start1, const QDateTime &end1, const QDateTime &start2, const QDateTime &end2);

} // namespace DateUtils

// A function that formats a value for a list or grid. Each such function defines the meaning of `options`.
using IFormatUtils = std::function<QString(const QVariant &value, const QVariant &options)>;

namespace DateFormatUtils {
// Returns an empty text if `mask` isn't a text.
QString format(const QVariant &value, const QVariant &mask = {});
} // namespace DateFormatUtils

namespace DateLabelFunctionFactory {
// Formats a field of each row as date and time.
std::function<QString(const QVariant &row)> bind(const QByteArray &field);
} // namespace DateLabelFunctionFactory
