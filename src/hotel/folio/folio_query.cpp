#include "hotel/folio/folio_query.h"

#include "hotel/calls/sql.h"
#include "remote/service.h"

#include <QDateTime>

namespace {

struct Criterion
{
    const char *name;
    const char *test; // "@" stands for the table
    bool isNumber = false;
};

constexpr Criterion lineCriteria[] = {{"hotelGroupId", "@hotel_group_id = ?", true},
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

constexpr Criterion billCriteria[] = {{"outlet", "@pos_code = ?"},     {"payWay", "@pay_code = ?"},
                                      {"day", "@biz_date = ?"},        {"dateBegin", "@biz_date >= ?"},
                                      {"dateEnd", "@biz_date <= ?"},   {"menuNo", "@menu_no = ?"},
                                      {"feeBegin", "@fee >= ?", true}, {"feeEnd", "@fee <= ?", true}};

template <size_t count>
QString buildCondition(const Criterion (&questions)[count], const QVariantMap &asked, const QString &table)
{
    QStringList tests{"1 = 1"};
    for (const auto &[name, test, isNumber] : questions) {
        auto value = asked.value(QLatin1String(name));
        // The point of sale keeps days, the folios the moment when one begins.
        if (const auto day = value.toDateTime(); value.typeId() == QMetaType::QDateTime)
            value = table == u"pm" ? QVariant(day.toString("yyyy-MM-dd")) : QVariant(day.date().startOfDay());
        if (value.isNull() || value.toString().trimmed().isEmpty())
            continue;
        if (value.typeId() == QMetaType::QString)
            value = value.toString().trimmed().normalized(QString::NormalizationForm_KC);
        if (isNumber) {
            bool isRight = false;
            const double number = value.toDouble(&isRight);
            value = isRight ? QVariant(number) : QVariant(); // which nothing equals
        }
        tests +=
            bindSqlValues(QString::fromLatin1(test).replace(u'@', table.isEmpty() ? table : table + u'.'), {value});
    }
    return tests.join(" AND ");
}

} // namespace

QString FolioQuery::condition(const QVariantMap &asked, const QString &table)
{
    // The hotels of a group share their tables.
    const HotelIds here;
    auto ours = asked;
    ours.insert({{"hotelGroupId", here.group.toDouble()}, {"hotelId", here.hotel.toDouble()}});
    return buildCondition(lineCriteria, ours, table);
}

QString FolioQuery::sums(const QVariantMap &asked)
{
    const auto from = [inner = condition(asked)](const char *table) {
        return QStringLiteral("SELECT hotel_group_id, hotel_id, charge, pay, create_user, cashier, rmno, ta_no, accnt, "
                              "grp_accnt, biz_date, close_flag, ta_code, close_id FROM %1 WHERE %2")
            .arg(QLatin1String(table), inner);
    };
    return "SELECT count(*) AS num, sum(a.charge) AS charge, sum(a.pay) AS pay FROM (" + from("account") +
           " UNION ALL " + from("account_history") + ") a WHERE " + condition(asked, "a");
}

QString FolioQuery::outletBillCondition(const QVariantMap &asked) { return buildCondition(billCriteria, asked, "pm"); }
