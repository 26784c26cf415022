#pragma once

#include "local/store/kept.h"

#include <chrono>
#include <functional>

// What the program still has to do for this hotel, whoever is logged in: kept on the workstation until it is done,
// tried again when it fails, and gone on with after the next login. How it is done, and whether it is sent again or
// only asked about, is up to its owner:
//     const Unfinished report("police/server", key);
//     report.keep(what);
//     report.attempt([=] { tellHotel(what, {login, [=] { report.done(); }}); });
// Copies are the same piece of work.
class Unfinished
{
public:
    using Work = std::function<void()>;

    // As it is kept now, if it is.
    Unfinished(const char *kind, const QString &key);
    // The oldest first.
    static QList<Unfinished> all(const char *kind);

    QVariant what() const;
    void keep(const QVariant &what) const; // in place of what was kept there
    void done() const;                     // something newer that is kept there stays
    bool isOpen() const;                   // it isn't done, and nothing newer is kept there
    bool isHere() const;                   // its hotel is the one that is worked for

    // Until it is done or let go, nobody else works at it: in this program or another one on the workstation.
    bool claim() const;
    void letGo() const;
    // While it is open: now, or as soon as nobody else is at it.
    void attempt(const Work &work) const;
    // After a while, unless the user has logged out.
    static void later(const Work &work);
    static inline std::chrono::milliseconds retryAfter{60000};

private:
    struct Place;
    std::shared_ptr<Place> place;
};
