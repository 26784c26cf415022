#include "ui/panels/oc_container.h"

#include "base/callback.h"
#include "ui/fields/drop_field.h"
#include "ui/forms/control.h"
#include "ui/forms/field_error.h"
#include "ui/forms/layout.h"
#include "ui/input/type_ahead.h"
#include "ui/theme/texts.h"
#include "ui/theme/theme.h"

#include <QApplication>
#include <QCheckBox>
#include <QKeyEvent>
#include <QLabel>
#include <QLineEdit>
#include <QMetaMethod>
#include <QPushButton>
#include <QShowEvent>

namespace {

// The field that a key goes to first. What it does on Enter may move the focus before the key gets to its container.
class KeyTarget : public QObject
{
public:
    static QWidget *get()
    {
        static auto *target = new KeyTarget;
        return target->field;
    }

protected:
    bool eventFilter(QObject *object, QEvent *event) override
    {
        if (event->type() != QEvent::KeyPress || object != QApplication::focusWidget())
            return false;
        field = static_cast<QWidget *>(object);
        // Who types something else there means the next Enter.
        const auto text = static_cast<QKeyEvent *>(event)->text();
        if (!text.isEmpty() && text[0].isPrint())
            OCContainer::endFocusParking(field);
        return false;
    }

private:
    KeyTarget()
        : field(QApplication::focusWidget())
    {
        qApp->installEventFilter(this);
    }
    QPointer<QWidget> field;
};

// Such as a search field.
bool actsOnEnter(const QWidget *widget)
{
    struct Access : QLineEdit
    {
        static auto isConnected() { return &Access::isSignalConnected; }
    };
    const auto *field = qobject_cast<const QLineEdit *>(widget);
    return field && (field->*Access::isConnected())(QMetaMethod::fromSignal(&QLineEdit::returnPressed));
}

// Some may go when others close.
QList<QPointer<OCContainer>> childContainers(const OCContainer *whole)
{
    QList<QPointer<OCContainer>> parts;
    for (auto *part : whole->findChildren<OCContainer *>())
        if (part->window() == whole->window())
            parts.append(part);
    return parts;
}

} // namespace

QObject *OCContainer::openContext()
{
    if (!openPeriod)
        openPeriod = std::make_unique<QObject>();
    return openPeriod.get();
}

void OCContainer::showEvent(QShowEvent *event)
{
    QFrame::showEvent(event);
    if (!event->spontaneous())
        setOpen(true);
}

void OCContainer::hideEvent(QHideEvent *event)
{
    QFrame::hideEvent(event);
    if (!event->spontaneous())
        setOpen(false);
}

void OCContainer::setOpen(bool now)
{
    if (open == now)
        return;
    open = now;
    actionBeforeOpen = UserAction::last();
    KeyTarget::get();
    // What stands inside leaves first, so that the whole hears what its parts had to say.
    if (!now)
        for (const auto &part : childContainers(this))
            if (part)
                part->setOpen(false);
    if (now && !std::exchange(isTabOrderSet, true))
        setTabOrderByLayout(this);
    if (now)
        overrideOuterDefaultButtons();
    else
        for (const auto &button : std::exchange(overriddenDefaultButtons, {}))
            if (button)
                button->setDefault(true);
    runCatchingErrors([&] { now ? opened() : closed(); });
    if (!now) {
        openPeriod.reset();
        endFocusParking();
    }
    Q_EMIT openChanged(now);
}

void OCContainer::overrideOuterDefaultButtons()
{
    const auto *around = parentWidget();
    if (!ownDefaultButton || !ownDefaultButton->isDefault() || !ownDefaultButton->isVisibleTo(this) || !around)
        return;
    for (auto *button : window()->findChildren<QPushButton *>()) {
        const auto *form = button->parentWidget();
        while (form && !qobject_cast<const OCContainer *>(form))
            form = form->parentWidget();
        if (button->isDefault() && form && form != this && form->isAncestorOf(this)) {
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

bool OCContainer::isJustOpened(const QWidget *widget)
{
    const auto *part = widget->isWindow() ? qobject_cast<const OCContainer *>(widget) : containerOf(widget);
    return part && part->actionBeforeOpen.isLast();
}

void OCContainer::parkFocus()
{
    setFocus(Qt::OtherFocusReason);
    isFocusParked = true;
    if (auto *place = window()->focusWidget(); focusProxy() && isAncestorOf(place))
        parkFocusOn(place, false);
}

void OCContainer::parkFocusOn(QWidget *place, bool isChosen)
{
    place->setFocus(Qt::OtherFocusReason);
    if (isChosen && parkedWidget == place && !parkedTimer.isValid())
        return;
    parkedWidget = place;
    isChosen ? parkedTimer.start() : parkedTimer.invalidate();
}

bool OCContainer::isRepeatedEnter(const QWidget *place)
{
    for (const auto *form = containerOf(place); form; form = containerOf(form))
        if (form->parkedWidget == place)
            return !form->parkedTimer.isValid() ||
                   form->parkedTimer.elapsed() - TypeAhead::currentKeyAge().count() < TypeAhead::typingPause.count();
    return false;
}

void OCContainer::endFocusParking(const QWidget *place)
{
    for (auto *form = containerOf(place); form; form = containerOf(form))
        form->endFocusParking();
}

bool OCContainer::focusNextPrevChild(bool next)
{
    endFocusParking();
    return QFrame::focusNextPrevChild(next);
}

void OCContainer::focusInEvent(QFocusEvent *event)
{
    isFocusParked = isFocusParked && event->reason() == Qt::ActiveWindowFocusReason;
    QFrame::focusInEvent(event);
}

// A choice stands before the buttons, or between what is typed. The first field comes after the last one again.
static QWidget *nextAfterChoice(QWidget *area, QWidget *from)
{
    const auto isChoice = [](const QWidget *field) {
        const auto *button = qobject_cast<const QPushButton *>(field);
        return button && button->autoExclusive();
    };
    const auto *first = nextField(area, area);
    auto *field = nextField(area, from);
    while (isChoice(field) && field != first)
        field = nextField(area, field);
    return field;
}

void OCContainer::keyPressEvent(QKeyEvent *event)
{
    // As from a button.
    if (const auto key = event->key(); hasFocus() && isFocusParked && (key == Qt::Key_Left || key == Qt::Key_Right)) {
        focusNextPrevChild(key == Qt::Key_Right);
        return;
    }
    if (event->key() != Qt::Key_Return && event->key() != Qt::Key_Enter) {
        QFrame::keyPressEvent(event);
        return;
    }
    if (hasFocus() && isFocusParked)
        return;
    auto *focused = focusWidget();
    if (focused && isRepeatedEnter(focused))
        return;
    if (focused != KeyTarget::get() || (actsOnEnter(focused) && Control::inputError(focused).isEmpty()))
        return;
    // The choice has opened a question, and the keys are there already.
    if (const auto *now = QApplication::focusWidget(); now && !isAncestorOf(now))
        return;
    if (focused && focusInvalidField(focused)) // what is no number is not gone on from
        return;
    auto *next =
        ownDefaultButton && ownDefaultButton->isVisible() ? nextAfterChoice(this, focused ? focused : this) : nullptr;
    // The chosen one of several has nothing left to do, and a box is ticked by Space.
    if (auto *button = qobject_cast<QAbstractButton *>(focused);
        button && !qobject_cast<QCheckBox *>(button) && !(button->autoExclusive() && button->isChecked()))
        button->click();
    else if (!qobject_cast<QPushButton *>(next))
        focusNextPrevChild(true);
    else if (auto *field = focused ? qobject_cast<DropField *>(focused->parentWidget()) : nullptr;
             !field || field->commitBeforeCommand(*event))
        ownDefaultButton->click();
}

OCPanel::OCPanel(QWidget *parent)
    : OCContainer(parent)
    , titleDisplay(new QLabel)
    , iconDisplay(new QLabel)
    , body(new QWidget)
{
    setLook(titleDisplay, "title");
    iconDisplay->hide();
    Row title{iconDisplay, titleDisplay, stretch};
    title->setContentsMargins(Theme::size(2 * Theme::Gap), Theme::size(Theme::Gap), Theme::size(Theme::Gap), 0);
    Column all{noMargin, title, {body, 1}};
    all->setSpacing(0);
    all.attachTo(this);
}

void OCPanel::setTitle(const QString &textKey) { setText(titleDisplay, textKey); }

void OCPanel::setIcon(const QIcon &icon)
{
    iconDisplay->setPixmap(icon.pixmap(Theme::size(Theme::Icon)));
    iconDisplay->setHidden(icon.isNull());
}
