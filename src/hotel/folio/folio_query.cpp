#include "hotel/folio/folio_query.h"

#include "hotel/calls/sql.h"
#include "remote/service.h"

#include <QDateTime>

namespace {

struct Criterion
{
    const char *name;
    const char *condition; // SQL; "@" is replaced by the prefix for the table
    enum Type { Text, Number } type = Text;
};

constexpr Criterion supportedFolioLineCriteria[] = {
    {"hotelGroupId", "@hotel_group_id = ?", Criterion::Number},
    {"hotelId", "@hotel_id = ?", Criterion::Number},
    {"rmno", "@rmno = ?"},
    {"accnt", "@accnt = ?", Criterion::Number},
    {"grpAccnt", "@grp_accnt = ?", Criterion::Number},
    {"taCode", "@ta_code = ?"},
    {"taNo", "@ta_no = ?"},
    {"closeId", "@close_id = ?", Criterion::Number},
    {"createUser", "@create_user = ?"},
    {"cashier", "@cashier = ?", Criterion::Number},
    {"dateBegin", "@biz_date >= ?"},
    {"dateEnd", "@biz_date <= ?"},
    {"chargeBegin", "@charge >= ?", Criterion::Number},
    {"chargeEnd", "@charge <= ?", Criterion::Number},
    {"payBegin", "@pay >= ?", Criterion::Number},
    {"payEnd", "@pay <= ?", Criterion::Number},
    // Finds open lines if "isOpen" is 1, and settled ones if it is 0. In SQL, a comparison returns 1 or 0. Here, it is
    // 1 for open lines, because they have no `close_flag`.
    {"isOpen", "(coalesce(@close_flag, '') = '') = ?", Criterion::Number}};

constexpr Criterion supportedOutletBillCriteria[] = {{"outlet", "@pos_code = ?"},
                                                     {"payWay", "@pay_code = ?"},
                                                     {"day", "@biz_date = ?"},
                                                     {"dateBegin", "@biz_date >= ?"},
                                                     {"dateEnd", "@biz_date <= ?"},
                                                     {"menuNo", "@menu_no = ?"},
                                                     {"feeBegin", "@fee >= ?", Criterion::Number},
                                                     {"feeEnd", "@fee <= ?", Criterion::Number}};

// How a table stores dates: as text, such as "2024-01-15", or as the time at which the day begins.
enum class DateStorage { Text, StartOfDay };

template <size_t count>
QString buildSqlCondition(const Criterion (&supportedCriteria)[count], const QVariantMap &criteria,
                          const QString &table, DateStorage dateStorage)
{
    const auto columnPrefix = table.isEmpty() ? table : table + u'.';
    QStringList conditions{"1 = 1"}; // so that the condition is valid even without criteria
    for (const auto &[name, condition, type] : supportedCriteria) {
        auto value = criteria.value(QLatin1String(name));
        if (value.typeId() == QMetaType::QDateTime) {
            const auto time = value.toDateTime();
            value = dateStorage == DateStorage::Text ? QVariant(time.toString("yyyy-MM-dd"))
                                                     : QVariant(time.date().startOfDay());
        }
        if (value.isNull() || value.toString().trimmed().isEmpty())
            continue;
        if (value.typeId() == QMetaType::QString)
            value = value.toString().trimmed().normalized(QString::NormalizationForm_KC); // "８０１" becomes "801"
        if (type == Criterion::Number) {
            bool isValid = false;
            const double number = value.toDouble(&isValid);
            const QVariant null; // no line is equal to it
            value = isValid ? QVariant(number) : null;
        }
        conditions += bindSqlValues(QString::fromLatin1(condition).replace(u'@', columnPrefix), {value});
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
    return buildSqlCondition(supportedFolioLineCriteria, criteriaOfHotel, table, DateStorage::StartOfDay);
}

QString FolioQuery::folioLineTotalsSql(const QVariantMap &criteria)
{
    const auto selectFrom = [lineCondition = folioLinesSqlCondition(criteria)](const char *table) {
        return QStringLiteral("SELECT hotel_group_id, hotel_id, charge, pay, create_user, cashier, rmno, ta_no, accnt, "
                              "grp_accnt, biz_date, close_flag, ta_code, close_id FROM %1 WHERE %2")
            .arg(QLatin1String(table), lineCondition);
    };
    // The last condition only repeats the one in selectFrom(), and excludes no further lines.
    return "SELECT count(*) AS num, sum(a.charge) AS charge, sum(a.pay) AS pay FROM (" + selectFrom("account") +
           " UNION ALL " + selectFrom("account_history") + ") a WHERE " + folioLinesSqlCondition(criteria, "a");
}

QString FolioQuery::outletBillsSqlCondition(const QVariantMap &criteria)
{
    constexpr auto billTable = "pm"; // alias in the server's query for outlet bills
    return buildSqlCondition(supportedOutletBillCriteria, criteria, billTable, DateStorage::Text);
}
