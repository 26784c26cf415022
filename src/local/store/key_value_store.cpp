#include "local/store/key_value_store.h"

#include "local/store/database.h"

#include "moc_key_value_store.cpp"

RECORDS(LocalStore)

static std::optional<LocalStore> item(const QString &key)
{
    const auto found = Database::of<LocalStore>().select<LocalStore>("WHERE key = ? ORDER BY id", {key});
    return found.isEmpty() ? std::nullopt : std::optional(found.first());
}

namespace EncryptedLocalStoreUtil {

QString getItem(const QString &key)
{
    const auto found = item(key);
    return found ? found->value : QStringLiteral("");
}

bool hasItem(const QString &key) { return item(key).has_value(); }

void setItem(const QString &key, const QString &value)
{
    if (key.isNull())
        return;
    auto record = item(key).value_or(LocalStore());
    record.key = key;
    record.value = value;
    Database::of<LocalStore>().saveOrUpdate(record);
}

void deleteItem(const QString &key)
{
    if (const auto found = item(key))
        Database::of<LocalStore>().remove(*found);
}

void requestAllCodeTables() { setItem(DB_BUILD_FLAG, QStringLiteral("true")); }

QList<LocalStore> getItemList(const QString &prefix)
{
    return Database::of<LocalStore>().select<LocalStore>("WHERE key LIKE ? ORDER BY id", {prefix + u'%'});
}

// Only stores the version. The misspelt key is already stored on workstations.
void reset(const QString &version) { setItem(QStringLiteral("sdk_verion"), version); }

} // namespace EncryptedLocalStoreUtil
