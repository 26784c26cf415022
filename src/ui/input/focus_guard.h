#pragma once

#include <QPointer>
#include <QWidget>

// Prevents the program from moving the focus while the user is working elsewhere. The reply to a request may move the
// focus only if the user hasn't typed or clicked since they triggered the request. Code that no user action has
// triggered, such as a timer, may never move it.
class FocusGuard
{
public:
    FocusGuard();
    // Called when the user presses a key or a mouse button, and before a queued key or click is replayed.
    void beginUserAction();
    // Called when `field` has lost the focus. If that wasn't allowed, gives the focus back to the field and returns
    // true. The caller then has to discard the FocusOut event.
    bool revertUnwantedFocusChange(QWidget *field) const;

private:
    QPointer<QWidget> lastUserFocus; // the focus after the last user action
};
