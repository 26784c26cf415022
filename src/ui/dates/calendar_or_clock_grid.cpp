#include "ui/dates/calendar_or_clock_grid.h"

#include "base/date_utils.h"
#include "ui/theme/theme.h"

#include <QHelpEvent>
#include <QPainter>
#include <QToolTip>

CalendarOrClockGrid::CalendarOrClockGrid(int columns, QWidget *parent)
    : QWidget(parent)
    , columns(columns)
{
    setMouseTracking(true);
}

void CalendarOrClockGrid::setHeaders(const QStringList &texts)
{
    headerTexts = texts;
    update();
}

void CalendarOrClockGrid::setCells(const QList<CalendarOrClockCell> &cells)
{
    const bool isCountChanged = cells.size() != displayedCells.size();
    displayedCells = cells;
    hasSecondLines = std::any_of(displayedCells.begin(), displayedCells.end(),
                                 [](const CalendarOrClockCell &cell) { return !cell.secondLineText.isEmpty(); });
    const QFontMetrics metrics(Theme::font(Theme::Secondary));
    int widestSecondLine = 0;
    for (const auto &cell : displayedCells)
        widestSecondLine = std::max(widestSecondLine, metrics.horizontalAdvance(cell.secondLineText));
    const bool isWidthChanged = widestSecondLine != maxSecondLineWidth;
    maxSecondLineWidth = widestSecondLine;
    if (isWidthChanged || isCountChanged)
        updateGeometry();
    update();
}

int CalendarOrClockGrid::rowCount() const
{
    const int rows = (int(displayedCells.size()) + columns - 1) / columns; // rounded up
    return headerTexts.isEmpty() ? rows : rows + 1;
}

QSize CalendarOrClockGrid::sizeHint() const
{
    if (!hasSecondLines)
        return {columns * Theme::size(34), rowCount() * Theme::size(26)};
    const int minCellWidth = Theme::size(56), margins = Theme::size(8);
    const int cellWidth = std::max(minCellWidth, maxSecondLineWidth + margins);
    return {columns * cellWidth, rowCount() * Theme::size(40)};
}

QRect CalendarOrClockGrid::cellRect(int cell) const
{
    const int headerCells = headerTexts.isEmpty() ? 0 : columns;
    const int indexInGrid = headerCells + cell;
    const int rows = std::max(1, rowCount());
    const int row = indexInGrid / columns, column = indexInGrid % columns;
    const QPoint corner(width() * column / columns, height() * row / rows);
    // A QRect includes its last pixel, so the next cell begins one pixel later.
    return {corner, QPoint(width() * (column + 1) / columns - 1, height() * (row + 1) / rows - 1)};
}

int CalendarOrClockGrid::cellAt(QPoint point) const
{
    for (int i = 0; i < displayedCells.size(); ++i)
        if (cellRect(i).contains(point))
            return i;
    return -1;
}

void CalendarOrClockGrid::setHoveredCell(int cell)
{
    if (cell == hoveredCell)
        return;
    hoveredCell = cell;
    update();
}

void CalendarOrClockGrid::paintEvent(QPaintEvent *)
{
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);

    painter.setFont(Theme::font(Theme::Secondary));
    painter.setPen(Theme::colour(Theme::TextMuted));
    const int firstHeaderCell = -columns; // the headers are the row before cell 0
    for (int i = 0; i < headerTexts.size(); ++i)
        painter.drawText(cellRect(firstHeaderCell + i), Qt::AlignCenter, headerTexts[i]);

    for (int i = 0; i < displayedCells.size(); ++i)
        if (!displayedCells[i].text.isEmpty())
            paintCell(painter, i);
}

static Theme::Colour cellTextColour(const CalendarOrClockCell &cell, bool isGridEnabled)
{
    if (cell.selected)
        return Theme::OnAccent;
    if (!cell.enabled || !isGridEnabled)
        return Theme::TextDisabled;
    const bool isNameOfNewMonth = cell.bold; // no other cells are bold
    return isNameOfNewMonth && !cell.today ? Theme::Accent : Theme::Text;
}

void CalendarOrClockGrid::paintCell(QPainter &painter, int index) const
{
    const CalendarOrClockCell &cell = displayedCells[index];
    const QRect cellArea = cellRect(index);
    if (cell.shaded)
        painter.fillRect(cellArea, Theme::colour(Theme::Window));
    constexpr double gap = 1.5; // between the frame of the cell and its neighbours
    const QRectF cellFace = QRectF(cellArea).adjusted(gap, gap, -gap, -gap);
    const double radius = Theme::size(Theme::Radius);
    const bool isHovered = index == hoveredCell && cell.enabled;
    painter.setPen(cell.today ? QPen(Theme::colour(Theme::Accent), Theme::size(1)) : QPen(Qt::NoPen));
    painter.setBrush(Qt::NoBrush);
    if (cell.selected)
        painter.setBrush(Theme::colour(Theme::Accent));
    else if (isHovered)
        painter.setBrush(Theme::colour(Theme::Selection));
    painter.drawRoundedRect(cellFace, radius, radius);

    painter.setFont(Theme::font(hasSecondLines ? Theme::Secondary : Theme::Body, cell.bold));
    painter.setPen(Theme::colour(cellTextColour(cell, isEnabled())));
    if (hasSecondLines)
        paintTwoLines(painter, cellFace, cell);
    else
        painter.drawText(cellFace, Qt::AlignCenter, cell.text);
}

void CalendarOrClockGrid::paintTwoLines(QPainter &painter, const QRectF &area, const CalendarOrClockCell &cell) const
{
    const QRectF upperHalf(area.topLeft(), QSizeF(area.width(), area.height() / 2));
    painter.drawText(upperHalf, Qt::AlignCenter, cell.text);
    painter.setFont(Theme::font(Theme::Secondary));
    if (!cell.selected && cell.enabled && isEnabled())
        painter.setPen(cell.secondLineColour.isValid() ? cell.secondLineColour : Theme::colour(Theme::Text));
    // If the text is too wide for the cell, the font gets smaller. In a text such as "10/20", no digit may be cut off.
    const int textWidth = painter.fontMetrics().horizontalAdvance(cell.secondLineText);
    if (textWidth > upperHalf.width()) {
        auto font = painter.font();
        font.setPixelSize(std::max(1, int(font.pixelSize() * upperHalf.width() / textWidth)));
        painter.setFont(font);
    }
    const QRectF lowerHalf = upperHalf.translated(0, upperHalf.height());
    painter.drawText(lowerHalf, Qt::AlignCenter, cell.secondLineText);
}

// Identifies the cell for a click that has to wait while the program is busy.
QString CalendarOrClockGrid::itemIdAt(QPoint position) const
{
    const int cell = cellAt(position);
    if (cell < 0)
        return {};
    // In a calendar, the date distinguishes the 5th of one month from that of another.
    return displayedCells[cell].text + displayedCells[cell].date.toString(Qt::ISODate);
}

void CalendarOrClockGrid::mouseMoveEvent(QMouseEvent *event) { setHoveredCell(cellAt(event->pos())); }
void CalendarOrClockGrid::leaveEvent(QEvent *) { setHoveredCell(-1); }

void CalendarOrClockGrid::mouseReleaseEvent(QMouseEvent *event)
{
    const int cell = cellAt(event->pos());
    if (event->button() == Qt::LeftButton && cell >= 0 && displayedCells[cell].enabled)
        Q_EMIT cellClicked(cell);
}

bool CalendarOrClockGrid::event(QEvent *event)
{
    if (event->type() != QEvent::ToolTip)
        return QWidget::event(event);
    auto *help = static_cast<QHelpEvent *>(event);
    const int cell = cellAt(help->pos());
    const QDate date = cell < 0 ? QDate() : displayedCells[cell].date;
    if (date.isValid())
        QToolTip::showText(help->globalPos(), DateUtils::formatDate(date), this, cellRect(cell));
    else
        event->ignore();
    return true;
}
