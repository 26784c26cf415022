/*
 * Checks the message centre against a practice hotel: which messages a user sees, and when wake-up
 * calls ring. A test usually changes the hotel's data, calls fetchMessages(), waits for
 * messagesChanged, and then reads pendingMessages() or StaticVar::timesArray. One hotel serves the
 * whole class and isn't reset between tests. Qt runs them in the order of declaration, so a test
 * inherits the logged-in user and the rows that earlier ones left.
 */
#include "hotel_fixture.h"

#include "base/rows.h"
#include "hotel/message/message_centre.h"
#include "hotel/message/message_service.h"
#include "hotel/message/notification_util.h"
#include "hotel/message/workstation_messages.h"
#include "hotel/shared/shared_state.h"

#include <QSignalSpy>
#include <QTemporaryDir>

class MessagesTest : public QObject
{
    Q_OBJECT

    QTemporaryDir temporaryFolder;
    // Members are destroyed in reverse order, so the hotel goes before the temporary folder whose
    // path it was started with.
    std::unique_ptr<PracticeHotel> hotel;

    static QStringList pendingMessageTexts()
    {
        QStringList texts;
        for (const auto &row : MessageCentre::getInstance().pendingMessages())
            texts << value(row, "body").toString();
        return texts;
    }
    // A refused login is only logged and doesn't end the wait, so false comes after the full
    // minute. The new user stays logged in for the later tests.
    bool logIn(const char *user)
    {
        bool isLoggedIn = false;
        LoginUtil::startLogin({user, "mivo", "PRACTICE"}, {this, [&](const UserDto &) { isLoggedIn = true; }},
                              {this, [](const LoginUtil::Failure &failure) { qWarning() << failure.text; }});
        return QTest::qWaitFor([&] { return isLoggedIn; }, 60000);
    }

private Q_SLOTS:
    void initTestCase() { QVERIFY(hotel = startHotelAndLogIn(temporaryFolder.path())); }

    void messageAppearsWhenItsReceiverLogsIn()
    {
        auto &centre = MessageCentre::getInstance();
        QSignalSpy changed(&centre, &MessageCentre::messagesChanged);
        bool isSent = false;
        AsyncMessageFacadeService::saveNormalMessage("WANG", "ZHOU", "note", "for the next shift", "86400000",
                                                     {this, [&] { isSent = true; }});
        QTRY_VERIFY_WITH_TIMEOUT(isSent, 60000);
        NotificationUtil::getInstance().pollServer();
        QVERIFY(changed.wait(60000));
        // The receiver isn't logged in yet. Without this check, finding the note after the login
        // wouldn't show that it depends on the user.
        QVERIFY(!pendingMessageTexts().contains("for the next shift"));

        QVERIFY(logIn("ZHOU"));
        changed.clear();
        centre.fetchMessages();
        // Only a signal emitted during wait() counts, not one recorded before it.
        QVERIFY(changed.wait(60000));
        QVERIFY(pendingMessageTexts().contains("for the next shift"));
    }

    void failedQueryKeepsDisplayedMessages()
    {
        auto &centre = MessageCentre::getInstance();
        // The previous test has left at least its note in this list. With an empty list, the
        // comparison below couldn't show that anything was kept.
        const auto messagesBefore = pendingMessageTexts();
        QSignalSpy changed(&centre, &MessageCentre::messagesChanged);
        failNextCall(*hotel, "auditMessageNotConvey");
        centre.fetchMessages();
        QVERIFY(changed.wait(60000));
        QVERIFY(!centre.hasFetchedAllMessageKinds());
        QCOMPARE(pendingMessageTexts(), messagesBefore);
    }

    void wakeUpCallFollowsRoomChange()
    {
        // The stored text names room 999, so the check for the real room passes only if the room
        // is looked up again.
        hotel->database.run(
            "update alarm_clock set time_to_live = 1, accnt = (select min(id) from master_base where sta = "
            "'I'), body = '999 ' || (select name from master_guest where id = accnt)");
        const auto room =
            hotel->database.queryValue("select rmno from master_base where sta = 'I' order by id limit 1").toString();
        QSignalSpy changed(&MessageCentre::getInstance(), &MessageCentre::messagesChanged);
        MessageCentre::getInstance().fetchMessages();
        QVERIFY(changed.wait(60000));
        QVERIFY(!StaticVar::timesArray.isEmpty());
        // Reads the list at each call, so it serves both fetches. first() requires a list that
        // isn't empty.
        const auto saysThatGuestHasLeft = [] { return StaticVar::timesArray.first().body.endsWith(')'); };
        QVERIFY(StaticVar::timesArray.first().body.startsWith(room + ' ') && !saysThatGuestHasLeft());

        hotel->database.run("update master_base set sta = 'O' where id = (select accnt from alarm_clock)");
        MessageCentre::getInstance().fetchMessages();
        QVERIFY(changed.wait(60000));
        QVERIFY2(saysThatGuestHasLeft(), "another guest may have the room now");
    }

    // A colleague has moved the wake-up call to a later time. This user still sees the earlier time, and dismisses the
    // call. It must ring again at the later time.
    void snoozedWakeUpCallRingsAgain()
    {
        auto &centre = MessageCentre::getInstance();
        const auto alarmState = [&] {
            return hotel->database.queryValue("select max(time_to_live) from alarm_clock").toInt();
        };
        hotel->database.run("update alarm_clock set time_to_live = 1");
        QSignalSpy changed(&centre, &MessageCentre::messagesChanged);
        centre.fetchMessages();
        QVERIFY(changed.wait(60000));
        // Taken before the time is moved, so these rows still carry the earlier time.
        const auto earlierAlarms = toVariantRows(StaticVar::timesArray);
        hotel->database.run("update alarm_clock set times = datetime(times, '+10 minutes')");
        centre.markMessagesAsDone(earlierAlarms);
        // The refused dismissal must also bring a new list, because the second dismissal below
        // uses the later time from it.
        QVERIFY(changed.wait(60000));
        QCOMPARE(alarmState(), 1);
        centre.markMessagesAsDone(toVariantRows(StaticVar::timesArray));
        QTRY_COMPARE_WITH_TIMEOUT(alarmState(), 0, 60000);
    }

    // A list of alarms is requested before the alarm is dismissed, but arrives after a newer list.
    void outdatedListDoesNotRingAnsweredCall()
    {
        auto &centre = MessageCentre::getInstance();
        hotel->database.run("update alarm_clock set time_to_live = 1");
        failNextCall(*hotel, "findAlarmClockEffective", "slow");
        centre.fetchMessages();
        // The reply to another call shows that the server has already read the first list.
        QVERIFY(callAndWait(FAlarmClockFacadeService::findAlarmClockInvalid, QString()).isEmpty());
        // The delayed list was read while the value was 1, so it contains the alarm. The next
        // list, read from here on, must be empty.
        hotel->database.run("update alarm_clock set time_to_live = 0");
        QSignalSpy changed(&centre, &MessageCentre::messagesChanged);
        centre.fetchMessages();
        QVERIFY(changed.wait(60000));
        QTest::qWait(4500); // the first list arrives after four seconds
        // Had the late list replaced the newer one, the alarm would be back here.
        QVERIFY(StaticVar::timesArray.isEmpty());
    }
};

QTEST_GUILESS_MAIN(MessagesTest)
#include "messages.moc"
