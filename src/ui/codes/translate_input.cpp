#include "ui/codes/translate_input.h"

#include "ui/theme/theme.h"

#include <QStyleOptionFrame>
#include <QStylePainter>
#include <QToolButton>

TranslateInput::TranslateInput(bool hidesCode, QWidget *parent)
    : SelectAllInput(parent)
    , hidesCode(hidesCode)
{}

void TranslateInput::setTranslate(const QString &text)
{
    translated = this->text();
    description = text;
    setToolTip(text);
    update();
}

void TranslateInput::paintEvent(QPaintEvent *event)
{
    const auto shown = translate();
    const bool covered = hidesCode && !hasFocus() && !shown.isEmpty();
    if (!covered)
        QLineEdit::paintEvent(event);
    if (shown.isEmpty())
        return;

    QStylePainter painter(this);
    QStyleOptionFrame frame;
    initStyleOption(&frame);
    if (covered)
        painter.drawPrimitive(QStyle::PE_PanelLineEdit, frame);
    auto room = style()->subElementRect(QStyle::SE_LineEditContents, &frame, this).adjusted(2, 0, 0, 0);
    for (const auto *button : findChildren<QToolButton *>())
        room.setRight(std::min(room.right(), button->x() - 2));
    if (!covered)
        room.setLeft(room.left() + fontMetrics().horizontalAdvance(text()) + Theme::size(Theme::Gap));
    const auto line = fontMetrics().elidedText(shown, Qt::ElideRight, room.width());
    const auto colour = !isEnabled() ? Theme::TextDisabled : covered ? Theme::Text : Theme::TextMuted;
    painter.setPen(Theme::colour(colour));
    // The description has the same baseline as the code.
    const int top = room.top() + (room.height() - fontMetrics().height() + 1) / 2;
    if (room.width() > Theme::size(2 * Theme::Gap))
        painter.drawText(room.left(), top + fontMetrics().ascent(), line);
}
