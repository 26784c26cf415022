#include "local/store/key_value_store.h"

#include "local/login_manager.h"
#include "local/server_url.h"
#include "local/store/database.h"
#include "local/store/storage.h"

#include <QTemporaryDir>
#include <QtTest>

using namespace EncryptedLocalStoreUtil;

class KeyValueStoreTest : public QObject
{
    Q_OBJECT

    QTemporaryDir temporaryFolder;

private Q_SLOTS:
    void initTestCase() { setStorageFolder(temporaryFolder.path()); }

    void settingsAreStored()
    {
        const QString key = "it's %1 \"key\"";
        QCOMPARE(getItem(key), QString(""));
        QVERIFY(!getItem(key).isNull());
        setItem(key, "first");
        setItem("fserver_print", "10.0.0.1");
        setItem(key, "second");
        setItem({}, "nothing");
        QCOMPARE(getItem(key), QString("second"));
        QCOMPARE(getItemList().size(), 2);
        QCOMPARE(getItemList("FSERVER_").value(0).value, QString("10.0.0.1"));
        setItem(key, {});
        QVERIFY(getItem(key).isNull());
        deleteItem(key);
        deleteItem(key);
        QVERIFY(!hasItem(key));
    }

    void registeredHotelsAreStored()
    {
        storeHotelRegistration({"H1", "Harbour", "South", "Port", "http://a/,http://b/"});
        storeHotelRegistration({"H2", "Hill", "", "Top", "http://c/"});
        storeHotelRegistration({"H3", "Lake", "South", "Shore", ""});
        storeHotelRegistration({"H1", "Harbour Inn", "South", "", ""});
        storeHotelRegistration({"H4", "too few"});
        QCOMPARE(listRegisteredHotel().size(), 3);
        QCOMPARE(listRegisteredHotel()[0].descript, QString("Harbour Inn"));
        QCOMPARE(listRegisteredHotelByAddr("", {}).size(), 1);
        QCOMPARE(listRegisteredHotelByAddr("South", "Shore").value(0).code, QString("H3"));
        QCOMPARE(listProvince().size(), 2);
        QCOMPARE(listCity("South").size(), 2);
    }

    void currentHotelFallsBackToRegisteredOne()
    {
        setItem(HOTEL_OR_GROUP_CODE, "H1");
        QCOMPARE(selectedHotel()->descript, QString("Harbour Inn"));
        deleteItem(HOTEL_OR_GROUP_CODE);
        QCOMPARE(selectedHotel()->descript, QString("Lake"));
    }

    void selectedServerLineIsUsed()
    {
        QCOMPARE(getServerItem("H1"), QString(""));
        auto &lines = Database::of<server_url>();
        // The last field says whether the line is selected.
        server_url first{{}, {}, "H1", "http://a/", "A", "T", "F"}, second{{}, {}, "H1", "http://b/", "B", "F", "T"};
        lines.saveOrUpdate(first);
        lines.saveOrUpdate(second);
        QCOMPARE(getServerItem("H1"), QString("http://b/"));
        setServerItem("H1", "http://c/", 120);
        setServerItem("H2", "http://d/", 1);
        QCOMPARE(getServerItem("H1"), QString("http://c/"));
        QCOMPARE(lines.get<server_url>(first.id), first);
        QCOMPARE(lines.get<server_url>(second.id)->urlName, QString("B"));
        QCOMPARE(getServerItem({}), QString(""));
    }
};

QTEST_GUILESS_MAIN(KeyValueStoreTest)
#include "key_value_store.moc"
