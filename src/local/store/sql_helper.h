#pragma once

#include "local/store/database.h"

// A statement that is put together piece by piece, with the values for its places:
//     BaseDaoImpl::findShWithClass<CodeBase>(
//         SQLHelper("SELECT * FROM CodeBase WHERE hotelId = ?").insertValue(7).appendInSql(" AND code", codes));
class SQLHelper
{
public:
    explicit SQLHelper(const QString &sql = {})
        : text(sql)
    {}

    SQLHelper &appendSql(const QString &sql);
    SQLHelper &insertValue(const QVariant &value);
    // " AND code" and two values make " AND code IN(?,?) "; " OR code = ?" makes " and ( 1=2 OR code = ? OR code = ?)
    // ". Without values they restrict nothing, and the statement can't be used to change rows.
    SQLHelper &appendInSql(const QString &column, const QVariantList &list);
    SQLHelper &appendOrSql(const QString &condition, const QVariantList &list);
    SQLHelper &clear() { return *this = SQLHelper(); }

    const QString &sql() const { return text; }
    void setSql(const QString &sql);
    const QVariantList &values() const { return bound; }
    bool isUnrestricted() const { return unrestricted; }

    // -1 stands for all rows, and for none to skip.
    int maxResults() const { return count; }
    void setMaxResults(int rows) { count = rows < -1 ? count : rows; }
    int firstResult() const { return first; }
    void setFirstResult(int row) { first = row < -1 ? first : row; }
    QString getSQL() const;

    bool nesting = false; // whether the count is taken around the statement
    QString getCountSQL() const;

private:
    QString text;
    QVariantList bound;
    int first = -1, count = -1;
    bool unrestricted = false;
};

// Runs such statements on the main database.
namespace BaseDaoImpl {
QList<QVariantMap> findSh(const SQLHelper &query);
int countSh(const SQLHelper &query);
int bulkUpdateSh(const SQLHelper &query);
template <IsRecord T>
QList<T> findShWithClass(const SQLHelper &query)
{
    Database::getInstance().loadClass<T>();
    return Database::getInstance().find<T>(query.getSQL(), query.values());
}
// A query that was written for the server's database, whose names are like_this.
QList<QVariantMap> findByNativeSQL(const QString &sql);
} // namespace BaseDaoImpl
