#include "code_fixtures.h"

#include "screens/login/login_form.h"

#include "base/text/language.h"
#include "hotel/folio/cashier_shift.h"
#include "local/store/key_value_store.h"
#include "local/store/storage.h"
#include "screens/login/time_out_wnd.h"

#include <QComboBox>
#include <QFileDialog>
#include <QTemporaryDir>
#include <QTest>

class LoginTest : public QObject
{
    Q_OBJECT

private Q_SLOTS:
    // The login form may have been open since the previous shift.
    void defaultShiftFollowsClockUntilChanged()
    {
        QTemporaryDir folder;
        setStorageFolder(folder.path());
        Language::setLocale("en_US");
        EncryptedLocalStoreUtil::setItem(EncryptedLocalStoreUtil::GROUP_AND_HOTEL_IDS + '_', "2,9");
        // The test changes the hotel's shift times instead of the clock.
        Service::hotelIdsProvider = [] { return HotelIds(2, 9); };
        const auto setShiftHours = [](const char *hours) { setHotelOption("system", "cashierTime", hours); };
        setShiftHours("0|24");
        LoginForm form;
        form.findChild<QTimer *>("shiftClock")->setInterval(10);
        form.show();
        QVERIFY(QTest::qWaitForWindowActive(&form));
        QComboBox *shift = nullptr;
        for (auto *box : form.findChildren<QComboBox *>())
            if (box->findData(4) >= 0) // the code of the night shift
                shift = box;
        QVERIFY(shift);
        QCOMPARE(shift->currentIndex(), Night);
        setShiftHours(";0|24");
        QTRY_COMPARE(shift->currentIndex(), Morning);
        QTest::keyClick(shift, Qt::Key_Down);
        QCOMPARE(shift->currentIndex(), Afternoon);
        QTest::qWait(100);
        QCOMPARE(shift->currentIndex(), Afternoon);
    }

    // The program is locked while a file dialog is open. The dialog must close, because anybody could use it to export
    // the guests' data.
    void lockClosesAllOtherWindows()
    {
        QWidget desk;
        desk.resize(800, 600);
        desk.show();
        QVERIFY(QTest::qWaitForWindowActive(&desk));
        QFileDialog fileDialog(&desk);
        fileDialog.open();
        QWidget toolWindow(nullptr, Qt::Tool);
        toolWindow.show();
        TimeOutWnd::lock();
        QVERIFY(!fileDialog.isVisible() && !toolWindow.isVisible() && desk.isVisible());
        fileDialog.open(); // opened by a late reply
        QTRY_VERIFY(!fileDialog.isVisible());
    }
};

QTEST_MAIN(LoginTest)
#include "login.moc"
