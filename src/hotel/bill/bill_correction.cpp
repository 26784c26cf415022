#include "hotel/bill/bill_correction.h"

#include "base/date_utils.h"

namespace BillCorrection {

// Codes of the server's lists with the lines of bills.
static constexpr QLatin1String checkOutBillList{"checkoutBill"}, archivedCheckOutBillList{"checkOutBillHis"},
    reservationBillList{"resBill"};

// Whether the lines contain a date, a time and a text. The lines of other lists only have a code and two amounts.
static bool hasDetailColumns(const QString &list)
{
    return list == checkOutBillList || list == archivedCheckOutBillList || list == reservationBillList;
}

QString linesSql(QString listSql, const QString &condition)
{
    if (listSql.isEmpty() || condition.isEmpty())
        return {};
    const auto firstSelect = listSql.section(QStringLiteral("UNION"), 0, 0);
    const auto conditionPlaceholder = QStringLiteral("1=1"); // as in "SELECT ... WHERE 1=1"
    return QString(firstSelect).replace(conditionPlaceholder, condition);
}

QVariantList billLinesFromServerRows(const QString &list, const QVariantList &rows)
{
    QVariantList lines;
    for (const auto &row : rows) {
        const auto cells = row.toList();
        const auto amountInCell = [&](int index) { return QVariant::fromValue(Money(cells.value(index).toDouble())); };
        QVariantMap line{{"id", int(lines.size()) + 1}}; // identifies the line in the form
        if (hasDetailColumns(list))                      // the first column isn't shown
            line.insert({{"date", cells.value(1)},
                         {"code", cells.value(2)},
                         {"text", cells.value(3)},
                         {"time", cells.value(4)},
                         {"charge", amountInCell(5)},
                         {"pay", amountInCell(6)}});
        else
            line.insert({{"code", cells.value(0)}, {"charge", amountInCell(1)}, {"pay", amountInCell(2)}});
        lines << line;
    }
    return lines;
}

QVariantMap createEmptyBillLine(const QString &list)
{
    const auto zero = QVariant::fromValue(Money(0));
    QVariantMap line{{"charge", zero}, {"pay", zero}};
    const bool startsWithCurrentTime = list == checkOutBillList || list == archivedCheckOutBillList;
    if (startsWithCurrentTime)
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
