#include "app/desk_devices.h"
#include "peers/device_fixture.h"

#include "app/window/notice_bar.h"
#include "base/text/language.h"
#include "local/store/key_value_store.h"
#include "local/store/storage.h"
#include "ui/forms/layout.h"
#include "ui/panels/the_alert.h"

#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QTemporaryDir>
#include <QTest>

class DeskDevicesTest : public QObject
{
    Q_OBJECT

    QTemporaryDir temporaryFolder;
    QWidget window;

    QStringList visibleTexts() const
    {
        QStringList texts;
        for (const auto *label : window.findChildren<QLabel *>())
            if (label->isVisible() && !label->text().isEmpty())
                texts += label->text();
        return texts;
    }

private Q_SLOTS:
    void printResultsAreShownWithoutTakingFocus()
    {
        setStorageFolder(temporaryFolder.path());
        Language::setLocale("en_US");
        window.resize(1024, 768);
        auto *notices = new NoticeBar(&window);
        notices->hide();
        auto *field = new QLineEdit(&window);
        window.show();
        field->setFocus();
        DeskDevices::showNoticeOnRejectedCommands();
        DeviceChannel::commandInterval = std::chrono::milliseconds(20);
        const auto devices = startPracticeDevices(temporaryFolder.filePath("prints"), "fserver_print");
        const auto file = IntSocketUtil::printFile(QByteArray(100, 'x'));

        DeskDevices::print(file);
        QCOMPARE(visibleTexts(), QStringList{Language::text("printing")});
        QTRY_COMPARE(visibleTexts(), QStringList{"Printed."});
        QFile printed(temporaryFolder.filePath("prints/001-file.pdf"));
        QVERIFY(printed.open(QFile::ReadOnly));
        QCOMPARE(printed.readAll(), QByteArray(100, 'x'));

        devices->setSimulatedState(IntSocketUtil::PRINT, "fail");
        DeskDevices::print(file);
        QTRY_VERIFY(visibleTexts().contains("Couldn't print: 设备故障"));
        devices->setSimulatedState(IntSocketUtil::PRINT, "close");
        DeskDevices::print(file);
        QTRY_VERIFY(visibleTexts().contains(Language::text("intsocket_closed")));
        DeskDevices::print(IntSocketUtil::printBill({}, {"RC", "1", "", "a|b"})); // "|" separates the parameters
        QVERIFY(visibleTexts().contains(Language::text("kestrin_order_check")));
        TheAlert::closeAllPopups();
        QCOMPARE(window.focusWidget(), field);
    }

    void eachPrintJobReportsItsOwnResult()
    {
        auto *notices = new NoticeBar(&window);
        const auto devices = startPracticeDevices(temporaryFolder.filePath("prints"), "fserver_print");
        const auto file = IntSocketUtil::printFile("x");
        devices->setSimulatedState(IntSocketUtil::PRINT, "stall");
        DeskDevices::print(file, "Bill");
        QCOMPARE(visibleTexts().filter("Bill").size(), 1);
        DeskDevices::print(file, "Receipt");
        QTest::qWait(4500); // longer than a temporary notice is shown
        QVERIFY(visibleTexts().contains("Receipt: " + Language::text("printing")));
        // The second job never gets a reply. The error of the third must not be reported for it.
        devices->setSimulatedState(IntSocketUtil::PRINT, "fail");
        DeskDevices::print(file, "Form");
        QTRY_VERIFY(visibleTexts().contains("Form: Couldn't print: 设备故障"));
        QVERIFY(visibleTexts().contains("Receipt: " + Language::text("printing")));
        devices->close();
        TheAlert::closeAllPopups();
        delete notices;
    }

    void errorOfEachDeviceStaysVisible()
    {
        NoticeBar notices(&window);
        const auto screenError = Language::text("intsocket_check", "127.0.0.1:" + IntSocketUtil::FUZHU);
        const auto tabletError = Language::text("device_no_address");
        DeskDevices::showProgramOnGuestScreen();
        QTRY_VERIFY(visibleTexts().contains(screenError));
        DeskDevices::requestTabletSignature({});
        QTRY_VERIFY(visibleTexts().contains(tabletError));
        const auto devices = startPracticeDevices(temporaryFolder.filePath("prints"), "fserver_print");
        DeskDevices::print(IntSocketUtil::printFile("x"));
        QTRY_VERIFY(visibleTexts().contains("Printed."));
        QVERIFY(visibleTexts().contains(tabletError));
        QTest::qWait(450); // the bar ignores clicks shortly after its text has changed
        notices.findChild<QPushButton *>()->click();
        QVERIFY(visibleTexts().contains(screenError));
    }

    void waitingGuestNoticeIsShownFirst()
    {
        NoticeBar notices(&window);
        notices.showNotice("alarm", "wake 201", {}, NoticeBar::WaitingGuest);
        notices.showNotice("audit", "overdue");
        QVERIFY(visibleTexts().contains("wake 201") && !visibleTexts().contains("overdue"));
        notices.removeNotice("alarm");
        QVERIFY(visibleTexts().contains("overdue"));
    }

    // The pointer is over a button. A new notice would move the button, so the user might click another one.
    void noticeWaitsWhilePointerIsOverButton()
    {
        QWidget desk;
        QPushButton save("Save");
        NoticeBar notices;
        Column{{&save, 1}, &notices}.attachTo(&desk);
        desk.resize(600, 400);
        save.setMinimumHeight(300);
        desk.show();
        QVERIFY(QTest::qWaitForWindowExposed(&desk));
        const auto onSave = save.mapToGlobal(save.rect().center());
        QCursor::setPos(onSave);
        notices.showNotice("sameId", "reserved, too");
        QTest::qWait(300);
        QVERIFY(notices.isHidden());
        QCursor::setPos(desk.mapToGlobal(QPoint(2, 2)));
        QTRY_VERIFY(notices.isVisible());
        // A pointer that rests on a button doesn't delay the notice while the user types.
        QCursor::setPos(onSave);
        QTest::qWait(450);
        notices.findChild<QPushButton *>()->click();
        QVERIFY(notices.isHidden());
        notices.showNotice("sameId", "reserved, too");
        QTRY_VERIFY(notices.isVisible());
        notices.removeNotice("sameId");
        QVERIFY(notices.isVisible()); // still visible, because hiding it would also move the button
    }
};

QTEST_MAIN(DeskDevicesTest)
#include "desk_devices.moc"
