#include "app/commands.h"
#include "base/language.h"
#include "screens/screens.h"
#include "ui/theme/icon.h"

#include <QTest>

class CommandsTest : public QObject
{
    Q_OBJECT

private Q_SLOTS:
    void eachLeadsSomewhere()
    {
        QStringList known, keys;
        for (const auto &screen : screens())
            known << screen.key;
        QCOMPARE(QSet<QString>(known.begin(), known.end()).size(), known.size());
        for (const auto &command : commands()) {
            const QString name = command.opens.screen;
            QVERIFY2(command.page || command.window || known.contains(name), qPrintable(name));
            if (command.place != Command::KeysOnly) {
                QVERIFY2(Language::has(command.caption), qPrintable(name));
                QVERIFY2(iconNames().contains(command.icon), qPrintable(name));
            }
            if (!command.keys.isEmpty()) {
                QVERIFY2(!keys.contains(command.keys.toString()), qPrintable(name));
                keys << command.keys.toString();
            }
        }
    }
};

QTEST_MAIN(CommandsTest)
#include "commands.moc"
