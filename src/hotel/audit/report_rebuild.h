#pragma once

#include "hotel/audit/audit.h"
#include "remote/fault.h"

#include <QTimer>

// Computes the reports of the last closed day again. The server has a process for each step. If a process can't run
// yet, it is retried after the delay that the server asks for, or after a minute if that is shorter. If this object is
// deleted, no further process is started.
class ReportRebuild : public QObject
{
    Q_OBJECT

public:
    using QObject::QObject;

    enum Result {
        RefusedByServer, // the server doesn't allow it at the moment
        AuditInProgress,
        NothingToRebuild,
        Failed,
        Completed
    };
    // Whether the server is still running a process, even if the ReportRebuild that started it was deleted. Don't start
    // another rebuild then.
    static bool isProcessRunning();
    void start();

    const QList<AuditProcess> &processes() const { return dueProcesses; }
    int currentProcessIndex() const { return processIndex; }
    int progressPercent() const;
    // Returns how long the remaining processes will probably take.
    int remainingSeconds() const;
    int secondsUntilRetry() const { return secondsToRetry; } // 0 if no retry is planned
    // Formats a duration as "00:10:00".
    static QString formatDuration(int seconds);

Q_SIGNALS:
    void progressChanged();
    void finishedWithResult(ReportRebuild::Result result, const QDateTime &completedAt = {}, const Fault &fault = {});

private:
    void fetchAndRunAuditProcesses();
    void runNextAuditProcess();
    void handleAuditProcessDone(const AuditProcess &answer);
    void handleAuditProcessFailure(const Fault &fault);
    void countDownAndRetry();
    void reportFailure(const Fault &fault) { Q_EMIT finishedWithResult(Failed, {}, fault); }

    QList<AuditProcess> dueProcesses;
    int processIndex = 0;
    int secondsToRetry = 0;
    int secondsSinceFailure = 0;
    QTimer retryTimer;
};
