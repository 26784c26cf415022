#pragma once

#include "hotel/audit/audit.h"
#include "remote/fault.h"

#include <QProperty>
#include <QTimer>
#include <chrono>

struct PendingRequest;

// Returns the first step before `index` whose records still have to be settled. Until then, the user can't continue
// with the step at `index`. Pass the number of steps to find out what prevents the closing of the day.
std::optional<AuditStep> firstBlockingStep(const QList<AuditStep> &steps, int index);

// Closes the business day: runs the server's processes one after another, then changes the date. This object exists
// until the logout, so it continues if the user leaves the screen. After a lost reply or a restart, it first asks the
// server which processes are done, so that none runs twice.
class DayClose : public QObject
{
    Q_OBJECT

public:
    static DayClose *instance();

    enum State {
        Idle,
        Running,
        WaitingToRetry, // the server can't be reached, or the last request may still arrive: tries again
        Stopped
    };
    State state() const { return currentState; }
    bool isInProgress() const { return currentState == Running || currentState == WaitingToRetry; }
    // The server's processes. The current one is the first that isn't done. When all are done, currentProcessIndex() is
    // processes().size(), and the last step changes the business date.
    const QList<AuditProcess> &processes() const { return auditProcesses; }
    int currentProcessIndex() const;
    QString currentProcessName() const;
    // The error text if the state is Stopped.
    const QString &errorText() const { return stopReason; }

    // Closes the day, starting with the first process that isn't done on the server. If a colleague has already closed
    // `dayToClose`, the next day stays open. Does nothing if the day is already being closed.
    void startClosingDay(const QDateTime &dayToClose);

    // If there is no reply within this time, it may be lost. Then the server is asked whether the process is done.
    static std::chrono::milliseconds replyTimeout;

Q_SIGNALS:
    void progressChanged();
    void finished();

private:
    explicit DayClose(QObject *login);
    void setState(State state, const QString &reason = {});
    void continueWithNextProcess();
    void sendNextProcessOrFinish(const QDateTime &today, const QList<AuditProcess> &found);
    void sendNextProcess();
    void runProcess(int index, const Callback<bool> &done, const Callback<Fault> &failed) const;
    void checkForLostReply();
    void handleFailure(const Fault &fault);
    void stopOrScheduleRetry(const Fault &fault);
    void callAfterDelay(void (DayClose::*next)());
    // Wraps a handler so that it does nothing if a newer request was sent meanwhile.
    template <class... A>
    auto ignoreIfOutdated(void (DayClose::*handler)(A...))
    {
        return [this, handler, thisRequest = latestRequestNumber](A... arguments) {
            if (thisRequest == latestRequestNumber)
                (this->*handler)(arguments...);
        };
    }
    PendingRequest currentRequest() const;

    State currentState = Idle;
    QList<AuditProcess> auditProcesses;
    QString stopReason;
    QDateTime dayBeingClosed;
    int latestRequestNumber = 0;
    QTimer replyTimer;
    QPropertyNotifier businessDayChangeConnection; // also ends the state Stopped if a colleague closes the day
    // After a request was lost, the user is asked whether to send it again. The next call of startClosingDay() counts
    // as a yes.
    bool isResendOffered = false, isResendConfirmed = false;
};
