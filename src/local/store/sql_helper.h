#pragma once

#include "local/store/database.h"

// Builds an SQL statement step by step, together with the values for its "?" placeholders:
//     BaseDaoImpl::findShWithClass<CodeBase>(
//         SQLHelper("SELECT * FROM CodeBase WHERE hotelId = ?").insertValue(7).appendInSql(" AND code", codes));
class SQLHelper
{
public:
    explicit SQLHelper(const QString &sql = {})
        : text(sql)
    {}

    SQLHelper &appendSql(const QString &sql);
    SQLHelper &insertValue(const QVariant &value); // adds the value for the next "?"
    // The next two functions append a condition for a list of values, or none if the list is empty. Without this
    // condition, an update would change all rows, so bulkUpdateSh() then does nothing.
    //
    // With two values, appendInSql(" AND code", list) appends " AND code IN(?,?) ".
    SQLHelper &appendInSql(const QString &andColumn, const QVariantList &list);
    // With two values, appendOrSql(" OR code = ?", list) appends " and ( 1=2 OR code = ? OR code = ?) ".
    SQLHelper &appendOrSql(const QString &condition, const QVariantList &list);
    SQLHelper &clear() { return *this = SQLHelper(); }

    const QString &sql() const { return text; }
    void setSql(const QString &sql); // also removes the values, but keeps the limit and the offset
    const QVariantList &values() const { return boundValues; }
    bool hasOmittedCondition() const { return wasConditionOmitted; }

    // -1 means no limit or no offset. Smaller values are ignored.
    int maxResults() const { return limit; }
    void setMaxResults(int rows)
    {
        if (rows >= -1)
            limit = rows;
    }
    int firstResult() const { return offset; }
    void setFirstResult(int row)
    {
        if (row >= -1)
            offset = row;
    }
    QString getSQL() const; // returns sql() with the limit and the offset

    // If true, getCountSQL() returns a statement that counts the rows. Otherwise, it returns the statement itself.
    bool nesting = false;
    QString getCountSQL() const;

private:
    QString text;
    QVariantList boundValues;
    int offset = -1, limit = -1;
    bool wasConditionOmitted = false;
};

// These functions run statements on the main database. "Sh" in a name means that the argument is an SQLHelper.
namespace BaseDaoImpl {
QList<QVariantMap> findSh(const SQLHelper &query);
int countSh(const SQLHelper &query);      // returns the first value of the first row
int bulkUpdateSh(const SQLHelper &query); // returns the number of changed rows
template <IsRecord T>
QList<T> findShWithClass(const SQLHelper &query)
{
    Database::getInstance().loadClass<T>();
    return Database::getInstance().find<T>(query.getSQL(), query.values());
}
// Runs a query that was written for the server's database. Its column names, such as "rate_code", are converted to
// those of the local tables, such as "rateCode".
QList<QVariantMap> findByNativeSQL(const QString &sql);
} // namespace BaseDaoImpl
