#include "hotel/price/price_chart_data.h"
#include "hotel/price/price_setting.h"
#include "hotel/price/price_sheet.h"
#include "hotel/price/rate_adjustment.h"
#include "hotel/rate/pending_replies.h"
#include "hotel/system/price_sync_status.h"

#include <QTest>

static QDateTime dayInMarch(int day, int hour = 0) { return QDateTime(QDate(2024, 3, day), QTime(hour, 0)); }

class PricesTest : public QObject
{
    Q_OBJECT

    // Returns prices for the period from Friday the 1st to Sunday the 3rd. Monday has one, too, but it isn't in the
    // period.
    static WeekdayPriceChange createWeekendPrices()
    {
        WeekdayPriceChange prices{"DBL,TWN", dayInMarch(1), dayInMarch(3), {}};
        prices.prices[5] = prices.prices[6] = "388.00";
        prices.prices[1] = "288.00";
        return prices;
    }

private Q_SLOTS:
    void pricesAreSetByWeekday()
    {
        CodeRatecode ratecode;
        ratecode.code = "WEEKEND";
        ratecode.market = "FIT";
        const auto request = createWeekendPrices().toRequest(ratecode);
        QCOMPARE(request.ratecode, "WEEKEND");
        QCOMPARE(request.market, "FIT");
        QCOMPARE(request.rmtypes, "DBL,TWN");
        QStringList days;
        for (const auto &detail : request.sDetails)
            days += detail.week + '=' + detail.rate1;
        QCOMPARE(days.join(' '), "1=288.00 5=388.00 6=388.00");
    }

    void previewReplacesPricesOfItsDays()
    {
        QString shownPrices;
        for (const auto &day :
             createWeekendPrices().preview({{dayInMarch(1, 12), "300"}, {dayInMarch(3), "310"}}, dayInMarch(1), 4))
            shownPrices += day.price + (day.isPreview ? "! " : " ");
        QCOMPARE(shownPrices, "388.00! 388.00! 310  ");
    }

    // The period is from Friday to Sunday. A price of zero on Tuesday doesn't matter, but one on Sunday does.
    void zeroPriceOutsidePeriodIsIgnored()
    {
        auto prices = createWeekendPrices();
        prices.prices[2] = "0.00";
        QVERIFY(!hasZeroOnAnyWeekday(prices.prices, prices.begin, prices.end));
        prices.prices[0] = "0.00";
        QVERIFY(hasZeroOnAnyWeekday(prices.prices, prices.begin, prices.end));
    }

    void rateCodeIsValidOnFirstAndLastDay()
    {
        CodeRatecode ratecode;
        QVERIFY(isRatecodeValidOn(ratecode, dayInMarch(1)));
        ratecode.dateBegin = dayInMarch(1, 15);
        ratecode.dateEnd = dayInMarch(3);
        QString validity;
        for (const auto &date : {dayInMarch(1).addDays(-1), dayInMarch(1), dayInMarch(3, 15), dayInMarch(4)})
            validity += isRatecodeValidOn(ratecode, date) ? 'y' : 'n';
        QCOMPARE(validity, "nyyn");
    }

    void firstWeekdayIncludesStartDate()
    {
        QCOMPARE(findFirstDateWithWeekday(dayInMarch(1), 4), dayInMarch(7));
        QCOMPARE(findFirstDateWithWeekday(dayInMarch(1), 5), dayInMarch(1));
    }

    // Prices are typed per day but saved per weekday. One request covers several weeks or room types with equal prices.
    void equalPricesAreSavedInOneRequest()
    {
        const QDate friday(2024, 3, 1);
        PriceSheet sheet(friday, 28, {"DBL", "TWN", "SUI"});
        CodeRatecodeDetail existing;
        existing.rmtype = "TWN";
        existing.date = dayInMarch(2);
        existing.rate1 = 400;
        sheet.load({existing});
        for (int i = 0; i < 28; ++i)
            if (i % 7 < 2) // Friday and Saturday
                for (int rmtype = 0; rmtype < 2; ++rmtype)
                    sheet.setPrice(i, rmtype, 388);
        sheet.setPrice(1, 1, 400); // the price that it already has
        sheet.setPrice(12, 2, 999);
        const auto requestTexts = [&] {
            QStringList texts;
            for (const auto &request : sheet.buildSaveRequests({})) {
                QString days;
                for (const auto &detail : request.sDetails)
                    days += ' ' + detail.week + '=' + detail.rate1;
                texts += request.rmtypes + ' ' + request.dateBegin.toString("MMdd-") +
                         request.dateEnd.toString("MMdd") + days;
            }
            return texts;
        };
        // On Saturday the 2nd, TWN keeps its price of 400, so its first week needs a request of its own.
        QCOMPARE(requestTexts(), QStringList({"DBL 0301-0323 5=388.00 6=388.00", "TWN 0301-0308 5=388.00",
                                              "TWN 0309-0323 5=388.00 6=388.00", "SUI 0313-0313 3=999.00"}));
        for (const auto &request : sheet.buildSaveRequests({}))
            sheet.markSaved(request);
        QVERIFY(!sheet.hasPriceChange());
        QCOMPARE(sheet.price(0, 0), Money(388));
        QCOMPARE(sheet.price(1, 1), Money(400));
        QVERIFY(!sheet.price(2, 0).hasValue());
    }

    void lateReplyDoesNotChangeSheetOfOtherRoomTypes()
    {
        const QDate friday(2024, 3, 1);
        PriceSheet sentSheet(friday, 1, {"DBL"});
        sentSheet.setPrice(0, 0, 388);
        PriceSheet laterSheet(friday, 1, {"SUI"});
        laterSheet.markSaved(sentSheet.buildSaveRequests({}).first());
        QVERIFY(!laterSheet.price(0, 0).hasValue());
    }

    void priceChangedByColleagueCausesConflict()
    {
        const auto createPriceSheet = [](const Money &friday, const Money &saturday) {
            QList<CodeRatecodeDetail> prices(2);
            for (int i = 0; i < 2; ++i) {
                prices[i].rmtype = "DBL";
                prices[i].date = dayInMarch(1 + i);
                prices[i].rate1 = i ? saturday : friday;
            }
            PriceSheet sheet(QDate(2024, 3, 1), 2, {"DBL"});
            sheet.load(prices);
            return sheet;
        };
        auto editedSheet = createPriceSheet(300, 300);
        editedSheet.setPrice(0, 0, 320);
        QVERIFY(!editedSheet.hasConflict(0, 0, createPriceSheet(300, 500)));
        QVERIFY(!editedSheet.hasConflict(0, 0, createPriceSheet(320, 300)));
        const auto serverSheet = createPriceSheet(600, 500);
        QVERIFY(editedSheet.hasConflict(0, 0, serverSheet));
        editedSheet.acceptServerPrices(serverSheet);
        QVERIFY(!editedSheet.hasPriceChange());
        QCOMPARE(editedSheet.price(0, 0), Money(600));
        QCOMPARE(editedSheet.price(1, 0), Money(500));
    }

    void adjustmentsAreSummarized()
    {
        CodeRatecodeDetailAdjustDto row;
        row.hotelDescript = "West Lake";
        row.setWeekdayAdjustment(0, "-", "5.50");
        row.setWeekdayAdjustment(6, "set", "200.00");
        QCOMPARE(row.w0 + row.w0Value, "-5.50");
        QCOMPARE(row.w6Value, "200.00");
        const auto adjustment = CodeRatecodeDetailAdjustDto::getCodeRatecodeDetailAdjust(QVariant::fromValue(row));
        QCOMPARE(adjustment.weekdayAdjustmentText(0), "-5.5");
        QCOMPARE(adjustment.weekdayAdjustmentText(6), "set200");
        QCOMPARE(adjustment.weekdayAdjustmentText(1), "");
        QVERIFY(adjustment.w1.isNull());
        QVERIFY(isRatecodePriceAdjustable(QVariantMap{{"code", "BAR"}}));
        QVERIFY(!isRatecodePriceAdjustable(QVariantMap{{"parentCode", "BAR"}}));
    }

    void chartHasLineForEachSeries()
    {
        const auto chart =
            PriceChartData::fromRows({QVariantMap{{"date", "2024-03-02"}, {"BAR", 1234567.0}, {"BARRem", 12}},
                                      QVariantMap{{"date", "2024-03-01"}, {"WEB", 260.5}}});
        QCOMPARE(chart.seriesNames, QStringList({"WEB", "BAR"}));
        QCOMPARE(PriceChartData::tooltip(chart.dailyRows.last(), "BAR"), "2024-03-02BAR:1234567/12");
        QCOMPARE(PriceChartData::tooltip(chart.dailyRows.first(), "WEB"), "2024-03-01WEB:260.5");
    }

    void saveWaitsForReplyAfterChangeOfRecord()
    {
        PendingReplies replies;
        const auto replyThatOpensOtherRecord = replies.add([&replies](int) { replies.reset(); });
        replyThatOpensOtherRecord(0);
        const auto replyForOtherRecord = replies.add([](int) {});
        QVERIFY(!replies.isEmpty());
        replyForOtherRecord(0);
        QVERIFY(replies.isEmpty());
    }

    void stalledSyncIsReported()
    {
        for (const auto &[progress, finalPhase] :
             {std::pair("0.5", PriceSyncStatus::Stalled), {"1.0", PriceSyncStatus::Done}}) {
            PriceSyncStatus status;
            const auto answer = QString(progress) + ",17,rates,of today";
            QList<PriceSyncStatus::Phase> phases;
            for (int i = 0; i < 4; ++i) {
                status.updateFromReply(answer);
                phases += status.phase;
            }
            QCOMPARE(phases, QList({PriceSyncStatus::Running, PriceSyncStatus::ProgressUnchanged,
                                    PriceSyncStatus::ProgressUnchanged, finalPhase}));
            QCOMPARE(status.text, "rates");
            status.setPhaseUnknown();
            status.updateFromReply(answer);
            QCOMPARE(status.phase, finalPhase);
            status.updateFromReply("0.5,18,prices");
            QCOMPARE(status.phase, PriceSyncStatus::Running);
        }
    }
};

QTEST_GUILESS_MAIN(PricesTest)
#include "prices.moc"
