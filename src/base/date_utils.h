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
inline constexpr QLatin1String YMD_NS{"YYYYMMDD"};
inline constexpr QLatin1String MM_DD{"MM-DD"};

// The server's clock when it last answered; it stands still between answers.
QDateTime serverTime();
void setLastTimestamp(qint64 milliseconds);
// A moment of this workstation's clock, by the server's.
QDateTime atServer(const QDateTime &moment);
QDateTime localTime();

// Of a date or a date text; anything else is none.
QDateTime toDate(const QVariant &value);
// Takes the same. Without a mask: date and time.
QString format(const QVariant &value, const QString &mask = {});
QString format(const QDateTime &date, const QString &mask = {});
QString formatDate(const QVariant &value);
// May the year be left out? Who reads "12-31" thinks of the nearest one.
bool isNear(const QDateTime &date);
QString formatTimestamp(qint64 milliseconds, const QString &mask = {});
QString serverDateStr(const QString &mask = {});
QString getWeekNameOfDayNum(int sundayIsZero);

// "2024-1-5", "2024/01/05 9:30", "2024-01-05 09:30:00"
QDateTime parseDateString(const QString &text);
QDateTime stringToDate(const QString &text, const QString &mask);
QDateTime shortDate(const QDateTime &date, const QString &mask = QStringLiteral("YYYY-MM-DD"));

// Days are calendar days, so a clock change doesn't move the hour; a fraction of a day is time.
QDateTime addSeconds(const QDateTime &date, double seconds);
QDateTime addMinutes(const QDateTime &date, double minutes);
QDateTime addHours(const QDateTime &date, double hours);
QDateTime addDays(const QDateTime &date, double days);
QDateTime cutDateTime(const QDateTime &date);
QDateTime getFisrtDayOfMonth(const QDateTime &date);

// 0 when either date is missing.
int dayDifference(const QDateTime &from, const QDateTime &to);

int dateCompare(const QDateTime &a, const QDateTime &b);     // by day
int datetimeCompare(const QDateTime &a, const QDateTime &b); // to the second
bool dateEquals(const QDateTime &a, const QDateTime &b);
bool datetimeEqual(const QDateTime &a, const QDateTime &b);

} // namespace DateUtils
