#pragma once

#include "ui/input/queued_click.h"

#include <QColor>
#include <QDate>

// A place to press in a calendar or a clock.
struct DayCell
{
    QString text{};
    QDate date{}; // shows as a tip
    bool enabled = true;
    bool selected = false;
    bool today = false;
    bool bold = false;
    bool shaded = false; // tells a month from its neighbours
    QString price{};     // a second line
    QColor priceColour{};
};

// Rows of equal cells below their heads. The pads under date fields, the clock and the price calendar make the list.
class DayGrid : public QWidget, public ItemKeyProvider
{
    Q_OBJECT

public:
    explicit DayGrid(int columns = 7, QWidget *parent = nullptr);

    void setHeads(const QStringList &heads);
    void setCells(const QList<DayCell> &cells);
    const QList<DayCell> &cells() const { return shown; }
    // Where a cell stands; the heads come before the first.
    QRect cellRect(int cell) const;

    QString itemKeyAt(QPoint place) const override;
    QSize sizeHint() const override;

Q_SIGNALS:
    // Of a cell that is enabled.
    void pressed(int cell);

protected:
    void paintEvent(QPaintEvent *event) override;
    void mouseMoveEvent(QMouseEvent *event) override;
    void mouseReleaseEvent(QMouseEvent *event) override;
    void leaveEvent(QEvent *event) override;
    bool event(QEvent *event) override;

private:
    int cellAt(QPoint point) const;
    void hover(int cell);

    const int columns;
    QStringList heads;
    QList<DayCell> shown;
    bool hasPrices = false;
    int maxPriceWidth = 0; // of the second lines
    int hovered = -1;
};
