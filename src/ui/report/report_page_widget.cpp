#include "ui/report/report_page_widget.h"

#include "ui/theme/theme.h"

#include <QMouseEvent>
#include <QPainter>

namespace {

QRectF itemRect(const ReportPageItem &item) { return {item.x, item.y, item.width, item.height}; }

void drawText(QPainter &painter, const ReportPageItem &item)
{
    auto font = Theme::font(Theme::Body, item.bold);
    font.setPixelSize(qMax(1, qRound(item.size)));
    painter.setFont(font);
    auto alignment = Qt::AlignLeft;
    if (item.align == u"center")
        alignment = Qt::AlignHCenter;
    else if (item.align == u"right")
        alignment = Qt::AlignRight;
    painter.drawText(itemRect(item), int(alignment) | Qt::AlignVCenter | Qt::TextWordWrap, item.content);
}

void drawPicture(QPainter &painter, const ReportPageItem &item)
{
    const auto picture = QImage::fromData(QByteArray::fromBase64(item.content.toLatin1()));
    if (picture.isNull())
        return;
    const auto scaledSize = QSizeF(picture.size()).scaled(item.width, item.height, Qt::KeepAspectRatio);
    QRectF target({}, scaledSize);
    target.moveCenter(itemRect(item).center());
    // The picture is scaled before it is painted. If QPainter made it much smaller, thin lines would have gaps.
    const auto sizeInPixels = painter.deviceTransform().mapRect(target).size().toSize();
    painter.drawImage(target, picture.scaled(sizeInPixels, Qt::IgnoreAspectRatio, Qt::SmoothTransformation));
}

} // namespace

void drawReportPage(QPainter &painter, const ReportPageItems &page)
{
    painter.setRenderHints(QPainter::Antialiasing | QPainter::SmoothPixmapTransform);
    painter.setPen(Theme::colour(Theme::Text));
    for (const auto &item : page)
        switch (item.kind) {
        case ReportPageItem::Text:
            drawText(painter, item);
            break;
        case ReportPageItem::Line:
            painter.fillRect(itemRect(item), Theme::colour(Theme::TextMuted));
            break;
        case ReportPageItem::Picture:
            drawPicture(painter, item);
        }
}

void ReportPageWidget::showPage(const ReportDocument &report, int pageIndex, double zoomFactor)
{
    items = report.pages.value(pageIndex);
    zoom = zoomFactor;
    setMouseTracking(true); // mouseMoveEvent() changes the cursor above a link
    QStringList texts;      // the text that screen readers read out
    for (const auto &item : std::as_const(items))
        if (item.kind == ReportPageItem::Text)
            texts << item.content;
    setAccessibleDescription(texts.join(u'\n'));
    setFixedSize(qRound(report.pageWidth * zoom), qRound(report.pageHeight * zoom));
    update();
}

const ReportPageItem *ReportPageWidget::linkAt(const QPointF &position) const
{
    const auto positionOnPage = position / zoom;
    for (const auto &item : items)
        if (!item.hyperlinkAnchor.isEmpty() && itemRect(item).contains(positionOnPage))
            return &item;
    return nullptr;
}

void ReportPageWidget::paintEvent(QPaintEvent *)
{
    QPainter painter(this);
    painter.fillRect(rect(), Qt::white);
    painter.scale(zoom, zoom);
    drawReportPage(painter, items);
}

void ReportPageWidget::mousePressEvent(QMouseEvent *event)
{
    if (const auto *link = linkAt(event->position()))
        Q_EMIT linkPressed(link->hyperlinkAnchor);
}

void ReportPageWidget::mouseMoveEvent(QMouseEvent *event)
{
    setCursor(linkAt(event->position()) ? Qt::PointingHandCursor : Qt::ArrowCursor);
}
