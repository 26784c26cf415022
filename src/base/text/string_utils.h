#pragma once

#include <QRegularExpression>
#include <QStringList>
#include <optional>

// A missing text is a null QString. White space is blank, tab, line feed, form feed and carriage return.
namespace StringUtils {

extern const QString Empty;

// isEmpty and isNotEmpty are not each other's opposite: a text of blanks and the text "null" fail both.
inline bool isEmpty(const QString &text) { return text.isEmpty(); }
bool isNotEmpty(const QString &text);
bool hasText(const QString &text);
inline QString ifEmpty(const QString &text, const QString &fallback) { return text.isEmpty() ? fallback : text; }
// What wasn't typed is empty to the hotel, not missing.
inline QString nullToEmpty(const QString &text) { return text.isNull() ? QString("") : text; }
inline int length(const QString &text) { return int(text.size()); }
bool equalIgnoreCase(const QString &a, const QString &b);
bool containsIgnoreCase(const QString &text, const QString &part);
// Whether a piece of a comma-separated list is the value.
bool equalSplitIgnoreCase(const QString &list, const QString &value);

QString trim(const QString &text);
QString trimLeft(const QString &text);
QString trimRight(const QString &text);
QString removeExtraWhitespace(const QString &text);
QString padLeft(QString text, const QString &pad, int length);
QString padRight(QString text, const QString &pad, int length);
QString remove(QString text, const QString &part, bool caseSensitive = true);
QString replaceTemplateAllByLinkBreak(QString text, const QString &token = QStringLiteral("#n"),
                                      const QString &replacement = QStringLiteral("\n"));
QString replaceTemplateAllByTabSign(const QString &text, const QString &token = QStringLiteral("#t"),
                                    const QString &replacement = QStringLiteral("\t"));
QString reverse(QString text);
QString reverseWords(const QString &text);
QString capitalize(const QString &text, bool allWords = false);
QString properCase(const QString &text);
QString swapCase(QString text);
QString stripTags(QString text);
QString quote(QString text);
inline QString appendline(const QString &text, const QString &line) { return text + line + u'\n'; }
// Cuts between words and ends with the suffix.
QString truncate(const QString &text, int length, const QString &suffix = QStringLiteral("..."));
// The longest beginning that fits a width in which characters above U+00FF count twice.
QString getLimitString(QString text, int width);
// Fills {0}, {1} and so on; what is filled in stays as it is.
QString format(const QString &text, const QStringList &values);
// Pieces of at most a length, each ending with the delimiter where there is one.
QStringList block(const QString &text, int length, const QString &delimiter = QStringLiteral("."));

inline bool contains(const QString &text, const QString &part) { return !text.isNull() && text.contains(part); }
inline bool beginsWith(const QString &text, const QString &start) { return !text.isNull() && text.startsWith(start); }
inline bool endsWith(const QString &text, const QString &end) { return text.endsWith(end); }
// These give an empty text when the separator is missing.
QString afterFirst(const QString &text, const QString &separator);
QString afterLast(const QString &text, const QString &separator);
QString beforeFirst(const QString &text, const QString &separator);
QString beforeLast(const QString &text, const QString &separator);
QString between(const QString &text, const QString &start, const QString &end);
int countOf(const QString &text, const QString &part, bool caseSensitive = true);
int wordCount(const QString &text);
int editDistance(const QString &a, const QString &b);
double similarity(const QString &a, const QString &b); // in percent

// A colour as 0xRRGGBB. It is written "0x5E9A3A", "#5E9A3A" or as a number; nothing for other text.
std::optional<quint32> colour(QString text);

// Tests of typed text; an empty one passes none.
bool isNumeric(const QString &text);
bool isEmailAddress(const QString &text);
bool isURL(const QString &text);
bool isMobileNO(const QString &text);
// A citizen identity number with its check character, or a masked number ending in "*".
bool isIDCardNO(const QString &text);
bool isCardNo(const QString &text);
bool isName(const QString &text);

} // namespace StringUtils

// Patterns for member searches and coupon forms.
namespace RegStatic {
extern const QRegularExpression MAIL_REG;
extern const QRegularExpression MOBILE_PHONE_REG;
extern const QRegularExpression ID_REG;
extern const QRegularExpression CH_EN_NAME_REG;
extern const QRegularExpression CHINESE_REG;
extern const QRegularExpression ALL_CHARACTER;
extern const QRegularExpression R_N_CHARACTER;
extern const QRegularExpression N_CHARACTER;
extern const QRegularExpression BR_CHARACTER;
} // namespace RegStatic

namespace ChineseNumberLowerToUpper {
// The amount in capital numerals for printed slips; in other languages than Simplified Chinese a plain number.
QString conver(double amount);
} // namespace ChineseNumberLowerToUpper

// Card and identity numbers stay readable in their last four digits only. A masked text that was edited gets the
// numbers of the original back.
QString maskNumbers(QString text);
QString restoreMaskedNumbers(QString edited, const QString &original);
