#pragma once

#include <QString>

class QWidget;

// What went well, or what nobody waits for and didn't: said in passing, it stands in the window for some seconds, and
// takes neither the focus nor a key from whoever types on. Another one takes its place.
void sayInPassing(const QString &text, bool isFault = false);
// Notes stand above this part of the window while it is there.
void keepClear(QWidget *below);
