#include "open_hotel.h"

#include "hotel/bill/bill_service.h"
#include "hotel/report/report_pages.h"

#include <QTemporaryDir>

// What stands on the papers that guests and their companies get.
class PapersTest : public QObject
{
    Q_OBJECT

    QTemporaryDir folder;
    std::unique_ptr<PracticeHotel> hotel;

    static QStringList texts(double of, const char *bill, const char *list = "", const QString &condition = {})
    {
        const auto paper =
            ask(BillFacadeService::getXmlFormat, of, bill, list, condition, QVariantMap(), 0, QVariant(), "en_US");
        QStringList all;
        for (const auto &page : ReportPages::read(paper.result.toString()).value_or(ReportPages()).pages)
            for (const auto &item : page)
                all << item.content;
        return all;
    }

private Q_SLOTS:
    void initTestCase() { QVERIFY(hotel = openHotel(folder.path())); }

    // Reserved until tomorrow, its only room left this morning.
    void aGroupPaysWhatItHad()
    {
        const double group = 10108, room = 10032;
        hotel->store.run("update rsv_src set rmnum = 0 where accnt = ?", {group});
        hotel->store.run("update master_base set grp_accnt = ? where id = ?", {group, room});
        const auto departure = [&] {
            const auto bill = texts(group, "207");
            return bill.value(bill.indexOf("离店 Departure") + 1);
        };
        QCOMPARE(departure(), QDate::currentDate().toString(Qt::ISODate));
        QVERIFY(texts(group, "207").contains("迷你吧 Minibar"));
        hotel->store.run("update account set close_flag = 'C' where accnt = ? and ta_code = '2020'", {room});
        QVERIFY2(!texts(group, "207").contains("迷你吧 Minibar"), "it was reversed");
        hotel->store.run("update master_base set sta = 'I' where id = ?", {room});
        QVERIFY(departure() > QDate::currentDate().toString(Qt::ISODate));
    }

    void aCorrectedBillIsReadInBothLanguages()
    {
        const auto line = [](const char *text) { return QVariantMap{{"code", "1000"}, {"text", text}, {"charge", 1}}; };
        const auto head =
            ask(BillFacadeService::saveBillEdition, QVariantMap(), QVariantList{line("房费"), line("Room of Mr Li")});
        const auto bill = texts(10002, "205", "checkOutBillEdit", "a.head_id = " + head);
        QVERIFY(bill.contains("房费 Room Charge"));
        QVERIFY(bill.contains("Room of Mr Li"));
    }
};

QTEST_GUILESS_MAIN(PapersTest)
#include "bills.moc"
