#include "ui/opened.h"

#include "base/reply.h"
#include "ui/layout.h"
#include "ui/texts.h"
#include "ui/theme.h"

#include <QKeyEvent>
#include <QLabel>
#include <QPushButton>
#include <QShowEvent>

QObject *OCContainer::whileOpen()
{
    if (!period)
        period = std::make_unique<QObject>();
    return period.get();
}

void OCContainer::showEvent(QShowEvent *event)
{
    QFrame::showEvent(event);
    if (!event->spontaneous())
        setOpen(true);
}

void OCContainer::hideEvent(QHideEvent *event)
{
    QFrame::hideEvent(event);
    if (!event->spontaneous())
        setOpen(false);
}

void OCContainer::setOpen(bool now)
{
    if (open == now)
        return;
    open = now;
    if (now && !std::exchange(ordered, true))
        tabInLayoutOrder(this);
    guarded([&] { now ? opened() : closed(); });
    if (!now)
        period.reset();
    Q_EMIT openChanged(now);
}

void OCContainer::setDefaultButton(QPushButton *button)
{
    if (standard)
        standard->setDefault(false);
    standard = button;
    if (button)
        button->setDefault(true);
}

void OCContainer::keyPressEvent(QKeyEvent *event)
{
    if (event->key() != Qt::Key_Return && event->key() != Qt::Key_Enter) {
        QFrame::keyPressEvent(event);
        return;
    }
    auto *focused = focusWidget();
    auto *next = standard && standard->isVisible() ? nextField(this, focused ? focused : this) : nullptr;
    if (auto *button = qobject_cast<QAbstractButton *>(focused))
        button->click();
    else if (qobject_cast<QPushButton *>(next))
        standard->click();
    else
        focusNextPrevChild(true);
}

OCPanel::OCPanel(QWidget *parent)
    : OCContainer(parent)
    , titleDisplay(new QLabel)
    , iconDisplay(new QLabel)
    , body(new QWidget)
{
    setLook(titleDisplay, "title");
    iconDisplay->hide();
    Row title{iconDisplay, titleDisplay, stretch};
    title->setContentsMargins(Theme::size(2 * Theme::Gap), Theme::size(Theme::Gap), Theme::size(Theme::Gap), 0);
    Column all{noMargin, title, {body, 1}};
    all->setSpacing(0);
    all.attachTo(this);
}

void OCPanel::setTitle(const QString &textKey) { setText(titleDisplay, textKey); }

void OCPanel::setIcon(const QIcon &icon)
{
    iconDisplay->setPixmap(icon.pixmap(Theme::size(Theme::Icon)));
    iconDisplay->setHidden(icon.isNull());
}
