#pragma once

#include "base/date_parts.h"
#include "ui/fields/edit_mask_input.h"

#include <QDateTime>

// Interprets what the user types into a date or time field with a fixed format, such as "YYYY-MM-DD" or "JJ:NN". JJ is
// the hour, NN the minute and SS the second. Each of these letters stands for a digit; all other characters are fixed.
// The base class only replaces characters; this class knows which numbers are valid.
class DateMask : public TextEditManager
{
public:
    explicit DateMask(const QString &format = {});

    const QString &format() const { return formatString; }
    // Returns an error message if the format is invalid, otherwise an empty text.
    const QString &formatStringSyntaxError() const { return formatStringSyntaxErrorText; }
    bool hasPart(DateParts::Part part) const;

    QString blankText() const { return applyMask({}); }

    QString formatDate(const QDateTime &date) const;
    // Parses the text. If a part of the date is blank or zero, it is taken from `base`. Returns an invalid QDateTime if
    // the text isn't a date.
    QDateTime parseDate(const QString &text, const QDateTime &base = {}) const;

    // Returns the text and caret after a key press (Qt::Key). A digit replaces the one at the caret. If the result
    // would be invalid, such as month 13, the digit becomes a blank and the caret moves to the end. Up and Down
    // increase or decrease the number at the caret. Backspace and Delete replace a digit by a blank.
    TextWithCaret applyKeyToDate(const TextWithCaret &state, int key) const;
    // Returns the text and caret after the user has typed all these characters. `isDone`: the user has finished typing.
    // - A single digit of a month, day or hour gets a leading zero when a separator follows: 5- becomes 05-.
    // - A single digit after a separator gets its leading zero when the user has finished typing.
    // - An invalid character becomes a blank, and the characters after it are ignored.
    TextWithCaret applyTypedText(const TextWithCaret &before, const QString &typed, bool isDone = false) const;

private:
    // The digits of one part of the date, such as the month.
    struct Segment
    {
        DateParts::Part part;
        int start, size;
    };

    struct NumberLimits
    {
        int lowest, highest;
    };

    const Segment *segmentAt(int position) const; // returns null for a separator
    int numberInText(const QString &text, DateParts::Part part) const;
    NumberLimits numberLimits(const QString &text, DateParts::Part part) const;
    bool hasDate() const; // false if the format has only a time
    void replaceSegmentNumber(QString &text, const Segment &segment, int number) const;
    void limitDayToMonthLength(QString &text) const;
    void resetIncompleteMinutes(QString &text) const;
    TextWithCaret rejectDigitAtCaret(TextWithCaret state) const;
    TextWithCaret setNumberFromSingleDigit(TextWithCaret state, const Segment &segment, int digit) const;
    TextWithCaret typeDigit(TextWithCaret state, int digit) const;
    TextWithCaret changeNumberAtCaret(TextWithCaret state, int change) const;

    // These functions are called when the user has typed the first digit of a segment, and not yet the second one.
    static bool isCompletedByFirstDigit(const TextWithCaret &state, const Segment &segment);
    bool canBeSingleDigit(const TextWithCaret &state, const Segment &segment) const;
    TextWithCaret addMissingLeadingZero(const TextWithCaret &state, const Segment &segment) const;
    TextWithCaret completeLastNumber(const TextWithCaret &state, const Segment &segment, bool hasTypedPreviousNumber,
                                     bool hasTypedSeparator) const;

    QString formatString;
    QString formatStringSyntaxErrorText;
    QList<Segment> numberSegments;
};

// Returns the date with its seconds and milliseconds set to zero. Date fields store their values in this way.
QDateTime scrubDateTimeValue(const QDateTime &date);
