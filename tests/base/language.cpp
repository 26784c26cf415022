#include "base/text/language.h"
#include "base/text/locale_files.h"

#include <QSignalSpy>
#include <QTemporaryDir>
#include <QTest>

class LanguageTest : public QObject
{
    Q_OBJECT

    QTemporaryDir folder;

private Q_SLOTS:
    void initTestCase()
    {
        LocaleFiles::setWorkstationPathResolver([&](const QString &name) { return folder.filePath("texts/" + name); });
    }
    void cleanupTestCase() { LocaleFiles::setWorkstationPathResolver({}); }

    void placeholdersAreFilled()
    {
        QCOMPARE(LanguageUtil::getMessage("{0}, {1}, {0}", "a", 1234567.0), "a, 1234567, a");
        QCOMPARE(LanguageUtil::getMessage("{0} {1}", 3), "3 {1}");
        QCOMPARE(LanguageUtil::getMessage("{0}", "$1 \\1"), "$1 \\1");
        QCOMPARE(LanguageUtil::getMessage("{0} owes {1} {", "{1}", 5), "{1} owes 5 {");
        QCOMPARE(LanguageUtil::getMessage("", 1), "");
        const QString singularAndPlural = "Makes 1 room: {1}|Makes {0} rooms: {1}";
        QCOMPARE(LanguageUtil::getMessage(singularAndPlural, 1, "801"), "Makes 1 room: 801");
        QCOMPARE(LanguageUtil::getMessage(singularAndPlural, 11, "1|2"), "Makes 11 rooms: 1|2");
        QCOMPARE(LanguageUtil::getMessage("{0}: no \"|\"", 1), "1: no \"|\"");
    }

    void customTextsAreSavedAsXml()
    {
        QVERIFY(LocaleFiles::save("en_US.xml", {{"a", "1"}, {"b", "x < \"y\""}, {"a", "2"}, {"c", ""}}));
        QFile file(folder.filePath("texts/en_US.xml"));
        QVERIFY(file.open(QFile::ReadOnly));
        QCOMPARE(file.readAll(), "<?xml version=\"1.0\" encoding=\"utf-8\" standalone=\"no\"?>\r\n"
                                 "<Strings>\n  <a>2</a>\n  <b>x &lt; &quot;y&quot;</b>\n  <c/>\n</Strings>");
    }

    void customTextsOverrideShippedOnes()
    {
        QVERIFY(LocaleFiles::save("en_US.xml", {{"a", "2"}}));
        QSignalSpy changed(Language::instance(), &Language::textsChanged);
        Language::setLocale("en_US");
        QCOMPARE(changed.size(), 1);
        QCOMPARE(Language::text("a"), "2");
    }

    void invalidNamesAreRefused()
    {
        QVERIFY(!LocaleFiles::save("en_US.xml", {{"a><b", "1"}}));
        QVERIFY(!LocaleFiles::save("../en_US.xml", {{"a", "1"}}));
    }
};

QTEST_GUILESS_MAIN(LanguageTest)
#include "language.moc"
