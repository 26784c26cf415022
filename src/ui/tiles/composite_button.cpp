#include "ui/tiles/composite_button.h"

#include "ui/forms/layout.h"
#include "ui/theme/theme.h"

#include <QKeyEvent>
#include <QLabel>

CompositeButton::CompositeButton(const char *styleClass, QWidget *parent)
    : QPushButton(parent)
{
    setStyleClass(this, styleClass);
    setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Minimum);
}

void CompositeButton::setContentLayout(QLayout *content)
{
    setLayout(content);
    for (auto *part : findChildren<QWidget *>())
        part->setAttribute(Qt::WA_TransparentForMouseEvents);
}

QSize CompositeButton::sizeHint() const { return layout() ? layout()->sizeHint() : QPushButton::sizeHint(); }

QSize CompositeButton::minimumSizeHint() const
{
    return layout() ? layout()->minimumSize() : QPushButton::minimumSizeHint();
}

void CompositeButton::keyPressEvent(QKeyEvent *event)
{
    if (event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter)
        click();
    else
        QPushButton::keyPressEvent(event);
}

CompositeButton *createOpenScreenButton(const char *caption, const QIcon &image, const QKeySequence &shownKeys)
{
    auto *picture = new QLabel, *title = new QLabel;
    picture->setPixmap(image.pixmap(Theme::size(22)));
    setText(title, caption);
    Column texts{noMargin, stretch, title};
    if (!shownKeys.isEmpty()) {
        auto *shortcutLabel = new QLabel(shownKeys.toString(QKeySequence::NativeText));
        setStyleClass(shortcutLabel, "muted");
        texts->addWidget(shortcutLabel);
    }
    texts->addStretch(1);
    texts->setSpacing(0);
    Row content{picture, {texts, 1}};
    const int gap = Theme::size(Theme::Gap);
    content->setContentsMargins(gap, gap / 2, gap, gap / 2);

    auto *button = new CompositeButton("menu");
    setTranslatedProperty(button, "accessibleName", caption);
    button->setContentLayout(content);
    return button;
}
