#pragma once

#include "base/record.h"

#include <QCache>
#include <map>

struct sqlite3;
struct sqlite3_stmt;

// One SQLite file: statements with bound values, and records in tables named after their type.
//
// A statement that fails answers nothing. Its error goes to the uncaught-error handler, or to whoever runs it inside
// attempt() or transaction(); what follows in there is left out.
//
// A record type describes its table in Q_CLASSINFO lines: ("index_1", "hotelId,code") makes an index, ("id", "auto")
// lets the database give the ids, and ("file", "RegisterHotel.db") names another file than the main one.
class Database
{
public:
    explicit Database(const QString &path);
    ~Database();
    Q_DISABLE_COPY_MOVE(Database)

    // The hotel's codes and options, "Ostrel.db" until another file is named. This and of() serve the main thread; work
    // elsewhere opens its own.
    static Database &getInstance();
    static void setMainFile(const QString &file);
    // By path, or by name in the folder of databases.
    static Database &of(const QString &file);
    template <IsRecord T>
    static Database &of()
    {
        const auto file = RecordType::of<T>().classInfo("file");
        return file.isEmpty() ? getInstance() : of(QString::fromLatin1(file));
    }
    const QString path;

    // Each "?" takes the next value. A query can't change anything.
    QList<QVariantMap> rows(const QString &sql, const QVariantList &values = {});
    // The first column of the first row.
    QVariant value(const QString &sql, const QVariantList &values = {});
    // Records from the columns that bear the names of their fields.
    template <IsRecord T>
    QList<T> find(const QString &sql, const QVariantList &values = {})
    {
        QList<T> list;
        read(RecordType::of<T>(), sql, values, [&list]() -> void * { return &list.emplaceBack(); });
        return list;
    }
    // Answers the number of rows changed, as do all that write.
    int execute(const QString &sql, const QVariantList &values = {});

    // Runs statements up to the first that fails and answers its error.
    QString attempt(const std::function<void()> &work);
    // The same, with all of them kept or none.
    QString transaction(const std::function<void()> &work);

    // Makes the type's table, or adds the columns that it lacks; at the first use of a type, others do nothing.
    void loadClass(const RecordType &type) { table(type); }
    template <IsRecord T>
    void loadClass()
    {
        table(RecordType::of<T>());
    }
    // Deletes the type's table; its next use makes it anew.
    void drop(const RecordType &type);

    // The type's rows, all or by what follows FROM: select<CodeBase>("WHERE code = ?", {code}).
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

    // An id that the database gives is in the record afterwards.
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
    // By whether the record has an id; only for types whose ids the database gives.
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

    enum OnConflict { Reject, Replace };
    int insert(const RecordType &type, void *record, OnConflict existing = Reject);
    int update(const RecordType &type, const void *record);
    int saveOrUpdate(const RecordType &type, void *record);
    int remove(const RecordType &type, const void *record);

private:
    struct Statement;
    struct Table
    {
        const RecordField *id = nullptr;
        bool hasAutoId = false;
        QString insert, update, remove;
    };

    sqlite3 *file = nullptr;
    QString openError;
    bool isOpenErrorReported = false;
    QCache<QString, Statement> statements{300};
    std::map<const RecordType *, Table> tables;
    QString *firstError = nullptr; // takes the first error while somebody waits for it

    void open();
    void close();
    void fail(const QString &error);
    const Table *table(const RecordType &type);
    sqlite3_stmt *prepare(const QString &sql);
    sqlite3_stmt *prepare(const QString &sql, const QVariantList &values, bool query);
    bool step(sqlite3_stmt *statement);
    int run(sqlite3_stmt *statement);
    void read(const RecordType &type, const QString &sql, const QVariantList &values,
              const std::function<void *()> &newRecord);
};

using EntityManager = Database;
