#pragma once

#include <QString>
#include <optional>

// How an amount is typed and shown.
struct AmountForm
{
    int intFigure = 9;    // digits before the point
    int floatFigure = 2;  // digits after it that can be typed; without any there is no point
    bool isMoney = true;  // shows all decimals: 5.00
    bool isPrice = false; // and never below zero
};

// Whether a text can stand in the field while it is typed; "-" and "12." can.
bool checkValue(const QString &text, const AmountForm &form);
// How many characters are new where one text became the other; more than one were pasted.
qsizetype insertedCount(const QString &before, const QString &after);
// What the field holds after the user changed its text: the text itself, or what was pasted in its final form. Nothing
// when the change is refused. Deleting never is.
std::optional<QString> typedAmount(const QString &before, const QString &after, const AmountForm &form);
// What a number can't hold ends it, until something is deleted or selected: 12.5 must not become 125, nor 5o00 500.
class NumberKeys
{
public:
    void end() { hasEnded = true; }
    void select(const QString &selected, const QString &all);
    bool refuses(const QString &before, const QString &after, int caret, bool isAllowed);
    // A letter before the first digit is no part of a number that would be missed.
    bool tells() const { return isMissed; }
    // The last change began another number: the former one was emptied or typed over whole.
    bool isAnew() const { return hasBegun; }
    // Something of what stands there was typed, and not only looked at.
    bool isTyped() const { return hasTyped; }

private:
    bool hasBegun = false, hasTyped = false, hasEnded = false, isMissed = false;
    bool isWhole = false; // is selected
};
// The number that the text begins with as it shows when nobody types, rounded to the last decimal, halves up. Never cut
// short, whatever the form allows to be typed.
QString formatAmount(const QString &text, const AmountForm &form);
