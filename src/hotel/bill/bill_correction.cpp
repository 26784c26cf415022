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

QVariantList billLinesFromServerRows(const QString &list, const QVariantList &rows)
{
    QVariantList lines;
    for (const auto &row : rows) {
        const auto cells = row.toList();
        const auto cellValue = [&cells](int i) { return cells.value(i); };
        const auto amountInCell = [&](int i) { return QVariant::fromValue(Money(cellValue(i).toDouble())); };
        lines << (hasDetailColumns(list)
                      ? QVariantMap{{"date", cellValue(1)},
                                    {"code", cellValue(2)},
                                    {"text", cellValue(3)},
                                    {"time", cellValue(4)},
                                    {"charge", amountInCell(5)},
                                    {"pay", amountInCell(6)}}
                      : QVariantMap{{"code", cellValue(0)}, {"charge", amountInCell(1)}, {"pay", amountInCell(2)}});
    }
    for (int i = 0; i < lines.size(); ++i) {
        auto line = lines[i].toMap();
        line["id"] = i + 1;
        lines[i] = line;
    }
    return lines;
}

QVariantMap createEmptyBillLine(const QString &list)
{
    const auto zero = QVariant::fromValue(Money(0));
    QVariantMap line{{"charge", zero}, {"pay", zero}};
    if (hasDetailColumns(list) && list != u"resBill")
        line.insert({{"date", DateUtils::serverTime()}, {"time", DateUtils::serverTime()}});
    return line;
}

ChargeAndPaymentSums sumLines(const QVariantList &lines)
{
    ChargeAndPaymentSums sums;
    for (const auto &row : lines) {
        const auto line = row.toMap();
        sums.charge += Money(line["charge"].toDouble());
        sums.pay += Money(line["pay"].toDouble());
    }
    return sums;
}

} // namespace BillCorrection
