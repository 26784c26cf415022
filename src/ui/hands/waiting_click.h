#pragma once

#include <QPointer>
#include <QWidget>

class QMouseEvent;

// A view of several things, such as rooms or days, tells which one stands at a place in it.
class ShowsThings
{
public:
    virtual ~ShowsThings() = default;
    virtual QString thingAt(QPoint place) const = 0;
};

// What is pressed here ends the waiting itself.
void takesClicksAtOnce(QWidget *panel);

// A click that waits for its turn. It is meant for what stood there when it was pressed, and for nothing else.
class WaitingClick
{
public:
    explicit WaitingClick(const QMouseEvent &press);

    // Neither the guest's own screen nor an open menu waits for what is typed at reception.
    bool isAtOnce() const;
    // Pressed by "Cancel" or "Close".
    bool endsForm() const;
    // Whoever clicks on a field, a row or a box goes on there.
    bool takesKeys() const;
    // Of a button that was pressed already, or a row that is being opened.
    bool isAgain(const WaitingClick &before) const;

    void makeDouble() { isDouble = true; }
    void release(const QMouseEvent &event);
    bool isDown() const { return !isReleased; }

    const QWidget *at() const { return widget; }
    // Where a button is off, its name.
    QString name() const;
    bool stands() const;
    void press() const;

private:
    QWidget *taker() const;
    void send(QEvent::Type type, QPointF place) const;

    QPointer<QWidget> widget;
    QString thing;
    QPointF from, to;
    Qt::MouseButton button;
    Qt::KeyboardModifiers modifiers;
    bool isDouble = false, isReleased = false;
};
