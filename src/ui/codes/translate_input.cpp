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
    const bool coversCode = hidesCode && !hasFocus() && !descriptionText.isEmpty();
    if (!coversCode)
        QLineEdit::paintEvent(event);
    if (descriptionText.isEmpty())
        return;

    QStylePainter painter(this);
    QStyleOptionFrame frame;
    initStyleOption(&frame);
    if (coversCode)
        painter.drawPrimitive(QStyle::PE_PanelLineEdit, frame);
    constexpr int margin = 2; // as in QLineEdit
    auto textRect = style()->subElementRect(QStyle::SE_LineEditContents, &frame, this).adjusted(margin, 0, 0, 0);
    for (const auto *button : findChildren<QToolButton *>()) // the description ends before the buttons
        textRect.setRight(std::min(textRect.right(), button->x() - margin));
    if (!coversCode)
        textRect.setLeft(textRect.left() + fontMetrics().horizontalAdvance(text()) + Theme::size(Theme::Gap));
    const auto elidedText = fontMetrics().elidedText(descriptionText, Qt::ElideRight, textRect.width());
    const auto enabledColour = coversCode ? Theme::Text : Theme::TextMuted;
    painter.setPen(Theme::colour(isEnabled() ? enabledColour : Theme::TextDisabled));
    // QLineEdit computes the position of the code in the same way, so both have the same baseline.
    const int top = textRect.top() + (textRect.height() - fontMetrics().height() + 1) / 2;
    const int baseline = top + fontMetrics().ascent();
    const bool hasSpaceForDescription = textRect.width() > Theme::size(2 * Theme::Gap);
    if (hasSpaceForDescription)
        painter.drawText(textRect.left(), baseline, elidedText);
}
