#include "base/text/string_utils.h"

#include "base/text/language.h"

#include <QDate>

namespace {

using Pattern = QRegularExpression;

bool isSpace(QChar c) { return c == u' ' || (c >= u'\t' && c <= u'\r' && c != u'\v'); }

} // namespace

namespace StringUtils {

bool isNotEmpty(const QString &text) { return text != u"null" && !std::all_of(text.begin(), text.end(), isSpace); }

QString between(const QString &text, const QString &start, const QString &end)
{
    const auto from = text.indexOf(start);
    const auto to = from < 0 ? -1 : text.indexOf(end, from + start.size());
    return to < 0 ? QString("") : text.mid(from + start.size(), to - from - start.size());
}

std::optional<quint32> colour(QString text)
{
    if (text.startsWith(u'#'))
        text.replace(0, 1, "0x");
    bool known = false;
    const auto rgb = text.toUInt(&known, 0);
    return known ? std::optional(rgb & 0xFFFFFF) : std::nullopt;
}

bool isNumeric(const QString &text)
{
    return text.contains(Pattern(QStringLiteral("^[-+]?\\d*\\.?\\d+(?:[eE][-+]?\\d+)?$")));
}

bool isEmailAddress(const QString &text)
{
    return text.contains(Pattern(QStringLiteral("^[a-zA-Z0-9._%+-]+@[a-zA-Z0-9.-]+\\.[a-zA-Z]{2,}$")));
}

bool isMobileNO(const QString &text)
{
    return text.contains(Pattern(QStringLiteral("1[3-9]\\d{9}$|^\\(\\+*\\d{3}\\)\\+")));
}

bool isIDCardNO(const QString &text)
{
    if (text.endsWith(u'*'))
        return true;
    const auto number = text.toUpper();
    if (!number.contains(Pattern(QStringLiteral("^\\d{17}[\\dX]$"))))
        return false;
    const int year = number.mid(6, 4).toInt(), month = number.mid(10, 2).toInt(), day = number.mid(12, 2).toInt();
    if (year < 1900 || year > QDate::currentDate().year() || month < 1 || month > 12 || day < 1 || day > 31)
        return false;
    // ISO 7064 MOD 11-2
    int rest = 0;
    for (const QChar digit : number.left(17))
        rest = (rest + digit.digitValue()) * 2 % 11;
    return number.back() == u"10X98765432"[rest];
}

} // namespace StringUtils

namespace RegStatic {
const Pattern MAIL_REG(QStringLiteral("^[\\w.-]+@([a-zA-Z0-9-]+\\.)+[a-zA-Z0-9]{2,}$"));
const Pattern MOBILE_PHONE_REG(QStringLiteral("^1[0-9]{10}$"));
} // namespace RegStatic

QString ChineseNumberLowerToUpper::conver(double amount)
{
    const Money money(amount);
    const auto cents = std::abs(money.cents());
    if (!LanguageUtil::isChinese() || !money.isSet() || cents >= 100'000'000'000'000)
        return Num(amount).toString();
    if (!cents)
        return QStringLiteral("零元整");
    const auto digits = QString::number(cents);
    QString text = amount < 0 ? QStringLiteral("负") : QString();
    for (qsizetype i = 0; i < digits.size(); ++i) {
        const auto place = digits.size() - 1 - i;
        const int digit = digits[i].digitValue();
        if (digit && i && digits[i - 1] == u'0')
            text += u'零';
        if (digit)
            text += u"零壹贰叁肆伍陆柒捌玖"[digit];
        // 元, 万 and 亿 stand also where their own digit is zero.
        if (digit || place == 2 || place == 10 || (place == 6 && cents / 1'000'000 % 10'000))
            text += u"分角元拾佰仟万拾佰仟亿拾佰仟"[place];
    }
    return digits.endsWith(u'0') ? text + u'整' : text;
}

static const QRegularExpression &hiddenDigits()
{
    static const QRegularExpression digits(QStringLiteral("\\d{8,}(?=\\d{4})"));
    return digits;
}

QString maskedNumbers(QString text) { return text.replace(hiddenDigits(), QStringLiteral("****")); }

QString unmaskedNumbers(QString edited, const QString &original)
{
    qsizetype from = 0;
    for (auto number = hiddenDigits().globalMatch(original); number.hasNext();) {
        const auto digits = number.next();
        const auto masked = "****" + original.mid(digits.capturedEnd(), 4);
        const auto at = edited.indexOf(masked, from);
        if (at < 0)
            continue; // taken out
        edited.replace(at, 4, digits.captured());
        from = at + digits.capturedLength() + 4;
    }
    return edited;
}
