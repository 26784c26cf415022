#include "local/kept.h"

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

bool Kept::keep(const QString &owner, const QString &key, const QVariant &what)
{
    forget(owner, key);
    KeptWork kept;
    kept.owner = owner;
    kept.key = key;
    kept.content = Sealed::seal(amf::encode(what));
    if (kept.content.isEmpty())
        return false;
    store().save(kept);
    return true;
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
