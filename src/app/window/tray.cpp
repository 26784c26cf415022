#include "app/window/tray.h"

#include "app/window/module_area.h"
#include "hotel/calls/pending_request.h"
#include "hotel/shared/constants.h"
#include "hotel/staff/session.h"
#include "hotel/stay/stay.h"
#include "local/store/sealed_store.h"

namespace {

QString unfinishedRecordsStorePath() { return UserManager::getUser() ? userStorePath() : QString(); }

constexpr int maxAlreadySavedTrayItems = 20;

// Items without an id are never the same.
bool isItemWithId(const TrayData &item, Num id) { return id.hasValue() && item.id == id; }

} // namespace

Num trayItemId(const FMasterDto &stay) { return stay.isNew() ? stay.localId() : stay.masterBase.id; }

TrayManager &TrayManager::getInstance()
{
    static auto *tray = new TrayManager;
    return *tray;
}

const QList<TrayData> &TrayManager::trayStack()
{
    loadItems();
    return trayItems;
}

void TrayManager::loadItems()
{
    const auto storePathOfUser = unfinishedRecordsStorePath();
    const bool hasUserChanged = storePathOfUser != loadedStorePath;
    if (hasUserChanged) {
        loadedStorePath = storePathOfUser;
        trayItems.clear();
        storedItemVersions.clear();
        if (!loadedStorePath.isEmpty()) {
            for (const auto &storedItem : SealedStore::loadValuesOfOwner(loadedStorePath))
                trayItems.append(toRecord<TrayData>(storedItem));
            storedItemVersions = SealedStore::versionNumbersByKey(loadedStorePath);
        }
    }
    loadChangesOfOtherInstances();
}

void TrayManager::loadChangesOfOtherInstances()
{
    if (loadedStorePath.isEmpty())
        return; // no user is logged in
    const auto currentVersions = SealedStore::versionNumbersByKey(loadedStorePath);
    if (currentVersions == storedItemVersions)
        return;
    const auto previousVersions = std::exchange(storedItemVersions, currentVersions);
    const auto isChangedOrRemoved = [&](const TrayData &item) {
        const auto key = item.id.toString();
        const bool wasStored = previousVersions.contains(key);
        return wasStored && previousVersions[key] != currentVersions.value(key); // 0 if it was removed
    };
    trayItems.removeIf(isChangedOrRemoved);
    for (const auto &[key, version] : currentVersions.asKeyValueRange()) {
        const bool isChangedOrAdded = previousVersions.value(key) != version;
        if (!isChangedOrAdded)
            continue;
        const auto storedItem = SealedStore::load(loadedStorePath, key);
        if (storedItem.isValid())
            trayItems.prepend(toRecord<TrayData>(storedItem));
    }
}

bool TrayManager::hasUnsavedItems()
{
    const auto &items = trayStack();
    return std::any_of(items.begin(), items.end(), [](const TrayData &item) { return !item.isSaved; });
}

void TrayManager::updateCopyOnDisk(const TrayData &item)
{
    const bool isSavedOnServer = item.isSaved;
    const bool needsCopy = !isSavedOnServer && !loadedStorePath.isEmpty();
    if (!needsCopy)
        return removeCopyOnDisk(item.id);
    SealedStore::save(loadedStorePath, item.id.toString(), QVariant::fromValue(item));
    storedItemVersions = SealedStore::versionNumbersByKey(loadedStorePath);
}

void TrayManager::removeCopyOnDisk(Num id)
{
    const bool hadCopy = storedItemVersions.remove(id.toString());
    if (hadCopy)
        SealedStore::remove(loadedStorePath, id.toString());
}

void TrayManager::updateItem(const TrayData &item)
{
    loadItems();
    const auto existingItem = std::ranges::find(trayItems, item.id, &TrayData::id);
    if (existingItem == trayItems.end())
        return;
    *existingItem = item;
    updateCopyOnDisk(item);
}

void TrayManager::addTray(const TrayData &item)
{
    loadItems();
    trayItems.removeIf([&](const TrayData &other) { return isItemWithId(other, item.id); });
    trayItems.prepend(item);
    updateCopyOnDisk(item);
    // Removes the oldest items that are also saved on the server. They are only in the tray for convenience.
    auto savedCount = std::ranges::count_if(trayItems, &TrayData::isSaved);
    constexpr int newestItem = 0;
    for (auto i = trayItems.size() - 1; i > newestItem && savedCount > maxAlreadySavedTrayItems; --i)
        if (trayItems[i].isSaved) {
            trayItems.removeAt(i);
            --savedCount;
        }
    Q_EMIT itemsChanged();
}

std::optional<TrayData> TrayManager::removeTray(Num id)
{
    const auto item = removeItemWithoutSignal(id);
    if (item)
        Q_EMIT itemsChanged();
    return item;
}

std::optional<TrayData> TrayManager::removeItemWithoutSignal(Num id)
{
    loadItems();
    const auto found = std::ranges::find_if(trayItems, [id](const TrayData &item) { return isItemWithId(item, id); });
    if (found == trayItems.end())
        return {};
    const auto item = *found;
    trayItems.erase(found);
    removeCopyOnDisk(id);
    return item;
}

QVariant TrayManager::retrieveTray(Num id)
{
    for (const auto &item : trayStack())
        if (isItemWithId(item, id))
            return item.data;
    return {};
}

void TrayManager::removeAllTray()
{
    loadItems();
    trayItems.clear();
    SealedStore::removeAll(loadedStorePath);
    storedItemVersions.clear();
    Q_EMIT itemsChanged();
}

QString TrayManager::screenFor(const TrayData &item)
{
    const auto usualScreen = item.isResrv ? StaticConst::CLIENT_RESRV : StaticConst::CLIENT_MASTER;
    return Views::hasScreen(item.screen) ? item.screen : usualScreen;
}

void TrayManager::openItem(const TrayData &item) { Views::openClient(screenFor(item), QVariant::fromValue(item)); }

#include "moc_tray.cpp"

RECORDS(TrayData)
