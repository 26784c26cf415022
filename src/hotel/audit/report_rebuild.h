#pragma once

#include "hotel/audit/audit.h"
#include "remote/fault.h"

#include <QTimer>

// Makes the reports of a night again, process by process. One that can't run yet is asked for again when the hotel says
// so, or after a minute. Whoever lets go of this ends it: what is at work then is the last one.
class ReportRebuild : public QObject
{
    Q_OBJECT

public:
    using QObject::QObject;

    enum End {
        NotAllowed, // or not now
        DayIsClosed,
        NothingDue,
        Failed, // a fault says why
        Made
    };
    // Only one at a time: also while the last process of one that was let go is still at work.
    static bool isAtWork();
    void start();

    const QList<AuditProcess> &processes() const { return rows; }
    int current() const { return place; }
    int percent() const;
    // Seconds that are still expected, and that the hotel wants to wait first.
    int remaining() const;
    int wait() const { return seconds; }
    // "00:10:00"
    static QString clock(int seconds);

Q_SIGNALS:
    void changed();
    // With the time when all was made.
    void ended(ReportRebuild::End end, const QDateTime &at = {}, const Fault &fault = {});

private:
    void list();
    void run();
    void done(const AuditProcess &answer);
    void failed(const Fault &fault);
    void tick();

    QList<AuditProcess> rows;
    int place = 0;
    int seconds = 0;
    int waited = 0;
    QTimer ticks;
};
