#include "hotel/folio/folio_query.h"

#include "hotel/calls/sql.h"
#include "remote/service.h"

#include <QDateTime>

namespace {

struct Criterion
{
    const char *name;
    const char *test; // SQL; "@" is replaced by the prefix for the table
    bool isNumber = false;
};

constexpr Criterion supportedFolioLineCriteria[] = {{"hotelGroupId", "@hotel_group_id = ?", true},
                                                    {"hotelId", "@hotel_id = ?", true},
                                                    {"rmno", "@rmno = ?"},
                                                    {"accnt", "@accnt = ?", true},
                                                    {"grpAccnt", "@grp_accnt = ?", true},
                                                    {"taCode", "@ta_code = ?"},
                                                    {"taNo", "@ta_no = ?"},
                                                    {"closeId", "@close_id = ?", true},
                                                    {"createUser", "@create_user = ?"},
                                                    {"cashier", "@cashier = ?", true},
                                                    {"dateBegin", "@biz_date >= ?"},
                                                    {"dateEnd", "@biz_date <= ?"},
                                                    {"chargeBegin", "@charge >= ?", true},
                                                    {"chargeEnd", "@charge <= ?", true},
                                                    {"payBegin", "@pay >= ?", true},
                                                    {"payEnd", "@pay <= ?", true},
                                                    {"isOpen", "(coalesce(@close_flag, '') = '') = ?", true}};

constexpr Criterion supportedOutletBillCriteria[] = {{"outlet", "@pos_code = ?"},     {"payWay", "@pay_code = ?"},
                                                     {"day", "@biz_date = ?"},        {"dateBegin", "@biz_date >= ?"},
                                                     {"dateEnd", "@biz_date <= ?"},   {"menuNo", "@menu_no = ?"},
                                                     {"feeBegin", "@fee >= ?", true}, {"feeEnd", "@fee <= ?", true}};

template <size_t count>
QString buildSqlCondition(const Criterion (&supportedCriteria)[count], const QVariantMap &criteria,
                          const QString &table)
{
    QStringList conditions{"1 = 1"};
    for (const auto &[name, test, isNumber] : supportedCriteria) {
        auto value = criteria.value(QLatin1String(name));
        // The point-of-sale system stores dates as text, but the accounts of guests store the time at which the day
        // begins.
        if (const auto day = value.toDateTime(); value.typeId() == QMetaType::QDateTime)
            value = table == u"pm" ? QVariant(day.toString("yyyy-MM-dd")) : QVariant(day.date().startOfDay());
        if (value.isNull() || value.toString().trimmed().isEmpty())
            continue;
        if (value.typeId() == QMetaType::QString)
            value = value.toString().trimmed().normalized(QString::NormalizationForm_KC);
        if (isNumber) {
            bool isValid = false;
            const double number = value.toDouble(&isValid);
            // If the text isn't a number, compares with null, so that no line matches.
            value = isValid ? QVariant(number) : QVariant();
        }
        conditions +=
            bindSqlValues(QString::fromLatin1(test).replace(u'@', table.isEmpty() ? table : table + u'.'), {value});
    }
    return conditions.join(" AND ");
}

} // namespace

QString FolioQuery::folioLinesSqlCondition(const QVariantMap &criteria, const QString &table)
{
    // All hotels of the group use the same tables, so the lines are limited to this hotel.
    const HotelIds hotel;
    auto criteriaOfHotel = criteria;
    criteriaOfHotel.insert({{"hotelGroupId", hotel.group.toDouble()}, {"hotelId", hotel.hotel.toDouble()}});
    return buildSqlCondition(supportedFolioLineCriteria, criteriaOfHotel, table);
}

QString FolioQuery::folioLineTotalsSql(const QVariantMap &criteria)
{
    const auto selectFrom = [lineCondition = folioLinesSqlCondition(criteria)](const char *table) {
        return QStringLiteral("SELECT hotel_group_id, hotel_id, charge, pay, create_user, cashier, rmno, ta_no, accnt, "
                              "grp_accnt, biz_date, close_flag, ta_code, close_id FROM %1 WHERE %2")
            .arg(QLatin1String(table), lineCondition);
    };
    return "SELECT count(*) AS num, sum(a.charge) AS charge, sum(a.pay) AS pay FROM (" + selectFrom("account") +
           " UNION ALL " + selectFrom("account_history") + ") a WHERE " + folioLinesSqlCondition(criteria, "a");
}

QString FolioQuery::outletBillsSqlCondition(const QVariantMap &criteria)
{
    return buildSqlCondition(supportedOutletBillCriteria, criteria, "pm");
}
