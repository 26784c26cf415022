#pragma once

#include "ui/dates/date_mask.h"

// A text in which only the digits of a date or time can be typed: "2024-05-__", "23:59".
class DateTimeInput : public EditMaskInput
{
    Q_OBJECT

public:
    explicit DateTimeInput(const QString &format = {}, QWidget *parent = nullptr);

    const DateMask &mask() const { return dateMask; }
    // Empties the text. A format that is none leaves everything as it was.
    void setFormatString(const QString &format);
    bool isBlank() const { return text() == dateMask.empty(); }

    // How far digits were typed from the start on; the others behind them still stand there from before.
    int typedLength() const { return lastTypedPosition; }
    bool isTyping() const { return isContinued(currentText()); }
    // The text if nothing more is typed: 2027-1 is January, though the 2 of December still stands behind the 1.
    QString completedText() const { return complete(currentText()).text; }
    // Writes that.
    void finish();

    QSize sizeHint() const override;

protected:
    TextWithCaret applyKey(const TextWithCaret &now, const QKeyEvent &key) override;
    void keyPressEvent(QKeyEvent *event) override;
    void mousePressEvent(QMouseEvent *event) override;
    void focusOutEvent(QFocusEvent *event) override;

private:
    // What is typed in one go. Anything else that changes the text or moves the caret ends it.
    struct Entry
    {
        TextWithCaret before{};
        QString typed{};
        TextWithCaret now{};
    };
    bool isContinued(const TextWithCaret &now) const { return !entry.typed.isEmpty() && entry.now == now; }
    TextWithCaret complete(const TextWithCaret &now) const;

    DateMask dateMask;
    Entry entry;
    TextWithCaret incompleteText; // refused for its last digit, which may be added, or all of it typed anew
    int lastTypedPosition = 0;
};
