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
    bool isTargetChanged;            // it was there before, and would act on something else now
    QDeadlineTimer ignoreUntil{400}; // sooner nobody aims at it
};
QList<ChangedButton> fresh;

template <typename Kind>
const Kind *around(const QWidget *widget)
{
    while (widget && !qobject_cast<const Kind *>(widget))
        widget = widget->parentWidget();
    return static_cast<const Kind *>(widget);
}

// A panel looks after itself.
bool isJustChanged(const QWidget *widget, bool isForNext)
{
    const auto *button = around<QAbstractButton>(widget);
    return !DoubleClickFilter::acceptsDoubleClick(widget) && !around<Popup>(widget) &&
           std::ranges::any_of(fresh, [=](const ChangedButton &one) {
               return one.button == button && one.isTargetChanged == isForNext && !one.ignoreUntil.hasExpired();
           });
}

void note(const QObject *object, bool isForNext)
{
    const auto *button = qobject_cast<const QAbstractButton *>(object);
    if (!button)
        return;
    fresh.removeIf([](const ChangedButton &one) { return one.ignoreUntil.hasExpired(); });
    fresh.append({button, isForNext});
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
        QPointer<QWidget> widget; // of the first of them
        QPoint place;
        quint64 began = 0, at = 0;
        Qt::MouseButton button = Qt::NoButton;
        bool isSecond = false, isOfPanel = false;
    } last;
    const auto place = press.globalPosition().toPoint();
    auto *widget = QApplication::widgetAt(place);
    const auto *hints = QGuiApplication::styleHints();
    const auto away = place - last.place;
    const bool isThere = press.button() == last.button &&
                         std::max(std::abs(away.x()), std::abs(away.y())) <= hints->mouseDoubleClickDistance();
    // Whoever presses a panel's button again may not have seen yet that the panel has closed.
    const bool isClosed = last.isOfPanel && !(last.widget && last.widget->isVisible()) && !around<Popup>(widget);
    const bool isAgain = press.timestamp() - last.at < quint64(hints->mouseDoubleClickInterval()) ||
                         (isClosed && press.timestamp() - last.began < quint64(TypeAhead::typingPause.count()));
    const bool follows = isThere && isAgain;
    const bool isSame = widget == last.widget;
    const bool isUnseen = isThere && (isSame || last.isSecond) && isJustChanged(widget, isSame);
    if (!follows) {
        last.widget = isUnseen ? nullptr : widget;
        last.isOfPanel = around<QAbstractButton>(widget) && around<Popup>(widget);
        last.began = press.timestamp();
    }
    last.place = place;
    last.at = press.timestamp();
    last.button = press.button();
    last.isSecond = follows;
    return !isUnseen && (!follows || (widget == last.widget && acceptsDoubleClick(widget)));
}

void DoubleClickFilter::allowRepeatedClicks(QAbstractButton *button) { button->setProperty(repeatableProperty, true); }
