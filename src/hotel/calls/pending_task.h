#pragma once

#include "local/store/sealed_store.h"

#include <chrono>
#include <functional>

// What the program still has to do for this hotel, whoever is logged in: kept on the workstation until it is done,
// tried again when it fails, and gone on with after the next login. How it is done, and whether it is sent again or
// only asked about, is up to its owner:
//     const Unfinished report("police/server", key);
//     report.keep(what);
//     report.attempt([=] { tellHotel(what, {login, [=] { report.done(); }}); });
// Copies are the same piece of work.
class PendingTask
{
public:
    using Work = std::function<void()>;

    // As it is kept now, if it is.
    PendingTask(const char *kind, const QString &key);
    // The oldest first.
    static QList<PendingTask> all(const char *kind);

    QVariant data() const;
    void save(const QVariant &what) const; // in place of what was kept there
    void markDone() const;                 // something newer that is kept there stays
    bool isPending() const;                // it isn't done, and nothing newer is kept there
    bool isOfCurrentHotel() const;         // its hotel is the one that is worked for

    // Until it is done or let go, nobody else works at it: in this program or another one on the workstation.
    bool claim() const;
    void release() const;
    // While it is open: now, or as soon as nobody else is at it.
    void runWhenUnclaimed(const Work &work) const;
    // After a while, unless the user has logged out.
    static void retryLater(const Work &work);
    static inline std::chrono::milliseconds retryAfter{60000};

private:
    struct Entry;
    std::shared_ptr<Entry> entry;
};
