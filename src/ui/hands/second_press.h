#pragma once

class QAbstractButton;
class QMouseEvent;

// The second press of a double click is no second order: what has come up under the pointer meanwhile isn't meant, and
// a button is pressed once.
namespace SecondPress {

// Asked once for each press that comes to a window. Whoever keeps presses from the program asks as well, so that it is
// known what the next one follows.
bool counts(const QMouseEvent &press);
// Months, pages, plus and minus: who presses such a button twice means two.
void steps(QAbstractButton *button);

} // namespace SecondPress
