#include "hotel/folio/vouchers.h"

#include "base/date_utils.h"
#include "base/record.h"
#include "hotel/calls/sql.h"
#include "hotel/folio/folio.h"
#include "hotel/folio/folio_service.h"
#include "hotel/staff/session.h"

namespace {

using Vouchers::RowsCallback;

// Queries rows with an SQL statement and converts them to maps. `fields` are the keys for its columns, in the same
// order. The first two values of the statement are the ids of the hotel, and `values` are the others. `convertRow` can
// change each map.
void queryRows(const QStringList &fields, QStringView statement, const QVariantList &values, const RowsCallback &found,
               const std::function<QVariantMap(QVariantMap)> &convertRow = {})
{
    const auto passAsMaps = [=](const QVariantList &lists) {
        QVariantList rows;
        for (const auto &list : lists) {
            const auto columns = list.toList();
            QVariantMap row;
            for (int i = 0; i < fields.size(); ++i)
                row[fields[i]] = columns.value(i);
            rows << (convertRow ? convertRow(row) : row);
        }
        found(rows);
    };
    const HotelIds hotel;
    const auto allValues = QVariantList{QVariant::fromValue(hotel.group), QVariant::fromValue(hotel.hotel)} + values;
    // In spite of its name, listByCode() runs any SQL statement. The server expects the statement in `accnt`.
    AccountDto request;
    request.accnt = bindSqlValues(statement, allValues);
    AccountSubFacadeService::listByCode(request, {UserManager::sessionContext(), passAsMaps});
}

QString amountText(double amount) { return QString::number(amount, 'f', 2); }

} // namespace

void Vouchers::fetchVoucherKinds(bool onlyInUse, const RowsCallback &found)
{
    const QStringList fields{"code", "descript", "bsClass", "bsNo", "isHalt", "id", "descriptEn", "listOrder"};
    auto statement =
        QStringLiteral("select code, descript, bs_class, bs_no, is_halt, id, descript_en, list_order from bursar_code "
                       "where hotel_group_id = ? and hotel_id = ?");
    if (onlyInUse)
        statement += " and is_halt = 'F'";
    queryRows(fields, statement, {}, found);
}

void Vouchers::fetchVoucherLineDefinitions(const QString &voucherCode, const RowsCallback &found)
{
    queryRows(
        {"id", "remark", "bsItem", "dc", "dataSrc", "dataClesses", "isHalt", "listOrder", "bsCode"},
        u"select id, remark, bs_item, dc, data_src, data_clesses, is_halt, list_order, bs_code from bursar_def where "
        u"hotel_group_id = ? and hotel_id = ? and bs_code = ? order by id",
        {voucherCode}, found);
}

void Vouchers::fetchLedgerAccounts(const RowsCallback &found)
{
    queryRows(
        {"id", "code", "kind", "descript", "descriptEn", "isHalt", "listOrder", "dataSrc", "dataClesses"},
        u"select id, code, kind, descript, descript_en, is_halt, list_order, data_src, data_clesses from bursar_item "
        u"where hotel_group_id = ? "
        u"and hotel_id = ? order by code",
        {}, found);
}

void Vouchers::fetchVoucherEntries(const QVariant &voucher, const QDateTime &from, const QDateTime &to,
                                   const RowsCallback &found)
{
    const auto code = value(voucher, "code"), number = value(voucher, "bsNo");
    const auto addVoucherAndAmounts = [code, number](QVariantMap row) {
        const bool isDebit = row["side"] == QVariant("J"); // "J" (jie) is debit, "D" (dai) is credit
        const auto amount = row["amount"].toDouble();
        row.insert({{"code", code},
                    {"number", number},
                    {"charge", amountText(isDebit ? amount : 0)},
                    {"pay", amountText(isDebit ? 0 : amount)}});
        return row;
    };
    queryRows(
        {"id", "remark", "kind", "item", "descript", "side", "amount", "descriptEn", "bizDate"},
        u"select h.id, h.remark, i.kind, h.bs_item, i.descript, case when h.dc = '借' then 'J' else 'D' end, h.amount, "
        u"i.descript_en, h.biz_date from bursar_out_history h, bursar_item i where h.hotel_group_id = ? and h.hotel_id "
        u"= ? and i.hotel_group_id = h.hotel_group_id and i.hotel_id = h.hotel_id and i.code = h.bs_item and h.bs_code "
        u"= ? and h.biz_date >= ? and h.biz_date < ? and h.amount <> 0 order by h.id, h.remark, h.amount",
        {code, from.date().startOfDay(), to.date().addDays(1).startOfDay()}, found, addVoucherAndAmounts);
}

QString Vouchers::toTabSeparatedText(const QVariantList &entries)
{
    // Names of the columns, and the fields of an entry that they contain. "jie" means debit, and "dai" credit.
    static constexpr std::pair<const char *, const char *> columns[] = {
        {"date", "bizDate"},   {"code", "code"},  {"vno", "number"}, {"vkind", "kind"},
        {"vremark", "remark"}, {"vcode", "item"}, {"jie", "charge"}, {"dai", "pay"}};
    QStringList columnNames, lines;
    for (const auto &[name, field] : columns)
        columnNames << name;
    lines << columnNames.join(u'\t');
    for (const auto &entry : entries) {
        QStringList cells;
        for (const auto &[name, field] : columns) {
            const auto cell = value(entry, field);
            // The mask consists of DateUtils' own letters, not of Qt's.
            cells << (cell.typeId() == QMetaType::QDateTime ? DateUtils::format(cell, "YYYY-MM-DD")
                                                            : cell.toString().simplified());
        }
        lines << cells.join(u'\t');
    }
    return lines.join(QStringLiteral("\r\n")) + QStringLiteral("\r\n");
}
