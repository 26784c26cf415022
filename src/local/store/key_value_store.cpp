#include "local/store/key_value_store.h"

#include "local/store/database.h"

#include "moc_key_value_store.cpp"

RECORDS(LocalStore)

static std::optional<LocalStore> findSetting(const QString &key)
{
    const auto found = Database::of<LocalStore>().select<LocalStore>("WHERE key = ? ORDER BY id", {key});
    return found.isEmpty() ? std::nullopt : std::optional(found.first());
}

// Despite the name, the settings aren't encrypted.
namespace EncryptedLocalStoreUtil {

QString getItem(const QString &key)
{
    const auto found = findSetting(key);
    return found ? found->value : QStringLiteral("");
}

bool hasItem(const QString &key) { return findSetting(key).has_value(); }

void setItem(const QString &key, const QString &value)
{
    if (key.isNull())
        return;
    auto setting = findSetting(key).value_or(LocalStore());
    setting.key = key;
    setting.value = value;
    Database::of<LocalStore>().saveOrUpdate(setting);
}

void deleteItem(const QString &key)
{
    if (const auto found = findSetting(key))
        Database::of<LocalStore>().remove(*found);
}

void fetchAllCodeTablesAtNextSync() { setItem(DB_BUILD_FLAG, QStringLiteral("true")); }

QList<LocalStore> getItemList(const QString &prefix)
{
    // A "_" in the prefix matches any character.
    return Database::of<LocalStore>().select<LocalStore>("WHERE key LIKE ? ORDER BY id", {prefix + u'%'});
}

// Despite its name, only stores the version. The misspelt key is already stored on workstations.
void reset(const QString &version) { setItem(QStringLiteral("sdk_verion"), version); }

} // namespace EncryptedLocalStoreUtil
