#pragma once

#include <QString>

#include <functional>

class QWidget;

// Why a field doesn't take its value, told beside it: when, where the focus is then, and what the field shows.
//
//     refuseField    on a save, or on Enter    in the field     what was typed
//     refuseLeft     as the field was left     where it went    the former value, or nothing
//     markField      as the field was left     where it went    what was typed: a number or an hour
//
// After the last two, returnToLeft() leads whoever saves back to the field.

// The reason is a text or the key of one, and shows until the value changes. Answers false, so that a check can end
// with it.
bool rejectField(QWidget *field, const QString &reason);
// `restore` gives a field that shows nothing its former value back, once somebody is led there, and answers what to say
// then.
void rejectLeftField(QWidget *field, const QString &reason, const std::function<QString()> &restore = {});
void markInvalid(QWidget *field, const QString &reason);
// Takes back any of them.
void clearFieldError(QWidget *field);
// For a check that finds the value right as it stands now: what refuseLeft() has said still counts.
void clearValueError(QWidget *field);
// Tells beside the field what became of its value, for some seconds; the focus stays where it is. No text takes
// it back.
void showFieldHint(QWidget *field, const QString &text);

// Why the field was refused as it was left, until it is changed, or why its text is no number or hour; nothing where it
// is right.
QString fieldError(const QWidget *field);
// Goes to the first such field in this part of a screen, if there is one: once to a former value, and to what is no
// number or hour however often somebody saves.
bool focusInvalidField(QWidget *part);
// Why a number or an hour in this part is none, for who leaves it unsaved.
QString findInputError(QWidget *part);

struct FieldCheck
{
    QWidget *field;
    bool valid;
    QString reason;
};
// Refuses the first field that isn't valid:
//     return checkFields({{guest, !guest->text().isEmpty(), "name_not_null"}, {nights, nights->value() > 0, "..."}});
bool checkFields(const QList<FieldCheck> &fields);
