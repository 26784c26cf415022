#include "local/store/sealed_store.h"

#include "base/callback.h"
#include "base/program/process.h"
#include "base/text/language.h"
#include "local/store/database.h"
#include "local/store/encryption.h"
#include "local/store/storage.h"
#include "remote/amf.h"

#include <QCoreApplication>
#include <QTimer>

// A row of the encrypted file, with one of the stored values. Most of them are unfinished work of a user.
struct KeptWork : Record
{
    Q_GADGET
    Q_CLASSINFO("file", "Kept.db")
    Q_CLASSINFO("id", "auto")
    Q_CLASSINFO("index_1", "owner,key")
    Q_CLASSINFO("index_2", "owner,until")
    FIELD(int, id)
    FIELD(QString, owner)
    FIELD(QString, key)
    FIELD(QByteArray, content)
    FIELD(bool, isLost)     // the content can't be decrypted, and the user was informed
    FIELD(qint64, program)  // the id of the process that has locked the value with a ValueLock; otherwise 0
    FIELD(QDateTime, until) // when the value expires
};
RECORDS(KeptWork)

namespace {

Database &encryptedValuesDatabase()
{
    auto &database = Database::of<KeptWork>();
    database.loadClass<KeptWork>(); // creates the table if necessary
    return database;
}

using OwnerAndKey = std::pair<QString, QString>;

// A change that couldn't be written to the file yet. If `value` is invalid, the stored value will be deleted.
struct PendingValueWrite
{
    QVariant value;
    QDateTime valueExpiryTime;
    int version;       // -1, -2, ... in the order of the changes; a written value has the id of its row instead
    int replacedRowId; // the id of the row that this change replaces
};
QHash<QString, QHash<QString, PendingValueWrite>> pendingWrites; // by owner and key
// When a pending write succeeds at last, the value gets a row with a new id. The value itself is the same, so it must
// keep the version number that it had before.
struct ValueVersionBeforeRetry
{
    int newRowId, version;
};
QHash<OwnerAndKey, ValueVersionBeforeRetry> valueVersionsBeforeRetry;

QSet<OwnerAndKey> valuesLockedHere; // values that this instance of the program has locked

// Stores the process id in the row, so that other instances know that the value is locked. An id of 0 unlocks it.
void writeLockingProcessIdToRow(const QString &owner, const QString &key, qint64 pid)
{
    encryptedValuesDatabase().runStatementsUntilError([&] {
        encryptedValuesDatabase().execute("UPDATE KeptWork SET program = ? WHERE owner = ? AND key = ?",
                                          {pid, owner, key});
    });
}

int findRowId(const QString &owner, const QString &key)
{
    return encryptedValuesDatabase().value("SELECT id FROM KeptWork WHERE owner = ? AND key = ?", {owner, key}).toInt();
}

// Replaces the stored value, or deletes it if `content` is empty. Returns an error text, which is empty on success.
QString writeEncryptedValue(const QString &owner, const QString &key, const QByteArray &content,
                            const QDateTime &expiryTime = {})
{
    KeptWork row;
    row.owner = owner;
    row.key = key;
    row.until = expiryTime;
    row.program = valuesLockedHere.contains({owner, key}) ? QCoreApplication::applicationPid() : 0;
    row.content = content.isEmpty() ? content : Encryption::encrypt(content);
    const bool hasEncryptionFailed = !content.isEmpty() && row.content.isEmpty();
    if (hasEncryptionFailed)
        return QStringLiteral("no key to seal with");
    const auto error = encryptedValuesDatabase().runInTransaction([&] {
        encryptedValuesDatabase().execute("DELETE FROM KeptWork WHERE owner = ? AND key = ?", {owner, key});
        // Deletes expired values. Pending changes contain the ids of the rows that they replace, so no row may
        // disappear before they are written.
        if (pendingWrites[owner].isEmpty())
            encryptedValuesDatabase().execute("DELETE FROM KeptWork WHERE owner = ? AND until < ?",
                                              {owner, QDateTime::currentDateTime()});
        if (!content.isEmpty())
            encryptedValuesDatabase().save(row);
    });
    if (error.isEmpty()) {
        pendingWrites[owner].remove(key);
        valueVersionsBeforeRetry.remove({owner, key});
    }
    return error;
}

void retryPendingWrites()
{
    QMap<int, OwnerAndKey> retryOrder; // sorted by number: the oldest change is 1, because its version is -1
    for (auto owner = pendingWrites.cbegin(); owner != pendingWrites.cend(); ++owner)
        for (auto pending = owner->cbegin(); pending != owner->cend(); ++pending)
            retryOrder.insert(-pending->version, {owner.key(), pending.key()});
    for (const auto &ownerAndKey : std::as_const(retryOrder)) {
        const auto &[owner, key] = ownerAndKey;
        const auto pending = pendingWrites[owner][key];
        const bool hasOtherInstanceStoredNewerValue = findRowId(owner, key) != pending.replacedRowId;
        if (hasOtherInstanceStoredNewerValue) {
            pendingWrites[owner].remove(key);
            continue;
        }
        const auto content = pending.value.isValid() ? amf::encode(pending.value) : QByteArray();
        const auto error = writeEncryptedValue(owner, key, content, pending.valueExpiryTime);
        if (error.isEmpty() && pending.value.isValid())
            valueVersionsBeforeRetry.insert(ownerAndKey, {findRowId(owner, key), pending.version});
    }
}

void queueWrite(const QString &owner, const QString &key, const QVariant &value, const QDateTime &expiryTime = {})
{
    static int lastVersion = 0;
    pendingWrites[owner][key] = {value, expiryTime, --lastVersion, findRowId(owner, key)};
    static QTimer *retryTimer = nullptr; // never stops, because a retry without pending writes does nothing
    if (!retryTimer) {
        retryTimer = new QTimer(QCoreApplication::instance());
        QObject::connect(retryTimer, &QTimer::timeout, retryPendingWrites);
    }
    if (!retryTimer->isActive())
        retryTimer->start(SealedStore::writeRetryInterval);
}

QVariantList decryptRows(const QList<KeptWork> &rows)
{
    QVariantList values;
    bool isDamaged = false;
    for (auto row : rows) {
        if (const auto content = Encryption::decrypt(row.content)) {
            values.append(amf::decode(*content).value);
        } else if (!row.isLost) {
            isDamaged = true;
            row.isLost = true;
            encryptedValuesDatabase().update(row);
        }
    }
    if (isDamaged) {
        const auto path = encryptedValuesDatabase().path;
        reportDamagedFile(path, path); // the file isn't renamed, because its other values can still be read
    }
    return values;
}

} // namespace

void SealedStore::save(const QString &owner, const QString &key, const QVariant &value, const QDateTime &expiryTime)
{
    const auto content = amf::encode(value);
    const auto error = writeEncryptedValue(owner, key, content, expiryTime);
    static bool isUserInformed = false;
    if (error.isEmpty()) {
        isUserInformed = false;
        return;
    }
    const auto valueAsReadFromFile = amf::decode(content).value; // load() returns it meanwhile, with the same types
    queueWrite(owner, key, valueAsReadFromFile, expiryTime);
    if (isUserInformed)
        return;
    isUserInformed = true;
    qWarning().noquote() << "Work isn't kept:" << error;
    reportUncaughtError(Language::text("work_not_written")); // shows the text to the user
}

void SealedStore::remove(const QString &owner, const QString &key)
{
    const QByteArray noContent;
    const bool isDeleted = writeEncryptedValue(owner, key, noContent).isEmpty();
    if (!isDeleted)
        queueWrite(owner, key, QVariant()); // deletes the value later
}

void SealedStore::removeAll(const QString &owner)
{
    for (const auto &key : keys(owner))
        remove(owner, key);
}

void SealedStore::changeOwnerOfValues(const QString &owner, const QString &newOwner)
{
    encryptedValuesDatabase().runStatementsUntilError([&] {
        encryptedValuesDatabase().execute("UPDATE KeptWork SET owner = ? WHERE owner = ?", {newOwner, owner});
    });
}

QVariantList SealedStore::loadValuesOfOwner(const QString &owner)
{
    QMap<int, QVariant> pendingByVersion; // the latest first, because its version is the lowest negative number
    for (const auto &pending : std::as_const(pendingWrites[owner]))
        if (pending.value.isValid() && !pending.valueExpiryTime.isValid())
            pendingByVersion.insert(pending.version, pending.value);
    auto rows =
        encryptedValuesDatabase().select<KeptWork>("WHERE owner = ? AND until IS NULL ORDER BY id DESC", {owner});
    rows.removeIf([&](const KeptWork &row) { return pendingWrites[owner].contains(row.key); });
    return pendingByVersion.values() + decryptRows(rows);
}

QVariant SealedStore::load(const QString &owner, const QString &key)
{
    if (const auto pending = pendingWrites[owner].constFind(key); pending != pendingWrites[owner].constEnd())
        return pending->value;
    // This can also be an expired value, because it is only deleted when another one is written.
    return decryptRows(encryptedValuesDatabase().select<KeptWork>("WHERE owner = ? AND key = ?", {owner, key}))
        .value(0);
}

QHash<QString, int> SealedStore::versionNumbersByKey(const QString &owner)
{
    QHash<QString, int> versions;
    for (const auto &row :
         encryptedValuesDatabase().queryRows("SELECT key, id FROM KeptWork WHERE owner = ?", {owner})) {
        const auto key = row["key"].toString();
        const int id = row["id"].toInt();
        const auto beforeRetry = valueVersionsBeforeRetry.value({owner, key});
        const bool wasWrittenByRetry = beforeRetry.newRowId == id;
        versions.insert(key, wasWrittenByRetry ? beforeRetry.version : id);
    }
    const auto &pending = pendingWrites[owner];
    for (auto change = pending.begin(); change != pending.end(); ++change)
        if (change->value.isValid())
            versions.insert(change.key(), change->version);
        else
            versions.remove(change.key());
    return versions;
}

QStringList SealedStore::keys(const QString &owner)
{
    const auto &pending = pendingWrites[owner];
    QMap<int, QString> pendingByVersion; // the latest first, as in loadValuesOfOwner()
    for (auto change = pending.begin(); change != pending.end(); ++change)
        if (change->value.isValid())
            pendingByVersion.insert(change->version, change.key());
    QStringList keys = pendingByVersion.values();
    for (const auto &row :
         encryptedValuesDatabase().queryRows("SELECT key FROM KeptWork WHERE owner = ? ORDER BY id DESC", {owner}))
        if (const auto key = row["key"].toString(); !pending.contains(key))
            keys << key;
    return keys;
}

bool SealedStore::isValueLockedByAnyInstance(const QString &owner, const QString &key)
{
    if (valuesLockedHere.contains({owner, key}))
        return true;
    const auto lockingProcessId = encryptedValuesDatabase()
                                      .value("SELECT program FROM KeptWork WHERE owner = ? AND key = ?", {owner, key})
                                      .toLongLong();
    // If the row still contains the id of this process, the lock was released, but the row couldn't be written.
    const bool isReleasedLock = lockingProcessId == QCoreApplication::applicationPid();
    return !isReleasedLock && isMivoProcess(lockingProcessId);
}

std::shared_ptr<SealedStore::ValueLock> SealedStore::tryAcquireValueLock(const QString &owner, const QString &key)
{
    std::shared_ptr<ValueLock> lock;
    const auto lockIfFree = [&] {
        if (!isValueLockedByAnyInstance(owner, key))
            lock = std::make_shared<ValueLock>(owner, key);
    };
    // In the transaction, no other instance can lock the value between the check and the change.
    const auto error = encryptedValuesDatabase().runInTransaction(lockIfFree);
    const bool isFileUnwritable = !error.isEmpty();
    if (isFileUnwritable && !lock)
        lockIfFree(); // this instance still has to process its own values
    return lock;
}

SealedStore::ValueLock::ValueLock(const QString &owner, const QString &key)
    : owner(owner)
    , key(key)
{
    valuesLockedHere.insert({owner, key});
    writeLockingProcessIdToRow(owner, key, QCoreApplication::applicationPid());
}

void SealedStore::ValueLock::release()
{
    if (isReleased)
        return;
    isReleased = true;
    const bool isProgramExiting = !QCoreApplication::instance();
    if (isProgramExiting)
        return; // locks of a process that has ended are ignored
    valuesLockedHere.remove({owner, key});
    writeLockingProcessIdToRow(owner, key, 0);
}

#include "sealed_store.moc"
