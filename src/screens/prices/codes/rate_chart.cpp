#include "screens/prices/codes/rate_chart.h"

#include "base/date_utils.h"
#include "hotel/rate/rate_service.h"
#include "ui/dates/date_field.h"
#include "ui/forms/layout.h"
#include "ui/theme/theme.h"

#include <QMouseEvent>
#include <QPainter>
#include <QPainterPath>
#include <QRadioButton>
#include <QToolTip>

namespace {

constexpr int legendColumns = 4, legendRowHeight = 20;

QColor chartSeriesColour(qsizetype series)
{
    static constexpr QRgb colours[] = {0x2F92E7, 0xE74E8F, 0x5E9A3A, 0xB07800, 0x7A5AE5, 0x008C8C, 0xC62828, 0x566271};
    return QColor::fromRgb(colours[size_t(series) % std::size(colours)]);
}

std::optional<double> chartSeriesPriceOnDay(const QVariant &row, const QString &series)
{
    const auto price = row.toMap().value(series);
    return price.isNull() ? std::nullopt : std::optional(price.toDouble());
}

// The server sends dates as "2026-12-24".
QString dateWithoutYear(const QVariant &row) { return value(row, "date").toString().mid(5); }

int dateLabelWidth(const QFontMetrics &metrics) { return metrics.horizontalAdvance("00-00") + Theme::size(10); }

// Returns the price difference between two grid lines: 1, 2 or 5 times a power of ten. There are at most five such
// steps in the range.
double gridLineStepForRange(double range)
{
    // The largest power of ten that fits into the range at least four times. For a range of 60, this is 10, and the
    // loop selects 20.
    const double smallestStep = std::pow(10, std::floor(std::log10(std::max(range, 1.) / 4)));
    for (const int factor : {1, 2, 5}) {
        const double step = factor * smallestStep;
        if (range / step <= 5)
            return step;
    }
    return 10 * smallestStep;
}

} // namespace

LineChart::LineChart()
{
    setMouseTracking(true);
    setMinimumHeight(Theme::size(200));
}

void LineChart::setChartData(const PriceChartData &newChart)
{
    chartData = newChart;
    highlightedDayIndex = -1;
    std::optional<double> lowest, highest;
    for (const auto &row : std::as_const(chartData.dailyRows))
        for (const auto &series : std::as_const(chartData.seriesNames))
            if (const auto price = chartSeriesPriceOnDay(row, series)) {
                lowest = std::min(*price, lowest.value_or(*price));
                highest = std::max(*price, highest.value_or(*price));
            }
    const double lowestPrice = lowest.value_or(0), highestPrice = highest.value_or(1); // 0 and 1 if there are no prices
    const double gridStep = gridLineStepForRange(highestPrice - lowestPrice);
    minPrice = std::floor(lowestPrice / gridStep) * gridStep;
    maxPrice = std::max(minPrice + gridStep, std::ceil(highestPrice / gridStep) * gridStep);
    update();
}

QRectF LineChart::plotRectangle() const
{
    const int legendRows = (int(chartData.seriesNames.size()) + legendColumns - 1) / legendColumns; // rounded up
    const int spaceForPrices = Theme::size(48), spaceForDates = Theme::size(28);
    const int spaceForLegend = Theme::size(12 + legendRowHeight * legendRows);
    return QRectF(rect()).adjusted(spaceForPrices, spaceForLegend, -Theme::size(16), -spaceForDates);
}

double LineChart::xForDay(qsizetype dayIndex) const
{
    const auto area = plotRectangle();
    const auto lastDayIndex = chartData.dailyRows.size() - 1;
    return lastDayIndex < 1 ? area.center().x() : area.left() + area.width() * double(dayIndex) / double(lastDayIndex);
}

double LineChart::yForPrice(double price) const
{
    const auto area = plotRectangle();
    return area.bottom() - area.height() * (price - minPrice) / (maxPrice - minPrice);
}

void LineChart::paintEvent(QPaintEvent *)
{
    if (chartData.dailyRows.isEmpty())
        return;
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setFont(Theme::font(Theme::Secondary));
    drawPriceGrid(painter);
    drawDates(painter);
    for (qsizetype series = 0; series < chartData.seriesNames.size(); ++series) {
        drawSeries(painter, series);
        drawLegendEntry(painter, series);
    }
}

void LineChart::drawPriceGrid(QPainter &painter) const
{
    const auto area = plotRectangle();
    const int textHeight = painter.fontMetrics().height();
    // The rounded range can need larger steps. Then there may be no line at `maxPrice`.
    const double step = gridLineStepForRange(maxPrice - minPrice);
    painter.setPen(Theme::colour(Theme::TextMuted));
    for (double price = minPrice; price <= maxPrice; price += step) {
        painter.fillRect(QRectF(area.left(), yForPrice(price), area.width(), 1), Theme::colour(Theme::Line));
        painter.drawText(QRectF(0, yForPrice(price) - textHeight / 2., area.left() - Theme::size(6), textHeight),
                         Qt::AlignRight | Qt::AlignVCenter, Num(price).toString());
    }
}

void LineChart::drawDates(QPainter &painter) const
{
    const auto area = plotRectangle();
    const int labelWidth = dateLabelWidth(painter.fontMetrics()), labelHeight = painter.fontMetrics().height();
    // If there isn't enough space for all dates, only every second or third one is shown, and so on.
    const double widthOfAllLabels = double(chartData.dailyRows.size() * labelWidth);
    const auto labelInterval = std::max<qsizetype>(1, qsizetype(std::ceil(widthOfAllLabels / area.width())));
    painter.setPen(Theme::colour(Theme::TextMuted));
    for (qsizetype dayIndex = 0; dayIndex < chartData.dailyRows.size(); dayIndex += labelInterval) {
        const QRectF labelArea(xForDay(dayIndex) - labelWidth / 2., area.bottom() + Theme::size(6), labelWidth,
                               labelHeight);
        painter.drawText(labelArea, Qt::AlignCenter, dateWithoutYear(chartData.dailyRows[dayIndex]));
    }
    if (highlightedDayIndex >= 0)
        drawHighlightedDate(painter);
}

void LineChart::drawHighlightedDate(QPainter &painter) const
{
    const auto area = plotRectangle();
    const double x = xForDay(highlightedDayIndex);
    const int labelWidth = dateLabelWidth(painter.fontMetrics()), labelHeight = painter.fontMetrics().height();
    const QRectF labelArea(x - labelWidth / 2., area.bottom() + Theme::size(4), labelWidth,
                           labelHeight + Theme::size(4));
    painter.fillRect(QRectF(x, area.top(), 1, area.height()), Theme::colour(Theme::Accent));
    painter.fillRect(labelArea, Theme::colour(Theme::Accent));
    painter.setPen(Theme::colour(Theme::OnAccent));
    painter.drawText(labelArea, Qt::AlignCenter, dateWithoutYear(chartData.dailyRows[highlightedDayIndex]));
}

void LineChart::drawSeries(QPainter &painter, qsizetype series) const
{
    QPainterPath seriesLine;
    bool isLineInterrupted = true;
    painter.setPen(Qt::NoPen);
    painter.setBrush(chartSeriesColour(series));
    for (qsizetype dayIndex = 0; dayIndex < chartData.dailyRows.size(); ++dayIndex) {
        const auto price = chartSeriesPriceOnDay(chartData.dailyRows[dayIndex], chartData.seriesNames[series]);
        if (!price) {
            isLineInterrupted = true;
            continue;
        }
        const QPointF point(xForDay(dayIndex), yForPrice(*price));
        if (isLineInterrupted)
            seriesLine.moveTo(point);
        else
            seriesLine.lineTo(point);
        isLineInterrupted = false;
        const double radius = Theme::size(dayIndex == highlightedDayIndex ? 4 : 2);
        painter.drawEllipse(point, radius, radius);
    }
    painter.setBrush(Qt::NoBrush);
    painter.setPen(QPen(chartSeriesColour(series), Theme::size(2)));
    painter.drawPath(seriesLine);
}

// Draws the name of the series, and its price on the highlighted or first day.
void LineChart::drawLegendEntry(QPainter &painter, qsizetype series) const
{
    const double entryWidth = (width() - Theme::size(16)) / double(legendColumns);
    const auto legendRow = series / legendColumns, legendColumn = series % legendColumns;
    const QRectF legendEntry(Theme::size(8) + double(legendColumn) * entryWidth,
                             double(legendRow) * Theme::size(legendRowHeight), entryWidth,
                             Theme::size(legendRowHeight));
    painter.fillRect(QRectF(legendEntry.left(), legendEntry.center().y() - 1, Theme::size(12), Theme::size(3)),
                     chartSeriesColour(series));
    const auto &name = chartData.seriesNames[series];
    const auto price = chartSeriesPriceOnDay(chartData.dailyRows[std::max(0, highlightedDayIndex)], name);
    const auto text = name + (price ? u' ' + Num(*price).toString() : QString());
    painter.setPen(Theme::colour(Theme::Text));
    painter.drawText(legendEntry.adjusted(Theme::size(16), 0, 0, 0), Qt::AlignLeft | Qt::AlignVCenter,
                     painter.fontMetrics().elidedText(text, Qt::ElideRight, int(entryWidth) - Theme::size(20)));
}

void LineChart::mouseMoveEvent(QMouseEvent *event)
{
    const int dayIndex = findDayNearestTo(event->position().x());
    highlightDay(dayIndex);
    if (dayIndex >= 0)
        QToolTip::showText(event->globalPosition().toPoint(), tooltipOfSeriesNear(event->position().y(), dayIndex),
                           this);
}

// Returns -1 if the chart is empty.
int LineChart::findDayNearestTo(double x) const
{
    int nearestDayIndex = -1;
    for (int dayIndex = 0; dayIndex < chartData.dailyRows.size(); ++dayIndex)
        if (nearestDayIndex < 0 || std::abs(xForDay(dayIndex) - x) < std::abs(xForDay(nearestDayIndex) - x))
            nearestDayIndex = dayIndex;
    return nearestDayIndex;
}

// Returns an empty text if no price of this day is near.
QString LineChart::tooltipOfSeriesNear(double y, int dayIndex) const
{
    QString tip;
    double nearestDistance = Theme::size(16);
    for (const auto &series : chartData.seriesNames) {
        const auto price = chartSeriesPriceOnDay(chartData.dailyRows[dayIndex], series);
        if (!price)
            continue;
        const double distance = std::abs(yForPrice(*price) - y);
        if (distance < nearestDistance) {
            nearestDistance = distance;
            tip = PriceChartData::tooltip(chartData.dailyRows[dayIndex], series);
        }
    }
    return tip;
}

void LineChart::leaveEvent(QEvent *) { highlightDay(-1); }

void LineChart::highlightDay(int dayIndex)
{
    if (highlightedDayIndex == dayIndex)
        return;
    highlightedDayIndex = dayIndex;
    update();
}

ListRatecodeChart::ListRatecodeChart()
    : startDate(new DateField)
    , endDate(new DateField)
{
    auto *averageByRoomTypeButton = new QRadioButton, *overallAverageButton = new QRadioButton;
    auto *priceChart = new LineChart;
    typeTI = averageByRoomTypeButton;
    lc = priceChart;
    setText(averageByRoomTypeButton, "house_type_average");
    setText(overallAverageButton, "integrated_average");
    averageByRoomTypeButton->setChecked(true);
    Column{noMargin,
           Form{"begin_date", startDate, "end_date", endDate},
           Row{noMargin, averageByRoomTypeButton, overallAverageButton, stretch},
           {priceChart, 1},
           createOkCancelButtons("search_label", [this] { query(); })}
        .attachTo(this);
}

// Resets the date fields to the next two weeks.
void ListRatecodeChart::clearStep()
{
    startDate->setSelectedDate(DateUtils::cutDateTime(DateUtils::serverTime()));
    endDate->setSelectedDate(DateUtils::addDays(startDate->selectedDate(), 14));
    auto *firstRadioButton = typeTI;
    firstRadioButton->setFocus(); // a focused date field would open its calendar over the chart
}

void ListRatecodeChart::query()
{
    const auto showPrices = [chart = lc](const QVariantList &rows) {
        chart->setChartData(PriceChartData::fromRows(rows));
    };
    const bool isPerRoomType = typeTI->isChecked();
    RatecodeFacadeService::listPriceChart(isPerRoomType, startDate->selectedDate(), endDate->selectedDate(),
                                          {this, latestChartRequest(showPrices)});
}
