#pragma once

#include <QKeySequence>
#include <functional>

class QAbstractButton;
class QWidget;

// Adds a shortcut that calls the handler or clicks the button. It works while the widget is visible and no modal popup
// covers it.
void bindShortcut(QWidget *widget, const QKeySequence &keys, std::function<void()> handler);
void bindShortcut(QAbstractButton *button, const QKeySequence &keys);
// Adds a shortcut for a button that exists in each row of a form. It clicks the button of the row that has the focus.
void bindShortcut(QWidget *row, QAbstractButton *button, const QKeySequence &keys);
// Adds the shortcut to the button's tooltip. Only needed for shortcuts that weren't added with bindShortcut(button,
// keys).
void showShortcutInToolTip(QAbstractButton *button, const QKeySequence &keys);
// Explains why a key has no effect. Returns
// - the name of its action if the action is disabled now
// - the text of the key, such as "Alt+X", if no visible widget has this shortcut
// - a null string if the shortcut works, or if a text field may handle the key, for example Ctrl+C
QString findUnavailableAction(QKeyCombination key);
// Returns the shortcut with Alt added if it is only a letter or digit.
QKeySequence addAltToCharacterKey(const QKeySequence &keys);
