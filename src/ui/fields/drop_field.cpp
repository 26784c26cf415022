#include "ui/fields/drop_field.h"

#include "remote/call_context.h"
#include "ui/fields/inputs.h"
#include "ui/forms/control.h"
#include "ui/forms/layout.h"
#include "ui/theme/icon.h"

#include <QAction>
#include <QApplication>
#include <QKeyEvent>
#include <QPushButton>
#include <QStyle>

DropField::DropField(QLineEdit *edit, const DropDownPolicy &policy, QWidget *parent)
    : QWidget(parent)
    , edit(edit)
    , policy(policy)
{
    Row{noMargin, edit}.attachTo(this);
    setFocusProxy(edit);
    setSizePolicy(edit->sizePolicy());
    edit->installEventFilter(this);
    connect(edit, &QLineEdit::textChanged, this, &DropField::textChanged);
    button = edit->addAction(icon(policy.icon), QLineEdit::TrailingPosition);
    connect(button, &QAction::triggered, this, &DropField::handleButtonPress);
    if (policy.button == DropDownPolicy::Clears) {
        const auto updateIcon = [this] { button->setIcon(icon(text().isEmpty() ? this->policy.icon : "close")); };
        connect(this, &DropField::textChanged, this, updateIcon);
        updateIcon();
    }
}

void DropField::setEditable(bool canUserType)
{
    acceptsTyping = canUserType;
    updateEditability();
}

void DropField::setReadOnly(bool readOnly)
{
    if (readOnly == locked)
        return;
    locked = readOnly;
    updateEditability();
    // Applies the style sheet again, because read-only fields look different.
    edit->style()->unpolish(edit);
    edit->style()->polish(edit);
}

void DropField::updateEditability()
{
    edit->setReadOnly(!acceptsTyping || locked);
    button->setVisible(!locked && (acceptsTyping || policy.showsButtonWhenTypingDisabled));
    if (!button->isVisible())
        closeDropDown();
}

void DropField::openDropDown(DropDown::OpenReason reason)
{
    const bool canUserOpenPanel = button->isVisible(); // see updateEditability()
    if (isDropDownOpen() || !isEnabled() || !isVisible() || !canUserOpenPanel)
        return;
    if (!edit->hasFocus())
        edit->setFocus(); // may already open the panel
    openPanel(reason);    // does nothing if the panel is open
}

void DropField::openPanel(DropDown::OpenReason reason)
{
    if (isDropDownOpen() || locked || !isEnabled() || !isVisible())
        return;
    if (!dropDown) {
        dropDown = new DropDown(this, policy.avoidsCoveringFields);
        auto *panel = createDropDownPanel();
        Column{noMargin, panel}.attachTo(dropDown);
        panel->show(); // some panels were created earlier, and hidden until now
        const auto lineEditsInPanel = dropDown->findChildren<QLineEdit *>(); // for example a filter above a list
        for (auto *lineEdit : lineEditsInPanel)
            lineEdit->installEventFilter(this);
        connect(dropDown, &DropDown::closedByEscape, this, [this] { handleClosedByEscape(); });
        connect(dropDown, &DropDown::openChanged, this, [this](bool open) {
            if (open)
                Q_EMIT dropDownOpened();
            else
                Q_EMIT dropDownClosed();
        });
    }
    fillDropDown();
    dropDown->open(reason);
}

void DropField::closeDropDown()
{
    if (dropDown)
        dropDown->close();
}

void DropField::closeAndMoveOnUnlessPickedByKey()
{
    if (isHandlingKeyPress)
        return;
    closeDropDown();
    constexpr bool forwards = true;
    if (autoSetFocus && edit->hasFocus())
        focusNextPrevChild(forwards);
}

void DropField::handleButtonPress()
{
    const bool gotFocusByThisClick = isFocusedByMouse;
    isFocusedByMouse = false;
    const bool isClearButton = policy.button == DropDownPolicy::Clears && !text().isEmpty();
    if (isClearButton) {
        clearValue();
        const bool opensOnFocus = gotFocusByThisClick && showWhenFocusIn; // as after a click on the text
        if (opensOnFocus)
            openDropDown();
        return;
    }
    const bool isCloseButton = isDropDownOpen() && policy.button != DropDownPolicy::Opens;
    if (isCloseButton)
        closeDropDown();
    else
        openDropDown();
}

// Whether the focus moves to another field, and not only to the panel or to another window.
bool DropField::isLeavingField(const QFocusEvent &event) const
{
    const auto *focused = QApplication::focusWidget();
    const bool isInPanel = dropDown && dropDown->isAncestorOf(focused);
    return !isWindowSwitch(event.reason()) && focused != edit && !isInPanel;
}

static QKeyCombination pressedKeyCombination(const QKeyEvent &key)
{
    return QKeyCombination(key.modifiers() & ~Qt::KeypadModifier, Qt::Key(key.key()));
}

// The shortcuts of this field take precedence over those of the window. The exception is F1: on some screens it starts
// a search, and the user expects to type the search text next.
bool DropField::handleShortcutOverride(QKeyEvent *key)
{
    if (key->key() == Qt::Key_F1)
        return false;
    const bool isOpenKey = pressedKeyCombination(*key) == policy.openKey && button->isVisible();
    const bool isCharacter = key->key() < Qt::Key_Escape; // Escape is the first key without a character
    const bool isAltShortcut = (key->modifiers() & Qt::AltModifier) && isCharacter;
    const bool isFunctionKey = key->key() >= Qt::Key_F1 && key->key() <= Qt::Key_F35;
    const bool isShortcutOfWindow = !isOpenKey && (isAltShortcut || isFunctionKey);
    wasShortcutBlockedByInvalidText = false;
    if (isShortcutOfWindow) {
        const bool isTextValid = commitBeforeShortcut(*key);
        wasShortcutBlockedByInvalidText = !isTextValid;
    }
    if (!isOpenKey && !wasShortcutBlockedByInvalidText)
        return false;
    key->accept(); // the key press then comes to this field instead of running the window's shortcut
    return true;
}

bool DropField::handleKeyPressInText(QKeyEvent *key)
{
    if (wasShortcutBlockedByInvalidText) { // the shortcut's key must not be typed into the text
        wasShortcutBlockedByInvalidText = false;
        return true;
    }
    const bool wasOpen = isDropDownOpen();
    const auto &openOrCloseKey = wasOpen ? policy.closeKey : policy.openKey;
    // Some letters of foreign keyboards have the code Key_unknown. So has an empty `closeKey`, which no key must match.
    const bool isKnownKey = key->key() != Qt::Key_unknown;
    if (isKnownKey && pressedKeyCombination(*key) == openOrCloseKey) {
        if (wasOpen)
            closeDropDown();
        else
            openDropDown();
        return true;
    }
    isHandlingKeyPress = true;
    const bool isHandled = handleKeyPress(key);
    isHandlingKeyPress = false;
    return isHandled;
}

bool DropField::eventFilter(QObject *object, QEvent *event)
{
    const bool isInPanel = object != edit; // for example a filter
    if (isInPanel) {
        if (event->type() == QEvent::FocusOut && isLeavingField(*static_cast<QFocusEvent *>(event)))
            closeAndCommit();
        return event->type() == QEvent::KeyPress && forwardPanelKeyToField(static_cast<QKeyEvent *>(event));
    }
    switch (event->type()) {
    case QEvent::ShortcutOverride:
        return handleShortcutOverride(static_cast<QKeyEvent *>(event));
    case QEvent::KeyPress:
        return handleKeyPressInText(static_cast<QKeyEvent *>(event));
    case QEvent::FocusIn:
        handleFocusIn(static_cast<QFocusEvent *>(event)->reason());
        return false;
    case QEvent::MouseButtonPress:
        handleClickOnText();
        return false;
    case QEvent::FocusOut:
        handleFocusOut(*static_cast<QFocusEvent *>(event));
        return false;
    default:
        return false;
    }
}

void DropField::handleFocusIn(Qt::FocusReason reason)
{
    // After a click, the panel isn't opened here, but when the click reaches the text or the button.
    isFocusedByMouse = reason == Qt::MouseFocusReason;
    if (showWhenFocusIn && !isFocusedByMouse && !isWindowSwitch(reason))
        openDropDown(DropDown::Automatic);
}

void DropField::handleClickOnText()
{
    const bool opensOnFocus = isFocusedByMouse && showWhenFocusIn;
    isFocusedByMouse = false;
    const bool canOnlyPickValue = edit->isReadOnly();
    if (opensOnFocus || canOnlyPickValue)
        openDropDown();
}

void DropField::handleFocusOut(const QFocusEvent &event)
{
    isFocusedByMouse = false;
    if (!isLeavingField(event))
        return;
    const bool isClickBlocked =
        event.reason() == Qt::MouseFocusReason && blockSubmitClickIfInvalid(QApplication::focusWidget());
    if (!isClickBlocked)
        closeAndCommit();
}

namespace {

// Ignores one press on the button, and then deletes itself.
struct NextMousePressBlocker : QObject
{
    explicit NextMousePressBlocker(QWidget *button)
        : QObject(button)
    {
        button->installEventFilter(this);
    }
    bool eventFilter(QObject *, QEvent *event) override
    {
        if (event->type() != QEvent::MouseButtonPress)
            return false;
        deleteLater();
        return true;
    }
};

} // namespace

// Ignores a click on the default button if the text in this field is invalid, and returns true in this case. Otherwise,
// the click would submit the form.
bool DropField::blockSubmitClickIfInvalid(QWidget *pressed)
{
    const auto *button = qobject_cast<QPushButton *>(pressed);
    const bool isSubmitButton = button && button->isDefault();
    const bool isInTable = Control::tableOfCellEditor(this); // the form checks its tables itself
    if (!isSubmitButton || isInTable)
        return false;
    // The click is handled like Enter, which also presses the default button. If the text still has to be validated,
    // this Enter is queued, and submits the form later.
    const QKeyEvent enter(QEvent::KeyPress, Qt::Key_Return, Qt::NoModifier);
    const bool isTextValid = commitBeforeShortcut(enter);
    if (isTextValid)
        return false;
    closeDropDown();
    new NextMousePressBlocker(pressed); // the button gets the press only after the focus
    return true;
}

void DropField::closeAndCommit()
{
    closeDropDown();
    commitText();
    // A save of the form waits for all requests that the receivers of the signal send.
    const ActionCallScope submitDelay({.tokenHeldByPendingCalls = createSubmitDelayToken(this)});
    Q_EMIT editingFinished();
}

// Called for a key press in a line edit inside the panel, such as a filter. Keys that don't edit text are sent to the
// field, so that they work as usual.
bool DropField::forwardPanelKeyToField(QKeyEvent *key)
{
    switch (key->key()) {
    case Qt::Key_Up:
    case Qt::Key_Down:
    case Qt::Key_PageUp:
    case Qt::Key_PageDown:
        break;
    case Qt::Key_Tab:
    case Qt::Key_Backtab:
    case Qt::Key_Escape:
    case Qt::Key_Return:
    case Qt::Key_Enter:
        edit->setFocus(Qt::PopupFocusReason);
        break;
    default:
        return false;
    }
    QKeyEvent copy(key->type(), key->key(), key->modifiers(), key->text());
    QCoreApplication::sendEvent(edit, &copy);
    return true;
}

void DropField::changeEvent(QEvent *event)
{
    QWidget::changeEvent(event);
    if (event->type() == QEvent::EnabledChange && !isEnabled())
        closeDropDown();
}
