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
    if (std::exchange(locked, readOnly) == readOnly)
        return;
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

void DropField::closeAfterMousePick()
{
    if (isHandlingKeyPress)
        return;
    closeDropDown();
    if (autoSetFocus && edit->hasFocus())
        focusNextPrevChild(true);
}

void DropField::handleButtonPress()
{
    const bool gotFocus = std::exchange(isFocusedByMouse, false);
    const bool isClearing = policy.button == DropDownPolicy::Clears && !text().isEmpty();
    if (isClearing)
        clearValue();
    if (isDropDownOpen() && policy.button != DropDownPolicy::Opens && !isClearing)
        closeDropDown();
    else if (!isClearing || (gotFocus && showWhenFocusIn))
        openDropDown();
}

bool DropField::eventFilter(QObject *object, QEvent *event)
{
    const auto focusReason = [event] { return static_cast<QFocusEvent *>(event)->reason(); };
    const auto isLeavingField = [&] {
        const auto *focused = QApplication::focusWidget();
        return !isWindowSwitch(focusReason()) && focused != edit && !(dropDown && dropDown->isAncestorOf(focused));
    };
    if (object != edit) {
        if (event->type() == QEvent::FocusOut && isLeavingField())
            closeAndCommit();
        return event->type() == QEvent::KeyPress && forwardPanelKeyToField(static_cast<QKeyEvent *>(event));
    }
    const auto pressedKeys = [event] {
        const auto *key = static_cast<QKeyEvent *>(event);
        return QKeyCombination(key->modifiers() & ~Qt::KeypadModifier, Qt::Key(key->key()));
    };
    switch (event->type()) {
    case QEvent::ShortcutOverride: {
        // The shortcuts of this field take precedence over those of the window. The exception is F1: on some screens it
        // starts a search, and the user expects to type the search text next.
        const auto *key = static_cast<QKeyEvent *>(event);
        if (key->key() == Qt::Key_F1)
            return false;
        const bool isOpenKey = pressedKeys() == policy.openKey && button->isVisible();
        const bool isAltShortcut = (key->modifiers() & Qt::AltModifier) && key->key() < Qt::Key_Escape;
        const bool isFunctionKey = key->key() >= Qt::Key_F1 && key->key() <= Qt::Key_F35;
        const bool isShortcutOfWindow = !isOpenKey && (isAltShortcut || isFunctionKey);
        wasShortcutBlockedByInvalidText = isShortcutOfWindow && !commitBeforeShortcut(*key);
        if (!isOpenKey && !wasShortcutBlockedByInvalidText)
            return false;
        event->accept();
        return true;
    }
    case QEvent::KeyPress: {
        if (std::exchange(wasShortcutBlockedByInvalidText, false))
            return true;
        auto *key = static_cast<QKeyEvent *>(event);
        const bool wasOpen = isDropDownOpen();
        // Ignores Key_unknown, which is the key code of some letters on foreign keyboards. A missing `closeKey` has the
        // same value.
        if (key->key() != Qt::Key_unknown && pressedKeys() == (wasOpen ? policy.closeKey : policy.openKey)) {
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
    case QEvent::FocusIn:
        // If the user has clicked the field, the panel isn't opened here, but when the click reaches the text or the
        // button.
        isFocusedByMouse = focusReason() == Qt::MouseFocusReason;
        if (showWhenFocusIn && !isFocusedByMouse && !isWindowSwitch(focusReason()))
            openDropDown(DropDown::Automatic);
        return false;
    case QEvent::MouseButtonPress: {
        const bool gotFocus = std::exchange(isFocusedByMouse, false);
        if ((gotFocus && showWhenFocusIn) || edit->isReadOnly())
            openDropDown();
        return false;
    }
    case QEvent::FocusOut:
        isFocusedByMouse = false;
        if (isLeavingField() &&
            !(focusReason() == Qt::MouseFocusReason && blockSubmitClickIfInvalid(QApplication::focusWidget())))
            closeAndCommit();
        return false;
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
    if (!button || !button->isDefault() || Control::tableOfCellEditor(this) ||
        commitBeforeShortcut(QKeyEvent(QEvent::KeyPress, Qt::Key_Return, Qt::NoModifier)))
        return false;
    closeDropDown();
    new NextMousePressBlocker(pressed);
    return true;
}

void DropField::closeAndCommit()
{
    closeDropDown();
    commitText();
    const ActionCallScope change({}, createSubmitDelayToken(this));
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
