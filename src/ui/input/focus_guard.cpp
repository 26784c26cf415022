#include "ui/input/focus_guard.h"

#include "base/user_action.h"
#include "ui/panels/popup.h"

#include <QApplication>
#include <QWindow>

// Whether the latest key press or click has caused the running code to run, directly or through a reply.
static bool isCausedByLatestInput() { return UserActionId::current().isLatest(); }

FocusGuard::FocusGuard()
{
    QObject::connect(qApp, &QApplication::focusChanged, qApp, [this](QWidget *, QWidget *focused) {
        if (isCausedByLatestInput())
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
    const bool wasUserInField = field == lastUserFocus;
    if (!wasUserInField)
        return false;
    auto *newFocus = QApplication::focusWidget();
    const bool isFocusInSameWindow = newFocus && newFocus->window() == field->window();
    const bool canKeepFocus = field->isVisible() && field->isEnabled() && Popup::canUserReach(field);
    if (newFocus == field || !isFocusInSameWindow || !canKeepFocus)
        return false;
    if (isCausedByLatestInput()) {
        const bool isNewFocusBehindPopup = Popup::isCoveredByModalPopup(newFocus);
        if (!isNewFocusBehindPopup) // the user's own action may move the focus
            return false;
        Popup::setFocusAfterClose(newFocus); // until the popup closes, the focus stays in `field`
    }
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
