#pragma once

#include "base/timer.h"
#include "hotel/message/workstation_messages.h"

#include <QProperty>

// What the program tells a user by itself, in the bar below the screen: alarm clocks that ring, an overdue night audit,
// the next business day, reports that don't add up.
class Reminders : public QObject
{
    Q_OBJECT

public:
    explicit Reminders(QObject *parent);

    void start();
    void stop();
    // A while after the login, when its first screen has settled.
    void showLoginReminders();

    // The alarms that are at most so many minutes ahead or behind, the earliest first.
    static QList<AlarmClock> filterDue(QList<AlarmClock> alarms, const QDateTime &now, double before, double after);
    // Hours are what the hotel's option says.
    static bool isAuditOverdue(const QDateTime &bizDate, const QString &hours, const QDateTime &now);
    // The computer's time zone isn't the hotel's.
    static bool isTimeZoneDifferent(const QDateTime &bizDate);
    // The question about a setting that another workstation sends.
    static QString settingOfferText(const AsyncMessageUtil::Setting &setting, const QString &workStation);

private:
    // Each minute until somebody has answered, and at once for one that has just come.
    enum AlarmFilter { All, New };
    void showDueAlarms(AlarmFilter which = All);
    void offerSetting(const AsyncMessageUtil::Setting &setting, const QString &workStation);
    void checkReports();
    void tickAuditTask();
    void warnIfAuditOverdue();
    void handleNewBusinessDay();
    void rebuildReports(bool choose);

    // The counts of the ticks go on with the next login.
    PeriodicTask alarmTask, reportTask, auditOptionTask, auditTask, businessDayTask;
    QHash<QString, QDateTime> shownAlarmTimes; // each alarm for its time
    QPointer<QWidget> rebuildWindow;
    QPropertyNotifier bizDateNotifier;
};
