#include "code_fixtures.h"

#include "device/scan.h"

#include "device/frames.h"
#include "local/store/storage.h"

#include <QTemporaryDir>
#include <QTest>

class ScanTest : public QObject
{
    Q_OBJECT

private Q_SLOTS:
    void splitFramesAreReassembled()
    {
        const QStringList texts{"101|SUCCESS|周敏", "206|SUCCESS|20|a|b|c", "😀C9:"};
        auto bytes = "lost" + encodeFrame(texts[0]) + "C0:" + encodeFrame(texts[1]) + encodeFrame(texts[2]);
        QVERIFY(bytes.contains("C14:101|"));
        QCOMPARE(FrameReader().readCompleteMessages(bytes), texts);
        FrameReader reader;
        QStringList read;
        for (const char byte : bytes)
            read += reader.readCompleteMessages(QByteArray(1, byte));
        QCOMPARE(read, texts);
    }

    void scannedGuestsAreParsed()
    {
        QTemporaryDir folder;
        setStorageFolder(folder.path());
        Service::hotelIdsProvider = [] { return HotelIds(1, 1); };
        for (const auto &[list, code, name] : {std::tuple("race", "HA", "汉族"),
                                               {"race", "HU", "回族"},
                                               {"idcode", "01", "身份证"},
                                               {"idcode", "02", "护照"}})
            insertCodeRow<CodeBase>({{"parentCode", list}, {"code", code}, {"descript", name}});
        for (const auto &[code, name] : {std::pair("GQ", "赤道几内亚"), {"GN", "几内亚"}})
            insertCodeRow<CodeCountry>({{"code", code}, {"descript", name}});

        const auto guests = MasterUtil::restrutScanData(
            {"101|SUCCESS|TEXT:周敏,女,回,1990年05月17日,湖滨路12号,990101199005170220,,,中国,身份证|"
             "CAMARA,男,,1990,,P1,,,几内亚,护照,,,,,,,,,,302,,,S1"});
        QCOMPARE(guests.size(), 2);
        QCOMPARE(QStringList({guests[0].name, guests[0].sex, guests[0].race, guests[0].address, guests[0].idNo,
                              guests[0].country, guests[0].idType, guests[0].division}),
                 QStringList({"周敏", "2", "HU", "湖滨路12号", "990101199005170220", "CN", "01", "990101"}));
        QCOMPARE(guests[0].birth, QDate(1990, 5, 17));
        QCOMPARE(QStringList({guests[1].sex, guests[1].race, guests[1].country, guests[1].idType, guests[1].division,
                              guests[1].rmno, guests[1].serialNo}),
                 QStringList({"1", "HA", "GN", "02", "", "302", "S1"}));
        QVERIFY(guests[1].birth.isNull());

        QStringList skipped;
        const auto registered = MasterUtil::restrutScanDataByDVRN(
            {"210|SUCCESS|TEXT:张三,男,汉,1990-00-17 ,,P2|李四,,汉,1990-02-30 ,,P3"}, skipped);
        QCOMPARE(registered.size(), 1);
        QCOMPARE(registered[0].name, "李四");
        QCOMPARE(registered[0].sex, "1");
        QVERIFY(registered[0].birth.isNull());
        QCOMPARE(skipped.size(), 1);

        QVERIFY(MasterUtil::restrutScanData({"101|FAILED|TEXT:周敏"}).isEmpty());
        QVERIFY(MasterUtil::restrutScanData({"101|SUCCESS|TEXT:"}).isEmpty());
        QCOMPARE(MasterUtil::scannedPhoto({"101|SUCCESS|IMAGE:cGljdHVyZQ=="}), QByteArray("picture"));
        QCOMPARE(MasterUtil::scannedPhoto({"101|SUCCESS|IMAGE:"}), QByteArray()); // the document has no photo
        QVERIFY(!MasterUtil::scannedPhoto({"101|SUCCESS|TEXT:周敏"}));
    }
};

QTEST_GUILESS_MAIN(ScanTest)
#include "scan.moc"
