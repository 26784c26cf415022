#include "ui/fields/amount_inputs.h"

#include "base/text/language.h"
#include "base/value.h"
#include "ui/forms/field_error.h"
#include "ui/grids/grid.h"
#include "ui/input/type_ahead.h"
#include "ui/theme/theme.h"

#include <QHeaderView>
#include <QKeyEvent>
#include <QPainter>
#include <QValidator>
#include <cmath>

namespace {

double parseNumber(const QString &text)
{
    if (text.isEmpty())
        return 0;
    bool isNumber = false;
    const double number = text.toDouble(&isNumber);
    return isNumber ? number : std::numeric_limits<double>::quiet_NaN();
}

// Returns "0" for NaN, which stands for a missing number.
QString numberText(double value) { return Num(std::isfinite(value) ? value : 0).toString(); }

} // namespace

// Prevents QLineEdit from emitting editingFinished() while the text is invalid.
class NumericTextinput::AmountValidator : public QValidator
{
public:
    explicit AmountValidator(NumericTextinput *input)
        : QValidator(input)
        , input(input)
    {}

    // QLineEdit validates the text that is already in the field, so formattedAmount() checks the same text.
    State validate(QString &, int &) const override { return input->formattedAmount() ? Acceptable : Intermediate; }

private:
    NumericTextinput *input;
};

NumericTextinput::NumericTextinput(const AmountFormat &format, QWidget *parent)
    : SelectAllInput(parent)
    , amountFormat(format)
{
    setAlignment(Qt::AlignRight | Qt::AlignVCenter);
    setValidator(new AmountValidator(this));
    TypeAhead::protectAmountField(this);
    connect(this, &QLineEdit::textChanged, this, &NumericTextinput::valueChanged);
}

// A text that the program has set isn't checked, because it may have more digits than the user can type.
std::optional<QString> NumericTextinput::formattedAmount() const
{
    return isModified() ? normalizeTypedAmount(text(), amountFormat) : text();
}

QString NumericTextinput::fault() const
{
    if (formattedAmount() || isReadOnly()) // in a read-only field, the user couldn't correct the text
        return {};
    const int decimals = amountFormat.floatFigure;
    return decimals ? Language::text("amount_again", decimals) : Language::text("number_again");
}

double NumericTextinput::value() const
{
    const auto validText = formattedAmount();
    return validText ? parseNumber(*validText) : std::numeric_limits<double>::quiet_NaN();
}

void NumericTextinput::setValue(double value) { setText(numberText(value)); }

void NumericTextinput::setText(const QString &text)
{
    const QString formatted = formatAmount(text, amountFormat);
    if (formatted == this->text())
        return;
    if (!formattedAmount())
        showFieldHint(this, {}); // removes the hint about the invalid text
    const bool isAllSelected = hasFocus() && selectedText() == this->text();
    QLineEdit::setText(formatted);
    if (isAllSelected) // selects the new text, too, so that typing still replaces all of it
        selectAll();
}

void NumericTextinput::setFormat(const AmountFormat &format)
{
    const auto validText = formattedAmount();
    amountFormat = format;
    if (validText)
        setText(*validText);
}

void NumericTextinput::setAutoWidth(double points)
{
    const auto updateWidth = [this, points] {
        // QLineEdit's size hint allows for 17 characters.
        const int margins = sizeHint().width() - 17 * fontMetrics().horizontalAdvance(u'x');
        setFixedWidth(std::max(Theme::size(points), fontMetrics().horizontalAdvance(text()) + margins));
    };
    connect(this, &QLineEdit::textChanged, this, updateWidth);
    updateWidth();
}

void NumericTextinput::focusOutEvent(QFocusEvent *event)
{
    if (!isWindowSwitch(event->reason())) {
        if (const auto validText = formattedAmount())
            setText(*validText);
        else if (const auto error = fault(); !error.isEmpty())
            markFieldInvalid(this, error);
    }
    QLineEdit::focusOutEvent(event);
}

PercentageInput::PercentageInput(QWidget *parent)
    : NumericTextinput({}, parent)
{
    setTextMargins(0, 0, fontMetrics().horizontalAdvance(u'%') + Theme::size(Theme::Gap), 0);
    setPercentMode(true);
}

void PercentageInput::setPercentMode(bool percent)
{
    isPercent = percent;
    const int decimals = percent ? 1 : 3; // 12.5 % is the ratio 0.125
    setFormat({.floatFigure = decimals, .isMoney = false, .isNonNegative = true});
    update();
}

QString PercentageInput::ratio() const
{
    if (text().isEmpty())
        return {};
    const double typed = value();
    if (!isPercent)
        return Num(typed).toString();
    const double tenthsOfPercent = std::round(typed * 10); // rounded, because 12.3 / 100 isn't exactly 0.123
    return Num(tenthsOfPercent / 1000).toString();
}

void PercentageInput::setRatio(const QString &newRatio)
{
    if (!isPercent || newRatio.isEmpty()) {
        setText(newRatio);
        return;
    }
    const double tenthsOfPercent = std::round(newRatio.toDouble() * 1000);
    setText(Num(tenthsOfPercent / 10).toString());
}

// Ignores a typed percent sign, because the field already shows one.
void PercentageInput::keyPressEvent(QKeyEvent *event)
{
    if (!isPercent || event->text() != u'%')
        NumericTextinput::keyPressEvent(event);
}

void PercentageInput::paintEvent(QPaintEvent *event)
{
    NumericTextinput::paintEvent(event);
    if (!isPercent)
        return;
    QPainter painter(this);
    painter.setPen(Theme::colour(Theme::TextMuted));
    painter.drawText(rect().adjusted(0, 0, -Theme::size(Theme::Gap), 0), Qt::AlignRight | Qt::AlignVCenter, "%");
}

// Creates the same editor for all rows of a column.
QWidget *NumericTextinputEditor(QWidget *parent, const QVariant & /* row */)
{
    return new NumericTextinput({}, parent);
}

// An amount field with a read-only list below it, such as a price with the rates of the single days.
ResrvSuggestNumbericTextInput::ResrvSuggestNumbericTextInput(const QList<GridColumn> &columns,
                                                             const AmountFormat &format, QWidget *parent)
    : DropField(new NumericTextinput(format), {.openKey = Qt::Key_F1, .closeKey = Qt::Key_Return}, parent)
    , input(static_cast<NumericTextinput *>(edit))
    , list(new Grid({}, TableDensity::Normal, this))
{
    list->setColumns(columns);
    constexpr int borders = 2;
    int width = Theme::ScrollBar + borders;
    for (const auto &column : columns)
        width += column.width;
    list->setMinimumWidth(Theme::size(width)); // the list is wider than the field
    list->hide();                              // until the user opens it
    connect(input, &NumericTextinput::valueChanged, this, &ResrvSuggestNumbericTextInput::valueChanged);
}

void ResrvSuggestNumbericTextInput::setValue(double value)
{
    const bool isUnknown = std::isnan(value);
    if (isUnknown)
        input->setText({});
    else
        input->setValue(value);
    reportedText = text();
}

void ResrvSuggestNumbericTextInput::setFormat(const AmountFormat &format)
{
    input->setFormat(format);
    reportedText = formatAmount(reportedText, format);
}

void ResrvSuggestNumbericTextInput::commitText()
{
    const auto validText = input->formattedAmount();
    if (!validText || *validText == reportedText)
        return;
    reportedText = *validText;
    Q_EMIT changedByUser();
}

void ResrvSuggestNumbericTextInput::setRowsOfReadOnlyList(const QVariantList &rows, int current)
{
    list->setRows(rows);
    if (rows.isEmpty()) { // for example, a guest who stays only during the day has no nightly rates
        closeDropDown();
        return;
    }
    list->selectRow(current);
    constexpr int maxVisibleRows = 8, borders = 2;
    const int visibleRows = std::min(int(rows.size()), maxVisibleRows);
    const int headerHeight = list->horizontalHeader()->sizeHint().height();
    list->setFixedHeight(headerHeight + visibleRows * list->verticalHeader()->defaultSectionSize() + borders);
}

QWidget *ResrvSuggestNumbericTextInput::createDropDownPanel()
{
    list->show();
    return list;
}

bool ResrvSuggestNumbericTextInput::handleKeyPress(QKeyEvent *event)
{
    if (!isDropDownOpen()) {
        if (event->key() != Qt::Key_Down) // besides F1, Down opens the list, because F1 starts a search on some screens
            return false;
        openDropDown();
        return true;
    }
    if (event->key() == Qt::Key_Enter) { // on the number pad; DropField handles the other Enter key, Key_Return
        closeDropDown();
        return true;
    }
    if (event->key() != Qt::Key_Up && event->key() != Qt::Key_Down)
        return false;
    const int row = list->currentIndex().row() + (event->key() == Qt::Key_Up ? -1 : 1);
    list->selectRow(std::clamp(row, 0, std::max(0, list->model()->rowCount() - 1)));
    return true;
}

// A field for codes that are numbers, such as the ids of companies.
double SuggestDataInputNumber::value() const { return parseNumber(text()); }
void SuggestDataInputNumber::setValue(double value) { setText(numberText(value)); }
