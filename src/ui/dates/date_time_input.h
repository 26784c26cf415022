#pragma once

#include "ui/dates/date_mask.h"

// A line edit for a date or time with a fixed format. Shows "_" for digits that the user hasn't typed yet:
// "2024-05-__".
class DateTimeInput : public EditMaskInput
{
    Q_OBJECT

public:
    explicit DateTimeInput(const QString &format = {}, QWidget *parent = nullptr);

    const DateMask &mask() const { return dateMask; }
    // Sets the format and clears the text. Does nothing if the format is invalid.
    void setFormatAndClearText(const QString &format);
    bool isBlank() const { return text() == dateMask.blankText(); }

    // Returns how much of the text the user has typed. The digits after that belong to the previous value.
    int typedLength() const { return lastTypedPosition; }
    bool isTyping() const { return isStillResultOfTyping(currentTextWithCaret()); }
    // Returns what the text means if the user has finished typing. For example, they have typed 2027-1 over 2026-12-31.
    // The text is then 2027-12-31, because the old 2 still follows the 1, but January was meant.
    QString completedText() const { return finishTypedText(currentTextWithCaret()).text; }
    // Replaces the text by completedText(), because the user has finished typing.
    void finishTyping();

    QSize sizeHint() const override;

protected:
    TextWithCaret applyKey(const TextWithCaret &state, const QKeyEvent &key) override;
    void keyPressEvent(QKeyEvent *event) override;
    void mousePressEvent(QMouseEvent *event) override;
    void focusOutEvent(QFocusEvent *event) override;

private:
    // Characters that the user has typed one after another. If the text or the caret is changed in any other way, the
    // next character begins a new entry.
    struct TypedSequence
    {
        TextWithCaret initialText{};
        QString typed{};
        TextWithCaret resultingText{};
    };
    bool isStillResultOfTyping(const TextWithCaret &state) const
    {
        return !typedSequence.typed.isEmpty() && typedSequence.resultingText == state;
    }
    TextWithCaret finishTypedText(const TextWithCaret &state) const;

    DateMask dateMask;
    TypedSequence typedSequence;
    // A text whose last digit was rejected; the user may type only that digit again, or the whole text.
    TextWithCaret textAfterDigitRejection;
    int lastTypedPosition = 0;
};
