#pragma once

#include "hotel/report/report_pages.h"

#include <QWidget>

class QPainter;

void drawPage(QPainter &painter, const PageItems &page);

// A sheet of paper with one page on it.
class PageBox : public QWidget
{
    Q_OBJECT

public:
    using QWidget::QWidget;

    void show(const ReportPages &report, int page, double zoom);

Q_SIGNALS:
    // A place of the page that means something was pressed, such as the one for the signature.
    void linkPressed(const QString &anchor);

protected:
    void paintEvent(QPaintEvent *event) override;
    void mousePressEvent(QMouseEvent *event) override;
    void mouseMoveEvent(QMouseEvent *event) override;

private:
    const PageItem *linkAt(const QPointF &place) const;

    PageItems items;
    double zoom = 1;
};
