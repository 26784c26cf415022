#include "ui/panels/opened.h"

#include "base/reply.h"
#include "ui/fields/drop_field.h"
#include "ui/forms/control.h"
#include "ui/forms/layout.h"
#include "ui/forms/refusal.h"
#include "ui/hands/typed_ahead.h"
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
            OCContainer::endRest(field);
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
QList<QPointer<OCContainer>> parts(const OCContainer *whole)
{
    QList<QPointer<OCContainer>> parts;
    for (auto *part : whole->findChildren<OCContainer *>())
        if (part->window() == whole->window())
            parts.append(part);
    return parts;
}

} // namespace

QObject *OCContainer::whileOpen()
{
    if (!period)
        period = std::make_unique<QObject>();
    return period.get();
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
    before = Occasion::last();
    KeyTarget::get();
    // What stands inside leaves first, so that the whole hears what its parts had to say.
    if (!now)
        for (const auto &part : parts(this))
            if (part)
                part->setOpen(false);
    if (now && !std::exchange(ordered, true))
        tabInLayoutOrder(this);
    if (now)
        outshine();
    else
        for (const auto &button : std::exchange(outshone, {}))
            if (button)
                button->setDefault(true);
    guarded([&] { now ? opened() : closed(); });
    if (!now) {
        period.reset();
        endRest();
    }
    Q_EMIT openChanged(now);
}

void OCContainer::outshine()
{
    const auto *around = parentWidget();
    if (!standard || !standard->isDefault() || !standard->isVisibleTo(this) || !around)
        return;
    for (auto *button : window()->findChildren<QPushButton *>()) {
        const auto *form = button->parentWidget();
        while (form && !qobject_cast<const OCContainer *>(form))
            form = form->parentWidget();
        if (button->isDefault() && form && form != this && form->isAncestorOf(this)) {
            button->setDefault(false);
            outshone.append(button);
        }
    }
}

void OCContainer::setDefaultButton(QPushButton *button)
{
    if (standard)
        standard->setDefault(false);
    standard = button;
    if (button)
        button->setDefault(true);
}

OCContainer *OCContainer::around(const QWidget *widget)
{
    for (auto *parent = widget->parentWidget(); parent; parent = parent->parentWidget())
        if (auto *container = qobject_cast<OCContainer *>(parent))
            return container;
    return nullptr;
}

bool OCContainer::isNew(const QWidget *widget)
{
    const auto *part = widget->isWindow() ? qobject_cast<const OCContainer *>(widget) : around(widget);
    return part && part->before.isLast();
}

void OCContainer::rest()
{
    setFocus(Qt::OtherFocusReason);
    rests = true;
    if (auto *place = window()->focusWidget(); focusProxy() && isAncestorOf(place))
        restOn(place, false);
}

void OCContainer::restOn(QWidget *place, bool isChosen)
{
    place->setFocus(Qt::OtherFocusReason);
    if (isChosen && resting == place && !restingFor.isValid())
        return;
    resting = place;
    isChosen ? restingFor.start() : restingFor.invalidate();
}

bool OCContainer::isSecondEnter(const QWidget *place)
{
    for (const auto *form = around(place); form; form = around(form))
        if (form->resting == place)
            return !form->restingFor.isValid() ||
                   form->restingFor.elapsed() - TypedAhead::waited().count() < TypedAhead::breath.count();
    return false;
}

void OCContainer::endRest(const QWidget *place)
{
    for (auto *form = around(place); form; form = around(form))
        form->endRest();
}

bool OCContainer::focusNextPrevChild(bool next)
{
    endRest();
    return QFrame::focusNextPrevChild(next);
}

void OCContainer::focusInEvent(QFocusEvent *event)
{
    rests = rests && event->reason() == Qt::ActiveWindowFocusReason;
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
    if (const auto key = event->key(); hasFocus() && rests && (key == Qt::Key_Left || key == Qt::Key_Right)) {
        focusNextPrevChild(key == Qt::Key_Right);
        return;
    }
    if (event->key() != Qt::Key_Return && event->key() != Qt::Key_Enter) {
        QFrame::keyPressEvent(event);
        return;
    }
    if (hasFocus() && rests)
        return;
    auto *focused = focusWidget();
    if (focused && isSecondEnter(focused))
        return;
    if (focused != KeyTarget::get() || (actsOnEnter(focused) && Control::fault(focused).isEmpty()))
        return;
    // The choice has opened a question, and the keys are there already.
    if (const auto *now = QApplication::focusWidget(); now && !isAncestorOf(now))
        return;
    if (focused && returnToLeft(focused)) // what is no number is not gone on from
        return;
    auto *next = standard && standard->isVisible() ? nextAfterChoice(this, focused ? focused : this) : nullptr;
    // The chosen one of several has nothing left to do, and a box is ticked by Space.
    if (auto *button = qobject_cast<QAbstractButton *>(focused);
        button && !qobject_cast<QCheckBox *>(button) && !(button->autoExclusive() && button->isChecked()))
        button->click();
    else if (!qobject_cast<QPushButton *>(next))
        focusNextPrevChild(true);
    else if (auto *field = focused ? qobject_cast<DropField *>(focused->parentWidget()) : nullptr;
             !field || field->settledFor(*event))
        standard->click();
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
