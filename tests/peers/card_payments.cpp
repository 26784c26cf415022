#include "open_hotel.h"
#include "practice_devices.h"

#include "device/device_channel.h"
#include "hotel/cashier/card_payments.h"
#include "hotel/cashier/pos_util.h"
#include "local/code_rows.h"
#include "local/key_value_store.h"
#include "local/storage.h"
#include "local/sync.h"
#include "remote/http.h"

#include <QSignalSpy>
#include <QTemporaryDir>
#include <QTest>

// From the card terminal to the folio, whatever breaks off on the way.
class CardPaymentsTest : public QObject
{
    Q_OBJECT

    QTemporaryDir folder;
    std::unique_ptr<PracticeHotel> hotel;
    std::unique_ptr<PracticeDevices> devices;
    Num guest;
    QString said;

    // Whether the payment arrived on the folio at once.
    bool take(double amount)
    {
        Account line;
        line.accnt = guest;
        line.taCode = "9100";
        line.arrangeCode = "98";
        line.pay = amount;
        line.genDate = QDateTime::currentDateTime();
        std::optional<bool> taken;
        CardPayments::desk()->take(line, {this, [&](Num) { taken = true; }}, {this, [&](const QString &why) {
                                                                                  said = why;
                                                                                  taken = false;
                                                                              }});
        if (!QTest::qWaitFor([&] { return taken.has_value(); }, 20000))
            qFatal("no answer");
        return *taken;
    }
    double paid()
    {
        return hotel->store.cell("select pay from master_base where id = ?", {guest.toDouble()}).toDouble();
    }
    int charged() const { return int(devices->received.filter("consumeLow").size()); }
    void trouble(const QString &call)
    {
        bool done = false;
        Http::postForm(QUrl(hotel->address() + "practice/trouble?kind=fail&call=" + call), {},
                       {this, [&](const Http::Answer &) { done = true; }});
        QTRY_VERIFY(done);
    }

private Q_SLOTS:
    void initTestCase()
    {
        setStorageFolder(folder.path());
        DeviceChannel::pause = std::chrono::milliseconds(5);
        CardPayments::retryAfter = std::chrono::milliseconds(50);
        devices = std::make_unique<PracticeDevices>(folder.path());
        QVERIFY(devices->listen(QHostAddress::LocalHost));
        EncryptedLocalStoreUtil::setItem("pos_ip_301", QString("127.0.0.1:%1").arg(devices->serverPort()));
        QVERIFY(hotel = openHotel(folder.path()));
        SyncDBUtil sync;
        QSignalSpy done(&sync, &SyncDBUtil::syncSuccess);
        sync.run();
        QVERIFY(done.wait(60000));
    }
    void init()
    {
        guest = hotel->store.cell("select min(id) from master_base where sta = 'I'").toDouble();
        hotel->store.runAll("delete from account; update master_base set pay = 0");
        devices->tell("301", "works");
        devices->received.clear();
    }

    void aCardIsChargedAndPosted()
    {
        QVERIFY2(take(388.5), qPrintable(said));
        QCOMPARE(paid(), 388.5);
        QVERIFY(!take(100.13)); // the card has no money
        QCOMPARE(paid(), 388.5);
        QCOMPARE(CardPayments::desk()->waiting(), 0);
    }

    // The card was charged when the line broke. Nothing else is charged until that is known, and it is posted once.
    void aLostLineLosesNoMoney()
    {
        devices->tell("301", "lose");
        QVERIFY(!take(200));
        QVERIFY(!take(200));
        QCOMPARE(charged(), 1);
        QCOMPARE(paid(), 0.);
        QSignalSpy settled(CardPayments::desk(), &CardPayments::settled);
        devices->tell("301", "works");
        QVERIFY(settled.wait(20000));
        QCOMPARE(paid(), 200.);
        QCOMPARE(CardPayments::desk()->waiting(), 0);
        QCOMPARE(charged(), 1);
    }

    void whatTheHotelRefusesArrivesLater()
    {
        trouble("saveAccount");
        QVERIFY(!take(70));
        QSignalSpy settled(CardPayments::desk(), &CardPayments::settled);
        QVERIFY(settled.wait(20000));
        QCOMPARE(paid(), 70.);
        QCOMPARE(charged(), 1);
    }

    void eachCodeHasItsTerminal()
    {
        int id = 900000;
        const auto add = [&]<class T>(T row) {
            row.id = ++id;
            row.hotelGroupId = groupId;
            row.hotelId = hotelId;
            Database::getInstance().save(row);
            CodeRows::renew();
        };
        const auto option = [&](const char *item, const char *value) {
            SysOption option;
            option.catalog = "interface";
            option.item = item;
            option.setValue = value;
            add(option);
        };
        option("icbcmis_tacode", "9501,9502");
        option("credit_tacode", "9503");
        option("abc_tacode", "9503");
        for (const auto &[code, category] :
             {std::pair("9601", "KW"), {"9602", "X,KW2"}, {"9603", "TL,02"}, {"9604", "TL,03"}}) {
            CodeTransaction row;
            row.code = code;
            row.extraCategroy2 = category;
            add(row);
        }
        const std::pair<const char *, QString> expected[] = {{"", "7"},     {"9100", "7"}, {"9502", "2"}, {"950", "0"},
                                                             {"9503", "1"}, {"9601", "7"}, {"9602", "8"}, {"9603", "4"},
                                                             {"9604", "0"}, {"9000", "0"}};
        for (const auto &[code, family] : expected)
            QCOMPARE(code + PosUtil::posType(code), code + family);
    }
};

QTEST_GUILESS_MAIN(CardPaymentsTest)
#include "card_payments.moc"
