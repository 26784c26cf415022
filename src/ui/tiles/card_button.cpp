#include "ui/tiles/card_button.h"

#include "ui/forms/layout.h"
#include "ui/theme/theme.h"

#include <QKeyEvent>
#include <QLabel>

CardButton::CardButton(const char *styleClass, QWidget *parent)
    : QPushButton(parent)
{
    setStyleClass(this, styleClass);
    setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Minimum);
}

void CardButton::setContent(QLayout *content)
{
    setLayout(content);
    for (auto *part : findChildren<QWidget *>())
        part->setAttribute(Qt::WA_TransparentForMouseEvents);
}

QSize CardButton::sizeHint() const { return layout() ? layout()->sizeHint() : QPushButton::sizeHint(); }

QSize CardButton::minimumSizeHint() const
{
    return layout() ? layout()->minimumSize() : QPushButton::minimumSizeHint();
}

void CardButton::keyPressEvent(QKeyEvent *event)
{
    if (event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter)
        click();
    else
        QPushButton::keyPressEvent(event);
}

CardButton *makeMenuEntry(const char *caption, const QIcon &image, const QKeySequence &keys)
{
    auto *picture = new QLabel, *title = new QLabel;
    picture->setPixmap(image.pixmap(Theme::size(22)));
    setText(title, caption);
    Column texts{noMargin, stretch, title};
    if (!keys.isEmpty()) {
        auto *shortcutLabel = new QLabel(keys.toString(QKeySequence::NativeText));
        setStyleClass(shortcutLabel, "muted");
        texts->addWidget(shortcutLabel);
    }
    texts->addStretch(1);
    texts->setSpacing(0);
    Row content{picture, {texts, 1}};
    const int gap = Theme::size(Theme::Gap);
    content->setContentsMargins(gap, gap / 2, gap, gap / 2);

    auto *button = new CardButton("menu");
    setTextProperty(button, "accessibleName", caption);
    button->setContent(content);
    return button;
}
