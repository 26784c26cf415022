#pragma once

#include <QString>

#include <functional>

class QWidget;

// Gives the field the focus and shows why its value is refused, until the value changes. The reason is a text or the
// key of one. Answers false, so that a check can end with it.
bool refuseField(QWidget *field, const QString &reason);
void acceptField(QWidget *field);
// The same for a check that finds the value right as it stands now; whoever was refused as they left still goes back.
void acceptValue(QWidget *field);
// Tells beside the field what became of its value, for some seconds; the focus stays where it is. No text takes
// it back.
void remark(QWidget *field, const QString &text);

// The same where the value was refused as its field was left, and the former one stands there again. Whoever saves next
// is back in the field instead, unless it was changed since. A field that was left empty can restore its value then.
void refuseLeft(QWidget *field, const QString &reason, const std::function<void()> &restore = {});
// The same where the text stays, as that of a number does. Nobody saves it, however often they try.
void markField(QWidget *field, const QString &reason);
// Why the field was refused as it was left, until it is changed, or why its text is no number; nothing where it is
// right.
QString leftReason(const QWidget *field);
// Goes there if such a field is in this part of a screen: once, or for as long as its text is no number.
bool returnToLeft(QWidget *part);
// Why a number there is none, for who leaves it unsaved.
QString slipIn(QWidget *part);

struct FieldCheck
{
    QWidget *field;
    bool valid;
    QString reason;
};
// Refuses the first field that isn't valid:
//     return checkFields({{guest, !guest->text().isEmpty(), "name_not_null"}, {nights, nights->value() > 0, "..."}});
bool checkFields(const QList<FieldCheck> &fields);
