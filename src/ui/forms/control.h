#pragma once

#include <QVariant>
#include <functional>
#include <memory>

class QAbstractItemView;
class QLineEdit;
class QWidget;

namespace Control {

QVariant currentValue(const QWidget *control);
bool isBlank(const QWidget *control);
// Returns the error message for an invalid number or time; empty if the text is valid.
QString inputError(const QWidget *control);
// Converts a value to the type of the control's value property.
QVariant toControlValue(const QWidget *control, const QVariant &value);
void setCurrentValue(QWidget *control, const QVariant &value);
// Returns the line edit in which the user has typed since the program last set its text, or null.
const QLineEdit *findModifiedLineEdit(const QWidget *control);
// Whether the record's field `name` has a type that can store the values of this control.
bool canFieldStoreControlValue(QVariant record, const QByteArray &name, const QWidget *control);
// Calls `handler` when the user has changed the value and finished typing.
void callWhenEdited(QWidget *control, QObject *owner, std::function<void()> handler);

// Returns the table if `field` is the editor of one of its cells or a part of it, otherwise null.
QAbstractItemView *tableOfCellEditor(const QWidget *field);

} // namespace Control

// Returns a token that delays a submit of the form as long as it exists. Requests that are sent in this scope, for
// example for a new price, hold the token until their replies have been handled:
//     const ActionCallScope requestsOfEdit(failureCallback, createSubmitDelayToken(field));
// A FieldTable does this for its own fields.
[[nodiscard]] std::shared_ptr<void> createSubmitDelayToken(const QWidget *field);
