#include "app/window/tray.h"

#include "app/window/module_area.h"
#include "hotel/calls/pending_request.h"
#include "hotel/shared/constants.h"
#include "hotel/staff/session.h"
#include "local/store/sealed_store.h"

namespace {

QString currentOwner() { return UserManager::getUser() ? userStorePath() : QString(); }

constexpr int maxSavedItems = 20;

bool isSaved(const TrayData &item) { return item.isSaved; }

} // namespace

TrayManager &TrayManager::getInstance()
{
    static auto *tray = new TrayManager;
    return *tray;
}

const QList<TrayData> &TrayManager::trayStack()
{
    if (const auto user = currentOwner(); user != storeOwner) {
        storeOwner = user;
        trayItems.clear();
        storedVersions.clear();
        if (!storeOwner.isEmpty()) {
            for (const auto &storedItem : SealedStore::loadAll(storeOwner))
                trayItems.append(toRecord<TrayData>(storedItem));
            storedVersions = SealedStore::versions(storeOwner);
        }
    }
    loadChangesFromStore();
    return trayItems;
}

void TrayManager::loadChangesFromStore()
{
    const auto currentVersions = storeOwner.isEmpty() ? storedVersions : SealedStore::versions(storeOwner);
    if (currentVersions == storedVersions)
        return;
    const auto previousVersions = std::exchange(storedVersions, currentVersions);
    trayItems.removeIf([&](const TrayData &item) {
        const auto key = item.id.toString();
        return previousVersions.contains(key) && previousVersions[key] != currentVersions.value(key);
    });
    for (auto item = currentVersions.begin(); item != currentVersions.end(); ++item)
        if (previousVersions.value(item.key()) != item.value())
            if (const auto storedItem = SealedStore::load(storeOwner, item.key()); storedItem.isValid())
                trayItems.prepend(toRecord<TrayData>(storedItem));
}

bool TrayManager::hasUnsavedItems()
{
    const auto &items = trayStack();
    return std::any_of(items.begin(), items.end(), [](const TrayData &item) { return !item.isSaved; });
}

void TrayManager::storeUnlessSaved(const TrayData &item)
{
    const auto key = item.id.toString();
    if (!item.isSaved && !storeOwner.isEmpty()) {
        SealedStore::save(storeOwner, key, QVariant::fromValue(item));
        storedVersions = SealedStore::versions(storeOwner);
    } else if (storedVersions.remove(key)) {
        SealedStore::remove(storeOwner, key);
    }
}

void TrayManager::updateTray(const TrayData &item)
{
    trayStack();
    if (const auto found = std::ranges::find(trayItems, item.id, &TrayData::id); found != trayItems.end()) {
        *found = item;
        storeUnlessSaved(item);
    }
}

void TrayManager::addTray(const TrayData &item)
{
    trayStack();
    trayItems.removeIf([&](const TrayData &other) { return item.id.isSet() && other.id == item.id; });
    trayItems.prepend(item);
    storeUnlessSaved(item);
    // Items that are also saved on the server are only in the tray for convenience, so the oldest of them are removed.
    for (qsizetype i = trayItems.size() - 1, saved = std::count_if(trayItems.begin(), trayItems.end(), &isSaved);
         saved > maxSavedItems && i > 0; --i)
        if (isSaved(trayItems[i])) {
            trayItems.removeAt(i);
            --saved;
        }
    Q_EMIT itemsChanged();
}

std::optional<TrayData> TrayManager::removeTray(Num id)
{
    const auto item = removeItem(id);
    if (item)
        Q_EMIT itemsChanged();
    return item;
}

std::optional<TrayData> TrayManager::removeItem(Num id)
{
    trayStack();
    const auto found = std::find_if(trayItems.begin(), trayItems.end(),
                                    [id](const TrayData &item) { return id.isSet() && item.id == id; });
    if (found == trayItems.end())
        return {};
    const auto item = *found;
    trayItems.erase(found);
    if (storedVersions.remove(id.toString()))
        SealedStore::remove(storeOwner, id.toString());
    return item;
}

QVariant TrayManager::retrieveTray(Num id)
{
    for (const auto &item : trayStack())
        if (id.isSet() && item.id == id)
            return item.data;
    return {};
}

void TrayManager::removeAllTray()
{
    trayStack();
    trayItems.clear();
    SealedStore::removeAll(storeOwner);
    storedVersions.clear();
    Q_EMIT itemsChanged();
}

QString TrayManager::screenFor(const TrayData &item)
{
    const auto usualScreen = item.isResrv ? StaticConst::CLIENT_RESRV : StaticConst::CLIENT_MASTER;
    return Views::hasClient(item.screen) ? item.screen : usualScreen;
}

void TrayManager::openItem(const TrayData &item) { Views::openClient(screenFor(item), QVariant::fromValue(item)); }

#include "moc_tray.cpp"

RECORDS(TrayData)
