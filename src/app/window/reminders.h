#pragma once

#include "app/window/notice_bar.h"
#include "base/timer.h"
#include "hotel/message/workstation_messages.h"

#include <QProperty>

// Shows reminders in the notice bar, for example about due alarms, an overdue night audit, a new business day or
// incorrect reports. An alarm is set by the front desk, for example for a guest's wake-up call.
class Reminders : public QObject
{
    Q_OBJECT

public:
    explicit Reminders(QObject *parent);

    void start();
    void stop();
    // Called shortly after the login, when the first screen is complete.
    void showLoginReminders();

    // Returns the alarms that are due between `overdueMinutes` ago and `upcomingMinutes` from now, the earliest first.
    static QList<AlarmClock> filterDueAlarms(QList<AlarmClock> alarms, const QDateTime &now, double overdueMinutes,
                                             double upcomingMinutes);
    // `hours` is the hotel's option for the time of the warning, in hours after the beginning of the business day.
    static bool isAuditOverdue(const QDateTime &bizDate, const QString &hours, const QDateTime &now);
    // Whether the computer's time zone differs from the hotel's.
    static bool isTimeZoneDifferent(const QDateTime &bizDate);
    // Another workstation can send a setting to this one, for example the address of a shared printer. Returns the
    // question whether to use it.
    static QString createReceivedSettingQuestion(const AsyncMessageUtil::SharedSetting &setting,
                                                 const QString &workStation);

private:
    // New alarms are shown immediately. All alarms are shown again every minute until the user has answered them.
    enum AlarmFilter { All, New };
    void showDueAlarms(AlarmFilter filter = All);
    void removeNoticesOfAnsweredAlarms();
    void removeNoticesOfPostponedAlarms();
    NoticeBar::Notice createAlarmNotice(const AlarmClock &alarm);
    void markAlarmAsDone(const AlarmClock &alarm);
    void offerToUseReceivedSetting(const AsyncMessageUtil::SharedSetting &setting, const QString &senderWorkStation);
    void checkForReportErrorsAndNewVersion();
    void countSecondToAuditWarningIfEnabled();
    void warnIfAuditOverdue();
    void handleNewBusinessDay();
    enum ReportSelection { AllReports, ReportsChosenByUser };
    void openReportRebuild(ReportSelection selection);

    // After a logout, these tasks are stopped. They continue their current interval after the next login.
    PeriodicTask alarmTask, reportErrorAndNewVersionCheckTask, businessDateFetchTask;
    // Its seconds only count while the hotel has turned the warning on. So it isn't started like the other tasks: the
    // next task checks the hotel's option every second, and counts the second.
    PeriodicTask overdueAuditWarningTask;
    PeriodicTask taskCountingSecondsToAuditWarning;
    QHash<QString, QDateTime> shownAlarmTimes; // by alarm id
    QPointer<QWidget> reportRebuildWindow;
    QPropertyNotifier businessDayChangeConnection;
};
