#pragma once

#include <QPointer>
#include <QPolygonF>
#include <QWidget>

// The frame of a popup, with an arrow that points at the widget for which it opened. The popup calls paint() in its
// paintEvent() and keeps its content inside margins().
struct CalloutFramePainter
{
    // The side of the popup on which the arrow is: "left", "right", "top" or "bottom". No arrow is drawn if this is
    // "none" or empty.
    QString arrowSide = "none";
    // The widget at which the arrow points. If null, no arrow is drawn.
    QPointer<QWidget> anchorWidget = nullptr;

    QMargins margins() const;
    void paint(QWidget *popup) const;

private:
    QString visibleArrowSide() const { return anchorWidget ? arrowSide : "none"; }
};

// The arrow of a popup: its shape, and the margin that it needs on its side.
struct CalloutArrowGeometry
{
    QPolygonF triangle; // the two corners at the frame, the upper or left one first, and then the tip
    QMarginsF requiredMargins;
};
// `anchor` is the point at which the arrow points, relative to the popup. `scale` is the number of pixels per point.
CalloutArrowGeometry computeCalloutArrowGeometry(const QString &side, const QSizeF &popup, const QPointF &anchor,
                                                 double scale = 1);
