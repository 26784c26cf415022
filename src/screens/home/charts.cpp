#include "screens/home/charts.h"

#include "ui/forms/layout.h"
#include "ui/theme/icon.h"
#include "ui/theme/label.h"

#include <QGridLayout>
#include <QHelpEvent>
#include <QMouseEvent>
#include <QPainter>
#include <QPushButton>
#include <QStyleOptionButton>
#include <QToolTip>
#include <QtMath>

namespace {

constexpr int pieWidth = 150;

// A legend entry with its number at the right edge.
class LegendEntryButton : public QPushButton
{
public:
    LegendEntryButton()
    {
        setStyleClass(this, "side");
        setCheckable(true);
        setMaximumWidth(Theme::size(190)); // keeps the number near the name
    }
    void setSlice(const RoomChart::NamedRoomCount &slice, const QColor &colour)
    {
        setText(slice.name);
        setIcon(createColourSquareIcon(colour));
        countText = QString::number(slice.count);
        setAccessibleName(slice.name + u' ' + countText);
        updateGeometry();
        update();
    }
    QSize sizeHint() const override { return QPushButton::sizeHint() + QSize(widthOfCountAndRightMargin(), 0); }

protected:
    // Elides a long name before the number.
    void initStyleOption(QStyleOptionButton *option) const override
    {
        QPushButton::initStyleOption(option);
        const int gaps = Theme::size(3 * Theme::Gap); // before the icon, the name and the number
        const int textWidth = width() - iconSize().width() - gaps - widthOfCountAndRightMargin();
        option->text = option->fontMetrics.elidedText(text(), Qt::ElideRight, textWidth);
    }
    void paintEvent(QPaintEvent *event) override
    {
        QPushButton::paintEvent(event);
        QPainter painter(this);
        painter.setPen(Theme::colour(Theme::Text));
        painter.drawText(rect().adjusted(0, 0, -Theme::size(Theme::Gap), 0), Qt::AlignRight | Qt::AlignVCenter,
                         countText);
    }

private:
    int widthOfCountAndRightMargin() const
    {
        return fontMetrics().horizontalAdvance(countText) + Theme::size(Theme::Gap);
    }

    QString countText;
};

class SingleBarWidget : public QWidget
{
public:
    SingleBarWidget(double filledShare, const QColor &colour)
        : filledShare(filledShare)
        , colour(colour)
    {
        setMinimumWidth(Theme::size(60));
    }

protected:
    void paintEvent(QPaintEvent *) override
    {
        QPainter painter(this);
        const int barHeight = Theme::size(10);
        const QRect barBackground(0, (this->height() - barHeight) / 2, width(), barHeight);
        painter.fillRect(barBackground, Theme::colour(Theme::Track));
        painter.fillRect(QRect(barBackground.topLeft(), QSize(qRound(width() * filledShare), barHeight)), colour);
    }

private:
    const double filledShare;
    const QColor colour;
};

double sumOfCounts(const QList<RoomChart::NamedRoomCount> &slices)
{
    double sum = 0;
    for (const auto &slice : slices)
        sum += slice.count;
    return sum;
}

// Paints the number on a slice. `middleOfSlice` is the fraction of the whole circle before the middle of the slice.
void paintSliceNumber(QPainter &painter, const QRectF &circle, double middleOfSlice, double number)
{
    const double angle = middleOfSlice * 2 * M_PI;
    QRectF textArea(0, 0, circle.width() / 3, circle.height() / 5);
    const double distanceFromCenter = circle.width() * 0.34; // about two thirds of the radius
    textArea.moveCenter(circle.center() + QPointF(std::sin(angle), -std::cos(angle)) * distanceFromCenter);
    painter.setPen(Theme::textColourOn(painter.brush().color()));
    painter.drawText(textArea, Qt::AlignCenter, QString::number(number));
}

void clearLayout(QLayout *layout)
{
    while (auto *item = layout->takeAt(0)) {
        delete item->widget();
        delete item;
    }
}

} // namespace

DrawPieGraph::DrawPieGraph(int legendRows)
    : maxLegendRows(legendRows)
    , pieAreaSpacer(new QWidget)
    , legendLayout(new QGridLayout)
{
    pieAreaSpacer->setFixedWidth(Theme::size(pieWidth));
    pieAreaSpacer->setAttribute(Qt::WA_TransparentForMouseEvents);
    legendLayout->setSpacing(0);
    Row{noMargin, pieAreaSpacer, Column{noMargin, stretch, legendLayout, stretch}, stretch}.attachTo(this);
}

void DrawPieGraph::setSlices(const QList<RoomChart::NamedRoomCount> &newSlices, const QList<QColor> &newColours)
{
    slices = newSlices;
    colours = newColours;
    while (legendLayout->count() > slices.size()) { // the other entries are used again
        auto *item = legendLayout->takeAt(legendLayout->count() - 1);
        delete item->widget();
        delete item;
    }
    for (int i = 0; i < slices.size(); ++i) {
        const bool hasLegendEntry = i < legendLayout->count();
        if (!hasLegendEntry) {
            auto *entry = new LegendEntryButton;
            connect(entry, &QPushButton::clicked, this, [this, i] { toggleSliceSelection(i); });
            legendLayout->addWidget(entry, i % maxLegendRows, i / maxLegendRows); // column by column
        }
        auto *entry = static_cast<LegendEntryButton *>(legendLayout->itemAt(i)->widget());
        entry->setSlice(slices[i], colours.value(i));
        entry->setChecked(i == selectedSliceIndex);
    }
    update();
}

bool DrawPieGraph::event(QEvent *event)
{
    if (event->type() != QEvent::ToolTip)
        return QWidget::event(event);
    const auto *helpEvent = static_cast<QHelpEvent *>(event);
    const int slice = sliceAt(helpEvent->pos());
    QString tip; // an empty one hides that of the previous slice
    if (slice >= 0)
        tip = slices[slice].name + QStringLiteral(": ") + QString::number(slices[slice].count);
    QToolTip::showText(helpEvent->globalPos(), tip, this);
    return true;
}

QRectF DrawPieGraph::circleArea() const
{
    const double size = std::min(pieAreaSpacer->width(), pieAreaSpacer->height()) - Theme::size(Theme::Gap);
    QRectF area(0, 0, size, size);
    area.moveCenter(QRectF(pieAreaSpacer->geometry()).center());
    return area;
}

int DrawPieGraph::sliceAt(QPointF position) const
{
    const auto offset = position - circleArea().center();
    const double totalCount = sumOfCounts(slices);
    const bool isOutsideCircle = std::hypot(offset.x(), offset.y()) > circleArea().width() / 2;
    if (totalCount <= 0 || isOutsideCircle)
        return -1;
    const double angleFromTop = std::atan2(offset.x(), -offset.y());     // clockwise; negative in the left half
    const double fraction = std::fmod(angleFromTop / (2 * M_PI) + 1, 1); // of the whole circle
    double sliceEnd = 0;
    for (int i = 0; i < slices.size(); ++i) {
        sliceEnd += slices[i].count / totalCount;
        if (sliceEnd > fraction)
            return i;
    }
    return -1;
}

void DrawPieGraph::paintEvent(QPaintEvent *)
{
    const double totalCount = sumOfCounts(slices);
    if (totalCount <= 0)
        return;
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    const auto area = circleArea();
    double sliceStart = 0; // as a fraction of the whole circle
    for (int i = 0; i < slices.size(); ++i) {
        const double sliceShare = slices[i].count / totalCount;
        if (sliceShare <= 0)
            continue;
        const auto colour = colours.value(i);
        painter.setPen(QPen(Theme::colour(Theme::Surface), 1.5));
        const bool isOtherSliceSelected = selectedSliceIndex >= 0 && selectedSliceIndex != i;
        constexpr int paleLightness = 130; // per cent
        painter.setBrush(isOtherSliceSelected ? colour.lighter(paleLightness) : colour);
        // Qt counts angles in sixteenths of a degree, anticlockwise from 3 o'clock. The slices follow each other
        // clockwise from 12 o'clock.
        const double sliceEndDegrees = (sliceStart + sliceShare) * 360, sliceDegrees = sliceShare * 360;
        painter.drawPie(area, qRound((90 - sliceEndDegrees) * 16), qRound(sliceDegrees * 16));
        constexpr double smallestShareWithNumber = 0.07;
        const bool hasSpaceForNumber = sliceShare >= smallestShareWithNumber;
        if (hasSpaceForNumber)
            paintSliceNumber(painter, area, sliceStart + sliceShare / 2, slices[i].count);
        sliceStart += sliceShare;
    }
}

void DrawPieGraph::mousePressEvent(QMouseEvent *event)
{
    if (const int slice = sliceAt(event->position()); slice >= 0)
        toggleSliceSelection(slice);
}

void DrawPieGraph::toggleSliceSelection(int slice)
{
    selectedSliceIndex = slice == selectedSliceIndex ? -1 : slice;
    setSlices(slices, colours); // updates the selected entry of the legend
    Q_EMIT selectionChanged(selectedSliceIndex);
}

BarChart::BarChart()
    : heading(new ElidedLabel)
    , barLayout(new QGridLayout)
{
    setStyleClass(heading, "muted");
    barLayout->setVerticalSpacing(0);
    barLayout->setHorizontalSpacing(Theme::size(Theme::Gap));
    barLayout->setColumnStretch(1, 1);
    Column{noMargin, stretch, heading, barLayout, stretch}.attachTo(this);
}

void BarChart::setBars(const QString &newHeading, const QList<RoomChart::NamedRoomCount> &bars)
{
    heading->setText(newHeading);
    clearLayout(barLayout);
    constexpr int listedColourCount = std::size(Theme::barChartColours);
    const auto lastColour = Theme::colour(Theme::ReservationItem); // here, it doesn't stand for reservations
    constexpr int colourCount = listedColourCount + 1;             // then they repeat
    for (int i = 0; i < bars.size(); ++i) {
        auto *name = new ElidedLabel(bars[i].name), *count = new ElidedLabel(QString::number(bars[i].count));
        name->setFixedWidth(Theme::size(100));
        name->setFont(Theme::font(Theme::Secondary));
        count->setFont(Theme::font(Theme::Secondary));
        count->setAlignment(Qt::AlignRight | Qt::AlignVCenter);
        const int colourIndex = i % colourCount;
        const auto colour = colourIndex < listedColourCount ? QColor(Theme::barChartColours[colourIndex]) : lastColour;
        barLayout->addWidget(name, i, 0);
        barLayout->addWidget(new SingleBarWidget(bars[i].lengthRelativeToLongest, colour), i, 1);
        barLayout->addWidget(count, i, 2);
    }
}
