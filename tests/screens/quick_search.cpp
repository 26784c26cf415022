#include "screens/home/quick_search.h"

#include "base/text/language.h"
#include "base/user_action.h"
#include "local/store/storage.h"
#include "peers/hotel_fixture.h"
#include "ui/forms/layout.h"
#include "ui/grids/grid.h"
#include "ui/input/type_ahead.h"
#include "ui/panels/drop_down.h"

#include <QKeyEvent>
#include <QLabel>
#include <QTemporaryDir>
#include <QTest>

struct SearchScreen : QWidget
{
    SearchScreen()
    {
        Column{search, new QLineEdit}.attachTo(this);
        resize(600, 400);
        show();
        if (!QTest::qWaitForWindowActive(this))
            qFatal("no window");
        search->setFocus();
    }

    QuickSearch *search = new QuickSearch;
    DropDown *list = search->findChild<DropDown *>();
};

class QuickSearchTest : public QObject
{
    Q_OBJECT

private Q_SLOTS:
    // The user starts a search, and already types the amount to post before the result is shown. If the search fails,
    // these keys are discarded.
    void keysAfterFailedSearchAreDiscarded()
    {
        const QTemporaryDir folder;
        setStorageFolder(folder.path());
        const auto restore = qScopeGuard([previous = TypeAhead::typingPause] { TypeAhead::typingPause = previous; });
        TypeAhead::typingPause = std::chrono::hours(1);
        TypeAhead::start();
        QWidget screen;
        auto *search = new QuickSearch;
        auto *amount = new QLineEdit;
        Column{search, amount}.attachTo(&screen);
        screen.show();
        QVERIFY(QTest::qWaitForWindowActive(&screen));
        search->setFocus();
        search->setText("999");
        QKeyEvent enter(QEvent::KeyPress, Qt::Key_Return, Qt::NoModifier);
        QApplication::sendEvent(search, &enter);
        const auto click = [&](const QWidget *field) {
            QTest::mouseClick(screen.windowHandle(), Qt::LeftButton, {}, field->geometry().center());
        };
        click(amount); // a click into another field stops the waiting for the search
        QTest::keyClick(screen.windowHandle(), Qt::Key_4);
        QCOMPARE(amount->text(), "4");
        amount->clear();

        click(search);
        QCOMPARE(search->selectedText(), "999"); // selected, so that the next search replaces it
        QTest::keyClick(screen.windowHandle(), Qt::Key_Return);
        QTRY_VERIFY_WITH_TIMEOUT(!TypeAhead::queuesNewInput(), 60000);
        for (const auto *note : screen.findChildren<QLabel *>())
            QVERIFY2(!note->text().contains("999"), "a failed search must not claim that nothing was found");
        amount->setFocus();
        QTest::keyClick(screen.windowHandle(), Qt::Key_5);
        QCOMPARE(amount->text(), "");
    }

    // The user presses an arrow key, or Enter and another key, before the results arrive. If several guests match, the
    // arrow key selects one of them. Other keys are ignored, because they would apply to the previous guest.
    void keysBeforeResultsSelectOne()
    {
        const QTemporaryDir folder;
        const auto hotel = startHotelAndLogIn(folder.path());
        QVERIFY(hotel);
        const SearchScreen screen;
        // If the results have only just arrived, the user hasn't read them yet.
        const auto restore =
            qScopeGuard([previous = TypeAhead::screenReadingPause] { TypeAhead::screenReadingPause = previous; });
        TypeAhead::screenReadingPause = std::chrono::hours(1);
        QTest::keyClicks(screen.search, "Lindqvist");
        QTRY_VERIFY(screen.list->isOpen());
        for (const auto key : {Qt::Key_Return, Qt::Key_Down})
            QTest::keyClick(screen.windowHandle(), key);
        QVERIFY(screen.list->isOpen());
        QTest::keyClick(screen.windowHandle(), Qt::Key_Escape);

        const std::pair<QList<Qt::Key>, int> cases[] = {
            {{Qt::Key_Down}, 1}, {{Qt::Key_Return, Qt::Key_Down}, 1}, {{Qt::Key_Return, Qt::Key_Tab}, 0}};
        for (const auto &[keys, selectedRow] : cases) {
            screen.search->setFocus();
            QTest::keyClicks(screen.search, "Lindqvist");
            for (const auto key : keys)
                QTest::keyClick(screen.windowHandle(), key);
            QTRY_VERIFY(!TypeAhead::queuesNewInput());
            QCOMPARE(screen.list->findChild<Grid *>()->currentIndex().row(), selectedRow);
            QVERIFY(screen.list->isOpen() && screen.search->hasFocus());
            QTest::keyClick(screen.windowHandle(), Qt::Key_Escape);
        }
    }

    void guestsOfRoomShareResult()
    {
        const QTemporaryDir folder;
        const auto hotel = startHotelAndLogIn(folder.path());
        QVERIFY(hotel);
        // Two guests join the guest in room 501.
        hotel->database.runAll("update master_base set rmno = '501', master_id = 10021 where id in (10012, 10013)");
        const SearchScreen screen;
        QTest::keyClicks(screen.search, "501");
        QTRY_VERIFY(screen.list->isOpen());
        const auto *results = screen.list->findChild<Grid *>();
        QCOMPARE(results->rows().size(), 1);
        QCOMPARE(value(results->rows()[0], "name").toString().count(';'), 2);
        QVERIFY2(results->viewport()->height() >= results->rowHeight(0), "all names must be visible");
    }

    // The user writes an email while the search is running.
    void searchFinishesWhileWindowIsInactive()
    {
        const QTemporaryDir folder;
        const auto hotel = startHotelAndLogIn(folder.path());
        QVERIFY(hotel);
        QWidget screen, mail;
        auto *search = new QuickSearch;
        Column{search}.attachTo(&screen);
        const auto showAndActivate = [](QWidget &window) {
            window.resize(400, 300);
            window.show();
            window.activateWindow();
            return QTest::qWaitForWindowActive(&window);
        };
        QVERIFY(showAndActivate(screen));
        UserActionId::begin();
        search->setFocus();
        QTest::keyClicks(search, "303");
        QTest::keyClick(search, Qt::Key_Return);
        QVERIFY(TypeAhead::queuesNewInput());
        QVERIFY(showAndActivate(mail));
        QTRY_VERIFY(!TypeAhead::queuesNewInput());
        const auto refusal = Language::text("search_refused", "303");
        for (const auto *note : mail.findChildren<QLabel *>())
            QVERIFY2(note->text() != refusal, "the search must find the guest");
    }

    void escClearsSearch()
    {
        const QTemporaryDir folder;
        const auto hotel = startHotelAndLogIn(folder.path());
        QVERIFY(hotel);
        const SearchScreen screen;
        QTest::keyClicks(screen.search, "210");
        QTRY_VERIFY(screen.list->isOpen());
        QTest::keyClick(screen.search, Qt::Key_Escape);
        QTest::keyClicks(screen.search, "305");
        QCOMPARE(screen.search->text(), "305");
    }
};

QTEST_MAIN(QuickSearchTest)
#include "quick_search.moc"
