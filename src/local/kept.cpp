#include "local/kept.h"

#include "base/reply.h"
#include "local/database.h"
#include "local/sealed.h"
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
};

static Database &store()
{
    auto &database = Database::of<KeptWork>();
    database.loadClass<KeptWork>();
    return database;
}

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
    QVariantList all;
    for (const auto &kept : store().select<KeptWork>("WHERE owner = ? ORDER BY id DESC", {owner}))
        if (const auto content = Sealed::open(kept.content))
            all.append(amf::decode(*content).value);
    return all;
}

#include "kept.moc"
