#pragma once

#include "base/date_parts.h"

#include <QDateTime>
#include <QList>

// A text and the place of the caret in it.
struct TypedText
{
    QString text;
    int caret = 0;
    friend bool operator==(const TypedText &, const TypedText &) = default;
};

// A date or time of a fixed form, such as "YYYY-MM-DD" or "JJ:NN": each letter stands for a digit, everything else for
// itself. The letters are YYYY, MM, DD, JJ for the hour, NN for the minute and SS.
class DateMask
{
public:
    explicit DateMask(const QString &format = {});

    const QString &format() const { return letters; }
    // Why the format can't be a mask; empty when it is one.
    const QString &fault() const { return problem; }
    bool has(DateParts::Part part) const;

    // The text with only digits in the places of digits, "_" where there is none.
    QString masked(const QString &text) const;
    QString empty() const { return masked({}); }

    QString write(const QDateTime &date) const;
    // What is blank or zero comes from the base. Nothing when the text is no date.
    QDateTime read(const QString &text, const QDateTime &base = {}) const;

    // What a key (Qt::Key) makes of the text. Digits overwrite, and none is taken that the part can't hold; Up and Down
    // step the part under the caret; Backspace and Delete leave blanks.
    TypedText press(const TypedText &now, int key) const;
    // The nearest place where something can be typed.
    int caretAt(int position, int direction = 1) const;

private:
    struct Segment
    {
        DateParts::Part part;
        int start, size;
    };

    const Segment *segmentAt(int position) const;
    int number(const QString &text, DateParts::Part part) const;
    std::pair<int, int> limits(const QString &text, DateParts::Part part) const;
    void set(QString &text, const Segment &segment, int number) const;
    void limitDay(QString &text) const;
    TypedText digit(TypedText now, int digit) const;
    TypedText step(TypedText now, int by) const;

    QString letters;
    QString problem;
    QList<Segment> segments;
};

// The date without its seconds; what date fields keep.
QDateTime toTheMinute(const QDateTime &date);
