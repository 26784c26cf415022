#include "ui/input/focus_guard.h"

#include "base/user_action.h"
#include "ui/panels/popup.h"

#include <QApplication>
#include <QWindow>

FocusGuard::FocusGuard()
{
    QObject::connect(qApp, &QApplication::focusChanged, qApp, [this](QWidget *, QWidget *focused) {
        if (UserActionId::current().isLatest())
            lastUserFocus = focused;
    });
}

void FocusGuard::beginUserAction()
{
    UserActionId::begin();
    lastUserFocus = QApplication::focusWidget();
}

bool FocusGuard::revertUnwantedFocusChange(QWidget *field) const
{
    if (field != lastUserFocus)
        return false;
    auto *newFocus = QApplication::focusWidget();
    const bool isFocusInSameWindow = newFocus && newFocus->window() == field->window();
    const bool canKeepFocus = field->isVisible() && field->isEnabled() && Popup::canUserReach(field);
    if (newFocus == field || !isFocusInSameWindow || !canKeepFocus)
        return false;
    const bool isFocusChangeAllowed = UserActionId::current().isLatest();
    if (isFocusChangeAllowed && !Popup::isCoveredByModalPopup(newFocus))
        return false;
    // A modal popup covers the new field. So the field gets the focus only when the popup closes.
    if (isFocusChangeAllowed)
        Popup::setFocusAfterClose(newFocus);
    field->setFocus(Qt::NoFocusReason);
    // Input methods send their text to the widget of the last focusObjectChanged() signal. So the signal has to be
    // emitted again for this field.
    QMetaObject::invokeMethod(
        field,
        [field] {
            if (field->hasFocus())
                Q_EMIT field->window()->windowHandle()->focusObjectChanged(field);
        },
        Qt::QueuedConnection);
    return true;
}
