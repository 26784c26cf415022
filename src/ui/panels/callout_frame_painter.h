#pragma once

#include <QPointer>
#include <QPolygonF>
#include <QWidget>

// The frame of a popup, with an arrow that points at the widget for which it opened. The popup calls paint() in its
// paintEvent() and keeps its content inside margins().
struct CalloutFramePainter
{
    // The side of the popup on which the arrow is: "left", "right" or "top"; "none" for no arrow. Any other text means
    // the bottom.
    QString arrowSide = "none";
    // The widget at which the arrow points. If null, no arrow is drawn.
    QPointer<QWidget> anchorWidget = nullptr;

    QMargins margins() const;
    void paint(QWidget *panel) const;
};

// The arrow of a popup: its shape, and the margin that it needs on its side.
struct CalloutArrowGeometry
{
    QPolygonF triangle;
    QMarginsF requiredMargins;
};
CalloutArrowGeometry computeCalloutArrowGeometry(const QString &side, const QSizeF &panel, const QPointF &anchor,
                                                 double scale = 1);
