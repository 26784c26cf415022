#include "app/desk_devices.h"

#include "base/language.h"
#include "local/store/key_value_store.h"
#include "local/store/storage.h"
#include "practice_devices.h"
#include "ui/panels/the_alert.h"

#include <QLabel>
#include <QTemporaryDir>
#include <QTest>

class DeskDevicesTest : public QObject
{
    Q_OBJECT

    QTemporaryDir folder;
    QWidget window;

    // What the open message boxes say.
    QStringList messages() const
    {
        QStringList texts;
        for (const auto *box : window.findChildren<TheAlert *>())
            if (box->isOpen())
                for (const auto *label : box->findChildren<QLabel *>())
                    if (label->wordWrap())
                        texts += label->text();
        return texts;
    }

private Q_SLOTS:
    void oneBoxTellsOfThePrinter()
    {
        setStorageFolder(folder.path());
        Language::setLocale("en_US");
        window.resize(1024, 768);
        window.show();
        DeskDevices::start();
        DeviceChannel::pause = std::chrono::milliseconds(20);
        PracticeDevices devices(folder.filePath("prints"));
        QVERIFY(devices.listen(QHostAddress::LocalHost));
        EncryptedLocalStoreUtil::setItem("fserver_print", QString("127.0.0.1:%1").arg(devices.serverPort()));
        const auto file = IntSocketUtil::printFile(QByteArray(100, 'x'));

        DeskDevices::print(file);
        QCOMPARE(messages(), QStringList{Language::text("printing")});
        QTRY_COMPARE(messages(), QStringList{"Printed."});
        QFile printed(folder.filePath("prints/001-file.pdf"));
        QVERIFY(printed.open(QFile::ReadOnly));
        QCOMPARE(printed.readAll(), QByteArray(100, 'x'));

        devices.tell(IntSocketUtil::PRINT, "fail");
        DeskDevices::print(file);
        QTRY_COMPARE(messages(), QStringList{"Couldn't print: 设备故障"});
        devices.tell(IntSocketUtil::PRINT, "close");
        DeskDevices::print(file);
        QTRY_COMPARE(messages(), QStringList{Language::text("intsocket_closed")});
        DeskDevices::print(IntSocketUtil::printBill({}, {"RC", "1", "", "a|b"}));
        QCOMPARE(messages().last(), Language::text("kestrin_order_check"));
    }
};

QTEST_MAIN(DeskDevicesTest)
#include "desk_devices.moc"
