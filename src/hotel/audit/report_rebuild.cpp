/*
 * Runs the due report processes one at a time, where each successful reply starts the next
 * request. start() asks for the status, then the list is fetched, and after the last process a
 * closing request supplies the completion time. A failed process is either sent again after a
 * countdown or ends the run with `Failed`. `processIndex` only advances on success, so a retry
 * repeats the same process. Progress and remaining time are derived from this index and the
 * expected durations.
 */
#include "hotel/audit/report_rebuild.h"

#include "hotel/audit/audit_service.h"
#include "hotel/staff/session.h"

namespace {

constexpr QLatin1String retryLaterFaultCode{"6999"};
constexpr int maxSecondsUntilRetry = 60; // also used if the server names no valid delay
bool isRebuildRequestPending = false;    // of any ReportRebuild, even if it was deleted meanwhile

int sumExpectedSeconds(const QList<AuditProcess> &rows)
{
    int sum = 0;
    for (const auto &row : rows)
        sum += row.durationPre;
    return sum;
}

} // namespace

bool ReportRebuild::isProcessRunning() { return isRebuildRequestPending; }

QString ReportRebuild::formatDuration(int seconds)
{
    // `% 100` keeps the text short if there are more than 99 hours.
    const auto formatTwoDigits = [](int number) { return QStringLiteral("%1").arg(number % 100, 2, 10, QChar(u'0')); };
    // 3725 seconds give "01:02:05", and 100 hours wrap around to "00".
    return formatTwoDigits(seconds / 3600) + u':' + formatTwoDigits(seconds / 60 % 60) + u':' +
           formatTwoDigits(seconds % 60);
}

int ReportRebuild::progressPercent() const
{
    const int totalSeconds = sumExpectedSeconds(dueProcesses);
    // With expected durations of 30, 60 and 10 seconds and the first process done, this gives 30 *
    // 100 / 100 = 30 percent. Multiplying first matters, because the integer division would
    // otherwise give 0 until the end.
    if (totalSeconds > 0)
        return sumExpectedSeconds(dueProcesses.mid(0, processIndex)) * 100 / totalSeconds;
    // If no durations are known, all processes count equally.
    return dueProcesses.isEmpty() ? 0 : processIndex * 100 / int(dueProcesses.size());
}

// The current process counts in full until its reply arrives.
int ReportRebuild::remainingSeconds() const { return sumExpectedSeconds(dueProcesses.mid(processIndex)); }

void ReportRebuild::start()
{
    // Without `Qt::UniqueConnection`, a second call of start() would make each tick count down
    // twice.
    connect(&retryTimer, &QTimer::timeout, this, &ReportRebuild::countDownAndRetry, Qt::UniqueConnection);
    const auto beginIfAllowed = [this](const QString &status) {
        if (FAuditFacadeService::canRebuildReports(status))
            return fetchAndRunAuditProcesses();
        Q_EMIT finishedWithResult(FAuditFacadeService::isDayBeingClosed(status) ? AuditInProgress : RefusedByServer);
    };
    FAuditFacadeService::findAuditReportStatus({this, beginIfAllowed}, {this, &ReportRebuild::reportFailure});
}

void ReportRebuild::fetchAndRunAuditProcesses()
{
    const auto runProcesses = [this](const QList<AuditProcess> &due) {
        dueProcesses = due;
        if (dueProcesses.isEmpty())
            return Q_EMIT finishedWithResult(NothingToRebuild);
        runNextAuditProcess();
    };
    FAuditFacadeService::findAuditProcessesForReport(UserManager::getWorkStationCode(), {this, runProcesses},
                                                     {this, &ReportRebuild::reportFailure});
}

void ReportRebuild::runNextAuditProcess()
{
    Q_EMIT progressChanged();
    isRebuildRequestPending = true;
    // The reply has to reset isRebuildRequestPending even if this object was deleted or the user has logged out
    // meanwhile.
    const QPointer<ReportRebuild> self(this);
    auto *context = Service::dispatcher(); // exists until the program ends
    const auto handleDone = [self](const AuditProcess &answer) {
        isRebuildRequestPending = false;
        if (self)
            self->handleAuditProcessDone(answer);
    };
    const auto handleFault = [self](const Fault &fault) {
        isRebuildRequestPending = false;
        if (self)
            self->handleAuditProcessFailure(fault);
    };
    // The index is valid here: an empty list ends the run earlier, and handleAuditProcessDone()
    // only continues while processes are left.
    FAuditFacadeService::updateReportAuditProcess(dueProcesses[processIndex].id, {context, handleDone},
                                                  {context, handleFault});
}

void ReportRebuild::handleAuditProcessDone(const AuditProcess &answer)
{
    auto &process = dueProcesses[processIndex];
    process.isDone = "T";
    if (answer.startTime.isValid()) {
        process.startTime = answer.startTime;
        // `durationPre` of the stored row keeps the expected value, because progressPercent() and
        // remainingSeconds() add it up.
        process.duration = answer.durationPre; // in a reply, the actual duration
    }
    ++processIndex;
    if (processIndex < dueProcesses.size())
        return runNextAuditProcess();
    // The index now equals the number of processes, so the screens get 100 percent while the
    // closing request is still under way.
    Q_EMIT progressChanged();
    FAuditFacadeService::updateReportAuditProcessDone(
        {this, [this](const QDateTime &at) { Q_EMIT finishedWithResult(Completed, at); }},
        {this, &ReportRebuild::reportFailure});
}

void ReportRebuild::handleAuditProcessFailure(const Fault &fault)
{
    const auto delayText = fault.faultDetail.trimmed();
    const bool isFromServer = fault.extendedData.value("from") == QVariant("VY"); // "VY" is the hotel's server
    const bool canBeRetried = isFromServer && fault.faultCode == retryLaterFaultCode && !delayText.isEmpty();
    if (!canBeRetried)
        return reportFailure(fault);
    constexpr double longestShownDelay = 359999; // 99:59:59; the retry comes earlier, after maxSecondsUntilRetry
    bool isNumber = false;
    const double requestedDelay = delayText.toDouble(&isNumber);
    // "0.4" becomes 1, "90" stays 90, and "soon" gives 60. The limits are applied before the
    // conversion, because a double that doesn't fit into an int has no defined result.
    secondsToRetry = isNumber ? int(std::min(std::max(1., requestedDelay), longestShownDelay)) : maxSecondsUntilRetry;
    secondsSinceFailure = 0;
    retryTimer.start(1000);
    Q_EMIT progressChanged();
}

void ReportRebuild::countDownAndRetry()
{
    // This runs once per second. A delay of 5 ends at the fifth tick; a delay of 90 ends at the
    // 60th, with 30 seconds still left.
    --secondsToRetry;
    ++secondsSinceFailure;
    // The server may have asked for a longer delay than the maximum.
    const bool isWaiting = secondsToRetry > 0 && secondsSinceFailure < maxSecondsUntilRetry;
    if (isWaiting)
        return Q_EMIT progressChanged();
    retryTimer.stop();
    // Must be reset before the next request, which emits progressChanged(), so that
    // secondsUntilRetry() no longer reports a planned retry.
    secondsToRetry = 0;
    runNextAuditProcess();
}
