#pragma once

#include <QPointer>
#include <QWidget>

// An answer moves the focus only from where nobody has typed or clicked since it was asked for, and what nobody asked
// for never moves it.
class KeptFocus
{
public:
    KeptFocus();
    // The user begins something here.
    void begin();
    // Whether the field keeps it, and hears nothing of having lost it.
    bool staysIn(QWidget *field) const;

private:
    QPointer<QWidget> place; // as the user knows it
};
