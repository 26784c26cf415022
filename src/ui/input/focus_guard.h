#pragma once

#include <QPointer>
#include <QWidget>

// An answer moves the focus only from where nobody has typed or clicked since it was asked for, and what nobody asked
// for never moves it.
class FocusGuard
{
public:
    FocusGuard();
    // The user begins something here.
    void beginUserAction();
    // Whether the field keeps it, and hears nothing of having lost it.
    bool restoreFocus(QWidget *field) const;

private:
    QPointer<QWidget> userFocus; // as the user knows it
};
