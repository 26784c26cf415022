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
    if (const auto user = currentOwner(); user != owner) {
        owner = user;
        stack.clear();
        storedVersions.clear();
        if (!owner.isEmpty()) {
            for (const auto &storedItem : SealedStore::loadAll(owner))
                stack.append(toRecord<TrayData>(storedItem));
            storedVersions = SealedStore::versions(owner);
        }
    }
    loadChangesFromStore();
    return stack;
}

void TrayManager::loadChangesFromStore()
{
    const auto current = owner.isEmpty() ? storedVersions : SealedStore::versions(owner);
    if (current == storedVersions)
        return;
    const auto previous = std::exchange(storedVersions, current);
    stack.removeIf([&](const TrayData &item) {
        const auto key = item.id.toString();
        return previous.contains(key) && previous[key] != current.value(key);
    });
    for (auto item = current.begin(); item != current.end(); ++item)
        if (previous.value(item.key()) != item.value())
            if (const auto storedItem = SealedStore::load(owner, item.key()); storedItem.isValid())
                stack.prepend(toRecord<TrayData>(storedItem));
}

bool TrayManager::hasUnsaved()
{
    const auto &items = trayStack();
    return std::any_of(items.begin(), items.end(), [](const TrayData &item) { return !item.isSaved; });
}

void TrayManager::storeUnlessSaved(const TrayData &item)
{
    const auto key = item.id.toString();
    if (!item.isSaved && !owner.isEmpty()) {
        SealedStore::save(owner, key, QVariant::fromValue(item));
        storedVersions = SealedStore::versions(owner);
    } else if (storedVersions.remove(key)) {
        SealedStore::remove(owner, key);
    }
}

void TrayManager::updateTray(const TrayData &item)
{
    trayStack();
    if (const auto found = std::ranges::find(stack, item.id, &TrayData::id); found != stack.end()) {
        *found = item;
        storeUnlessSaved(item);
    }
}

void TrayManager::addTray(const TrayData &item)
{
    trayStack();
    stack.removeIf([&](const TrayData &other) { return item.id.isSet() && other.id == item.id; });
    stack.prepend(item);
    storeUnlessSaved(item);
    // Items that are also saved on the server are only in the tray for convenience, so the oldest of them are removed.
    for (qsizetype i = stack.size() - 1, saved = std::count_if(stack.begin(), stack.end(), &isSaved);
         saved > maxSavedItems && i > 0; --i)
        if (isSaved(stack[i])) {
            stack.removeAt(i);
            --saved;
        }
    Q_EMIT changed();
}

std::optional<TrayData> TrayManager::removeTray(Num id)
{
    const auto item = removeItem(id);
    if (item)
        Q_EMIT changed();
    return item;
}

std::optional<TrayData> TrayManager::removeItem(Num id)
{
    trayStack();
    const auto found =
        std::find_if(stack.begin(), stack.end(), [id](const TrayData &item) { return id.isSet() && item.id == id; });
    if (found == stack.end())
        return {};
    const auto item = *found;
    stack.erase(found);
    if (storedVersions.remove(id.toString()))
        SealedStore::remove(owner, id.toString());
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
    stack.clear();
    SealedStore::removeAll(owner);
    storedVersions.clear();
    Q_EMIT changed();
}

QString TrayManager::screenFor(const TrayData &item)
{
    const auto usual = item.isResrv ? StaticConst::CLIENT_RESRV : StaticConst::CLIENT_MASTER;
    return Views::hasClient(item.screen) ? item.screen : usual;
}

void TrayManager::openItem(const TrayData &item) { Views::openClient(screenFor(item), QVariant::fromValue(item)); }

#include "moc_tray.cpp"

RECORDS(TrayData)
