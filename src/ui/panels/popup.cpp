#include "ui/panels/popup.h"

#include "base/user_action.h"
#include "ui/forms/control.h"
#include "ui/forms/layout.h"
#include "ui/input/type_ahead.h"
#include "ui/panels/selection.h"
#include "ui/theme/theme.h"

#include <QAbstractButton>
#include <QAbstractItemView>
#include <QApplication>
#include <QKeyEvent>
#include <QPainter>

// All open popups, in the order in which they lie on top of each other. The topmost is the last one.
class PopupStack : public QObject
{
    Q_OBJECT

public:
    static PopupStack &get()
    {
        static auto *stack = new PopupStack;
        return *stack;
    }

    // Adds a popup. Returns the popup that has to stay above it, such as the lock window, or null.
    Popup *add(Popup *popup)
    {
        if (openPopups.isEmpty())
            qApp->installEventFilter(this);
        auto *topmostPopup = openPopups.isEmpty() ? nullptr : openPopups.last();
        const bool isTopmostFixed = topmostPopup && topmostPopup->staysAboveOtherPopups;
        if (isTopmostFixed)
            openPopups.insert(openPopups.size() - 1, popup);
        else
            openPopups.append(popup);
        Q_EMIT openPopupsChanged();
        return isTopmostFixed ? topmostPopup : nullptr;
    }
    void remove(Popup *popup)
    {
        if (!openPopups.removeOne(popup))
            return;
        if (openPopups.isEmpty())
            qApp->removeEventFilter(this);
        Q_EMIT openPopupsChanged();
    }

    void closeModelessPopupsOfScreen(const QWidget *screen)
    {
        for (auto *popup : openPopupsFromTopmost()) {
            if (!openPopups.contains(popup) || popup->mode != Popup::Modeless)
                continue;
            const bool isInMiddleOfWindow = !popup->anchorWidget; // so it was opened by the current screen
            const bool belongsToScreen = isInMiddleOfWindow || screen->isAncestorOf(popup->anchorWidget);
            if (belongsToScreen)
                popup->handleOutsideClick(); // closes it, as a click outside would
        }
    }

    void closeAllPopups()
    {
        while (!openPopups.isEmpty())
            openPopups.last()->closePopup();
    }

    // Returns the modal popup that covers the widget, or null.
    Popup *findModalPopupCoveringWidget(const QWidget *widget) const
    {
        for (auto position = openPopups.crbegin(); position != openPopups.crend(); ++position) {
            auto *popup = *position;
            const bool belongsToPopup = popup->contains(widget) || widget == popup->dimmedBackground;
            if (belongsToPopup)
                return nullptr;
            if (popup->mode == Popup::Modal && popup->window() == widget->window())
                return popup;
        }
        return nullptr;
    }

    // The selected text in the fields that get the focus back when a popup closes.
    QHash<const Popup *, SavedTextSelection> savedTextSelections;
    // Unlike QApplication::focusWidget(), this is updated only when a focus change has ended.
    QPointer<QWidget> focusWidgetAfterFocusChange;
    // The key press or click that closed a popup most recently.
    UserActionId lastClosingAction;

Q_SIGNALS:
    void openPopupsChanged();

protected:
    bool eventFilter(QObject *object, QEvent *event) override
    {
        auto *widget = qobject_cast<QWidget *>(object);
        if (!widget)
            return false;
        if (event->type() == QEvent::KeyPress || event->type() == QEvent::MouseButtonPress)
            if (auto *popup = Popup::findContainingPopup(widget))
                popup->isUnread = false;
        if (event->type() == QEvent::KeyPress) {
            // The user may have opened the popup with Enter and still hold the key down. That must not press a button
            // here.
            const auto *key = static_cast<QKeyEvent *>(event);
            const bool isEnter = key->key() == Qt::Key_Return || key->key() == Qt::Key_Enter;
            const bool isIgnored = isEnter && key->isAutoRepeat();
            return isIgnored;
        }
        // The window on the guest's own screen is a tool window. A click there must not close popups on the
        // receptionist's screen.
        const bool isOnGuestDisplay = widget->window()->windowType() == Qt::Tool;
        if (!isOnGuestDisplay && (event->type() == QEvent::MouseButtonPress || event->type() == QEvent::Wheel)) {
            notifyPopupsOfClick(widget);
        } else if (event->type() == QEvent::Resize) {
            for (auto *popup : std::as_const(openPopups))
                if (popup->parentWidget() == widget)
                    popup->fitSizeAndPosition();
        }
        return false;
    }

private:
    PopupStack()
    {
        connect(qApp, &QApplication::focusChanged, this,
                [this](QWidget *, QWidget *focused) { handleFocusChange(focused); });
    }

    // If the focus has moved to a widget that a modal popup covers, returns it to the popup.
    void handleFocusChange(QWidget *focused)
    {
        focusWidgetAfterFocusChange = focused;
        auto *popup = focused ? findModalPopupCoveringWidget(focused) : nullptr;
        if (!popup)
            return;
        // The covered widget gets the focus when the popup closes, unless the user has already gone on.
        const bool isCausedByLatestAction = UserActionId::current().isLatest();
        if (isCausedByLatestAction)
            Popup::setFocusAfterClose(focused);
        QWidget *widgetInPopup = popup->focusWidget();
        if (!widgetInPopup)
            widgetInPopup = popup;
        widgetInPopup->setFocus(Qt::PopupFocusReason); // with this reason, the field below keeps its selection
    }

    // Returns a copy, because handleOutsideClick() may close popups.
    QList<Popup *> openPopupsFromTopmost() const { return {openPopups.crbegin(), openPopups.crend()}; }

    // Calls handleOutsideClick() of the popups above the clicked widget.
    void notifyPopupsOfClick(const QWidget *clicked)
    {
        for (auto *popup : openPopupsFromTopmost()) {
            if (!openPopups.contains(popup))
                continue;
            // A click on its own field doesn't close a drop-down list.
            const auto *field = popup->mode == Popup::KeepsFocusOutside ? popup->anchorWidget.data() : nullptr;
            const bool isClickOnField = field && (field == clicked || field->isAncestorOf(clicked));
            if (popup->contains(clicked) || popup->mode == Popup::Modal || isClickOnField)
                return;
            popup->handleOutsideClick();
        }
    }

    QList<Popup *> openPopups;
};

namespace {

// The dimmed background of a modal popup. It covers the whole window.
struct Backdrop : QWidget
{
    explicit Backdrop(QWidget *window)
        : QWidget(window)
    {
        setAttribute(Qt::WA_NoMousePropagation);
    }
    void paintEvent(QPaintEvent *) override
    {
        auto colour = Theme::colour(Theme::Text);
        colour.setAlphaF(0.2F);
        QPainter(this).fillRect(rect(), colour);
    }
    // The click has no effect, so what the user types next isn't meant for the popup.
    void mousePressEvent(QMouseEvent *) override { TypeAhead::requireReading(this); }
};

} // namespace

Popup::Popup(QWidget *owner)
    : OCContainer(owner) // "OC" stands for opened() and closed()
    , deletesOnClose(!owner)
{
    hide();
    setFocusPolicy(Qt::ClickFocus);
    setAttribute(Qt::WA_NoMousePropagation);
    if (owner) // popUp() makes the window the parent, so Qt doesn't delete the popup together with its owner
        connect(owner, &QObject::destroyed, this, &QObject::deleteLater);
}

Popup::~Popup()
{
    PopupStack::get().remove(this);
    delete dimmedBackground;
}

bool Popup::isCoveredByModalPopup(const QWidget *widget)
{
    return PopupStack::get().findModalPopupCoveringWidget(widget);
}

bool Popup::isDimmedBackground(const QWidget *widget) { return dynamic_cast<const Backdrop *>(widget); }

bool Popup::canUserReach(const QWidget *widget)
{
    const auto *popup = findContainingPopup(widget);
    return !isCoveredByModalPopup(widget) && (!popup || popup->isShown);
}

void Popup::setFocusAfterClose(QWidget *coveredWidget)
{
    auto &stack = PopupStack::get();
    auto *popup = stack.findModalPopupCoveringWidget(coveredWidget);
    if (!popup || popup->previousFocus == coveredWidget)
        return;
    popup->previousFocus = coveredWidget;
    stack.savedTextSelections[popup] = SavedTextSelection::ofWholeText(coveredWidget);
}

Popup *Popup::findContainingPopup(const QWidget *widget)
{
    while (widget && !qobject_cast<const Popup *>(widget))
        widget = widget->parentWidget();
    return static_cast<Popup *>(const_cast<QWidget *>(widget));
}

bool Popup::closeFocusedPostponableQuestion()
{
    auto *popup = findContainingPopup(QApplication::focusWidget());
    return popup && popup->closePostponableQuestion();
}

void Popup::markUnread(const QWidget *widget)
{
    if (auto *popup = findContainingPopup(widget))
        popup->isUnread = true;
}

void Popup::raiseFieldMessageBelowModalPopups(QWidget *message, const QWidget *field)
{
    message->raise();
    if (const auto *popup = PopupStack::get().findModalPopupCoveringWidget(field); popup && popup->dimmedBackground)
        message->stackUnder(popup->dimmedBackground);
}

void Popup::connectToPopupChanges(QObject *owner, std::function<void()> function)
{
    connect(&PopupStack::get(), &PopupStack::openPopupsChanged, owner, std::move(function));
}

void Popup::closeModelessPopupsOfScreen(const QWidget *screen)
{
    PopupStack::get().closeModelessPopupsOfScreen(screen);
}

void Popup::closeAllPopups() { PopupStack::get().closeAllPopups(); }

QWidget *Popup::applicationWindow()
{
    auto *window = QApplication::activeWindow();
    if (!window)
        for (auto *candidate : QApplication::topLevelWidgets())
            if (candidate->isVisible() && candidate->windowType() == Qt::Window)
                window = candidate;
    while (window && window->parentWidget()) // for example, a file dialog belongs to the main window
        window = window->parentWidget()->window();
    return window;
}

void Popup::popUp(QWidget *newAnchor, Mode newMode)
{
    if (isShown)
        return;
    auto *window = newAnchor ? newAnchor->window() : applicationWindow();
    if (window != parentWidget())
        setParent(window, window ? Qt::Widget : Qt::Dialog); // without a window, the popup is a window of its own
    anchorWidget = newAnchor;
    mode = newMode;
    wasDragged = false;
    rememberFocusOf(window);
    isShown = true;
    const auto *popupAbove = PopupStack::get().add(this); // for example the lock window
    if (mode == Modal && window) {
        dimmedBackground = new Backdrop(window);
        dimmedBackground->show();
        dimmedBackground->setFocus(Qt::PopupFocusReason); // so that the field below keeps its selection
    }
    raise();
    if (popupAbove && popupAbove->dimmedBackground) { // puts this popup and its background below the other one
        stackUnder(popupAbove->dimmedBackground);
        if (dimmedBackground)
            dimmedBackground->stackUnder(this);
    }
    show();
    fitSizeAndPosition();
    if (mode != KeepsFocusOutside && !contains(this->window()->focusWidget()))
        setInitialFocus();
    if (mode != KeepsFocusOutside && !isExpectedByUser())
        TypeAhead::requireReading(this);
}

void Popup::rememberFocusOf(const QWidget *window)
{
    auto &stack = PopupStack::get();
    previousFocus = window ? window->focusWidget() : nullptr;
    const bool takesFocus = mode != KeepsFocusOutside;
    // If the focus is in the editor of a table cell, the editor closes now. So the table gets the focus back later.
    if (auto *table = takesFocus ? Control::tableOfCellEditor(previousFocus) : nullptr)
        previousFocus = table;
    // The popup may open because the user is leaving a field. At this moment, the next field is getting the focus, but
    // its text isn't selected yet. So the whole text has to be selected when the popup closes.
    const bool isFocusChanging = takesFocus && previousFocus && previousFocus == QApplication::focusWidget() &&
                                 previousFocus != stack.focusWidgetAfterFocusChange;
    stack.savedTextSelections[this] =
        isFocusChanging ? SavedTextSelection::ofWholeText(previousFocus) : SavedTextSelection::of(previousFocus);
}

bool Popup::isExpectedByUser() const
{
    const bool isOpenedByReply = !UserActionId::isHandlingInput();
    if (isOpenedByReply)
        return false;
    // A question has no fields, so the focus is on a button.
    const bool isQuestion = mode == Modal && qobject_cast<QAbstractButton *>(window()->focusWidget());
    if (!isQuestion)
        return true;
    // Keys that were already queued can't be the answer. Neither can a second Enter on the button that has opened the
    // question. This button may also have been in a popup that has just closed.
    const bool isOpenedByButton =
        qobject_cast<QAbstractButton *>(previousFocus) || PopupStack::get().lastClosingAction.isLatest();
    return !isOpenedByButton && !TypeAhead::isInputQueued();
}

void Popup::closePopup()
{
    if (!isShown)
        return;
    isShown = false;
    // If the focused widget was disabled, for example together with its form, no widget has the focus now. A modal
    // popup is then treated as if it had the focus.
    const auto *focused = window()->focusWidget();
    const bool isFocusInside = focused ? contains(focused) : mode == Modal;
    const bool hadFocus = isFocusInside && !isWindow(); // a window of its own leaves the other focus unchanged
    if (hadFocus)
        PopupStack::get().lastClosingAction = UserActionId::current();
    PopupStack::get().remove(this);
    delete dimmedBackground;
    const auto selection = PopupStack::get().savedTextSelections.take(this);
    if (hadFocus && previousFocus)
        returnFocus(selection);
    hide();
    const auto *popupBelow = findContainingPopup(window()->focusWidget());
    if (hadFocus && popupBelow && popupBelow->isUnread)
        TypeAhead::requireReading(popupBelow);
    if (deletesOnClose) // later, because the caller may open the popup again now
        QMetaObject::invokeMethod(this, &Popup::deleteUnlessOpen, Qt::QueuedConnection);
}

void Popup::deleteUnlessOpen()
{
    if (!isShown)
        deleteLater();
}

void Popup::returnFocus(const SavedTextSelection &selection)
{
    if (previousFocus->isVisible() && previousFocus->isEnabled()) {
        previousFocus->setFocus(Qt::PopupFocusReason);
        selection.restore(previousFocus);
        return;
    }
    auto *container = containerOf(previousFocus);
    if (container && container->isVisible())
        container->moveFocusToContainer();
}

void Popup::fitSizeAndPosition()
{
    ensurePolished();
    QSize size = sizeHint();
    if (layout() && layout()->hasHeightForWidth())
        size.setHeight(layout()->totalHeightForWidth(size.width()));
    if (auto *window = parentWidget()) {
        size = size.boundedTo(window->size());
        if (dimmedBackground)
            dimmedBackground->resize(window->size());
    }
    resize(size);
    if (wasDragged)
        dragTo(pos());
    else
        updatePosition();
}

void Popup::updatePosition()
{
    if (!parentWidget())
        return;
    const bool hasVisibleAnchor = anchorWidget && anchorWidget->isVisible();
    const auto *centreWidget = hasVisibleAnchor ? anchorWidget.data() : parentWidget();
    QRect position = rect();
    position.moveCenter(centreWidget->mapTo(parentWidget(), centreWidget->rect().center()));
    const auto available = parentWidget()->size();
    move(std::clamp(position.x(), 0, std::max(0, available.width() - width())),
         std::clamp(position.y(), 0, std::max(0, available.height() - height())));
}

void Popup::dragTo(QPoint corner)
{
    wasDragged = true;
    move(parentWidget() ? clampPopupPosition({corner, size()}, parentWidget()->size()) : corner);
}

// The first field gets the focus as if the user had pressed Tab, so its text is selected and will be replaced by
// typing.
void Popup::setInitialFocus()
{
    setFocus(Qt::PopupFocusReason);
    if (auto *first = findFirstFocusableWidget(this))
        first->setFocus(Qt::TabFocusReason);
}

// Also returns true for widgets in lists, menus and popups that were opened from this popup.
bool Popup::contains(const QWidget *widget) const
{
    while (widget && widget != this) {
        // All popups are children of the window. So the search goes on from the widget for which the popup was opened.
        const auto *popup = qobject_cast<const Popup *>(widget);
        widget = popup && popup->anchorWidget ? popup->anchorWidget.data() : widget->parentWidget();
    }
    return widget != nullptr;
}

bool Popup::event(QEvent *event)
{
    // Accepts Esc, which closes this popup. Otherwise, it would trigger a shortcut of the screen below.
    if (event->type() == QEvent::ShortcutOverride && static_cast<QKeyEvent *>(event)->key() == Qt::Key_Escape) {
        event->accept();
        return true;
    }
    const bool isHandled = OCContainer::event(event);
    if (event->type() == QEvent::LayoutRequest && isShown)
        fitSizeAndPosition();
    return isHandled;
}

bool Popup::focusNextPrevChild(bool next)
{
    focusNextWidget(this, next);
    return true;
}

void Popup::keyPressEvent(QKeyEvent *event)
{
    if (event->key() == Qt::Key_Escape)
        handleCloseRequest();
    else
        OCContainer::keyPressEvent(event);
    event->accept();
}

QPoint clampPopupPosition(QRect popup, QSize window)
{
    const int marginAboveAndBelow = 10;
    popup.moveLeft(std::max(popup.left(), 0));
    popup.moveTop(std::max(popup.top(), marginAboveAndBelow));
    return {std::min(popup.x(), window.width() - popup.width()),
            std::min(popup.y(), window.height() - popup.height() - marginAboveAndBelow)};
}

#include "popup.moc"
