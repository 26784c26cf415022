#pragma once

#include "ui/date_mask.h"

#include <QLineEdit>

// A text in which only the digits of a date or time can be typed: "2024-05-__", "23:59". Input methods stay off.
class DateTimeInput : public QLineEdit
{
    Q_OBJECT

public:
    explicit DateTimeInput(const QString &format = {}, QWidget *parent = nullptr);

    const DateMask &mask() const { return dateMask; }
    // Empties the text. A format that is none leaves everything as it was.
    void setFormatString(const QString &format);
    // Takes the digits that stand where the mask has some.
    void setText(const QString &text);
    bool isBlank() const { return text() == dateMask.empty(); }

    QSize sizeHint() const override;
    QVariant inputMethodQuery(Qt::InputMethodQuery query) const override;

protected:
    void keyPressEvent(QKeyEvent *event) override;
    void focusInEvent(QFocusEvent *event) override;
    // A press places the caret; nothing is selected, dragged or pasted.
    void mousePressEvent(QMouseEvent *event) override;
    void mouseMoveEvent(QMouseEvent *) override {}
    void mouseReleaseEvent(QMouseEvent *) override {}
    void mouseDoubleClickEvent(QMouseEvent *event) override { mousePressEvent(event); }

private:
    DateMask dateMask;
};
