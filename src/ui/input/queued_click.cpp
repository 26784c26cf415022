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

static constexpr auto bypassesClickQueueProperty = "bypassesClickQueue";
static constexpr auto repeatedClicksProperty = "acceptsRepeatedClicks";

static bool isReplayingClick = false;

namespace {

struct RecentButtonChange
{
    QPointer<const QAbstractButton> button;
    ButtonChange change;
    QDeadlineTimer ignoreUntil{400}; // milliseconds in which the user can't have noticed the change
};
QList<RecentButtonChange> recentButtonChanges;

template <typename Kind>
const Kind *findSelfOrAncestor(const QWidget *widget)
{
    for (; widget; widget = widget->parentWidget())
        if (const auto *found = qobject_cast<const Kind *>(widget))
            return found;
    return nullptr;
}

// Whether each press of a double click has an effect. False for a normal button, but true for a checkbox, for example.
bool acceptsRepeatedClicks(const QAbstractButton *button)
{
    return button->isCheckable() || button->property(repeatedClicksProperty).toBool();
}

} // namespace

void allowRepeatedClicks(QAbstractButton *button) { button->setProperty(repeatedClicksProperty, true); }

void recordButtonChange(const QObject *object, ButtonChange change)
{
    const auto *button = qobject_cast<const QAbstractButton *>(object);
    if (!button)
        return;
    recentButtonChanges.removeIf([](const RecentButtonChange &recent) { return recent.ignoreUntil.hasExpired(); });
    recentButtonChanges.append({button, change});
}

bool isHandlingClick() { return isReplayingClick || QApplication::mouseButtons() != Qt::NoButton; }

void allowClicksToBypassQueue(QWidget *panel) { panel->setProperty(bypassesClickQueueProperty, true); }

// A button that shows a changing number has an object name, which identifies it instead of its text.
static bool isIdentifiedByObjectName(const QAbstractButton *button) { return !button->objectName().isEmpty(); }

// Returns a text that identifies the clicked item. For a button, that is its text, because the text changes if the
// button gets another function.
static QString itemIdAt(const QWidget *widget, QPoint position)
{
    if (const auto *button = qobject_cast<const QAbstractButton *>(widget))
        return isIdentifiedByObjectName(button) ? button->objectName() : button->text();
    const auto *locator = dynamic_cast<const PaintedItemLocator *>(widget);
    if (!locator) // the clicked widget may be the viewport of the view that paints the items
        locator = dynamic_cast<const PaintedItemLocator *>(widget->parentWidget());
    return locator ? locator->itemIdAt(position) : QString();
}

QueuedClick::QueuedClick(const QMouseEvent &press, const QueuedClick *previous,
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
    if (previous)
        compareWith(*previous);
}

// Whether the button has changed so recently that the user can't have noticed. If a new button has appeared, only a
// user who was still clicking the previous screen hits it by mistake.
static bool hasButtonJustChanged(const QAbstractButton *button, bool wasClickingPreviousScreen)
{
    return std::ranges::any_of(recentButtonChanges, [&](const RecentButtonChange &recent) {
        const bool isChangeRecent = recent.button == button && !recent.ignoreUntil.hasExpired();
        return isChangeRecent && (recent.change == ButtonChange::AppliesToOtherRow || wasClickingPreviousScreen);
    });
}

void QueuedClick::compareWith(const QueuedClick &previous)
{
    isSameWidget = widget == previous.widget;
    isSameItem = isSameWidget && itemId == previous.itemId;
    isItemAlreadyOpening = isSameItem && (previous.isDoubleClick || previous.isItemAlreadyOpening);
    const auto *hints = QGuiApplication::styleHints();
    const auto distance = globalPosition - previous.globalPosition;
    const bool hasMouseMoved =
        std::max(std::abs(distance.x()), std::abs(distance.y())) > hints->mouseDoubleClickDistance();
    if (hasMouseMoved || button != previous.button)
        return; // the click doesn't repeat the previous one

    const quint64 timeSincePreviousPress = pressTime - previous.pressTime;
    const bool isInPopup = findSelfOrAncestor<Popup>(widget);
    // If a click has closed a popup, the user may click several times before they notice that.
    const bool isPreviousButtonVisible = previous.widget && previous.widget->isVisible();
    const bool hasPreviousClosedPopup = previous.isOnPopupButton && !isPreviousButtonVisible;
    const bool wasPreviousMeantForPopup = hasPreviousClosedPopup || previous.isMeantForClosedPopup;
    const auto timeToNoticeClosing = quint64(TypeAhead::typingPause.count());
    isMeantForClosedPopup = wasPreviousMeantForPopup && !isInPopup && timeSincePreviousPress < timeToNoticeClosing;
    isSecondPress = isMeantForClosedPopup || timeSincePreviousPress < quint64(hints->mouseDoubleClickInterval());
    // The mouse hasn't moved. So if another widget is below it now, that widget has appeared after the first press.
    isOnRevealedWidget = isSecondPress && (!isSameWidget || previous.isOnRevealedWidget);

    const auto *pressedButton = findSelfOrAncestor<QAbstractButton>(widget);
    // The user has already repeated the previous click, because the screen seemed not to react.
    const bool wasClickingPreviousScreen = previous.isSecondPress;
    isButtonChangeUnnoticed = !isInPopup && // a popup has its own protection
                              hasButtonJustChanged(pressedButton, wasClickingPreviousScreen);
}

bool QueuedClick::isTargetCovered() const
{
    return QApplication::widgetAt(widget->mapToGlobal(pressPosition).toPoint()) != widget;
}

bool QueuedClick::isExemptFromQueue() const
{
    const bool isMenuOpen = QApplication::activePopupWidget();
    if (!widget || isMenuOpen)
        return true;
    const bool isOnGuestDisplay = widget->window()->windowType() == Qt::Tool; // no other window has this type
    if (isOnGuestDisplay)
        return true;
    const auto *panel = widget.data();
    while (panel && !panel->property(bypassesClickQueueProperty).toBool())
        panel = panel->parentWidget();
    const bool isInExemptPanel = panel;
    return isInExemptPanel;
}

bool QueuedClick::isOnButtonWithTextKey(const char *textKey) const
{
    const auto textKeyOfWidget = widget->property("key_text").toString(); // stored by setText(widget, textKey)
    return button == Qt::LeftButton && textKeyOfWidget == QLatin1String(textKey);
}

// Finds the widget to which Qt would give the focus after a mouse press: the clicked one, or the nearest parent that
// accepts the focus.
QWidget *QueuedClick::findWidgetToFocus() const
{
    const auto acceptsClickFocus = [](const QWidget *control) { return control->focusPolicy() & Qt::ClickFocus; };
    auto *candidate = widget.data();
    while (candidate) {
        auto *focusReceiver = candidate;
        while (focusReceiver->focusProxy())
            focusReceiver = focusReceiver->focusProxy();
        const bool isFocusedByClick = acceptsClickFocus(candidate) && acceptsClickFocus(focusReceiver);
        if (candidate->isEnabled() && isFocusedByClick)
            return candidate;
        if (focusReceiver->hasFocus()) // the click is inside the control that has the focus, and doesn't move it
            return focusReceiver;
        candidate = candidate->isWindow() ? nullptr : candidate->parentWidget();
    }
    return nullptr;
}

bool QueuedClick::isOnSuggestion() const
{
    // A click on a row arrives at the viewport of the table.
    const auto *table = widget ? qobject_cast<const QTableView *>(widget->parentWidget()) : nullptr;
    return table && qobject_cast<const SuggestDataGrid *>(table->parentWidget());
}

bool QueuedClick::isRepetition(bool isBusy, bool isPreviousPending) const
{
    if (isOnRevealedWidget)
        return true;
    const bool isRepeatedWhileBusy = isBusy && isSameItem;
    const auto *pressedButton = findSelfOrAncestor<QAbstractButton>(widget);
    if (!pressedButton)
        return isRepeatedWhileBusy && (isItemAlreadyOpening || isPreviousPending);
    if (acceptsRepeatedClicks(pressedButton))
        return false;
    return isSecondPress || isButtonChangeUnnoticed || isRepeatedWhileBusy;
}

bool QueuedClick::isOnLastClickedButton() const
{
    const auto *pressedButton = findSelfOrAncestor<QAbstractButton>(widget);
    return isSameWidget && pressedButton && !acceptsRepeatedClicks(pressedButton);
}

bool QueuedClick::canDoubleClickOpenItem() const
{
    // The first press has selected the item of a list. A button has nothing to select.
    const bool isOnButton =
        qobject_cast<QAbstractButton *>(widget) || qobject_cast<QAbstractButton *>(findWidgetToFocus());
    return isSameItem && !isItemAlreadyOpening && !isOnButton;
}

void QueuedClick::recordRelease(const QMouseEvent &event)
{
    isReleased = true;
    if (widget)
        releasePosition = widget->mapFromGlobal(event.globalPosition());
}

QString QueuedClick::buttonText() const
{
    const auto *clickedButton = qobject_cast<const QAbstractButton *>(widget);
    if (!clickedButton)
        return {};
    // The button may have another function now. Unless `itemId` is an object name, it is the text that the user has
    // clicked.
    return QString(isIdentifiedByObjectName(clickedButton) ? clickedButton->text() : itemId).remove(u'&');
}

bool QueuedClick::isTargetUnchanged() const
{
    if (!widget || !widget->isVisible() || !widget->isEnabled() || Popup::isCoveredByModalPopup(widget))
        return false;
    // If the rows of a list have changed since the first press of a double click, the list finds the clicked row
    // itself.
    const bool isDoubleClickInList = isDoubleClick && qobject_cast<QAbstractItemView *>(widget->parentWidget());
    return isDoubleClickInList || itemIdAt(widget, pressPosition.toPoint()) == itemId;
}

void QueuedClick::sendMouseEvent(QEvent::Type type, QPointF position) const
{
    if (!widget)
        return;
    const auto changedButton = type == QEvent::MouseMove ? Qt::NoButton : button;
    const auto heldButtons = type == QEvent::MouseButtonRelease ? Qt::NoButton : button;
    QMouseEvent event(type, position, widget->mapToGlobal(position), changedButton, heldButtons, modifiers);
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
