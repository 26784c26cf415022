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

    enum Result {
        NotAllowed, // or not now
        AuditInProgress,
        NothingDue,
        Failed, // a fault says why
        Completed
    };
    // Only one at a time: also while the last process of one that was let go is still at work.
    static bool isProcessRunning();
    void start();

    const QList<AuditProcess> &processes() const { return dueProcesses; }
    int currentIndex() const { return position; }
    int percent() const;
    // Seconds that are still expected, and that the hotel wants to wait first.
    int remainingSeconds() const;
    int retryDelay() const { return secondsToRetry; }
    // "00:10:00"
    static QString durationText(int seconds);

Q_SIGNALS:
    void changed();
    // With the time when all was made.
    void finished(ReportRebuild::Result end, const QDateTime &at = {}, const Fault &fault = {});

private:
    void fetchProcesses();
    void runNextProcess();
    void handleProcessDone(const AuditProcess &answer);
    void handleProcessFailure(const Fault &fault);
    void tick();

    QList<AuditProcess> dueProcesses;
    int position = 0;
    int secondsToRetry = 0;
    int waitedSeconds = 0;
    QTimer retryTimer;
};
