#pragma once

#include <QEvent>
#include <QPointer>
#include <QWidget>
#include <functional>

class DropDown;
class QAbstractButton;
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
void allowClicksToBypassQueue(QWidget *panel);

// Accepts all clicks on this button, even in quick succession. For buttons such as "next month", plus and minus.
void allowRepeatedClicks(QAbstractButton *button);

// HasAppeared: the button wasn't visible before. AppliesToOtherRow: a button of a list now acts on another row, for
// example because the previous row was deleted.
enum class ButtonChange { HasAppeared, AppliesToOtherRow };
// Call this when a button has changed. Clicks that follow immediately are ignored, because the user hasn't noticed the
// change yet. Objects that aren't buttons are ignored.
void recordButtonChange(const QObject *button, ButtonChange change);

// Whether a mouse button is pressed, or a queued click is being replayed.
bool isHandlingClick();

// A mouse click. If the program is busy, the click waits, and is replayed only if the same widget and item are still at
// its position.
class QueuedClick
{
public:
    // `previous` is the previous click, to recognise a second click on the same item. It is null if the user has typed
    // since then. `willClose` tells whether input that is still in the queue will close a drop-down list.
    QueuedClick(const QMouseEvent &press, const QueuedClick *previous,
                const std::function<bool(const DropDown &list)> &willClose);

    // Whether a drop-down list or the dimmed background of a form lies above the target, so that Qt would send the
    // click there.
    bool isTargetCovered() const;
    // Whether the click takes effect at once. True for open menus, for panels that were exempted with
    // allowClicksToBypassQueue(), and for the window on the guest's own screen, which doesn't depend on the
    // receptionist's input.
    bool isExemptFromQueue() const;
    bool isOnButtonWithTextKey(const char *textKey) const;
    // Whether the click is on a row of the suggestions for a field. This row will replace the text in the field.
    bool isOnSuggestion() const;
    // Whether this click only repeats the previous one, and must not trigger a second action. True for
    // - the second press of a double click on a button, or on a widget that has appeared after the first press
    // - a press on a button of a screen that has just appeared, if the user was still clicking the previous screen,
    //   because it seemed not to react
    // - a press on the same button while the program is still busy (`isBusy`)
    // - a press on an item that the previous double click is already opening, or whose selection isn't complete yet
    //   (`isPreviousPending`)
    bool isRepetition(bool isBusy, bool isPreviousPending) const;
    // Whether this is the second press of a double click, which the user doesn't think of as a click of its own.
    bool isInDoubleClick() const { return isSecondPress; }
    // Whether the previous click was on the same button, which may have had another text then.
    bool isOnLastClickedButton() const;
    // Whether the item below the mouse opens if this is the second press of a double click.
    bool canDoubleClickOpenItem() const;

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
    void compareWith(const QueuedClick &previous);
    void sendMouseEvent(QEvent::Type type, QPointF position) const;

    QPointer<QWidget> widget;
    QString itemId;
    QPoint globalPosition;
    QPointF pressPosition, releasePosition;
    Qt::MouseButton button;
    Qt::KeyboardModifiers modifiers;
    quint64 pressTime;
    bool isOnPopupButton;
    // The results of the comparison with the previous click.
    bool isSameWidget = false, isSameItem = false;
    bool isItemAlreadyOpening = false;  // a previous double click opens the item
    bool isMeantForClosedPopup = false; // a previous click has closed the popup
    bool isSecondPress = false;         // of a double click: see isInDoubleClick()
    bool isOnRevealedWidget = false;    // the widget has appeared since the previous click
    bool isButtonChangeUnnoticed = false;
    bool isDoubleClick = false; // Qt has reported the double click, which it does after the second press
    bool isReleased = false;
};
