#pragma once

#include <QVariant>
#include <functional>
#include <memory>

class QAbstractItemView;
class QLineEdit;
class QWidget;

// The value of any control of a form.
namespace Control {

QVariant currentValue(const QWidget *control);
bool isBlank(const QWidget *control);
// Why the text of a number field is no number, or that of a time field no hour; nothing for what is right, and for
// other controls.
QString inputError(const QWidget *control);
// As the control would have it, with the type of its own values.
QVariant toControlValue(const QWidget *control, const QVariant &value);
void writeValue(QWidget *control, const QVariant &value);
// In which the user has typed since the program wrote into it.
const QLineEdit *modifiedLineEdit(const QWidget *control);
// Whether a value comes back from the record as it was typed.
bool isStoredUnchanged(QVariant record, const QByteArray &name, const QWidget *control);
// The user is done with another value.
void onEdited(QWidget *control, QObject *owner, std::function<void()> heard);

// The table that has opened the field in one of its cells; none for other fields.
QAbstractItemView *tableOf(const QWidget *field);

} // namespace Control

// What the user's change of a field sets off belongs to it, with all that follows from the answers. Fields of a table
// do so by themselves:
//     const OnBehalf change({}, whatFollows(name));
[[nodiscard]] std::shared_ptr<void> fieldChangeToken(const QWidget *field);
