#pragma once

#include <QPointer>
#include <QPolygonF>
#include <QWidget>

// The frame of a pop-up, with an arrow that points at the control it belongs to. The pop-up keeps one, takes its
// margins and lets it paint.
struct CalloutFrame
{
    // The side that carries the arrow: "left", "right", "top", "none", or any other word for the bottom.
    QString side = "none";
    // Without an anchor there is no arrow.
    QPointer<QWidget> anchor = nullptr;

    QMargins margins() const;
    void paint(QWidget *panel) const;
};

// Where the arrow goes on a panel of this size when the middle of its anchor lies there; the margins are the strip that
// the panel leaves free for it.
struct CalloutArrow
{
    QPolygonF triangle;
    QMarginsF strip;
};
CalloutArrow calloutArrow(const QString &side, const QSizeF &panel, const QPointF &anchor, double scale = 1);
