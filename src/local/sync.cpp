#include "local/sync.h"

#include "base/program/config.h"
#include "base/text/language.h"
#include "base/user_action.h"
#include "local/codes/code_cache_service.h"
#include "local/codes/code_table_cache.h"
#include "local/language_util.h"
#include "local/store/key_value_store.h"
#include "local/store/storage.h"
#include "remote/amf.h"
#include "remote/compress.h"

#include <QFile>
#include <QThreadPool>
#include <QUrl>

using namespace EncryptedLocalStoreUtil;

namespace {

using ProgressCallback = std::function<void(int percent)>;

// Some tables store the list order as text. If it isn't a number, replaces it by 0.
void replaceInvalidListOrder(const RecordType &type, QVariant &row)
{
    const auto *listOrder = type.field("listOrder");
    if (!listOrder || listOrder->kind != RecordField::Text)
        return;
    const QString text = listOrder->value(row.constData()).toString();
    bool isNumber;
    text.toDouble(&isNumber);
    if (!text.isEmpty() && !isNumber)
        listOrder->setValue(row.data(), QStringLiteral("0"));
}

// Replaces all rows of a table, because the server always sends whole tables. Skips invalid rows. Calls `countRow` for
// each row.
void replaceRows(Database &database, const RecordType &type, QVariantList &rows, const std::function<void()> &countRow)
{
    const auto *id = type.field("id");
    database.execute(QLatin1String("DELETE FROM ") + QLatin1String(type.name));
    int skippedCount = 0;
    for (auto &row : rows) {
        countRow();
        const bool isValid = row.metaType() == type.type && id->value(row.constData()).value<Num>() > 0;
        if (!isValid) {
            ++skippedCount;
            continue;
        }
        replaceInvalidListOrder(type, row);
        database.insert(type, row.data(), Database::Replace); // if an id occurs twice, the last row counts
    }
    if (skippedCount)
        qWarning().noquote() << skippedCount << "rows left out of" << type.name;
}

const RecordType *findTableType(const QString &entityName)
{
    for (const auto *type : codeTableTypes()) {
        const QLatin1String nameOnServer(type->wireName); // "com.ostrel.entity.CodeBase"
        if (entityName == nameOnServer)
            return type;
    }
    return nullptr;
}

// Uncompresses and decodes a reply, and stores it in `content`. Returns an error text, which is empty on success.
QString decodeReply(const QByteArray &compressed, QVariant &content, const QMetaType &expectedType)
{
    const QByteArray bytes = SimpleBytesCompress::uncompress(compressed);
    const auto decoded = amf::decode(bytes);
    content = decoded.value;
    if (bytes.isEmpty() || !decoded.error.isEmpty() || content.metaType() != expectedType)
        return QLatin1String("unreadable code tables ") + decoded.error;
    return {};
}

// Stores the time of a table's last change on the server.
void replaceTableTimestamp(Database &database, const QString &entityName, CodeCache timestamp)
{
    database.execute("DELETE FROM CodeCache WHERE entityName = ? AND hotelGroupId = ? AND hotelId = ?",
                     {entityName, timestamp.hotelGroupId.toDouble(), timestamp.hotelId.toDouble()});
    database.insert(RecordType::of<CodeCache>(), &timestamp, Database::Replace);
}

// A reply is a map. "com.ostrel.entity.CodeBase" contains the rows of this table, and "time.com.ostrel.entity.CodeBase"
// the time of its last change.
constexpr QLatin1String timestampPrefix{"time."};

// Stores the tables of a reply. Returns an error text, which is empty on success. After an error, the database is
// unchanged.
QString storeTables(const QString &path, const QByteArray &compressed, bool replacesAll,
                    const ProgressCallback &progress)
{
    QVariant content;
    if (const QString error = decodeReply(compressed, content, QMetaType::fromType<QVariantMap>()); !error.isEmpty())
        return error;
    auto tables = content.toMap();
    qsizetype totalRows = 0, storedRows = 0;
    for (const auto &rows : std::as_const(tables))
        totalRows += rows.toList().size();
    const auto countStoredRow = [&] { // only called if there are rows, so totalRows isn't 0
        const qsizetype previousPercent = storedRows * 100 / totalRows;
        ++storedRows;
        const qsizetype percent = storedRows * 100 / totalRows;
        if (percent > previousPercent)
            progress(int(percent));
    };

    Database database(path);
    return database.runInTransaction([&] {
        database.loadClass<CodeCache>();
        if (replacesAll)
            database.execute("DELETE FROM CodeCache"); // the timestamps of all old tables
        for (auto entry = tables.begin(); entry != tables.end(); ++entry) {
            if (entry.key().startsWith(timestampPrefix))
                continue;
            const auto *type = findTableType(entry.key());
            if (!type) {
                qWarning().noquote() << "no such code table:" << entry.key();
                continue;
            }
            database.loadClass(*type);
            auto rows = entry->toList();
            replaceRows(database, *type, rows, countStoredRow);
            const auto timestamp = tables.value(timestampPrefix + entry.key());
            // Without a timestamp, the next synchronisation fetches the table again.
            if (timestamp.metaType() == QMetaType::fromType<CodeCache>())
                replaceTableTimestamp(database, entry.key(), timestamp.value<CodeCache>());
        }
    });
}

QString storeTableIfNewer(const QString &path, const QByteArray &compressed, const RecordType &type,
                          const HotelIds &hotel, const QDateTime &modified)
{
    QVariant content;
    if (const QString error = decodeReply(compressed, content, QMetaType::fromType<QVariantList>()); !error.isEmpty())
        return error;
    auto rows = content.toList();
    Database database(path);
    return database.runInTransaction([&] {
        database.loadClass(type);
        // Only changes an older timestamp. A missing one counts as older.
        const int changedTimestamps = database.execute(
            "UPDATE CodeCache SET modifyDatetime = ?1 WHERE entityName = ?2 AND "
            "hotelGroupId = ?3 AND hotelId = ?4 AND coalesce(modifyDatetime, 0) < ?1",
            {modified, QString::fromLatin1(type.wireName), hotel.group.toDouble(), hotel.hotel.toDouble()});
        // Another instance of the program, or a reply that arrived earlier, may already have stored a newer version of
        // the table. Then no timestamp was changed.
        const bool isLatest = changedTimestamps > 0;
        const auto ignoreProgress = [] {};
        if (isLatest)
            replaceRows(database, type, rows, ignoreProgress);
    });
}

// Runs `work` in a background thread, then `then` in the main thread, with the error text that `work` has returned.
void runInBackground(const std::function<QString()> &work, const std::function<void(const QString &error)> &then)
{
    auto *objectInMainThread = CodeTableCache::instance(); // any object whose events the main thread handles
    const auto action = UserActionId::current();
    QThreadPool::globalInstance()->start([work, then, objectInMainThread, action] {
        const QString error = work();
        QMetaObject::invokeMethod(objectInMainThread, [error, then, action] {
            const UserActionScope actionScope(action); // `then` belongs to the user action that has started the work
            if (error.isEmpty())
                CodeTableCache::invalidate();
            then(error);
        });
    });
}

// Called in the background thread. The SyncDBUtil may be destroyed meanwhile.
void emitProgress(const QPointer<SyncDBUtil> &sync, int percent)
{
    QMetaObject::invokeMethod(CodeTableCache::instance(), [sync, percent] {
        if (sync)
            Q_EMIT sync->progressChanged(percent);
    });
}

QList<CodeCache> tableTimestamps(const HotelIds &hotel)
{
    return Database::getInstance().select<CodeCache>("WHERE hotelGroupId = ? AND hotelId = ?",
                                                     {hotel.group.toDouble(), hotel.hotel.toDouble()});
}

// After an error, the next synchronisation fetches all tables.
void requestAllCodeTablesIfFailed(const QString &error)
{
    if (error.isEmpty())
        return;
    qWarning().noquote() << error;
    fetchAllCodeTablesAtNextSync();
}

} // namespace

void SyncDBUtil::selectHotelDatabaseAndTexts(const QString &hotelCode, bool training)
{
    LanguageUtil::loadHotelTexts(hotelCode);
    const auto file = "Ostrel_" + QString::fromLatin1(QUrl::toPercentEncoding(hotelCode)) +
                      (training ? QLatin1String("_training.db") : QLatin1String(".db"));
    const auto path = FilePathUtil::getDBUrl(file);
    if (Database::getInstance().path == path)
        return;
    // Older versions of the program have stored the data of all hotels in one file, with the messages that the user has
    // received. A hotel's own file begins as a copy of it, so that no message is lost. The file for training begins
    // empty.
    auto &oldDatabase = Database::of(QStringLiteral("Ostrel.db"));
    const bool isFirstUseOfHotel = !training && !QFile::exists(path);
    if (isFirstUseOfHotel) {
        // Moves the latest changes from the write-ahead log to the file, so that they are copied, too.
        oldDatabase.execute(QStringLiteral("PRAGMA wal_checkpoint(TRUNCATE)"));
        QFile::copy(oldDatabase.path, path);
    }
    Database::setMainFile(file);
    CodeTableCache::invalidate();
}

// Describes which tables were requested, and where they are stored.
struct SyncDBUtil::TableRequest
{
    QString databasePath;
    bool fetchesAll;
    QString trainingMode; // "true" if the tables are for training
};

void SyncDBUtil::run()
{
    // Creates missing tables in the main thread. If the background thread did that, the main thread would have to wait
    // before reading them.
    auto &database = Database::getInstance();
    database.runInTransaction([&] {
        for (const auto *type : codeTableTypes())
            database.loadClass(*type);
    });

    QVariantMap times;
    const HotelIds loggedInHotel;
    for (const auto &timestamp : tableTimestamps(loggedInHotel))
        times.insert(timestamp.entityName, timestamp.modifyDatetime);
    const QString trainingMode = LoadConfig::isTrain ? QStringLiteral("true") : QStringLiteral("false");
    const bool hasTrainingModeChanged = getItem(LAST_IS_TRAIN) != trainingMode; // training has its own tables
    const bool wereAllRequested = getItem(DB_BUILD_FLAG) == u"true";            // by the user, or after an error
    const bool fetchesAll = times.isEmpty() || wereAllRequested || hasTrainingModeChanged;
    if (fetchesAll)
        fetchAllCodeTablesAtNextSync(); // if this synchronisation fails, the next one also fetches all

    const TableRequest request{database.path, fetchesAll, trainingMode};
    const QVariant timesOfLocalTables = fetchesAll ? QVariant() : QVariant(times); // invalid to request all tables
    CodeCacheFacadeService::listCompressedCache(
        timesOfLocalTables, {this, [this, request](const QByteArray &compressed) { storeReply(request, compressed); }},
        {this, &SyncDBUtil::handleFault});
}

void SyncDBUtil::storeReply(const TableRequest &request, const QByteArray &compressed)
{
    const QPointer self(this);
    const auto store = [=] {
        const auto reportProgress = [self](int percent) { emitProgress(self, percent); };
        return storeTables(request.databasePath, compressed, request.fetchesAll, reportProgress);
    };
    const auto finish = [=](const QString &error) {
        if (request.fetchesAll && error.isEmpty()) {
            setItem(LAST_IS_TRAIN, request.trainingMode);
            setItem(DB_BUILD_FLAG, "false");
        }
        // After an error, the local timestamps are unchanged, so the next synchronisation requests the same tables
        // again.
        if (self && error.isEmpty())
            Q_EMIT self->syncSuccess();
        else if (self)
            Q_EMIT self->syncFailed(error + u'\n' + Language::text("synchronize_error"));
    };
    runInBackground(store, finish);
}

void SyncDBUtil::handleFault(const Fault &fault)
{
    // The usual message for a lost reply asks the user to check whether data was saved. Here, nothing was to be saved,
    // so the message only says that the server can't be reached.
    const auto serverUnreachable = u"Channel.Call.Failed"_qs;
    Q_EMIT syncFailed(fault.isReplyLost() ? connectionFaultText(serverUnreachable) : faultText(fault));
}

// Fetches a single table after the server has announced that it was changed. Returns false if that isn't necessary.
bool SyncDBUtil::asyncCode(const HotelIds &hotel, const QString &entityName, const QDateTime &modifyDatetime)
{
    const auto *type = findTableType(entityName);
    const auto timestamps = tableTimestamps(hotel);
    const auto localTimestamp = std::find_if(timestamps.begin(), timestamps.end(), [&](const CodeCache &timestamp) {
        return timestamp.entityName == entityName;
    });
    const bool hasLocalCopy = type && localTimestamp != timestamps.end();
    if (!hasLocalCopy || modifyDatetime <= localTimestamp->modifyDatetime)
        return false;

    const auto storeTable = [=, path = Database::getInstance().path](const QByteArray &compressed) {
        runInBackground([=] { return storeTableIfNewer(path, compressed, *type, hotel, modifyDatetime); },
                        requestAllCodeTablesIfFailed);
    };
    const auto requestAllLater = [](const Fault &fault) { requestAllCodeTablesIfFailed(faultText(fault)); };
    const QDateTime since; // invalid: fetches all rows
    CodeCacheFacadeService::findCompressedCache(since, entityName, {CodeTableCache::instance(), storeTable},
                                                {CodeTableCache::instance(), requestAllLater});
    return true;
}

void SyncDBUtil::clearCacheIfTablesChanged()
{
    static QString lastTimestamps; // of all tables, in one text
    const auto currentTimestamps =
        Database::getInstance()
            .value("SELECT group_concat(entityName || modifyDatetime || hotelId) FROM CodeCache")
            .toString();
    if (currentTimestamps == lastTimestamps)
        return;
    lastTimestamps = currentTimestamps;
    CodeTableCache::invalidate();
}
