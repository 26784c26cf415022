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

void DropField::setEditable(bool editable)
{
    acceptsTyping = editable;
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
    if (isDropDownOpen() || !isEnabled() || !isVisible() || !button->isVisible())
        return;
    if (!edit->hasFocus())
        edit->setFocus(); // getting the focus may already open the panel
    openPanel(reason);
}

void DropField::openPanel(DropDown::OpenReason reason)
{
    if (isDropDownOpen() || locked || !isEnabled() || !isVisible())
        return;
    if (!dropDown) {
        dropDown = new DropDown(this, policy.avoidsCoveringFields);
        auto *panel = createDropDownPanel();
        Column{noMargin, panel}.attachTo(dropDown);
        panel->show();
        for (auto *line : dropDown->findChildren<QLineEdit *>())
            line->installEventFilter(this);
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

void DropField::closeUnlessPickedByKey()
{
    if (isHandlingKeyPress)
        return;
    closeDropDown();
    if (autoSetFocus && edit->hasFocus())
        focusNextPrevChild(true);
}

void DropField::handleButtonPress()
{
    const bool gotFocusByThisClick = std::exchange(isFocusedByMouse, false);
    const bool isClearing = policy.button == DropDownPolicy::Clears && !text().isEmpty();
    if (isClearing) {
        clearValue();
        if (gotFocusByThisClick && showWhenFocusIn)
            openDropDown();
    } else if (isDropDownOpen() && policy.button != DropDownPolicy::Opens) {
        closeDropDown();
    } else {
        openDropDown();
    }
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
    const bool isAltShortcut = (key->modifiers() & Qt::AltModifier) && key->key() < Qt::Key_Escape;
    const bool isFunctionKey = key->key() >= Qt::Key_F1 && key->key() <= Qt::Key_F35;
    const bool isShortcutOfWindow = !isOpenKey && (isAltShortcut || isFunctionKey);
    wasShortcutBlockedByInvalidText = isShortcutOfWindow && !commitBeforeShortcut(*key);
    if (!isOpenKey && !wasShortcutBlockedByInvalidText)
        return false;
    key->accept(); // the key press then comes to this field instead of running the window's shortcut
    return true;
}

bool DropField::handleKeyPressInText(QKeyEvent *key)
{
    const bool isBlocked = std::exchange(wasShortcutBlockedByInvalidText, false);
    if (isBlocked)
        return true;
    const bool wasOpen = isDropDownOpen();
    // Ignores Key_unknown, which is the key code of some letters on foreign keyboards. A missing `closeKey` has the
    // same value.
    const auto &openOrCloseKey = wasOpen ? policy.closeKey : policy.openKey;
    if (key->key() != Qt::Key_unknown && pressedKeyCombination(*key) == openOrCloseKey) {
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
    case QEvent::FocusIn: {
        // If the user has clicked the field, the panel isn't opened here, but when the click reaches the text or the
        // button.
        const auto reason = static_cast<QFocusEvent *>(event)->reason();
        isFocusedByMouse = reason == Qt::MouseFocusReason;
        if (showWhenFocusIn && !isFocusedByMouse && !isWindowSwitch(reason))
            openDropDown(DropDown::Automatic);
        return false;
    }
    case QEvent::MouseButtonPress: {
        const bool gotFocusByThisClick = std::exchange(isFocusedByMouse, false);
        if ((gotFocusByThisClick && showWhenFocusIn) || edit->isReadOnly())
            openDropDown();
        return false;
    }
    case QEvent::FocusOut: {
        isFocusedByMouse = false;
        const auto &focusOut = *static_cast<QFocusEvent *>(event);
        if (!isLeavingField(focusOut))
            return false;
        const bool isClickBlocked =
            focusOut.reason() == Qt::MouseFocusReason && blockSubmitClickIfInvalid(QApplication::focusWidget());
        if (!isClickBlocked)
            closeAndCommit();
        return false;
    }
    default:
        return false;
    }
}

namespace {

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
    // If the text still has to be validated, commitBeforeShortcut() replaces the click by a queued Enter, which presses
    // the button later. In a table cell, Enter doesn't press the button. So the click is accepted there, and the form
    // that it saves waits for the validation, and finds the error at the table.
    const auto *button = qobject_cast<QPushButton *>(pressed);
    const bool wouldSubmitForm = button && button->isDefault() && !Control::tableOfCellEditor(this);
    if (!wouldSubmitForm)
        return false;
    const bool isTextValid = commitBeforeShortcut(QKeyEvent(QEvent::KeyPress, Qt::Key_Return, Qt::NoModifier));
    if (isTextValid)
        return false;
    closeDropDown();
    new NextMousePressBlocker(pressed);
    return true;
}

void DropField::closeAndCommit()
{
    closeDropDown();
    commitText();
    // The requests that the signal triggers hold the token, so a save of the form waits for them.
    const ActionCallScope requestsOfReceivers({}, createSubmitDelayToken(this));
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
