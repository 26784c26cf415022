#pragma once

#include <QString>

class QWidget;

// What went well, or what nobody waits for and didn't: said in passing, it stands in the window for some seconds, or
// while something is under way, and takes neither the focus nor a key from whoever types on. Another one takes its
// place.
enum class Passing { Done, Fault, Underway };
void sayInPassing(const QString &text, Passing kind = Passing::Done);
// The one that stands there now. Who knows that it is out of date deletes it.
QWidget *passingNote();
// What was under way is over.
void endPassing();
// Notes stand above this part of the window while it is there.
void keepClear(QWidget *below);
