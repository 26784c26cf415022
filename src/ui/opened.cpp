#include "ui/opened.h"

#include "base/reply.h"
#include "ui/layout.h"
#include "ui/texts.h"
#include "ui/theme.h"

#include <QLabel>
#include <QShowEvent>

QObject *OCContainer::whileOpen()
{
    if (!period)
        period = std::make_unique<QObject>();
    return period.get();
}

void OCContainer::showEvent(QShowEvent *event)
{
    QWidget::showEvent(event);
    if (!event->spontaneous())
        setOpen(true);
}

void OCContainer::hideEvent(QHideEvent *event)
{
    QWidget::hideEvent(event);
    if (!event->spontaneous())
        setOpen(false);
}

void OCContainer::setOpen(bool now)
{
    if (open == now)
        return;
    open = now;
    guarded([&] { now ? opened() : closed(); });
    if (!now)
        period.reset();
    Q_EMIT openChanged(now);
}

OCPanel::OCPanel(QWidget *parent)
    : OCContainer(parent)
    , titleDisplay(new QLabel)
    , iconDisplay(new QLabel)
    , body(new QWidget)
{
    setLook(titleDisplay, "title");
    iconDisplay->hide();
    Column{noMargin, Row{iconDisplay, titleDisplay, stretch}, {body, 1}}.attachTo(this);
}

void OCPanel::setTitle(const char *textKey) { setText(titleDisplay, textKey); }

void OCPanel::setIcon(const QIcon &icon)
{
    iconDisplay->setPixmap(icon.pixmap(Theme::size(Theme::Icon)));
    iconDisplay->setHidden(icon.isNull());
}
