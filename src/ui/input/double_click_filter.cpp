#include "ui/input/double_click_filter.h"

#include "ui/input/type_ahead.h"
#include "ui/panels/popup.h"

#include <QAbstractButton>
#include <QApplication>
#include <QDeadlineTimer>
#include <QMouseEvent>
#include <QPointer>
#include <QStyleHints>

static constexpr auto repeatedClicksProperty = "stepping";

namespace {

struct RecentPushButtonChange
{
    QPointer<const QAbstractButton> button;
    bool appliesToOtherRowNow;       // true if the button was already visible, but applies to another row now
    QDeadlineTimer ignoreUntil{400}; // milliseconds in which the user can't have noticed the change
};
QList<RecentPushButtonChange> recentlyChangedPushButtons;

template <typename Kind>
const Kind *findSelfOrAncestor(const QWidget *widget)
{
    while (widget && !qobject_cast<const Kind *>(widget))
        widget = widget->parentWidget();
    return static_cast<const Kind *>(widget);
}

// Whether the button has just appeared. If `isTargetChanged`, whether it was already visible, but has just been
// assigned to another row. Ignores buttons in a Popup, which has its own protection.
bool hasPushButtonJustChanged(const QWidget *widget, bool isTargetChanged)
{
    const auto *button = findSelfOrAncestor<QAbstractButton>(widget);
    return !DoubleClickFilter::acceptsBothClicks(widget) && !findSelfOrAncestor<Popup>(widget) &&
           std::ranges::any_of(recentlyChangedPushButtons, [=](const RecentPushButtonChange &changed) {
               return changed.button == button && changed.appliesToOtherRowNow == isTargetChanged &&
                      !changed.ignoreUntil.hasExpired();
           });
}

void recordPushButtonChange(const QObject *object, bool isTargetChanged)
{
    const auto *button = qobject_cast<const QAbstractButton *>(object);
    if (!button)
        return;
    recentlyChangedPushButtons.removeIf(
        [](const RecentPushButtonChange &changed) { return changed.ignoreUntil.hasExpired(); });
    recentlyChangedPushButtons.append({button, isTargetChanged});
}

} // namespace

void DoubleClickFilter::recordWidgetShown(const QObject *object) { recordPushButtonChange(object, false); }

void DoubleClickFilter::recordButtonTargetRowChange(const QObject *object) { recordPushButtonChange(object, true); }

bool DoubleClickFilter::acceptsBothClicks(const QWidget *widget)
{
    const auto *button = findSelfOrAncestor<QAbstractButton>(widget);
    return !button || button->isCheckable() || button->property(repeatedClicksProperty).toBool();
}

bool DoubleClickFilter::acceptsPress(const QMouseEvent &press)
{
    static struct
    {
        QPointer<QWidget> widget; // the widget under the first press of a series
        QPoint position;
        quint64 firstPressTime = 0, lastPressTime = 0;
        Qt::MouseButton button = Qt::NoButton;
        bool wasRepeated = false, isInPopup = false;
    } lastPress;
    const auto position = press.globalPosition().toPoint();
    auto *widget = QApplication::widgetAt(position);
    const auto *hints = QGuiApplication::styleHints();
    const auto distance = position - lastPress.position;
    const bool isSamePlace =
        press.button() == lastPress.button &&
        std::max(std::abs(distance.x()), std::abs(distance.y())) <= hints->mouseDoubleClickDistance();
    // If the first press has closed a popup, the user may press again before they notice that. So the time for a
    // repeated press is longer in this case.
    const bool isPopupClosed = lastPress.isInPopup && !(lastPress.widget && lastPress.widget->isVisible()) &&
                               !findSelfOrAncestor<Popup>(widget);
    const bool isSoonAfter =
        press.timestamp() - lastPress.lastPressTime < quint64(hints->mouseDoubleClickInterval()) ||
        (isPopupClosed && press.timestamp() - lastPress.firstPressTime < quint64(TypeAhead::typingPause.count()));
    const bool isRepeated = isSamePlace && isSoonAfter;
    const bool isSameWidget = widget == lastPress.widget;
    const bool isTargetUnseen =
        isSamePlace && (isSameWidget || lastPress.wasRepeated) && hasPushButtonJustChanged(widget, isSameWidget);
    if (!isRepeated) {
        lastPress.widget = isTargetUnseen ? nullptr : widget;
        lastPress.isInPopup = findSelfOrAncestor<QAbstractButton>(widget) && findSelfOrAncestor<Popup>(widget);
        lastPress.firstPressTime = press.timestamp();
    }
    lastPress.position = position;
    lastPress.lastPressTime = press.timestamp();
    lastPress.button = press.button();
    lastPress.wasRepeated = isRepeated;
    return !isTargetUnseen && (!isRepeated || (widget == lastPress.widget && acceptsBothClicks(widget)));
}

void DoubleClickFilter::allowRepeatedClicks(QAbstractButton *button)
{
    button->setProperty(repeatedClicksProperty, true);
}
