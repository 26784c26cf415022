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
    // Sets the format and clears the text. Does nothing if the format is invalid or the same.
    void setFormatAndClearText(const QString &format);
    bool isBlank() const { return text() == dateMask.blankText(); }

    // Returns how much of the text the user has typed. The digits after that belong to the previous value.
    int typedLength() const { return lengthOfTypedText; }
    bool isTyping() const { return isStillResultOfTyping(currentTextWithCaret()); }
    // Returns the text that the user means if they have finished typing. For example, they type 2027-1 over 2026-12-31.
    // The field then shows 2027-12-31, because the 2 of the old month still follows the 1. But the user means January,
    // so this returns 2027-01-31.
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
    // next character begins a new sequence.
    struct TypedSequence
    {
        TextWithCaret initialText{};
        QString typed{};
        TextWithCaret resultingText{};
    };
    TextWithCaret applyEditingKey(const TextWithCaret &state, int key);
    void removeLastTypedCharacter();
    bool isLastCharacterRejected() const;
    bool isStillResultOfTyping(const TextWithCaret &state) const
    {
        return !typedSequence.typed.isEmpty() && typedSequence.resultingText == state;
    }
    TextWithCaret finishTypedText(const TextWithCaret &state) const;

    DateMask dateMask; // the base class has a copy of its rules for single characters
    TypedSequence typedSequence;
    // Set while a digit is missing because it was rejected. The user may type only that digit again, or the whole text:
    // applyKey() finds out which.
    TextWithCaret textWithMissingDigit;
    int lengthOfTypedText = 0; // see typedLength()
};
