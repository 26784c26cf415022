#pragma once

#include <QString>

#include <functional>

class QWidget;

// These functions show an error beside a field. They differ in when they are called, and in what happens to the text:
//
//                                called when            focus afterwards    the field shows
//     rejectField                saving, or on Enter    this field          the typed text
//     rejectFieldAfterLeaving    the field is left      the next field      the former value, or nothing
//     markFieldInvalid           the field is left      the next field      the typed text
//
// Fields for numbers and times use markFieldInvalid(), so that the user can correct the text. After
// rejectFieldAfterLeaving() and markFieldInvalid(), the user can go on with other fields. When they save,
// focusFirstInvalidField() moves the focus back to the invalid field.

// `reason` is a text or its language key. It is shown until the value changes. Always returns false, so that a
// validation function can end with `return rejectField(...)`.
bool rejectField(QWidget *field, const QString &reason);
// `restore` is for a field that was emptied because its text was invalid. When focusFirstInvalidField() returns to the
// field, it puts the former value back, and returns a message that tells the user so.
void rejectFieldAfterLeaving(QWidget *field, const QString &reason, const std::function<QString()> &restore = {});
void markFieldInvalid(QWidget *field, const QString &reason);
void clearFieldError(QWidget *field);
// Removes an error of rejectField(), because the current value is valid. Errors of rejectFieldAfterLeaving() and
// markFieldInvalid() stay.
void clearErrorFromSaving(QWidget *field);
// Shows a message beside the field for some seconds, without moving the focus. An empty text removes it.
void showFieldHint(QWidget *field, const QString &text);
// Gives the user some more seconds to read the message of showFieldHint(), if it is still shown.
void restartFieldHintTimeout();
// Call this before the field is hidden. If it still has a message of showFieldHint(), that is then shown as a toast.
void moveFieldHintToToast(const QWidget *field);

// Returns the error that rejectFieldAfterLeaving() or markFieldInvalid() has set; empty if there is none.
QString errorAfterLeavingField(const QWidget *field);
// Called when the user saves. Focuses the first invalid field in this part of a screen; returns false if there is none.
// After rejectFieldAfterLeaving(), only the first save is stopped, so that the user sees the new value of the field. An
// invalid text stops every save.
bool focusFirstInvalidField(QWidget *part);
// Returns the error of the first invalid number or time in this part of a screen; empty if there is none. Used when the
// user leaves the screen without saving.
QString findInputError(QWidget *part);

struct FieldCheck
{
    QWidget *field;
    bool valid;
    QString reason; // a text or its language key
};
// Rejects the first field that isn't valid:
//     return validateFields({{guest, !guest->text().isEmpty(), "name_not_null"},
//                            {nights, nights->value() > 0, "nights_missing"}});
bool validateFields(const QList<FieldCheck> &fields);
