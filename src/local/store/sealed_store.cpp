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
    FIELD(bool, isLost)     // can't be read, as the user knows
    FIELD(qint64, program)  // that is at it
    FIELD(QDateTime, until) // it goes by itself
};
RECORDS(KeptWork)

namespace {

Database &store()
{
    auto &database = Database::of<KeptWork>();
    database.loadClass<KeptWork>();
    return database;
}

using Place = std::pair<QString, QString>; // owner and key

// What the disk is behind with, by owner and key: nothing for what is to go.
struct PendingWrite
{
    QVariant value;
    QDateTime until;
    int version;
    int replacedId; // what the disk has there
};
QHash<QString, QHash<QString, PendingWrite>> pendingWrites;
// What was written late keeps its number.
struct DelayedWrite
{
    int id, version;
};
QHash<Place, DelayedWrite> delayedWrites;

QSet<Place> claimed; // here

// Another program may need to know.
void mark(const QString &owner, const QString &key, qint64 program)
{
    store().attempt([&] {
        store().execute("UPDATE KeptWork SET program = ? WHERE owner = ? AND key = ?", {program, owner, key});
    });
}

int idOf(const QString &owner, const QString &key)
{
    return store().value("SELECT id FROM KeptWork WHERE owner = ? AND key = ?", {owner, key}).toInt();
}

// In place of what is there; nothing takes it away. Answers what went wrong.
QString write(const QString &owner, const QString &key, const QByteArray &content, const QDateTime &until = {})
{
    KeptWork kept;
    kept.owner = owner;
    kept.key = key;
    kept.until = until;
    kept.program = claimed.contains({owner, key}) ? QCoreApplication::applicationPid() : 0;
    kept.content = content.isEmpty() ? content : Encryption::encrypt(content);
    if (kept.content.isEmpty() != content.isEmpty())
        return QStringLiteral("no key to seal with");
    const auto error = store().transaction([&] {
        store().execute("DELETE FROM KeptWork WHERE owner = ? AND key = ?", {owner, key});
        if (pendingWrites[owner].isEmpty()) // what waits there is told by the row that it replaces
            store().execute("DELETE FROM KeptWork WHERE owner = ? AND until < ?",
                            {owner, QDateTime::currentDateTime()});
        if (!content.isEmpty())
            store().save(kept);
    });
    if (error.isEmpty()) {
        pendingWrites[owner].remove(key);
        delayedWrites.remove({owner, key});
    }
    return error;
}

void retryPendingWrites()
{
    QMap<int, Place> behind; // the oldest first
    for (auto owner = pendingWrites.cbegin(); owner != pendingWrites.cend(); ++owner)
        for (auto late = owner->cbegin(); late != owner->cend(); ++late)
            behind.insert(-late->version, {owner.key(), late.key()});
    for (const auto &place : std::as_const(behind)) {
        const auto &[owner, key] = place;
        const auto [what, until, version, replaced] = pendingWrites[owner][key];
        if (idOf(owner, key) != replaced) // another program has kept something newer
            pendingWrites[owner].remove(key);
        else if (write(owner, key, what.isValid() ? amf::encode(what) : QByteArray(), until).isEmpty() &&
                 what.isValid())
            delayedWrites.insert(place, {idOf(owner, key), version});
    }
}

void queueWrite(const QString &owner, const QString &key, const QVariant &what, const QDateTime &until = {})
{
    static int version = 0;
    pendingWrites[owner][key] = {what, until, --version, idOf(owner, key)};
    static QTimer *again = nullptr;
    if (!again) {
        again = new QTimer(QCoreApplication::instance());
        QObject::connect(again, &QTimer::timeout, retryPendingWrites);
    }
    if (!again->isActive())
        again->start(SealedStore::retryInterval);
}

QVariantList read(const QList<KeptWork> &rows)
{
    QVariantList all;
    bool isDamaged = false;
    for (auto kept : rows) {
        if (const auto content = Encryption::decrypt(kept.content)) {
            all.append(amf::decode(*content).value);
        } else if (!kept.isLost) {
            isDamaged = true;
            kept.isLost = true;
            store().update(kept);
        }
    }
    if (isDamaged)
        reportDataLoss(store().path, store().path);
    return all;
}

} // namespace

void SealedStore::save(const QString &owner, const QString &key, const QVariant &what, const QDateTime &until)
{
    const auto content = amf::encode(what);
    const auto error = write(owner, key, content, until);
    static bool isTold = false;
    if (error.isEmpty()) {
        isTold = false;
        return;
    }
    queueWrite(owner, key, amf::decode(content).value, until);
    if (std::exchange(isTold, true))
        return;
    qWarning().noquote() << "Work isn't kept:" << error;
    runCatchingErrors([&] { throw std::runtime_error(Language::text("work_not_written").toStdString()); });
}

void SealedStore::remove(const QString &owner, const QString &key)
{
    if (!write(owner, key, {}).isEmpty())
        queueWrite(owner, key, {});
}

void SealedStore::removeAll(const QString &owner)
{
    for (const auto &key : versions(owner).keys())
        remove(owner, key);
}

void SealedStore::changeOwner(const QString &owner, const QString &to)
{
    store().attempt([&] { store().execute("UPDATE KeptWork SET owner = ? WHERE owner = ?", {to, owner}); });
}

QVariantList SealedStore::loadAll(const QString &owner)
{
    QVariantList all;
    for (const auto &late : std::as_const(pendingWrites[owner]))
        if (late.value.isValid() && !late.until.isValid())
            all << late.value;
    auto rows = store().select<KeptWork>("WHERE owner = ? AND until IS NULL ORDER BY id DESC", {owner});
    rows.removeIf([&](const KeptWork &kept) { return pendingWrites[owner].contains(kept.key); });
    return all + read(rows);
}

QVariant SealedStore::load(const QString &owner, const QString &key)
{
    if (const auto late = pendingWrites[owner].constFind(key); late != pendingWrites[owner].constEnd())
        return late->value;
    return read(store().select<KeptWork>("WHERE owner = ? AND key = ?", {owner, key})).value(0);
}

QHash<QString, int> SealedStore::versions(const QString &owner)
{
    QHash<QString, int> versions;
    for (const auto &row : store().rows("SELECT key, id FROM KeptWork WHERE owner = ?", {owner})) {
        const auto key = row["key"].toString();
        const int id = row["id"].toInt();
        const auto late = delayedWrites.value({owner, key});
        versions.insert(key, late.id == id ? late.version : id);
    }
    const auto &late = pendingWrites[owner];
    for (auto kept = late.begin(); kept != late.end(); ++kept)
        kept->value.isValid() ? void(versions.insert(kept.key(), kept->version)) : void(versions.remove(kept.key()));
    return versions;
}

bool SealedStore::isClaimed(const QString &owner, const QString &key)
{
    const auto other = store().value("SELECT program FROM KeptWork WHERE owner = ? AND key = ?", {owner, key});
    return claimed.contains({owner, key}) ||
           (other.toLongLong() != QCoreApplication::applicationPid() && isMivoProcess(other.toLongLong()));
}

std::shared_ptr<SealedStore::Claim> SealedStore::claim(const QString &owner, const QString &key)
{
    return isClaimed(owner, key) ? nullptr : std::make_shared<Claim>(owner, key);
}

SealedStore::Claim::Claim(const QString &owner, const QString &key)
    : owner(owner)
    , key(key)
{
    claimed.insert({owner, key});
    mark(owner, key, QCoreApplication::applicationPid());
}

void SealedStore::Claim::release()
{
    if (std::exchange(isReleased, true) || !QCoreApplication::instance()) // one that ends holds nothing
        return;
    claimed.remove({owner, key});
    mark(owner, key, 0);
}

#include "sealed_store.moc"
