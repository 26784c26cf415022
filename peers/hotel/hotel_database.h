#pragma once

#include "base/column_names.h"
#include "base/record.h"

#include <memory>

constexpr int groupId = 2; // the hotel group of new records
// main() sets the next three variables from the program's options.
inline int hotelId = 9;                    // the hotel of new records
inline QByteArray weekendWeekdays = "5,6"; // the weekdays with higher room rates in a new hotel; 0 is Sunday
inline bool isEnglishHotel = false;        // whether a new hotel has English names and texts instead of Chinese ones

struct sqlite3;
struct sqlite3_stmt;

// Returns the column of a field, "descriptEn" -> "descript_en", or the table of a record type, "CodeBase" ->
// "code_base".
QString fieldToColumnName(QByteArrayView field);

// The hotel's database: an SQLite file with a table for each record type. The column of the field likeThis is
// like_this. All errors are thrown as std::runtime_error.
//
// Statements can contain the names of codes, as in `sta = IN_HOUSE`: see sql_codes.h. Named parameters, such as :room,
// get the values in the order in which their names first appear.
//
// The main tables are:
// - master_base: the stays, and also whole reservations and house accounts (bills without a room). `master_id` is the
//   stay of the room's main guest, `rsv_id` the reservation, and `master_rsv_src_id` its block.
// - master_guest: the guests of the stays. They have the ids of the stays.
// - rsv_src: the blocks of the reservations. A block is a number of rooms of the same type. `accnt` is the reservation,
//   and `rmnum` the number of rooms that have no stay of their own yet.
// - rsv_rate: the prices of the nights. `rsv_src_id` is a stay or a block.
// - account: the lines of the folios. `accnt` is the stay.
// - business_day: a single row with the current business date. It changes at the night audit, not at midnight.
// The views are in opening/views.sql.
class HotelDatabase
{
public:
    explicit HotelDatabase(const QString &file);

    // Returns the rows as maps by column label. Dates and times are QDateTime. Values without a "?" in the statement
    // are ignored.
    QVariantList queryRows(const QString &sql, const QVariantList &values = {});
    // Like queryRows(), with the labels converted to field names: like_this becomes likeThis.
    QVariantList queryRowsWithFieldNames(const QString &sql, const QVariantList &values = {});
    // These functions return the first row, or an invalid value if there is none.
    QVariant queryRow(const QString &sql, const QVariantList &values = {});
    QVariant queryRowWithFieldNames(const QString &sql, const QVariantList &values = {});
    // Like queryRows(), for SQL that a client has sent: it can only read the hotel's tables.
    QVariantList runClientQuery(const QString &sql);
    // Like runClientQuery(), but each row is a list of its values in the order of the columns.
    QVariantList runClientQueryAsLists(const QString &sql);
    // Returns the first column of the first row.
    QVariant queryValue(const QString &sql, const QVariantList &values = {});
    // Whether the first column of the first row is true. Returns false if there is no row.
    bool queryBool(const QString &sql, const QVariantList &values = {});
    void run(const QString &sql, const QVariantList &values = {});
    // Runs several statements without values.
    void runAll(const QByteArray &sql);

    // Creates the table of a record type, or adds its missing columns. With `name`, the table has this name instead of
    // that of the type.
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
    // Returns a QList of the record type.
    QVariant load(const RecordType &type, const QString &condition = "1", const QVariantList &values = {});
    // Inserts a row, or updates the one with the same id. Returns the id. Also sets the columns for the user, the time
    // and the hotel. Nested records and lists are ignored. Throws if the table has no column for a field, or if another
    // user has changed the row since it was read.
    qint64 upsert(const QString &table, QVariantMap row);
    template <IsRecord T>
    void save(T &row)
    {
        row.id = double(upsert(fieldToColumnName(RecordType::of<T>().name), toMap(QVariant::fromValue(row))));
    }

    // The user who has made the current call. Empty while the practice hotel itself changes data: then upsert() sets
    // neither user nor time.
    QString currentUser;

private:
    using Connection = std::unique_ptr<sqlite3, int (*)(sqlite3 *)>;
    using Statement = std::unique_ptr<sqlite3_stmt, int (*)(sqlite3_stmt *)>;
    static Connection open(const QString &file, int flags);
    static Statement prepareStatement(const Connection &database, const QString &sql, const QVariantList &values = {});
    // For the SQL of the practice hotel itself: first replaces the names of codes, such as IN_HOUSE.
    Statement prepareOwnStatement(const QString &sql, const QVariantList &values = {});

    QStringList columnNames(const QString &table);
    void rejectOutdatedRow(const QString &table, const QVariantMap &row);
    void setUserAndTime(const QStringList &tableColumns, QVariantMap &row, bool isNew) const;

    Connection connection, readOnlyConnection;
};
