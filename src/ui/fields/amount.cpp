#include "ui/fields/amount.h"

#include "base/value.h"

#include <QRegularExpression>

namespace {

// Returns an integer as a text with a decimal point: scaledIntegerToText(1250, 2) is "12.50".
QString scaledIntegerToText(qint64 scaled, int decimals)
{
    const bool isNegative = scaled < 0;
    const quint64 absolute = isNegative ? -quint64(scaled) : quint64(scaled); // qint64 can't hold -(its lowest value)
    const QString digits = QString::number(absolute).rightJustified(decimals + 1, u'0');
    const QString fraction = decimals ? '.' + digits.right(decimals) : QString();
    return (isNegative ? "-" : "") + digits.chopped(decimals) + fraction;
}

} // namespace

std::optional<QString> normalizeTypedAmount(const QString &text, const AmountFormat &format)
{
    // Numbers with thousands separators, which may be pasted from a spreadsheet: "1,250.00"
    static const QRegularExpression withThousandsSeparators("\\A-?[1-9][0-9]{0,2}(,[0-9]{3})+(\\.[0-9]*)?\\z");
    // Input methods may produce full-width digits, and 。 for the decimal point.
    auto number = text.normalized(QString::NormalizationForm_KC).trimmed().replace(u'。', u'.');
    if (withThousandsSeparators.match(number).hasMatch())
        number.remove(u',');
    const QString sign = format.isNonNegative ? "" : "-?";
    const QString atLeastOneDigit = "(?=\\.?[0-9])";
    const QString integerPart = QString("[0-9]{0,%1}").arg(format.intFigure);
    const QString decimalPart = format.floatFigure ? QString("(\\.[0-9]{0,%1})?").arg(format.floatFigure) : QString();
    const QRegularExpression validNumber("\\A" + sign + atLeastOneDigit + integerPart + decimalPart + "\\z");
    if (!text.isEmpty() && !validNumber.match(number).hasMatch())
        return {};
    return formatAmount(number, format);
}

QString formatAmount(const QString &text, const AmountFormat &format)
{
    static const QRegularExpression leadingNumber("\\A-?[0-9]*(\\.[0-9]*)?");
    QString number = leadingNumber.match(text).captured();
    if (!format.floatFigure)
        number = number.section(u'.', 0, 0);
    // If the program sets a number that isn't money, it may be displayed with one decimal more than the user can type.
    // For example, 3.456 stays the same in a field for two decimals.
    const bool hasExtraDecimal = format.floatFigure && !format.isMoney;
    const int decimals = hasExtraDecimal ? format.floatFigure + 1 : format.floatFigure;
    const auto scaled = parseScaledDecimal(number, decimals);
    if (!scaled)
        return number; // the text is empty or "-", or the number is too large
    QString result = scaledIntegerToText(*scaled, decimals);
    const bool omitsTrailingZeros = !format.isMoney;
    while (omitsTrailingZeros && result.contains(u'.') && (result.endsWith(u'0') || result.endsWith(u'.')))
        result.chop(1);
    return result;
}
