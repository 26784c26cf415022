#include "app/tray.h"

#include "app/module_area.h"
#include "base/config.h"
#include "hotel/constants.h"
#include "hotel/session.h"
#include "local/database.h"
#include "local/sealed.h"
#include "remote/amf.h"

struct ParkedWork : Record
{
    Q_GADGET
    Q_CLASSINFO("file", "Tray.db")
    Q_CLASSINFO("id", "auto")
    FIELD(int, id)
    FIELD(QString, owner)
    FIELD(QString, trayId)
    FIELD(QByteArray, content)
};

namespace {

Database &store() { return Database::of<ParkedWork>(); }

QString currentOwner()
{
    if (!UserManager::getUser())
        return {};
    return QStringList{LoadConfig::isTrain ? "training" : "hotel", UserManager::getHotelGroupId().toString(),
                       UserManager::getHotelId().toString(), UserManager::getUserCode()}
        .join(u'/');
}

void forget(const QString &owner, Num id)
{
    store().loadClass<ParkedWork>();
    store().execute("DELETE FROM ParkedWork WHERE owner = ? AND trayId = ?", {owner, id.toString()});
}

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
        if (!owner.isEmpty())
            for (const auto &parked : store().select<ParkedWork>("WHERE owner = ? ORDER BY id DESC", {owner}))
                if (const auto content = Sealed::open(parked.content))
                    stack.append(toRecord<TrayData>(amf::decode(*content).value));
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
    removeTray(item.id);
    stack.prepend(item);
    if (!item.isSaved && !owner.isEmpty()) {
        ParkedWork parked;
        parked.owner = owner;
        parked.trayId = item.id.toString();
        parked.content = Sealed::seal(amf::encode(QVariant::fromValue(item)));
        if (parked.content.isEmpty())
            qWarning() << "unfinished work can't be kept on this workstation";
        else
            store().save(parked);
    }
    Q_EMIT changed();
}

std::optional<TrayData> TrayManager::removeTray(Num id)
{
    trayStack();
    const auto found =
        std::find_if(stack.begin(), stack.end(), [id](const TrayData &item) { return id.isSet() && item.id == id; });
    if (found == stack.end())
        return {};
    const auto item = *found;
    stack.erase(found);
    forget(owner, id);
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
    store().loadClass<ParkedWork>();
    store().execute("DELETE FROM ParkedWork WHERE owner = ?", {owner});
    Q_EMIT changed();
}

void TrayManager::resume(const TrayData &item)
{
    Views::openClient(item.isResrv ? StaticConst::CLIENT_RESRV : StaticConst::CLIENT_MASTER, QVariant::fromValue(item));
}

#include "moc_tray.cpp"
#include "tray.moc"

RECORDS(TrayData)
