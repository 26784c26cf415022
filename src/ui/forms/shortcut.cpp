#include "ui/forms/shortcut.h"

#include "base/reply.h"
#include "ui/panels/popup.h"

#include <QAbstractButton>
#include <QShortcut>

void shortcut(QWidget *where, const QKeySequence &keys, std::function<void()> handler)
{
    auto *key = new QShortcut(keys, where);
    key->setAutoRepeat(false);
    QObject::connect(key, &QShortcut::activated, where, [handler = std::move(handler)] { guarded(handler); });
    const auto update = [key, where] { key->setEnabled(!Popup::covers(where)); };
    Popup::onChange(key, update);
    update();
}

void shortcut(QAbstractButton *button, const QKeySequence &keys)
{
    shortcut(button, keys, [button] { button->click(); });
}

QKeySequence withAlt(const QKeySequence &keys)
{
    const auto key = keys[0].toCombined();
    return keys.count() == 1 && key >= Qt::Key_0 && key <= Qt::Key_Z ? QKeySequence(Qt::ALT | Qt::Key(key)) : keys;
}
