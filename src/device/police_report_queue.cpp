#include "device/police_report_queue.h"

#include "base/constants.h"

#include <QCoreApplication>

PoliceReportQueue *PoliceReportQueue::instance()
{
    static QPointer<PoliceReportQueue> queue;
    if (!queue)
        queue = new PoliceReportQueue;
    return queue;
}

PoliceReportQueue::PoliceReportQueue()
    : QObject(QCoreApplication::instance())
{
    assumeSentTimer.setSingleShot(true);
    assumeSentTimer.setInterval(3000);
    retryTimer.setSingleShot(true);
    connect(&assumeSentTimer, &QTimer::timeout, this, [this] { finishCurrent(true); });
    connect(&retryTimer, &QTimer::timeout, this, &PoliceReportQueue::sendNext);
}

bool PoliceReportQueue::isPending(const PoliceReport &report) const
{
    const auto last = std::find_if(reports.rbegin(), reports.rend(),
                                   [&](const QueuedReport &other) { return other.report.masterId == report.masterId; });
    return last != reports.rend() && last->report == report;
}

bool PoliceReportQueue::add(const PoliceReport &report, const Callback<bool> &done)
{
    if (!IntSocketUtil::checkOrders(IntSocketUtil::policeInfo(report).fields))
        return false;
    if (isPending(report))
        return true;
    reports.enqueue({report, done});
    if (!retryTimer.isActive())
        sendNext();
    return true;
}

void PoliceReportQueue::sendNext()
{
    if (isSending || reports.isEmpty())
        return;
    isSending = true;
    if (!channel)
        channel = std::make_unique<DeviceChannel>(
            IntSocketUtil::POLICE, nullptr, [this](const DeviceReply &reply) { handleReply(reply); },
            [this](const QString &error) {
                if (assumeSentTimer.isActive())
                    rejectCurrent(error);
                else
                    handleUnreachable(error);
            });
    channel->send(IntSocketUtil::policeInfo(reports.head().report), [this] { assumeSentTimer.start(); });
}

void PoliceReportQueue::handleReply(const DeviceReply &reply)
{
    if (!assumeSentTimer.isActive())
        return;
    if (reply.isSuccess())
        finishCurrent(true);
    else if (reply.field(2) == StaticConst::SERVER_NOT_START)
        handleUnreachable(reply.message());
    else
        rejectCurrent(reply.message());
}

void PoliceReportQueue::handleUnreachable(const QString &error)
{
    if (!isSending)
        return;
    isSending = false;
    assumeSentTimer.stop();
    retryTimer.start(retryInterval);
    if (isUnreachableReported)
        return;
    isUnreachableReported = true;
    Q_EMIT systemUnreachable(error);
}

void PoliceReportQueue::rejectCurrent(const QString &error)
{
    const auto report = reports.head().report;
    finishCurrent(false);
    Q_EMIT reportFailed(report, error);
}

void PoliceReportQueue::finishCurrent(bool isSent)
{
    assumeSentTimer.stop();
    isSending = false;
    if (isSent)
        isUnreachableReported = false;
    const auto finished = reports.dequeue();
    if (isSent)
        Q_EMIT reportSent(finished.report);
    sendNext();
    finished.onFinished(isSent);
}

void PoliceReportQueue::clear()
{
    if (isSending && !assumeSentTimer.isActive()) {
        channel.reset();
        isSending = false;
    }
    while (reports.size() > (isSending ? 1 : 0))
        reports.removeLast();
    retryTimer.stop();
    isUnreachableReported = false;
}
