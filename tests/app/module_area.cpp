#include "app/window/module_area.h"
#include "app/records/action_views.h"
#include "app/window/tray.h"
#include "ui/codes/suggest_data_input.h"
#include "ui/codes/suggest_lists.h"
#include "ui/dates/date_field.h"
#include "ui/fields/inputs.h"
#include "ui/forms/layout.h"
#include "ui/panels/callout_panel.h"
#include "ui/panels/the_alert.h"

#include <QLineEdit>
#include <QListWidget>
#include <QPushButton>
#include <QTest>

namespace {

struct TestScreen : HistroyClient
{
    void dealWithData(const QVariant &data) override { page = data.toInt(); }
    QVariant returnHistroyData() override { return page; }
    void opened() override { ++openCount; }

    static constexpr int newRecordPage = 7;
    bool restartsIfAlreadyOpen() const override { return page == newRecordPage; }
    Num unsavedRecordTrayId() const override { return trayItemId; }
    bool checksInvalidInputOnLeave() const override { return isRecordForm; }

    Num trayItemId;
    bool isRecordForm = false; // otherwise a search form
    int page = 0;
    int openCount = 0;
};

struct RedirectingScreen : HistroyClient
{
    void dealWithData(const QVariant &data) override { Views::openClient("a", data); }
};

const QList<ScreenDefinition> testScreenDefinitions{{"a", createScreen<TestScreen>},
                                                    {"b", createScreen<TestScreen>},
                                                    {"c", createScreen<TestScreen>},
                                                    {"redirecting", createScreen<RedirectingScreen>},
                                                    {"unbuilt"}};

} // namespace

class ModuleAreaTest : public QObject
{
    Q_OBJECT

private Q_SLOTS:
    void backRestoresPreviousScreen()
    {
        MiddleContent area(testScreenDefinitions);
        area.show();
        const auto page = [&] { return static_cast<TestScreen *>(area.currentClient())->page; };

        area.openView("a", 1);
        area.openView("b", 2);
        area.openView("unbuilt");
        QCOMPARE(area.currentScreenKey(), "b");
        static_cast<TestScreen *>(area.currentClient())->page = 3;
        area.openView("c");
        area.backward();
        QCOMPARE(area.currentScreenKey(), "b");
        QCOMPARE(page(), 3);
        QVERIFY(area.canBackward() && area.canForward());

        area.openView("a", 4);
        QVERIFY2(!area.canForward(), "opening a screen clears the forward history");
        area.backward();
        QCOMPARE(area.currentScreenKey(), "b");
        area.pop();
        QCOMPARE(area.currentScreenKey(), "a");
        QCOMPARE(page(), 1);
        QVERIFY(!area.canForward() && !area.canBackward());

        // replaceCurrentScreen() goes to screen b and removes the finished screen from the history.
        for (int i = 0; i < 2; ++i) {
            area.openView("c");
            area.replaceCurrentScreen("b");
            QCOMPARE(area.currentScreenKey(), "b");
        }
        area.backward();
        QCOMPARE(area.currentScreenKey(), "a");
    }

    // The first guest's form is unfinished, and is kept in the tray, the list of unfinished work. The next guest gets
    // another form.
    void unfinishedFormReopensFromTray()
    {
        MiddleContent area(testScreenDefinitions);
        area.show();
        area.openView("a", 1);
        auto *formBeforeTray = static_cast<TestScreen *>(area.currentClient());
        formBeforeTray->trayItemId = 5;
        area.openView("a", 2);
        auto *nextForm = area.currentClient();
        QVERIFY(nextForm != formBeforeTray);
        TrayData trayItem;
        trayItem.id = 5;
        area.openView("a", QVariant::fromValue(trayItem));
        QCOMPARE(area.currentClient(), formBeforeTray);
        area.openView("a", 3);
        QCOMPARE(area.currentClient(), nextForm);
        formBeforeTray->trayItemId = {};
        area.openView("b");
        area.openView("a", 4);
        QCOMPARE(area.currentClient(), formBeforeTray);
    }

    void clickBesideFieldsKeepsFocus()
    {
        MiddleContent area(testScreenDefinitions);
        area.resize(300, 300);
        area.show();
        area.openView("a");
        QLineEdit field(area.currentClient());
        field.show();
        QVERIFY(QTest::qWaitForWindowActive(&area));
        field.setFocus();
        QTest::mouseClick(area.currentClient(), Qt::LeftButton, {}, {250, 250});
        QVERIFY(field.hasFocus());
    }

    // Some fields emit their value only when they lose the focus.
    void focusedFieldIsCommittedBeforeLeaving()
    {
        MiddleContent area(testScreenDefinitions);
        area.show();
        area.openView("a", 1);
        auto *screen = static_cast<TestScreen *>(area.currentClient());
        QLineEdit field(screen);
        field.show();
        connect(&field, &QLineEdit::editingFinished, screen, [&] { screen->page = field.text().toInt(); });
        QVERIFY(QTest::qWaitForWindowActive(&area));
        field.setFocus();
        QTest::keyClicks(&field, "7");
        field.selectAll();
        area.refresh();
        QCOMPARE(screen->page, 7);
        QTest::keyClicks(&field, "8"); // replaces the selected text
        area.openView("b");
        area.backward();
        QCOMPARE(screen->page, 8);
    }

    // A record's form asks the user before an invalid number is lost. A search form doesn't ask.
    void invalidNumberRequiresConfirmationToLeave()
    {
        MiddleContent area(testScreenDefinitions);
        area.show();
        area.openView("a");
        auto *nights = new CusNumericStepper;
        Column{nights}.attachTo(area.currentClient());
        QVERIFY(QTest::qWaitForWindowActive(&area));
        const auto typeInvalidNumberAndLeave = [&] {
            nights->setFocus();
            QTest::keyClicks(nights, "3o");
            area.openView("b");
        };
        typeInvalidNumberAndLeave();
        QCOMPARE(area.currentScreenKey(), "b");
        area.backward();
        static_cast<TestScreen *>(area.currentClient())->isRecordForm = true;
        typeInvalidNumberAndLeave();
        QCOMPARE(area.currentScreenKey(), "a");
        TheAlert::closeAllPopups();
        nights->setFocus();
        QTest::keyClick(nights, Qt::Key_Backspace);
        area.openView("b");
        QCOMPARE(area.currentScreenKey(), "b");
    }

    void codeLookupFinishesBeforeLeaving()
    {
        MiddleContent area(testScreenDefinitions);
        area.resize(400, 400);
        area.show();
        area.openView("a", 1);
        auto *screen = static_cast<TestScreen *>(area.currentClient());
        QList<SuggestedRecordsCallback> callbacks;
        SuggestDataInput code(
            SuggestRateCode, [&](const SuggestedRecordsCallback &answer) { callbacks << answer; }, screen);
        code.setVisible(true);
        connect(&code, &DropField::changedByUser, screen, [&] { screen->page = code.text().toInt(); });
        QVERIFY(QTest::qWaitForWindowActive(&area));
        const auto typeCode = [&](const char *text) {
            code.setFocus();
            QTest::keyClicks(code.focusProxy(), text);
        };
        typeCode("7");
        area.openView("b");
        QCOMPARE(area.currentScreenKey(), "a");
        callbacks.last()(QVariantList{QVariantMap{{"code", "7"}}, QVariantMap{{"code", "8"}}});
        QTRY_COMPARE(area.currentScreenKey(), "b");
        area.backward();
        QCOMPARE(screen->page, 7);
        // Quitting from a panel above the screen must commit the field, too.
        typeCode("8");
        TheAlert::confirm("Leave?", {});
        area.commitFocusedField({});
        QCOMPARE(screen->page, 8);
        TheAlert::closeAllPopups();
    }

    // The menu entry that opens the screen has the focus, and is then hidden. Without a focused widget, the screen
    // would get no key presses, such as Esc.
    void keysReachScreenAfterFocusedWidgetIsRemoved()
    {
        QWidget window;
        MiddleContent area(testScreenDefinitions, &window);
        QPushButton menuEntry(&window);
        window.show();
        area.openView("a");
        QLineEdit field(area.currentClient());
        field.show();
        area.openView("b");
        QVERIFY(QTest::qWaitForWindowActive(&window));
        menuEntry.setFocus();
        area.openView("a");
        menuEntry.hide();
        QTRY_VERIFY(field.hasFocus());
    }

    void openedScreenFocusesListBelowActions()
    {
        MiddleContent area(testScreenDefinitions);
        area.show();
        area.openView("a");
        auto *actionBar =
            new ActionBar(new ContextActionList<int>(area.currentClient(), {{.caption = "close"}}, [] { return 0; }));
        auto *list = new QListWidget;
        Column{actionBar, list}.attachTo(area.currentClient());
        area.openView("b");
        QVERIFY(QTest::qWaitForWindowActive(&area));
        area.openView("a");
        QTRY_COMPARE(area.focusWidget(), list);
    }

    // When the user comes back to a list, it gets the focus. In the date field above it, the arrow keys would change
    // the date.
    void backRestoresSelectedRow()
    {
        MiddleContent area(testScreenDefinitions);
        area.show();
        area.openView("a");
        auto *dateField = new DateField;
        auto *list = new QListWidget;
        auto *actionBar =
            new ActionBar(new ContextActionList<int>(area.currentClient(), {{.caption = "account"}}, [] { return 0; }));
        auto *otherButton = new QPushButton;
        list->addItems({"201", "202"});
        list->setCurrentRow(1);
        Column{dateField, list, actionBar, otherButton}.attachTo(area.currentClient());
        QVERIFY(QTest::qWaitForWindowActive(&area));
        for (const auto &[focusedBefore, focusedAfter] : {std::pair<QWidget *, QWidget *>(list, list),
                                                          {actionBar->findChild<QPushButton *>(), list},
                                                          {otherButton, dateField->focusProxy()}}) {
            focusedBefore->setFocus();
            area.openView("b");
            area.backward();
            QTRY_COMPARE(area.focusWidget(), focusedAfter);
        }
    }

    // A room that is chosen in a panel must not be applied to the next guest.
    void screenPanelsCloseWithTheirScreen()
    {
        QWidget window;
        MiddleContent area(testScreenDefinitions, &window);
        QPushButton header(&window);
        window.show();
        QVERIFY(QTest::qWaitForWindowActive(&window));
        area.openView("a");
        CalloutPanel roomPanel("room_no", &window), menu("room_no", &window);
        roomPanel.open();
        menu.open(&header);
        area.openView("b");
        QVERIFY(!roomPanel.isOpen() && menu.isOpen());
    }

    void currentScreenReopensOnlyWithData()
    {
        MiddleContent area(testScreenDefinitions);
        area.show();
        area.openView("a", 1);
        auto *shown = static_cast<TestScreen *>(area.currentClient());
        area.openView("a");
        QCOMPARE(shown->openCount, 1);
        area.openView("a", 2);
        QCOMPARE(shown->openCount, 2);
        QCOMPARE(shown->page, 2);

        // The user opens the screen for new records while it is already open. The screen then starts the next record,
        // and the finished one is removed from the history.
        area.openView("b");
        area.openView("a", TestScreen::newRecordPage);
        area.openView("a");
        QCOMPARE(shown->page, 0);
        area.pop();
        QCOMPARE(area.currentScreenKey(), "b");
        area.openView("redirecting", 5);
        QCOMPARE(area.currentScreenKey(), "a");
        QVERIFY(area.currentClient() == shown && shown->isVisible());
        QCOMPARE(shown->page, 5);

        area.unloadClient();
        QVERIFY(!area.currentClient() && !area.canBackward());
        area.openView("a");
        QCOMPARE(area.currentScreenKey(), "a");
    }
};

QTEST_MAIN(ModuleAreaTest)
#include "module_area.moc"
