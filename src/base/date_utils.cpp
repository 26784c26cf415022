#include "base/date_utils.h"

#include "base/date_parts.h"
#include "base/record.h"

#include <QLocale>
#include <QRegularExpression>

namespace DateUtils {

QProperty<QDateTime> bizDate;
QString bizDateStr;
QString dateformat = QStringLiteral("YYYY-MM-DD");
QString weekformat = QStringLiteral("EEEE");
QString timeformat = QStringLiteral("YYYY-MM-DD JJ:NN:SS");
QString hmsformat = QStringLiteral("JJ:NN:SS");
QString hmformat = QStringLiteral("JJ:NN");
QString YMD_SHORT = QStringLiteral("YY-MM-DD");

namespace {

// In milliseconds.
qint64 timestampOfLastReply = 0; // by the server's clock; 0 before the first reply
qint64 serverClockOffset = 0;    // how much the server's clock is ahead of this workstation's

QDate localDay(const QDateTime &date) { return date.toLocalTime().date(); }

QString weekdayName(int day, QLocale::FormatType format)
{
    const QLocale locale;
    if (format == QLocale::ShortFormat && locale.language() == QLocale::Chinese)
        format = QLocale::NarrowFormat; // "一" instead of "周一" for Monday
    return locale.standaloneDayName(day, format);
}

int sign(qint64 number) { return (number > 0) - (number < 0); }

// Returns 4 for the start of "YYYY-MM-DD".
int countEqualLetters(const QString &mask, qsizetype start)
{
    qsizetype end = start;
    while (end < mask.size() && mask[end] == mask[start])
        ++end;
    return int(end - start);
}

} // namespace

QDateTime serverTime()
{
    return timestampOfLastReply ? QDateTime::fromMSecsSinceEpoch(timestampOfLastReply) : localTime();
}

void setServerTimestamp(qint64 milliseconds)
{
    // Faults that the client itself creates have no timestamp.
    if (milliseconds <= 0)
        return;
    timestampOfLastReply = milliseconds;
    serverClockOffset = milliseconds - localTime().toMSecsSinceEpoch();
}

QDateTime toServerClockTime(const QDateTime &moment) { return moment.addMSecs(serverClockOffset); }

QDateTime localTime() { return QDateTime::currentDateTime(); }
QDateTime today() { return cutDateTime(localTime()); }
QString currDateTimeString() { return format(localTime(), timeformat); }

QDateTime toDateTime(const QVariant &value)
{
    switch (value.typeId()) {
    case QMetaType::QString:
        return parseDateString(value.toString());
    case QMetaType::QDateTime:
    case QMetaType::QDate:
        return value.toDateTime();
    default:
        return {};
    }
}

QString format(const QVariant &value, const QString &mask) { return format(toDateTime(value), mask); }

QString format(const QDateTime &date, const QString &mask)
{
    if (!date.isValid())
        return {};
    const auto localDate = date.toLocalTime();
    const auto day = localDate.date();
    const auto time = localDate.time();
    const QString &maskOrDefault = mask.isEmpty() ? dateformat + u' ' + hmsformat : mask;
    QString result;
    for (qsizetype position = 0; position < maskOrDefault.size();) {
        const QChar letter = maskOrDefault[position];
        const int count = countEqualLetters(maskOrDefault, position);
        position += count;
        const auto appendNumber = [&](int value) { result += QString::number(value).rightJustified(count, u'0'); };
        switch (letter.unicode()) {
        case 'Y':
            appendNumber(count == 2 ? day.year() % 100 : day.year());
            break;
        case 'M':
            appendNumber(day.month());
            break;
        case 'D':
            appendNumber(day.day());
            break;
        case 'E':
            result += weekdayName(day.dayOfWeek(), count > 3 ? QLocale::LongFormat : QLocale::ShortFormat);
            break;
        case 'J':
            appendNumber(time.hour());
            break;
        case 'H':
            appendNumber(time.hour() == 0 ? 24 : time.hour()); // these hours are counted from 1 to 24
            break;
        case 'N':
            appendNumber(time.minute());
            break;
        case 'S':
            appendNumber(time.second());
            break;
        case 'Q':
            appendNumber(time.msec());
            break;
        default:
            result += QString(count, letter);
        }
    }
    return result;
}

QString formatDate(const QVariant &value) { return format(value, dateformat); }

bool canOmitYear(const QDateTime &date)
{
    constexpr int halfYearInDays = 183;
    return std::abs(date.daysTo(serverTime())) < halfYearInDays;
}

QString formatTimestamp(qint64 milliseconds, const QString &mask)
{
    return format(QDateTime::fromMSecsSinceEpoch(milliseconds), mask.isEmpty() ? dateformat : mask);
}

QString serverDateStr(const QString &mask) { return format(serverTime(), mask.isEmpty() ? dateformat : mask); }

QString convertFormat(const QString &text, const QString &fromMask, const QString &toMask)
{
    return format(stringToDate(text, fromMask), toMask);
}

QString getWeekNameOfDayNum(int weekday)
{
    return weekdayName(weekday == 0 ? Qt::Sunday : weekday, QLocale::LongFormat);
}

QString getWeekNameOfDay(const QDateTime &date) { return weekdayName(localDay(date).dayOfWeek(), QLocale::LongFormat); }

QDateTime parseDateString(const QString &text)
{
    // The groups are the year, month, day, hour, minute and second.
    static const QRegularExpression datePattern(
        QStringLiteral(R"(^\s*(\d{1,4})[-/](\d{1,2})[-/](\d{1,2}))"
                       R"((?:[ T]+(\d{1,2}):(\d{1,2})(?::(\d{1,2})(?:\.\d+)?)?)?\s*$)"));
    const auto match = datePattern.match(text);
    if (!match.hasMatch())
        return {};
    const auto numberInGroup = [&](int group) { return match.capturedView(group).toInt(); }; // 0 if it is missing
    const QDate day(numberInGroup(1), numberInGroup(2), numberInGroup(3));
    const QTime time(numberInGroup(4), numberInGroup(5), numberInGroup(6));
    return day.isValid() && time.isValid() ? dateTimeAt(day, time) : QDateTime();
}

QDateTime stringToDate(const QString &text, const QString &mask)
{
    const auto parts = parseDateParts(text, mask);
    if (!parts)
        return {};
    const auto number = [&](DateParts::Part part) { return parts->orZero(part); };
    const QDate day(number(DateParts::Year), number(DateParts::Month), number(DateParts::Day));
    // Unlike QTime's constructor, this accepts 10:75 and makes it 11:15.
    const auto time = QTime::fromMSecsSinceStartOfDay(
        ((number(DateParts::Hour) * 60 + number(DateParts::Minute)) * 60 + number(DateParts::Second)) * 1000);
    return day.isValid() && time.isValid() ? dateTimeAt(day, time) : QDateTime();
}

QDateTime shortDate(const QDateTime &date, const QString &mask)
{
    const auto dayWithoutTime = format(date, QStringLiteral("YYYY-MM-DD"));
    return stringToDate(dayWithoutTime, mask); // invalid if the mask has another length
}

QDateTime addSeconds(const QDateTime &date, double seconds) { return date.addMSecs(std::llround(seconds * 1000)); }
QDateTime addMinutes(const QDateTime &date, double minutes) { return addSeconds(date, minutes * 60); }
QDateTime addHours(const QDateTime &date, double hours) { return addMinutes(date, hours * 60); }

QDateTime addDays(const QDateTime &date, double days)
{
    const double wholeDays = std::trunc(days);
    const auto local = date.toLocalTime();
    const auto later = local.addDays(qint64(wholeDays));
    // Some days start at 01:00, because the change to summer time skips midnight. If `date` is the start of a day, the
    // result must also be the start of a day.
    const bool isStartOfDay = date.isValid() && local == local.date().startOfDay();
    return addHours(isStartOfDay ? later.date().startOfDay() : later, (days - wholeDays) * 24);
}

QDateTime addWeeks(const QDateTime &date, double weeks) { return addDays(date, weeks * 7); }
QDateTime cutDateTime(const QDateTime &date) { return localDay(date).startOfDay(); }

QDateTime getFisrtDayOfMonth(const QDateTime &date)
{
    return QDate(localDay(date).year(), localDay(date).month(), 1).startOfDay();
}

int dayDifference(const QDateTime &from, const QDateTime &to) { return int(localDay(from).daysTo(localDay(to))); }
double hourDifference(const QDateTime &from, const QDateTime &to) { return minutesDifference(from, to) / 60; }
double minutesDifference(const QDateTime &from, const QDateTime &to) { return double(from.msecsTo(to)) / 60000; }
// Unlike the differences above, this one is never negative.
double secondDifference(const QDateTime &a, const QDateTime &b) { return double(std::abs(a.msecsTo(b))) / 1000; }

int dateCompare(const QDateTime &a, const QDateTime &b)
{
    const auto daysFromBToA = localDay(b).daysTo(localDay(a));
    return sign(daysFromBToA);
}

int datetimeCompare(const QDateTime &a, const QDateTime &b)
{
    // Compares the times as a clock shows them. At the end of summer time, 02:30 occurs twice, and the server may
    // return the other occurrence.
    const auto seconds = [](const QDateTime &date) {
        const auto local = date.toLocalTime();
        return QDateTime(local.date(), local.time(), Qt::UTC).toSecsSinceEpoch();
    };
    return sign(seconds(a) - seconds(b));
}

bool dateEquals(const QDateTime &a, const QDateTime &b) { return dateCompare(a, b) == 0; }
bool datetimeEqual(const QDateTime &a, const QDateTime &b) { return a == b; } // compares even the milliseconds

// These three functions compare only the days.
bool lessEqual(const QDateTime &a, const QDateTime &b) { return dateCompare(a, b) <= 0; }
QDateTime max(const QDateTime &a, const QDateTime &b) { return dateCompare(a, b) < 0 ? b : a; }
QDateTime min(const QDateTime &a, const QDateTime &b) { return dateCompare(a, b) < 0 ? a : b; }

bool less(const QVariant &a, const QVariant &b, bool byDay)
{
    const auto first = toDateTime(a), second = toDateTime(b);
    // A missing date counts as earlier than any other date, and even as earlier than another missing one.
    if (!first.isValid())
        return true;
    if (!second.isValid())
        return false;
    return (byDay ? dateCompare(first, second) : datetimeCompare(first, second)) < 0;
}

bool isOverlaps(const QDateTime &start1, const QDateTime &end1, const QDateTime &start2, const QDateTime &end2)
{
    return lessEqual(start2, end1) && lessEqual(start1, end2);
}

} // namespace DateUtils

static bool isAsciiDigit(QChar character) { return character >= u'0' && character <= u'9'; }

// Returns the text of the part with which `text` begins, such as "05" or "5" for the month.
static QStringView readDatePart(QStringView text, qsizetype part, qsizetype maxLength)
{
    if (part == DateParts::Year) // must have all its digits
        return text.left(maxLength);
    const bool canBeBlank = part >= DateParts::Hour; // a form shows "__" for hours that the user hasn't entered
    qsizetype length = 0;
    while (length < std::min(maxLength, text.size()) &&
           (isAsciiDigit(text[length]) || (canBeBlank && text[length] == u'_')))
        ++length;
    return text.left(length);
}

std::optional<DateParts> parseDateParts(const QString &text, const QString &mask)
{
    static const QString partLetters = QStringLiteral("YMDJNS"); // in the order of DateParts::Part
    std::array<QString, DateParts::Count> parts;
    QStringView remainingText = text;
    for (qsizetype position = 0; position < mask.size();) {
        const auto part = partLetters.indexOf(mask[position]);
        const bool isSeparator = part < 0;
        if (isSeparator) {
            if (remainingText.isEmpty() || isAsciiDigit(remainingText.front())) // any character except a digit will do
                return {};
            remainingText = remainingText.sliced(1);
            ++position;
        } else {
            const int maxLength = DateUtils::countEqualLetters(mask, position);
            const auto partText = readDatePart(remainingText, part, maxLength);
            parts[part] += partText;
            remainingText = remainingText.sliced(partText.size());
            position += maxLength;
        }
    }
    const bool hasOnlyTextAfterSpace = remainingText.isEmpty() || remainingText.front() == u' '; // such as a time
    if (!hasOnlyTextAfterSpace)
        return {};

    DateParts result;
    for (int i = 0; i < DateParts::Count; ++i) {
        const bool isBlank = i >= DateParts::Hour && parts[i] == u"__";
        if (parts[i].isEmpty() || isBlank)
            continue;
        bool isNumber; // false if only one digit is blank, as in "1_"
        result.numbers[i] = parts[i].toInt(&isNumber);
        if (!isNumber)
            return {};
    }
    if (parts[DateParts::Year].size() == 2) {
        int &year = *result.numbers[DateParts::Year];
        year += year < 70 ? 2000 : 1900;
    }
    return result;
}

QString DateFormatUtils::format(const QVariant &value, const QVariant &mask)
{
    return mask.typeId() == QMetaType::QString ? DateUtils::format(value, mask.toString()) : QString();
}

std::function<QString(const QVariant &)> DateLabelFunctionFactory::bind(const QByteArray &field)
{
    return [field](const QVariant &row) { return DateUtils::format(value(row, field)); };
}

QDateTime dateTimeAt(QDate day, QTime time)
{
    const QDateTime moment(day, time);
    if (moment.isValid())
        return moment;
    // The change to summer time skips this time of day. The result is an hour later.
    return day.startOfDay().addMSecs(time.msecsSinceStartOfDay());
}
