#pragma once

#include "base/record.h"

#include <QCache>
#include <map>

struct sqlite3;
struct sqlite3_stmt;

// An SQLite file with a table per record type.
//
// If a statement fails, the function that has run it returns an empty result, and the uncaught-error handler reports
// the error. In runStatementsUntilError() and runInTransaction(), the error isn't reported. Instead, all further
// statements are skipped, and these two functions return the error.
//
// A record type describes its table in Q_CLASSINFO lines: ("index_1", "hotelId,code") creates an index, ("id", "auto")
// lets the database assign the ids, and ("file", "RegisterHotel.db") selects another file than the main one.
class Database
{
public:
    explicit Database(const QString &path);
    ~Database();
    Q_DISABLE_COPY_MOVE(Database)

    // Returns the database with the hotel's codes and options, by default "Ostrel.db". This function and of() may only
    // be called in the main thread. Other threads must create their own Database object.
    static Database &getInstance();
    static void setMainFile(const QString &file);
    // Accepts a path, or a name in the database folder.
    static Database &of(const QString &nameOrPath);
    template <IsRecord T>
    static Database &of()
    {
        const auto file = RecordType::of<T>().qtClassInfoValue("file");
        return file.isEmpty() ? getInstance() : of(QString::fromLatin1(file));
    }
    const QString path;

    // Returns the rows of a query. `values` replace the "?" in the statement, in this order.
    QList<QVariantMap> queryRows(const QString &sql, const QVariantList &values = {});
    // Returns the first column of the first row.
    QVariant value(const QString &sql, const QVariantList &values = {});
    // Returns the rows of a query as records. Each column is stored in the field of the same name.
    template <IsRecord T>
    QList<T> find(const QString &sql, const QVariantList &values = {})
    {
        QList<T> list;
        readRecords(RecordType::of<T>(), sql, values, [&list]() -> void * { return &list.emplaceBack(); });
        return list;
    }
    // Returns the number of changed rows, like all functions below that return an int.
    int execute(const QString &sql, const QVariantList &values = {});

    // Calls `work`. If one of its statements fails, skips all further ones and returns the error.
    QString runStatementsUntilError(const std::function<void()> &work);
    // Like runStatementsUntilError(), but undoes all changes after an error.
    QString runInTransaction(const std::function<void()> &work);

    // Creates the table for a record type, or adds missing columns. Only the first call for each type has an effect.
    void loadClass(const RecordType &type) { findOrCreateTable(type); }
    template <IsRecord T>
    void loadClass()
    {
        findOrCreateTable(RecordType::of<T>());
    }
    // Deletes the type's table. It is recreated when the type is next used.
    void drop(const RecordType &type);

    // Returns all rows of a table, or only some: select<CodeBase>("WHERE code = ?", {code}).
    template <IsRecord T>
    QList<T> select(const QString &condition = {}, const QVariantList &values = {})
    {
        loadClass<T>();
        return find<T>(QLatin1String("SELECT * FROM ") + QLatin1String(RecordType::of<T>().name) + u' ' + condition,
                       values);
    }
    template <IsRecord T>
    std::optional<T> get(Num id)
    {
        const auto found = select<T>("WHERE id = ?", {id.toDouble()});
        return found.isEmpty() ? std::nullopt : std::optional(found.first());
    }

    // Inserts the record. If the database assigns the ids, the new id is stored in the record.
    template <IsRecord T>
    int save(T &record)
    {
        return insert(RecordType::of<T>(), &record);
    }
    template <IsRecord T>
    int update(const T &record)
    {
        return update(RecordType::of<T>(), &record);
    }
    // Updates the record if it has an id, otherwise inserts it. Fails for types whose ids aren't assigned by the
    // database.
    template <IsRecord T>
    int saveOrUpdate(T &record)
    {
        return saveOrUpdate(RecordType::of<T>(), &record);
    }
    template <IsRecord T>
    int remove(const T &record)
    {
        return remove(RecordType::of<T>(), &record);
    }

    enum OnConflict { Reject, Replace }; // if the table already contains a row with the same id
    int insert(const RecordType &type, void *record, OnConflict onConflict = Reject);
    int update(const RecordType &type, const void *record);
    int saveOrUpdate(const RecordType &type, void *record);
    int remove(const RecordType &type, const void *record);

private:
    struct PreparedStatement;
    struct Table
    {
        const RecordField *id = nullptr;
        bool hasAutoId = false;
        QString insertSql, updateSql, removeSql; // insert() adds the first word of insertSql: INSERT or REPLACE
    };

    sqlite3 *connection = nullptr; // nullptr if the file can't be opened
    QString openError;
    bool isOpenErrorReported = false;
    QCache<QString, PreparedStatement> statements{300};
    std::map<const RecordType *, Table> tables;
    QString *firstStatementError = nullptr; // receives the first error during runStatementsUntilError()

    void open();
    void close();
    void handleStatementError(const QString &error);
    // Returns nullptr after an error.
    const Table *findOrCreateTable(const RecordType &type);
    QStringList findMissingSchemaStatements(const RecordType &type, const QStringList &columnDefinitions);
    bool createMissingSchema(const RecordType &type, const QStringList &columnDefinitions);
    sqlite3_stmt *prepare(const QString &sql);
    enum Access { ReadOnly, ReadWrite };
    sqlite3_stmt *prepareAndBind(const QString &sql, const QVariantList &values, Access access);
    bool step(sqlite3_stmt *statement);
    int run(sqlite3_stmt *statement);
    void readRecords(const RecordType &type, const QString &sql, const QVariantList &values,
                     const std::function<void *()> &newRecord);
};

using EntityManager = Database; // a second name, which nothing in this program uses
