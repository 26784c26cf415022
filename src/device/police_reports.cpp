/*
 * Sends queued police reports one at a time, and the head stays in the queue while its request is
 * under way. Once it is sent, three seconds without an objection count as success, just like a
 * positive reply. If the police system can't be reached, the head stays and the retry timer sends
 * it again; a refusal removes it.
 */
#include "device/police_reports.h"

#include "base/constants.h"

#include <QCoreApplication>

PoliceReports *PoliceReports::queue()
{
    static QPointer<PoliceReports> queue;
    if (!queue)
        queue = new PoliceReports;
    return queue;
}

PoliceReports::PoliceReports()
    : QObject(QCoreApplication::instance())
{
    objections.setSingleShot(true);
    objections.setInterval(3000);
    retry.setSingleShot(true);
    connect(&objections, &QTimer::timeout, this, [this] { finish(true); });
    connect(&retry, &QTimer::timeout, this, &PoliceReports::next);
}

bool PoliceReports::awaits(const PoliceReport &report) const
{
    // Only the latest report of the same stay counts. If A and then a changed B wait, A is queued
    // again, so that the stay ends with A.
    const auto last = std::find_if(reports.rbegin(), reports.rend(),
                                   [&](const Waiting &other) { return other.report.masterId == report.masterId; });
    return last != reports.rend() && last->report == report;
}

bool PoliceReports::add(const PoliceReport &report, const Reply<bool> &done)
{
    if (!IntSocketUtil::checkOrders(IntSocketUtil::policeInfo(report).fields))
        return false;
    if (awaits(report))
        return true;
    reports.enqueue({report, done});
    if (!retry.isActive())
        next();
    return true;
}

void PoliceReports::next()
{
    if (underWay || reports.isEmpty())
        return;
    underWay = true;
    if (!channel)
        channel = std::make_unique<DeviceChannel>(
            IntSocketUtil::POLICE, nullptr, [this](const DeviceReply &reply) { answered(reply); },
            [this](const QString &error) { objections.isActive() ? refuse(error) : unreachable(error); });
    channel->send(IntSocketUtil::policeInfo(reports.head().report), [this] { objections.start(); });
}

void PoliceReports::answered(const DeviceReply &reply)
{
    if (!objections.isActive())
        return;
    if (reply.isSuccess())
        finish(true);
    else if (reply.field(2) == StaticConst::SERVER_NOT_START)
        unreachable(reply.rest());
    else
        refuse(reply.rest());
}

void PoliceReports::unreachable(const QString &error)
{
    // A second error for the same attempt stops here and doesn't restart the retry timer.
    if (!std::exchange(underWay, false))
        return;
    objections.stop();
    retry.start(retryAfter);
    if (!std::exchange(told, true))
        Q_EMIT failed(error);
}

void PoliceReports::refuse(const QString &error)
{
    const auto report = reports.head().report;
    finish(false);
    Q_EMIT refused(report, error);
}

void PoliceReports::finish(bool hasLeft)
{
    objections.stop();
    underWay = false;
    told = told && !hasLeft;
    const auto finished = reports.dequeue();
    if (hasLeft)
        Q_EMIT left(finished.report);
    // Needs `underWay` to be false already, or the queue would stall. `finished` is a copy, so its
    // callback still works after the dequeue.
    next();
    finished.done(hasLeft);
}

void PoliceReports::clear()
{
    // Until the request has been sent, dropping the channel abandons it. Afterwards the head must
    // stay, because finish() will dequeue it.
    if (underWay && !objections.isActive()) {
        channel.reset();
        underWay = false;
    }
    while (reports.size() > (underWay ? 1 : 0))
        reports.removeLast();
    retry.stop();
    told = false;
}
