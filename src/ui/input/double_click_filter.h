#pragma once

class QAbstractButton;
class QMouseEvent;
class QObject;
class QWidget;

// Ignores mouse presses that the user didn't mean for the widget under the pointer:
// - the second press of a double click on a button, or on a widget that has appeared after the first press
// - a press on a button of a screen that has just appeared, if the user was still clicking the previous screen, because
//   it seemed not to react
// - a press on a widget that was behind a popup, if the press before it has closed the popup
namespace DoubleClickFilter {

// Returns false if the press has to be ignored. Must be called exactly once for each mouse press, because it compares
// the press with the previous ones.
bool acceptsPress(const QMouseEvent &press);
void recordWidgetShown(const QObject *object);
// Call this when a button of a list applies to another row than before, for example because the previous row was
// deleted. Clicks that follow immediately are ignored, because the user hasn't noticed the new row yet.
void recordButtonTargetRowChange(const QObject *object);
// Whether each press of a double click has an effect on this widget. True for checkboxes, for example, but not for a
// normal button.
bool acceptsBothClicks(const QWidget *widget);
// Accepts all clicks on this button, even in quick succession. For buttons such as "next month", plus and minus.
void allowRepeatedClicks(QAbstractButton *button);

} // namespace DoubleClickFilter
