#include "ui/panels/callout_frame_painter.h"

#include "ui/theme/theme.h"

#include <QPainter>
#include <QPainterPath>
#include <cmath>

QMargins CalloutFramePainter::margins() const
{
    const double frame = Theme::size(Theme::CalloutFrame);
    // The margins don't depend on the size of the popup and the position of the anchor.
    const auto arrowMargins =
        computeCalloutArrowGeometry(visibleArrowSide(), {}, {}, Theme::currentScaleFactor()).requiredMargins;
    return (arrowMargins + QMarginsF(frame, frame, frame, frame)).toMargins();
}

// Returns the direction from the arrow to the middle of the popup. Only the side with the arrow has a margin.
static QPointF directionToMiddle(const QMarginsF &arrowMargins)
{
    if (arrowMargins.left() > 0)
        return {1, 0};
    if (arrowMargins.right() > 0)
        return {-1, 0};
    return {0, arrowMargins.top() > 0 ? 1.0 : -1.0};
}

// Returns by how much the base of the arrow has to move, so that it is on the straight part of its edge.
static double shiftAwayFromCorner(double baseStart, double baseEnd, double edgeStart, double edgeEnd)
{
    const double baseLength = baseEnd - baseStart;
    const double lastStart = std::max(edgeStart, edgeEnd - baseLength);
    return std::clamp(baseStart, edgeStart, lastStart) - baseStart;
}

// Returns the outline of the arrow. It reaches into the frame, so that both can be united.
static QPainterPath createArrowPath(const CalloutArrowGeometry &geometry, const QRectF &frameRect)
{
    const auto &[triangle, margins] = geometry;
    const QPointF baseStart = triangle[0], baseEnd = triangle[1];
    const int cornerRadius = Theme::size(Theme::Radius);
    const QRectF straightEdges = frameRect.adjusted(cornerRadius, cornerRadius, -cornerRadius, -cornerRadius);
    const bool isAtLeftOrRight = margins.left() > 0 || margins.right() > 0;
    QPointF shiftAlongEdge;
    if (isAtLeftOrRight)
        shiftAlongEdge.setY(
            shiftAwayFromCorner(baseStart.y(), baseEnd.y(), straightEdges.top(), straightEdges.bottom()));
    else
        shiftAlongEdge.setX(
            shiftAwayFromCorner(baseStart.x(), baseEnd.x(), straightEdges.left(), straightEdges.right()));

    // The triangle was computed without the shadow around the frame. So it has to move inwards by the shadow's width.
    const QPointF shadowWidthInwards = directionToMiddle(margins) * Theme::size(Theme::CalloutFrame);
    const auto arrow = triangle.translated(shadowWidthInwards + shiftAlongEdge); // its base now touches the frame
    const QPointF overlap = shadowWidthInwards;
    const auto firstCorner = arrow[0], lastCorner = arrow[1], tip = arrow[2];
    QPainterPath path;
    path.addPolygon(QPolygonF{firstCorner + overlap, firstCorner, tip, lastCorner, lastCorner + overlap});
    path.closeSubpath();
    return path;
}

void CalloutFramePainter::paint(QWidget *popup) const
{
    const QPointF anchorCentre =
        anchorWidget ? popup->mapFromGlobal(anchorWidget->mapToGlobal(anchorWidget->rect().center())) : QPoint();
    const auto arrow =
        computeCalloutArrowGeometry(visibleArrowSide(), popup->size(), anchorCentre, Theme::currentScaleFactor());
    const double frame = Theme::size(Theme::CalloutFrame);
    const QRectF frameRect =
        QRectF(popup->rect()).marginsRemoved(arrow.requiredMargins + QMarginsF(frame, frame, frame, frame));
    QPainterPath outline;
    outline.addRoundedRect(frameRect, Theme::size(Theme::Radius), Theme::size(Theme::Radius));
    if (!arrow.triangle.isEmpty())
        outline = outline.united(createArrowPath(arrow, frameRect));

    QPainter painter(popup);
    painter.setRenderHint(QPainter::Antialiasing);
    // Three lines on top of each other, the widest first, make a soft shadow.
    QColor shadow = Theme::colour(Theme::Text);
    for (const auto &[width, opacity] : {std::pair{2 * frame, 0.06}, {1.4 * frame, 0.08}, {2.0, 0.16}}) {
        shadow.setAlphaF(opacity);
        painter.strokePath(outline, QPen(shadow, width, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
    }
    painter.fillPath(outline, Theme::colour(Theme::Surface));
}

CalloutArrowGeometry computeCalloutArrowGeometry(const QString &side, const QSizeF &popup, const QPointF &anchor,
                                                 double scale)
{
    if (side.isEmpty() || side == "none")
        return {};
    // An equilateral triangle, whose base is as near to the anchor as possible.
    const double base = 10 * scale;
    const double height = base / 2 * std::sqrt(3.0);
    const auto baseStart = [base](double anchorPosition, double edgeLength) {
        return std::max(0.0, std::min(anchorPosition - base / 2, edgeLength - base));
    };
    const double right = popup.width(), bottom = popup.height();
    const double x = baseStart(anchor.x(), right), y = baseStart(anchor.y(), bottom);
    if (side == "left")
        return {.triangle = {{height, y}, {height, y + base}, {0, y + base / 2}},
                .requiredMargins = QMarginsF(height, 0, 0, 0)};
    if (side == "right")
        return {.triangle = {{right - height, y}, {right - height, y + base}, {right, y + base / 2}},
                .requiredMargins = QMarginsF(0, 0, height, 0)};
    if (side == "top")
        return {.triangle = {{x, height}, {x + base, height}, {x + base / 2, 0}},
                .requiredMargins = QMarginsF(0, height, 0, 0)};
    return {.triangle = {{x, bottom - height}, {x + base, bottom - height}, {x + base / 2, bottom}},
            .requiredMargins = QMarginsF(0, 0, 0, height)};
}
