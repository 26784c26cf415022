/*
 * Checks the tables of screens and of the commands that open them. One test compares every command
 * with the known screen keys and checks captions, icons and shortcuts. The other creates the
 * screens in four languages and measures their minimum widths. A failed check ends the test or its
 * language row and names the screen.
 */
#include "app/commands.h"
#include "base/text/language.h"
#include "screens/screens.h"
#include "ui/theme/icon.h"
#include "ui/theme/theme.h"

#include <QTest>

class ScreenCommandsTest : public QObject
{
    Q_OBJECT

private Q_SLOTS:
    void everyCommandHasTarget()
    {
        QStringList known, keys;
        for (const auto &screen : allScreenDefinitions())
            known << screen.key;
        // The set drops duplicates: keys a, b, a would give 2 against 3, so a repeated key fails
        // here.
        QCOMPARE(QSet<QString>(known.begin(), known.end()).size(), known.size());
        for (const auto &command : screenOpeningCommands()) {
            const QString name = command.target.screen;
            QVERIFY2(command.webPageUrl || command.openWindow || known.contains(name), qPrintable(name));
            if (command.containingMenu != Command::NotInMenu) {
                QVERIFY2(Language::hasText(command.caption), qPrintable(name));
                QVERIFY2(iconNames().contains(command.icon), qPrintable(name));
            }
            if (!command.shortcut.isEmpty()) {
                // Shortcuts must be unique across all commands, including those outside menus.
                QVERIFY2(!keys.contains(command.shortcut.toString()), qPrintable(name));
                keys << command.shortcut.toString();
            }
        }
    }

    // A wider screen would also widen the main window.
    void everyScreenFitsSmallestDesktop_data()
    {
        QTest::addColumn<QString>("language");
        for (const auto *language : {"zh_CN", "zh_TW", "en_US", "ko_KR"})
            QTest::addRow("%s", language) << language;
    }
    void everyScreenFitsSmallestDesktop()
    {
        QFETCH(QString, language);
        Language::setLocale(language);
        Theme::apply(*qApp);
        setMainWindowDependencies();
        const MiddleContent area(allScreenDefinitions()); // provides the buttons that open other screens
        for (const auto &screen : allScreenDefinitions())
            if (screen.create) {
                QWidget window;
                window.winId(); // creates the native window, which gets the program's style
                // Declared after window, so it is destroyed first and leaves its parent. In the
                // opposite order, window would delete it and the pointer would delete it again.
                const std::unique_ptr<QWidget> client(screen.create());
                client->setParent(&window);
                const int width = client->minimumSizeHint().width();
                QVERIFY2(width <= 1024, qPrintable(screen.key + ' ' + QString::number(width)));
            }
    }
};

QTEST_MAIN(ScreenCommandsTest)
#include "commands.moc"
