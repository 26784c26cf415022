#pragma once

#include <QEvent>
#include <QPointer>
#include <QWidget>
#include <functional>

class DropDown;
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

// A button of the mouse is down, by hand or in its turn.
bool isClicking();

// A click that waits for its turn. It is meant for what stood there when it was pressed, and for nothing else.
class WaitingClick
{
public:
    // The click before, unless something was typed since; and whether what still waits closes a list.
    WaitingClick(const QMouseEvent &press, const WaitingClick *before,
                 const std::function<bool(const DropDown &list)> &isLeft);

    // What it is meant for stands below a list.
    bool isCovered() const;
    // Neither the guest's own screen nor an open menu waits for what is typed at reception.
    bool isAtOnce() const;
    // On the button with this text.
    bool isOn(const char *textKey) const;
    // Whoever clicks on a field, a row or a box goes on there.
    bool takesKeys() const;
    // Whoever presses a button or what is being opened once more doesn't mean more by it, nor does impatience while the
    // program is at work on the press before.
    bool isAgain(bool isAtWork) const;
    // The press before has chosen what this one opens.
    bool opensChosen() const;

    void makeDouble() { isDouble = true; }
    void release(const QMouseEvent &event);
    bool isDown() const { return !isReleased; }

    const QWidget *at() const { return widget; }
    // Who gets the focus.
    QWidget *taker() const;
    // Where a button is off, its name.
    QString name() const;
    bool stands() const;
    void press() const;

private:
    void send(QEvent::Type type, QPointF place) const;

    QPointer<QWidget> widget;
    QString thing;
    QPointF from, to;
    Qt::MouseButton button;
    Qt::KeyboardModifiers modifiers;
    quint64 pressedAt;
    bool isSame, isOpened; // as the one before, and by it
    bool isDouble = false, isReleased = false;
};
