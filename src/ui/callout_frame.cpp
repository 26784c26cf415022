#include "ui/callout_frame.h"

#include "ui/theme.h"

#include <QPainter>
#include <QPainterPath>
#include <cmath>

CalloutFrame::CalloutFrame(QWidget *parent)
    : QFrame(parent)
{
    pointAt(nullptr, side);
}

void CalloutFrame::pointAt(QWidget *newAnchor, const QString &newSide)
{
    anchor = newAnchor;
    side = newSide;
    const auto strip = calloutArrow(anchor ? side : "none", size(), {}, Theme::scale()).strip;
    const double frame = Theme::size(Theme::CalloutFrame);
    setContentsMargins((strip + QMarginsF(frame, frame, frame, frame)).toMargins());
    update();
}

void CalloutFrame::paintEvent(QPaintEvent *)
{
    QPointF middle;
    if (anchor)
        middle = mapFromGlobal(anchor->mapToGlobal(anchor->rect().center()));
    const auto [triangle, strip] = calloutArrow(anchor ? side : "none", size(), middle, Theme::scale());

    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(Qt::NoPen);
    painter.setBrush(Theme::colour(Theme::Outline));
    painter.drawPolygon(triangle);
    const QRectF outer = QRectF(rect()).marginsRemoved(strip);
    const double frame = Theme::size(Theme::CalloutFrame);
    const double radius = Theme::size(Theme::Radius);
    painter.drawRoundedRect(outer, radius + frame, radius + frame);
    painter.setBrush(Theme::colour(Theme::Surface));
    painter.drawRoundedRect(outer.adjusted(frame, frame, -frame, -frame), radius, radius);
}

CalloutArrow calloutArrow(const QString &side, const QSizeF &panel, const QPointF &anchor, double scale)
{
    if (side.isEmpty() || side == "none")
        return {};
    const double base = 10 * scale;
    const double height = base / 2 * std::sqrt(3.0);
    const auto start = [base](double middle, double length) {
        return std::max(0.0, std::min(middle - base / 2, length - base));
    };
    const double w = panel.width();
    const double h = panel.height();
    const double x = start(anchor.x(), w);
    const double y = start(anchor.y(), h);
    if (side == "left")
        return {{{height, y}, {height, y + base}, {0, y + base / 2}}, {height, 0, 0, 0}};
    if (side == "right")
        return {{{w - height, y}, {w - height, y + base}, {w, y + base / 2}}, {0, 0, height, 0}};
    if (side == "top")
        return {{{x, height}, {x + base, height}, {x + base / 2, 0}}, {0, height, 0, 0}};
    return {{{x, h - height}, {x + base, h - height}, {x + base / 2, h}}, {0, 0, 0, height}};
}
