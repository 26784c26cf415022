#include "ui/panels/drop_down.h"

#include "base/text/language.h"
#include "ui/forms/control.h"
#include "ui/input/type_ahead.h"
#include "ui/theme/theme.h"

#include <QApplication>
#include <QKeyEvent>
#include <QLineEdit>

// Milliseconds that the user needs to notice a new list. A click within this time was meant for the widget below the
// list.
static constexpr qint64 userReactionTimeMs = 700;

DropDown::DropDown(QWidget *field, bool avoidsFields)
    : Popup(field)
    , field(field)
    , avoidsFields(avoidsFields)
{}

void DropDown::open(OpenReason reason)
{
    // The focus stays in the field. Only a line edit in the list can take it.
    setFocusPolicy(Qt::NoFocus);
    for (auto *part : findChildren<QWidget *>())
        if (!qobject_cast<QLineEdit *>(part))
            part->setFocusPolicy(Qt::NoFocus);
    isAboveField = false;
    timeSinceSelectionRequired.invalidate();
    if (reason == Automatic)
        timeSinceAutomaticOpen.start();
    else
        timeSinceAutomaticOpen.invalidate();
    popUp(field, KeepsFocusOutside);
    field->installEventFilter(this);
    if (auto *focused = QApplication::focusWidget()) // the field itself or a part of it, such as its line edit
        focused->installEventFilter(this);
}

// Returns the widget that would be at this position without `cover`.
static QWidget *findWidgetBelow(QWidget *cover, QPoint position)
{
    cover->setAttribute(Qt::WA_TransparentForMouseEvents);
    auto *widget = QApplication::widgetAt(position);
    cover->setAttribute(Qt::WA_TransparentForMouseEvents, false);
    return widget;
}

QWidget *DropDown::findIntendedClickTarget(QPoint position, const std::function<bool(const DropDown &list)> &willClose)
{
    auto *topmostWidget = QApplication::widgetAt(position);
    auto *ancestor = topmostWidget;
    while (ancestor && !qobject_cast<DropDown *>(ancestor))
        ancestor = ancestor->parentWidget();
    if (auto *list = static_cast<DropDown *>(ancestor)) {
        const bool isOpenedByUser = !list->timeSinceAutomaticOpen.isValid();
        const bool isSeen = isOpenedByUser || list->timeSinceAutomaticOpen.hasExpired(userReactionTimeMs);
        const bool isMeantForList = isSeen && !willClose(*list);
        return isMeantForList ? topmostWidget : findWidgetBelow(list, position);
    }
    // The click is queued until the form is saved and closed. Then its dimmed background is gone, too.
    const bool isFormBeingSaved = isDimmedBackground(topmostWidget) && TypeAhead::queuesNewInput();
    return isFormBeingSaved ? findWidgetBelow(topmostWidget, position) : topmostWidget;
}

bool DropDown::eventFilter(QObject *object, QEvent *event)
{
    if (!isOpen()) { // open() installs the filter again
        object->removeEventFilter(this);
        return false;
    }
    // The list also closes when its field is hidden. If the focus is in another field at that time, no FocusOut event
    // would close the list.
    if (event->type() == QEvent::Hide && object == field)
        close();
    if (event->type() == QEvent::KeyPress || event->type() == QEvent::ShortcutOverride) {
        if (static_cast<QKeyEvent *>(event)->key() == Qt::Key_Escape)
            return handleEscape(qobject_cast<QWidget *>(object), event);
        if (timeSinceSelectionRequired.isValid())
            return ignoreKeyUntilRowIsSelected(static_cast<QKeyEvent *>(event));
    }
    if (event->type() == QEvent::FocusOut) {
        const auto reason = static_cast<QFocusEvent *>(event)->reason();
        // The focus comes back when the user returns to this window, or when a popup above it closes.
        const bool isTemporary = reason == Qt::ActiveWindowFocusReason || reason == Qt::PopupFocusReason;
        if (!isTemporary && !isAncestorOf(QApplication::focusWidget()))
            close();
    }
    return false;
}

// Returns true if the key has no further effect. If the focus is in another field, Esc closes the list, and is then
// also handled by the screen.
bool DropDown::handleEscape(const QWidget *receiver, QEvent *event)
{
    const bool isFocusInside = isInsideFieldOrList(receiver);
    if (event->type() == QEvent::ShortcutOverride) {
        event->setAccepted(isFocusInside); // prevents Esc from triggering a shortcut of the screen
        return isFocusInside;
    }
    close();
    Q_EMIT closedByEscape();
    // In a table, Esc also closes the cell editor. Otherwise, the next click would save the text.
    const bool hasFurtherEffect = !isFocusInside || Control::tableOfCellEditor(field);
    return !hasFurtherEffect;
}

// Returns true if the key is ignored: see requireSelection().
bool DropDown::ignoreKeyUntilRowIsSelected(QKeyEvent *event)
{
    const int key = event->key();
    const bool selectsRow =
        key == Qt::Key_Up || key == Qt::Key_Down || key == Qt::Key_PageUp || key == Qt::Key_PageDown;
    if (selectsRow || timeSinceSelectionRequired.hasExpired(TypeAhead::screenReadingPause.count())) {
        timeSinceSelectionRequired.invalidate();
        return false;
    }
    TypeAhead::ignoreKeysUntilPause(Language::text("list_row_unchosen"));
    event->accept(); // prevents the key from triggering a shortcut
    return true;
}

// Returns the buttons at the end of the form that contains the field: the default button and those beside it, such as
// Cancel.
static QList<const QWidget *> findDefaultButtonAndNeighbours(const QWidget *field)
{
    QList<const QWidget *> buttons;
    for (const auto *button : field->window()->findChildren<const QPushButton *>()) {
        const auto *form = OCContainer::containerOf(button);
        if (!button->isDefault() || !button->isVisible() || !form || !form->isAncestorOf(field))
            continue;
        const auto *buttonRow = button->parentWidget();
        for (const auto *other : buttonRow->findChildren<const QPushButton *>(QString(), Qt::FindDirectChildrenOnly)) {
            const bool isAtSameHeight =
                other->y() < button->geometry().bottom() && other->geometry().bottom() > button->y();
            if (other->isVisible() && isAtSameHeight)
                buttons.append(other);
        }
    }
    return buttons;
}

QRect DropDown::widgetRectInWindow(const QWidget *widget) const
{
    return {widget->mapTo(parentWidget(), QPoint()), widget->size()};
}

void DropDown::updatePosition()
{
    const int fieldTop = widgetRectInWindow(field).top();
    if (isAboveField) {
        // The list was just resized to its content. If it is shorter now, it is stretched to its old height, so that
        // its upper edge doesn't move. Otherwise, a filter there would move away while the user clicks it.
        const int previousTop = y();
        const int top = std::clamp(fieldTop - height(), 0, previousTop); // a longer list grows upwards
        const int heightDownToField = fieldTop - top;
        setGeometry(x(), top, width(), heightDownToField);
    } else {
        moveToBestPosition();
        isAboveField = y() + height() <= fieldTop;
    }
}

bool DropDown::fitsWithoutCovering(const QRect &place, const QList<QRect> &others) const
{
    const bool isInsideWindow = parentWidget()->rect().contains(place);
    return isInsideWindow &&
           std::none_of(others.begin(), others.end(), [&](const QRect &other) { return place.intersects(other); });
}

void DropDown::moveToBestPosition()
{
    placePopupNearField(this, field);
    const bool coversNoField = avoidsFields && moveWithoutCoveringFields();
    if (!coversNoField)
        moveWithoutCoveringButtons();
}

// If the list covers other fields, moves it to the nearest position to the right where it covers none. It must not be
// too far from its own field. Returns false if there is no such position.
bool DropDown::moveWithoutCoveringFields()
{
    QList<QRect> otherFields;
    for (const auto *other : parentWidget()->findChildren<QWidget *>()) {
        const bool isPartOfOwnField = field->isAncestorOf(other) || other->isAncestorOf(field);
        const bool isUsable = (other->focusPolicy() & Qt::TabFocus) && other->isVisible();
        if (isUsable && !isPartOfOwnField && !isAncestorOf(other) && !isCoveredByModalPopup(other))
            otherFields.append(widgetRectInWindow(other));
    }
    if (fitsWithoutCovering(geometry(), otherFields))
        return true;
    const auto fieldRect = widgetRectInWindow(field);
    const int gap = Theme::size(Theme::Gap) / 2;
    // Tries the positions directly to the right of a field or directly above it.
    QList<int> possibleLefts{fieldRect.right() + gap}, possibleTops{fieldRect.top()};
    for (const auto &other : otherFields) {
        possibleLefts.append(other.right() + gap);
        possibleTops.append(other.top() - gap - height());
    }
    std::sort(possibleLefts.begin(), possibleLefts.end());
    for (const int x : possibleLefts)
        for (const int y : possibleTops) {
            const bool isCloseAtRight = x > fieldRect.right() && x <= fieldRect.right() + width();
            const bool isAtSameHeight = y <= fieldRect.bottom() && y + height() > fieldRect.top();
            if (isCloseAtRight && isAtSameHeight && fitsWithoutCovering({QPoint(x, y), size()}, otherFields)) {
                move(x, y);
                return true;
            }
        }
    return false;
}

// Moves the list to a position where it may cover other fields, but not the buttons at the end of the form.
void DropDown::moveWithoutCoveringButtons()
{
    QList<QRect> formButtons;
    for (const auto *button : findDefaultButtonAndNeighbours(field))
        formButtons.append(widgetRectInWindow(button));
    const auto *window = parentWidget();
    const auto fieldRect = widgetRectInWindow(field);
    const int gap = Theme::size(Theme::Gap) / 2;
    // The buttons of a dialog often end a little further to the right than its fields. So the list must be beside both.
    // If a button is even further to the right, fitsWithoutCovering() refuses the position below.
    const int smallDistance = 4 * gap, maxRightEdge = fieldRect.right() + smallDistance;
    int rightEdge = fieldRect.right();
    for (const auto &button : std::as_const(formButtons))
        if (button.right() < maxRightEdge)
            rightEdge = std::max(rightEdge, button.right());
    // If there isn't enough space below the field, a position beside it is preferred, even if the list has to be
    // narrower. Above the field, the list would often cover important information.
    const int minWidth = width() * 3 / 4;
    const int widthBesideField = std::clamp(window->width() - rightEdge - 2 * gap, minWidth, width());
    const QRect rightOfField(rightEdge + gap, topBesideField(), widthBesideField, height());
    const QRect aboveField(x(), fieldRect.top() - height(), width(), height());
    const QRect currentPlace = geometry();
    for (const QRect &place : {currentPlace, rightOfField, aboveField})
        if (fitsWithoutCovering(place, formButtons)) {
            setGeometry(place);
            return;
        }
    shortenToFitBetween(formButtons);
}

int DropDown::topBesideField() const
{
    const int lowestTop = std::max(0, parentWidget()->height() - height());
    return std::clamp(widgetRectInWindow(field).top(), 0, lowestTop);
}

// Makes the list shorter, so that it fits below the field and above the buttons, or above the field. If it would lose
// more than half of its height, places it to the left of the field instead, where it covers the captions.
void DropDown::shortenToFitBetween(const QList<QRect> &formButtons)
{
    const auto fieldRect = widgetRectInWindow(field);
    const int gap = Theme::size(Theme::Gap) / 2;
    int bottomLimit = parentWidget()->height();
    for (const auto &button : formButtons)
        if (button.top() > fieldRect.bottom())
            bottomLimit = std::min(bottomLimit, button.top());
    const int heightBelow = bottomLimit - gap - fieldRect.bottom(), heightAbove = fieldRect.top() - gap;
    const int maxHeight = std::max(heightBelow, heightAbove);
    const QPoint leftOfField(fieldRect.left() - gap - width(), topBesideField());
    if (maxHeight < height() / 2 && fitsWithoutCovering({leftOfField, size()}, formButtons)) {
        move(leftOfField);
        return;
    }
    if (maxHeight >= minimumSizeHint().height()) { // otherwise, the list stays where it is and covers buttons
        resize(width(), std::min(height(), maxHeight));
        move(x(), heightBelow > heightAbove ? fieldRect.bottom() + 1 : fieldRect.top() - height());
    }
}

void placePopupNearField(QWidget *panel, const QWidget *field)
{
    const auto *window = panel->parentWidget();
    const QRect fieldRect(field->mapTo(window, QPoint()), field->size());
    const int yBelow = fieldRect.bottom() + 1, yAbove = fieldRect.top() - panel->height();
    const int xRight = fieldRect.right() + 1, xLeft = fieldRect.left() - panel->width();
    const int maxY = window->height() - panel->height(), maxX = window->width() - panel->width();
    const bool fitsBelow = yBelow <= maxY, fitsAbove = yAbove >= 0;
    const bool fitsRight = xRight <= maxX, fitsLeft = xLeft >= 0;
    const bool fitsOnlyBeside = !fitsBelow && !fitsAbove && (fitsRight || fitsLeft);
    if (fitsOnlyBeside) {
        panel->move(fitsRight ? xRight : xLeft, std::max(0, maxY)); // at the lower edge of the window
    } else {
        const bool isAbove = fitsAbove && !fitsBelow;
        panel->move(std::clamp(fieldRect.x(), 0, std::max(0, maxX)), isAbove ? yAbove : yBelow);
    }
}
