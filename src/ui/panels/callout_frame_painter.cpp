#include "ui/panels/callout_frame_painter.h"

#include "ui/theme/theme.h"

#include <QPainter>
#include <QPainterPath>
#include <cmath>

QMargins CalloutFramePainter::margins() const
{
    const double frame = Theme::size(Theme::CalloutFrame);
    const auto arrowMargins =
        computeCalloutArrowGeometry(anchorWidget ? arrowSide : "none", {}, {}, Theme::currentScaleFactor())
            .requiredMargins;
    return (arrowMargins + QMarginsF(frame, frame, frame, frame)).toMargins();
}

void CalloutFramePainter::paint(QWidget *panel) const
{
    const QPointF anchorCentre =
        anchorWidget ? panel->mapFromGlobal(anchorWidget->mapToGlobal(anchorWidget->rect().center())) : QPoint();
    const auto [triangle, arrowMargins] = computeCalloutArrowGeometry(anchorWidget ? arrowSide : "none", panel->size(),
                                                                      anchorCentre, Theme::currentScaleFactor());
    const double frame = Theme::size(Theme::CalloutFrame);
    const QRectF frameRect = QRectF(panel->rect()).marginsRemoved(arrowMargins + QMarginsF(frame, frame, frame, frame));
    QPainterPath outline;
    outline.addRoundedRect(frameRect, Theme::size(Theme::Radius), Theme::size(Theme::Radius));
    if (!triangle.isEmpty()) {
        // Limits the position of the arrow, so that it doesn't overlap the rounded corners of the frame.
        const auto frameOffset = [frame](double before, double after) {
            return before > 0 ? frame : after > 0 ? -frame : 0;
        };
        const auto clampOffset = [](double start, double length, double first, double last) {
            return length > 0 ? std::clamp(start, first, std::max(first, last - length)) - start : 0;
        };
        const int cornerRadius = Theme::size(Theme::Radius);
        const QRectF arrowRange = frameRect.adjusted(cornerRadius, cornerRadius, -cornerRadius, -cornerRadius);
        const QPointF start = triangle[0], base = triangle[1] - start;
        const QPointF overlapWithFrame(frameOffset(arrowMargins.left(), arrowMargins.right()),
                                       frameOffset(arrowMargins.top(), arrowMargins.bottom()));
        const auto arrow = triangle.translated(
            overlapWithFrame + QPointF(clampOffset(start.x(), base.x(), arrowRange.left(), arrowRange.right()),
                                       clampOffset(start.y(), base.y(), arrowRange.top(), arrowRange.bottom())));
        QPainterPath path;
        path.addPolygon(
            QPolygonF{arrow[0] + overlapWithFrame, arrow[0], arrow[2], arrow[1], arrow[1] + overlapWithFrame});
        path.closeSubpath();
        outline = outline.united(path);
    }

    QPainter painter(panel);
    painter.setRenderHint(QPainter::Antialiasing);
    QColor shade = Theme::colour(Theme::Text);
    for (const auto &[width, strength] : {std::pair{2 * frame, 0.06}, {1.4 * frame, 0.08}, {2.0, 0.16}}) {
        shade.setAlphaF(strength);
        painter.strokePath(outline, QPen(shade, width, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
    }
    painter.fillPath(outline, Theme::colour(Theme::Surface));
}

CalloutArrowGeometry computeCalloutArrowGeometry(const QString &side, const QSizeF &panel, const QPointF &anchor,
                                                 double scale)
{
    if (side.isEmpty() || side == "none")
        return {};
    const double base = 10 * scale;
    const double height = base / 2 * std::sqrt(3.0);
    const auto centredStart = [base](double middle, double length) {
        return std::max(0.0, std::min(middle - base / 2, length - base));
    };
    const double w = panel.width();
    const double h = panel.height();
    const double x = centredStart(anchor.x(), w);
    const double y = centredStart(anchor.y(), h);
    if (side == "left")
        return {{{height, y}, {height, y + base}, {0, y + base / 2}}, {height, 0, 0, 0}};
    if (side == "right")
        return {{{w - height, y}, {w - height, y + base}, {w, y + base / 2}}, {0, 0, height, 0}};
    if (side == "top")
        return {{{x, height}, {x + base, height}, {x + base / 2, 0}}, {0, height, 0, 0}};
    return {{{x, h - height}, {x + base, h - height}, {x + base / 2, h}}, {0, 0, 0, height}};
}
