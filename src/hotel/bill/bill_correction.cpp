#include "hotel/bill/bill_correction.h"

#include "base/date_utils.h"

namespace BillCorrection {

static bool hasDetailColumns(const QString &list)
{
    return list == u"checkoutBill" || list == u"checkOutBillHis" || list == u"resBill";
}

QString linesSql(QString listSql, const QString &condition)
{
    if (listSql.isEmpty() || condition.isEmpty())
        return {};
    return listSql.section(QStringLiteral("UNION"), 0, 0).replace(QStringLiteral("1=1"), condition);
}

QVariantList parseLines(const QString &list, const QVariantList &rows)
{
    QVariantList lines;
    for (const auto &row : rows) {
        const auto cells = row.toList();
        const auto cell = [&cells](int i) { return cells.value(i); };
        const auto amount = [&](int i) { return QVariant::fromValue(Money(cell(i).toDouble())); };
        lines << (hasDetailColumns(list) ? QVariantMap{{"date", cell(1)},
                                                       {"code", cell(2)},
                                                       {"text", cell(3)},
                                                       {"time", cell(4)},
                                                       {"charge", amount(5)},
                                                       {"pay", amount(6)}}
                                         : QVariantMap{{"code", cell(0)}, {"charge", amount(1)}, {"pay", amount(2)}});
    }
    for (int i = 0; i < lines.size(); ++i) {
        auto line = lines[i].toMap();
        line["id"] = i + 1;
        lines[i] = line;
    }
    return lines;
}

QVariantMap newLine(const QString &list)
{
    const auto zero = QVariant::fromValue(Money(0));
    QVariantMap line{{"charge", zero}, {"pay", zero}};
    if (hasDetailColumns(list) && list != u"resBill")
        line.insert({{"date", DateUtils::serverTime()}, {"time", DateUtils::serverTime()}});
    return line;
}

Sums sumLines(const QVariantList &lines)
{
    Sums sums;
    for (const auto &row : lines) {
        const auto line = row.toMap();
        sums.charge += Money(line["charge"].toDouble());
        sums.pay += Money(line["pay"].toDouble());
    }
    return sums;
}

} // namespace BillCorrection
