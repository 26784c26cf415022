#include "ui/dates/rp_date_pad.h"
#include "ui/theme/theme.h"

#include <QTest>

class PricePadTest : public QObject
{
    Q_OBJECT

private Q_SLOTS:
    void calendarShowsPricesOfWholeWeeks()
    {
        RPDatePad pad;
        const auto *grid = pad.findChild<CalendarOrClockGrid *>();
        const auto cellOfDay = [&](int month, int day) {
            for (const auto &cell : grid->cells())
                if (cell.date == QDate(2024, month, day))
                    return cell;
            return CalendarOrClockCell();
        };
        const auto createDayPrice = [](int month, int day, const QString &price, bool isPreview = false) {
            return RPVo{QDateTime(QDate(2024, month, day), QTime(13, 0)), price, isPreview, "0x0000FF"};
        };
        pad.setVisibleDays(QDate(2024, 1, 3), 90); // from a Wednesday to a Monday
        pad.addPriceToDatePad({createDayPrice(1, 2, "1"), createDayPrice(1, 3, "2"), createDayPrice(1, 3, "3"),
                               createDayPrice(4, 6, "4", true)});
        QCOMPARE(pad.actualDays(), 95);
        QCOMPARE(grid->cells().size(), 98);
        QVERIFY(!cellOfDay(1, 2).enabled && cellOfDay(1, 2).secondLineText.isEmpty());
        QCOMPARE(cellOfDay(1, 3).secondLineText, "3");
        QCOMPARE(cellOfDay(1, 3).secondLineColour, QColor(Qt::blue));
        QCOMPARE(cellOfDay(4, 6).secondLineText, "4");
        QCOMPARE(cellOfDay(4, 6).secondLineColour, Theme::colour(Theme::Error));
        pad.setVisibleDays(QDate(2024, 1, 7), 7); // Sunday to Saturday
        QCOMPARE(pad.actualDays(), 7);
        pad.setVisibleDays(QDate(2024, 1, 3), 1);
        QCOMPARE(cellOfDay(1, 3).secondLineText, "3");
        pad.setVisibleDays(QDate(2024, 2, 3), 1);
        QVERIFY(cellOfDay(2, 1).bold && !cellOfDay(2, 1).enabled); // the cell also shows the name of the month
    }

    void calendarShowsProvidedPrices()
    {
        DatePad month;
        const auto *grid = month.findChild<CalendarOrClockGrid *>();
        const int narrow = grid->sizeHint().width();
        month.setDayTexts({{QDate(2024, 5, 10), {"1000/2000"}}, {QDate(2024, 6, 1), {"3"}}});
        const auto shownPrices = [&] {
            QString prices;
            for (const auto &cell : grid->cells())
                prices += cell.secondLineText;
            return prices;
        };
        month.setDisplayedMonth(QDate(2024, 5, 1));
        QCOMPARE(shownPrices(), "1000/2000"); // without the price of June
        QVERIFY(grid->sizeHint().width() > narrow);
        month.moveByMonths(1);
        QCOMPARE(shownPrices(), "3");
    }
};

QTEST_MAIN(PricePadTest)
#include "price_pad.moc"
