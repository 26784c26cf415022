#include "ui/hands/second_press.h"

#include <QAbstractButton>
#include <QApplication>
#include <QMouseEvent>
#include <QPointer>
#include <QStyleHints>

static constexpr auto stepping = "stepping";

bool SecondPress::takesBoth(const QWidget *widget)
{
    const QAbstractButton *button = nullptr;
    while (widget && !(button = qobject_cast<const QAbstractButton *>(widget)))
        widget = widget->parentWidget();
    return !button || button->isCheckable() || button->property(stepping).toBool();
}

bool SecondPress::counts(const QMouseEvent &press)
{
    static struct
    {
        QPointer<QWidget> widget; // of the first of them
        QPoint place;
        quint64 at = 0;
        Qt::MouseButton button = Qt::NoButton;
    } last;
    const auto place = press.globalPosition().toPoint();
    auto *widget = QApplication::widgetAt(place);
    const auto *hints = QGuiApplication::styleHints();
    const auto away = place - last.place;
    const bool follows = press.button() == last.button &&
                         press.timestamp() - last.at < quint64(hints->mouseDoubleClickInterval()) &&
                         std::max(std::abs(away.x()), std::abs(away.y())) <= hints->mouseDoubleClickDistance();
    if (!follows)
        last.widget = widget;
    last.place = place;
    last.at = press.timestamp();
    last.button = press.button();
    return !follows || (widget == last.widget && takesBoth(widget));
}

void SecondPress::steps(QAbstractButton *button) { button->setProperty(stepping, true); }
