#pragma once

#include "local/store/sealed_store.h"

#include <chrono>
#include <functional>

// A task for the server, such as a police report, that is stored on this computer until it is done. After a fault, its
// code calls retryLater(). After a restart it is resumed at the next login of any user. The code that runs the task
// decides whether to send it again or only to check its result:
//     const PendingTask report("police/server", key);
//     report.save(data);
//     report.runAfterClaiming([=] { sendReport(data, {login, [=] { report.markDone(); }}); });
// Copies refer to the same task.
class PendingTask
{
public:
    using Work = std::function<void()>;

    // `kind` is the category in the store, such as "police/server". `key` identifies the task in it.
    PendingTask(const char *kind, const QString &key);
    // Returns the stored tasks of this kind, the oldest first.
    static QList<PendingTask> all(const char *kind);

    QVariant data() const;
    void save(const QVariant &data) const;
    void markDone() const;         // keeps newer data that was saved for the same key
    bool isPending() const;        // false if the task is done, or newer data was saved
    bool isOfCurrentHotel() const; // false after the user has logged in to another hotel

    // Reserves the task until it is done or released, so that no other process works on it. Returns false if another
    // process has already reserved it.
    bool claim() const;
    void releaseClaim() const;
    // Runs `work` as soon as no other process holds the claim. Does nothing if the task is done, or if it belongs to
    // another hotel.
    void runAfterClaiming(const Work &work) const;
    // Runs `work` after a minute, unless the user logs out before.
    static void retryLater(const Work &work);
    static inline std::chrono::milliseconds retryDelay{60000};

private:
    struct Entry;
    std::shared_ptr<Entry> entry;
};
