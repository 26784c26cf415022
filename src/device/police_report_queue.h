#pragma once

#include "device/commands.h"

#include "base/callback.h"

// Reports to the police, whichever screen they come from. They leave one after the other; while the police system can't
// be reached they wait here, and are tried again every minute.
class PoliceReportQueue : public QObject
{
    Q_OBJECT

public:
    static PoliceReportQueue *instance();

    // `done` hears whether the report has left: the guest counts as reported from then on, not before. Give it an owner
    // that outlives the screen. Answers false when the report is refused at once.
    bool add(const PoliceReport &report, const Callback<bool> &done = {});
    // A stay that is saved again asks for the same report once more while that still waits.
    bool isPending(const PoliceReport &report) const;
    // Drops what waits; the one that has left is past recall.
    void clear();
    int pendingCount() const { return int(reports.size()); }

    static inline std::chrono::milliseconds retryInterval{60000};

Q_SIGNALS:
    // Once, until a report leaves again.
    void failed(const QString &error);
    void sent(const PoliceReport &report);
    // This one went wrong on its way. It may have arrived, so it isn't tried again.
    void rejected(const PoliceReport &report, const QString &error);

private:
    struct QueuedReport
    {
        PoliceReport report;
        Callback<bool> done;
    };
    PoliceReportQueue();
    void sendNext();
    void handleReply(const DeviceReply &reply);
    void handleUnreachable(const QString &error);
    void rejectCurrent(const QString &error);
    void finishCurrent(bool hasLeft);

    QQueue<QueuedReport> reports;
    std::unique_ptr<DeviceChannel> channel;
    QTimer errorReplyTimer; // while the gateway may still say that the report went wrong
    QTimer retryTimer;
    bool isSending = false;
    bool isFailureReported = false;
};
