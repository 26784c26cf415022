#include "hotel/staff/session.h"

#include "base/date_utils.h"
#include "base/text/language.h"
#include "hotel/calls/pending_request.h"
#include "hotel/staff/login_util.h"
#include "local/store/sealed_store.h"
#include "local/store/storage.h"
#include "remote/service.h"

#include <QPointer>
#include <QTemporaryDir>
#include <QTest>

class SessionTest : public QObject
{
    Q_OBJECT

    static UserDto createLoginReply()
    {
        UserDto dto;
        dto.user.emplace().code = "AMY";
        dto.user->id = 12;
        dto.user->password = "secret";
        dto.hotel.emplace().id = 8;
        dto.hotelGroup.emplace().id = 7;
        dto.workStation.emplace().computerInfo = "PC-1[10.0.0.1;10.0.0.2]";
        dto.authCode = "rsv!map,Recept!fit!ci, rep!a";
        dto.loginType = LoginConstant::LOGIN_TYPE_HOTEL;
        dto.bizDate = QDateTime(QDate(2024, 5, 1), QTime());
        dto.bizDateStr = "2024-05-01";
        return dto;
    }

private Q_SLOTS:
    void cleanup() { UserManager::clearUserManager(); }

    void noRightsWithoutLogin()
    {
        QCOMPARE(UserManager::getHotelId(), Num(1));
        QCOMPARE(UserManager::getHotelGroupId(), Num(1));
        QVERIFY(UserManager::getUserCode().isNull());
        QCOMPARE(UserManager::getUserName(), "Administrator");
        QCOMPARE(UserManager::getLoginType(), LoginConstant::LOGIN_TYPE_HOTEL);
        QVERIFY(UserManager::getToken().isNull());
        QCOMPARE(UserManager::checkAuth("rsv!map"), "0");
        QCOMPARE(UserManager::checkAuth(""), "0");
        QCOMPARE(Service::userHeaderValueProvider(), "");
        QVERIFY(Service::session_invalid);
        UserManager::setLoginType(LoginConstant::LOGIN_TYPE_GROUP);
        QCOMPARE(UserManager::getHotelId(), Num(0));
        QCOMPARE(UserManager::getHotelCode(), "TESTG");
        QCOMPARE(UserManager::checkAuth("appid!Z"), "0");
    }

    void sessionEndsWithLogout()
    {
        UserManager::setToken("t");
        QCOMPARE(UserManager::getHotelId(), Num(0));
        UserManager::setLoginReply(createLoginReply());
        UserManager::setCashier(3);
        QCOMPARE(UserManager::getUserCode(), "AMY");
        QCOMPARE(UserManager::getCashier(), 3);
        QCOMPARE(UserManager::getWorkStationIp(), "10.0.0.1;10.0.0.2");
        QCOMPARE(DateUtils::formatDate(DateUtils::bizDate.value()), "2024-05-01");
        QCOMPARE(HotelIds().group, Num(7));
        QCOMPARE(HotelIds().hotel, Num(8));
        QVERIFY(!Service::session_invalid);
        QVERIFY(Service::userHeaderValueProvider().contains("cashier:\"3\""));
        QVERIFY(!Service::userHeaderValueProvider().contains("secret"));

        const QPointer<QObject> login = UserManager::sessionContext();
        UserManager::clearUserManager();
        QVERIFY(!login);
        QVERIFY(Service::userHeaderValueProvider().isEmpty() && Service::session_invalid);
        QCOMPARE(HotelIds().hotel, Num(1));
        QCOMPARE(UserManager::checkAuth("rsv!map"), "0");
    }

    void emptyRefusalShowsDefaultMessage()
    {
        Fault fault;
        fault.kind = Fault::Business;
        const auto failure = LoginUtil::toLoginFailure(fault);
        QVERIFY(!failure.isConnectionLost);
        QCOMPARE(failure.text, BasicLanguage::text("login_failed"));
        QVERIFY(!failure.text.isEmpty());
        fault.faultCode = "1";
        fault.faultString = "The hotel is closed";
        QCOMPARE(LoginUtil::toLoginFailure(fault).text, fault.faultString);
        // The login has timed out. It has changed nothing, so the message doesn't ask the user to check anything.
        fault.kind = Fault::TimedOut;
        fault.faultCode = "Client.Error.RequestTimeout";
        QCOMPARE(LoginUtil::toLoginFailure(fault).text, connectionFaultText("Channel.Call.Failed"));
    }

    void rightsAreChecked_data()
    {
        QTest::addColumn<QString>("keys");
        QTest::addColumn<QString>("each");
        QTest::addColumn<QString>("all");
        QTest::addRow("granted right") << " RSV!MAP "
                                       << "1"
                                       << "1";
        QTest::addRow("one missing") << "rsv!map,rep!m,recept!fit!ci"
                                     << "101"
                                     << "0";
        QTest::addRow("right listed after a blank") << "rep!a"
                                                    << "0"
                                                    << "0";
        QTest::addRow("right added after the login") << "door!make"
                                                     << "1"
                                                     << "1";
    }
    void rightsAreChecked()
    {
        QFETCH(QString, keys);
        UserManager::setToken("t");
        UserManager::setLoginReply(createLoginReply());
        UserManager::appendAuthCodeString("door!make");
        QTEST(UserManager::checkAuth(keys), "each");
        QTEST(UserManager::checkAuth(keys, true), "all");
    }

    // Hotels on different servers may have the same ids. Older versions stored the data without the hotel's code. The
    // first hotel that logs in gets this data.
    void storedDataIsSeparatePerHotelCode()
    {
        const QTemporaryDir temporaryFolder;
        setStorageFolder(temporaryFolder.path());
        SealedStore::save("card payments/hotel/7/8", "1", "paid");
        SealedStore::save("hotel/7/8/AMY", "1", "parked");
        const auto loadAfterLogin = [](const char *hotel) {
            auto dto = createLoginReply();
            dto.hotel->code = hotel;
            UserManager::setToken("t");
            UserManager::setLoginReply(dto);
            return SealedStore::loadValuesOfOwner(hotelStorePath("card payments")) +
                   SealedStore::loadValuesOfOwner(userStorePath());
        };
        const QVariantList allData{"paid", "parked"};
        QCOMPARE(loadAfterLogin("EAST"), allData);
        QCOMPARE(loadAfterLogin("WEST"), QVariantList());
        QCOMPARE(loadAfterLogin("EAST"), allData);
    }
};

QTEST_GUILESS_MAIN(SessionTest)
#include "session.moc"
