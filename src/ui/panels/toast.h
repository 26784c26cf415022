#pragma once

#include <QString>

class QWidget;

// What went well, or what nobody waits for and didn't: said in passing, it stands in the window for some seconds, or
// while something is under way, and takes neither the focus nor a key from whoever types on. Another one takes its
// place.
enum class ToastKind { Success, Error, InProgress };
void showToast(const QString &text, ToastKind kind = ToastKind::Success);
// The one that stands there now. Who knows that it is out of date deletes it.
QWidget *currentToast();
// What was under way is over.
void hideToast();
// Notes stand above this part of the window while it is there.
void keepToastsAbove(QWidget *below);
