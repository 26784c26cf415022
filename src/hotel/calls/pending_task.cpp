#include "hotel/calls/pending_task.h"

#include "hotel/calls/pending_request.h"
#include "hotel/staff/session.h"

#include <QTimer>

struct PendingTask::Entry
{
    const char *kind;
    QString storePath, key; // where the task is stored
    int version;            // changes whenever the task is saved again; 0 if nothing is stored
    std::shared_ptr<SealedStore::ValueLock> lockHeldByThisProcess{};
};

static int storedVersion(const QString &storePath, const QString &key) // 0 if nothing is stored
{
    return SealedStore::versionNumbersByKey(storePath).value(key);
}

PendingTask::PendingTask(const char *kind, const QString &key)
    : entry(new Entry{kind, hotelStorePath(kind), key, storedVersion(hotelStorePath(kind), key)})
{}

QList<PendingTask> PendingTask::all(const char *kind)
{
    QList<PendingTask> tasks;
    for (const auto &key : SealedStore::versionNumbersByKey(hotelStorePath(kind)).keys())
        tasks << PendingTask(kind, key);
    // Unreadable tasks are skipped, but stay in the store.
    tasks.removeIf([](const PendingTask &task) { return !task.data().isValid(); });
    const auto savingOrder = [](const PendingTask &task) { return task.entry->version; };
    std::ranges::sort(tasks, {}, savingOrder);
    return tasks;
}

QVariant PendingTask::data() const { return SealedStore::load(entry->storePath, entry->key); }

void PendingTask::save(const QVariant &data) const
{
    SealedStore::save(entry->storePath, entry->key, data);
    entry->version = storedVersion(entry->storePath, entry->key);
}

void PendingTask::markDone() const
{
    releaseClaim();
    if (isPending())
        SealedStore::remove(entry->storePath, entry->key);
}

bool PendingTask::isPending() const
{
    const bool wasSaved = entry->version != 0;
    return wasSaved && storedVersion(entry->storePath, entry->key) == entry->version;
}

bool PendingTask::isOfCurrentHotel() const { return entry->storePath == hotelStorePath(entry->kind); }

bool PendingTask::claim() const
{
    if (!entry->lockHeldByThisProcess)
        entry->lockHeldByThisProcess = SealedStore::tryAcquireValueLock(entry->storePath, entry->key);
    return bool(entry->lockHeldByThisProcess);
}

void PendingTask::releaseClaim() const { entry->lockHeldByThisProcess.reset(); }

void PendingTask::runAfterClaiming(const Work &work) const
{
    if (!isPending() || !isOfCurrentHotel())
        return;
    if (claim())
        work();
    else
        retryLater([=, *this] { runAfterClaiming(work); });
}

void PendingTask::retryLater(const Work &work) { QTimer::singleShot(retryDelay, UserManager::sessionContext(), work); }
