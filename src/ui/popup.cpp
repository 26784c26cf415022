/*
 * Shows panels as child widgets over the contents of a window, and keeps focus, keys and clicks in
 * the right one. popUp() puts a panel into the window, adds it to one application-wide list and
 * focuses its first field; takeAway() removes it and returns the focus. While the list isn't
 * empty, its event filter watches the whole application. After each change it emits changed(), by
 * which shortcut() switches keys off behind a modal panel.
 */
#include "ui/popup.h"

#include "base/reply.h"
#include "ui/icon.h"
#include "ui/layout.h"
#include "ui/theme.h"

#include <QAbstractButton>
#include <QApplication>
#include <QKeyEvent>
#include <QLabel>
#include <QPushButton>
#include <QShortcut>
#include <QToolButton>

// The open panels of all windows, the innermost last.
class PopupStack : public QObject
{
    Q_OBJECT

public:
    static PopupStack &get()
    {
        // Never deleted, so that panels destroyed while the program ends can still call remove().
        static auto *stack = new PopupStack;
        return *stack;
    }

    void add(Popup *panel)
    {
        if (panels.isEmpty())
            qApp->installEventFilter(this);
        panels.append(panel);
        Q_EMIT changed();
    }
    void remove(Popup *panel)
    {
        // takeAway() and the destructor both get here; the second call finds nothing and emits no
        // signal.
        if (!panels.removeOne(panel))
            return;
        if (panels.isEmpty())
            qApp->removeEventFilter(this);
        Q_EMIT changed();
    }

    // The panel that keeps the widget from being used.
    Popup *above(const QWidget *widget) const
    {
        // Goes from the innermost panel outwards. Example: B is opened over A, both modal and in
        // the same window. For a field in A, B is returned; for a field in B the result is null,
        // because B contains it.
        for (auto panel = panels.crbegin(); panel != panels.crend(); ++panel) {
            if ((*panel)->contains(widget))
                return nullptr;
            if ((*panel)->modal && (*panel)->window() == widget->window())
                return *panel;
        }
        return nullptr;
    }

Q_SIGNALS:
    void changed();

protected:
    bool eventFilter(QObject *object, QEvent *event) override
    {
        auto *widget = qobject_cast<QWidget *>(object);
        if (!widget)
            return false;
        if (event->type() == QEvent::KeyPress) {
            // An Enter that is still held down from the screen below answers nothing here.
            const auto *key = static_cast<QKeyEvent *>(event);
            return key->isAutoRepeat() && (key->key() == Qt::Key_Return || key->key() == Qt::Key_Enter);
        }
        if (event->type() == QEvent::MouseButtonPress || event->type() == QEvent::Wheel) {
            // A copy, because the list changes if pressedOutside() closes panels. Those already
            // removed are skipped without being dereferenced.
            const auto open = panels;
            for (auto panel = open.crbegin(); panel != open.crend(); ++panel) {
                if (!panels.contains(*panel))
                    continue;
                // Only panels opened after the clicked one are told. A modal panel ends the
                // search, too.
                if ((*panel)->contains(widget) || (*panel)->modal)
                    break;
                (*panel)->pressedOutside();
            }
        } else if (event->type() == QEvent::Resize) {
            for (auto *panel : std::as_const(panels))
                if (panel->parentWidget() == widget && panel->shade) {
                    panel->shade->resize(widget->size());
                    panel->centre();
                }
        }
        return false;
    }

private:
    PopupStack()
    {
        // A screen below may still set the focus when an answer arrives: it gets it when the panel closes.
        connect(qApp, &QApplication::focusChanged, this, [this](QWidget *, QWidget *now) {
            if (auto *panel = now ? above(now) : nullptr) {
                panel->focusBefore = now;
                // This emits focusChanged() again, but above() returns null for a widget inside
                // this panel, so it ends there.
                if (auto *inside = panel->focusWidget())
                    inside->setFocus();
                else
                    panel->setFocus();
            }
        });
    }

    QList<Popup *> panels;
};

namespace {

bool takesFocus(const QWidget *widget)
{
    // StrongFocus (11) contains the bit of TabFocus (1), ClickFocus (2) doesn't.
    return (widget->focusPolicy() & Qt::TabFocus) && !widget->focusProxy() && widget->isVisible() &&
           widget->isEnabled();
}

} // namespace

Popup::Popup(QWidget *owner)
    : QFrame(owner)
    , owner(owner)
{
    // Hidden explicitly, or Qt would show the panel together with its parent.
    hide();
    setFocusPolicy(Qt::ClickFocus);
    // Otherwise, a click that nothing in the panel accepts would go on to the parent, and the
    // event filter would take it for a click outside.
    setAttribute(Qt::WA_NoMousePropagation);
    setAutoFillBackground(true);
    // popUp() makes the window the parent, so Qt no longer deletes the panel with its owner.
    if (owner)
        connect(owner, &QObject::destroyed, this, &QObject::deleteLater);
}

Popup::~Popup()
{
    PopupStack::get().remove(this);
    // The shade is a child of the window, so it isn't deleted with the panel.
    delete shade;
}

bool Popup::covers(const QWidget *widget) { return PopupStack::get().above(widget); }

QWidget *Popup::applicationWindow()
{
    auto *window = QApplication::activeWindow();
    if (!window)
        for (auto *candidate : QApplication::topLevelWidgets())
            if (candidate->isVisible() && candidate->windowType() == Qt::Window)
                window = candidate;
    // The active window may be a dialog; its parents lead to the main one.
    while (window && window->parentWidget())
        window = window->parentWidget()->window();
    return window;
}

void Popup::setDefaultButton(QPushButton *button)
{
    if (standard)
        standard->setDefault(false);
    standard = button;
    if (button)
        button->setDefault(true);
}

void Popup::popUp(QWidget *widget, bool isModal)
{
    if (open)
        return;
    auto *window = widget ? widget->window() : applicationWindow();
    if (window != parentWidget())
        setParent(window, window ? Qt::Widget : Qt::Dialog);
    over = widget;
    modal = isModal;
    focusBefore = window ? window->focusWidget() : nullptr;
    if (modal && window) {
        shade = new QWidget(window);
        shade->setObjectName(QStringLiteral("shade"));
        shade->setAttribute(Qt::WA_NoMousePropagation);
        shade->resize(window->size());
        shade->show();
    }
    open = true;
    // Must come before focusStart(). If this panel opens over another modal one and isn't in the
    // list yet, above() returns the lower panel, which then takes the focus back.
    PopupStack::get().add(this);
    ensurePolished();
    adjustSize();
    centre();
    // The shade was created later than the panel and would lie over it.
    raise();
    show();
    // Only after show(), because takesFocus() rejects invisible widgets.
    focusStart();
}

void Popup::takeAway()
{
    if (!open)
        return;
    open = false;
    // If the user has moved the focus out of the panel, it stays where it is.
    const bool hadFocus = !isWindow() && contains(window()->focusWidget());
    // Before the focus is returned; otherwise this panel would still count as covering that widget
    // and would take the focus back.
    PopupStack::get().remove(this);
    if (shade)
        shade->deleteLater();
    if (hadFocus && focusBefore && focusBefore->isVisible())
        focusBefore->setFocus(Qt::PopupFocusReason);
    hide();
}

void Popup::centre()
{
    if (!parentWidget())
        return;
    const auto *middle = over && over->isVisible() ? over.data() : parentWidget();
    QRect place = rect();
    place.moveCenter(middle->mapTo(parentWidget(), middle->rect().center()));
    const auto room = parentWidget()->size();
    // In a window 800 wide, a panel of 300 gets an x from 0 to 500. If the panel is wider than the
    // window, the inner max() keeps the upper limit at 0, as std::clamp() needs.
    move(std::clamp(place.x(), 0, std::max(0, room.width() - width())),
         std::clamp(place.y(), 0, std::max(0, room.height() - height())));
}

void Popup::dragTo(QPoint corner)
{
    if (parentWidget())
        move(keptInside({corner, size()}, parentWidget()->size()));
}

void Popup::focusStart()
{
    if (auto *first = neighbour(this, true))
        first->setFocus(Qt::PopupFocusReason);
    else
        setFocus(Qt::PopupFocusReason);
}

// Also inside are the windows that its controls open: lists, menus, message boxes.
bool Popup::contains(const QWidget *widget) const
{
    // Unlike isAncestorOf(), this doesn't stop at window borders. Null gives false.
    for (; widget; widget = widget->parentWidget())
        if (widget == this)
            return true;
    return false;
}

QWidget *Popup::neighbour(QWidget *from, bool next) const
{
    auto *widget = from;
    // The focus chain is a ring through the whole window, so widgets outside the panel are
    // skipped. The start is checked last: a panel's only field is its own neighbour.
    do {
        widget = next ? widget->nextInFocusChain() : widget->previousInFocusChain();
        if (widget != this && isAncestorOf(widget) && takesFocus(widget))
            return widget;
    } while (widget != from);
    return nullptr;
}

bool Popup::focusNextPrevChild(bool next)
{
    auto *from = focusWidget();
    if (auto *to = neighbour(from ? from : this, next))
        to->setFocus(next ? Qt::TabFocusReason : Qt::BacktabFocusReason);
    // Tab never leaves the panel, even if it has no field.
    return true;
}

void Popup::keyPressEvent(QKeyEvent *event)
{
    if (event->key() == Qt::Key_Escape) {
        closeRequested();
        return;
    }
    // Other keys end here as well: the event stays accepted, so it isn't passed to the window
    // behind.
    if (event->key() != Qt::Key_Return && event->key() != Qt::Key_Enter)
        return;
    auto *focused = focusWidget();
    if (auto *button = qobject_cast<QAbstractButton *>(focused)) {
        button->click();
        return;
    }
    // Fields first: the default button stands for what comes after the last of them.
    auto *next = focused ? neighbour(focused, true) : nullptr;
    // With the fields name and age and then an OK button, Enter in name goes to age, and Enter in
    // age presses the default button.
    if (next && !qobject_cast<QPushButton *>(next))
        next->setFocus(Qt::TabFocusReason);
    else if (standard && standard->isVisible())
        standard->click();
    else if (next)
        next->setFocus(Qt::TabFocusReason);
}

TitleBar::TitleBar(Popup *panel)
    : titleDisplay(new QLabel)
    , closeButton(new QToolButton)
    , panel(panel)
{
    setLook(this, "titleBar");
    titleDisplay->setTextFormat(Qt::PlainText);
    setLook(titleDisplay, "title");
    closeButton->setIcon(icon("close"));
    closeButton->setAutoRaise(true);
    // Keeps the button out of neighbour(), so that it never gets the initial focus.
    closeButton->setFocusPolicy(Qt::NoFocus);
    connect(closeButton, &QToolButton::clicked, panel, &Popup::closeRequested);
    Row{{titleDisplay, 1}, closeButton}.attachTo(this);
}

// The cursor position is global and pos() is relative to the window, but the difference cancels
// out: pressed at x 500 with the panel at 100, the grip is 400, and moving to 530 gives 130.
void TitleBar::mousePressEvent(QMouseEvent *event) { grip = event->globalPosition().toPoint() - panel->pos(); }

void TitleBar::mouseMoveEvent(QMouseEvent *event) { panel->dragTo(event->globalPosition().toPoint() - grip); }

void placePopup(QWidget *panel, const QWidget *field)
{
    const auto *window = panel->parentWidget();
    panel->adjustSize();
    const QRect anchor(field->mapTo(window, QPoint()), field->size());
    // In a window 600 high, a field from 500 to 529 and a panel of 200 give 530 and 300. It
    // doesn't fit below, so it opens at 300. If neither side has room, it opens below.
    const int below = anchor.bottom() + 1, above = anchor.top() - panel->height();
    panel->move(std::max(0, std::min(anchor.x(), window->width() - panel->width())),
                below + panel->height() <= window->height() || above < 0 ? below : above);
}

QPoint keptInside(QRect panel, QSize window)
{
    // A panel of 300 x 200 in a window of 800 x 600 can have x from 0 to 500 and y from 10 to 390.
    const int edge = 10;
    panel.moveLeft(std::max(panel.left(), 0));
    panel.moveTop(std::max(panel.top(), edge));
    return {std::min(panel.x(), window.width() - panel.width()),
            std::min(panel.y(), window.height() - panel.height() - edge)};
}

void shortcut(QWidget *where, const QKeySequence &keys, std::function<void()> handler)
{
    auto *key = new QShortcut(keys, where);
    key->setAutoRepeat(false);
    QObject::connect(key, &QShortcut::activated, where, [handler = std::move(handler)] { guarded(handler); });
    // A panel shares the window with the screen behind it, so Qt alone would leave that screen's
    // shortcuts active.
    const auto update = [key, where] { key->setEnabled(!Popup::covers(where)); };
    QObject::connect(&PopupStack::get(), &PopupStack::changed, key, update);
    // A modal panel may be open already.
    update();
}

void shortcut(QAbstractButton *button, const QKeySequence &keys)
{
    // click() does nothing while the button is disabled.
    shortcut(button, keys, [button] { button->click(); });
}

#include "popup.moc"
