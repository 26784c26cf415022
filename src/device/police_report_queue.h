#pragma once

#include "device/commands.h"

#include "base/callback.h"

// Sends the reports of all screens to the police registration system, one after the other. If the system can't be
// reached, tries again every minute.
class PoliceReportQueue : public QObject
{
    Q_OBJECT

public:
    static PoliceReportQueue *instance();

    // `done` is called with true when the report has been sent. The guest must not be marked as reported before. Since
    // this can take longer than the screen is open, the owner of `done` must outlive the screen. Returns false if the
    // report is invalid. If the same report is already queued, returns true, but never calls `done`.
    bool add(const PoliceReport &report, const Callback<bool> &done = {});
    // Whether the same report is already queued. This happens when the user saves a stay twice.
    bool isPending(const PoliceReport &report) const;
    // Drops all reports, except for the one that has been sent and whose reply may still arrive.
    void clear();
    int pendingCount() const { return int(reports.size()); }

    static inline std::chrono::milliseconds retryInterval{60000};

Q_SIGNALS:
    // The police system can't be reached. Emitted only for the first failure, until a report has been sent
    // successfully.
    void systemUnreachable(const QString &error);
    void reportSent(const PoliceReport &report);
    // The report was sent but failed. It may have arrived, so it isn't sent again.
    void reportFailed(const PoliceReport &report, const QString &error);

private:
    struct QueuedReport
    {
        PoliceReport report;
        Callback<bool> onFinished;
    };
    PoliceReportQueue();
    void sendNext();
    bool isAwaitingReply() const { return assumeSentTimer.isActive(); } // false as soon as the report counts as sent
    void handleReply(const DeviceReply &reply);
    void handleConnectionFailure(const QString &error);
    void handleUnreachable(const QString &error);
    void rejectCurrent(const QString &error);
    enum Result { Sent, Failed };
    void finishCurrent(Result result);

    QQueue<QueuedReport> reports;
    std::unique_ptr<DeviceChannel> channel;
    QTimer assumeSentTimer; // runs after sending; if no error arrives in this time, the report counts as sent
    QTimer retryTimer;
    bool isSending = false;
    bool isUnreachableReported = false;
};
