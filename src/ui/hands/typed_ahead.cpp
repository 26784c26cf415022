#include "ui/hands/typed_ahead.h"

#include "base/occasion.h"
#include "base/text/language.h"
#include "ui/forms/control.h"
#include "ui/hands/kept_focus.h"
#include "ui/hands/refused_keys.h"
#include "ui/hands/scanned_codes.h"
#include "ui/hands/second_press.h"
#include "ui/hands/shortcut.h"
#include "ui/hands/waiting_click.h"
#include "ui/panels/drop_down.h"

#include <QAbstractButton>
#include <QAbstractItemView>
#include <QApplication>
#include <QInputMethodEvent>
#include <QKeyEvent>
#include <QLineEdit>
#include <QMouseEvent>
#include <QScopedValueRollback>
#include <QTimer>
#include <QWindow>

#include <deque>

// How Qt's own tests press keys: short keys count like others.
QT_BEGIN_NAMESPACE
Q_GUI_EXPORT void qt_handleKeyEvent(QWindow *window, QEvent::Type type, int key, Qt::KeyboardModifiers modifiers,
                                    const QString &text, bool isRepeated, ushort count);
QT_END_NAMESPACE

namespace {

bool isFunction(const QKeyEvent &key) { return key.key() >= Qt::Key_F1 && key.key() <= Qt::Key_F35; }
bool isText(const QKeyEvent &key) { return !key.text().isEmpty() && key.text()[0].isPrint(); }
bool isWithAlt(const QKeyEvent &key) { return key.modifiers() == Qt::AltModifier && isText(key); }
bool isNone(const QKeyEvent &key) { return key.key() == Qt::Key_unknown && key.text().isEmpty(); }
bool isModifier(int key) { return key >= Qt::Key_Shift && key <= Qt::Key_Alt; }

// What the hands do, in its order.
class Hands : public QObject
{
public:
    Hands()
        : codes([this](const QString &code) { inTurn([this, code] { enter(code); }); })
    {
        next.setSingleShot(true);
        connect(&next, &QTimer::timeout, this, [this] { goOn(); });
        qApp->installEventFilter(this);
    }

    std::shared_ptr<void> pause(QWidget *form, const QKeyEvent *first, TypedAhead::Click click)
    {
        if (first) {
            add(*first);
            // Asked whether the field has a use for it; the press itself is still to come.
            isHeld = first->type() == QEvent::ShortcutOverride;
        }
        const std::shared_ptr<void> token(this, [this](void *) { release(); });
        std::erase_if(pauses, [](const Pause &pause) { return pause.token.expired(); });
        pauses.push_back({token, form, !form, first != nullptr, click == TypedAhead::GivesUp});
        return token;
    }

    void inTurn(std::function<void()> act, std::function<void()> forgotten = {})
    {
        if (!mustWait()) {
            focus.begin();
            return act();
        }
        wait({.at = RefusedKeys::now(), .act = std::move(act), .forgotten = std::move(forgotten)});
    }

    void forget()
    {
        std::erase_if(pauses, [](const Pause &pause) { return pause.ofField || pause.ofSearch; });
        for (const auto &deed : std::exchange(waiting, {}))
            if (deed.forgotten)
                deed.forgotten();
    }

    bool isTextWaiting() const { return !waiting.empty() && !waiting.back().text.isEmpty(); }

    // New ones queue up behind those that wait.
    bool mustWait()
    {
        forgetCovered();
        return !waiting.empty() || isPaused();
    }

    bool isPaused() const { return isPaused(nullptr); }

    qint64 waited() const { return isPressing ? RefusedKeys::now() - pressedAt : 0; }

    void refuse(const QString &why, std::chrono::milliseconds until = TypedAhead::breath)
    {
        forget();
        if (!isPressing)
            refused.noteTyped();
        refused.refuse(why, until);
    }

    RefusedKeys refused;
    ScannedCodes codes;

protected:
    // What is held goes no further: it waits for its turn, or nobody meant it for what stands there now.
    bool eventFilter(QObject *object, QEvent *event) override
    {
        switch (event->type()) {
        case QEvent::FocusOut:
            return focus.staysIn(static_cast<QWidget *>(object));
        case QEvent::MouseButtonPress:
            if (object->isWindowType()) {
                const auto &press = *static_cast<QMouseEvent *>(event);
                kept.setFlag(press.button(), keeps(press));
                if (kept.testFlag(press.button()))
                    return true;
            }
            refused.endText();
            if (object->isWindowType() || !Occasion::isAtHand())
                beginByHand();
            Popup::setRead();
            return false;
        case QEvent::MouseMove:
            return kept && object->isWindowType();
        case QEvent::MouseButtonRelease:
        case QEvent::MouseButtonDblClick:
            if (object->isWindowType() && goesOn(*static_cast<QMouseEvent *>(event)))
                return true;
            [[fallthrough]];
        case QEvent::KeyRelease:
        case QEvent::Wheel:
            Occasion::goOn();
            return false;
        case QEvent::Shortcut:
            refused.noteTyped();
            return false;
        case QEvent::Show:
            refused.noteShown(object);
            SecondPress::noteShown(object);
            return false;
        case QEvent::InputMethod:
            return holdsComposed(*static_cast<QInputMethodEvent *>(event));
        case QEvent::ShortcutOverride:
            if (mayAct(object, *static_cast<QKeyEvent *>(event)))
                return false;
            event->accept(); // so that it comes as a key
            return true;
        case QEvent::KeyPress:
            return holds(object, *static_cast<QKeyEvent *>(event));
        default:
            return false;
        }
    }

private:
    struct Deed
    {
        int key = 0;
        Qt::KeyboardModifiers modifiers;
        QString text;
        qint64 at = 0;
        std::function<void()> act{};           // in place of a key
        std::function<void()> forgotten{};     // what becomes of it then
        std::shared_ptr<WaitingClick> click{}; // or this
    };
    static bool leavesField(const Deed &deed) { return deed.key == Qt::Key_Tab || deed.key == Qt::Key_Backtab; }
    struct Pause
    {
        std::weak_ptr<void> token;
        QPointer<QWidget> form;
        bool everywhere, ofField, ofSearch;
    };

    // As a short key, before it is pressed.
    bool mayAct(const QObject *object, const QKeyEvent &key)
    {
        hasTyped |= !isPressing && !isNone(key) && !isModifier(key.key());
        if (isText(key) && !isWithAlt(key) && key.key() != Qt::Key_Space && !refused.isRefusing())
            Popup::makeWay();
        const bool may = isPressing ? !isTooEarly(key) : !refused.refuses(key) && !refused.isUnread() && !mustWait();
        if (may)
            noteOrder(object, key);
        return may;
    }

    bool holds(QObject *object, const QKeyEvent &key)
    {
        if (std::exchange(isHeld, false))
            return true;
        // The Enter that chose from an opened list comes once more, for the list, which has closed by then.
        if (object->isWindowType() && !static_cast<QWindow *>(object)->isVisible())
            return false;
        // A new key comes to the window; the one that asked the server is still on its way up from its field.
        if (!isPressing && object->isWindowType() && holdsNew(key))
            return true;
        if (isPressing && isTooEarly(key)) {
            refuse(Language::text("keys_too_early"));
            return true;
        }
        if (!Occasion::isAtHand() && !isNone(key) && !isModifier(key.key()))
            beginByHand();
        if (isFunction(key) || isWithAlt(key) || key.modifiers() & Qt::ControlModifier) {
            const auto action = offAction(key.keyCombination());
            if (!action.isNull() && !key.isAutoRepeat())
                TypedAhead::refuseAction(action);
            if (!action.isNull() || isWithAlt(key)) // which writes no letter into a name either
                return true;
        }
        return object == QApplication::focusWidget() &&
               refused.isFromElsewhere(object, key, isPressing ? pressedAt : RefusedKeys::now());
    }

    bool holdsNew(const QKeyEvent &key)
    {
        if (isScanned(key) || refused.add(key))
            return true;
        if (refused.wasUnread()) {
            if (!isNone(key) && !isModifier(key.key()))
                refuse(Language::text("keys_unread"), TypedAhead::rest);
            return true;
        }
        if (!mustWait())
            return false;
        if (key.key() == Qt::Key_Escape && isPaused(&Pause::ofField))
            forget();
        else if (!key.isAutoRepeat() && !isAgain(key) && !isNone(key))
            add(key);
        return true;
    }

    // Accents, Chinese and Korean come whole, past the keys.
    bool holdsComposed(const QInputMethodEvent &composed)
    {
        const auto text = composed.commitString();
        if (text.isEmpty() && composed.preeditString().isEmpty())
            return false;
        const bool isTooSoon = !isPressing && !refused.isRefusing() && refused.isUnread();
        if (isPressing ? !isTooEarly() : !refused.isRefusing() && !isTooSoon && !mustWait()) {
            beginByHand();
            refused.noteTyped();
            return false;
        }
        if (isTooSoon)
            refuse(Language::text("keys_unread"), TypedAhead::rest);
        else if (refused.isRefusing())
            refused.noteTyped(); // still the same breath
        else if (!text.isEmpty() && !isPressing)
            wait({.at = RefusedKeys::now(), .act = [this, text] { compose(text); }});
        return true;
    }

    void compose(const QString &text)
    {
        QInputMethodEvent event;
        event.setCommitString(text);
        isPressing = true;
        if (auto *field = QApplication::focusWidget())
            QCoreApplication::sendEvent(field, &event);
        isPressing = false;
    }

    // Only one that came all the way up: a field may have asked the hotel because of it, and then it has to wait.
    void noteOrder(const QObject *object, const QKeyEvent &key)
    {
        if (isModifier(key.key()) || isNone(key))
            return;
        if (object->isWindowType()) // to which it comes first
            beginByHand();
        const bool isThrough = object->isWidgetType() && static_cast<const QWidget *>(object)->isWindow();
        order = isThrough && key.modifiers() & (Qt::ALT | Qt::CTRL) ? key.keyCombination() : QKeyCombination();
    }

    // Whoever presses a short key again while the program is at work on it doesn't mean the next screen.
    bool isAgain(const QKeyEvent &key) const
    {
        return order != QKeyCombination() && key.keyCombination() == order &&
               std::all_of(waiting.begin(), waiting.end(), [](const Deed &other) { return isModifier(other.key); });
    }

    void add(const QKeyEvent &key)
    {
        // One that has to wait once more stays before the others.
        wait({key.key(), key.modifiers(), key.text(), isPressing ? pressedAt : RefusedKeys::now(), {}},
             isPressing ? waiting.begin() : waiting.end());
    }

    void wait(const Deed &deed) { wait(deed, waiting.end()); }
    void wait(const Deed &deed, std::deque<Deed>::iterator before)
    {
        if (waiting.empty())
            began = QApplication::focusWidget();
        waiting.insert(before, deed);
    }

    // Whether the press goes no further: it is the second one of an order, it waits behind the keys, or it is
    // impatience while the program works.
    bool keeps(const QMouseEvent &press)
    {
        if (click && click->isDown())
            click->release(press); // two buttons at once
        const auto isLeft = [this](const DropDown &list) {
            return std::ranges::any_of(waiting, [&list](const Deed &deed) {
                const auto *next = deed.click ? deed.click->taker() : nullptr;
                return leavesField(deed) || (next && !list.isOwn(next));
            });
        };
        click = std::make_shared<WaitingClick>(press, std::exchange(hasTyped, false) ? nullptr : click.get(), isLeft);
        if (!SecondPress::counts(press))
            return true;
        if (click->isAtOnce())
            return false;
        // Whoever presses a button again at once hasn't seen that it takes the next sum by now.
        const bool isUnread = !click->takesKeys() && click->isAgain(false) &&
                              refused.isTooEarly(click->at(), RefusedKeys::now() - TypedAhead::breath.count());
        if (isUnread) {
            refuse(Language::text("keys_unread"));
            return true;
        }
        if (const auto since = Popup::unreadFor();
            since && *since < TypedAhead::breath && Popup::isUnreadBeside(click->at())) {
            refuse(Language::text("keys_unread"));
            return true;
        }
        if (!mustWait()) {
            if (!click->isCovered())
                return false;
            wait({.at = RefusedKeys::now(), .click = click});
            return true;
        }
        // An Enter that still waits before "Cancel" pays nothing.
        const bool ends =
            click->isOn("cancelLabel") || (click->isOn("close_label") && isPaused(&Pause::ofField)); // as by Esc
        if (ends || isPaused(&Pause::ofSearch))
            forget();
        // The first click on a screen that is still being filled is no impatience.
        const bool isAlone = waiting.empty(), isFirst = isAlone && !ends && OCContainer::isNew(click->at());
        if (isAlone && !isFirst && !isPaused(&Pause::everywhere))
            return false;
        if ((isAlone && !isFirst && !ends && !click->takesKeys()) || click->isAgain(isAlone))
            return true;
        // The click says where to go on.
        if (!isAlone && click->takesKeys() && leavesField(waiting.back()))
            waiting.pop_back();
        wait({.at = RefusedKeys::now(), .click = click});
        return true;
    }

    bool goesOn(const QMouseEvent &event)
    {
        if (!click)
            return false;
        const bool isKept = kept.testFlag(event.button());
        if (event.type() == QEvent::MouseButtonDblClick) {
            click->makeDouble();
            if (isKept && click->opensChosen() && (waiting.empty() || waiting.back().click != click))
                wait({.at = RefusedKeys::now(), .click = click});
            return isKept;
        }
        click->release(event);
        release();
        kept.setFlag(event.button(), false);
        return isKept;
    }

    // By one of this kind, or any.
    bool isPaused(bool Pause::*kind) const
    {
        return std::ranges::any_of(pauses, [kind](const Pause &pause) {
            return !pause.token.expired() && (!kind || pause.*kind) &&
                   (pause.everywhere || (pause.form && !Popup::covers(pause.form)));
        });
    }

    // Keys that were pressed before a question stood there.
    void forgetCovered()
    {
        const bool isUnread = began ? Popup::covers(began) : !waiting.empty() && Popup::unreadFor();
        if (isUnread && !std::ranges::all_of(waiting, [](const Deed &deed) { return bool(deed.forgotten); }))
            refuse(Language::text("keys_unread"), TypedAhead::rest);
        else if (isUnread)
            forget();
    }

    void release()
    {
        if (!waiting.empty())
            next.start(0);
    }

    // One at a time, as they would come from the hands: what each brings about is done before the next one.
    void goOn()
    {
        auto *window = QGuiApplication::focusWindow();
        if (!window)
            forget();
        forgetCovered();
        if (isPaused() || waiting.empty() || (waiting.front().click && waiting.front().click->isDown()))
            return;
        const auto deed = waiting.front();
        waiting.pop_front();
        pressedAt = deed.at;
        if (deed.act) {
            focus.begin();
            deed.act();
        } else {
            deed.click ? press(*deed.click) : press(window, deed);
            // What follows an order is typed for the form that it has opened.
            auto *now = QApplication::focusWidget();
            if ((deed.click || deed.modifiers & (Qt::ALT | Qt::CTRL)) && began && Popup::covers(began) &&
                !qobject_cast<QAbstractButton *>(now))
                began = now;
            if (!deed.click && isPaused())
                dropAgain();
        }
        release();
    }

    // The program is at work on it, as in isAgain().
    void dropAgain()
    {
        const auto isOther = [](const Deed &deed) { return !isModifier(deed.key); };
        for (auto next = std::ranges::find_if(waiting, isOther);
             order != QKeyCombination() && next != waiting.end() && next->key == order.key() &&
             next->modifiers == order.keyboardModifiers();
             next = std::ranges::find_if(waiting, isOther))
            waiting.erase(next);
    }

    void press(const WaitingClick &click)
    {
        const QScopedValueRollback isAtWork(isPressing, true);
        if (refused.isTooEarly(click.at(), pressedAt))
            return refuse(Language::text("keys_too_early"));
        if (click.stands()) {
            beginByHand();
            return click.press();
        }
        const auto name = click.name();
        name.isEmpty() ? refuse(Language::text("click_refused")) : TypedAhead::refuseAction(name);
    }

    void press(QWindow *window, const Deed &key)
    {
        isPressing = true;
        for (const auto type : {QEvent::KeyPress, QEvent::KeyRelease})
            qt_handleKeyEvent(window, type, key.key, key.modifiers, key.text, false, 1);
        isPressing = false;
    }

    // The key waited, and a form that takes money stands there only since.
    bool isTooEarly() const { return refused.isTooEarly(QApplication::focusWidget(), pressedAt); }
    bool isTooEarly(const QKeyEvent &key) const
    {
        const bool goesElsewhere = !(key.modifiers() & Qt::ALT) && (isFunction(key) || key.modifiers() & Qt::CTRL);
        return !goesElsewhere && !isModifier(key.key()) && isTooEarly();
    }

    // What was refused before, and said about it, is over.
    void beginByHand()
    {
        refused.end();
        focus.begin();
    }

    bool isScanned(const QKeyEvent &key)
    {
        if (codes.completes(key) && takeBack())
            codes.hold();
        return codes.holds();
    }

    bool takeBack()
    {
        const auto before = codes.digits().chopped(1);
        // What the scanner typed just before them, such as the Enter of another code, stays.
        auto first = waiting.end();
        for (auto digit = before.crbegin(); digit != before.crend() && first != waiting.begin(); ++digit, --first)
            if (std::prev(first)->text != *digit || std::prev(first)->at < codes.begun())
                break;
        const bool allWait = waiting.end() - first == before.size();
        if (!allWait && !takesNoCode(QApplication::focusWidget()))
            return false;
        waiting.erase(first, waiting.end());
        if (!allWait)
            codes.restoreField();
        return true;
    }

    // Where a code would be taken for something else, or belongs to the field beside it.
    bool takesNoCode(const QWidget *field) const { return refused.isAmount(field) || codes.belongsTo(field); }

    void enter(const QString &code)
    {
        const QPointer<QWidget> now = QApplication::focusWidget();
        if (!takesNoCode(now)) {
            for (auto digit = code.rbegin(); digit != code.rend(); ++digit)
                waiting.push_front({digit->unicode(), {}, *digit, pressedAt, {}});
            return release();
        }
        // What stands in a cell by now goes with its field.
        const auto *table = Control::tableOf(now);
        if (table)
            Q_EMIT table->itemDelegate()->closeEditor(now, QAbstractItemDelegate::RevertModelCache);
        else
            now->clearFocus(); // a way to pay that is left shows what it asks for
        if (codes.enter(code))
            return;
        if (now && !table)
            now->setFocus(Qt::OtherFocusReason);
        refuse(Language::text("scan_no_amount"));
    }

    std::deque<Deed> waiting;
    QPointer<QWidget> began; // the focus when the first of them came
    std::vector<Pause> pauses;
    QTimer next;
    QKeyCombination order; // the short key that was pressed last
    bool isPressing = false, isHeld = false;
    std::shared_ptr<WaitingClick> click; // the last one
    Qt::MouseButtons kept;               // from the program, or for later
    bool hasTyped = false;               // since
    qint64 pressedAt = 0;
    KeptFocus focus;
};

Hands &hands()
{
    static auto *hands = new Hands; // as long as the program
    return *hands;
}

} // namespace

std::chrono::milliseconds TypedAhead::breath{1000};
std::chrono::milliseconds TypedAhead::rest{450};

void TypedAhead::start() { hands(); }

std::shared_ptr<void> TypedAhead::pause(QWidget *form, Click click) { return hands().pause(form, nullptr, click); }

std::shared_ptr<void> TypedAhead::pause(QWidget *field, const QKeyEvent &first, Click click)
{
    return hands().pause(field, &first, click);
}

void TypedAhead::inTurn(std::function<void()> act, std::function<void()> forgotten)
{
    hands().inTurn(std::move(act), std::move(forgotten));
}

bool TypedAhead::waits() { return hands().mustWait(); }

bool TypedAhead::isPaused() { return hands().isPaused(); }

bool TypedAhead::isTyping(const QLineEdit *field)
{
    return field && field->hasFocus() && field->isModified() && hands().refused.restsFor() < rest.count();
}

std::chrono::milliseconds TypedAhead::waited() { return std::chrono::milliseconds(hands().waited()); }
std::chrono::milliseconds TypedAhead::rested() { return std::chrono::milliseconds(hands().refused.restedFor()); }

void TypedAhead::forget(QWidget *refused)
{
    if (refused && hands().refused.isAmount(refused))
        hands().refuse({});
    else if (refused && hands().isTextWaiting())
        hands().refuse({}, rest); // or half a name would stand there
    else
        hands().forget();
}

void TypedAhead::refuse(const QString &why, std::chrono::milliseconds until) { hands().refuse(why, until); }

void TypedAhead::refuseAction(const QString &name)
{
    refuse(LanguageUtil::getMessage(Language::text("key_refused"), name));
    hands().refused.endNumber(QApplication::focusWidget());
}

void TypedAhead::takesMoney(QWidget *form) { hands().refused.addForm(form); }

void TypedAhead::guard(QWidget *field) { hands().refused.addAmount(field); }

void TypedAhead::takesCodes(QLineEdit *field, QWidget *before) { hands().codes.addField(field, before); }
