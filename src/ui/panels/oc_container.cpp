#include "ui/panels/oc_container.h"

#include "base/callback.h"
#include "base/text/language.h"
#include "ui/fields/drop_field.h"
#include "ui/forms/control.h"
#include "ui/forms/field_error.h"
#include "ui/forms/layout.h"
#include "ui/input/type_ahead.h"
#include "ui/theme/texts.h"
#include "ui/theme/theme.h"

#include <QAbstractItemView>
#include <QApplication>
#include <QCheckBox>
#include <QElapsedTimer>
#include <QInputMethodEvent>
#include <QKeyEvent>
#include <QLabel>
#include <QLineEdit>
#include <QMetaMethod>
#include <QPushButton>
#include <QShowEvent>

namespace {

bool isEnter(const QKeyEvent &key) { return key.key() == Qt::Key_Return || key.key() == Qt::Key_Enter; }

bool typesText(const QKeyEvent &key) { return !key.text().isEmpty() && key.text()[0].isPrint(); }

// Remembers what OCContainer::keyPressEvent() has to know about earlier keys.
class KeyObserver : public QObject
{
public:
    static KeyObserver &get()
    {
        static auto *observer = new KeyObserver;
        return *observer;
    }

    // The field that has received the last key press. When Enter reaches the container, the focus may already be
    // elsewhere, because the field has reacted to the key by moving it.
    QPointer<QWidget> lastKeyTarget = QApplication::focusWidget();
    // The widget that has got the focus after an action; null as soon as the user has gone on. It ignores Enter,
    // because the user may have pressed it twice by accident.
    QPointer<QWidget> widgetFocusedAfterAction;
    QElapsedTimer timeSinceAction;
    QPointer<QAbstractButton> addButton; // set if the action has added a record: text then begins the next one
    // The Tabs that the user has pressed one after the other. They may belong to the text that follows: see
    // OCContainer::handleTextOutsideField().
    int tabCount = 0;
    QElapsedTimer timeSinceTab;
    QPointer<QWidget> widgetBeforeTab; // had the focus before the first of these Tabs
    // The button that a text has pressed, until the focus leaves it.
    QPointer<QWidget> buttonPressedByText;

protected:
    bool eventFilter(QObject *object, QEvent *event) override
    {
        // The window also receives presses that are ignored, such as the second one of a double click.
        if (event->type() == QEvent::MouseButtonPress && object->isWidgetType()) {
            widgetFocusedAfterAction = nullptr;
            tabCount = 0; // these Tabs don't belong to the next text
        }
        // Text from an input method, such as Chinese, arrives without key presses.
        if (event->type() == QEvent::InputMethod && !static_cast<QInputMethodEvent *>(event)->commitString().isEmpty())
            widgetFocusedAfterAction = nullptr;
        const bool isKeyForFocusedWidget = event->type() == QEvent::KeyPress && object == QApplication::focusWidget();
        if (!isKeyForFocusedWidget)
            return false;
        return handleKeyPress(static_cast<QWidget *>(object), *static_cast<QKeyEvent *>(event));
    }

private:
    KeyObserver()
    {
        qApp->installEventFilter(this);
        connect(qApp, &QApplication::focusChanged, this,
                [this] { widgetFocusedAfterAction = buttonPressedByText = nullptr; });
    }

    // Returns true if the focused widget must not receive the key.
    bool handleKeyPress(QWidget *focused, QKeyEvent &key)
    {
        lastKeyTarget = focused;
        // The user has just added a record. If they type a text now, it is for the next one, and so are Tabs before it.
        const bool canAddAnother = addButton && addButton->isVisible() && widgetFocusedAfterAction == focused;
        countTabs(key, canAddAnother ? addButton.get() : focused);
        const bool selectsRow = key.key() == Qt::Key_Space; // begins no text, as in any list
        if (canAddAnother && typesText(key) && !selectsRow) {
            beginNextRecord(key);
            return true;
        }
        return ignoreEnterAfterAction(focused, key);
    }

    // Returns true if the key is an Enter without effect: see widgetFocusedAfterAction. After most other keys, Enter
    // counts again.
    bool ignoreEnterAfterAction(const QWidget *focused, const QKeyEvent &key)
    {
        const bool isList = qobject_cast<const QAbstractItemView *>(focused);
        const bool isRightAfterAction = !timeSinceAction.hasExpired(TypeAhead::typingPause.count());
        const bool isIgnored = isEnter(key) && widgetFocusedAfterAction == focused && (isList || isRightAfterAction);
        // An Enter right after the action was pressed twice by accident. Later, the user is told why it has no effect.
        if (isIgnored && !isRightAfterAction)
            TypeAhead::ignoreKeysUntilPause(Language::text("list_row_unchosen"));
        // Other keys, such as Caps Lock, select no row. The user may press them before they type the next record.
        const bool isNavigation = key.key() >= Qt::Key_Home && key.key() <= Qt::Key_PageDown;
        // In a field, each new key press ends this, even the Enter that is ignored now. So only one Enter is ignored.
        const bool isNewKeyPressInField = !isList && !key.text().isEmpty() && !key.isAutoRepeat();
        const bool willNextEnterCount = typesText(key) || isNavigation || isNewKeyPressInField;
        if (willNextEnterCount)
            widgetFocusedAfterAction = nullptr;
        return isIgnored;
    }

    // Sends the text to the button "Add", which opens an empty form for it.
    void beginNextRecord(QKeyEvent &key)
    {
        auto *button = addButton.get();
        addButton = nullptr;
        button->setFocus(Qt::OtherFocusReason);
        QCoreApplication::sendEvent(QApplication::focusWidget(), &key);
    }

    // Counts the Tabs that the user presses one after the other. `start` is the widget from which the first one goes
    // on.
    void countTabs(const QKeyEvent &key, QWidget *start)
    {
        if (key.key() == Qt::Key_Tab) {
            const bool isFirstTab = tabCount == 0 || timeSinceTab.hasExpired(TypeAhead::typingPause.count());
            if (isFirstTab) {
                widgetBeforeTab = start;
                timeSinceTab.start();
                tabCount = 0;
            }
            ++tabCount;
        } else if (isEnter(key) || !qobject_cast<QAbstractButton *>(lastKeyTarget)) {
            tabCount = 0; // any other key on a button may begin the text that the Tabs belong to
        }
    }
};

// Whether the field has its own function for Enter, for example to start a search.
bool hasOwnEnterHandler(const QWidget *widget)
{
    // QLineEdit::isSignalConnected() is protected. Only a subclass can return a pointer to it.
    struct LineEditAccess : QLineEdit
    {
        static auto isSignalConnectedMethod() { return &LineEditAccess::isSignalConnected; }
    };
    const auto isSignalConnected = LineEditAccess::isSignalConnectedMethod();
    const auto *field = qobject_cast<const QLineEdit *>(widget);
    return field && (field->*isSignalConnected)(QMetaMethod::fromSignal(&QLineEdit::returnPressed));
}

// Returns QPointers, because closing one of the containers may delete others.
QList<QPointer<OCContainer>> findInnerContainers(const OCContainer *whole)
{
    QList<QPointer<OCContainer>> containers;
    for (auto *part : whole->findChildren<OCContainer *>())
        if (part->window() == whole->window()) // a part in a window of its own stays open
            containers.append(part);
    return containers;
}

} // namespace

QObject *OCContainer::contextWhileOpen()
{
    if (!contextDeletedOnClose)
        contextDeletedOnClose = std::make_unique<QObject>();
    return contextDeletedOnClose.get();
}

void OCContainer::showEvent(QShowEvent *event)
{
    QFrame::showEvent(event);
    const bool isWindowRestored = event->spontaneous(); // by the desktop, after the user had minimised the window
    if (!isWindowRestored)
        handleOpened();
}

void OCContainer::hideEvent(QHideEvent *event)
{
    QFrame::hideEvent(event);
    const bool isWindowMinimised = event->spontaneous();
    if (!isWindowMinimised)
        handleClosed();
}

void OCContainer::handleOpened()
{
    if (open)
        return;
    open = true;
    KeyObserver::get(); // the first container creates the observer
    if (!isTabOrderSet) {
        isTabOrderSet = true;
        setTabOrderByLayout(this);
    }
    overrideOuterDefaultButtons();
    runCatchingErrors([this] { opened(); });
    Q_EMIT openChanged(true);
}

void OCContainer::handleClosed()
{
    if (!open)
        return;
    open = false;
    // Inner containers are closed before the outer one, so that its closed() is called last.
    for (const auto &part : findInnerContainers(this))
        if (part)
            part->handleClosed();
    for (const auto &button : std::exchange(overriddenDefaultButtons, {}))
        if (button)
            button->setDefault(true);
    runCatchingErrors([this] { closed(); });
    contextDeletedOnClose.reset();
    Q_EMIT openChanged(false);
}

void OCContainer::overrideOuterDefaultButtons()
{
    const bool isDefaultButtonShown =
        ownDefaultButton && ownDefaultButton->isDefault() && ownDefaultButton->isVisibleTo(this);
    if (!isDefaultButtonShown || !parentWidget())
        return;
    for (auto *button : window()->findChildren<QPushButton *>()) {
        const auto *form = containerOf(button);
        const bool isOfOuterForm = form && form != this && form->isAncestorOf(this);
        if (isOfOuterForm && button->isDefault()) {
            button->setDefault(false);
            overriddenDefaultButtons.append(button);
        }
    }
}

void OCContainer::setDefaultButton(QPushButton *button)
{
    if (ownDefaultButton)
        ownDefaultButton->setDefault(false);
    ownDefaultButton = button;
    if (button)
        button->setDefault(true);
}

OCContainer *OCContainer::containerOf(const QWidget *widget)
{
    for (auto *parent = widget->parentWidget(); parent; parent = parent->parentWidget())
        if (auto *container = qobject_cast<OCContainer *>(parent))
            return container;
    return nullptr;
}

void OCContainer::moveFocusToContainer()
{
    setFocus(Qt::OtherFocusReason);
    isEnterDisabled = true;
    // If the container forwards the focus to one of its widgets, Enter has no effect there either.
    auto *focused = window()->focusWidget();
    if (focusProxy() && isAncestorOf(focused))
        focusAfterAction(focused);
}

void OCContainer::focusAfterAction(QWidget *widget, QAbstractButton *addButton)
{
    widget->setFocus(Qt::OtherFocusReason);
    KeyObserver::get().widgetFocusedAfterAction = widget;
    KeyObserver::get().addButton = addButton;
    KeyObserver::get().timeSinceAction.start();
}

void OCContainer::focusInEvent(QFocusEvent *event)
{
    const bool isFocusReturning = event->reason() == Qt::ActiveWindowFocusReason;
    if (!isFocusReturning)
        isEnterDisabled = false;
    QFrame::focusInEvent(event);
}

// Returns the next field. Skips the other buttons of a SingleChoiceButtonBar, of which only one can be selected. After
// the last field, returns the first one.
static QWidget *findNextWidgetSkippingButtonBar(QWidget *area, QWidget *from)
{
    const auto isBarButton = [](const QWidget *field) {
        const auto *button = qobject_cast<const QPushButton *>(field);
        return button && button->autoExclusive();
    };
    const auto *firstField = findFirstFocusableWidget(area);
    auto *field = findNextFocusableWidget(area, from);
    while (isBarButton(field) && field != firstField)
        field = findNextFocusableWidget(area, field);
    return field;
}

void OCContainer::keyPressEvent(QKeyEvent *event)
{
    // The focus may have been moved here from a button that is now hidden or disabled: see moveFocusToContainer(). Left
    // and Right still go to the control beside that button.
    const bool hasFocusAfterAction = hasFocus() && isEnterDisabled;
    const bool isLeft = event->key() == Qt::Key_Left, isRight = event->key() == Qt::Key_Right;
    if (hasFocusAfterAction && (isLeft || isRight)) {
        focusNextPrevChild(isRight);
        return;
    }
    auto *focused = focusWidget();
    auto *focusedButton = qobject_cast<QAbstractButton *>(focused);
    if (typesText(*event) && (hasFocus() || focusedButton))
        handleTextOutsideField(focusedButton, *event);
    else if (!isEnter(*event))
        QFrame::keyPressEvent(event);
    else if (!hasFocusAfterAction)
        handleEnter(*event);
}

bool OCContainer::hasFieldReactedToEnter() const
{
    const auto *focused = focusWidget();
    const bool hasMovedFocus = focused != KeyObserver::get().lastKeyTarget;
    // Even with its own function for Enter, a field with an invalid text still has to show the error.
    const bool hasCalledOwnHandler = hasOwnEnterHandler(focused) && Control::inputError(focused).isEmpty();
    const auto *focusedInProgram = QApplication::focusWidget();
    const bool hasOpenedDialog = focusedInProgram && !isAncestorOf(focusedInProgram);
    return hasMovedFocus || hasCalledOwnHandler || hasOpenedDialog;
}

void OCContainer::handleEnter(const QKeyEvent &enter)
{
    if (hasFieldReactedToEnter())
        return;
    auto *focused = focusWidget();
    if (focused && focusFirstInvalidField(focused)) // Enter doesn't leave a field whose text is invalid
        return;
    // Enter clicks the focused button. But on the selected button of a SingleChoiceButtonBar or on a checkbox, it goes
    // to the next field, because a checkbox is toggled with Space.
    auto *button = qobject_cast<QAbstractButton *>(focused);
    const bool isSelectedBarButton = button && button->autoExclusive() && button->isChecked();
    if (button && !qobject_cast<QCheckBox *>(button) && !isSelectedBarButton)
        button->click();
    else
        focusNextFieldOrPressDefaultButton(enter);
}

void OCContainer::focusNextFieldOrPressDefaultButton(const QKeyEvent &enter)
{
    auto *focused = focusWidget();
    const auto *nextWidget = findNextWidgetSkippingButtonBar(this, focused ? focused : this);
    const bool isLastField = qobject_cast<const QPushButton *>(nextWidget); // the buttons follow the fields
    const bool hasVisibleDefaultButton = ownDefaultButton && ownDefaultButton->isVisible();
    if (!isLastField || !hasVisibleDefaultButton) {
        constexpr bool next = true;
        focusNextPrevChild(next);
        return;
    }
    // The focus may be in the line edit of a DropField, which has to accept the typed value first.
    auto *dropField = focused ? qobject_cast<DropField *>(focused->parentWidget()) : nullptr;
    const bool isValueAccepted = !dropField || dropField->commitBeforeShortcut(enter);
    if (isValueAccepted)
        ownDefaultButton->click();
}

// Called when the user types text although no text field has the focus. `button` is the focused button, or null.
void OCContainer::handleTextOutsideField(QAbstractButton *button, const QKeyEvent &key)
{
    auto &observer = KeyObserver::get();
    // Tabs just before the text belong to it: the user is typing for a form. So the text is meant for the button that
    // had the focus before these Tabs.
    const bool beginsWithTab =
        observer.tabCount > 0 && !observer.timeSinceTab.hasExpired(TypeAhead::typingPause.count());
    const int tabCount = beginsWithTab ? observer.tabCount : 0;
    observer.tabCount = 0;
    if (beginsWithTab) {
        auto *before = observer.widgetBeforeTab.get();
        button = isAncestorOf(before) ? qobject_cast<QAbstractButton *>(before) : nullptr;
        if (button)
            button->setFocus();
    }
    // "Add" opens an empty form, which receives the queued text.
    const bool opensForm = button && button->property("opensFormForText").toBool();
    if (opensForm && observer.buttonPressedByText != button) {
        observer.buttonPressedByText = button;
        // The pause ends at once, but the key stays in the queue until the form is open.
        const auto queueKey = [button](const QKeyEvent &typed) { TypeAhead::pauseInput(button, typed).reset(); };
        for (int i = 0; i < tabCount; ++i)
            queueKey({QEvent::KeyPress, Qt::Key_Tab, Qt::NoModifier, "\t"});
        queueKey(key);
        button->click();
        return;
    }
    // The focus is back on the button before the Tabs. But the user may have selected another one with them, for
    // example "No" in a question. So Enter has no effect until they select a button again.
    if (beginsWithTab && button)
        moveFocusToContainer();
    // The user is typing for another form. If the rest of the text counted, its Tab and Enter would press a button
    // here.
    TypeAhead::ignoreKeysUntilPause(Language::text("text_refused"));
}

OCPanel::OCPanel(QWidget *parent)
    : OCContainer(parent)
    , titleDisplay(new QLabel)
    , iconDisplay(new QLabel)
    , body(new QWidget)
{
    setStyleClass(titleDisplay, "title");
    iconDisplay->hide();
    Row title{iconDisplay, titleDisplay, stretch};
    title->setContentsMargins(Theme::size(2 * Theme::Gap), Theme::size(Theme::Gap), Theme::size(Theme::Gap), 0);
    Column panelLayout{noMargin, title, {body, 1}};
    panelLayout->setSpacing(0);
    panelLayout.attachTo(this);
}

void OCPanel::setTitleKey(const QString &textKey) { setText(titleDisplay, textKey); }

void OCPanel::setIcon(const QIcon &icon)
{
    iconDisplay->setPixmap(icon.pixmap(Theme::size(Theme::Icon)));
    iconDisplay->setHidden(icon.isNull());
}
