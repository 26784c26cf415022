#include "app/window/tray.h"

#include "app/window/module_area.h"
#include "hotel/calls/underway.h"
#include "hotel/shared/constants.h"
#include "hotel/staff/session.h"
#include "local/store/kept.h"

namespace {

QString currentOwner() { return UserManager::getUser() ? keptForUser() : QString(); }

constexpr int mostSaved = 20;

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
        kept.clear();
        if (!owner.isEmpty()) {
            for (const auto &parked : Kept::all(owner))
                stack.append(toRecord<TrayData>(parked));
            kept = Kept::versions(owner);
        }
    }
    catchUp();
    return stack;
}

void TrayManager::catchUp()
{
    const auto now = owner.isEmpty() ? kept : Kept::versions(owner);
    if (now == kept)
        return;
    const auto before = std::exchange(kept, now);
    stack.removeIf([&](const TrayData &item) {
        const auto key = item.id.toString();
        return before.contains(key) && before[key] != now.value(key);
    });
    for (auto item = now.begin(); item != now.end(); ++item)
        if (before.value(item.key()) != item.value())
            if (const auto parked = Kept::get(owner, item.key()); parked.isValid())
                stack.prepend(toRecord<TrayData>(parked));
}

bool TrayManager::hasUnsaved()
{
    const auto &items = trayStack();
    return std::any_of(items.begin(), items.end(), [](const TrayData &item) { return !item.isSaved; });
}

void TrayManager::keep(const TrayData &item)
{
    const auto key = item.id.toString();
    if (!item.isSaved && !owner.isEmpty()) {
        Kept::keep(owner, key, QVariant::fromValue(item));
        kept = Kept::versions(owner);
    } else if (kept.remove(key)) {
        Kept::forget(owner, key);
    }
}

void TrayManager::updateTray(const TrayData &item)
{
    trayStack();
    if (const auto found = std::ranges::find(stack, item.id, &TrayData::id); found != stack.end()) {
        *found = item;
        keep(item);
    }
}

void TrayManager::addTray(const TrayData &item)
{
    trayStack();
    stack.removeIf([&](const TrayData &other) { return item.id.isSet() && other.id == item.id; });
    stack.prepend(item);
    keep(item);
    // Saved ones are there to come back to, and nobody does to the twentieth.
    for (qsizetype i = stack.size() - 1, saved = std::count_if(stack.begin(), stack.end(), &isSaved);
         saved > mostSaved && i > 0; --i)
        if (isSaved(stack[i])) {
            stack.removeAt(i);
            --saved;
        }
    Q_EMIT changed();
}

std::optional<TrayData> TrayManager::removeTray(Num id)
{
    const auto item = take(id);
    if (item)
        Q_EMIT changed();
    return item;
}

std::optional<TrayData> TrayManager::take(Num id)
{
    trayStack();
    const auto found =
        std::find_if(stack.begin(), stack.end(), [id](const TrayData &item) { return id.isSet() && item.id == id; });
    if (found == stack.end())
        return {};
    const auto item = *found;
    stack.erase(found);
    if (kept.remove(id.toString()))
        Kept::forget(owner, id.toString());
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
    Kept::forgetAll(owner);
    kept.clear();
    Q_EMIT changed();
}

QString TrayManager::screenOf(const TrayData &item)
{
    const auto usual = item.isResrv ? StaticConst::CLIENT_RESRV : StaticConst::CLIENT_MASTER;
    return Views::hasClient(item.screen) ? item.screen : usual;
}

void TrayManager::resume(const TrayData &item) { Views::openClient(screenOf(item), QVariant::fromValue(item)); }

#include "moc_tray.cpp"

RECORDS(TrayData)
