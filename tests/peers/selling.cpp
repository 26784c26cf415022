#include "open_hotel.h"

#include "hotel/reservation/reservation.h"
#include "hotel/room/room.h"
#include "hotel/sales/market_activity.h"
#include "hotel/sales/market_activity_service.h"
#include "hotel/sales/messaging_sales_service.h"
#include "hotel/stay/stay.h"
#include "hotel/stay/stay_service.h"

#include <QTemporaryDir>

// What was closed is closed in every way in, and open again as soon as somebody says so.
class SellingTest : public QObject
{
    Q_OBJECT

    QTemporaryDir folder;
    std::unique_ptr<PracticeHotel> hotel;

    // What the hotel says to a night in a standard king from the tenth day on.
    QString reserve(const QString &channel, const QString &activity = "", int nights = 2)
    {
        FMasterDto stay;
        auto &base = stay.masterBase;
        base.sta = "R";
        base.rsvClass = "F";
        base.channel = channel;
        base.mktactCode = activity;
        base.rmnum = 1;
        RsvSrc block;
        block.rmtype = "SK";
        block.ratecode = "RACK";
        block.rmnum = 1;
        base.arr = block.rsvArrDate = hotel->businessDate().addDays(10);
        base.dep = block.rsvDepDate = base.arr.addDays(nights);
        stay.rsvSrcList = {block};
        ask(FMasterFacadeService::saveReserve, HotelIds(), stay, QString("F"));
        return refusal;
    }

private Q_SLOTS:
    void initTestCase() { QVERIFY(hotel = openHotel(folder.path())); }

    void anOnlineChannelIsClosed()
    {
        const auto set = [&](const QString &isClosed) {
            QList<RoomDailyDto> rules;
            for (const auto *product : {"SKA", "SKB", "SKC", "SKD"})
                for (int day = 1; day <= 7; ++day) {
                    RoomDailyDto rule;
                    rule.productCode = product;
                    rule.weekDay = QString::number(day);
                    rule.isCloseFlag = isClosed;
                    rule.beginDate = hotel->businessDate();
                    rule.endDate = rule.beginDate.addDays(30);
                    rules << rule;
                }
            ask(WechatRmsumFacade::updateRmsta, QString("OTA"), QString("ROOM"), rules);
        };
        QCOMPARE(reserve("OTA"), "");
        set("T");
        QVERIFY(reserve("OTA").contains("SK"));
        QCOMPARE(reserve("PHO"), "");
        set("F");
        QCOMPARE(reserve("OTA"), "");
    }

    void anActivityHasItsRooms()
    {
        MarketActivityHotelLimit quota;
        quota.activityCode = "LONGER";
        quota.activityBeginDatetime = hotel->businessDate();
        quota.activityEndDatetime = quota.activityBeginDatetime.addDays(30);
        quota.rmtypes = "SK,ST";
        const auto set = [&](const QString &rooms, const QString &isOpen) {
            auto row = QVariant::fromValue(quota);
            for (int day = 0; day < 7; ++day) {
                setValue(row, "w" + QByteArray::number(day) + "Num", rooms);
                setValue(row, "w" + QByteArray::number(day) + "Open", isOpen);
            }
            ask(MarketActivityFacadeService::saveOrUpdateHotelLimits, QList{row.value<MarketActivityHotelLimit>()},
                QVariant(), QVariant());
        };
        QVERIFY(!reserve("PHO", "LONGER", 1).isEmpty()); // two nights at least
        QVERIFY(!reserve("PHO", "LAKE").isEmpty());      // the hotel hasn't signed up
        set("1", "T");
        QCOMPARE(reserve("PHO", "LONGER"), "");
        QVERIFY(!reserve("PHO", "LONGER").isEmpty());
        set("9", "F");
        QVERIFY(!reserve("PHO", "LONGER").isEmpty());
        set("9", "T");
        QCOMPARE(reserve("PHO", "LONGER"), "");
    }
};

QTEST_GUILESS_MAIN(SellingTest)
#include "selling.moc"
