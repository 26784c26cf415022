/*
 * Stores the hotel's records in an SQLite file and turns rows into Qt values and back. The
 * program's own SQL goes through prepareOwnStatement() to a writable connection, while clients'
 * queries use a second, read-only one with an authorizer. Values enter through bindValue() and
 * leave through readColumnValue(), which must agree on how times and nulls are stored.
 * ensureTable() creates or widens a table to fit a record type; upsert() relies on that, since it
 * rejects a filled field without a column. SQLite errors become exceptions that quote the SQL.
 */
#include "hotel_database.h"

#include "base/date_utils.h"
#include "sql_codes.h"

#include <QSequentialIterable>
#include <sqlite3.h>

namespace {

// This text sorts in the order of time, and readColumnValue() recognizes timestamps by its shape,
// so the two must change together.
constexpr auto timestampFormat = "yyyy-MM-dd hh:mm:ss";

// Call this before anything else uses the connection, since a later call can replace the message.
[[noreturn]] void throwSqliteError(sqlite3 *database, const QString &sql)
{
    throw std::runtime_error(sqlite3_errmsg(database) + (" in: " + sql.toStdString()));
}

// A null SQL value arrives as a null pointer, which becomes an empty text. So concat() passes over
// nulls instead of returning null.
QString sqlValueToText(sqlite3_value *value)
{
    return QString::fromUtf8(reinterpret_cast<const char *>(sqlite3_value_text(value)));
}

void setSqlResult(sqlite3_context *context, const QString &text)
{
    const auto bytes = text.toUtf8();
    // SQLITE_TRANSIENT makes SQLite copy the text at once, because bytes is gone when this
    // function returns.
    sqlite3_result_text(context, bytes.constData(), int(bytes.size()), SQLITE_TRANSIENT);
}

// Normalizes a text for searches: upper case without blanks and hyphens, full-width characters as plain ones, telephone
// numbers without +86. The result may be empty.
QString normalizeForSearch(const QString &text)
{
    // The normalization comes first, so that a full-width plus sign, digit or blank is already
    // plain when the removals look for it. "+86 138-0013" becomes "+861380013" and then "1380013".
    return text.normalized(QString::NormalizationForm_KC).toUpper().remove(u' ').remove(u'-').remove("+86");
}

// SQL functions of the hotel's server that SQLite lacks.
void addServerFunctions(sqlite3 *database)
{
    constexpr int anyArgumentCount = -1;
    // With the flag SQLITE_DETERMINISTIC, SQLite calls a function only once if its arguments are constant.
    const auto addFunction = [database](const char *name, int argumentCount, auto function, int flags = 0) {
        // SQLite expects plain function pointers, so the lambdas passed here must not capture
        // anything. Functions belong to one connection, which is why open() adds them each time.
        sqlite3_create_function(database, name, argumentCount, SQLITE_UTF8 | flags, nullptr, function, nullptr,
                                nullptr);
    };
    // Has no deterministic flag, since the result changes with the clock.
    addFunction("now", 0, [](sqlite3_context *context, int, sqlite3_value **) {
        setSqlResult(context, QDateTime::currentDateTime().toString(timestampFormat));
    });
    addFunction("date_format", 2, [](sqlite3_context *context, int, sqlite3_value **values) {
        // The ISO parser also accepts a date without a time.
        const auto day = QDateTime::fromString(sqlValueToText(values[0]), Qt::ISODate).date();
        auto text = sqlValueToText(values[1]);
        // For 2024-05-03, "%Y/%m" becomes "2024/05". Other placeholders stay as they are.
        for (const auto &[placeholder, format] : {std::pair("%Y", "yyyy"), {"%m", "MM"}, {"%d", "dd"}})
            text.replace(placeholder, day.toString(format));
        setSqlResult(context, text);
    });
    // Returns the same date in the previous year; for 29 February, the 28th.
    addFunction(
        "year_before", 1,
        [](sqlite3_context *context, int, sqlite3_value **values) {
            const auto day = QDateTime::fromString(sqlValueToText(values[0]), Qt::ISODate).date();
            setSqlResult(context, day.addYears(-1).toString(Qt::ISODate));
        },
        SQLITE_DETERMINISTIC);
    addFunction("concat", anyArgumentCount, [](sqlite3_context *context, int count, sqlite3_value **values) {
        QString text;
        for (int i = 0; i < count; ++i)
            text += sqlValueToText(values[i]);
        setSqlResult(context, text);
    });
    // Returns a Chinese and an English name for printed documents. The first one may already contain the second.
    addFunction("both", 2, [](sqlite3_context *context, int, sqlite3_value **values) {
        const auto name = sqlValueToText(values[0]), english = sqlValueToText(values[1]);
        // Every text contains the empty one, so without an English name the first name stands
        // alone, with no blank after it.
        setSqlResult(context, name.contains(english) ? name : name + u' ' + english);
    });
    // Returns the position of a value in a comma-separated list, counted from 1, or 0 if the list doesn't contain it.
    addFunction("find_in_set", 2, [](sqlite3_context *context, int, sqlite3_value **values) {
        // indexOf() counts from 0 and gives -1 for a missing value, so adding 1 serves both cases:
        // "b" in "a,b,c" gives 2, "x" gives 0.
        sqlite3_result_int(context, int(sqlValueToText(values[1]).split(u',').indexOf(sqlValueToText(values[0]))) + 1);
    });
    // Returns the normalized texts, for searches such as "instr(plain(name, name2), plain(?))". A line break separates
    // them, so that a search can't match the end of one and the beginning of the next. Returns null if they are empty,
    // so that an empty search text matches nothing.
    addFunction(
        "plain", anyArgumentCount,
        [](sqlite3_context *context, int count, sqlite3_value **values) {
            QString texts;
            for (int i = 0; i < count; ++i)
                if (const auto text = normalizeForSearch(sqlValueToText(values[i])); !text.isEmpty())
                    texts += text + u'\n';
            // Drops the last line break. If it stayed, a search text would end with it and could
            // match only at the end of a name.
            texts.chop(1);
            if (texts.isEmpty())
                sqlite3_result_null(context);
            else
                setSqlResult(context, texts);
        },
        SQLITE_DETERMINISTIC);
}

// Lets clients read all tables except that of the passwords.
int authorizeReadOnly(void *, int action, const char *table, const char *, const char *, const char *)
{
    const bool isReading = action == SQLITE_SELECT || action == SQLITE_FUNCTION || action == SQLITE_RECURSIVE ||
                           (action == SQLITE_READ && qstrcmp(table, "password") != 0);
    return isReading ? SQLITE_OK : SQLITE_DENY;
}

// Dates and times are stored as text, so that conditions compare them as the hotel's server does.
QVariant toColumnValue(const QVariant &value)
{
    if (value.metaType() == QMetaType::fromType<Num>() || value.metaType() == QMetaType::fromType<Money>() ||
        value.metaType() == QMetaType::fromType<DecimalQuantity>() || value.typeId() == QMetaType::Double) {
        const double number = value.toDouble(); // NaN if it is unset
        return std::isfinite(number) ? QVariant(number) : QVariant();
    }
    if (value.typeId() != QMetaType::QDateTime)
        return value;
    // Times are stored as local time without a zone, and the format drops milliseconds:
    // 14:05:00.250 comes back as 14:05:00.
    const auto time = value.toDateTime().toLocalTime();
    if (!time.isValid())
        return {};
    // A date is stored as midnight, even if the clock was set forward at that midnight.
    return time.toString(time == time.date().startOfDay() ? "yyyy-MM-dd 00:00:00" : timestampFormat);
}

// The index counts from 1, as SQLite's parameters do. A type without a case of its own is stored
// as its text.
void bindValue(sqlite3_stmt *statement, int index, const QVariant &value)
{
    const auto column = toColumnValue(value);
    // A null variant can still have a type, so this must come before the switch, which would store
    // it as 0 or an empty text.
    if (column.isNull()) {
        sqlite3_bind_null(statement, index);
        return;
    }
    switch (column.typeId()) {
    case QMetaType::Double:
        sqlite3_bind_double(statement, index, column.toDouble());
        break;
    case QMetaType::Int:
    case QMetaType::Bool:
    case QMetaType::LongLong:
        sqlite3_bind_int64(statement, index, column.toLongLong());
        break;
    case QMetaType::QByteArray: {
        const auto bytes = column.toByteArray();
        sqlite3_bind_blob64(statement, index, bytes.constData(), quint64(bytes.size()), SQLITE_TRANSIENT);
        break;
    }
    default: {
        const auto text = column.toString().toUtf8();
        sqlite3_bind_text(statement, index, text.constData(), int(text.size()), SQLITE_TRANSIENT);
    }
    }
}

QVariant readColumnValue(sqlite3_stmt *statement, int index)
{
    const auto toByteArray = [&](const void *data) {
        // The size is asked for only after the caller has fetched the data, because fetching can
        // convert the value and change its size.
        return QByteArray(static_cast<const char *>(data), sqlite3_column_bytes(statement, index));
    };
    switch (sqlite3_column_type(statement, index)) {
    case SQLITE_NULL:
        return {};
    case SQLITE_INTEGER:
        return qint64(sqlite3_column_int64(statement, index));
    case SQLITE_FLOAT:
        return sqlite3_column_double(statement, index);
    case SQLITE_BLOB:
        return toByteArray(sqlite3_column_blob(statement, index));
    }
    const auto text = QString::fromUtf8(toByteArray(sqlite3_column_text(statement, index)));
    // "2024-05-03 14:05:00", with or without milliseconds
    const bool isTimestamp = text.size() >= 19 && text.size() <= 23 && text[4] == u'-' && text[13] == u':';
    // Position 4 is the hyphen after the year and position 13 the colon after the hour, so other
    // texts skip the parser.
    if (!isTimestamp)
        return text;
    auto time = QDateTime::fromString(text, Qt::ISODateWithMs);
    if (!time.isValid()) // the clock was set forward and skipped this time
        time = DateUtils::parseDateString(text);
    // A text that has the shape of a timestamp but can't be read as one comes back unchanged.
    return time.isValid() ? QVariant(time) : text;
}

bool stepToNextRow(sqlite3_stmt *statement)
{
    // A lock that outlasts the timeout set in open() also ends in the exception below.
    const int result = sqlite3_step(statement);
    if (result != SQLITE_ROW && result != SQLITE_DONE)
        throwSqliteError(sqlite3_db_handle(statement), QString::fromUtf8(sqlite3_sql(statement)));
    return result == SQLITE_ROW;
}

// Each row becomes a map, so if two columns have the same label, the later one replaces the
// earlier. The labels are converted once, before the first row.
QVariantList fetchAllRows(sqlite3_stmt *statement, QString (*convertLabel)(const QString &) = nullptr)
{
    QStringList labels;
    for (int i = 0; i < sqlite3_column_count(statement); ++i) {
        labels << QString::fromUtf8(sqlite3_column_name(statement, i));
        if (convertLabel)
            labels.last() = convertLabel(labels.last());
    }
    QVariantList rows;
    while (stepToNextRow(statement)) {
        QVariantMap row;
        for (int i = 0; i < labels.size(); ++i)
            row.insert(labels[i], readColumnValue(statement, i));
        rows.append(row);
    }
    return rows;
}

// The kinds excluded here don't fit into one column. upsert() likewise skips maps, lists and
// nested records.
bool isColumn(const RecordField &field)
{
    return field.kind != RecordField::Nested && field.kind != RecordField::OptionalRecord &&
           field.kind != RecordField::List && field.kind != RecordField::Any;
}

} // namespace

HotelDatabase::HotelDatabase(const QString &file)
    : connection(open(file, SQLITE_OPEN_READWRITE | SQLITE_OPEN_CREATE))
    , readOnlyConnection(nullptr, sqlite3_close)
{
    // With a write-ahead log, the read-only connection can read while this one writes. With
    // synchronous off, a commit doesn't wait for the disk.
    runAll("pragma journal_mode = wal; pragma synchronous = off;");
    // Has to come second: a read-only connection can't create the file, but the writable one has
    // done so by now.
    readOnlyConnection = open(file, SQLITE_OPEN_READONLY);
    sqlite3_set_authorizer(readOnlyConnection.get(), authorizeReadOnly, nullptr);
}

HotelDatabase::Connection HotelDatabase::open(const QString &file, int flags)
{
    sqlite3 *handle = nullptr;
    const int result = sqlite3_open_v2(file.toUtf8().constData(), &handle, flags, nullptr);
    // SQLite usually hands out a handle even if opening fails. Owning it before the check gets it
    // closed, yet only after throwSqliteError() has read its message.
    Connection opened(handle, sqlite3_close);
    if (result != SQLITE_OK)
        throwSqliteError(handle, file);
    sqlite3_busy_timeout(handle, 5000); // milliseconds
    addServerFunctions(handle);
    return opened;
}

// Compiles only the first statement in the text; runAll() is for several. The returned statement
// finalizes itself and must not outlive its connection.
HotelDatabase::Statement HotelDatabase::prepareStatement(const Connection &database, const QString &sql,
                                                         const QVariantList &values)
{
    const auto text = sql.toUtf8();
    sqlite3_stmt *handle = nullptr;
    const int result = sqlite3_prepare_v2(database.get(), text.constData(), int(text.size()), &handle, nullptr);
    Statement statement(handle, sqlite3_finalize);
    // Blank SQL compiles without an error but leaves the handle null.
    if (result != SQLITE_OK || !handle)
        throwSqliteError(database.get(), sql);
    // Surplus values are ignored, and parameters without a value stay null. The count is the
    // highest parameter number, so SQL that uses only ?3 still takes three values.
    for (int i = 0; i < qMin(values.size(), sqlite3_bind_parameter_count(handle)); ++i)
        bindValue(handle, i + 1, values[i]);
    return statement;
}

HotelDatabase::Statement HotelDatabase::prepareOwnStatement(const QString &sql, const QVariantList &values)
{
    // Code names are replaced only in the program's own SQL; clients' queries are compiled as they
    // come.
    return prepareStatement(connection, replaceCodeNames(sql), values);
}

QVariantList HotelDatabase::queryRows(const QString &sql, const QVariantList &values)
{
    return fetchAllRows(prepareOwnStatement(sql, values).get());
}

QVariantList HotelDatabase::queryRowsWithFieldNames(const QString &sql, const QVariantList &values)
{
    return fetchAllRows(prepareOwnStatement(sql, values).get(), columnToFieldName);
}

// Without any row, value(0) gives an invalid QVariant. All rows are fetched first, so the SQL
// should match few.
QVariant HotelDatabase::queryRow(const QString &sql, const QVariantList &values)
{
    return queryRows(sql, values).value(0);
}

QVariant HotelDatabase::queryRowWithFieldNames(const QString &sql, const QVariantList &values)
{
    return queryRowsWithFieldNames(sql, values).value(0);
}

QVariantList HotelDatabase::runClientQuery(const QString &sql)
{
    return fetchAllRows(prepareStatement(readOnlyConnection, sql).get());
}

// Lists keep the order of the columns and also those with equal labels, which the maps of
// runClientQuery() would lose.
QVariantList HotelDatabase::runClientQueryAsLists(const QString &sql)
{
    const auto statement = prepareStatement(readOnlyConnection, sql);
    QVariantList rows;
    while (stepToNextRow(statement.get())) {
        QVariantList row;
        for (int i = 0; i < sqlite3_column_count(statement.get()); ++i)
            row << readColumnValue(statement.get(), i);
        // The explicit QVariant appends the row as one element; without it, the list operator
        // would append its cells one by one.
        rows << QVariant(row);
    }
    return rows;
}

// A missing row and a null in the first column both give a null result. Where the difference
// matters, select a constant, as upsert() does with "select 1".
QVariant HotelDatabase::queryValue(const QString &sql, const QVariantList &values)
{
    const auto statement = prepareOwnStatement(sql, values);
    return stepToNextRow(statement.get()) ? readColumnValue(statement.get(), 0) : QVariant();
}

bool HotelDatabase::queryBool(const QString &sql, const QVariantList &values)
{
    return queryValue(sql, values).toBool();
}

void HotelDatabase::run(const QString &sql, const QVariantList &values)
{
    const auto statement = prepareOwnStatement(sql, values);
    // Stepping on to the end makes sure that the statement completes even if it returns rows.
    bool hasRow = true; // some statements return rows, which aren't needed here
    while (hasRow)
        hasRow = stepToNextRow(statement.get());
}

// Takes several statements separated by semicolons, but no values to bind. An error quotes just
// the first 200 bytes, since such a script can be long.
void HotelDatabase::runAll(const QByteArray &sql)
{
    const auto statements = replaceCodeNames(QString::fromUtf8(sql)).toUtf8();
    if (sqlite3_exec(connection.get(), statements.constData(), nullptr, nullptr, nullptr) != SQLITE_OK)
        throwSqliteError(connection.get(), QString::fromUtf8(sql.left(200)));
}

QStringList HotelDatabase::columnNames(const QString &table)
{
    QStringList columns;
    for (const auto &column : queryRows(QStringLiteral("pragma table_info(`%1`)").arg(table)))
        columns << value(column, "name").toString();
    return columns;
}

// Only adds columns: existing ones keep their type and default, and those without a field in the
// record stay.
void HotelDatabase::ensureTable(const RecordType &type, const QString &name)
{
    const auto table = name.isEmpty() ? fieldToColumnName(type.name) : name;
    const auto existingColumns = columnNames(table);
    // A newly constructed record supplies the default value of each column.
    const QVariant newRecord(type.type);
    QStringList missingColumns;
    for (const auto &field : type.fields) {
        const auto column = fieldToColumnName(field.name);
        if (existingColumns.contains(column) || column == "id" || !isColumn(field))
            continue;
        // A numeric column turns 5.0 into the integer 5, so readColumnValue() can return a qint64
        // for a field that was saved as a double.
        const bool isText = field.kind == RecordField::Text || field.kind == RecordField::DateTime;
        const auto defaultValue = field.value(newRecord.constData());
        // A default can't be a bound parameter, so quote() writes it as an SQL literal, with
        // apostrophes doubled and null as NULL.
        const auto defaultSql = queryValue("select quote(?)", {defaultValue}).toString();
        missingColumns << QStringLiteral("`%1` %2 default %3").arg(column, isText ? "text" : "numeric", defaultSql);
    }
    if (existingColumns.isEmpty())
        run(QStringLiteral("create table `%1` (id integer primary key, %2)").arg(table, missingColumns.join(u',')));
    else if (!missingColumns.isEmpty()) {
        // Appends the columns to the stored "create table" statement, before its closing parenthesis. "alter table"
        // would read all tables again for each column, which took most of the time to open a database.
        runAll("pragma writable_schema = on");
        // Cutting the last character turns "(id integer primary key, `a` text)" into an open list
        // that takes the new columns and a new parenthesis. They must come last: saved rows have
        // no values for them, and SQLite fills in the defaults only for columns missing at the end
        // of a row.
        run("update sqlite_master set sql = substr(sql, 1, length(sql) - 1) || ', ' || ? || ')' "
            "where type = 'table' and name = ?",
            {missingColumns.join(u','), table});
        // Makes the connection read the changed schema again and forbids further writes to it.
        runAll("pragma writable_schema = reset");
    }
}

// The condition becomes part of the SQL, so whatever varies belongs in the values, which are
// bound. The fields are looked up once per column, not for each row.
QVariant HotelDatabase::load(const RecordType &type, const QString &condition, const QVariantList &values)
{
    const auto sql = QStringLiteral("select * from `%1` where %2").arg(fieldToColumnName(type.name), condition);
    const auto statement = prepareOwnStatement(sql, values);
    QList<const RecordField *> fields;
    for (int i = 0; i < sqlite3_column_count(statement.get()); ++i) {
        const auto column = QString::fromUtf8(sqlite3_column_name(statement.get(), i));
        fields.append(type.field(columnToFieldName(column).toLatin1())); // null if the record has no such field
    }

    QVariant list(type.recordListMetaType);
    auto view = list.view<QSequentialIterable>(); // adds the rows to `list`
    while (stepToNextRow(statement.get())) {
        QVariant row(type.type);
        for (int i = 0; i < fields.size(); ++i)
            if (fields[i])
                fields[i]->setValue(row.data(), readColumnValue(statement.get(), i));
        view.addValue(row);
    }
    return list;
}

// Throws if another user has changed the row since it was read.
void HotelDatabase::rejectOutdatedRow(const QString &table, const QVariantMap &row)
{
    // A row without the time of its last change can't be compared, so it passes unchecked.
    const auto readTime = row.value("modifyDatetime").toDateTime();
    if (!readTime.isValid())
        return;
    const auto savedTime = queryValue(QStringLiteral("select modify_datetime from `%1` where id = ?").arg(table),
                                      {row.value("id").toLongLong()});
    // If the row was read with 10:00:05 and the table now has 10:00:07, the save fails; equal
    // times pass. Whole seconds suffice because stored times have no milliseconds.
    if (savedTime.toDateTime().toSecsSinceEpoch() > readTime.toSecsSinceEpoch())
        throw std::runtime_error((table + " was changed since it was read").toStdString());
}

void HotelDatabase::setUserAndTime(const QStringList &tableColumns, QVariantMap &row, bool isNew) const
{
    const auto now = QDateTime::currentDateTime();
    // These replace whatever the request says about the last change. The creator is set only for a
    // new row.
    QVariantMap newValues{{"modifyUser", currentUser}, {"modifyDatetime", now}};
    if (isNew)
        newValues["createUser"] = currentUser;
    // A request may contain the time at which the user started it.
    const bool hasRequestTime = row.value("createDatetime").toDateTime().isValid();
    if (isNew && !hasRequestTime)
        newValues["createDatetime"] = now;
    // Columns the table lacks are not filled in, because upsert() would throw for them.
    for (const auto *field : {"createUser", "createDatetime", "modifyUser", "modifyDatetime"}) {
        if (newValues.contains(field) && tableColumns.contains(fieldToColumnName(field)))
            row[field] = newValues[field];
        else if (row.value(field).toString().isEmpty())
            row.remove(field); // an empty value doesn't replace the saved one
    }
}

// Fills in the hotel's own ids only where the request has the field but no value. A field left out
// stays out, and 0 counts as a value.
static void setMissingHotelIds(QVariantMap &row)
{
    for (const auto &[field, ownId] : {std::pair("hotelGroupId", groupId), {"hotelId", hotelId}}) {
        // An unset Num is NaN.
        const bool isUnset = row.value(field).isNull() || !std::isfinite(row.value(field).toDouble());
        if (row.contains(field) && isUnset)
            row[field] = ownId;
    }
}

// Inserts the row or updates the one with the same id, and returns the id. The row is a copy, so
// filling in users, times and hotel ids doesn't reach the caller.
qint64 HotelDatabase::upsert(const QString &table, QVariantMap row)
{
    const auto tableColumns = columnNames(table);
    // A missing id reads as 0.
    const auto id = row.value("id").toLongLong();
    // A positive id that the table doesn't have also counts as new and is inserted as given.
    const bool isNew = queryValue(QStringLiteral("select 1 from `%1` where id = ?").arg(table), {id}).isNull();
    // Must precede setUserAndTime(), which overwrites the time of the last change that this check
    // compares.
    if (!isNew)
        rejectOutdatedRow(table, row);
    // Without a current user, the row keeps the users and times it came with.
    if (!currentUser.isEmpty())
        setUserAndTime(tableColumns, row, isNew);
    setMissingHotelIds(row);
    QStringList columns, changes;
    QVariantList values;
    for (auto field = row.begin(); field != row.end(); ++field) {
        const auto column = fieldToColumnName(field.key().toLatin1());
        // Without its id column, the insert lets SQLite choose the id.
        const bool isIdOfNewRow = column == "id" && id <= 0;
        const bool isEmptyWithoutColumn = !field->isValid() && !tableColumns.contains(column);
        // Nested records and lists have tables of their own.
        const bool isPart = field->typeId() == QMetaType::QVariantMap || field->typeId() == QMetaType::QVariantList ||
                            RecordType::of(field->metaType());
        // An empty value whose column exists isn't skipped: it is saved as null and so clears the
        // old value.
        if (isIdOfNewRow || isEmptyWithoutColumn || isPart)
            continue;
        // A filled field without a column stops the save before anything is written, instead of
        // being lost unnoticed.
        if (!tableColumns.contains(column))
            throw std::runtime_error((table + " has no field " + field.key()).toStdString());
        columns << u'`' + column + u'`';
        // Here, excluded is the row that the insert tried to add. As only the columns sent are
        // listed, an update leaves the others unchanged, and an insert gives them their defaults.
        changes << QStringLiteral("%1 = excluded.%1").arg(columns.last());
        // Values and columns must grow together, since the placeholders are matched by position.
        values << *field;
    }
    const auto placeholders = QStringList(columns.size(), "?").join(u',');
    // For an id and a roomNo, this is "insert into ... (`id`,`room_no`) values (?,?) on
    // conflict(id) do update set ...". One step is enough for queryValue(), as SQLite makes all
    // changes before it returns the first row.
    return queryValue(QStringLiteral("insert into `%1` (%2) values (%3) on conflict(id) do update set %4 returning id")
                          .arg(table, columns.join(u','), placeholders, changes.join(u',')),
                      values)
        .toLongLong();
}

// Turns "createDatetime" into "create_datetime" and also names the tables after record types.
// Existing tables depend on these names, and load() goes the other way with columnToFieldName(),
// so the two must match.
QString fieldToColumnName(QByteArrayView field)
{
    QString name;
    for (const char letter : field) {
        // A capital at the beginning gets no underscore, while each later one does, even next to
        // another: "idNo" gives "id_no", "idNO" gives "id_n_o".
        if (letter >= 'A' && letter <= 'Z' && !name.isEmpty())
            name += u'_';
        name += QChar(letter).toLower();
    }
    return name;
}
