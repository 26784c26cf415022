#include "ui/fields/amount.h"

#include "base/value.h"

#include <QRegularExpression>

namespace {

// 1250 with two decimals is 12.50.
QString decimalText(qint64 scaled, int decimals)
{
    const QString digits =
        QString::number(scaled < 0 ? -quint64(scaled) : quint64(scaled)).rightJustified(decimals + 1, u'0');
    return (scaled < 0 ? "-" : "") + digits.chopped(decimals) + (decimals ? '.' + digits.right(decimals) : QString());
}

} // namespace

qsizetype insertedCount(const QString &before, const QString &after)
{
    const auto most = std::min(before.size(), after.size());
    qsizetype same = 0;
    while (same < most && before[same] == after[same])
        ++same;
    qsizetype end = 0;
    while (end < most - same && before[before.size() - 1 - end] == after[after.size() - 1 - end])
        ++end;
    return after.size() - same - end;
}

void NumberKeys::select(const QString &selected, const QString &all)
{
    hasEnded &= selected.isEmpty();
    isWhole = !selected.isEmpty() && selected == all;
}

bool NumberKeys::refuses(const QString &before, const QString &after, int caret, bool isAllowed)
{
    hasBegun = isWhole || before.isEmpty() || after.isEmpty();
    if (before == after) {
        hasTyped = isWhole;
        return !isAllowed;
    }
    const bool isFirst = isWhole && after.size() == 1; // in place of what was selected
    if (before.isEmpty() || isFirst)
        hasEnded = false;
    const bool isAdded = (isFirst || (insertedCount(before, after) == 1 && after.size() > before.size())) && caret > 0;
    const bool isBlank = isAdded && after[caret - 1].isSpace(); // only tells when more follows: 1 250
    isMissed = !isAdded || after[caret - 1].isDigit() || QStringView(u"-.,。．，").contains(after[caret - 1]) ||
               (!isBlank && (isFirst || (caret > 1 && after[caret - 2].isDigit())));
    if (!isAdded)
        hasEnded = false;
    else if (!isAllowed && (isMissed || isBlank) && !before.isEmpty())
        hasEnded = true;
    const bool isRefused = !isAllowed || (hasEnded && isMissed);
    if (!isRefused)
        hasTyped = !after.isEmpty();
    return isRefused;
}

bool checkValue(const QString &text, const AmountForm &form)
{
    const QString decimals = form.floatFigure ? QString("(\\.[0-9]{0,%1})?").arg(form.floatFigure) : QString();
    return QRegularExpression(
               QString("\\A%1[0-9]{0,%2}%3\\z").arg(form.isPrice ? "" : "-?").arg(form.intFigure).arg(decimals))
        .match(text)
        .hasMatch();
}

std::optional<QString> typedAmount(const QString &before, const QString &after, const AmountForm &form)
{
    const auto count = insertedCount(before, after);
    if (!count || (count == 1 && checkValue(after, form)))
        return after;
    if (count == 1)
        return {};
    // More decimals than can be typed are rounded; anything else would change the amount.
    static const QRegularExpression number("\\A-?[0-9]*(\\.[0-9]*)?\\z");
    // As spreadsheets show thousands
    static const QRegularExpression grouped("\\A-?[0-9]{1,3}(,[0-9]{3})+(\\.[0-9]*)?\\z");
    auto whole = after.trimmed();
    if (grouped.match(whole).hasMatch())
        whole.remove(u',');
    const QString pasted = formatAmount(whole, form);
    if (!number.match(whole).hasMatch() || !checkValue(pasted, form))
        return {};
    return pasted;
}

QString formatAmount(const QString &text, const AmountForm &form)
{
    static const QRegularExpression start("\\A-?[0-9]*(\\.[0-9]*)?");
    QString number = start.match(text).captured();
    if (!form.floatFigure)
        number = number.section(u'.', 0, 0);
    const int decimals = !form.floatFigure ? 0 : form.isMoney ? form.floatFigure : form.floatFigure + 1;
    const auto scaled = scaledDecimal(number, decimals);
    if (!scaled)
        return number; // empty, "-", or too large to need more
    QString result = decimalText(*scaled, decimals);
    while (!form.isMoney && result.contains(u'.') && (result.endsWith(u'0') || result.endsWith(u'.')))
        result.chop(1);
    return result;
}
