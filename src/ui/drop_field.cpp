#include "ui/drop_field.h"

#include "ui/icon.h"
#include "ui/layout.h"

#include <QAction>
#include <QKeyEvent>

DropField::DropField(QLineEdit *edit, const DropPolicy &policy, QWidget *parent)
    : QWidget(parent)
    , edit(edit)
    , policy(policy)
{
    Row{noMargin, edit}.attachTo(this);
    setFocusProxy(edit);
    setSizePolicy(edit->sizePolicy());
    edit->installEventFilter(this);
    connect(edit, &QLineEdit::textChanged, this, &DropField::textChanged);
    connect(edit->addAction(icon(policy.icon), QLineEdit::TrailingPosition), &QAction::triggered, this,
            &DropField::buttonPressed);
}

void DropField::setEditable(bool editable)
{
    edit->setReadOnly(!editable);
    if (!editable && !policy.opensReadOnly)
        closeDropDown();
}

void DropField::openDropDown()
{
    if (isDropDownOpen() || !isEnabled() || !isVisible() || (edit->isReadOnly() && !policy.opensReadOnly))
        return;
    if (!edit->hasFocus())
        edit->setFocus(); // which may open it
    if (isDropDownOpen())
        return;
    if (!down) {
        down = new DropDown(this);
        Column{noMargin, makePanel()}.attachTo(down);
        connect(down, &DropDown::openChanged, this, [this](bool open) { open ? dropDownOpened() : dropDownClosed(); });
    }
    opening();
    down->open();
}

void DropField::closeDropDown()
{
    if (down)
        down->close();
}

void DropField::picked()
{
    if (inKeyDown)
        return;
    closeDropDown();
    if (autoSetFocus && edit->hasFocus())
        focusNextPrevChild(true);
}

void DropField::buttonPressed()
{
    const bool opens = policy.button != DropPolicy::Empties || (std::exchange(cameByMouse, false) && showWhenFocusIn);
    if (policy.button == DropPolicy::Empties)
        emptied();
    if (policy.button == DropPolicy::Toggles && isDropDownOpen())
        closeDropDown();
    else if (opens)
        openDropDown();
}

bool DropField::eventFilter(QObject *object, QEvent *event)
{
    if (object != edit)
        return false;
    const auto reason = [event] { return static_cast<QFocusEvent *>(event)->reason(); };
    const auto otherWindow = [&] {
        return reason() == Qt::ActiveWindowFocusReason || reason() == Qt::PopupFocusReason;
    };
    switch (event->type()) {
    case QEvent::KeyPress: {
        auto *key = static_cast<QKeyEvent *>(event);
        const bool open = isDropDownOpen();
        const auto pressed = QKeyCombination(key->modifiers() & ~Qt::KeypadModifier, Qt::Key(key->key()));
        if (pressed == (open ? policy.closeKey : policy.openKey)) {
            open ? closeDropDown() : openDropDown();
            return true;
        }
        inKeyDown = true;
        const bool used = keyPress(key);
        inKeyDown = false;
        return used;
    }
    case QEvent::FocusIn:
        // After a press of the mouse the text or the button decides.
        cameByMouse = reason() == Qt::MouseFocusReason;
        if (showWhenFocusIn && !cameByMouse && !otherWindow())
            openDropDown();
        return false;
    case QEvent::MouseButtonPress:
        if ((std::exchange(cameByMouse, false) && showWhenFocusIn) || edit->isReadOnly())
            openDropDown();
        return false;
    case QEvent::FocusOut:
        cameByMouse = false;
        if (!otherWindow()) {
            closeDropDown();
            left();
            Q_EMIT committed();
        }
        return false;
    default:
        return false;
    }
}

void DropField::changeEvent(QEvent *event)
{
    QWidget::changeEvent(event);
    if (event->type() == QEvent::EnabledChange && !isEnabled())
        closeDropDown();
}
