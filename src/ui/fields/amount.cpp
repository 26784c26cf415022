#include "ui/fields/amount.h"

#include "base/value.h"

#include <QRegularExpression>

namespace {

// Returns an integer as a text with a decimal point: decimalText(1250, 2) is "12.50".
QString decimalText(qint64 scaled, int decimals)
{
    const QString digits =
        QString::number(scaled < 0 ? -quint64(scaled) : quint64(scaled)).rightJustified(decimals + 1, u'0');
    return (scaled < 0 ? "-" : "") + digits.chopped(decimals) + (decimals ? '.' + digits.right(decimals) : QString());
}

} // namespace

std::optional<QString> parseTypedAmount(const QString &text, const AmountFormat &form)
{
    // Numbers with thousands separators, which may be pasted from a spreadsheet: "1,250.00"
    static const QRegularExpression grouped("\\A-?[1-9][0-9]{0,2}(,[0-9]{3})+(\\.[0-9]*)?\\z");
    // Input methods may produce full-width digits, and 。 for the decimal point.
    auto number = text.normalized(QString::NormalizationForm_KC).trimmed().replace(u'。', u'.');
    if (grouped.match(number).hasMatch())
        number.remove(u',');
    const QString decimals = form.floatFigure ? QString("(\\.[0-9]{0,%1})?").arg(form.floatFigure) : QString();
    const QRegularExpression whole(QString("\\A%1(?=\\.?[0-9])[0-9]{0,%2}%3\\z")
                                       .arg(form.isNonNegative ? "" : "-?")
                                       .arg(form.intFigure)
                                       .arg(decimals));
    if (!text.isEmpty() && !whole.match(number).hasMatch())
        return {};
    return formatAmount(number, form);
}

QString formatAmount(const QString &text, const AmountFormat &form)
{
    static const QRegularExpression start("\\A-?[0-9]*(\\.[0-9]*)?");
    QString number = start.match(text).captured();
    if (!form.floatFigure)
        number = number.section(u'.', 0, 0);
    // Numbers that aren't money may have one decimal more than the user can type.
    const int decimals = !form.floatFigure ? 0 : form.isMoney ? form.floatFigure : form.floatFigure + 1;
    const auto scaled = parseScaledDecimal(number, decimals);
    if (!scaled)
        return number; // the text is empty or "-", or the number is too large
    QString result = decimalText(*scaled, decimals);
    while (!form.isMoney && result.contains(u'.') && (result.endsWith(u'0') || result.endsWith(u'.')))
        result.chop(1);
    return result;
}
