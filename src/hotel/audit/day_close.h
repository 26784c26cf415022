#pragma once

#include "hotel/audit/audit.h"
#include "remote/fault.h"

#include <QProperty>
#include <QTimer>
#include <chrono>

struct PendingRequest;

// The first of the steps before this one that has to be settled and isn't; none when nothing holds it back. A place
// behind the last step stands for the end of the day itself.
std::optional<AuditStep> firstBlockingStep(const QList<AuditStep> &steps, int place);

// The end of the hotel's day: its processes one after another, and then the change of date. It belongs to the login, so
// whoever is called to the desk meanwhile finds it where it is. Each part reaches the hotel once: after a lost answer,
// and when the program starts again, the hotel is asked what it has done before anything is sent.
class DayClose : public QObject
{
    Q_OBJECT

public:
    static DayClose *instance();

    enum State {
        Idle,
        Running,
        AwaitingConfirmation, // nobody knows whether the last part arrived, and the hotel is asked again and again
        Stopped
    };
    State state() const { return currentState; }
    bool isInProgress() const { return currentState == Running || currentState == AwaitingConfirmation; }
    // As the hotel has them. The one at work is the first that isn't done; after the last one comes the date.
    const QList<AuditProcess> &processes() const { return auditProcesses; }
    int currentIndex() const;
    QString currentProcessName() const;
    // Why it has stopped.
    const QString &reason() const { return stopReason; }

    // Ends this day and no other, also when a colleague has ended it meanwhile. Goes on where the hotel is; what is
    // under way already goes on by itself.
    void run(const QDateTime &day);

    // An answer that takes longer may be lost: the hotel is asked whether it is further.
    static std::chrono::milliseconds replyTimeout;

Q_SIGNALS:
    void changed();
    // The hotel has begun its next day.
    void finished();

private:
    explicit DayClose(QObject *login);
    void setState(State state, const QString &reason = {});
    void resume();
    void sendNextProcess();
    void checkForLostReply();
    void handleFailure(const Fault &fault);
    void stopOrRetry(const Fault &fault);
    void retry(void (DayClose::*next)());
    PendingRequest currentRequest() const;

    State currentState = Idle;
    QList<AuditProcess> auditProcesses;
    QString stopReason;
    QDateTime day;         // that ends
    int requestNumber = 0; // answers to earlier ones don't count any more
    QTimer replyTimer;
    QPropertyNotifier businessDayNotifier;
    bool isResendOffered = false, isResendConfirmed = false; // the user was told, and has gone on
};
