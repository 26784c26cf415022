#pragma once

#include "ui/codes/suggest_data_input.h"
#include "ui/fields/amount.h"
#include "ui/fields/inputs.h"
#include "ui/grids/record_model.h"
#include "ui/theme/theme.h"

class Grid;

// A line edit for a number, such as an amount, a price or a count. If the user leaves it with an invalid text, an error
// is shown and the text stays until they correct it. Meanwhile, value() returns NaN. If the focus moves here while the
// user is still typing a text for another field, the rest of that text is ignored.
//     new NumericTextinput;                      // 5.00
//     new NumericTextinput({.floatFigure = 0});  // 5
class NumericTextinput : public SelectAllInput
{
    Q_OBJECT
    Q_PROPERTY(double value READ value WRITE setValue NOTIFY valueChanged USER true)
    Q_PROPERTY(QString fault READ fault)

public:
    explicit NumericTextinput(const AmountFormat &format = {}, QWidget *parent = nullptr);

    // Returns zero if the field is empty, and NaN if the text isn't a number, such as "-" or "3o0".
    double value() const;
    void setValue(double value);
    // Shows the number at the beginning of `text` in the field's format.
    void setText(const QString &text);
    // Returns the text as it will be displayed when the user leaves the field, or nothing if it is invalid.
    std::optional<QString> formattedAmount() const;
    QString fault() const;
    const AmountFormat &format() const { return amountFormat; }
    void setFormat(const AmountFormat &format);
    // Adapts the width of the field to its text. It is never smaller than `points`.
    void setAutoWidth(double points);

Q_SIGNALS:
    void valueChanged();

protected:
    void focusOutEvent(QFocusEvent *event) override;
    // Selects the whole amount. By default, QLineEdit would select only the digits before or after the point.
    void mouseDoubleClickEvent(QMouseEvent *) override { selectAll(); }

private:
    class AmountValidator;

    AmountFormat amountFormat;
};

// A search field for amounts. Distinguishes an empty field, which doesn't limit the search, from 0, which searches for
// zero.
class OptionalAmountInput : public NumericTextinput
{
    Q_OBJECT
    Q_PROPERTY(QString enteredAmount READ enteredAmount WRITE setText NOTIFY valueChanged USER true)

public:
    using NumericTextinput::NumericTextinput;
    QString enteredAmount() const { return formattedAmount().value_or(QString()); }
};

// A field for a ratio, which the user types in percent: the value 0.125 is shown as "12.5 %". After
// setPercentMode(false), the user types 0.125 itself.
class PercentageInput : public NumericTextinput
{
    Q_OBJECT
    Q_PROPERTY(QString ratio READ ratio WRITE setRatio NOTIFY valueChanged USER true)

public:
    explicit PercentageInput(QWidget *parent = nullptr);

    // Returns the ratio as a text, such as "0.125"; empty if the field is empty.
    QString ratio() const;
    void setRatio(const QString &newRatio);
    // Switches between percent and a plain number. The field keeps its number, rounded to the decimals of the new mode,
    // but the meaning changes: "5" is the ratio 0.05 in percent mode, and 5 otherwise.
    void setPercentMode(bool percent);
    QSize sizeHint() const override { return {Theme::size(80), NumericTextinput::sizeHint().height()}; }

protected:
    void keyPressEvent(QKeyEvent *event) override;
    void paintEvent(QPaintEvent *event) override;

private:
    bool isPercent = true;
};

// Creates the editor for a column of amounts: {.field = "price", .createEditor = NumericTextinputEditor}
QWidget *NumericTextinputEditor(QWidget *parent, const QVariant &row);

// A field for an amount, with a read-only list that opens below it. For example, a price with the rates of the single
// days. Despite the name, the list makes no suggestions. The screen has to fill it with setRowsOfReadOnlyList().
class ResrvSuggestNumbericTextInput : public DropField
{
    Q_OBJECT
    Q_PROPERTY(double value READ value WRITE setValue NOTIFY valueChanged USER true)
    Q_PROPERTY(QString fault READ fault)

public:
    explicit ResrvSuggestNumbericTextInput(const QList<GridColumn> &columns, const AmountFormat &format = {},
                                           QWidget *parent = nullptr);

    double value() const { return input->value(); }
    QString fault() const { return input->fault(); }
    void setValue(double value); // NaN empties the field
    void setFormat(const AmountFormat &format);
    // Sets the rows of the list and highlights the row with the index `current`.
    void setRowsOfReadOnlyList(const QVariantList &rows, int current = 0);

Q_SIGNALS:
    void valueChanged();

protected:
    QWidget *createDropDownPanel() override;
    bool handleKeyPress(QKeyEvent *event) override;
    void commitText() override;

private:
    NumericTextinput *const input;
    Grid *const list;
    QString reportedText; // the latest text that the program has set or that changedByUser() has reported
};

// A code field whose codes are numbers, such as the ids of companies.
class SuggestDataInputNumber : public SuggestDataInput
{
    Q_OBJECT

public:
    using SuggestDataInput::SuggestDataInput;

    // Returns zero if empty, and NaN if the text isn't a number.
    double value() const;
    void setValue(double value);
};
