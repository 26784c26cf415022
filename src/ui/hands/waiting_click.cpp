/*
 * Keeps a mouse click as data and replays it later as events sent straight to the pressed widget.
 * The constructor notes the widget, the thing at that place and how both compare with the press
 * before; release() adds where the button came up. When its turn comes, stands() tells whether the
 * same thing is still there, and press() moves the focus and sends the events. Places are kept in
 * the widget's own coordinates, so they follow it if it moves.
 */
#include "ui/hands/waiting_click.h"

#include "ui/hands/second_press.h"
#include "ui/panels/drop_down.h"

#include <QAbstractButton>
#include <QAbstractItemView>
#include <QApplication>
#include <QContextMenuEvent>
#include <QMouseEvent>
#include <QScopedValueRollback>

static constexpr auto atOnce = "clickedAtOnce";

// True while press() sends its events, which leave QApplication::mouseButtons() unchanged.
static bool isInTurn = false;

bool isClicking() { return isInTurn || QApplication::mouseButtons() != Qt::NoButton; }

void takesClicksAtOnce(QWidget *panel) { panel->setProperty(atOnce, true); }

// A button that leads to another step by now is another one; one with a name stays the same, whatever it counts.
static QString thingAt(const QWidget *widget, QPoint place)
{
    if (const auto *button = qobject_cast<const QAbstractButton *>(widget))
        return button->objectName().isEmpty() ? button->text() : button->objectName();
    // In a scrolling view the press lands on the viewport, so the parent is asked too.
    for (const auto *view : {widget, static_cast<const QWidget *>(widget->parentWidget())})
        if (const auto *things = dynamic_cast<const ShowsThings *>(view))
            return things->thingAt(place);
    return {};
}

WaitingClick::WaitingClick(const QMouseEvent &press, const WaitingClick *before,
                           const std::function<bool(const DropDown &list)> &isLeft)
    : widget(DropDown::pressedAt(press.globalPosition().toPoint(), isLeft))
    , from(widget ? widget->mapFromGlobal(press.globalPosition()) : QPointF())
    , to(from)
    , button(press.button())
    , modifiers(press.modifiers())
    , pressedAt(press.timestamp())
{
    if (widget)
        thing = thingAt(widget, from.toPoint());
    isSame = before && widget == before->widget && thing == before->thing;
    // Passed on from press to press: after a double click on a row, the third press there has it
    // from isDouble, the fourth from the third.
    isOpened = isSame && (before->isDouble || before->isOpened);
}

// Needs a widget that still exists, unlike isAtOnce() and stands(), which check for that.
bool WaitingClick::isCovered() const { return QApplication::widgetAt(widget->mapToGlobal(from).toPoint()) != widget; }

bool WaitingClick::isAtOnce() const
{
    if (!widget || QApplication::activePopupWidget() || widget->window()->windowType() == Qt::Tool)
        return true;
    const auto *panel = widget.data();
    while (panel && !panel->property(atOnce).toBool())
        panel = panel->parentWidget();
    return panel;
}

bool WaitingClick::isOn(const char *textKey) const
{
    return button == Qt::LeftButton && widget->property("key_text").toString() == QLatin1String(textKey);
}

// As Qt finds it for a press.
QWidget *WaitingClick::taker() const
{
    for (auto *place = widget.data(); place; place = place->isWindow() ? nullptr : place->parentWidget()) {
        auto *field = place;
        while (field->focusProxy())
            field = field->focusProxy();
        // Both the place and the last of its focus proxies must accept clicks: with Qt::TabFocus
        // on either one, the search goes on to the parent.
        if (place->isEnabled() && place->focusPolicy() & field->focusPolicy() & Qt::ClickFocus)
            return place;
        if (field->hasFocus())
            return field;
    }
    return nullptr;
}

bool WaitingClick::takesKeys() const
{
    const auto *field = taker();
    const auto *button = qobject_cast<const QAbstractButton *>(field);
    return field && (!button || button->isCheckable()) && !qobject_cast<const OCContainer *>(field);
}

bool WaitingClick::isAgain(bool isAtWork) const
{
    if (qobject_cast<QAbstractButton *>(widget))
        return isSame && !SecondPress::takesBoth(widget);
    // A second single click on a row is a new click unless the program is at work; one after a
    // double click is a repetition.
    return isSame && (isOpened || isAtWork);
}

bool WaitingClick::opensChosen() const
{
    return isSame && !isOpened && takesKeys() && !qobject_cast<QAbstractButton *>(widget);
}

void WaitingClick::release(const QMouseEvent &event)
{
    // Set even if the widget is gone, or isDown() would stay true.
    isReleased = true;
    if (widget)
        to = widget->mapFromGlobal(event.globalPosition());
}

QString WaitingClick::name() const
{
    const auto *field = qobject_cast<const QAbstractButton *>(widget);
    return field ? field->text().remove(u'&') : QString();
}

bool WaitingClick::stands() const
{
    if (!widget || !widget->isVisible() || !widget->isEnabled() || Popup::covers(widget))
        return false;
    // A list knows by itself which of its rows was pressed before.
    return (isDouble && qobject_cast<QAbstractItemView *>(widget->parentWidget())) ||
           thingAt(widget, from.toPoint()) == thing;
}

void WaitingClick::send(QEvent::Type type, QPointF place) const
{
    if (!widget)
        return;
    // The buttons still held after the event: none once released. A move is caused by no button,
    // but has this one held.
    const auto held = type == QEvent::MouseButtonRelease ? Qt::NoButton : button;
    QMouseEvent event(type, place, widget->mapToGlobal(place), type == QEvent::MouseMove ? Qt::NoButton : button, held,
                      modifiers);
    // Two presses 200 ms apart stay so, however late they are sent.
    event.setTimestamp(pressedAt); // by which Qt knows the second press of a double click
    QCoreApplication::sendEvent(widget, &event);
}

// It goes past whatever has opened above the place meanwhile, such as a list, which closes by it.
void WaitingClick::press() const
{
    const QScopedValueRollback isAtWork(isInTurn, true);
    // Comes first, so that the field before has lost the focus when the widget handles the press.
    if (auto *field = taker(); field && !field->hasFocus())
        field->setFocus(Qt::MouseFocusReason);
    send(isDouble ? QEvent::MouseButtonDblClick : QEvent::MouseButtonPress, from);
    if (to != from)
        send(QEvent::MouseMove, to);
    send(QEvent::MouseButtonRelease, to);
    // Handling the events above may delete the widget, so it is checked again. Qt makes no context
    // menu event from a sent right click, so it follows here.
    if (widget && button == Qt::RightButton) {
        QContextMenuEvent menu(QContextMenuEvent::Mouse, to.toPoint(), widget->mapToGlobal(to.toPoint()), modifiers);
        QCoreApplication::sendEvent(widget, &menu);
    }
}
