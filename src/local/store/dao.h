#pragma once

#include "local/store/database.h"

// A statement's text with the values for its places.
class SQLHelper
{
public:
    explicit SQLHelper(const QString &sql = {})
        : text(sql)
    {}

    SQLHelper &appendSql(const QString &sql);
    SQLHelper &insertValue(const QVariant &value);
    // " and code" and two values make " and code IN(?,?) "; " or code = ?" makes " and ( 1=2 or code = ? or code = ?)
    // ". Without values they restrict nothing, and the statement can't be used to change rows.
    SQLHelper &appendInSql(const QString &column, const QVariantList &list);
    SQLHelper &appendOrSql(const QString &condition, const QVariantList &list);
    void clear() { *this = SQLHelper(); }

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

// Records and statements on the main database.
class BaseDaoImpl
{
    Database &database = Database::getInstance();

public:
    template <IsRecord T>
    std::optional<T> get(Num id)
    {
        return database.get<T>(id);
    }
    template <IsRecord T>
    QList<T> findAll()
    {
        return database.select<T>();
    }
    template <IsRecord T>
    int save(T &record)
    {
        return database.save(record);
    }
    template <IsRecord T>
    int update(const T &record)
    {
        return database.update(record);
    }
    template <IsRecord T>
    int saveOrupdate(T &record)
    {
        return database.saveOrUpdate(record);
    }
    template <IsRecord T>
    int del(const T &record)
    {
        return database.remove(record);
    }
    template <IsRecord T>
    void dropTable()
    {
        database.drop(RecordType::of<T>());
    }

    QList<QVariantMap> find(const QString &sql, const QVariantList &values = {}) { return database.rows(sql, values); }
    int bulkUpdate(const QString &sql, const QVariantList &values = {}) { return database.execute(sql, values); }
    int count(const QString &sql, const QVariantList &values = {}) { return database.value(sql, values).toInt(); }
    QList<QVariantMap> findSh(const SQLHelper &query) { return find(query.getSQL(), query.values()); }
    int bulkUpdateSh(const SQLHelper &query)
    {
        return query.isUnrestricted() ? 0 : bulkUpdate(query.getSQL(), query.values());
    }
    int countSh(const SQLHelper &query) { return count(query.getSQL(), query.values()); }
    template <IsRecord T>
    QList<T> findShWithClass(const SQLHelper &query)
    {
        database.loadClass<T>();
        return database.find<T>(query.getSQL(), query.values());
    }
    // Runs a query that was written for the server's database, whose names are like_this.
    QList<QVariantMap> findByNativeSQL(const QString &sql);

    void begin() { database.execute("BEGIN"); }
    void commit() { database.execute("COMMIT"); }
    void rollback() { database.execute("ROLLBACK"); }
};
using IBaseDao = BaseDaoImpl;

// Records and statements on the other files, by name or path.
namespace SrcDataUtil {
// Answers the new id, or the number of rows changed.
template <IsRecord T>
int save(T &record, const QString &file)
{
    const bool known = value(record, "id").toLongLong() > 0;
    const int changed = Database::of(file).saveOrUpdate(record);
    return known ? changed : value(record, "id").toInt();
}
template <IsRecord T>
QList<T> findAll(const QString &file)
{
    return Database::of(file).select<T>();
}
template <IsRecord T>
int remove(const T &record, const QString &file)
{
    return Database::of(file).remove(record);
}
template <IsRecord T>
QList<T> findNativeSQL(const QString &sql, const QString &file, const QVariantList &values = {})
{
    Database::of(file).loadClass<T>();
    return Database::of(file).find<T>(sql, values);
}
inline bool updateSql(const QString &sql, const QString &file, const QVariantList &values = {})
{
    return Database::of(file).execute(sql, values) > 0;
}
} // namespace SrcDataUtil
