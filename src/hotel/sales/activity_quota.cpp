#include "hotel/sales/activity_quota.h"

#include "base/date_utils.h"
#include "base/text/language.h"
#include "local/codes/code_lists.h"

namespace {

// The position of a value in the text that the server stores for a day.
struct SubstringRange
{
    int from, width;
};
// The columns between these aren't used by this program.
constexpr SubstringRange roomCountPosition{0, 8}, soldRoomCountPosition{8, 8}, openFlagPosition{16, 1},
    hasQuotaFlagPosition{53, 1};

// Returns a name such as "w0Num" for Sunday.
QString weekdayFieldName(int day, const char *suffix = "")
{
    return u'w' + QString::number(day) + QLatin1String(suffix);
}

QStringView readFixedWidthField(const QString &text, SubstringRange column)
{
    return QStringView(text).mid(column.from, column.width).trimmed();
}

// Returns a share of the rooms, rounded down. `share` is a text such as "0.29". Calculates with integers, because 100 *
// 0.29 as floating-point numbers is slightly less than 29.
int roomCountFromFraction(int rooms, const QString &share)
{
    constexpr qint64 millionths = 1'000'000;
    const double part = share.toDouble();
    return std::isfinite(part) ? int(qRound64(part * millionths) * rooms / millionths) : 0;
}

} // namespace

std::optional<QuotaDay> QuotaDay::parseServerText(const QString &text)
{
    if (readFixedWidthField(text, hasQuotaFlagPosition) != u'T')
        return {};
    const auto openText = readFixedWidthField(text, openFlagPosition);
    bool isRoomCountNumber = false, isSoldCountNumber = false;
    QuotaDay day{readFixedWidthField(text, roomCountPosition).toInt(&isRoomCountNumber),
                 readFixedWidthField(text, soldRoomCountPosition).toInt(&isSoldCountNumber), openText != u'F'};
    const bool isOpenFlagValid = openText == u'T' || openText == u'F';
    day.isServerTextValid = isRoomCountNumber && isSoldCountNumber && isOpenFlagValid;
    return day;
}

QString QuotaDay::toServerText() const
{
    QString text(hasQuotaFlagPosition.from + hasQuotaFlagPosition.width, u' ');
    const auto writeColumn = [&](SubstringRange column, const QString &value) {
        text.replace(column.from, column.width, value.leftJustified(column.width));
    };
    writeColumn(roomCountPosition, QString::number(rooms));
    writeColumn(soldRoomCountPosition, QString::number(soldRooms));
    writeColumn(openFlagPosition, isOpen ? "T" : "F");
    writeColumn(hasQuotaFlagPosition, "T");
    return text;
}

RoomQuotaLimits RoomQuotaLimits::forActivity(int rooms, const MarketActivity &activity)
{
    return {roomCountFromFraction(rooms, activity.hotelLowerLimitPer),
            roomCountFromFraction(rooms, activity.hotelUpperLimitPer)};
}

std::optional<QList<QDate>> parseQuotaDates(const QString &text)
{
    QList<QDate> dates;
    for (const auto &piece : text.split(u'|')) {
        const auto date = DateUtils::parseDateString(piece.trimmed());
        if (!date.isValid())
            return {};
        dates << date.date();
    }
    return dates;
}

QString QuotaFormData::encodePriceRule(const QVariant &row, const QByteArray &operationField,
                                       const QByteArray &factorField)
{
    const auto ruleText = value(row, operationField).toString() + u'|' + value(row, factorField).toString();
    const bool areBothEmpty = ruleText == u"|";
    return areBothEmpty ? QString() : ruleText;
}

QVariantMap QuotaFormData::weekdayValuesFromQuota(const QVariant &quota)
{
    auto days = toMap(quota);
    for (int day = 0; day < 7; ++day)
        days[weekdayFieldName(day)] =
            encodePriceRule(quota, weekdayFieldName(day).toLatin1(), weekdayFieldName(day, "Value").toLatin1());
    return days;
}

QVariantList QuotaFormData::toRecords(const QByteArray &begin, const QByteArray &end) const
{
    QVariantMap record;
    for (int day = 0; day < 7; ++day) {
        const auto rooms = weekdayQuotaValues[weekdayFieldName(day, "Num")].toString();
        if (rooms.isEmpty())
            continue;
        // If there is no price rule, its two fields must contain empty texts. If they were null, the weekday would have
        // no quota.
        const auto rule = weekdayQuotaValues[weekdayFieldName(day)].toString(); // such as "*|0.9"
        const auto ruleParts = (rule + u'|').split(u'|'); // the additional "|" gives an empty rule two parts, too
        record.insert({{weekdayFieldName(day), ruleParts[0]},
                       {weekdayFieldName(day, "Value"), ruleParts[1]},
                       {weekdayFieldName(day, "Num"), rooms},
                       {weekdayFieldName(day, "Open"), weekdayQuotaValues[weekdayFieldName(day, "Open")]}});
    }
    QVariantList records;
    if (record.isEmpty())
        return records;
    record["rmtypes"] = rmtypes;
    for (const auto &[first, last] : periods) {
        record.insert({{begin, first.startOfDay()}, {end, last.startOfDay()}});
        records << record;
    }
    return records;
}

QString quotaTextForWeekday(const QVariant &quota, int day)
{
    const auto weekdayText = [&](const char *suffix) {
        return value(quota, weekdayFieldName(day, suffix).toLatin1()).toString().trimmed();
    };
    if (weekdayText("Num").isEmpty())
        return {};
    const auto rule = weekdayText("") + weekdayText("Value");
    constexpr auto openLabel = "dax_openit", closedLabel = "dax_closeit"; // "Open: " and "Closed: "
    const auto rooms = Language::text(weekdayText("Open") == u'T' ? openLabel : closedLabel) + weekdayText("Num");
    return rule.isEmpty() ? rooms : rule + u'\n' + rooms;
}

// Returns a row for the group of `activity`, the group's first promotion. The row has no children yet.
static QVariantMap createPromotionGroupRow(const QVariant &activity)
{
    const auto group = value(activity, "codeGroup").toString();
    QVariantMap row{{"codeGroup", group}};
    if (const auto code = LocalDBUtil::getCodeBaseByKeyCode("mktact_group", group))
        row.insert({{"descript", code->descript}, {"descriptEn", code->descriptEn}});
    for (const auto *field : {"beginDatetime", "endDatetime", "hotelLowerLimitPer", "hotelUpperLimitPer"})
        row[field] = value(activity, field);
    return row;
}

QVariantList groupPromotionsIntoTree(const QVariantList &activities)
{
    QVariantList tree;
    QHash<QString, qsizetype> groupRowIndexes;
    for (const auto &activity : activities) {
        const auto group = value(activity, "codeGroup").toString();
        if (group.isEmpty()) {
            tree << activity;
            continue;
        }
        if (!groupRowIndexes.contains(group)) {
            groupRowIndexes[group] = tree.size();
            tree << createPromotionGroupRow(activity);
        }
        auto row = tree[groupRowIndexes[group]].toMap(); // a copy, which replaces the row in the tree below
        row["children"] = row["children"].toList() << activity;
        // The group begins with its first promotion and ends with its last one.
        row["beginDatetime"] =
            std::min(row["beginDatetime"].toDateTime(), value(activity, "beginDatetime").toDateTime());
        row["endDatetime"] = std::max(row["endDatetime"].toDateTime(), value(activity, "endDatetime").toDateTime());
        tree[groupRowIndexes[group]] = row;
    }
    return tree;
}
