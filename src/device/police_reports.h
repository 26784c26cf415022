#pragma once

#include "device/commands.h"

#include "base/reply.h"

// Reports to the police, whichever screen they come from. They leave one after the other; while the police system can't
// be reached they wait here, and are tried again every minute.
class PoliceReports : public QObject
{
    Q_OBJECT

public:
    static PoliceReports *queue();

    // `done` hears whether the report has left: the guest counts as reported from then on, not before. Give it an owner
    // that outlives the screen. Answers false when the report is refused at once.
    bool add(const PoliceReport &report, const Reply<bool> &done = {});
    // A stay that is saved again asks for the same report once more while that still waits.
    bool awaits(const PoliceReport &report) const;
    // Drops what waits; the one that has left is past recall.
    void clear();
    int waiting() const { return int(reports.size()); }

    static inline std::chrono::milliseconds retryAfter{60000};

Q_SIGNALS:
    // Once, until a report leaves again.
    void failed(const QString &error);
    void left(const PoliceReport &report);
    // This one went wrong on its way. It may have arrived, so it isn't tried again.
    void refused(const PoliceReport &report, const QString &error);

private:
    struct Waiting
    {
        PoliceReport report;
        Reply<bool> done;
    };
    PoliceReports();
    void next();
    void answered(const DeviceReply &reply);
    void unreachable(const QString &error);
    void refuse(const QString &error);
    void finish(bool hasLeft);

    QQueue<Waiting> reports;
    std::unique_ptr<DeviceChannel> channel;
    QTimer objections; // while the gateway may still say that the report went wrong
    QTimer retry;
    bool underWay = false;
    bool told = false;
};
