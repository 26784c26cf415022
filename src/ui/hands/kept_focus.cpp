#include "ui/hands/kept_focus.h"

#include "base/occasion.h"
#include "ui/panels/popup.h"

#include <QApplication>
#include <QWindow>

KeptFocus::KeptFocus()
{
    QObject::connect(qApp, &QApplication::focusChanged, qApp, [this](QWidget *, QWidget *now) {
        if (Occasion::now().isLast())
            place = now;
    });
}

void KeptFocus::begin()
{
    Occasion::begin();
    place = QApplication::focusWidget();
}

bool KeptFocus::staysIn(QWidget *field) const
{
    auto *next = QApplication::focusWidget();
    if (field != place || !next || next == field || next->window() != field->window() || !field->isVisible() ||
        !field->isEnabled() || !Popup::reaches(field))
        return false;
    const bool mayGo = Occasion::now().isLast();
    if (mayGo && !Popup::covers(next))
        return false;
    if (mayGo)
        Popup::focusLater(next);
    field->setFocus(Qt::NoFocusReason);
    // Chinese is written where Qt has just told that the focus is.
    QMetaObject::invokeMethod(
        field,
        [field] {
            if (field->hasFocus())
                Q_EMIT field->window()->windowHandle()->focusObjectChanged(field);
        },
        Qt::QueuedConnection);
    return true;
}
