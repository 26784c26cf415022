#include "ui/panels/drop_down.h"

#include "ui/theme/theme.h"

#include <QApplication>
#include <QKeyEvent>
#include <QLineEdit>

// Milliseconds that the user needs to notice a new list. A click within this time was meant for the widget below the
// list.
static constexpr qint64 reactionTime = 700;

DropDown::DropDown(QWidget *field, bool sparesFields)
    : Popup(field)
    , field(field)
    , avoidsFields(sparesFields)
{}

void DropDown::open(OpenReason wish)
{
    setFocusPolicy(Qt::NoFocus);
    for (auto *part : findChildren<QWidget *>())
        if (!qobject_cast<QLineEdit *>(part))
            part->setFocusPolicy(Qt::NoFocus);
    isAbove = false;
    wish == ByUser ? unseenTimer.invalidate() : void(unseenTimer.start());
    popUp(field, KeepsFocusOutside);
    field->installEventFilter(this);
    if (auto *typing = QApplication::focusWidget())
        typing->installEventFilter(this);
}

QWidget *DropDown::clickTarget(QPoint place, const std::function<bool(const DropDown &list)> &isLeft)
{
    auto *top = QApplication::widgetAt(place), *list = top;
    while (list && !qobject_cast<DropDown *>(list))
        list = list->parentWidget();
    const auto *opened = static_cast<DropDown *>(list);
    if (!opened)
        return top;
    const bool isSeen = !opened->unseenTimer.isValid() || opened->unseenTimer.hasExpired(reactionTime);
    if (isSeen && !isLeft(*opened))
        return top;
    list->setAttribute(Qt::WA_TransparentForMouseEvents);
    top = QApplication::widgetAt(place);
    list->setAttribute(Qt::WA_TransparentForMouseEvents, false);
    return top;
}

bool DropDown::eventFilter(QObject *object, QEvent *event)
{
    if (!isOpen()) {
        object->removeEventFilter(this);
        return false;
    }
    // The list also closes when its field is hidden, because that may happen while the focus is in another field.
    if (event->type() == QEvent::Hide && object == field)
        close();
    const bool isKey = event->type() == QEvent::KeyPress || event->type() == QEvent::ShortcutOverride;
    if (isKey && static_cast<QKeyEvent *>(event)->key() == Qt::Key_Escape) {
        // If the focus is in another field, Esc closes the list, and is then also handled by the screen.
        const bool isOwn = this->isFieldOrPanel(qobject_cast<QWidget *>(object));
        if (event->type() == QEvent::ShortcutOverride) {
            event->setAccepted(isOwn); // prevents Esc from triggering a shortcut of the screen
            return isOwn;
        }
        close();
        Q_EMIT cancelled();
        return isOwn;
    }
    if (event->type() == QEvent::FocusOut) {
        const auto reason = static_cast<QFocusEvent *>(event)->reason();
        if (reason != Qt::ActiveWindowFocusReason && reason != Qt::PopupFocusReason &&
            !isAncestorOf(QApplication::focusWidget()))
            close();
    }
    return false;
}

// Returns the buttons at the end of the form that contains the field: the default button and those beside it, such as
// Cancel.
static QList<const QWidget *> dialogButtons(const QWidget *field)
{
    QList<const QWidget *> found;
    for (const auto *button : field->window()->findChildren<const QPushButton *>()) {
        const auto *form = OCContainer::containerOf(button);
        if (!button->isDefault() || !button->isVisible() || !form || !form->isAncestorOf(field))
            continue;
        const auto *line = button->parentWidget();
        for (const auto *other : line->findChildren<const QPushButton *>(QString(), Qt::FindDirectChildrenOnly))
            if (other->isVisible() && other->y() < button->geometry().bottom() &&
                other->geometry().bottom() > button->y())
                found.append(other);
    }
    return found;
}

QRect DropDown::rectOf(const QWidget *widget) const
{
    return {widget->mapTo(parentWidget(), QPoint()), widget->size()};
}

void DropDown::place()
{
    const int end = rectOf(field).top();
    if (isAbove) {
        // The upper edge doesn't move when the list gets shorter, because there may be a filter below the mouse that
        // the user is clicking.
        const int top = std::clamp(end - height(), 0, y());
        setGeometry(x(), top, width(), end - top);
    } else {
        choosePosition();
        isAbove = y() + height() <= end;
    }
}

void DropDown::choosePosition()
{
    placePopup(this, field);
    const auto *window = parentWidget();
    const auto isFree = [&](const QRect &place, const QList<QRect> &others) {
        return window->rect().contains(place) &&
               std::none_of(others.begin(), others.end(), [&](const QRect &other) { return place.intersects(other); });
    };
    const auto own = rectOf(field);
    const int gap = Theme::size(Theme::Gap) / 2;
    if (avoidsFields) {
        QList<QRect> others;
        for (const auto *other : window->findChildren<QWidget *>())
            if ((other->focusPolicy() & Qt::TabFocus) && other->isVisible() && !field->isAncestorOf(other) &&
                !other->isAncestorOf(field) && !isAncestorOf(other) && !covers(other))
                others.append(rectOf(other));
        if (isFree(geometry(), others))
            return;
        // Searches for the nearest position to the right where the list covers no field. It must not be too far from
        // its own field.
        QList<int> lefts{own.right() + gap}, tops{own.top()};
        for (const auto &other : others) {
            lefts.append(other.right() + gap);
            tops.append(other.top() - gap - height());
        }
        std::sort(lefts.begin(), lefts.end());
        for (const int x : lefts)
            for (const int y : tops)
                if (x > own.right() && x <= own.right() + width() && y <= own.bottom() && y + height() > own.top() &&
                    isFree({QPoint(x, y), size()}, others))
                    return move(x, y);
    }
    // There is no position without other fields, so the list may cover them. But it must not cover the buttons at the
    // end of the form.
    QList<QRect> last;
    for (const auto *button : dialogButtons(field))
        last.append(rectOf(button));
    const int beside = std::clamp(own.top(), 0, std::max(0, window->height() - height()));
    // If these buttons extend a little further to the right than the field, the list is placed beside them.
    int right = own.right();
    for (const auto &button : std::as_const(last))
        if (button.right() < own.right() + 4 * gap)
            right = std::max(right, button.right());
    // If there isn't enough space below the field, a position beside it is preferred, even if the list has to be
    // narrower. Above the field, the list would often cover important information.
    const int wide = std::clamp(window->width() - right - 2 * gap, width() * 3 / 4, width());
    for (const QRect &free :
         {geometry(), QRect(right + gap, beside, wide, height()), QRect(x(), own.top() - height(), width(), height())})
        if (isFree(free, last))
            return setGeometry(free);
    // If no position has enough space, the list gets shorter, and is placed above or below the field. If it would lose
    // more than half of its height, it is placed to the left of the field instead, where it covers the captions.
    int lowest = window->height();
    for (const auto &button : last)
        if (button.top() > own.bottom())
            lowest = std::min(lowest, button.top());
    const int below = lowest - gap - own.bottom(), above = own.top() - gap, most = std::max(below, above);
    if (const QPoint left(own.left() - gap - width(), beside); most < height() / 2 && isFree({left, size()}, last))
        return move(left);
    if (most >= minimumSizeHint().height()) {
        resize(width(), std::min(height(), most));
        move(x(), below > above ? own.bottom() + 1 : own.top() - height());
    }
}

void placePopup(QWidget *panel, const QWidget *field)
{
    const auto *window = panel->parentWidget();
    const QRect anchor(field->mapTo(window, QPoint()), field->size());
    const int below = anchor.bottom() + 1, above = anchor.top() - panel->height();
    const int right = anchor.right() + 1, left = anchor.left() - panel->width();
    const int lowest = window->height() - panel->height(), farthest = window->width() - panel->width();
    if (below > lowest && above < 0 && (right <= farthest || left >= 0))
        panel->move(right <= farthest ? right : left, std::max(0, lowest));
    else
        panel->move(std::clamp(anchor.x(), 0, std::max(0, farthest)), below <= lowest || above < 0 ? below : above);
}
