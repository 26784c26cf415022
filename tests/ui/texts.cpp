#include "ui/theme/texts.h"

#include "base/text/language.h"
#include "base/text/locale_files.h"

#include <QGroupBox>
#include <QLineEdit>
#include <QPushButton>
#include <QTemporaryDir>
#include <QTest>

class TextsTest : public QObject
{
    Q_OBJECT

private Q_SLOTS:
    void widgetsFollowTheLanguage()
    {
        QTemporaryDir folder;
        LocaleFiles::setWorkstationPathResolver([&](const QString &name) { return folder.filePath(name); });
        LocaleFiles::save("en_US.xml", {{"one", "One"}, {"two", "Two"}});
        LocaleFiles::save("ko_KR.xml", {{"one", "하나"}, {"two", "둘"}});
        LocaleFiles::save("en_US_local.xml", {{"one", "First"}});
        LocaleFiles::save("ko_KR_local.xml", {{"one", "첫째"}});

        Language::setLocale("en_US");
        QPushButton button, basic;
        QGroupBox group;
        QLineEdit field;
        setText(&button, "one");
        setText(&button, "two");
        setText(&basic, "basic:one");
        setText(&group, "one");
        setPlaceholder(&field, "one");
        const auto shownTexts = [&] {
            return QStringList{button.text(), basic.text(), group.title(), field.placeholderText()};
        };
        QCOMPARE(shownTexts(), QStringList({"Two", "First", "One", "One"}));
        Language::setLocale("ko_KR");
        QCOMPARE(shownTexts(), QStringList({"둘", "첫째", "하나", "하나"}));
        LocaleFiles::setWorkstationPathResolver({});
    }
};

QTEST_MAIN(TextsTest)
#include "texts.moc"
