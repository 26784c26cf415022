#include "ui/input/double_click_filter.h"

#include "ui/input/type_ahead.h"
#include "ui/panels/popup.h"

#include <QAbstractButton>
#include <QApplication>
#include <QDeadlineTimer>
#include <QMouseEvent>
#include <QPointer>
#include <QStyleHints>

static constexpr auto repeatableProperty = "stepping";

namespace {

struct ChangedButton
{
    QPointer<const QAbstractButton> button;
    bool isTargetChanged;            // true if the button was already visible, but applies to another row now
    QDeadlineTimer ignoreUntil{400}; // milliseconds in which the user can't have noticed the change
};
QList<ChangedButton> fresh;

template <typename Kind>
const Kind *around(const QWidget *widget)
{
    while (widget && !qobject_cast<const Kind *>(widget))
        widget = widget->parentWidget();
    return static_cast<const Kind *>(widget);
}

// Whether a button has just appeared, or applies to another row since a moment ago. Ignores buttons in a Popup, which
// has its own protection.
bool isJustChanged(const QWidget *widget, bool isTargetChanged)
{
    const auto *button = around<QAbstractButton>(widget);
    return !DoubleClickFilter::acceptsDoubleClick(widget) && !around<Popup>(widget) &&
           std::ranges::any_of(fresh, [=](const ChangedButton &changed) {
               return changed.button == button && changed.isTargetChanged == isTargetChanged &&
                      !changed.ignoreUntil.hasExpired();
           });
}

void note(const QObject *object, bool isTargetChanged)
{
    const auto *button = qobject_cast<const QAbstractButton *>(object);
    if (!button)
        return;
    fresh.removeIf([](const ChangedButton &changed) { return changed.ignoreUntil.hasExpired(); });
    fresh.append({button, isTargetChanged});
}

} // namespace

void DoubleClickFilter::recordShown(const QObject *object) { note(object, false); }

void DoubleClickFilter::recordTargetChange(const QObject *object) { note(object, true); }

bool DoubleClickFilter::acceptsDoubleClick(const QWidget *widget)
{
    const auto *button = around<QAbstractButton>(widget);
    return !button || button->isCheckable() || button->property(repeatableProperty).toBool();
}

bool DoubleClickFilter::accepts(const QMouseEvent &press)
{
    static struct
    {
        QPointer<QWidget> widget; // the widget under the first press of a series
        QPoint place;
        quint64 began = 0, at = 0;
        Qt::MouseButton button = Qt::NoButton;
        bool isSecond = false, isOfPanel = false;
    } last;
    const auto place = press.globalPosition().toPoint();
    auto *widget = QApplication::widgetAt(place);
    const auto *hints = QGuiApplication::styleHints();
    const auto away = place - last.place;
    const bool isSamePlace = press.button() == last.button &&
                             std::max(std::abs(away.x()), std::abs(away.y())) <= hints->mouseDoubleClickDistance();
    // If the first press has closed a popup, the user may press again before they notice that. So the time for a
    // repeated press is longer in this case.
    const bool isClosed = last.isOfPanel && !(last.widget && last.widget->isVisible()) && !around<Popup>(widget);
    const bool isSoonAfter = press.timestamp() - last.at < quint64(hints->mouseDoubleClickInterval()) ||
                             (isClosed && press.timestamp() - last.began < quint64(TypeAhead::typingPause.count()));
    const bool isRepeated = isSamePlace && isSoonAfter;
    const bool isSameWidget = widget == last.widget;
    const bool isUnseen = isSamePlace && (isSameWidget || last.isSecond) && isJustChanged(widget, isSameWidget);
    if (!isRepeated) {
        last.widget = isUnseen ? nullptr : widget;
        last.isOfPanel = around<QAbstractButton>(widget) && around<Popup>(widget);
        last.began = press.timestamp();
    }
    last.place = place;
    last.at = press.timestamp();
    last.button = press.button();
    last.isSecond = isRepeated;
    return !isUnseen && (!isRepeated || (widget == last.widget && acceptsDoubleClick(widget)));
}

void DoubleClickFilter::allowRepeatedClicks(QAbstractButton *button) { button->setProperty(repeatableProperty, true); }
