#pragma once

#include "hotel/report/report_document.h"

#include <QWidget>

class QPainter;

void drawReportPage(QPainter &painter, const ReportPageItems &page);

// Shows one page of a report, as it will be printed.
class ReportPageWidget : public QWidget
{
    Q_OBJECT

public:
    using QWidget::QWidget;

    void showPage(const ReportDocument &report, int pageIndex, double zoomFactor);

Q_SIGNALS:
    // The user has clicked a link on the page. For example, a click on the signature line opens a window for the
    // signature.
    void linkPressed(const QString &anchor);

protected:
    void paintEvent(QPaintEvent *event) override;
    void mousePressEvent(QMouseEvent *event) override;
    void mouseMoveEvent(QMouseEvent *event) override;

private:
    const ReportPageItem *linkAt(const QPointF &position) const;

    ReportPageItems items;
    double zoom = 1;
};
