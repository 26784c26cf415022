#include "local/store/kept.h"

#include "base/reply.h"
#include "local/store/database.h"
#include "local/store/sealed.h"
#include "local/store/storage.h"
#include "remote/amf.h"

struct KeptWork : Record
{
    Q_GADGET
    Q_CLASSINFO("file", "Kept.db")
    Q_CLASSINFO("id", "auto")
    FIELD(int, id)
    FIELD(QString, owner)
    FIELD(QString, key)
    FIELD(QByteArray, content)
    FIELD(bool, isLost) // can't be read, as the user knows
};
RECORDS(KeptWork)

namespace {

Database &store()
{
    auto &database = Database::of<KeptWork>();
    database.loadClass<KeptWork>();
    return database;
}

QVariantList read(const QList<KeptWork> &rows)
{
    QVariantList all;
    bool isDamaged = false;
    for (auto kept : rows) {
        if (const auto content = Sealed::open(kept.content)) {
            all.append(amf::decode(*content).value);
        } else if (!kept.isLost) {
            isDamaged = true;
            kept.isLost = true;
            store().update(kept);
        }
    }
    if (isDamaged)
        tellLoss(store().path, store().path);
    return all;
}

} // namespace

void Kept::keep(const QString &owner, const QString &key, const QVariant &what)
{
    KeptWork kept;
    kept.owner = owner;
    kept.key = key;
    kept.content = Sealed::seal(amf::encode(what));
    QString error = QStringLiteral("no key to seal with");
    if (!kept.content.isEmpty())
        error = store().transaction([&] {
            forget(owner, key);
            store().save(kept);
        });
    if (!error.isEmpty())
        guarded([&] { throw std::runtime_error("Can't keep unfinished work here: " + error.toStdString()); });
}

void Kept::forget(const QString &owner, const QString &key)
{
    store().execute("DELETE FROM KeptWork WHERE owner = ? AND key = ?", {owner, key});
}

void Kept::forgetAll(const QString &owner) { store().execute("DELETE FROM KeptWork WHERE owner = ?", {owner}); }

QVariantList Kept::all(const QString &owner)
{
    return read(store().select<KeptWork>("WHERE owner = ? ORDER BY id DESC", {owner}));
}

QVariant Kept::get(const QString &owner, const QString &key)
{
    return read(store().select<KeptWork>("WHERE owner = ? AND key = ?", {owner, key})).value(0);
}

QHash<QString, int> Kept::versions(const QString &owner)
{
    QHash<QString, int> versions;
    for (const auto &row : store().rows("SELECT key, id FROM KeptWork WHERE owner = ?", {owner}))
        versions.insert(row["key"].toString(), row["id"].toInt());
    return versions;
}

#include "kept.moc"
