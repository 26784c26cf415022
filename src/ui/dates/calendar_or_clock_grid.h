#pragma once

#include "ui/input/queued_click.h"

#include <QColor>
#include <QDate>

// A clickable cell of a calendar or clock.
struct CalendarOrClockCell
{
    QString text{};
    QDate date{}; // shown in the tooltip; invalid in a clock
    bool enabled = true;
    bool selected = false;
    bool today = false;
    bool bold = false;        // for the first day of a month, which shows the name of the month
    bool shaded = false;      // has a darker background, for example in every other month
    QString secondLineText{}; // the text in the second line of the cell, such as a price
    QColor secondLineColour{};
};

// A grid of equally sized cells with optional column headers. Used by the calendars, and by the clock of a time field.
class CalendarOrClockGrid : public QWidget, public PaintedItemLocator
{
    Q_OBJECT

public:
    explicit CalendarOrClockGrid(int columns = 7, QWidget *parent = nullptr);

    void setHeaders(const QStringList &texts);
    void setCells(const QList<CalendarOrClockCell> &cells);
    const QList<CalendarOrClockCell> &cells() const { return displayedCells; }
    // Returns the position of a cell. The column headers have negative indexes; -1 is the last one.
    QRect cellRect(int cell) const;

    // Identifies the cell for a click that has to wait while the program is busy.
    QString itemIdAt(QPoint position) const override;
    QSize sizeHint() const override;

Q_SIGNALS:
    // The user has clicked an enabled cell.
    void cellClicked(int cell);

protected:
    void paintEvent(QPaintEvent *event) override;
    void mouseMoveEvent(QMouseEvent *event) override;
    void mouseReleaseEvent(QMouseEvent *event) override;
    void leaveEvent(QEvent *event) override;
    bool event(QEvent *event) override;

private:
    int rowCount() const; // includes the column headers
    int cellAt(QPoint point) const;
    void setHoveredCell(int cell);
    void paintCell(QPainter &painter, int index) const;
    void paintTwoLines(QPainter &painter, const QRectF &area, const CalendarOrClockCell &cell) const;

    const int columns;
    QStringList headerTexts;
    QList<CalendarOrClockCell> displayedCells;
    bool hasSecondLines = false;
    int maxSecondLineWidth = 0;
    int hoveredCell = -1;
};
