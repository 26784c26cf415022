#include "base/rows.h"
#include "hotel/sales/activity_quota.h"
#include "hotel/sales/allotment.h"
#include "hotel/sales/budget_tables.h"
#include "hotel/sales/online_product.h"

#include <QtTest>

class SellingTest : public QObject
{
    Q_OBJECT

private Q_SLOTS:
    void quotaPercentagesAreRoundedToRooms_data()
    {
        QTest::addColumn<int>("rooms");
        QTest::addColumn<QString>("lowest");
        QTest::addColumn<QString>("highest");
        QTest::addColumn<QList<int>>("allowed");
        QTest::addColumn<QList<int>>("refused");
        const auto row = [](int rooms, const char *lowest, const char *highest, const QList<int> &allowed,
                            const QList<int> &refused) {
            QTest::addRow("%d of %s to %s", rooms, lowest, highest) << rooms << lowest << highest << allowed << refused;
        };
        row(35, "0.3", "0.5", {0, 10, 17}, {9, 18});
        row(100, "0.1", "0.29", {10, 29}, {30});
        row(57, "0.1", "", {0}, {1, 5});
    }
    void quotaPercentagesAreRoundedToRooms()
    {
        QFETCH(int, rooms);
        QFETCH(QString, lowest);
        QFETCH(QString, highest);
        QFETCH(QList<int>, allowed);
        QFETCH(QList<int>, refused);
        MarketActivity activity;
        activity.hotelLowerLimitPer = lowest;
        activity.hotelUpperLimitPer = highest;
        const auto bounds = RoomQuotaLimits::forActivity(rooms, activity);
        for (const int quota : allowed)
            QVERIFY2(bounds.contains(quota), qPrintable(QString::number(quota)));
        for (const int quota : refused)
            QVERIFY2(!bounds.contains(quota), qPrintable(QString::number(quota)));
    }

    void quotaDayIsParsed()
    {
        const auto text = QuotaDay{12, 3, false}.toServerText();
        QCOMPARE(text.indexOf(u'T'), 53);
        const auto day = QuotaDay::parseServerText(text);
        QVERIFY(day && day->soldAndTotalText() == "3/12" && !day->isOpen);
        const auto quotaWithTextColumns = QuotaDay::parseServerText(QString("12|3|OPEN").leftJustified(53) + 'T');
        QVERIFY(quotaWithTextColumns && quotaWithTextColumns->soldAndTotalText() == "?" &&
                quotaWithTextColumns->isOpen);
        QVERIFY(!QuotaDay::parseServerText(text.left(53)));
        QVERIFY(!QuotaDay::parseServerText({}));
    }

    void datesAreParsedOrRejected()
    {
        QCOMPARE(parseQuotaDates("2026-5-1 | 2026/05/04"), (QList<QDate>{{2026, 5, 1}, {2026, 5, 4}}));
        for (const auto *wrong : {"", "2026-05-01|", "tomorrow"})
            QVERIFY2(!parseQuotaDates(wrong), wrong);
    }

    void savedQuotaIsShownAsTyped()
    {
        const QuotaFormData typed{
            "SK",
            {{{2026, 5, 1}, {2026, 5, 1}}, {{2026, 5, 4}, {2026, 5, 4}}},
            {{"w1", "*|0.9"}, {"w1Num", 8}, {"w1Open", "T"}, {"w2", ""}, {"w2Num", 0}, {"w5", ""}, {"w5Num", {}}}};
        const auto quotas = toRecords<MarketActivityCodegroupLimit>(typed.toRecords("beginDatetime", "endDatetime"));
        QCOMPARE(quotas.size(), 2);
        QCOMPARE(quotas[1].beginDatetime.date(), QDate(2026, 5, 4));
        QVERIFY(quotas[0].w1Num == "8" && quotas[0].w5Num.isNull());
        const auto quotaOfHotel =
            toRecord<MarketActivityHotelLimit>(typed.toRecords("activityBeginDatetime", "activityEndDatetime")[0]);
        QVERIFY(!quotaOfHotel.w2.isNull() && !quotaOfHotel.w2Value.isNull() && quotaOfHotel.w5.isNull());
        const auto quota = QVariant::fromValue(quotaOfHotel);
        QCOMPARE(QuotaFormData::weekdayValuesFromQuota(quota)["w1"], "*|0.9");
        QVERIFY(quotaTextForWeekday(quota, 1).startsWith("*0.9\n") && quotaTextForWeekday(quota, 5).isEmpty());
        QVERIFY(QuotaFormData({"SK", typed.periods, {}}).toRecords("beginDatetime", "endDatetime").isEmpty());
    }

    void activityGroupsKeepPositionOfFirstActivity()
    {
        const auto createActivity = [](const char *code, const char *group, int begin = 1, int end = 2) {
            return QVariant(QVariantMap{{"code", code},
                                        {"codeGroup", group},
                                        {"hotelUpperLimitPer", code},
                                        {"beginDatetime", QDate(2026, begin, 1).startOfDay()},
                                        {"endDatetime", QDate(2026, end, 1).startOfDay()}});
        };
        QStringList found;
        const auto tree = groupPromotionsIntoTree({createActivity("A", "G1", 3, 4), createActivity("B", ""),
                                                   createActivity("C", "G1", 2, 5), createActivity("D", "G2")});
        QCOMPARE(value(tree[0], "beginDatetime").toDate().month(), 2);
        QCOMPARE(value(tree[0], "endDatetime").toDate().month(), 5);
        for (const auto &row : tree) {
            QStringList children;
            for (const auto &child : value(row, "children").toList())
                children << value(child, "code").toString();
            found << value(row, "codeGroup").toString() + ' ' + value(row, "hotelUpperLimitPer").toString() + ':' +
                         children.join(',');
        }
        QCOMPARE(found, QStringList({"G1 A:A,C", " B:", "G2 D:D"}));
    }

    void allotmentsAreListedPerRoomTypeAndRateCode()
    {
        const auto rmtype = [](const char *code, const char *rmclass) {
            return QVariantMap{{"rmtype", code}, {"rmclass", rmclass}};
        };
        const auto ratecode = [](const char *code, const char *category) {
            return QVariantMap{{"code", code}, {"category", category}};
        };
        const Allotment allotment{{{"channel", "OTA"}, {"mon", 3}, {"sun", 0}},
                                  {rmtype("SK", "N"), rmtype("SU", "S")},
                                  {ratecode("RACK", "R"), ratecode("CORP", "C")}};
        QStringList pairs;
        for (const auto &record : allotment.recordsPerRoomTypeAndRatecode())
            pairs << QStringList{record.rmtype,           record.rmclass, record.ratecode,
                                 record.ratecodeCategory, record.mon,     record.sun}
                         .join(' ');
        QCOMPARE(pairs, QStringList({"SK N RACK R 3 0", "SK N CORP C 3 0", "SU S RACK R 3 0", "SU S CORP C 3 0"}));
    }

    void budgetPeriodsAreParsed()
    {
        QCOMPARE(periodOfBudgetColumn("2026", "value3"), "202603");
        QCOMPARE(periodOfBudgetColumn(dailyBudgetSheetName({2026, 3, 1}, "custom X 1"), "value5"), "20260305");
    }

    void onlineProductsShowTheirChannels()
    {
        MetaOtaDto channel;
        channel.ota = "A";
        channel.name = "Channel A";
        const QVariantMap product{{"ota", "A"}, {"otasText", "A,B,A"}, {"payMethod", "PM1"}, {"roomType", "SK"}};
        QCOMPARE(salesChannelNamesOfProduct(product, {channel}), "Channel A,B");
        CodeRuleDto ruleOfOtherChannel;
        ruleOfOtherChannel.type = "PM";
        ruleOfOtherChannel.ota = "B";
        ruleOfOtherChannel.code = "PM1";
        QCOMPARE(payMethodName(product, {ruleOfOtherChannel}), "PM1");

        QStringList texts;
        for (const auto &day :
             createAvailabilityCalendarEntries({QVariantMap{{"saleNum", 5}}, QVariantMap{{"isCloseFlag", "T"}}}))
            texts << day.price + ' ' + day.priceColor;
        QCOMPARE(texts, QStringList({"5/ ", " 0xFF0000"}));

        const auto rules = weekdayAvailabilityRecordsToSave(product, {}, {}, false, {{"1", 4}, {"3", 0}});
        QCOMPARE(rules.size(), 2);
        QCOMPARE(rules[0].weekDay, "2"); // the server counts from 1, which is Sunday
        QCOMPARE(rules[0].saleNum, "4");
        QCOMPARE(rules[0].changeType, "D");
        QCOMPARE(rules[1].weekDay, "4");
        QCOMPARE(rules[1].setNum, "0");
        const auto closed = weekdayAvailabilityRecordsToSave(product, {}, {}, true, {{"0", "T"}});
        QVERIFY(closed[0].isCloseFlag == "T" && closed[0].saleNum.isNull());
    }

    void openingAClosedDayIsDetected()
    {
        const QVariantMap closedSunday{{"rsvDate", QDate(2026, 3, 1).startOfDay()}, {"isCloseFlag", "T"}};
        const QVariantMap openMonday{{"rsvDate", QDate(2026, 3, 2).startOfDay()}, {"isCloseFlag", "F"}};
        QVERIFY(wouldResumeStoppedRoomSales({openMonday, closedSunday}, {{"0", "F"}}));
        QVERIFY(!wouldResumeStoppedRoomSales({openMonday, closedSunday}, {{"0", "T"}, {"1", "F"}}));
    }
};

QTEST_GUILESS_MAIN(SellingTest)
#include "selling.moc"
