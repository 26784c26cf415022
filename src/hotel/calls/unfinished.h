#pragma once

#include "local/store/kept.h"

#include <chrono>
#include <functional>

// What the program has yet to do for this hotel, whoever is logged in: kept on the workstation until it is done, and
// gone on with after the next login when the program or the day's work ended before. Copies are the same piece of work.
class Unfinished
{
public:
    using Work = std::function<void()>;

    // What is kept there now, if anything.
    Unfinished(const char *kind, const QString &key);
    // The oldest first.
    static QList<Unfinished> all(const char *kind);

    QVariant what() const;
    void keep(const QVariant &what) const; // in place of what was kept there
    void done() const;                     // what was kept in its place meanwhile stays
    bool isOpen() const;                   // nothing else is kept there, and nobody has done it
    bool isHere() const;                   // it isn't another hotel's

    // Nobody else is at it, in this program or another one, until it is done or let go.
    bool hold() const;
    void letGo() const;
    // As soon as nobody else is at it. Who ends before has done nothing.
    void attempt(const Work &work) const;
    // After a while, unless the user has logged out.
    static void later(const Work &work);
    static inline std::chrono::milliseconds retryAfter{60000};

private:
    struct Place;
    std::shared_ptr<Place> place;
};
