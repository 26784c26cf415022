#pragma once

#include <QVariant>
#include <functional>
#include <memory>

class QAbstractItemView;
class QLineEdit;
class QWidget;

// Reads and writes the values of text fields, checkboxes, dates and other controls in the same way.
namespace Control {

// Returns the value without surrounding spaces, except in a password.
QVariant currentValue(const QWidget *control);
bool isBlank(const QWidget *textField);
// Returns the error message for an invalid number or time; empty if the text is valid.
QString inputError(const QWidget *control);
// Converts a value to the type of the control's value property.
QVariant toControlValue(const QWidget *control, const QVariant &value);
void setCurrentValue(QWidget *control, const QVariant &value);
// Returns the line edit in which the user has typed since the program last set its text, or null.
const QLineEdit *findModifiedLineEdit(const QWidget *control);
// Whether the record's field `name` has a type that can store the values of this control.
bool canFieldStoreControlValue(const QVariant &record, const QByteArray &name, const QWidget *control);
// Calls `handler` each time the user has changed the value and finished typing, until `owner` is deleted.
void callWhenEdited(QWidget *control, QObject *owner, std::function<void()> handler);

// Returns the table if `field` is the editor of one of its cells or a part of it, otherwise null.
QAbstractItemView *tableOfCellEditor(const QWidget *field);

} // namespace Control

// Returns a token that delays a submit of the form as long as it exists. Use it if an edit of the field sends requests,
// for example for a new price. Each request then holds the token until its reply has been handled:
//     const ActionCallScope requestsOfEdit(failureCallback, createSubmitDelayToken(field));
//     fetchNewPrice();
// The fields of a FieldTable don't need this: it creates the token itself.
[[nodiscard]] std::shared_ptr<void> createSubmitDelayToken(const QWidget *field);
