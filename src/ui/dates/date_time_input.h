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
    int typedUntil() const { return typedEnd; }

    QSize sizeHint() const override;

protected:
    TypedText press(const TypedText &now, const QKeyEvent &key) const override;
    void keyPressEvent(QKeyEvent *event) override;

private:
    DateMask dateMask;
    int typedEnd = 0;
};
