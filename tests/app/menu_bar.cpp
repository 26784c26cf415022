#include "app/window/menu_bar.h"
#include "base/text/language.h"

#include "app/window/module_area.h"
#include "hotel/shared/constants.h"
#include "hotel/staff/session.h"
#include "local/store/storage.h"
#include "ui/forms/layout.h"

#include <QPushButton>
#include <QTemporaryDir>
#include <QTest>

using namespace StaticConst;

namespace {

struct TestScreen : HistroyClient
{};

const QList<ScreenDefinition> testScreenDefinitions{{CLIENT_ROOM, createScreen<TestScreen>},
                                                    {CLIENT_REPORT, createScreen<TestScreen>},
                                                    {CLIENT_AUTH, createScreen<TestScreen>},
                                                    {CLIENT_MASTER},
                                                    {CLIENT_NIGHT_AUDIT, createScreen<TestScreen>}};

} // namespace

class MenuBarTest : public QObject
{
    Q_OBJECT

    QTemporaryDir temporaryFolder;

    static void logIn(const QString &rights)
    {
        UserDto answer;
        answer.user.emplace().code = "AMY";
        answer.authCode = rights;
        UserManager::clearUserManager();
        UserManager::setToken("t");
        UserManager::setLoginReply(answer);
    }
    static QStringList visibleEntries(QWidget &window)
    {
        QStringList names;
        for (const auto *button : window.findChildren<QPushButton *>())
            if (button->isVisible())
                names << button->accessibleName();
        return names;
    }
    static QPushButton *button(QWidget &window, const QString &name)
    {
        for (auto *button : window.findChildren<QPushButton *>())
            if (button->accessibleName() == name)
                return button;
        return nullptr;
    }

private Q_SLOTS:
    void initTestCase()
    {
        setStorageFolder(temporaryFolder.path());
        Language::setLocale("en_US");
    }

    void menuOffersOnlyAllowedScreens_data()
    {
        QTest::addColumn<QString>("rights");
        QTest::addColumn<QStringList>("entries");
        QTest::addColumn<bool>("backOffice");
        QTest::addRow("receptionist") << "rsv!map" << QStringList{"Room status", "Reports", "More"} << false;
        QTest::addRow("auditor") << "act!audit" << QStringList{"Room status", "Reports", "Night audit", "More"}
                                 << false;
        QTest::addRow("manager") << "mivo!boss" << QStringList{"Room status", "Reports", "More"} << true;
    }
    void menuOffersOnlyAllowedScreens()
    {
        QFETCH(QString, rights);
        logIn(rights);
        MiddleContent area(testScreenDefinitions);
        MivoMenuBar bar;
        bar.show();
        QTEST(visibleEntries(bar), "entries");
        const auto *outlets = button(bar, "Outlet invoices"), *users = button(bar, "Users and permissions");
        QVERIFY(outlets && !outlets->isHidden() && users);
        QTEST(!users->isHidden(), "backOffice");
    }

    void menuEntryOpensScreenByMouseAndKey()
    {
        logIn("rsv!map,mivo!boss");
        QWidget window;
        auto *area = new MiddleContent(testScreenDefinitions);
        auto *bar = new MivoMenuBar;
        Column{bar, area}.attachTo(&window);
        window.show();
        QTest::mouseClick(button(window, "Room status"), Qt::LeftButton);
        QCOMPARE(area->currentScreenKey(), CLIENT_ROOM);
        QTest::keyClick(button(window, "Reports"), Qt::Key_Return);
        QCOMPARE(area->currentScreenKey(), CLIENT_REPORT);
        QTest::mouseClick(button(window, "More"), Qt::LeftButton);
        auto *rights = button(window, "Users and permissions");
        QVERIFY(rights && rights->isVisible());
        QTest::mouseClick(rights, Qt::LeftButton);
        QCOMPARE(area->currentScreenKey(), CLIENT_AUTH);
        QVERIFY(!rights->isVisible());
    }
};

QTEST_MAIN(MenuBarTest)
#include "menu_bar.moc"
