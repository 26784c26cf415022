#include "practice_hotel.h"

#include "app/application.h"
#include "app/commands.h"
#include "app/fault_handler.h"
#include "app/logout.h"
#include "app/main_window_dependencies.h"
#include "app/rights.h"
#include "app/window/busy_mask.h"
#include "app/window/main_view.h"
#include "app/window/notice_bar.h"
#include "base/text/language.h"
#include "hotel/message/message_centre.h"
#include "hotel/shared/constants.h"
#include "hotel/shared/event_types.h"
#include "hotel/shared/shared_state.h"
#include "hotel/staff/login_util.h"
#include "hotel/staff/rights_service.h"
#include "hotel/staff/session.h"
#include "hotel/staff/session_unlocker.h"
#include "hotel/stay/day_use.h"
#include "local/store/storage.h"
#include "remote/call_context.h"
#include "remote/http.h"
#include "remote/remote_conn.h"
#include "remote/service.h"
#include "ui/codes/translate_input.h"
#include "ui/forms/layout.h"
#include "ui/grids/cell_store.h"
#include "ui/grids/grid.h"
#include "ui/input/type_ahead.h"
#include "ui/panels/popup.h"

#include <QLabel>
#include <QLineEdit>
#include <QScreen>
#include <QTemporaryDir>
#include <QTest>

using namespace StaticConst;

namespace {

struct TestScreen : HistroyClient
{
    void dealWithData(const QVariant &data) override { page = data.toInt(); }
    QVariant returnHistroyData() override { return page; }
    void updateTrayItem() override { wasSavedToTray = true; }
    QString memberSearchPurpose() const override { return "account"; }
    void confirmLeave(const Callback<> &go) override
    {
        if (!refusesToLeave)
            go();
    }

    int page = 0;
    static inline bool wasSavedToTray = false;
    static inline bool refusesToLeave = false; // the user refuses to discard unsaved work
};

} // namespace

// Uses the practice hotel, and screens that only store the data that they are opened with.
class MainViewTest : public QObject
{
    Q_OBJECT

    QTemporaryDir temporaryFolder;
    std::unique_ptr<PracticeHotel> hotel;
    std::unique_ptr<MainView> view;

    QString currentScreenKey() const { return Views::middleContent()->currentScreenKey(); }
    int currentPage() const { return static_cast<TestScreen *>(Views::middleContent()->currentClient())->page; }
    bool isTextVisible(const QString &text) const
    {
        const auto labels = view->findChildren<QLabel *>();
        return std::any_of(labels.begin(), labels.end(),
                           [&](const QLabel *label) { return label->isVisible() && label->text().contains(text); });
    }
    void pressKey(int key, Qt::KeyboardModifiers modifiers = {})
    {
        auto *focus = view->focusWidget();
        QTest::keyClick(focus && focus->isVisible() ? focus : view.get(), Qt::Key(key), modifiers);
    }
    void type(const QString &text) { QTest::keyClicks(view->focusWidget(), text); }

private Q_SLOTS:
    void initTestCase()
    {
        TypeAhead::typingPause = {};
        setStorageFolder(temporaryFolder.path());
        Language::setLocale("en_US");
        hotel = std::make_unique<PracticeHotel>(temporaryFolder.filePath("hotel.db"));
        QVERIFY(hotel->listen(0));
        StaticVar::setServerUrl(hotel->address());
        RemoteConn::setEndpoint(hotel->address() + "varomivo/messagebroker/amf");
        FullScreenMask::start(std::chrono::milliseconds(500));
        ExceptUtil::startHandlingRemoteFaults();
    }
    void init()
    {
        bool loggedIn = false;
        LoginUtil::startLogin({"CHEN", "mivo", "PRACTICE"}, {this, [&](const UserDto &) { loggedIn = true; }},
                              {this, [](const LoginUtil::Failure &failure) { qWarning() << failure.text; }});
        QTRY_VERIFY(loggedIn);
        view = std::make_unique<MainView>(QList<ScreenDefinition>{{CLIENT_HOME, createScreen<TestScreen>},
                                                                  {CLIENT_ROOM, createScreen<TestScreen>},
                                                                  {CLIENT_MASTER_INFO, createScreen<TestScreen>},
                                                                  {CLIENT_RESRV, createScreen<TestScreen>},
                                                                  {CLIENT_REPORT},
                                                                  {CLIENT_MKT_HOTEL, createScreen<TestScreen>}});
        view->resize(1024, 768);
        view->show();
        QVERIFY(QTest::qWaitForWindowActive(view.get()));
        QCOMPARE(currentScreenKey(), CLIENT_HOME);
    }
    void cleanup()
    {
        view.reset();
        UserManager::clearUserManager();
        mainWindowDependencies = {};
    }

    void shortcutsOpenScreens()
    {
        pressKey(Qt::Key_F6);
        QCOMPARE(currentScreenKey(), CLIENT_ROOM);
        constexpr int allReservations = 6, allStays = 7; // lists of the screen CLIENT_MASTER_INFO
        pressKey(Qt::Key_F2);
        pressKey(Qt::Key_F3);
        QCOMPARE(currentPage(), allStays);
        pressKey(Qt::Key_F7);
        QVERIFY2(currentScreenKey() == CLIENT_MASTER_INFO,
                 "F7 must keep the current screen, as the report screen is missing");
        QTRY_VERIFY(isTextVisible(Language::text("report_model")));
        pressKey(Qt::Key_Return);
        pressKey(Qt::Key_Escape);
        QCOMPARE(currentPage(), allReservations);
        pressKey(Qt::Key_Escape);
        QCOMPARE(currentScreenKey(), CLIENT_ROOM);
        pressKey(Qt::Key_D, Qt::ControlModifier);
        QVERIFY2(isTextVisible("Ctrl+D"), "a message says that this hotel doesn't read cards");
    }

    void memberCardIsOfferedOnlyToScreensThatUseIt()
    {
        QStringList purposes;
        Callback<QString, QVariant> sendCard;
        mainWindowDependencies.openMemberSearch = [&](const QString &purpose, const auto &reply) {
            purposes << purpose;
            sendCard = reply;
            return new Popup;
        };
        pressKey(Qt::Key_K, Qt::ControlModifier);
        QStringList receivedCards;
        EventLocator::listen(EventTypes::ACCOUNTVIPSEL, view.get(),
                             [&](const QString &, const QVariant &card) { receivedCards << card.toString(); });
        pressKey(Qt::Key_K, Qt::ControlModifier);
        QCOMPARE(purposes, QStringList({"list", "account"}));
        sendCard("self", "V1");
        sendCard("close", {});
        QCOMPARE(receivedCards, QStringList("V1"));
    }

    void restoredWindowFitsSmallerScreen()
    {
        const auto view = [] { return new QWidget; };
        ApplicationWindow window(view, view);
        window.showNormal();
        const auto screen = window.screen()->availableGeometry();
        window.resize(screen.size() * 2); // the size that it had on a larger screen
        QVERIFY(screen.contains(window.geometry()));
    }

    void missingRightIsNamed()
    {
        pressKey(Qt::Key_R, Qt::ControlModifier);
        QTRY_VERIFY(isTextVisible("resrv!fit!add"));
        pressKey(Qt::Key_F6);
        QVERIFY2(currentScreenKey() == CLIENT_HOME, "shortcuts are disabled while a message is open");
        pressKey(Qt::Key_Return);
        pressKey(Qt::Key_F6);
        QCOMPARE(currentScreenKey(), CLIENT_ROOM);
    }

    void rightThatSupervisorCannotGrantIsRefused()
    {
        bool refused = false;
        CheckUserAuth::check("mktact!grptal!edit", {}, {this, [] { QFAIL("granted"); }},
                             {this, [&] { refused = true; }});
        QTRY_VERIFY(isTextVisible("mktact!grptal!edit"));
        QVERIFY(!refused);
        pressKey(Qt::Key_Return);
        QVERIFY(refused);
    }

    void supervisorGrantsRightOnlyOnce()
    {
        for (const auto &[password, outcome] : {std::pair("wrong", CLIENT_HOME), std::pair("mivo", CLIENT_MKT_HOTEL)}) {
            openScreenIfPermitted(CLIENT_MKT_HOTEL);
            QTRY_VERIFY(isTextVisible(Language::text("supervisor_title")));
            QTRY_VERIFY(qobject_cast<QLineEdit *>(view->focusWidget()));
            QTRY_VERIFY(!FullScreenMask::hasMask());
            type("zhou");
            pressKey(Qt::Key_Tab);
            QTRY_COMPARE(view->findChild<TranslateInput *>()->translate(), "Zhou Lan");
            type(password);
            pressKey(Qt::Key_Return);
            QTRY_VERIFY(!FullScreenMask::hasMask());
            QTRY_VERIFY(currentScreenKey() == outcome &&
                        (outcome == CLIENT_MKT_HOTEL || isTextVisible("The password is wrong")));
            Popup::closeAllPopups();
        }
        Views::openClient(CLIENT_HOME);
        openScreenIfPermitted(CLIENT_MKT_HOTEL);
        QTRY_VERIFY2(isTextVisible(Language::text("supervisor_title")),
                     "the supervisor's permission is valid only once");
    }

    void slowRequestCanBeCancelled()
    {
        TypeAhead::typingPause = std::chrono::milliseconds(300);
        const auto restore = qScopeGuard([] { TypeAhead::typingPause = {}; });
        bool isStalled = false;
        Http::postForm(QUrl(hotel->address() + "practice/trouble?call=findUserAuthByCodes&kind=stall"), {},
                       {this, [&](const Http::Response &) { isStalled = true; }});
        QTRY_VERIFY(isStalled);
        pressKey(Qt::Key_R, Qt::ControlModifier);
        QVERIFY(FullScreenMask::hasMask());
        pressKey(Qt::Key_F6);
        QCOMPARE(currentScreenKey(), CLIENT_HOME);
        QTRY_VERIFY(isTextVisible(Language::text("server_slow")));
        for (const auto key : {Qt::Key_Return, Qt::Key_Escape}) // pressed before the user could read the box
            QTest::keyClick(view->windowHandle(), key);
        QVERIFY(FullScreenMask::hasMask());
        QTest::qWait(int(TypeAhead::typingPause.count()) + 50);
        QTest::keyClick(view->windowHandle(), Qt::Key_Escape);
        QTRY_VERIFY(!FullScreenMask::hasMask());
        QVERIFY(!isTextVisible(Language::text("server_slow")));
    }

    void enterMovesFocusDuringRequest()
    {
        OCContainer form;
        auto *codeField = new QLineEdit, *nextField = new QLineEdit;
        Column{codeField, nextField}.attachTo(&form);
        connect(codeField, &QLineEdit::editingFinished, &form,
                [] { UserAuthTempFacadeService::findUserAuthByCode("x", {}); });
        form.show();
        QVERIFY(QTest::qWaitForWindowActive(&form));
        codeField->setFocus();
        QTest::keyClick(form.windowHandle(), Qt::Key_Return);
        QVERIFY(FullScreenMask::hasMask());
        QVERIFY(nextField->hasFocus());
        QTest::keyClick(form.windowHandle(), Qt::Key_A);
        QCOMPARE(nextField->text(), "");
        Service::session_invalid = true;
        QTest::keyClick(form.windowHandle(), Qt::Key_A);
        QVERIFY2(nextField->text() == "a", "a lost session ends the busy mask, so that the password can be typed");
        QTRY_VERIFY(!FullScreenMask::hasMask());
    }

    // The first press of the double click selects the row, which starts a request. The second press arrives before the
    // reply.
    void doubleClickOpensRowWhileItsDetailsLoad()
    {
        QWidget window;
        auto *grid = new Grid({{"code", "code", 90}});
        Column{grid}.attachTo(&window);
        grid->setRows(QVariantList{QVariantMap{{"code", "A"}}, QVariantMap{{"code", "B"}}});
        QStringList opened;
        connect(grid, &Grid::rowActivated, &window,
                [&](const QVariant &row) { opened << value(row, "code").toString(); });
        connect(grid, &Grid::rowSelectionChanged, &window,
                [] { UserAuthTempFacadeService::findUserAuthByCode("x", {}); });
        window.show();
        QVERIFY(QTest::qWaitForWindowActive(&window));
        const auto row = grid->visualRect(grid->model()->index(1, 0)).center();
        const auto position = grid->viewport()->mapTo(&window, row);
        QTest::mouseDClick(window.windowHandle(), Qt::LeftButton, {}, position);
        QVERIFY(FullScreenMask::hasMask() && opened.isEmpty());
        QTRY_COMPARE(opened, QStringList("B"));
    }

    // The reminders were already shown to the previous user. The next user needs them, too.
    void remindersAreShownAfterEachLogin()
    {
        hotel->database.run(
            "update master_base set rsv_class = 'D', dep = datetime('now', 'localtime') where id = (select "
            "min(id) from master_base where sta = 'I')");
        AlarmClock call;
        call.id = 4;
        call.times = QDateTime::currentDateTime();
        call.body = "Taxi";
        for (int login = 0; login < 2; ++login) {
            QVERIFY(!isTextVisible("Taxi"));
            StaticVar::timesArray = {call};
            Q_EMIT MessageCentre::getInstance().messagesChanged();
            QVERIFY(isTextVisible("Taxi"));
            // A colleague has answered the alarm on another workstation, so its notice disappears.
            hotel->database.run("insert or replace into alarm_clock(id, time_to_live) values (4, 0)");
            MessageCentre::getInstance().fetchMessages();
            QTRY_VERIFY(!isTextVisible("Taxi"));
            DayUseShow::getInstance().getDayUseRoomList();
            QTRY_VERIFY(NoticeBar::hasNotice("dayUse"));
            view->hide();
            QTest::qWait(1);
            view->show();
        }
    }

    // A colleague has closed the day while the session was lost.
    void newBusinessDateIsShownAfterUnlock()
    {
        const auto previousDate = hotel->database.queryValue("select biz_date from business_day");
        hotel->database.run("update business_day set biz_date = '2030-01-02 00:00:00'");
        SessionUnlocker unlocker;
        bool isUnlocked = false;
        unlocker.unlock(
            "mivo", {this, [&](SessionUnlocker::Result result) { isUnlocked = result == SessionUnlocker::Unlocked; }});
        QTRY_VERIFY(isUnlocked);
        QVERIFY(isTextVisible("2030-01-02 Wednesday"));
        hotel->database.run("update business_day set biz_date = ?", {previousDate});
    }

    void visibleNoticeMentionsHiddenMoneyNotice()
    {
        NoticeBar::showNotice("call", "Taxi", {}, NoticeBar::WaitingGuest);
        NoticeBar::showNotice("card", "100.00 refused\nHold it again.", {}, NoticeBar::MoneyOrBusinessDay);
        NoticeBar::showNotice("photo", "Not kept");
        QVERIFY(isTextVisible("Taxi") && isTextVisible("2 more: 100.00 refused"));
        for (const auto *name : {"call", "photo"})
            NoticeBar::removeNotice(name);
        QVERIFY(isTextVisible("100.00 refused") && !isTextVisible(": 100.00 refused"));
        NoticeBar::removeNotice("card");
    }

    // Tab and Enter that the user types after a room number must not confirm a wake-up call, or nobody wakes the guest.
    void onlyF10FocusesNotice()
    {
        QStringList answers;
        const auto answer = [&](const char *key) {
            return NoticeBar::Answer{key, {this, [&answers, key] { answers << key; }}};
        };
        NoticeBar::showNotice("call", "Taxi", {answer("yes_deal"), answer("later"), answer("noLabel")});
        auto *bar = view->findChild<NoticeBar *>();
        QTest::qWait(500); // a new notice ignores input until the user can have read it
        for (int i = 0; i < 40; ++i) {
            pressKey(Qt::Key_Tab);
            QVERIFY(!bar->isAncestorOf(view->focusWidget()));
        }
        for (const int key : {Qt::Key_F10, Qt::Key_Tab, Qt::Key_Tab, Qt::Key_Backtab, Qt::Key_Return})
            pressKey(key);
        QCOMPARE(answers.join(' '), "later");

        // A colleague answers the alarm while its notice has the focus. The notice disappears, and the previous field
        // gets the focus.
        const auto *previousFocus = view->focusWidget();
        NoticeBar::showNotice("call", "Taxi", {answer("yes_deal")});
        pressKey(Qt::Key_F10);
        pressKey(Qt::Key_Tab);
        QVERIFY(bar->isAncestorOf(view->focusWidget()));
        NoticeBar::removeNotice("call");
        QCOMPARE(view->focusWidget(), previousFocus);
    }

    void logoutKeepsUnsavedWork()
    {
        QStringList commands;
        EventLocator::listen(EventTypes::SWITCH_WINDOW, view.get(),
                             [&](const QString &command) { commands << command; });
        bool trayOpened = false;
        mainWindowDependencies.hasUnsavedWork = [] { return TestScreen::wasSavedToTray; };
        mainWindowDependencies.openUnfinishedRecords = [&](QWidget *) { trayOpened = true; };
        for (const int answer : {Qt::Key_Escape, Qt::Key_Return}) {
            pressKey(Qt::Key_F12);
            QVERIFY(isTextVisible(Language::text("tray_login_out_check")));
            pressKey(answer);
            QVERIFY(commands.isEmpty());
            QCOMPARE(trayOpened, answer == Qt::Key_Return);
        }
        mainWindowDependencies.hasUnsavedWork = [] { return false; };
        TestScreen::refusesToLeave = true;
        pressKey(Qt::Key_F12);
        exitProgramAfterConfirmation();
        QVERIFY(commands.isEmpty() && !isTextVisible(Language::text("system_not_check_out_program")));
        TestScreen::refusesToLeave = false;
        {
            // The server rejects the last value of a sheet.
            static Callback<Fault> rejectValue;
            const auto budget = CellStore::findOrCreateForSheet(
                "2026",
                [](const CellValue &, const Callback<> &) { rejectValue = BackgroundCallScope::current()->onFailure; },
                nullptr, [](const QVariant &) { return QString(); }, false);
            const CellValue january{"2026", QVariantMap{{"value1", 7}}, "value1", "January"};
            budget->enqueueSave(january);
            pressKey(Qt::Key_F12);
            rejectValue({});
            QVERIFY(commands.isEmpty());
            // The server doesn't reply, and the user stops waiting.
            budget->enqueueSave(january);
            for (const bool leavesAnyway : {false, true}) {
                pressKey(Qt::Key_F12);
                Service::cancelBlockingCalls();
                QVERIFY(commands.isEmpty());
                if (leavesAnyway)
                    pressKey(Qt::Key_Tab);
                pressKey(Qt::Key_Return);
            }
        }
        QCOMPARE(commands, QStringList(LOGOUT));
    }
};

QTEST_MAIN(MainViewTest)
#include "main_view.moc"
