#pragma once

#include "hotel/room/room_chart.h"

#include <QFrame>

class ElidedLabel;
class QGridLayout;

// A pie beside its legend, which says each number. Either picks a slice; picked once more, it is let go.
class DrawPieGraph : public QWidget
{
    Q_OBJECT

public:
    explicit DrawPieGraph(int legendRows);

    void setSlices(const QList<RoomChart::Bar> &slices, const QList<QColor> &colours);
    int selectedSlice() const { return selection; }
    QString selectedName() const { return selection < 0 ? QString() : slices.value(selection).name; }

Q_SIGNALS:
    void selectionChanged(int slice); // below 0: all of them

protected:
    bool event(QEvent *event) override;
    void paintEvent(QPaintEvent *event) override;
    void mousePressEvent(QMouseEvent *event) override;

private:
    QRectF circle() const;
    int sliceAt(QPointF position) const;
    void toggleSlice(int slice);

    const int legendRows;
    QWidget *pieArea;
    QGridLayout *legend;
    QList<RoomChart::Bar> slices;
    QList<QColor> colours;
    int selection = -1;
};

// Bars with their names and numbers, one below the other, under a word on what they count.
class BarChart : public QWidget
{
    Q_OBJECT

public:
    BarChart();
    void setBars(const QString &heading, const QList<RoomChart::Bar> &bars);

private:
    ElidedLabel *heading;
    QGridLayout *lines;
};
