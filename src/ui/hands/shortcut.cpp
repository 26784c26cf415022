#include "ui/hands/shortcut.h"

#include "base/reply.h"
#include "ui/panels/popup.h"

#include <QAbstractButton>
#include <QAbstractItemView>
#include <QApplication>
#include <QHelpEvent>
#include <QShortcut>
#include <QToolTip>

// A short key moves no focus. What is typed in the cell of a list or a sheet counts before it acts.
static void leaveCell()
{
    auto *field = QApplication::focusWidget();
    for (auto *around = field ? field->parentWidget() : nullptr; around; around = around->parentWidget())
        if (auto *cells = qobject_cast<QAbstractItemView *>(around))
            return cells->setFocus();
}

static void addShortcut(QWidget *where, const QKeySequence &keys, std::function<void()> handler,
                        Qt::ShortcutContext context)
{
    auto *key = new QShortcut(keys, where);
    key->setContext(context);
    key->setAutoRepeat(false);
    QObject::connect(key, &QShortcut::activated, where, [handler = std::move(handler)] {
        leaveCell();
        guarded(handler);
    });
    const auto update = [key, where] { key->setEnabled(!Popup::covers(where)); };
    Popup::onChange(key, update);
    update();
}

void shortcut(QWidget *where, const QKeySequence &keys, std::function<void()> handler)
{
    addShortcut(where, keys, std::move(handler), Qt::WindowShortcut);
}

namespace {

// Adds the key to the tip when that shows, whatever set or translated it.
class KeyTip : public QObject
{
public:
    KeyTip(QAbstractButton *button, const QKeySequence &keys)
        : QObject(button)
        , button(button)
        , keys(keys.toString(QKeySequence::NativeText))
    {
        button->installEventFilter(this);
    }

protected:
    bool eventFilter(QObject *, QEvent *event) override
    {
        if (event->type() != QEvent::ToolTip)
            return false;
        const auto name = button->toolTip().isEmpty() ? button->text().remove(u'&') : button->toolTip();
        QToolTip::showText(static_cast<QHelpEvent *>(event)->globalPos(), name + QStringLiteral("  (%1)").arg(keys),
                           button);
        return true;
    }

private:
    QAbstractButton *button;
    QString keys;
};

} // namespace

void shortcut(QAbstractButton *button, const QKeySequence &keys)
{
    shortcut(button, keys, [button] { button->click(); });
    showKey(button, keys);
}

void shortcut(QWidget *row, QAbstractButton *button, const QKeySequence &keys)
{
    const auto press = [button] {
        if (button->isVisible())
            button->click();
    };
    addShortcut(row, keys, press, Qt::WidgetWithChildrenShortcut);
    showKey(button, keys);
}

QKeySequence withAlt(const QKeySequence &keys)
{
    const auto key = keys[0].toCombined();
    return keys.count() == 1 && key >= Qt::Key_0 && key <= Qt::Key_Z ? QKeySequence(Qt::ALT | Qt::Key(key)) : keys;
}

void showKey(QAbstractButton *button, const QKeySequence &keys) { new KeyTip(button, keys); }

QString offAction(QKeyCombination key)
{
    const auto written = QKeySequence(key).toString(QKeySequence::NativeText);
    const bool isFunction = key.key() >= Qt::Key_F1 && key.key() <= Qt::Key_F35;
    // Fields have keys of their own, such as those that copy.
    auto name = isFunction || key.keyboardModifiers() & Qt::ControlModifier ? QString() : written;
    const auto *window = QApplication::activeWindow();
    const auto all = window ? window->findChildren<QShortcut *>() : QList<QShortcut *>();
    for (const auto *shortcut : all) {
        const auto *where = qobject_cast<QWidget *>(shortcut->parent());
        if (shortcut->key() != QKeySequence(key) || !where || !where->isVisible())
            continue;
        if (shortcut->isEnabled() && where->isEnabled())
            return {};
        const auto *button = qobject_cast<const QAbstractButton *>(where);
        name = button ? button->text().remove(u'&') : written;
    }
    return name;
}
