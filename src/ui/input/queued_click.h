#pragma once

#include <QEvent>
#include <QPointer>
#include <QWidget>
#include <functional>

class DropDown;
class QMouseEvent;

// A view of several things, such as rooms or days, tells which one stands at a place in it.
class ItemKeyProvider
{
public:
    virtual ~ItemKeyProvider() = default;
    virtual QString itemKeyAt(QPoint place) const = 0;
};

// What is pressed here ends the waiting itself.
void exemptFromClickQueue(QWidget *panel);

// A button of the mouse is down, by hand or in its turn.
bool isClicking();

// A click that waits for its turn. It is meant for what stood there when it was pressed, and for nothing else.
class QueuedClick
{
public:
    // The click before, unless something was typed since; and whether what still waits closes a list.
    QueuedClick(const QMouseEvent &press, const QueuedClick *before,
                const std::function<bool(const DropDown &list)> &isLeft);

    // What it is meant for stands below a list.
    bool isCoveredByList() const;
    // Neither the guest's own screen nor an open menu waits for what is typed at reception.
    bool isExemptFromQueue() const;
    // On the button with this text.
    bool isOnButton(const char *textKey) const;
    // Whoever clicks on a field, a row or a box goes on there.
    bool isOnInput() const;
    // Whoever presses a button or what is being opened once more doesn't mean more by it, nor does impatience while the
    // program is at work on the press before.
    bool isRepeated(bool isAtWork) const;
    // The press before has chosen what this one opens.
    bool opensSelectedItem() const;

    void makeDoubleClick() { isDouble = true; }
    void release(const QMouseEvent &event);
    bool isButtonDown() const { return !isReleased; }

    const QWidget *target() const { return widget; }
    // Who gets the focus.
    QWidget *focusTarget() const;
    // Where a button is off, its name.
    QString buttonText() const;
    bool isTargetUnchanged() const;
    void replay() const;

private:
    void sendMouseEvent(QEvent::Type type, QPointF place) const;

    QPointer<QWidget> widget;
    QString itemKey;
    QPointF pressPosition, releasePosition;
    Qt::MouseButton button;
    Qt::KeyboardModifiers modifiers;
    quint64 pressedAt;
    bool isSameTarget, isOpenedByPrevious; // as the one before, and by it
    bool isDouble = false, isReleased = false;
};
