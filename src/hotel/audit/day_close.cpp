#include "hotel/audit/day_close.h"

#include "base/date_utils.h"
#include "hotel/audit/audit_service.h"
#include "hotel/audit/business_day.h"
#include "hotel/calls/send_once.h"
#include "local/language_util.h"
#include "local/options.h"

namespace {

// Fetches the server's business date. If `day` isn't closed yet, also fetches the processes and which of them are done.
void fetchAuditProgress(const QDateTime &day, const Callback<QDateTime, QList<AuditProcess>> &answer,
                        const Callback<Fault> &failed)
{
    const auto fetchProcesses = [=](const QDateTime &today) {
        if (today > day)
            return answer(today, {});
        FAuditFacadeService::findAuditProcessesForAudit(
            UserManager::getWorkStationCode(),
            {UserManager::sessionContext(), [=](const QList<AuditProcess> &rows) { answer(today, rows); }}, failed);
    };
    SysOptionFacadeService::findBizDate({UserManager::sessionContext(), fetchProcesses}, failed);
}

bool isProcessDone(const PendingRequest &request, const QDateTime &today, const QList<AuditProcess> &rows)
{
    const bool isDayClosed = today.toString("yyyy-MM-dd") > request.key;
    return isDayClosed || std::ranges::any_of(rows, [&](const AuditProcess &row) {
               return row.isDone == "T" && request.subject == SubjectPrefix::NightAuditRequests + row.id.toString();
           });
}

// Discards stored requests for closing earlier days. The server must have executed them, because these days are closed.
void deleteProcessedAuditRequests(const QDateTime &day)
{
    for (const auto &sent : PendingRequest::all())
        if (sent.subject.startsWith(SubjectPrefix::NightAuditRequests) && sent.key < day.toString("yyyy-MM-dd"))
            sent.deleteFromStore();
}

} // namespace

std::optional<AuditStep> firstBlockingStep(const QList<AuditStep> &steps, int index)
{
    for (const auto &step : steps.mid(0, index))
        if (step.isMustZero == "T" && step.countNum > 0)
            return step;
    return {};
}

std::chrono::milliseconds DayClose::replyTimeout = std::chrono::seconds(20);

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
    return index < auditProcesses.size()
               ? LanguageUtil::localizedName(auditProcesses[index].descript, auditProcesses[index].descriptEn)
               : Language::text("night_audit_date");
}

PendingRequest DayClose::currentRequest() const
{
    const int index = currentProcessIndex();
    PendingRequest request;
    request.subject = SubjectPrefix::NightAuditRequests +
                      (index < auditProcesses.size() ? auditProcesses[index].id.toString() : QStringLiteral("date"));
    request.key = dayBeingClosed.toString("yyyy-MM-dd");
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
    isResendConfirmed = std::exchange(isResendOffered, false);
    dayBeingClosed = dayToClose;
    setState(Running);
    continueWithNextProcess();
}

void DayClose::continueWithNextProcess()
{
    const int thisRequest = ++latestRequestNumber;
    fetchAuditProgress(dayBeingClosed,
                       {this,
                        [this, thisRequest](const QDateTime &today, const QList<AuditProcess> &found) {
                            if (thisRequest != latestRequestNumber)
                                return;
                            auditProcesses = found;
                            deleteProcessedAuditRequests(today);
                            if (today > dayBeingClosed) {
                                setState(Idle);
                                BusinessDay::setBusinessDate(today);
                                return Q_EMIT finished();
                            }
                            setState(Running);
                            sendNextProcess();
                        }},
                       {this, [this, thisRequest](const Fault &fault) {
                            if (thisRequest == latestRequestNumber)
                                stopOrScheduleRetry(fault);
                        }});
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
    QTimer::singleShot(3000, this, [this, next, thisRequest = latestRequestNumber] {
        if (thisRequest == latestRequestNumber)
            (this->*next)();
    });
}

void DayClose::sendNextProcess()
{
    const int thisRequest = ++latestRequestNumber;
    const auto runProcess = [this, index = currentProcessIndex()](const Callback<bool> &done,
                                                                  const Callback<Fault> &failed) {
        auto *login = UserManager::sessionContext();
        if (index < auditProcesses.size())
            FAuditFacadeService::updateAuditProcess(auditProcesses[index].id,
                                                    {login, [done](const AuditProcess &) { done(true); }}, failed);
        else
            FAuditFacadeService::updateBizDate({login, [done](const QDateTime &) { done(true); }}, failed);
    };
    const auto findResult = [day = dayBeingClosed](const PendingRequest &sent,
                                                   const Callback<std::optional<bool>> &found,
                                                   const Callback<Fault> &failed) {
        fetchAuditProgress(day,
                           {UserManager::sessionContext(),
                            [=](const QDateTime &today, const QList<AuditProcess> &rows) {
                                found(isProcessDone(sent, today, rows) ? std::optional(true) : std::nullopt);
                            }},
                           failed);
    };
    SendOnce<bool>{.request = currentRequest(), .send = runProcess, .findResultOnServer = findResult}(
        {this,
         [this, thisRequest](bool) {
             if (thisRequest == latestRequestNumber)
                 continueWithNextProcess();
         }},
        {this, [this, thisRequest](const Fault &fault) {
             if (thisRequest == latestRequestNumber)
                 handleFailure(fault);
         }});
}

// Asks the server whether the current process is done, because its reply may be lost.
void DayClose::checkForLostReply()
{
    fetchAuditProgress(dayBeingClosed,
                       {this,
                        [this, thisRequest = latestRequestNumber,
                         request = currentRequest()](const QDateTime &today, const QList<AuditProcess> &found) {
                            if (thisRequest != latestRequestNumber || !isProcessDone(request, today, found))
                                return;
                            request.markDone();
                            continueWithNextProcess();
                        }},
                       {this, [](const Fault &) {}});
}

void DayClose::handleFailure(const Fault &fault)
{
    if (!PendingRequest::isPendingFault(fault))
        return stopOrScheduleRetry(fault);
    if (!PendingRequest::isSafeToResend(fault)) {
        setState(WaitingToRetry);
        return callAfterDelay(&DayClose::sendNextProcess);
    }
    // The lost request can't reach the server any more, and the user has chosen to send it again.
    if (std::exchange(isResendConfirmed, false)) {
        for (const auto &sent : PendingRequest::find(fault))
            sent.deleteFromStore();
        return sendNextProcess();
    }
    isResendOffered = true;
    setState(Stopped, fault.faultString);
}
