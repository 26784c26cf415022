#pragma once

#include <QEvent>
#include <QPointer>
#include <QWidget>
#include <functional>

class DropDown;
class QMouseEvent;

// Interface of widgets that paint several clickable items, such as rooms or days. itemIdAt() returns a text that
// identifies the item at a position.
class PaintedItemLocator
{
public:
    virtual ~PaintedItemLocator() = default;
    virtual QString itemIdAt(QPoint position) const = 0;
};

// Clicks in this panel take effect at once, even while other input is queued. For panels in which the user can cancel
// what the program is waiting for.
void allowClicksToBypassQueue(QWidget *panel, bool isAllowed = true);

// Whether a mouse button is pressed, or a queued click is being replayed.
bool isHandlingClick();

// A mouse click that waits until the program isn't busy any more. It is replayed only if the same widget and item are
// still at its position.
class QueuedClick
{
public:
    // `before` is the previous click, to recognise a second click on the same item. It is null if the user has typed
    // since then. `willClose` tells whether input that is still in the queue will close a drop-down list.
    QueuedClick(const QMouseEvent &press, const QueuedClick *before,
                const std::function<bool(const DropDown &list)> &willClose);

    // Whether a drop-down list has opened above the target, so that Qt would send the click to the list.
    bool isCoveredByList() const;
    // Whether the click takes effect at once. True for open menus, for panels that were exempted with
    // allowClicksToBypassQueue(), and for the window on the guest's own screen, which doesn't depend on the
    // receptionist's input.
    bool isExemptFromQueue() const;
    bool isOnButtonWithTextKey(const char *textKey) const;
    // Whether the click is on a row of the suggestions for a field. This row will replace the text in the field.
    bool isOnSuggestion() const;
    // Whether this click only repeats the previous one on the same target, and must not trigger a second action. True
    // on a button, on an item that the previous double click is already opening, or if the program is still busy with
    // the previous click (`isPreviousPending`).
    bool isRedundantRepetition(bool isPreviousPending) const;
    // Whether the previous click was on the same button, which may have had another text then.
    bool isOnLastClickedButton() const;
    // Whether this is the second press of a double click that opens an item.
    bool opensSelectedItem() const;

    void markAsDoubleClick() { isDoubleClick = true; }
    void recordRelease(const QMouseEvent &event);
    bool isMouseButtonStillDown() const { return !isReleased; }

    const QWidget *target() const { return widget; }
    QWidget *findWidgetToFocus() const;
    // Returns the text of the clicked button; empty if it is another widget. Used in the message that the button can't
    // be pressed now.
    QString buttonText() const;
    bool isTargetUnchanged() const;
    void replay() const;

private:
    void sendMouseEvent(QEvent::Type type, QPointF position) const;

    QPointer<QWidget> widget;
    QString itemId;
    QPointF pressPosition, releasePosition;
    Qt::MouseButton button;
    Qt::KeyboardModifiers modifiers;
    quint64 pressTime;
    bool isSameWidgetAsLastClick, isSameItemAsLastClick,
        isItemOpenedByLastClick; // results of the comparison with the previous click
    bool isDoubleClick = false, isReleased = false;
};
