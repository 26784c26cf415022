#pragma once

#include "base/column_names.h"
#include "base/record.h"

#include <memory>

// The hotel that everything belongs to.
constexpr int groupId = 2;
inline int hotelId = 9;
// When the nights of a new hotel are dear; 0 is Sunday.
inline QByteArray weekendWeekdays = "5,6";
// Whoever tries a new hotel reads no Chinese.
inline bool useEnglishNames = false;

struct sqlite3;
struct sqlite3_stmt;

// "descriptEn" -> "descript_en", and the table name of a record type: "CodeBase" -> "code_base".
QString columnName(QByteArrayView field);

// The hotel's books: one SQLite file in which a record type is a table. A field named likeThis is a column like_this.
// Whatever goes wrong is thrown as a std::runtime_error.
class HotelDatabase
{
public:
    explicit HotelDatabase(const QString &file);

    // The rows as maps by column label. Moments come as QDateTime. Values that no "?" takes are left out.
    QVariantList rows(const QString &sql, const QVariantList &values = {});
    // The same with labels like_this made likeThis.
    QVariantList rowsWithFieldNames(const QString &sql, const QVariantList &values = {});
    // As rows() for text that a client wrote: it may read the hotel's tables and nothing else.
    QVariantList clientQueryRows(const QString &sql);
    // The same, each row as its columns in their order.
    QVariantList clientQueryValues(const QString &sql);
    // The first column of the first row.
    QVariant cell(const QString &sql, const QVariantList &values = {});
    void run(const QString &sql, const QVariantList &values = {});
    // Several statements at once, without values.
    void runAll(const QByteArray &sql);

    // Makes the table of a record type, or another one like it, or adds the columns that it lacks.
    void ensureTable(const RecordType &type, const QString &name = {});

    template <IsRecord T>
    QList<T> find(const QString &condition = "1", const QVariantList &values = {})
    {
        return load(RecordType::of<T>(), condition, values).template value<QList<T>>();
    }
    template <IsRecord T>
    std::optional<T> first(const QString &condition, const QVariantList &values = {})
    {
        const auto found = find<T>(condition + " limit 1", values);
        return found.isEmpty() ? std::nullopt : std::optional(found.first());
    }
    // A QList of the type.
    QVariant load(const RecordType &type, const QString &condition, const QVariantList &values = {});
    // Writes a row under its id, or under a new one, and answers the id. It says who made or changed it, and when, and
    // belongs to this hotel unless it says otherwise. Parts and lists of a row are left out, a field that its table
    // lacks is refused, and so is a row that is older than the stored one.
    qint64 upsert(const QString &table, QVariantMap row);
    template <IsRecord T>
    void save(T &row)
    {
        row.id = double(upsert(columnName(RecordType::of<T>().name), toMap(QVariant::fromValue(row))));
    }

    // Who works now; nobody while the hotel itself does.
    QString currentUser;

private:
    using File = std::unique_ptr<sqlite3, int (*)(sqlite3 *)>;
    using Statement = std::unique_ptr<sqlite3_stmt, int (*)(sqlite3_stmt *)>;
    static File open(const QString &file, int flags);
    static Statement prepareStatement(const File &file, const QString &sql, const QVariantList &values = {});

    QStringList columnNames(const QString &table);

    File connection, readOnlyConnection;
};
