#include "base/text/string_utils.h"

#include "base/text/language.h"

#include <QDate>

namespace {

using Regex = QRegularExpression;

bool isSpace(QChar c) { return c == u' ' || c == u'\t' || c == u'\n' || c == u'\f' || c == u'\r'; }
bool isWordCharacter(QChar c) { return c == u'_' || c.isLetterOrNumber(); }

const Regex spacePattern(QStringLiteral("[ \\t\\n\\f\\r]+"));

void capitalizeFirstMatch(QString &text, const QString &pattern)
{
    const auto position = text.indexOf(Regex(pattern, Regex::UseUnicodePropertiesOption));
    if (position >= 0)
        text[position] = text[position].toUpper();
}

} // namespace

namespace StringUtils {

const QString Empty = QStringLiteral("");

bool isNotEmpty(const QString &text)
{
    const bool isMissing = text == u"null"; // the word stands for a missing text
    return !isMissing && hasText(text);
}
bool hasText(const QString &text) { return !std::all_of(text.begin(), text.end(), isSpace); }
bool equalIgnoreCase(const QString &a, const QString &b) { return trim(a).toUpper() == trim(b).toUpper(); }

bool containsIgnoreCase(const QString &text, const QString &part)
{
    return trim(text).contains(trim(part), Qt::CaseInsensitive);
}

bool equalSplitIgnoreCase(const QString &list, const QString &value)
{
    const auto pieces = list.split(u',');
    return std::any_of(pieces.begin(), pieces.end(), [&](const auto &piece) { return equalIgnoreCase(piece, value); });
}

QString trim(const QString &text) { return trimLeft(trimRight(text)); }

// Adding the text to Empty makes the result empty instead of null.
QString trimLeft(const QString &text)
{
    return Empty + text.mid(std::find_if_not(text.begin(), text.end(), isSpace) - text.begin());
}

QString trimRight(const QString &text)
{
    return Empty + text.left(text.rend() - std::find_if_not(text.rbegin(), text.rend(), isSpace));
}

QString removeExtraWhitespace(const QString &text) { return trim(text).replace(spacePattern, QStringLiteral(" ")); }

QString padLeft(QString text, const QString &pad, int length)
{
    while (text.size() < length && !pad.isEmpty())
        text.prepend(pad);
    return text;
}

QString padRight(QString text, const QString &pad, int length)
{
    while (text.size() < length && !pad.isEmpty())
        text.append(pad);
    return text;
}

QString remove(QString text, const QString &part, bool caseSensitive)
{
    return text.remove(part, caseSensitive ? Qt::CaseSensitive : Qt::CaseInsensitive);
}

// By default, replaces "#n" by line breaks.
QString replaceTemplateAllByLinkBreak(QString text, const QString &token, const QString &replacement)
{
    return isNotEmpty(text) ? text.replace(token, replacement) : text;
}

// By default, replaces "#t" by tabs.
QString replaceTemplateAllByTabSign(const QString &text, const QString &token, const QString &replacement)
{
    return replaceTemplateAllByLinkBreak(text, token, replacement);
}

QString reverse(QString text)
{
    std::reverse(text.begin(), text.end());
    return text;
}

QString reverseWords(const QString &text)
{
    auto words = text.split(spacePattern);
    std::reverse(words.begin(), words.end());
    return words.join(QString());
}

QString capitalize(const QString &text, bool allWords)
{
    auto result = trimLeft(text);
    for (qsizetype i = 0; i < result.size(); ++i) {
        const bool isStartOfWord = i == 0 || (allWords && !isWordCharacter(result[i - 1]));
        if (isStartOfWord)
            result[i] = result[i].toUpper();
    }
    return result;
}

QString properCase(const QString &text)
{
    const auto firstLetterOfSentence = QStringLiteral("^[^.?;!]*?\\K\\w"); // the match begins after \K
    const auto wordI = QStringLiteral("\\bi\\b");
    auto result = text.toLower();
    capitalizeFirstMatch(result, firstLetterOfSentence);
    capitalizeFirstMatch(result, wordI);
    return result;
}

QString swapCase(QString text)
{
    const auto firstLetter = std::find_if(text.begin(), text.end(), isWordCharacter);
    if (firstLetter != text.end())
        *firstLetter = firstLetter->isUpper() ? firstLetter->toLower() : firstLetter->toUpper();
    return text;
}

QString stripTags(QString text) { return text.remove(Regex(QStringLiteral("</?[^>]+>"))); }

QString quote(QString text)
{
    text.replace(u'\\', QLatin1String("\\\\"))
        .replace(u'\r', QLatin1String("\\r"))
        .replace(u'\n', QLatin1String("\\n"));
    return u'"' + text.replace(u'"', QLatin1String("\\\"")) + u'"';
}

QString truncate(const QString &text, int length, const QString &suffix)
{
    // Also cuts off a text that is only too long together with the suffix.
    const auto limit = length - suffix.size();
    if (limit < 0 || text.size() <= limit)
        return Empty + text;
    auto result = text.left(limit);
    const bool endsWithinWord = !isSpace(text[limit]);
    const Regex lastWordOrSpaces(QStringLiteral("(\\w+|\\s+)\\z"));
    if (endsWithinWord)
        result.remove(lastWordOrSpaces);
    return trimRight(result) + suffix;
}

QString getLimitString(QString text, int width)
{
    qsizetype end = 0;
    for (; end < text.size(); ++end) {
        const bool isWideCharacter = text[end] > QChar(0xff); // such as a Chinese one
        width -= isWideCharacter ? 2 : 1;
        if (width < 0)
            break;
    }
    return text.left(end);
}

QString format(const QString &text, const QStringList &values) { return LanguageUtil::fillPlaceholders(text, values); }

// Splits the text into pieces that end with a delimiter.
QStringList block(const QString &text, int length, const QString &delimiter)
{
    QStringList pieces;
    if (length < 1 || !text.contains(delimiter))
        return pieces;
    for (qsizetype position = 0; position < text.size();) {
        const auto nextPart = text.mid(position, length);
        const auto lastDelimiter = nextPart.lastIndexOf(delimiter);
        const auto pieceLength = lastDelimiter < 0 ? nextPart.size() : lastDelimiter + delimiter.size();
        if (lastDelimiter < 0) // the end of the piece is replaced by "..."
            pieces << truncate(nextPart, int(pieceLength)) << Empty;
        else
            pieces << nextPart.left(pieceLength);
        position += pieceLength;
    }
    return pieces;
}

QString afterFirst(const QString &text, const QString &separator)
{
    const auto position = text.indexOf(separator);
    return position < 0 ? Empty : text.mid(position + separator.size());
}

QString afterLast(const QString &text, const QString &separator)
{
    const auto position = text.lastIndexOf(separator);
    return position < 0 ? Empty : text.mid(position + separator.size());
}

QString beforeFirst(const QString &text, const QString &separator)
{
    return text.left(std::max<qsizetype>(0, text.indexOf(separator)));
}

QString beforeLast(const QString &text, const QString &separator)
{
    return text.left(std::max<qsizetype>(0, text.lastIndexOf(separator)));
}

QString between(const QString &text, const QString &start, const QString &end)
{
    return beforeFirst(afterFirst(text, start), end);
}

int countOf(const QString &text, const QString &part, bool caseSensitive)
{
    const auto byCase = caseSensitive ? Qt::CaseSensitive : Qt::CaseInsensitive;
    return part.isEmpty() ? 0 : int(text.split(part, Qt::KeepEmptyParts, byCase).size()) - 1;
}

int wordCount(const QString &text) { return int(text.split(Regex(QStringLiteral("\\W+")), Qt::SkipEmptyParts).size()); }

// Computes the Levenshtein distance. `row[i]` is the distance between the characters of `a` that were already processed
// and the first i characters of `b`.
int editDistance(const QString &a, const QString &b)
{
    QList<int> row(b.size() + 1);
    std::iota(row.begin(), row.end(), 0);
    for (const QChar c : a) {
        int diagonal = row[0]++;
        for (qsizetype i = 0; i < b.size(); ++i) {
            const int replacementCost = diagonal + (c != b[i]);
            diagonal = row[i + 1];
            row[i + 1] = std::min({replacementCost, diagonal + 1, row[i] + 1});
        }
    }
    return row.last();
}

double similarity(const QString &a, const QString &b)
{
    const auto longer = std::max(a.size(), b.size());
    return longer ? 100 * (1 - editDistance(a, b) / double(longer)) : 100;
}

std::optional<quint32> parseColour(QString text)
{
    if (text.startsWith(u'#'))
        text.replace(0, 1, "0x");
    constexpr int baseFromPrefix = 0; // hexadecimal after "0x", otherwise decimal
    bool isNumber = false;
    const auto rgb = text.toUInt(&isNumber, baseFromPrefix);
    return isNumber ? std::optional(rgb & 0xFFFFFF) : std::nullopt;
}

bool isNumeric(const QString &text)
{
    return text.contains(Regex(QStringLiteral("^[-+]?\\d*\\.?\\d+(?:[eE][-+]?\\d+)?$")));
}

bool isEmailAddress(const QString &text)
{
    return text.contains(Regex(QStringLiteral("^[a-zA-Z0-9._%+-]+@[a-zA-Z0-9.-]+\\.[a-zA-Z]{2,}$")));
}

// Scheme, host, port and path are all optional, so "/menu" is valid, too. A host without "www" is accepted as a path.
bool isURL(const QString &text)
{
    return !text.isEmpty() && text.contains(Regex(QStringLiteral("^((ht|f)tps?://)?(ww([\\w-]+\\.)+\\w{2,5})?"
                                                                 "(:\\d{1,5})?[a-zA-Z0-9/_?.,&]*$")));
}

// Accepts a Chinese mobile number, even after a prefix such as "+86", or a number that begins with "(+852)+".
bool isMobileNO(const QString &text)
{
    return text.contains(Regex(QStringLiteral("1[3-9]\\d{9}$|^\\(\\+*\\d{3}\\)\\+")));
}

bool isIDCardNO(const QString &text)
{
    const bool isMasked = text.endsWith(u'*');
    if (isMasked)
        return true;
    const auto number = text.toUpper();
    if (!number.contains(Regex(QStringLiteral("^\\d{17}[\\dX]$"))))
        return false;
    // The digits 7 to 14 are the birthday.
    const int year = number.mid(6, 4).toInt(), month = number.mid(10, 2).toInt(), day = number.mid(12, 2).toInt();
    const bool isBirthdayPossible =
        year >= 1900 && year <= QDate::currentDate().year() && month >= 1 && month <= 12 && day >= 1 && day <= 31;
    if (!isBirthdayPossible)
        return false;
    // The last character is a checksum as defined by ISO 7064 MOD 11-2.
    int remainder = 0;
    for (const QChar digit : number.left(17))
        remainder = (remainder + digit.digitValue()) * 2 % 11;
    return number.back() == u"10X98765432"[remainder];
}

bool isCardNo(const QString &text) { return text.contains(Regex(QStringLiteral("^[a-zA-Z]*\\d{5,}$"))); }

bool isName(const QString &text) { return text.contains(Regex(QStringLiteral("^[a-zA-Z\\s]{1,20}$|^[一-龥]{1,10}$"))); }

} // namespace StringUtils

namespace RegStatic {
const Regex MAIL_REG(QStringLiteral("^[\\w.-]+@([a-zA-Z0-9-]+\\.)+[a-zA-Z0-9]{2,}$"));
const Regex MOBILE_PHONE_REG(QStringLiteral("^1[0-9]{10}$"));
const Regex ID_REG(QStringLiteral("^\\d{15}$|^\\d{17}[\\dXx]$"));
const Regex CH_EN_NAME_REG(QStringLiteral("^[a-zA-Z\\s]{1,20}$|[一-龥]")); // one Chinese character is enough
const Regex CHINESE_REG(QStringLiteral("[一-龥]{1,5}"));
const Regex ALL_CHARACTER(QStringLiteral("^[a-zA-Z]+$"));
const Regex R_N_CHARACTER(QStringLiteral("\\r\\n"));
const Regex N_CHARACTER(QStringLiteral("\\n"));
const Regex BR_CHARACTER(QStringLiteral("&amp;lt;br/&amp;gt;"));
} // namespace RegStatic

// Returns the amount in Chinese financial numerals: 壹佰元整 for 100.
QString ChineseNumberLowerToUpper::conver(double amount)
{
    const Money money(amount);
    const auto cents = std::abs(money.cents());
    static constexpr QStringView unitsByPlace = u"分角元拾佰仟万拾佰仟亿拾佰仟"; // 分 is a cent, 元 a yuan
    const auto digits = QString::number(cents);
    if (!LanguageUtil::isChinese() || !money.hasValue() || digits.size() > unitsByPlace.size())
        return Num(amount).toString();
    if (cents == 0)
        return QStringLiteral("零元整");
    QString text = amount < 0 ? QStringLiteral("负") : QString();
    for (qsizetype i = 0; i < digits.size(); ++i) {
        const auto place = digits.size() - 1 - i;
        const int digit = digits[i].digitValue();
        const bool followsZero = i > 0 && digits[i - 1] == u'0';
        if (digit != 0 && followsZero)
            text += u'零';
        if (digit != 0)
            text += u"零壹贰叁肆伍陆柒捌玖"[digit];
        // 元 and 亿 are written even if their own digit is zero, and 万 if any of its four digits isn't zero.
        const QChar unit = unitsByPlace[place];
        const bool hasTenThousands = cents / 1'000'000 % 10'000 != 0;
        if (digit != 0 || unit == u'元' || unit == u'亿' || (unit == u'万' && hasTenThousands))
            text += unit;
    }
    const bool hasNoSingleCents = digits.endsWith(u'0');
    return hasNoSingleCents ? text + u'整' : text; // 整 marks the end, so that nothing can be added on the receipt
}

static constexpr QLatin1String digitMask{"****"};
static constexpr int visibleDigitCount = 4;

// Finds numbers with at least twelve digits. The match doesn't include the last four, which remain visible.
static const QRegularExpression &sensitiveDigitsPattern()
{
    static const QRegularExpression pattern(QStringLiteral("\\d{8,}(?=\\d{4})"));
    return pattern;
}

QString maskCardAndIdNumbers(QString text) { return text.replace(sensitiveDigitsPattern(), digitMask); }

QString restoreMaskedNumbers(QString edited, const QString &original)
{
    qsizetype from = 0;
    for (auto number = sensitiveDigitsPattern().globalMatch(original); number.hasNext();) {
        const auto originalDigits = number.next();
        const QString maskedNumber = digitMask + original.mid(originalDigits.capturedEnd(), visibleDigitCount);
        const auto position = edited.indexOf(maskedNumber, from);
        if (position < 0)
            continue; // the user has removed this number
        edited.replace(position, digitMask.size(), originalDigits.captured());
        from = position + originalDigits.capturedLength() + visibleDigitCount;
    }
    return edited;
}
