#pragma once

#include "hotel/audit/audit.h"
#include "remote/fault.h"

#include <QProperty>
#include <QTimer>
#include <chrono>

struct Underway;

// The first of the steps before this one that has to be settled and isn't; none when nothing holds it back. A place
// behind the last step stands for the end of the day itself.
std::optional<AuditStep> heldBy(const QList<AuditStep> &steps, int place);

// The end of the hotel's day: its processes one after another, and then the change of date. It belongs to the login, so
// whoever is called to the desk meanwhile finds it where it is. Each part reaches the hotel once: after a lost answer,
// and when the program starts again, the hotel is asked what it has done before anything is sent.
class DayClose : public QObject
{
    Q_OBJECT

public:
    static DayClose *ofThisLogin();

    enum State {
        Resting,
        Running,
        Waiting, // nobody knows whether the last part arrived, and the hotel is asked again and again
        Stopped
    };
    State state() const { return now; }
    bool isUnderway() const { return now == Running || now == Waiting; }
    // As the hotel has them. The one at work is the first that isn't done; after the last one comes the date.
    const QList<AuditProcess> &processes() const { return rows; }
    int current() const;
    QString currentName() const;
    // Why it has stopped.
    const QString &reason() const { return why; }

    // Ends this day and no other, also when a colleague has ended it meanwhile. Goes on where the hotel is; what is
    // under way already goes on by itself.
    void run(const QDateTime &day);

    // An answer that takes longer may be lost: the hotel is asked whether it is further.
    static std::chrono::milliseconds patience;

Q_SIGNALS:
    void changed();
    // The hotel has begun its next day.
    void finished();

private:
    explicit DayClose(QObject *login);
    void set(State state, const QString &reason = {});
    void look();
    void send();
    void lookAfter();
    void failed(const Fault &fault);
    void stop(const Fault &fault);
    void retry(void (DayClose::*next)());
    Underway part() const;

    State now = Resting;
    QList<AuditProcess> rows;
    QString why;
    QDateTime day; // that ends
    int turn = 0;  // answers to earlier ones don't count any more
    QTimer slow;
    QPropertyNotifier dayBegun;
    bool isLate = false, sendsAgain = false; // the user was told, and has gone on
};
