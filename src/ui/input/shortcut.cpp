#include "ui/input/shortcut.h"

#include "base/callback.h"
#include "ui/panels/popup.h"

#include <QAbstractButton>
#include <QAbstractItemView>
#include <QApplication>
#include <QHelpEvent>
#include <QShortcut>
#include <QToolTip>

// Writes the text of an open cell editor to its table, because the shortcut may save the table. Normally, the text is
// written when the editor loses the focus, but a shortcut doesn't move the focus.
static void commitCellEditor()
{
    auto *field = QApplication::focusWidget();
    for (auto *ancestor = field ? field->parentWidget() : nullptr; ancestor; ancestor = ancestor->parentWidget())
        if (auto *table = qobject_cast<QAbstractItemView *>(ancestor)) {
            table->setFocus(); // the editor loses the focus
            return;
        }
}

static void addShortcut(QWidget *where, const QKeySequence &keys, std::function<void()> handler,
                        Qt::ShortcutContext context)
{
    auto *shortcut = new QShortcut(keys, where);
    shortcut->setContext(context);
    shortcut->setAutoRepeat(false);
    QObject::connect(shortcut, &QShortcut::activated, where, [where, handler = std::move(handler)] {
        commitCellEditor();
        if (!Popup::isCoveredByModalPopup(where)) // writing the cell may have opened a question
            runCatchingErrors(handler);
    });
    const auto updateEnabled = [shortcut, where] { shortcut->setEnabled(!Popup::isCoveredByModalPopup(where)); };
    Popup::connectToPopupChanges(shortcut, updateEnabled);
    updateEnabled();
}

void bindShortcut(QWidget *where, const QKeySequence &keys, std::function<void()> handler)
{
    addShortcut(where, keys, std::move(handler), Qt::WindowShortcut);
}

namespace {

// Adds the shortcut to a tooltip when it is shown. So the text of the tooltip can be changed or translated at any time.
class ShortcutToolTipFilter : public QObject
{
public:
    ShortcutToolTipFilter(QAbstractButton *button, const QKeySequence &keys)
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
        const auto functionName = button->toolTip().isEmpty() ? button->text().remove(u'&') : button->toolTip();
        QToolTip::showText(static_cast<QHelpEvent *>(event)->globalPos(),
                           functionName + QStringLiteral("  (%1)").arg(keys), button);
        return true;
    }

private:
    QAbstractButton *button;
    QString keys;
};

} // namespace

void bindShortcut(QAbstractButton *button, const QKeySequence &keys)
{
    bindShortcut(button, keys, [button] { button->click(); });
    showShortcutInToolTip(button, keys);
}

void bindShortcut(QWidget *row, QAbstractButton *button, const QKeySequence &keys)
{
    const auto clickFocusedRowButton = [button] {
        if (button->isVisible())
            button->click();
    };
    addShortcut(row, keys, clickFocusedRowButton, Qt::WidgetWithChildrenShortcut);
    showShortcutInToolTip(button, keys);
}

QKeySequence addAltToCharacterKey(const QKeySequence &keys)
{
    const auto key = keys[0].toCombined();
    const bool isCharacterKey = keys.count() == 1 && key >= Qt::Key_0 && key <= Qt::Key_Z; // without a modifier
    return isCharacterKey ? QKeySequence(Qt::ALT | Qt::Key(key)) : keys;
}

void showShortcutInToolTip(QAbstractButton *button, const QKeySequence &keys)
{
    new ShortcutToolTipFilter(button, keys);
}

QString findUnavailableAction(QKeyCombination key)
{
    const auto keyText = QKeySequence(key).toString(QKeySequence::NativeText);
    const bool isFunctionKey = key.key() >= Qt::Key_F1 && key.key() <= Qt::Key_F35;
    const bool mayFieldHandleKey = isFunctionKey || key.keyboardModifiers() & Qt::ControlModifier; // such as Ctrl+C
    // If no visible widget has this shortcut, there is no such action, unless a field handles the key.
    auto actionName = mayFieldHandleKey ? QString() : keyText;
    // Searches for a widget with this shortcut. If it is disabled, its name replaces the result.
    const auto *window = QApplication::activeWindow();
    const auto shortcuts = window ? window->findChildren<QShortcut *>() : QList<QShortcut *>();
    for (const auto *shortcut : shortcuts) {
        const auto *widget = qobject_cast<QWidget *>(shortcut->parent());
        if (shortcut->key() != QKeySequence(key) || !widget || !widget->isVisible())
            continue;
        const bool isAvailable = shortcut->isEnabled() && widget->isEnabled();
        if (isAvailable)
            return {};
        const auto *button = qobject_cast<const QAbstractButton *>(widget);
        actionName = button ? button->text().remove(u'&') : keyText;
    }
    return actionName;
}
