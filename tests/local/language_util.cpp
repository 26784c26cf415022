#include "local/language_util.h"

#include "local/store/database.h"
#include "local/store/key_value_store.h"
#include "local/store/storage.h"

#include <QTemporaryDir>
#include <QTest>

class LanguageUtilTest : public QObject
{
    Q_OBJECT

private Q_SLOTS:
    void initTestCase() { setStorageFolder(temporaryFolder.path()); }

    void selectedLanguageSurvivesRestart()
    {
        LanguageUtil::initLocale();
        QCOMPARE(EncryptedLocalStoreUtil::getItem("language"), "zh_CN");
        QVERIFY(LanguageUtil::isChinese());
        QCOMPARE(Language::infoAlert(), "提示");

        LanguageUtil::changeLocale("en_US");
        QCOMPARE(Language::infoAlert(), "Notice");
        Language::setLocale("ko_KR");
        LanguageUtil::initLocale();
        QCOMPARE(Language::locale(), "en_US");
        QCOMPARE(LanguageUtil::descriptField(), "descriptEn");
    }

    void customTextsOverrideShippedOnes()
    {
        const QString save = Language::text("save");
        QVERIFY(LanguageUtil::saveLocales("en_US",
                                          {{"remark", "Note"}, {"okLabel", "Go"}, {"sta_ary", "none"}, {"save", ""}}));
        QCOMPARE(Language::text("remark"), "Note");
        QCOMPARE(Language::text("save"), save);
        QCOMPARE(Language::text("okLabel"), "OK");                // a downloaded file can't change dialog buttons
        QCOMPARE(Language::itemsOfListText("sta_ary").size(), 5); // a downloaded text can't replace a list
        QVERIFY(!LanguageUtil::saveLocale("ja_JP", "remark", "x"));

        // A damaged file is ignored.
        QFile file(temporaryFolder.filePath("assets/mivo/en_US.xml"));
        QVERIFY(file.open(QFile::WriteOnly));
        file.write("<Strings><remark>Half");
        file.close();
        LanguageUtil::initLocale();
        QCOMPARE(Language::text("remark"), "Remark");
    }

    void customTextsAreSeparatePerHotel()
    {
        const auto defaultText = Language::text("remark");
        LanguageUtil::loadHotelTexts("LAKE");
        QVERIFY(LanguageUtil::saveLocale("en_US", "remark", "Lake's note"));
        LanguageUtil::loadHotelTexts("SEA");
        QCOMPARE(Language::text("remark"), defaultText);
        LanguageUtil::loadHotelTexts("LAKE");
        QCOMPARE(Language::text("remark"), "Lake's note");
    }

    void hotelTextsAreTranslated()
    {
        auto &database = Database::getInstance();
        database.execute("CREATE TABLE locale (flag TEXT, zh_CN TEXT, en_US TEXT)");
        database.execute("INSERT INTO locale VALUES ('', '房号', 'Room'), ('list', '房号', 'Rooms')");
        Language::setLocale("zh_CN");
        QCOMPARE(LocaleUtil::getString("房号:"), "房号:");
        Language::setLocale("en_US");
        QCOMPARE(LocaleUtil::getString("房号:"), "Room");
        QCOMPARE(LocaleUtil::getString("房号:", "list"), "Rooms");
        QCOMPARE(LocaleUtil::getString("{0} 楼", {}, {"3"}), "3 楼");
        Language::setLocale("ko_KR"); // the table has no column for Korean
        QCOMPARE(LocaleUtil::getString("房号:"), "房号:");
    }

private:
    QTemporaryDir temporaryFolder;
};

QTEST_GUILESS_MAIN(LanguageUtilTest)
#include "language_util.moc"
