/*
 * Keeps the forms that a user has put aside, in memory and, if unsaved, also in the Kept store.
 * The stack belongs to one owner, and trayStack swaps it when the login has changed, so the other
 * methods call it before they touch the stack.
 */
#include "app/tray.h"

#include "app/module_area.h"
#include "base/config.h"
#include "hotel/staff/session.h"
#include "hotel/system/constants.h"
#include "local/kept.h"

namespace {

// Such as "hotel/1/2/ANNA", so training and real work stay apart. Empty while nobody is logged in.
QString currentOwner()
{
    if (!UserManager::getUser())
        return {};
    return QStringList{LoadConfig::isTrain ? "training" : "hotel", UserManager::getHotelGroupId().toString(),
                       UserManager::getHotelId().toString(), UserManager::getUserCode()}
        .join(u'/');
}

} // namespace

TrayManager &TrayManager::getInstance()
{
    static auto *tray = new TrayManager;
    return *tray;
}

const QList<TrayData> &TrayManager::trayStack()
{
    // Only unsaved items were kept, so only those return after a change of user.
    if (const auto user = currentOwner(); user != owner) {
        owner = user;
        stack.clear();
        if (!owner.isEmpty())
            for (const auto &parked : Kept::all(owner))
                stack.append(toRecord<TrayData>(parked));
    }
    return stack;
}

bool TrayManager::hasUnsaved()
{
    const auto &items = trayStack();
    return std::any_of(items.begin(), items.end(), [](const TrayData &item) { return !item.isSaved; });
}

void TrayManager::addTray(const TrayData &item)
{
    // Replaces an item with the same id, and also brings stack and owner up to date for the lines
    // below.
    removeTray(item.id);
    stack.prepend(item);
    if (!item.isSaved && !owner.isEmpty())
        Kept::keep(owner, item.id.toString(), QVariant::fromValue(item));
    Q_EMIT changed();
}

std::optional<TrayData> TrayManager::removeTray(Num id)
{
    trayStack();
    // An unset id matches nothing, not even another unset one.
    const auto found =
        std::find_if(stack.begin(), stack.end(), [id](const TrayData &item) { return id.isSet() && item.id == id; });
    if (found == stack.end())
        return {};
    // Copied first, because erasing ends the life of the element.
    const auto item = *found;
    stack.erase(found);
    Kept::forget(owner, id.toString());
    Q_EMIT changed();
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
    Q_EMIT changed();
}

// The item stays in the tray.
void TrayManager::resume(const TrayData &item)
{
    const auto usual = item.isResrv ? StaticConst::CLIENT_RESRV : StaticConst::CLIENT_MASTER;
    Views::openClient(Views::hasClient(item.screen) ? item.screen : usual, QVariant::fromValue(item));
}

#include "moc_tray.cpp"

RECORDS(TrayData)
