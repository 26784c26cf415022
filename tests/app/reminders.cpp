/*
 * Checks what Reminders decides to tell the user and what then appears in the notice bar.
 * Decisions about alarms, the night audit, the time zone and pushed settings are tested by calling
 * Reminders' static functions with prepared values. The notice tests instead create a NoticeBar
 * and a Reminders, change StaticVar::timesArray or emit a signal, and look at the bar. That array
 * is shared by the whole process, so each test that fills it also clears it at the end.
 */
#include "app/window/reminders.h"
#include "app/window/notice_bar.h"
#include "base/date_utils.h"
#include "base/text/language.h"
#include "hotel/message/message_centre.h"
#include "hotel/message/notification_util.h"
#include "hotel/shared/shared_state.h"
#include "local/store/storage.h"

#include <QPushButton>
#include <QTemporaryDir>
#include <QTest>

namespace {

// The fixed date keeps results independent of the clock. The time needs the full form "06:10:00";
// text that can't be parsed gives an invalid QDateTime instead of an error.
QDateTime timeOnTestDay(const QString &time) { return QDateTime::fromString("2026-03-02T" + time, Qt::ISODate); }

} // namespace

class RemindersTest : public QObject
{
    Q_OBJECT

private Q_SLOTS:
    void alarmRingsWithinItsTimeWindow_data()
    {
        QTest::addColumn<QString>("now");
        QTest::addColumn<QString>("rings");
        QTest::addRow("too early") << "11:54:59" << QString();
        // Exactly 5 minutes ahead still counts, while 11:54:59 in the row above is one second too
        // early.
        QTest::addRow("5 minutes before the first") << "11:55:00"
                                                    << "taxi";
        // The taxi is 10 minutes overdue and lunch is due now. The taxi is expected first although
        // the test passes lunch first, so the result must be sorted by time.
        QTest::addRow("both are due") << "12:10:00"
                                      << "taxi lunch";
        // The taxi is now 15 minutes and 1 second overdue and drops out; lunch, 5 minutes and 1
        // second overdue, stays.
        QTest::addRow("15 minutes after the first") << "12:15:01"
                                                    << "lunch";
        QTest::addRow("long past") << "13:00:00" << QString();
    }
    void alarmRingsWithinItsTimeWindow()
    {
        AlarmClock unset, taxi, lunch;
        taxi.times = timeOnTestDay("12:00:00");
        taxi.body = "taxi";
        lunch.times = timeOnTestDay("12:10:00");
        lunch.body = "lunch";
        QFETCH(QString, now);
        // The alarm without a time must be skipped. Its empty body would add a stray space to the
        // joined text wherever another alarm rings.
        const QList<AlarmClock> alarms{unset, lunch, taxi};
        QStringList ringing;
        constexpr double overdueMinutes = 15, upcomingMinutes = 5;
        for (const auto &alarm :
             Reminders::filterDueAlarms(alarms, timeOnTestDay(now), overdueMinutes, upcomingMinutes))
            ringing << alarm.body;
        QTEST(ringing.join(' '), "rings");
    }

    // The user postpones an alarm whose notice is displayed. The notice disappears, and is shown again at the new time.
    void snoozedAlarmStopsRinging()
    {
        const NoticeBar bar;
        const Reminders reminders(nullptr);
        // The id stays 7, so all calls concern the same notice. It is looked up right after the
        // signal, without an event loop, so the bar must be updated while the signal is being
        // emitted.
        const auto isRinging = [](int minutes) {
            AlarmClock call;
            call.id = 7;
            call.times = DateUtils::localTime().addSecs(60 * minutes);
            StaticVar::timesArray = {call};
            Q_EMIT MessageCentre::getInstance().messagesChanged();
            return NoticeBar::hasNotice("alarm7");
        };
        // The calls run from left to right, and each starts with the notice state left by the one
        // before: shown, removed, shown again.
        QVERIFY(isRinging(-1) && !isRinging(60) && isRinging(1));
        StaticVar::timesArray.clear();
    }

    // A notice about a waiting guest is already displayed. Alarms are shown before it, the earliest one first.
    void earliestRingingAlarmIsShownFirst()
    {
        const NoticeBar bar;
        const Reminders reminders(nullptr);
        StaticVar::timesArray.clear();
        const auto addAlarm = [](int id, int minutes) {
            AlarmClock call;
            call.id = id;
            call.times = DateUtils::localTime().addSecs(60 * minutes);
            call.body = QString::number(id);
            // Keeps ids unique, so adding an id again would move that alarm instead of doubling
            // it.
            StaticVar::timesArray.removeIf([id](const AlarmClock &other) { return other.id == id; });
            StaticVar::timesArray << call;
            Q_EMIT MessageCentre::getInstance().messagesChanged();
        };
        // The text of an alarm ends with its id.
        const auto isNoticeShown = [&](const char *endOfText) {
            // The text is taken from the second label in the bar, so a label inserted before it
            // would break this lookup.
            return bar.findChildren<QLabel *>()[1]->text().endsWith(QLatin1String(endOfText));
        };
        addAlarm(3, 3);
        NoticeBar::showNotice("card", "card", {}, NoticeBar::WaitingGuest);
        QVERIFY(isNoticeShown("card"));
        // The card notice had covered alarm 3. This signal brings the alarms back to the front,
        // and 3 is due before the new 5.
        addAlarm(5, 5);
        QVERIFY(isNoticeShown("3"));
        addAlarm(1, 1);
        QVERIFY(isNoticeShown("1"));
        NoticeBar::removeNotice("alarm1");
        NoticeBar::removeNotice("alarm3");
        NoticeBar::removeNotice("alarm5");
        QVERIFY(isNoticeShown("card"));
        StaticVar::timesArray.clear();
    }

    void overdueNightAuditIsReported_data()
    {
        QTest::addColumn<QString>("hours");
        QTest::addColumn<bool>("overdue");
        // The hours count from midnight at the start of the audited day, 1 March. 30 hours end at
        // 6:00 on 2 March, which has passed at 6:10, while 30.5 hours end at 6:30.
        QTest::addRow("until 6:00") << "30" << true;
        QTest::addRow("until 6:30") << "30.5" << false;
        QTest::addRow("empty is midnight") << "" << true;
        // A limit that isn't a number must not raise a false report.
        QTest::addRow("text instead of a number") << "late" << false;
    }
    void overdueNightAuditIsReported()
    {
        QFETCH(QString, hours);
        QTEST(Reminders::isAuditOverdue(timeOnTestDay("00:00:00").addDays(-1), hours, timeOnTestDay("06:10:00")),
              "overdue");
    }

    void otherTimeZoneIsDetected()
    {
        // Without a time to compare, no difference may be reported.
        QVERIFY(!Reminders::isTimeZoneDifferent({}));
        QVERIFY(!Reminders::isTimeZoneDifferent(QDate::currentDate().startOfDay()));
        // Shifts in both directions must be noticed, also when the shifted time falls on the
        // previous day, as with -5.
        for (const int hours : {-5, 1})
            QVERIFY(Reminders::isTimeZoneDifferent(QDate::currentDate().startOfDay().addSecs(hours * 3600)));
    }

    // Another workstation sends a new address of the police system, to which guests' documents will be sent. So the
    // question names the setting and the address, and doesn't contain the sender's own text, which could mislead the
    // user.
    void pushedSettingIsDescribedByProgram()
    {
        const auto question = Reminders::createReceivedSettingQuestion(
            {"Printer driver updated.", "fserver_ps", "Restart the printer now?", "\n\n203.0.113.9"}, "FD2");
        QVERIFY(question.contains("203.0.113.9") && question.contains(Language::text("setting_of_ps")));
        // Leaving out the first letter catches both "Printer" and "printer". The line breaks
        // before the address must be gone too, as they could push it out of sight.
        QVERIFY2(!question.contains("rinter") && !question.contains('\n'), qPrintable(question));
    }

    // The user logs out without answering the question. The next user is asked again.
    void unansweredPushedSettingIsOfferedAgain()
    {
        const QTemporaryDir folder;
        setStorageFolder(folder.path());
        enum Event { SettingReceived, NextLogin };
        // Each call builds a new bar and a new Reminders, like a new session, so the pending
        // setting must be kept outside these objects.
        const auto isOffered = [](Event event) {
            NoticeBar bar;
            Reminders reminders(nullptr);
            if (event == SettingReceived)
                Q_EMIT NotificationUtil::getInstance().sharedSettingReceived({{}, "fserver_ps", {}, "203.0.113.9"},
                                                                             "FD2");
            else
                reminders.showLoginReminders();
            // Remembered before the click below, which may remove the notice.
            const bool isShown = NoticeBar::hasNotice("settingfserver_ps");
            QTest::qWait(450); // a new notice ignores clicks at first
            if (event == NextLogin)
                for (auto *button : bar.findChildren<QPushButton *>())
                    if (isShown && button->text() == Language::text("noLabel"))
                        button->click();
            return isShown;
        };
        // The first call leaves the question open, the second shows it again and clicks "no", and
        // the third must find nothing. The order of these lines matters.
        QVERIFY(isOffered(SettingReceived));
        QVERIFY(isOffered(NextLogin));
        QVERIFY2(!isOffered(NextLogin), "the user has declined the setting");
    }
};

QTEST_MAIN(RemindersTest)
#include "reminders.moc"
