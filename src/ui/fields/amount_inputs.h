#pragma once

#include "ui/codes/suggest_data_input.h"
#include "ui/fields/amount.h"
#include "ui/fields/inputs.h"
#include "ui/grids/record_model.h"
#include "ui/theme/theme.h"

class Grid;

// An amount, price, rate or count. Whatever is typed stands there until it is put right; a text that is no amount is
// marked, and saved as none. Input methods stay off, and a text that began in another field doesn't go on here.
//     new NumericTextinput                       // 5.00
//     new NumericTextinput({.floatFigure = 0})   // 5
class NumericTextinput : public SelectAllInput
{
    Q_OBJECT
    Q_PROPERTY(double value READ value WRITE setValue NOTIFY valueChanged USER true)
    Q_PROPERTY(QString fault READ fault)

public:
    explicit NumericTextinput(const AmountFormat &form = {}, QWidget *parent = nullptr);

    // Zero while the field is empty; not a number for a text such as "-" or "3o0".
    double value() const;
    void setValue(double value);
    // Shows the number that the text begins with.
    void setText(const QString &text);
    // What is typed so far as it will stand there; nothing where it is no amount.
    std::optional<QString> amount() const;
    QString fault() const;
    const AmountFormat &format() const { return amountFormat; }
    void setFormat(const AmountFormat &form);
    // As wide as its amount, and no narrower than so many points.
    void setAutoWidth(double points);

Q_SIGNALS:
    void valueChanged();

protected:
    void focusOutEvent(QFocusEvent *event) override;
    void mouseDoubleClickEvent(QMouseEvent *) override { selectAll(); } // 388.00 is one word

private:
    class AmountValidator;

    AmountFormat amountFormat;
};

// An amount to search by: an empty one asks for nothing, zero for zero.
class AmountFilter : public NumericTextinput
{
    Q_OBJECT
    Q_PROPERTY(QString limit READ limit WRITE setText NOTIFY valueChanged USER true)

public:
    using NumericTextinput::NumericTextinput;
    QString limit() const { return amount().value_or(QString()); }
};

// A share of something, typed in percent: 0.125 is "12.5 %". Without percent it is the number itself.
class PercentageInput : public NumericTextinput
{
    Q_OBJECT
    Q_PROPERTY(QString share READ share WRITE setShare NOTIFY valueChanged USER true)

public:
    explicit PercentageInput(QWidget *parent = nullptr);

    // Empty while nothing is typed.
    QString share() const;
    void setShare(const QString &share);
    // What is typed stays, and counts the other way from now on.
    void setPercent(bool percent);
    QSize sizeHint() const override { return {Theme::size(80), NumericTextinput::sizeHint().height()}; }

protected:
    void keyPressEvent(QKeyEvent *event) override;
    void paintEvent(QPaintEvent *event) override;

private:
    bool isPercent = true;
};

// Changes the amounts of a column: {.field = "price", .editor = NumericTextinputEditor}
QWidget *NumericTextinputEditor(QWidget *parent, const QVariant &row);

// An amount with a list to look at below it, such as the rates of each day. The screen fills the list when it opens;
// nothing in it changes the amount.
class ResrvSuggestNumbericTextInput : public DropField
{
    Q_OBJECT
    Q_PROPERTY(double value READ value WRITE setValue NOTIFY valueChanged USER true)
    Q_PROPERTY(QString fault READ fault)

public:
    explicit ResrvSuggestNumbericTextInput(const QList<GridColumn> &columns, const AmountFormat &form = {},
                                           QWidget *parent = nullptr);

    double value() const { return input->value(); }
    QString fault() const { return input->fault(); }
    void setValue(double value);
    void setFormat(const AmountFormat &form);
    // One row stands out.
    void setSuggestDatas(const QVariantList &rows, int current = 0);

Q_SIGNALS:
    void valueChanged();

protected:
    QWidget *makePanel() override;
    bool keyPress(QKeyEvent *event) override;
    void commitText() override;

private:
    NumericTextinput *const input;
    Grid *const list;
    QString reportedText; // what the screen knows
};

// A code that is a number, such as the id of a company.
class SuggestDataInputNumber : public SuggestDataInput
{
    Q_OBJECT

public:
    using SuggestDataInput::SuggestDataInput;

    // Zero while the field is empty; not a number for a text that is none.
    double value() const;
    void setValue(double value);
};
