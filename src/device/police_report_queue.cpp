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
    assumeSentTimer.setInterval(std::chrono::seconds(3));
    retryTimer.setSingleShot(true);
    connect(&assumeSentTimer, &QTimer::timeout, this, [this] { finishCurrent(Sent); }); // no error has arrived in time
    connect(&retryTimer, &QTimer::timeout, this, &PoliceReportQueue::sendNext);
}

bool PoliceReportQueue::isPending(const PoliceReport &report) const
{
    // After a check-out was queued, the same check-in has to be reported again. So only the last report counts.
    const auto isForSameStay = [&](const QueuedReport &other) { return other.report.masterId == report.masterId; };
    const auto lastOfStay = std::find_if(reports.rbegin(), reports.rend(), isForSameStay);
    return lastOfStay != reports.rend() && lastOfStay->report == report;
}

bool PoliceReportQueue::add(const PoliceReport &report, const Callback<bool> &done)
{
    if (!IntSocketUtil::checkOrders(IntSocketUtil::policeInfo(report).fields))
        return false;
    if (isPending(report))
        return true;
    reports.enqueue({report, done});
    if (!retryTimer.isActive()) // otherwise, the timer calls sendNext()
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
            [this](const QString &error) { handleConnectionFailure(error); });
    channel->send(IntSocketUtil::policeInfo(reports.head().report), [this] { assumeSentTimer.start(); });
}

void PoliceReportQueue::handleConnectionFailure(const QString &error)
{
    if (isAwaitingReply()) // the report may have arrived
        rejectCurrent(error);
    else
        handleUnreachable(error);
}

void PoliceReportQueue::handleReply(const DeviceReply &reply)
{
    if (!isAwaitingReply())
        return; // a late reply: the report already counts as sent
    if (reply.isSuccess())
        finishCurrent(Sent);
    else if (reply.field(2) == StaticConst::SERVER_NOT_START) // the police system isn't running
        handleUnreachable(reply.message());
    else
        rejectCurrent(reply.message());
}

void PoliceReportQueue::handleUnreachable(const QString &error)
{
    if (!isSending) // the connection was lost while there was nothing to send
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
    finishCurrent(Failed);
    Q_EMIT reportFailed(report, error);
}

void PoliceReportQueue::finishCurrent(Result result)
{
    const bool isSent = result == Sent;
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
    const bool isFirstReportSent = isSending && isAwaitingReply();
    if (isSending && !isFirstReportSent) {
        channel.reset(); // also drops the command that is waiting to be sent
        isSending = false;
    }
    const qsizetype keptCount = isFirstReportSent ? 1 : 0;
    while (reports.size() > keptCount)
        reports.removeLast();
    retryTimer.stop();
    isUnreachableReported = false;
}
