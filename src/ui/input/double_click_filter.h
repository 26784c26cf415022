#pragma once

class QAbstractButton;
class QMouseEvent;
class QObject;
class QWidget;

// The second press of a double click is no second order: what has come up under the pointer meanwhile isn't meant, and
// a button is pressed once. Nor does whoever double-clicks again because nothing has opened yet mean the button of the
// next screen, which comes there at that moment, or whoever presses a panel's button again what stood below the panel.
namespace DoubleClickFilter {

// Asked once for each press that comes to a window.
bool accepts(const QMouseEvent &press);
void recordShown(const QObject *object);
// The button would do the same to the next row now, which nobody has seen yet.
void recordTargetChange(const QObject *object);
// A box is ticked and cleared again.
bool acceptsDoubleClick(const QWidget *widget);
// Months, pages, plus and minus: who presses such a button twice means two.
void allowRepeatedClicks(QAbstractButton *button);

} // namespace DoubleClickFilter
