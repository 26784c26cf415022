#include "ui/codes/translate_input.h"

#include "ui/theme/theme.h"

#include <QStyleOptionFrame>
#include <QStylePainter>
#include <QToolButton>

TranslateInput::TranslateInput(bool hidesCode, QWidget *parent)
    : SelectAllInput(parent)
    , hidesCode(hidesCode)
{}

void TranslateInput::showDescriptionBesideCode(const QString &text)
{
    codeOfShownDescription = this->text();
    description = text;
    setToolTip(text);
    update();
}

void TranslateInput::paintEvent(QPaintEvent *event)
{
    const auto descriptionText = translate();
    const bool hidesText = hidesCode && !hasFocus() && !descriptionText.isEmpty();
    if (!hidesText)
        QLineEdit::paintEvent(event);
    if (descriptionText.isEmpty())
        return;

    QStylePainter painter(this);
    QStyleOptionFrame frame;
    initStyleOption(&frame);
    if (hidesText)
        painter.drawPrimitive(QStyle::PE_PanelLineEdit, frame);
    auto textRect = style()->subElementRect(QStyle::SE_LineEditContents, &frame, this).adjusted(2, 0, 0, 0);
    for (const auto *button : findChildren<QToolButton *>()) // the description ends before the buttons
        textRect.setRight(std::min(textRect.right(), button->x() - 2));
    if (!hidesText)
        textRect.setLeft(textRect.left() + fontMetrics().horizontalAdvance(text()) + Theme::size(Theme::Gap));
    const auto elidedText = fontMetrics().elidedText(descriptionText, Qt::ElideRight, textRect.width());
    const auto enabledColour = hidesText ? Theme::Text : Theme::TextMuted;
    painter.setPen(Theme::colour(isEnabled() ? enabledColour : Theme::TextDisabled));
    // The description has the same baseline as the code.
    const int top = textRect.top() + (textRect.height() - fontMetrics().height() + 1) / 2;
    if (textRect.width() > Theme::size(2 * Theme::Gap))
        painter.drawText(textRect.left(), top + fontMetrics().ascent(), elidedText);
}
