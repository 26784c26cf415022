#include "hotel/room/availability.h"

#include "base/record.h"
#include "base/text/language.h"

QVariantList Availability::buildRows(const QVariantList &answer, const QDate &start)
{
    static constexpr std::pair<const char *, const char *> parts[] = {{"free", nullptr},
                                                                      {"total", "availability_total"},
                                                                      {"sold", "availability_sold"},
                                                                      {"blocked", "availability_blocked"},
                                                                      {"over", "availability_over"}};
    struct Line
    {
        QVariant type{};
        int counts[std::size(parts)][dayCount] = {};
    };
    QStringList rmtypes;
    QHash<QString, Line> lines;
    Line hotelTotal;
    for (const auto &row : answer) {
        const auto day = start.daysTo(value(row, "date").toDate());
        if (day < 0 || day >= dayCount)
            continue;
        const auto code = value(row, "rmtype").toString();
        if (!lines.contains(code))
            rmtypes << code;
        auto &line = lines[code];
        line.type = row;
        for (size_t part = 0; part < std::size(parts); ++part) {
            const int count = value(row, parts[part].first).toInt();
            line.counts[part][day] += count;
            hotelTotal.counts[part][day] += count;
        }
    }
    const auto toRow = [](const Line &line, size_t part, const QString &id) {
        QVariantMap row{{"id", id}};
        for (int day = 0; day < dayCount; ++day)
            row.insert("day" + QString::number(day), line.counts[part][day]);
        return row;
    };
    const auto toTreeRow = [&](const Line &line, const QString &id, const QVariantMap &names) {
        auto row = toRow(line, 0, id);
        row.insert(names);
        QVariantList children;
        for (size_t part = 1; part < std::size(parts); ++part) {
            auto child = toRow(line, part, id + QString::number(part));
            child["descript"] = child["descriptEn"] = Language::text(parts[part].second);
            children << child;
        }
        row["children"] = children;
        return QVariant(row);
    };
    QVariantList rows;
    for (const auto &code : std::as_const(rmtypes)) {
        const auto &line = lines[code];
        rows << toTreeRow(line, code,
                          {{"descript", value(line.type, "descript")}, {"descriptEn", value(line.type, "descriptEn")}});
    }
    const auto hotelName = Language::text("availability_house");
    if (!rows.isEmpty())
        rows << toTreeRow(hotelTotal, QStringLiteral("*"), {{"descript", hotelName}, {"descriptEn", hotelName}});
    return rows;
}

QDate Availability::shiftStartByWeeks(const QDate &start, int weeks, const QDate &today)
{
    return std::max(start.addDays(7 * weeks), today);
}
