#include "hotel/audit/day_close.h"

#include "base/date_utils.h"
#include "hotel/audit/audit_service.h"
#include "hotel/audit/business_day.h"
#include "hotel/calls/send_once.h"
#include "local/language_util.h"
#include "local/options.h"

namespace {

// Fetches the server's business date. If `day` isn't closed yet, also fetches the processes and which of them are done.
void fetchAuditProgress(const QDateTime &day, const Callback<QDateTime, QList<AuditProcess>> &done,
                        const Callback<Fault> &failed)
{
    const auto fetchProcesses = [=](const QDateTime &today) {
        const bool isDayClosed = today > day;
        if (isDayClosed)
            return done(today, {});
        FAuditFacadeService::findAuditProcessesForAudit(
            UserManager::getWorkStationCode(),
            {UserManager::sessionContext(), [=](const QList<AuditProcess> &rows) { done(today, rows); }}, failed);
    };
    SysOptionFacadeService::findBizDate({UserManager::sessionContext(), fetchProcesses}, failed);
}

// Returns the key of a request for closing this day. Keys can be compared like dates.
QString auditRequestKey(const QDateTime &day) { return day.toString("yyyy-MM-dd"); }

bool isProcessDone(const PendingRequest &request, const QDateTime &today, const QList<AuditProcess> &rows)
{
    const bool isDayClosed = auditRequestKey(today) > request.key;
    if (isDayClosed) // all its processes are done, and so is the change of the date
        return true;
    const auto isDoneProcessOfRequest = [&](const AuditProcess &row) {
        return row.isDone == "T" && request.subject == SubjectPrefix::NightAuditRequests + row.id.toString();
    };
    return std::ranges::any_of(rows, isDoneProcessOfRequest);
}

// Discards stored requests for closing earlier days. The server must have executed them, because these days are closed.
void deleteProcessedAuditRequests(const QDateTime &day)
{
    for (const auto &sent : PendingRequest::all())
        if (sent.subject.startsWith(SubjectPrefix::NightAuditRequests) && sent.key < auditRequestKey(day))
            sent.deleteFromStore();
}

} // namespace

std::optional<AuditStep> firstBlockingStep(const QList<AuditStep> &steps, int index)
{
    for (const auto &step : steps.mid(0, index)) {
        const bool mustSettleRecords = step.isMustZero == "T" && step.countNum > 0;
        if (mustSettleRecords)
            return step;
    }
    return {};
}

std::chrono::milliseconds DayClose::replyTimeout = std::chrono::seconds(20); // shorter in tests

DayClose::DayClose(QObject *login)
    : QObject(login)
{
    connect(&replyTimer, &QTimer::timeout, this, &DayClose::checkForLostReply);
    // If another workstation has closed the day, the error that was shown here is no longer relevant.
    businessDayChangeConnection = DateUtils::bizDate.addNotifier([this] {
        isResendOffered = false;
        if (currentState == Stopped)
            setState(Idle);
    });
}

DayClose *DayClose::instance()
{
    static QPointer<DayClose> currentDayClose;
    if (!currentDayClose)
        currentDayClose = new DayClose(UserManager::sessionContext());
    return currentDayClose;
}

int DayClose::currentProcessIndex() const
{
    const auto isDone = [](const AuditProcess &process) { return process.isDone == "T"; };
    return int(std::ranges::find_if_not(auditProcesses, isDone) - auditProcesses.begin());
}

QString DayClose::currentProcessName() const
{
    const int index = currentProcessIndex();
    const bool isDateChange = index == auditProcesses.size(); // also before the processes are loaded
    if (isDateChange)
        return Language::text("night_audit_date");
    return LanguageUtil::localizedName(auditProcesses[index].descript, auditProcesses[index].descriptEn);
}

// Describes the request for the current process. It is stored, so that its result can be found after a restart.
PendingRequest DayClose::currentRequest() const
{
    const int index = currentProcessIndex();
    const bool isDateChange = index == auditProcesses.size();
    PendingRequest request;
    request.subject = SubjectPrefix::NightAuditRequests +
                      (isDateChange ? QStringLiteral("date") : auditProcesses[index].id.toString());
    request.key = auditRequestKey(dayBeingClosed);
    request.text = currentProcessName();
    return request;
}

void DayClose::setState(State state, const QString &reason)
{
    currentState = state;
    stopReason = reason;
    if (currentState == Running)
        replyTimer.start(replyTimeout);
    else
        replyTimer.stop();
    Q_EMIT progressChanged();
}

void DayClose::startClosingDay(const QDateTime &dayToClose)
{
    if (isInProgress())
        return;
    // Below the error, the screen has offered to send a lost request again. By starting again, the user accepts.
    isResendConfirmed = isResendOffered;
    isResendOffered = false;
    dayBeingClosed = dayToClose;
    setState(Running);
    continueWithNextProcess();
}

void DayClose::continueWithNextProcess()
{
    ++latestRequestNumber; // so that replies to earlier requests are ignored
    fetchAuditProgress(dayBeingClosed, {this, ignoreIfOutdated(&DayClose::sendNextProcessOrFinish)},
                       {this, ignoreIfOutdated(&DayClose::stopOrScheduleRetry)});
}

void DayClose::sendNextProcessOrFinish(const QDateTime &today, const QList<AuditProcess> &found)
{
    auditProcesses = found;
    deleteProcessedAuditRequests(today);
    const bool isDayClosed = today > dayBeingClosed;
    if (isDayClosed) {
        setState(Idle);
        BusinessDay::setBusinessDate(today);
        Q_EMIT finished();
    } else {
        setState(Running); // restarts the timeout for each process
        sendNextProcess();
    }
}

// Stops and shows the error if the server has reported it. If the server couldn't be reached, or the session was lost,
// tries again later.
void DayClose::stopOrScheduleRetry(const Fault &fault)
{
    if (fault.kind == Fault::Business || fault.kind == Fault::UnexpectedServerError)
        return setState(Stopped, faultText(fault));
    setState(WaitingToRetry);
    callAfterDelay(&DayClose::continueWithNextProcess);
}

void DayClose::callAfterDelay(void (DayClose::*next)())
{
    constexpr int delayMilliseconds = 3000;
    QTimer::singleShot(delayMilliseconds, this, ignoreIfOutdated(next));
}

void DayClose::sendNextProcess()
{
    ++latestRequestNumber; // so that replies to earlier requests are ignored
    const auto send = [this, index = currentProcessIndex()](const Callback<bool> &done, const Callback<Fault> &failed) {
        runProcess(index, done, failed);
    };
    const auto findResult = [day = dayBeingClosed](const PendingRequest &sent,
                                                   const Callback<std::optional<bool>> &found,
                                                   const Callback<Fault> &failed) {
        const auto reportIfDone = [=](const QDateTime &today, const QList<AuditProcess> &rows) {
            // SendOnce needs a result. For a process, it is always `true`.
            found(isProcessDone(sent, today, rows) ? std::optional(true) : std::nullopt);
        };
        fetchAuditProgress(day, {UserManager::sessionContext(), reportIfDone}, failed);
    };
    const SendOnce<bool> sendOnce{.request = currentRequest(), .send = send, .findResultOnServer = findResult};
    const auto continueUnlessOutdated = ignoreIfOutdated(&DayClose::continueWithNextProcess);
    sendOnce({this, [continueUnlessOutdated](bool) { continueUnlessOutdated(); }},
             {this, ignoreIfOutdated(&DayClose::handleFailure)});
}

// Runs a process on the server. After the last one, changes the business date.
void DayClose::runProcess(int index, const Callback<bool> &done, const Callback<Fault> &failed) const
{
    auto *login = UserManager::sessionContext();
    if (index < auditProcesses.size())
        FAuditFacadeService::updateAuditProcess(auditProcesses[index].id,
                                                {login, [done](const AuditProcess &) { done(true); }}, failed);
    else
        FAuditFacadeService::updateBizDate({login, [done](const QDateTime &) { done(true); }}, failed);
}

// Asks the server whether the current process is done, because its reply may be lost.
void DayClose::checkForLostReply()
{
    const auto continueIfDone = [this, thisRequest = latestRequestNumber,
                                 request = currentRequest()](const QDateTime &today, const QList<AuditProcess> &found) {
        const bool isOutdated = thisRequest != latestRequestNumber;
        if (isOutdated || !isProcessDone(request, today, found))
            return;
        request.markDone(); // its reply was lost
        continueWithNextProcess();
    };
    const auto waitForNextCheck = [](const Fault &) {}; // `replyTimer` calls this function again
    fetchAuditProgress(dayBeingClosed, {this, continueIfDone}, {this, waitForNextCheck});
}

void DayClose::handleFailure(const Fault &fault)
{
    const bool isAboutUnansweredRequest = PendingRequest::isPendingFault(fault);
    if (!isAboutUnansweredRequest)
        return stopOrScheduleRetry(fault);
    // The request may still arrive. So sendNextProcess() looks for its result before it repeats the request.
    if (!PendingRequest::isSafeToResend(fault)) {
        setState(WaitingToRetry);
        return callAfterDelay(&DayClose::sendNextProcess);
    }
    // The lost request can't reach the server any more. It is only sent again if the user agrees.
    if (isResendConfirmed) {
        isResendConfirmed = false;
        for (const auto &sent : PendingRequest::find(fault))
            sent.deleteFromStore();
        return sendNextProcess();
    }
    isResendOffered = true; // by the screen, which adds the offer to this error
    setState(Stopped, fault.faultString);
}
