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
    FMasterDto stay;
    QString reserve(const QString &channel, const QString &activity = "", int nights = 2)
    {
        stay = {};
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
        stay = ask(FMasterFacadeService::saveReserve, HotelIds(), stay, QString("F"));
        return refusal;
    }
    QString leaveOn(int night)
    {
        auto changed = stay;
        changed.masterBase.dep = changed.rsvSrcList[0].rsvDepDate = stay.masterBase.arr.addDays(night);
        ask(FMasterFacadeService::updateReserve, HotelIds(), changed, QString("F"));
        return refusal;
    }
    // Each product of the standard king, on all days or on those after some.
    void setOnline(const QString &isClosed, const QString &rooms = {}, int from = 0)
    {
        QList<RoomDailyDto> rules;
        for (const auto *product : {"SKA", "SKB", "SKC", "SKD"})
            for (int day = 1; day <= 7; ++day) {
                RoomDailyDto rule;
                rule.productCode = product;
                rule.weekDay = QString::number(day);
                rule.isCloseFlag = isClosed;
                rule.saleNum = rooms;
                rule.beginDate = hotel->businessDate().addDays(from);
                rule.endDate = hotel->businessDate().addDays(30);
                rules << rule;
            }
        ask(WechatRmsumFacade::updateRmsta, QString("OTA"), QString("ROOM"), rules);
    }

private Q_SLOTS:
    void initTestCase() { QVERIFY(hotel = openHotel(folder.path())); }

    void anOnlineChannelIsClosed()
    {
        QCOMPARE(reserve("OTA"), "");
        setOnline("T");
        QVERIFY(reserve("OTA").contains("SK"));
        QCOMPARE(reserve("PHO"), "");
        setOnline("F");
        QCOMPARE(reserve("OTA"), "");
        setOnline({}, "2");
        QVERIFY(reserve("OTA").contains("SK")); // two are sold
        setOnline({}, "9");
    }

    void aStayGrowsOnlyIntoOpenNights()
    {
        QCOMPARE(reserve("OTA"), "");
        setOnline("T", {}, 12);
        QVERIFY(leaveOn(3).contains("SK"));
        setOnline("T");
        setOnline("F", {}, 12);
        QCOMPARE(leaveOn(3), ""); // the nights before are sold already
        const auto id = stay.masterBase.id;
        ask(FMasterFacadeService::cancelResrv, HotelIds(), id, QString(), QString(), QString("F"));
        ask(FMasterFacadeService::recoverResrv, HotelIds(), id, QString("F"));
        QVERIFY(refusal.contains("SK"));
        setOnline("F");
        ask(FMasterFacadeService::recoverResrv, HotelIds(), id, QString("F"));
        QCOMPARE(refusal, "");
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
