#include "local/store/database.h"

#include "base/callback.h"
#include "local/store/sql_values.h"
#include "local/store/storage.h"

#include <QDir>
#include <QScopeGuard>
#include <sqlite3.h>

struct Database::PreparedStatement
{
    explicit PreparedStatement(sqlite3_stmt *handle)
        : handle(handle)
    {}
    ~PreparedStatement() { sqlite3_finalize(handle); }
    Q_DISABLE_COPY_MOVE(PreparedStatement)
    sqlite3_stmt *handle;
};

namespace {

QString quotedIdentifier(const QByteArray &name) { return u'"' + QString::fromLatin1(name) + u'"'; }

bool isDatabaseDamaged(sqlite3 *file)
{
    sqlite3_stmt *check = nullptr;
    sqlite3_prepare_v2(file, "PRAGMA quick_check(1)", -1, &check, nullptr); // returns "ok" or the first fault
    const int code = check ? sqlite3_step(check) : sqlite3_errcode(file);
    bool isDamaged;
    if (code == SQLITE_ROW) {
        isDamaged = SqlValues::readColumnOfCurrentRow(check, 0) != QVariant("ok");
    } else {
        const int primaryCode = code & 0xff; // other bits only contain details
        isDamaged = primaryCode == SQLITE_CORRUPT || primaryCode == SQLITE_NOTADB;
    }
    sqlite3_finalize(check);
    return isDamaged;
}

} // namespace

Database::Database(const QString &path)
    : path(path)
{
    open();
    // If the file is damaged, continues with a new one, because this data can be fetched or entered again.
    if (connection && isDatabaseDamaged(connection)) {
        close();
        renameDamagedFile(path);
        open();
    }
}

Database::~Database() { close(); }

void Database::open()
{
    if (const int code = sqlite3_open(path.toUtf8().constData(), &connection); code != SQLITE_OK) {
        close();
        openError = path + QLatin1String(": ") + QString::fromUtf8(sqlite3_errstr(code));
        return;
    }
    sqlite3_busy_timeout(connection, 5000);              // milliseconds
    sqlite3_limit(connection, SQLITE_LIMIT_ATTACHED, 0); // statements can't open other files
    // With write-ahead logging, others can still read the old rows while a transaction writes new ones.
    sqlite3_exec(connection, "PRAGMA journal_mode = WAL", nullptr, nullptr, nullptr);
}

void Database::close()
{
    statements.clear();
    sqlite3_close(connection);
    connection = nullptr;
}

static QString mainDatabaseFileName = QStringLiteral("Ostrel.db");

Database &Database::getInstance() { return of(mainDatabaseFileName); }

void Database::setMainFile(const QString &file) { mainDatabaseFileName = file; }

Database &Database::of(const QString &nameOrPath)
{
    static std::map<QString, Database> databasesByPath;
    const bool isPath = nameOrPath.contains(QDir::separator());
    const QString missingSuffix = nameOrPath.contains(QLatin1String(".db")) ? QString() : QStringLiteral(".db");
    const QString path = isPath ? nameOrPath : FilePathUtil::getDBUrl(nameOrPath + missingSuffix);
    return databasesByPath.try_emplace(path, path).first->second;
}

void Database::handleStatementError(const QString &error)
{
    const bool isCollectingErrors = firstStatementError != nullptr; // in runStatementsUntilError()
    if (!isCollectingErrors)
        reportUncaughtError(error);
    else if (firstStatementError->isEmpty())
        *firstStatementError = error;
}

QString Database::runStatementsUntilError(const std::function<void()> &work)
{
    QString error;
    auto *const errorOfOuterCall = std::exchange(firstStatementError, &error); // `work` may call this function, too
    const auto restore = qScopeGuard([&] { firstStatementError = errorOfOuterCall; });
    work();
    return error;
}

QString Database::runInTransaction(const std::function<void()> &work)
{
    const bool isNested = connection && !sqlite3_get_autocommit(connection); // autocommit is off during a transaction
    bool mustRollBack = false;
    const auto rollBackAtEnd = qScopeGuard([&] {
        if (mustRollBack)
            sqlite3_exec(connection, isNested ? "ROLLBACK TO inner_work; RELEASE inner_work" : "ROLLBACK", nullptr,
                         nullptr, nullptr);
    });
    return runStatementsUntilError([&] {
        execute(isNested ? QStringLiteral("SAVEPOINT inner_work") : QStringLiteral("BEGIN IMMEDIATE"));
        const bool hasBegun = firstStatementError->isEmpty();
        if (!hasBegun)
            return;
        mustRollBack = true; // also if `work` throws an exception
        work();
        execute(isNested ? QStringLiteral("RELEASE inner_work") : QStringLiteral("COMMIT"));
        mustRollBack = !firstStatementError->isEmpty();
    });
}

sqlite3_stmt *Database::prepare(const QString &sql)
{
    const bool isCollectingErrors = firstStatementError != nullptr; // in runStatementsUntilError()
    const bool hasEarlierStatementFailed = isCollectingErrors && !firstStatementError->isEmpty();
    if (hasEarlierStatementFailed)
        return nullptr;
    if (const auto *known = statements.object(sql))
        return known->handle;
    if (!connection) {
        const bool wasUserInformed = !isCollectingErrors && isOpenErrorReported; // one message is enough
        if (!isCollectingErrors)
            isOpenErrorReported = true;
        if (!wasUserInformed)
            handleStatementError(openError);
        return nullptr;
    }
    const QByteArray utf8 = sql.toUtf8();
    sqlite3_stmt *handle = nullptr;
    const int code =
        sqlite3_prepare_v3(connection, utf8.constData(), int(utf8.size()), SQLITE_PREPARE_PERSISTENT, &handle, nullptr);
    if (code != SQLITE_OK)
        handleStatementError(QString::fromUtf8(sqlite3_errmsg(connection)));
    else if (handle)
        statements.insert(sql, new PreparedStatement(handle));
    return handle;
}

sqlite3_stmt *Database::prepareAndBind(const QString &sql, const QVariantList &values, Access access)
{
    auto *statement = prepare(sql);
    if (!statement)
        return nullptr;
    if (access == ReadOnly && !sqlite3_stmt_readonly(statement)) {
        handleStatementError(QStringLiteral("a query must not change anything"));
        return nullptr;
    }
    const int placeholderCount = sqlite3_bind_parameter_count(statement);
    if (placeholderCount != values.size()) {
        handleStatementError(QStringLiteral("%1 values for %2 places").arg(values.size()).arg(placeholderCount));
        return nullptr;
    }
    for (int i = 0; i < values.size(); ++i)
        SqlValues::bind(statement, i + 1, values[i]);
    return statement;
}

// Steps to the next row. Returns false after the last row or an error.
bool Database::step(sqlite3_stmt *statement)
{
    if (!statement)
        return false;
    const int code = sqlite3_step(statement);
    if (code == SQLITE_ROW)
        return true;
    if (code != SQLITE_DONE)
        handleStatementError(QString::fromUtf8(sqlite3_errmsg(connection)));
    sqlite3_reset(statement);
    return false;
}

// Runs the whole statement. Returns the number of changed rows.
int Database::run(sqlite3_stmt *statement)
{
    const int changesBefore = sqlite3_total_changes(connection);
    while (step(statement))
        ; // skips the rows that the statement returns
    return sqlite3_total_changes(connection) - changesBefore;
}

QList<QVariantMap> Database::queryRows(const QString &sql, const QVariantList &values)
{
    QList<QVariantMap> list;
    auto *statement = prepareAndBind(sql, values, ReadOnly);
    while (step(statement)) {
        auto &row = list.emplaceBack();
        for (int i = 0; i < sqlite3_column_count(statement); ++i)
            row.insert(QString::fromUtf8(sqlite3_column_name(statement, i)),
                       SqlValues::readColumnOfCurrentRow(statement, i));
    }
    return list;
}

QVariant Database::value(const QString &sql, const QVariantList &values)
{
    auto *statement = prepareAndBind(sql, values, ReadOnly);
    if (!step(statement))
        return {};
    const QVariant first = SqlValues::readColumnOfCurrentRow(statement, 0);
    sqlite3_reset(statement);
    return first;
}

void Database::readRecords(const RecordType &type, const QString &sql, const QVariantList &values,
                           const std::function<void *()> &newRecord)
{
    auto *statement = prepareAndBind(sql, values, ReadOnly);
    QVarLengthArray<const RecordField *, 64> fields; // one per column; nullptr if the record has no such field
    while (step(statement)) {
        const bool isFirstRow = fields.isEmpty();
        if (isFirstRow)
            for (int i = 0; i < sqlite3_column_count(statement); ++i)
                fields.append(type.field(sqlite3_column_name(statement, i)));
        void *record = newRecord();
        for (int i = 0; i < fields.size(); ++i)
            if (fields[i])
                SqlValues::readColumnOfCurrentRow(statement, i, *fields[i], record);
    }
}

int Database::execute(const QString &sql, const QVariantList &values)
{
    auto *statement = prepareAndBind(sql, values, ReadWrite);
    return statement ? run(statement) : 0;
}

const Database::Table *Database::findOrCreateTable(const RecordType &type)
{
    if (const auto known = tables.find(&type); known != tables.end())
        return &known->second;

    Table table;
    QStringList columnDefinitions, insertedColumns, assignments;
    for (const auto &field : type.fields) {
        const QString column = quotedIdentifier(field.name);
        const bool isId = field.name == "id";
        if (isId) {
            table.id = &field;
            table.hasAutoId = type.qtClassInfoValue("id") == "auto";
            columnDefinitions.append(column + (table.hasAutoId ? QLatin1String(" INTEGER PRIMARY KEY AUTOINCREMENT")
                                                               : QLatin1String(" NUMERIC PRIMARY KEY")));
        } else {
            columnDefinitions.append(column + u' ' + SqlValues::columnType(field));
            assignments.append(column + QLatin1String(" = ?"));
        }
        const bool isAssignedByDatabase = isId && table.hasAutoId;
        if (!isAssignedByDatabase)
            insertedColumns.append(column);
    }
    if (!table.id) {
        handleStatementError(QString::fromLatin1(type.name) + QLatin1String(" has no id"));
        return nullptr;
    }
    if (!createMissingSchema(type, columnDefinitions))
        return nullptr;

    const QString name = quotedIdentifier(type.name);
    const QString placeholders = QStringList(insertedColumns.size(), QStringLiteral("?")).join(u',');
    const QString whereId = QStringLiteral(" WHERE id = ?");
    table.insertSql = QLatin1String(" INTO ") + name + u'(' + insertedColumns.join(u',') + QLatin1String(") VALUES (") +
                      placeholders + u')'; // insert() adds the first word
    table.updateSql = QLatin1String("UPDATE ") + name + QLatin1String(" SET ") + assignments.join(u',') + whereId;
    table.removeSql = QLatin1String("DELETE FROM ") + name + whereId;
    return &tables.emplace(&type, table).first->second;
}

// Returns the statements that create the table, or its missing columns, and its missing indexes. `columnDefinitions`
// contains the definition for each field of the type, in the same order.
QStringList Database::findMissingSchemaStatements(const RecordType &type, const QStringList &columnDefinitions)
{
    QSet<QString> existingColumnsAndIndexes;
    for (const auto &row : queryRows(QStringLiteral("SELECT name FROM pragma_table_info(?1) "
                                                    "UNION ALL SELECT name FROM pragma_index_list(?1)"),
                                     {QString::fromLatin1(type.name)}))
        existingColumnsAndIndexes.insert(row.first().toString());
    const QString table = quotedIdentifier(type.name);
    QStringList missingStatements;
    const bool hasTable = !existingColumnsAndIndexes.isEmpty();
    if (!hasTable) {
        missingStatements.append(QLatin1String("CREATE TABLE ") + table + u'(' + columnDefinitions.join(u',') + u')');
    } else {
        for (qsizetype i = 0; i < type.fields.size(); ++i)
            if (!existingColumnsAndIndexes.contains(QString::fromLatin1(type.fields[i].name)))
                missingStatements.append(QLatin1String("ALTER TABLE ") + table + QLatin1String(" ADD COLUMN ") +
                                         columnDefinitions[i]);
    }
    for (int i = 0; i < type.metaObject->classInfoCount(); ++i) {
        const auto info = type.metaObject->classInfo(i);
        const QString index = QString::fromLatin1(type.name) + u'_' + QLatin1String(info.name());
        if (QByteArrayView(info.name()).startsWith("index") && !existingColumnsAndIndexes.contains(index))
            missingStatements.append(QLatin1String("CREATE INDEX ") + index + QLatin1String(" ON ") + table + u'(' +
                                     QLatin1String(info.value()) + u')');
    }
    return missingStatements;
}

bool Database::createMissingSchema(const RecordType &type, const QStringList &columnDefinitions)
{
    auto missingStatements = findMissingSchemaStatements(type, columnDefinitions);
    if (!connection)
        return false; // the query in findMissingSchemaStatements() has already reported the error
    // Another instance of the program may create the same tables and indexes at the same time. Then this one only
    // creates those that are still missing.
    constexpr int maxAttempts = 4;
    for (int attempt = 1; !missingStatements.isEmpty(); ++attempt) {
        const QString error = runInTransaction([&] {
            for (const auto &statement : std::as_const(missingStatements))
                execute(statement);
        });
        if (error.isEmpty())
            return true;
        const auto remainingStatements = findMissingSchemaStatements(type, columnDefinitions);
        const bool hasOtherInstanceCreatedSome = remainingStatements != missingStatements;
        if (!hasOtherInstanceCreatedSome || attempt == maxAttempts) {
            handleStatementError(error);
            return false;
        }
        missingStatements = remainingStatements;
    }
    return true;
}

void Database::drop(const RecordType &type)
{
    execute(QLatin1String("DROP TABLE IF EXISTS ") + quotedIdentifier(type.name));
    tables.erase(&type);
}

int Database::insert(const RecordType &type, void *record, OnConflict onConflict)
{
    const auto *table = findOrCreateTable(type);
    if (!table)
        return 0;
    const QLatin1String command(onConflict == Replace ? "REPLACE" : "INSERT");
    auto *statement = prepare(command + table->insertSql);
    if (!statement)
        return 0;
    int parameter = 0;
    for (const auto &field : type.fields) {
        const bool isAssignedByDatabase = &field == table->id && table->hasAutoId;
        if (!isAssignedByDatabase)
            SqlValues::bind(statement, ++parameter, field, record);
    }
    const int changed = run(statement);
    if (changed && table->hasAutoId)
        table->id->setValue(record, qint64(sqlite3_last_insert_rowid(connection)));
    return changed;
}

int Database::update(const RecordType &type, const void *record)
{
    const auto *table = findOrCreateTable(type);
    auto *statement = table ? prepare(table->updateSql) : nullptr;
    if (!statement)
        return 0;
    int parameter = 0;
    for (const auto &field : type.fields)
        if (&field != table->id)
            SqlValues::bind(statement, ++parameter, field, record);
    SqlValues::bind(statement, ++parameter, *table->id, record);
    return run(statement);
}

int Database::saveOrUpdate(const RecordType &type, void *record)
{
    const auto *table = findOrCreateTable(type);
    if (!table)
        return 0;
    if (!table->hasAutoId) {
        handleStatementError(QStringLiteral("can't distinguish  save or update "));
        return 0;
    }
    const bool hasId = table->id->value(record).toLongLong() > 0;
    return hasId ? update(type, record) : insert(type, record);
}

int Database::remove(const RecordType &type, const void *record)
{
    const auto *table = findOrCreateTable(type);
    auto *statement = table ? prepare(table->removeSql) : nullptr;
    if (!statement)
        return 0;
    SqlValues::bind(statement, 1, *table->id, record);
    return run(statement);
}
