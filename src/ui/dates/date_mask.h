#pragma once

#include "base/date_parts.h"
#include "ui/fields/edit_mask_input.h"

#include <QDateTime>

// A date or time of a fixed form, such as "YYYY-MM-DD" or "JJ:NN": each letter stands for a digit, everything else for
// itself. The letters are YYYY, MM, DD, JJ for the hour, NN for the minute and SS.
class DateMask : public TextEditManager
{
public:
    explicit DateMask(const QString &format = {});

    const QString &format() const { return letters; }
    // Why the format can't be a mask; empty when it is one.
    const QString &formatError() const { return formatProblem; }
    bool hasPart(DateParts::Part part) const;

    QString empty() const { return applyMask({}); }

    QString write(const QDateTime &date) const;
    // What is blank or zero comes from the base. Nothing when the text is no date.
    QDateTime read(const QString &text, const QDateTime &base = {}) const;

    // What a key (Qt::Key) makes of the text. Digits overwrite; one that the part can't hold ends the entry. Up and
    // Down step the part under the caret; Backspace and Delete leave blanks.
    TextWithCaret applyKey(const TextWithCaret &now, int key) const;
    // What is typed in one go over the text. Behind the single digit of a month, day or hour a separator makes it 0x,
    // and so does the end if one led there. What can't belong there leaves a blank, and the rest doesn't count.
    TextWithCaret applyText(const TextWithCaret &before, const QString &typed, bool isDone = false) const;

private:
    struct Segment
    {
        DateParts::Part part;
        int start, size;
    };

    const Segment *segmentAt(int position) const;
    int number(const QString &text, DateParts::Part part) const;
    std::pair<int, int> limits(const QString &text, DateParts::Part part) const;
    void setNumber(QString &text, const Segment &segment, int number) const;
    void limitDay(QString &text) const;
    TextWithCaret rejectDigit(TextWithCaret now) const;
    TextWithCaret completeWithOneDigit(TextWithCaret now, const Segment &segment, int digit) const;
    TextWithCaret typeDigit(TextWithCaret now, int digit) const;
    TextWithCaret step(TextWithCaret now, int by) const;

    QString letters;
    QString formatProblem;
    QList<Segment> segments;
};

// The date without its seconds; what date fields keep.
QDateTime scrubDateTimeValue(const QDateTime &date);
