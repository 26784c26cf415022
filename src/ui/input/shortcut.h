#pragma once

#include <QKeySequence>
#include <functional>

class QAbstractButton;
class QWidget;

// A short key that runs the handler, or presses the button, while the widget can be seen and no modal panel lies over
// it.
void bindShortcut(QWidget *where, const QKeySequence &keys, std::function<void()> handler);
void bindShortcut(QAbstractButton *button, const QKeySequence &keys);
// The same for a button that every row of a form has: it is meant for the one that is typed in.
void bindShortcut(QWidget *row, QAbstractButton *button, const QKeySequence &keys);
// Names a key in the button's tip, as the line above does by itself.
void showShortcutInToolTip(QAbstractButton *button, const QKeySequence &keys);
// What can't be done now, for a short key that nothing answered; null where a field has a use for it.
QString disabledActionName(QKeyCombination key);
// Short keys are written as a letter where Alt goes with it.
QKeySequence withAlt(const QKeySequence &keys);
