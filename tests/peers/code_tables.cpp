#include "practice_hotel.h"

#include "hotel/staff/login_util.h"
#include "local/codes/code_lists.h"
#include "local/codes/pay_ways.h"
#include "local/options.h"
#include "local/store/storage.h"
#include "local/sync.h"
#include "remote/remote_conn.h"

#include <QSignalSpy>
#include <QTemporaryDir>
#include <QTest>

// What the server's codes and options are on the workstation.
class CodeTablesTest : public QObject
{
    Q_OBJECT

private Q_SLOTS:
    void aChangeOnTheServerAppearsHere()
    {
        QTemporaryDir folder;
        setStorageFolder(folder.path());
        PracticeHotel hotel(folder.filePath("hotel.db"));
        QVERIFY(hotel.listen(0));
        RemoteConn::url = hotel.address();
        RemoteConn::setEndpoint(hotel.address() + "varomivo/messagebroker/amf");

        bool inside = false;
        LoginUtil::startLogin({"LIN", "mivo", "PRACTICE"}, {this, [&](const UserDto &) { inside = true; }},
                              {this, [](const LoginUtil::Failure &failure) { qWarning() << failure.text; }});
        QTRY_VERIFY(inside);

        SyncDBUtil sync;
        QSignalSpy done(&sync, &SyncDBUtil::syncSuccess);
        sync.run();
        QTRY_COMPARE(done.size(), 1);
        QVERIFY(!LocalDBUtil::getCodeBaseByParentCode("payment_category").isEmpty());
        QVERIFY(!LocalDBUtil::getPayWay2().isEmpty());
        QVERIFY(!LocalDBUtil::getRoomType().isEmpty());

        const auto option = [] { return LocalDBUtil::getSysOptionByCatalogItem("reserve", "resrveSimple"); };
        const QString other = option() == u"T" ? "F" : "T";
        SysOptionFacadeService::updateSysOptionByitem({}, "reserve", "resrveSimple", other);
        QTRY_COMPARE(hotel.store.cell("select set_value from sys_option where item = 'resrveSimple'").toString(),
                     other);
        QVERIFY(sync.asyncCode({}, "com.ostrel.entity.SysOption", QDateTime::currentDateTime()));
        QTRY_COMPARE(option(), other);
    }
};

QTEST_GUILESS_MAIN(CodeTablesTest)
#include "code_tables.moc"
