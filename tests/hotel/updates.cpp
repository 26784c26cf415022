#include "base/program/config.h"
#include "hotel/staff/session.h"
#include "hotel/workstation/hotel_resource_util.h"
#include "hotel/workstation/my_sin.h"
#include "hotel/workstation/update_chain.h"
#include "hotel/workstation/version_util.h"
#include "local/store/storage.h"
#include "remote/fake_http_server.h"

#include <QJsonDocument>
#include <QJsonObject>
#include <QTemporaryDir>

struct FakeUpdateStep : UpdateStep
{
    enum CheckResult { Nothing, Optional, Forced, Fault } checkResult = Nothing;
    bool updateFails = false, updateStaysPending = false; // if it stays pending, the test emits the signal
    int updateCount = 0;

    void check() override
    {
        available = checkResult == Optional || checkResult == Forced;
        force = checkResult == Forced;
        if (checkResult == Fault)
            Q_EMIT updateCheckFailed();
        else
            Q_EMIT updateCheckFinished();
    }
    void update() override
    {
        ++updateCount;
        if (updateStaysPending)
            return;
        if (updateFails)
            Q_EMIT updateFailed();
        else
            Q_EMIT updateSucceeded();
    }
};

class UpdatesTest : public QObject
{
    Q_OBJECT

    QTemporaryDir temporaryFolder;
    FakeUpdateStep installerStep, resourceStep, textStep;
    std::unique_ptr<UpdateChain> chain;

private Q_SLOTS:
    void initTestCase() { setStorageFolder(temporaryFolder.path()); }
    void init()
    {
        for (auto *step : {&installerStep, &resourceStep, &textStep}) {
            step->checkResult = FakeUpdateStep::Nothing;
            step->updateFails = step->updateStaysPending = false;
            step->updateCount = 0;
        }
        chain = std::make_unique<UpdateChain>(std::array<UpdateStep *, 3>{&installerStep, &resourceStep, &textStep});
    }

    void updateChainAlwaysFinishes()
    {
        using Answer = FakeUpdateStep::CheckResult;
        for (const auto first : {Answer::Nothing, Answer::Optional, Answer::Fault})
            for (const auto second : {Answer::Nothing, Answer::Optional, Answer::Forced, Answer::Fault})
                for (const bool accepts : {true, false}) {
                    init();
                    installerStep.checkResult = first;
                    installerStep.updateFails = true;
                    resourceStep.checkResult = second;
                    QSignalSpy finished(chain.get(), &UpdateChain::allStepsFinished);
                    chain->checkVersion(true);
                    while (chain->phase() == UpdateChain::Offered || chain->phase() == UpdateChain::Failed) {
                        if (accepts || chain->phase() == UpdateChain::Failed)
                            chain->acceptUpdate();
                        else
                            chain->declineUpdate();
                    }
                    QCOMPARE(finished.size(), 1);
                    QCOMPARE(chain->isUpdateRequired(), second == Answer::Forced && !accepts);
                    QCOMPARE(resourceStep.updateCount,
                             accepts && (second == Answer::Optional || second == Answer::Forced));
                }
    }

    void postponedUpdateIsOfferedAgain()
    {
        resourceStep.checkResult = FakeUpdateStep::Forced;
        chain->checkVersion(true);
        QVERIFY(!chain->mayLogIn());
        chain->declineUpdate();
        QVERIFY(!chain->mayLogIn());
        chain->offerPostponedUpdates();
        QCOMPARE(chain->phase(), UpdateChain::Offered);
        resourceStep.updateStaysPending = true;
        chain->acceptUpdate();
        QVERIFY(!chain->mayLogIn());
        Q_EMIT resourceStep.updateSucceeded();
        QVERIFY(chain->mayLogIn());
    }

    void installerWaitsUntilLogout()
    {
        UserDto login;
        login.user.emplace().code = "LIN";
        UserManager::setToken("token");
        UserManager::setLoginReply(login);
        installerStep.checkResult = FakeUpdateStep::Forced;
        chain->checkVersion();
        QCOMPARE(installerStep.updateCount, 0);
        UserManager::clearUserManager();
        chain->offerPostponedUpdates();
        QCOMPARE(installerStep.updateCount, 1);
    }

    void onlyTrustedInstallerIsStarted()
    {
        FakeHttpServer server;
        server.createReply = [](const QByteArray &head, const QByteArray &) {
            return FakeHttpServer::response(
                head.contains("update.xml")
                    ? "<u><versionNumber>0.9</versionNumber><url>setup</url><name>../x</name></u>"
                    : "program");
        };
        QString started;
        bool isTrusted = false;
        VersionUtil version({[&](const QString &) { return isTrusted; },
                             [&](const QString &file) {
                                 started = file;
                                 return true;
                             }});
        version.updateURL = server.url("mivo/update.xml");
        QSignalSpy checked(&version, &UpdateStep::updateCheckFinished), fault(&version, &UpdateStep::updateFailed),
            result(&version, &UpdateStep::updateSucceeded);
        version.check();
        QVERIFY(checked.wait(60000));
        QVERIFY(version.available); // the server's version 0.9 is older, but is offered, too
        version.update();
        QVERIFY(fault.wait(60000));
        QCOMPARE(started, "");
        isTrusted = true;
        version.update();
        QVERIFY(result.wait(60000));
        QVERIFY(started.endsWith("/mivo-installer"));
        QFile::remove(started);

        // This system can't verify installers, so no update is fetched.
        VersionUtil unverified({});
        unverified.updateURL = version.updateURL;
        const int requestsBefore = server.requestCount;
        QSignalSpy cancelled(&unverified, &UpdateStep::updateCheckFinished);
        unverified.check();
        QCOMPARE(cancelled.size(), 1);
        QVERIFY(!unverified.available);
        QCOMPARE(server.requestCount, requestsBefore);
    }

    void newVersionIsReadFromVendor()
    {
        const auto noticeFor = [](const QString &program, const QString &profile, const QString &page) {
            const QJsonObject versions{
                {"appVersion", program}, {"profileVersion", profile}, {"navigateURL", page}, {"descript", "Faster"}};
            FakeHttpServer vendor;
            vendor.createReply = [&](const QByteArray &head, const QByteArray &) {
                const bool isExpectedPath = head.startsWith("GET /update/mivo/" MIVO_VERSION "/version.json ");
                return FakeHttpServer::response(isExpectedPath ? QJsonDocument(versions).toJson() : "");
            };
            LoadConfig::makerURL = vendor.url({});
            QString result = "nothing";
            MySin::erase(
                {&vendor, [&](const MySin::UpdateNotice &notice) { result = notice.descript + '>' + notice.url; }},
                {&vendor, [&](const MySin::UpdateNotice &) { result = "failed"; }});
            (void)QTest::qWaitFor([&] { return result != "nothing"; }, 1000);
            return result;
        };
        QVERIFY(noticeFor("9.1", "1", "https://m.example").endsWith("9.1\nFaster>https://m.example"));
        QVERIFY(noticeFor(MIVO_VERSION, "2023", "x").endsWith("2023\nFaster>x"));
        QCOMPARE(noticeFor(MIVO_VERSION, "2022", "x"), "nothing");
        QCOMPARE(noticeFor("9.1", "1", ""), "failed");
    }

    void hotelTextsAreParsed()
    {
        QCOMPARE(HotelResourceUtil::parseInterfaceTextsFromReply("noupdate\n")->size(), 0);
        QVERIFY(!HotelResourceUtil::parseInterfaceTextsFromReply("<t><zh_CN.xml>"));
        const auto texts =
            HotelResourceUtil::parseInterfaceTextsFromReply("<t><Chinese.xml><save>存</save></Chinese.xml></t>");
        QCOMPARE(texts->value("zh_CN.xml"), HotelResourceUtil::KeyTextPairs({{"save", "存"}}));
    }
};

QTEST_GUILESS_MAIN(UpdatesTest)
#include "updates.moc"
