#pragma once

#include "hotel/price/price_chart_data.h"
#include "screens/prices/days/price_screen_view.h"

class DateField;
class QPainter;
class QRadioButton;

// Shows several price series over a number of days. The legend contains the prices of the day under the mouse
// pointer.
class LineChart : public QWidget
{
    Q_OBJECT

public:
    LineChart();
    void setChartData(const PriceChartData &chart);

protected:
    void paintEvent(QPaintEvent *event) override;
    void mouseMoveEvent(QMouseEvent *event) override;
    void leaveEvent(QEvent *event) override;

private:
    QRectF plotRectangle() const;
    double xForDay(qsizetype dayIndex) const;
    double yForPrice(double price) const;
    int findDayNearestTo(double x) const;
    QString tooltipOfSeriesNear(double y, int dayIndex) const;
    void highlightDay(int dayIndex);
    void drawPriceGrid(QPainter &painter) const;
    void drawDates(QPainter &painter) const;
    void drawHighlightedDate(QPainter &painter) const;
    void drawSeries(QPainter &painter, qsizetype series) const;
    void drawLegendEntry(QPainter &painter, qsizetype series) const;

    PriceChartData chartData;
    double minPrice = 0, maxPrice = 1;
    int highlightedDayIndex = -1; // the day under the pointer; -1 if there is none
};

// Shows how the average prices develop over a period that the user selects.
class ListRatecodeChart : public PriceScreenView
{
    Q_OBJECT

public:
    ListRatecodeChart();
    void opened() override { clearStep(); }

private:
    void clearStep(); // resets the date fields
    void query();     // fetches and shows the prices

    DateField *startDate, *endDate;
    QRadioButton *typeTI; // shows an average for each room type, instead of one for all
    LineChart *lc;        // the line chart
    StaleReplyFilter latestChartRequest;
};
