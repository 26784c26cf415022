/*
 * Shortens each line of a label to the available width. The label keeps its complete text, so the
 * tooltip can show it, and QLabel still does the painting if nothing had to be cut.
 */
#include "ui/theme/label.h"

#include "ui/forms/layout.h"
#include "ui/theme/theme.h"

#include <QHelpEvent>
#include <QPainter>
#include <QStyle>
#include <QToolTip>

QString ElidedLabel::elidedText() const
{
    auto lines = text().split(u'\n');
    for (auto &line : lines)
        line = fontMetrics().elidedText(line, Qt::ElideRight, contentsRect().width() - 2 * margin());
    return lines.join(u'\n');
}

QSize ElidedLabel::minimumSizeHint() const
{
    const auto wholeText = QLabel::minimumSizeHint();
    // The smaller width wins: a short text asks for its own width, a long one only for this much,
    // so that a layout can shrink the label.
    const int shortestTextWidth = fontMetrics().horizontalAdvance(QStringLiteral("MM...")); // two wide letters
    return {std::min(wholeText.width(), shortestTextWidth), wholeText.height()};
}

void ElidedLabel::paintEvent(QPaintEvent *event)
{
    const auto shownText = elidedText();
    // A label with word wrap is left to QLabel, which breaks the lines instead.
    const bool isShortened = shownText != text() && !wordWrap();
    if (!isShortened) {
        QLabel::paintEvent(event);
        return;
    }
    QPainter painter(this);
    style()->drawItemText(&painter, contentsRect(), int(alignment()), palette(), isEnabled(), shownText,
                          foregroundRole());
}

bool ElidedLabel::event(QEvent *event)
{
    // A tooltip that was set explicitly takes precedence over the full text.
    if (event->type() == QEvent::ToolTip && toolTip().isEmpty() && elidedText() != text()) {
        QToolTip::showText(static_cast<QHelpEvent *>(event)->globalPos(), text(), this);
        return true;
    }
    return QLabel::event(event);
}

TextLabel::TextLabel(const QString &captionKey, QWidget *parent)
    : QWidget(parent)
    , captionLabel(new ElidedLabel)
    , value(new ElidedLabel)
{
    if (!captionKey.isEmpty())
        setCaption(captionLabel, captionKey);
    setStyleClass(captionLabel, "muted");
    captionLabel->setMinimumWidth(Theme::size(60));
    Row{noMargin, captionLabel, {value, 1}}.attachTo(this);
}
