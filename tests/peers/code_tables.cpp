/*
 * Checks that a system option changed at the hotel reaches the workstation's local copy through a
 * sync. The code tables are fetched first, so that there is a local copy to update.
 */
#include "hotel_fixture.h"

#include "local/codes/code_lists.h"
#include "local/codes/pay_ways.h"
#include "local/options.h"

#include <QTemporaryDir>
#include <QTest>

class CodeTablesTest : public QObject
{
    Q_OBJECT

private Q_SLOTS:
    void changedCodeIsSynced()
    {
        QTemporaryDir temporaryFolder;
        const auto hotel = startHotelAndLogIn(temporaryFolder.path());
        QVERIFY(hotel);
        QVERIFY(fetchCodeTables());
        QVERIFY(!LocalDBUtil::getCodeBaseByParentCode("payment_category").isEmpty());
        QVERIFY(!LocalDBUtil::getPayWay2().isEmpty());
        QVERIFY(!LocalDBUtil::getRoomType().isEmpty());

        const auto localValue = [] { return LocalDBUtil::getSysOptionByCatalogItem("reserve", "resrveSimple"); };
        // Picks the opposite of the current value, so the test sees a real change whichever value
        // is stored.
        const QString newValue = localValue() == u"T" ? "F" : "T";
        SysOptionFacadeService::updateSysOptionByitem("reserve", "resrveSimple", newValue);
        // The hotel must have stored the new value before the sync asks for it.
        QTRY_COMPARE(
            hotel->database.queryValue("select set_value from sys_option where item = 'resrveSimple'").toString(),
            newValue);
        SyncDBUtil sync;
        QVERIFY(sync.asyncCode({}, "com.ostrel.entity.SysOption", QDateTime::currentDateTime()));
        QTRY_COMPARE(localValue(), newValue);
    }
};

QTEST_GUILESS_MAIN(CodeTablesTest)
#include "code_tables.moc"
