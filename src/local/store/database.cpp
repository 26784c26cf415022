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
    sqlite3_prepare_v2(file, "PRAGMA quick_check(1)", -1, &check, nullptr);
    const int code = check ? sqlite3_step(check) : sqlite3_errcode(file);
    const int primaryCode = code & 0xff;
    const bool damaged = code == SQLITE_ROW ? SqlValues::readColumnOfCurrentRow(check, 0) != QVariant("ok")
                                            : primaryCode == SQLITE_CORRUPT || primaryCode == SQLITE_NOTADB;
    sqlite3_finalize(check);
    return damaged;
}

} // namespace

Database::Database(const QString &path)
    : path(path)
{
    open();
    // If the file is damaged, continues with a new one, because this data can be fetched or entered again.
    if (file && isDatabaseDamaged(file)) {
        close();
        renameDamagedFile(path);
        open();
    }
}

Database::~Database() { close(); }

void Database::open()
{
    if (const int code = sqlite3_open(path.toUtf8().constData(), &file); code != SQLITE_OK) {
        close();
        openError = path + QLatin1String(": ") + QString::fromUtf8(sqlite3_errstr(code));
        return;
    }
    sqlite3_busy_timeout(file, 5000);
    sqlite3_limit(file, SQLITE_LIMIT_ATTACHED, 0);
    // With write-ahead logging, others can still read the old rows while a transaction writes new ones.
    sqlite3_exec(file, "PRAGMA journal_mode = WAL", nullptr, nullptr, nullptr);
}

void Database::close()
{
    statements.clear();
    sqlite3_close(file);
    file = nullptr;
}

static QString mainDatabaseFileName = QStringLiteral("Ostrel.db");

Database &Database::getInstance() { return of(mainDatabaseFileName); }

void Database::setMainFile(const QString &file) { mainDatabaseFileName = file; }

Database &Database::of(const QString &name)
{
    static std::map<QString, Database> databasesByPath;
    const bool isPath = name.contains(QDir::separator());
    const QString suffix = name.contains(QLatin1String(".db")) ? QString() : QStringLiteral(".db");
    const QString path = isPath ? name : FilePathUtil::getDBUrl(name + suffix);
    return databasesByPath.try_emplace(path, path).first->second;
}

void Database::handleStatementError(const QString &error)
{
    if (!firstStatementError)
        runCatchingErrors([&] { throw std::runtime_error(error.toStdString()); });
    else if (firstStatementError->isEmpty())
        *firstStatementError = error;
}

QString Database::runStatementsUntilError(const std::function<void()> &work)
{
    QString error;
    const auto restore =
        qScopeGuard([this, outer = std::exchange(firstStatementError, &error)] { firstStatementError = outer; });
    work();
    return error;
}

QString Database::runInTransaction(const std::function<void()> &work)
{
    const bool isNested = file && !sqlite3_get_autocommit(file);
    bool isTransactionOpen = false;
    const auto rollBack = qScopeGuard([&] {
        if (isTransactionOpen)
            sqlite3_exec(file, isNested ? "ROLLBACK TO inner_work; RELEASE inner_work" : "ROLLBACK", nullptr, nullptr,
                         nullptr);
    });
    return runStatementsUntilError([&] {
        execute(isNested ? QStringLiteral("SAVEPOINT inner_work") : QStringLiteral("BEGIN IMMEDIATE"));
        isTransactionOpen = firstStatementError->isEmpty();
        if (!isTransactionOpen)
            return;
        work();
        execute(isNested ? QStringLiteral("RELEASE inner_work") : QStringLiteral("COMMIT"));
        isTransactionOpen = !firstStatementError->isEmpty();
    });
}

sqlite3_stmt *Database::prepare(const QString &sql)
{
    if (firstStatementError && !firstStatementError->isEmpty())
        return nullptr;
    if (const auto *known = statements.object(sql))
        return known->handle;
    if (!file) {
        // Outside of runStatementsUntilError(), only the first statement reports the error.
        const bool isAlreadyReported = !firstStatementError && std::exchange(isOpenErrorReported, true);
        if (!isAlreadyReported)
            handleStatementError(openError);
        return nullptr;
    }
    const QByteArray utf8 = sql.toUtf8();
    sqlite3_stmt *handle = nullptr;
    if (sqlite3_prepare_v3(file, utf8.constData(), int(utf8.size()), SQLITE_PREPARE_PERSISTENT, &handle, nullptr) !=
        SQLITE_OK)
        handleStatementError(QString::fromUtf8(sqlite3_errmsg(file)));
    else if (handle)
        statements.insert(sql, new PreparedStatement(handle));
    return handle;
}

sqlite3_stmt *Database::prepare(const QString &sql, const QVariantList &values, Access access)
{
    auto *statement = prepare(sql);
    if (!statement)
        return nullptr;
    if (access == ReadOnly && !sqlite3_stmt_readonly(statement)) {
        handleStatementError(QStringLiteral("a query must not change anything"));
        return nullptr;
    }
    if (sqlite3_bind_parameter_count(statement) != values.size()) {
        handleStatementError(
            QStringLiteral("%1 values for %2 places").arg(values.size()).arg(sqlite3_bind_parameter_count(statement)));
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
        handleStatementError(QString::fromUtf8(sqlite3_errmsg(file)));
    sqlite3_reset(statement);
    return false;
}

int Database::run(sqlite3_stmt *statement)
{
    const int before = sqlite3_total_changes(file);
    while (step(statement))
        ;
    return sqlite3_total_changes(file) - before;
}

QList<QVariantMap> Database::queryRows(const QString &sql, const QVariantList &values)
{
    QList<QVariantMap> list;
    auto *statement = prepare(sql, values, ReadOnly);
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
    auto *statement = prepare(sql, values, ReadOnly);
    if (!step(statement))
        return {};
    const QVariant first = SqlValues::readColumnOfCurrentRow(statement, 0);
    sqlite3_reset(statement);
    return first;
}

void Database::readRecords(const RecordType &type, const QString &sql, const QVariantList &values,
                           const std::function<void *()> &newRecord)
{
    auto *statement = prepare(sql, values, ReadOnly);
    QVarLengthArray<const RecordField *, 64> fields;
    while (step(statement)) {
        if (fields.isEmpty())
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
    auto *statement = prepare(sql, values, ReadWrite);
    return statement ? run(statement) : 0;
}

const Database::Table *Database::table(const RecordType &type)
{
    if (const auto known = tables.find(&type); known != tables.end())
        return &known->second;

    const QString name = quotedIdentifier(type.name);
    Table table;
    QStringList definitions, inserted, updated;
    for (const auto &field : type.fields) {
        const QString column = quotedIdentifier(field.name);
        const bool isId = field.name == "id";
        if (isId) {
            table.id = &field;
            table.hasAutoId = type.qtClassInfoValue("id") == "auto";
            definitions.append(column + (table.hasAutoId ? QLatin1String(" INTEGER PRIMARY KEY AUTOINCREMENT")
                                                         : QLatin1String(" NUMERIC PRIMARY KEY")));
        } else {
            definitions.append(column + u' ' + SqlValues::columnType(field));
            updated.append(column + QLatin1String(" = ?"));
        }
        if (!isId || !table.hasAutoId)
            inserted.append(column);
    }
    if (!table.id) {
        handleStatementError(QString::fromLatin1(type.name) + QLatin1String(" has no id"));
        return nullptr;
    }
    // Returns the statements that create missing tables, columns and indexes.
    const auto findMissingSchemaStatements = [&] {
        QSet<QString> existingNames;
        for (const auto &row : queryRows(QStringLiteral("SELECT name FROM pragma_table_info(?1) "
                                                        "UNION ALL SELECT name FROM pragma_index_list(?1)"),
                                         {QString::fromLatin1(type.name)}))
            existingNames.insert(row.first().toString());
        QStringList statements;
        if (existingNames.isEmpty())
            statements.append(QLatin1String("CREATE TABLE ") + name + u'(' + definitions.join(u',') + u')');
        else
            for (qsizetype i = 0; i < type.fields.size(); ++i)
                if (!existingNames.contains(QString::fromLatin1(type.fields[i].name)))
                    statements.append(QLatin1String("ALTER TABLE ") + name + QLatin1String(" ADD COLUMN ") +
                                      definitions[i]);
        for (int i = 0; i < type.metaObject->classInfoCount(); ++i) {
            const auto info = type.metaObject->classInfo(i);
            const QString index = QString::fromLatin1(type.name) + u'_' + QLatin1String(info.name());
            if (QByteArrayView(info.name()).startsWith("index") && !existingNames.contains(index))
                statements.append(QLatin1String("CREATE INDEX ") + index + QLatin1String(" ON ") + name + u'(' +
                                  QLatin1String(info.value()) + u')');
        }
        return statements;
    };
    auto statements = findMissingSchemaStatements();
    if (!file)
        return nullptr;
    for (int attempts = 0; !statements.isEmpty(); ++attempts) {
        const QString error = runInTransaction([&] {
            for (const auto &statement : std::as_const(statements))
                execute(statement);
        });
        if (error.isEmpty())
            break;
        // Another instance of the program may have created the table at the same time. Only tries again if something
        // was created.
        const auto remainingStatements = findMissingSchemaStatements();
        if (attempts > 2 || remainingStatements == statements) {
            handleStatementError(error);
            return nullptr;
        }
        statements = remainingStatements;
    }

    const QString whereId = QStringLiteral(" WHERE id = ?");
    table.insertSql = QLatin1String(" INTO ") + name + u'(' + inserted.join(u',') + QLatin1String(") VALUES (") +
                      QStringList(inserted.size(), QStringLiteral("?")).join(u',') + u')';
    table.updateSql = QLatin1String("UPDATE ") + name + QLatin1String(" SET ") + updated.join(u',') + whereId;
    table.removeSql = QLatin1String("DELETE FROM ") + name + whereId;
    return &tables.emplace(&type, table).first->second;
}

void Database::drop(const RecordType &type)
{
    execute(QLatin1String("DROP TABLE IF EXISTS ") + quotedIdentifier(type.name));
    tables.erase(&type);
}

int Database::insert(const RecordType &type, void *record, OnConflict onConflict)
{
    const auto *table = this->table(type);
    auto *statement =
        table ? prepare((onConflict == Replace ? QLatin1String("REPLACE") : QLatin1String("INSERT")) + table->insertSql)
              : nullptr;
    if (!statement)
        return 0;
    int parameter = 0;
    for (const auto &field : type.fields)
        if (&field != table->id || !table->hasAutoId)
            SqlValues::bind(statement, ++parameter, field, record);
    const int changed = run(statement);
    if (changed && table->hasAutoId)
        table->id->setValue(record, qint64(sqlite3_last_insert_rowid(file)));
    return changed;
}

int Database::update(const RecordType &type, const void *record)
{
    const auto *table = this->table(type);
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
    const auto *table = this->table(type);
    if (!table)
        return 0;
    if (!table->hasAutoId) {
        handleStatementError(QStringLiteral("can't distinguish  save or update "));
        return 0;
    }
    return table->id->value(record).toLongLong() > 0 ? update(type, record) : insert(type, record);
}

int Database::remove(const RecordType &type, const void *record)
{
    const auto *table = this->table(type);
    auto *statement = table ? prepare(table->removeSql) : nullptr;
    if (!statement)
        return 0;
    SqlValues::bind(statement, 1, *table->id, record);
    return run(statement);
}
