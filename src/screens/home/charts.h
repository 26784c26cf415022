#pragma once

#include "hotel/room/room_chart.h"

#include <QFrame>

class ElidedLabel;
class QGridLayout;

// A pie chart with a legend that shows the numbers. A click on a slice or its legend entry selects it, a second click
// deselects it.
class DrawPieGraph : public QWidget
{
    Q_OBJECT

public:
    explicit DrawPieGraph(int legendRows);

    // The selection stays at the same position, even if another slice is there now.
    void setSlices(const QList<RoomChart::NamedRoomCount> &slices, const QList<QColor> &colours);
    int selectedIndex() const { return selectedSliceIndex; }
    QString selectedSliceName() const
    {
        return selectedSliceIndex < 0 ? QString() : slices.value(selectedSliceIndex).name;
    }

Q_SIGNALS:
    void selectionChanged(int slice); // negative if no slice is selected

protected:
    bool event(QEvent *event) override;
    void paintEvent(QPaintEvent *event) override;
    void mousePressEvent(QMouseEvent *event) override;

private:
    QRectF circleArea() const;
    int sliceAt(QPointF position) const; // returns -1 if there is none
    void toggleSliceSelection(int slice);

    const int maxLegendRows;
    QWidget *pieAreaSpacer; // the pie is drawn behind it
    QGridLayout *legendLayout;
    QList<RoomChart::NamedRoomCount> slices;
    QList<QColor> colours;
    int selectedSliceIndex = -1;
};

// Horizontal bars with names and numbers, below a heading.
class BarChart : public QWidget
{
    Q_OBJECT

public:
    BarChart();
    void setBars(const QString &heading, const QList<RoomChart::NamedRoomCount> &bars);

private:
    ElidedLabel *heading;
    QGridLayout *barLayout;
};
