#include "app/police_reporting.h"

#include "app/window/notice_bar.h"
#include "base/text/language.h"
#include "device/police_report_queue.h"
#include "hotel/calls/pending_task.h"
#include "hotel/guest/guest_registration.h"
#include "hotel/shared/event_types.h"
#include "hotel/staff/login_util.h"
#include "hotel/staff/session.h"
#include "local/store/key_value_store.h"
#include "local/store/storage.h"
#include "other_process.h"
#include "peers/device_fixture.h"
#include "practice_hotel.h"
#include "remote/http.h"
#include "remote/remote_conn.h"
#include "remote/service.h"

#include <QLabel>
#include <QSignalSpy>
#include <QTemporaryDir>
#include <QTest>

class PoliceReportingTest : public QObject
{
    Q_OBJECT

    QTemporaryDir temporaryFolder;
    QWidget mainWindow;

    static constexpr int ownHotel = 9, otherHotel = 8;
    static void logIn(int hotel)
    {
        UserDto answer;
        answer.user.emplace().code = "AMY";
        answer.hotel.emplace().id = hotel;
        answer.hotelGroup.emplace().id = 2;
        UserManager::clearUserManager();
        UserManager::setToken("t");
        UserManager::setLoginReply(answer);
        EventLocator::dispatchEvent(EventTypes::SYNC_SUCCESS);
    }

    // Reports the guest only to the local police system, and doesn't tell the server.
    static void sendToPolice(const FMasterDto &guest, QLatin1String event)
    {
        MasterUtil::sendDataToPolice(guest, event, MasterUtil::ReportedFlag::Unchanged);
    }

private Q_SLOTS:
    void initTestCase()
    {
        setStorageFolder(temporaryFolder.path());
        mainWindow.resize(1024, 768);
        mainWindow.show();
        new NoticeBar(&mainWindow);
        PoliceReporting::start();
    }

    // The police system is offline until the program ends, so the reports stay pending. Logging in again simulates the
    // restart.
    void pendingReportsSurviveRestart()
    {
        DeviceChannel::commandInterval = std::chrono::milliseconds(20);
        const auto devices = startPracticeDevices(temporaryFolder.filePath("reports"), "fserver_ps");
        devices->setSimulatedState(IntSocketUtil::POLICE, "off");
        const auto *queue = PoliceReportQueue::instance();

        logIn(ownHotel);
        FMasterDto guest;
        guest.masterBase.id = 1001;
        guest.masterBase.rmno = "302";
        guest.masterBase.arr = guest.masterGuest.birth = QDateTime::currentDateTime();
        guest.masterGuest.name = "周敏";
        guest.masterGuest.idNo = "990101199005170220";
        sendToPolice(guest, MasterUtil::CHECK_IN);
        sendToPolice(guest, MasterUtil::CHECK_OUT);
        QTRY_VERIFY(!devices->receivedCommands.isEmpty());
        QTest::qWait(50);

        logIn(otherHotel);
        QCOMPARE(queue->pendingCount(), 0);

        // The police system rejects both reports. They are kept, so that they can be sent again.
        devices->setSimulatedState(IntSocketUtil::POLICE, "fail");
        QSignalSpy rejectedReports(queue, &PoliceReportQueue::reportFailed);
        logIn(ownHotel);
        QTRY_COMPARE(rejectedReports.size(), 2);
        QVERIFY(NoticeBar::hasNotice("police device checkout1001"));
        auto firstRejectedReport = rejectedReports.first().first().value<PoliceReport>();
        firstRejectedReport.name = "周民"; // the record was corrected after the report
        MasterUtil::discardPoliceReport(firstRejectedReport);

        devices->setSimulatedState(IntSocketUtil::POLICE, "works");
        devices->receivedCommands.clear();
        logIn(ownHotel);
        QTRY_COMPARE(devices->receivedCommands.size(), 2);
        QVERIFY(devices->receivedCommands[0].startsWith("210|A|checkin|1001|周敏|"));
        QVERIFY(devices->receivedCommands[1].startsWith("210|A|checkout|1001|周敏|"));
        QTRY_VERIFY(PendingTask::all("police/machine").isEmpty());
        QVERIFY(!NoticeBar::hasNotice("police device checkin1001") &&
                !NoticeBar::hasNotice("police device checkout1001"));

        // The user discards a report that was rejected again.
        devices->setSimulatedState(IntSocketUtil::POLICE, "fail");
        sendToPolice(guest, MasterUtil::CHECK_OUT);
        QTRY_COMPARE(rejectedReports.size(), 3);
        QCOMPARE(PendingTask::all("police/machine").size(), 1);
        MasterUtil::discardPoliceReport(rejectedReports.last().first().value<PoliceReport>());
        QVERIFY(PendingTask::all("police/machine").isEmpty());

        // A new report for the same guest, now in another room, replaces the rejected one.
        sendToPolice(guest, MasterUtil::CHECK_IN);
        QTRY_COMPARE(rejectedReports.size(), 4);
        devices->setSimulatedState(IntSocketUtil::POLICE, "works");
        guest.masterBase.rmno = "303";
        sendToPolice(guest, MasterUtil::CHECK_IN);
        QTRY_VERIFY(PendingTask::all("police/machine").isEmpty());
    }

    // The next user works for another hotel, which has its own police system. The pending report must not be sent
    // there.
    void pendingReportsWaitForTheirHotel()
    {
        PracticeDevices devices(temporaryFolder.filePath("others"));
        QVERIFY(devices.listen(QHostAddress::LocalHost));
        EncryptedLocalStoreUtil::setItem("fserver_ps", "127.0.0.1:9");
        logIn(ownHotel);
        FMasterDto guest;
        guest.masterBase.id = 1002;
        guest.masterGuest.idNo = "990101199005170220";
        sendToPolice(guest, MasterUtil::CHECK_IN);
        QTest::qWait(30);
        EventLocator::dispatchEvent(EventTypes::LOGOUT);
        EncryptedLocalStoreUtil::setItem("fserver_ps", QString("127.0.0.1:%1").arg(devices.serverPort()));
        logIn(otherHotel);
        QTest::qWait(300);
        QCOMPARE(devices.receivedCommands, QStringList());
        // Another process has claimed the report, and ends without sending it. This process sends it then.
        OtherProcess claimingProcess;
        claimingProcess.claimPendingTasks("police/machine");
        const auto originalRetryDelay = std::exchange(PendingTask::retryDelay, std::chrono::milliseconds(50));
        logIn(ownHotel);
        QTest::qWait(200);
        QCOMPARE(devices.receivedCommands, QStringList());
        claimingProcess.terminate();
        QTRY_COMPARE(devices.receivedCommands.size(), 1);
        PendingTask::retryDelay = originalRetryDelay;
    }

    void reportsToServerAreSentAfterNextLogin()
    {
        PracticeHotel hotel(temporaryFolder.filePath("hotel.db"));
        QVERIFY(hotel.listen(0));
        RemoteConn::url = hotel.address();
        RemoteConn::setEndpoint(hotel.address() + "varomivo/messagebroker/amf");
        const auto logInToHotel = [this] {
            bool isLoggedIn = false;
            LoginUtil::startLogin({"LIN", "mivo", "PRACTICE"}, {this, [&](const UserDto &) { isLoggedIn = true; }}, {});
            QTRY_VERIFY(isLoggedIn);
        };
        const auto pendingCount = [] { return PendingTask::all("police/server").size(); };
        logInToHotel();
        bool isFailureSimulated = false;
        Http::postForm(QUrl(hotel.address() + "practice/trouble?call=saveInterfacePoliceByBizPoint&kind=cut"), {},
                       {this, [&](const Http::Response &) { isFailureSimulated = true; }});
        QTRY_VERIFY(isFailureSimulated);
        PoliceReporting::storeReportAndReturnSender("CHECKIN", 1001)();
        const auto notice = Language::text("police_reports_wait", 1);
        const auto isNoticeShown = [&] {
            const auto labels = mainWindow.findChildren<QLabel *>();
            return std::any_of(labels.begin(), labels.end(),
                               [&](const QLabel *label) { return label->text().endsWith(notice); });
        };
        QTRY_VERIFY(isNoticeShown());
        QCOMPARE(pendingCount(), 1);

        // The session expires before the report is sent. The report is kept.
        hotel.sessions.clear();
        QSignalSpy serviceErrors(Service::dispatcher(), &Service::remoteCallFailed);
        PoliceReporting::storeReportAndReturnSender("GUESTCHGIN", 1001)();
        QTRY_VERIFY(!serviceErrors.isEmpty());
        QCOMPARE(pendingCount(), 2);

        UserManager::clearUserManager();
        hotel.database.run("delete from police_report");
        logInToHotel();
        EventLocator::dispatchEvent(EventTypes::SYNC_SUCCESS);
        QTRY_COMPARE(pendingCount(), 0);
        QVERIFY(!isNoticeShown());
        QCOMPARE(
            hotel.database.queryValue("select count(distinct bizpoint) from police_report where accnt = 1001").toInt(),
            2);

        // The next user logs in while a report is being sent. A guest who is changed meanwhile is reported again.
        hotel.database.run("delete from police_report");
        const auto reportCount = [&](int stay) {
            return hotel.database.queryValue("select count(*) from police_report where accnt = ?", {stay}).toInt();
        };
        for (const int stay : {1002, 1003}) {
            bool isDelaySimulated = false;
            Http::postForm(QUrl(hotel.address() + "practice/trouble?call=saveInterfacePoliceByBizPoint&kind=slow"), {},
                           {this, [&](const Http::Response &) { isDelaySimulated = true; }});
            QTRY_VERIFY(isDelaySimulated);
            PoliceReporting::storeReportAndReturnSender("GUESTCHGIN", stay)();
            QTRY_COMPARE(reportCount(stay), 1);
        }
        UserManager::clearUserManager();
        logInToHotel();
        EventLocator::dispatchEvent(EventTypes::SYNC_SUCCESS);
        PoliceReporting::storeReportAndReturnSender("GUESTCHGIN", 1003)();
        QTRY_COMPARE(pendingCount(), 0);
        QCOMPARE(reportCount(1002), 1);
        QCOMPARE(reportCount(1003), 2);
    }
};

QTEST_MAIN(PoliceReportingTest)
#include "police_reporting.moc"
