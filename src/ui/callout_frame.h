#pragma once

#include <QFrame>
#include <QPointer>

// The frame of a pop-up that points at the control it belongs to.
class CalloutFrame : public QFrame
{
public:
    explicit CalloutFrame(QWidget *parent = nullptr);
    // The side of the frame that carries the arrow: "left", "right", "top", "none", or any other word for the bottom.
    // The frame's contents make room for it.
    void pointAt(QWidget *anchor, const QString &side);

protected:
    void paintEvent(QPaintEvent *) override;
    void moveEvent(QMoveEvent *) override { update(); }

private:
    QPointer<QWidget> anchor;
    QString side = "none";
};

// Where the arrow goes on a panel of this size when the middle of its anchor lies there; the margins are the strip that
// the panel leaves free for it.
struct CalloutArrow
{
    QPolygonF triangle;
    QMarginsF strip;
};
CalloutArrow calloutArrow(const QString &side, const QSizeF &panel, const QPointF &anchor, double scale = 1);
