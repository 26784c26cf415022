#include "ui/input/queued_click.h"

#include "ui/codes/suggest_data_grid.h"
#include "ui/input/type_ahead.h"
#include "ui/panels/drop_down.h"

#include <QAbstractButton>
#include <QAbstractItemView>
#include <QApplication>
#include <QContextMenuEvent>
#include <QDeadlineTimer>
#include <QMouseEvent>
#include <QScopedValueRollback>
#include <QStyleHints>
#include <QTableView>

static constexpr auto bypassesClickQueueProperty = "clickedAtOnce", repeatedClicksProperty = "stepping";

static bool isReplayingClick = false;

namespace {

struct RecentButtonChange
{
    QPointer<const QAbstractButton> button;
    bool isOtherRow;                 // the button was already visible, but applies to another row now
    QDeadlineTimer ignoreUntil{400}; // milliseconds in which the user can't have noticed the change
};
QList<RecentButtonChange> recentButtonChanges;

template <typename Kind>
const Kind *findSelfOrAncestor(const QWidget *widget)
{
    while (widget && !qobject_cast<const Kind *>(widget))
        widget = widget->parentWidget();
    return static_cast<const Kind *>(widget);
}

// Whether each press of a double click has an effect. False for a normal button, but true for a checkbox, for example.
bool acceptsRepeatedClicks(const QAbstractButton *button)
{
    return button->isCheckable() || button->property(repeatedClicksProperty).toBool();
}

} // namespace

void allowRepeatedClicks(QAbstractButton *button) { button->setProperty(repeatedClicksProperty, true); }

void recordButtonChange(const QObject *object, bool isOtherRow)
{
    const auto *button = qobject_cast<const QAbstractButton *>(object);
    if (!button)
        return;
    recentButtonChanges.removeIf([](const RecentButtonChange &change) { return change.ignoreUntil.hasExpired(); });
    recentButtonChanges.append({button, isOtherRow});
}

bool isHandlingClick() { return isReplayingClick || QApplication::mouseButtons() != Qt::NoButton; }

void allowClicksToBypassQueue(QWidget *panel) { panel->setProperty(bypassesClickQueueProperty, true); }

// Returns a text that identifies the clicked item. For a button, that is its text, because the text changes if the
// button gets another function. If a button shows a changing number, it has an object name, which is used instead.
static QString itemIdAt(const QWidget *widget, QPoint position)
{
    if (const auto *button = qobject_cast<const QAbstractButton *>(widget))
        return button->objectName().isEmpty() ? button->text() : button->objectName();
    for (const auto *view : {widget, static_cast<const QWidget *>(widget->parentWidget())})
        if (const auto *provider = dynamic_cast<const PaintedItemLocator *>(view))
            return provider->itemIdAt(position);
    return {};
}

QueuedClick::QueuedClick(const QMouseEvent &press, const QueuedClick *before,
                         const std::function<bool(const DropDown &list)> &willClose)
    : widget(DropDown::findIntendedClickTarget(press.globalPosition().toPoint(), willClose))
    , globalPosition(press.globalPosition().toPoint())
    , pressPosition(widget ? widget->mapFromGlobal(press.globalPosition()) : QPointF())
    , releasePosition(pressPosition)
    , button(press.button())
    , modifiers(press.modifiers())
    , pressTime(press.timestamp())
    , isOnPopupButton(findSelfOrAncestor<QAbstractButton>(widget) && findSelfOrAncestor<Popup>(widget))
{
    if (widget)
        itemId = itemIdAt(widget, pressPosition.toPoint());
    if (before)
        compareWith(*before);
}

void QueuedClick::compareWith(const QueuedClick &before)
{
    isSameWidget = widget == before.widget;
    isSameItem = isSameWidget && itemId == before.itemId;
    isItemAlreadyOpening = isSameItem && (before.isDoubleClick || before.isItemAlreadyOpening);
    const auto *hints = QGuiApplication::styleHints();
    const auto distance = globalPosition - before.globalPosition;
    if (button != before.button ||
        std::max(std::abs(distance.x()), std::abs(distance.y())) > hints->mouseDoubleClickDistance())
        return;
    // If a click has closed a popup, the user may click several times before they notice that.
    const bool hasClosedPopup = before.isOnPopupButton && !(before.widget && before.widget->isVisible());
    isMeantForClosedPopup = (hasClosedPopup || before.isMeantForClosedPopup) && !findSelfOrAncestor<Popup>(widget) &&
                            pressTime - before.pressTime < quint64(TypeAhead::typingPause.count());
    isSecondPress = isMeantForClosedPopup || pressTime - before.pressTime < quint64(hints->mouseDoubleClickInterval());
    isOnRevealedWidget = isSecondPress && (!isSameWidget || before.isOnRevealedWidget);
    // A popup has its own protection.
    isUnnoticed = !findSelfOrAncestor<Popup>(widget) &&
                  std::ranges::any_of(recentButtonChanges, [&](const RecentButtonChange &change) {
                      return change.button == findSelfOrAncestor<QAbstractButton>(widget) &&
                             !change.ignoreUntil.hasExpired() && (change.isOtherRow || before.isSecondPress);
                  });
}

bool QueuedClick::isTargetCovered() const
{
    return QApplication::widgetAt(widget->mapToGlobal(pressPosition).toPoint()) != widget;
}

bool QueuedClick::isExemptFromQueue() const
{
    if (!widget || QApplication::activePopupWidget() || widget->window()->windowType() == Qt::Tool)
        return true;
    const auto *panel = widget.data();
    while (panel && !panel->property(bypassesClickQueueProperty).toBool())
        panel = panel->parentWidget();
    return panel;
}

bool QueuedClick::isOnButtonWithTextKey(const char *textKey) const
{
    return button == Qt::LeftButton && widget->property("key_text").toString() == QLatin1String(textKey);
}

// Finds the widget to which Qt would give the focus after a mouse press.
QWidget *QueuedClick::findWidgetToFocus() const
{
    for (auto *ancestor = widget.data(); ancestor;
         ancestor = ancestor->isWindow() ? nullptr : ancestor->parentWidget()) {
        auto *field = ancestor;
        while (field->focusProxy())
            field = field->focusProxy();
        if (ancestor->isEnabled() && ancestor->focusPolicy() & field->focusPolicy() & Qt::ClickFocus)
            return ancestor;
        if (field->hasFocus())
            return field;
    }
    return nullptr;
}

bool QueuedClick::isOnSuggestion() const
{
    const auto *list = widget ? qobject_cast<const QTableView *>(widget->parentWidget()) : nullptr;
    return list && qobject_cast<const SuggestDataGrid *>(list->parentWidget());
}

bool QueuedClick::isRepetition(bool isBusy, bool isPreviousPending) const
{
    if (isOnRevealedWidget)
        return true;
    if (const auto *pressed = findSelfOrAncestor<QAbstractButton>(widget))
        return !acceptsRepeatedClicks(pressed) && (isSecondPress || isUnnoticed || (isBusy && isSameItem));
    return isBusy && isSameItem && (isItemAlreadyOpening || isPreviousPending);
}

bool QueuedClick::isOnLastClickedButton() const
{
    const auto *pressed = findSelfOrAncestor<QAbstractButton>(widget);
    return isSameWidget && pressed && !acceptsRepeatedClicks(pressed);
}

bool QueuedClick::opensSelectedItem() const
{
    return isSameItem && !isItemAlreadyOpening && !qobject_cast<QAbstractButton *>(widget) &&
           !qobject_cast<QAbstractButton *>(findWidgetToFocus());
}

void QueuedClick::recordRelease(const QMouseEvent &event)
{
    isReleased = true;
    if (widget)
        releasePosition = widget->mapFromGlobal(event.globalPosition());
}

QString QueuedClick::buttonText() const
{
    const auto *field = qobject_cast<const QAbstractButton *>(widget);
    if (!field)
        return {};
    // Another text means that the button has another function now. The user has clicked the former one.
    return QString(field->objectName().isEmpty() ? itemId : field->text()).remove(u'&');
}

bool QueuedClick::isTargetUnchanged() const
{
    if (!widget || !widget->isVisible() || !widget->isEnabled() || Popup::isCoveredByModalPopup(widget))
        return false;
    // After a double click, a list doesn't need this check: if its rows have changed, it finds the row of the first
    // click itself.
    return (isDoubleClick && qobject_cast<QAbstractItemView *>(widget->parentWidget())) ||
           itemIdAt(widget, pressPosition.toPoint()) == itemId;
}

void QueuedClick::sendMouseEvent(QEvent::Type type, QPointF position) const
{
    if (!widget)
        return;
    const auto heldButtons = type == QEvent::MouseButtonRelease ? Qt::NoButton : button;
    QMouseEvent event(type, position, widget->mapToGlobal(position), type == QEvent::MouseMove ? Qt::NoButton : button,
                      heldButtons, modifiers);
    event.setTimestamp(pressTime); // some widgets compare the timestamps to detect double clicks
    QCoreApplication::sendEvent(widget, &event);
}

// Sends the events directly to the widget, even if something has opened above it meanwhile, such as a drop-down list.
// The list then closes, because it loses the focus.
void QueuedClick::replay() const
{
    const QScopedValueRollback whileReplaying(isReplayingClick, true);
    if (auto *field = findWidgetToFocus(); field && !field->hasFocus())
        field->setFocus(Qt::MouseFocusReason);
    sendMouseEvent(isDoubleClick ? QEvent::MouseButtonDblClick : QEvent::MouseButtonPress, pressPosition);
    if (releasePosition != pressPosition)
        sendMouseEvent(QEvent::MouseMove, releasePosition);
    sendMouseEvent(QEvent::MouseButtonRelease, releasePosition);
    if (widget && button == Qt::RightButton) {
        QContextMenuEvent menu(QContextMenuEvent::Mouse, releasePosition.toPoint(),
                               widget->mapToGlobal(releasePosition.toPoint()), modifiers);
        QCoreApplication::sendEvent(widget, &menu);
    }
}
