#include "hotel_fixture.h"

#include "hotel/bill/bill_service.h"
#include "hotel/report/report_document.h"

#include <QTemporaryDir>

class BillsTest : public QObject
{
    Q_OBJECT

    QTemporaryDir temporaryFolder;
    std::unique_ptr<PracticeHotel> hotel;

    static QStringList fetchBillTexts(double account, const char *bill, const char *list = "",
                                      const QString &condition = {})
    {
        const auto reply = callAndWait(BillFacadeService::getXmlFormat, account, bill, list, condition, QVariantMap(),
                                       0, QVariant(), "en_US");
        QStringList texts;
        for (const auto &page : ReportDocument::fromXml(reply.result.toString()).value_or(ReportDocument()).pages)
            for (const auto &item : page)
                texts << item.content;
        return texts;
    }

private Q_SLOTS:
    void initTestCase() { QVERIFY(hotel = startHotelAndLogIn(temporaryFolder.path())); }

    // The group is reserved until tomorrow, but its only room checked out this morning.
    void groupBillIncludesItsRooms()
    {
        const double group = 10108, room = 10032;
        const auto *groupBill = "207";
        hotel->database.run("update rsv_src set rmnum = 0 where accnt = ?", {group});
        hotel->database.run("update master_base set grp_accnt = ? where id = ?", {group, room});
        const auto departureOnBill = [&] {
            const auto bill = fetchBillTexts(group, groupBill);
            return bill.value(bill.indexOf("离店 Departure") + 1);
        };
        QCOMPARE(departureOnBill(), QDate::currentDate().toString(Qt::ISODate));
        QVERIFY(fetchBillTexts(group, groupBill).contains("迷你吧 Minibar"));
        hotel->database.run("update account set close_flag = 'C' where accnt = ? and ta_code = '2020'", {room});
        QVERIFY2(!fetchBillTexts(group, groupBill).contains("迷你吧 Minibar"),
                 "a reversed charge must not appear on the bill");
        hotel->database.run("update master_base set sta = 'I' where id = ?", {room});
        QVERIFY(departureOnBill() > QDate::currentDate().toString(Qt::ISODate));
    }

    void correctedBillIsBilingual()
    {
        const auto makeLine = [](const char *text) {
            return QVariantMap{{"code", "1000"}, {"text", text}, {"charge", 1}};
        };
        const auto editionId = callAndWait(BillFacadeService::saveBillEdition, QVariantMap(),
                                           QVariantList{makeLine("房费"), makeLine("Room of Mr Li")});
        const auto bill = fetchBillTexts(10002, "205", "checkOutBillEdit", "a.head_id = " + editionId);
        QVERIFY(bill.contains("房费 Room Charge"));
        QVERIFY(bill.contains("Room of Mr Li"));
    }
};

QTEST_GUILESS_MAIN(BillsTest)
#include "bills.moc"
