#pragma once

#include <QRegularExpression>
#include <QStringList>
#include <optional>

// A missing text is a null QString. White space means space, tab, line feed, form feed and carriage return.
namespace StringUtils {

extern const QString Empty;

// isNotEmpty() isn't the opposite of isEmpty(): it is also false for blanks and for the text "null".
inline bool isEmpty(const QString &text) { return text.isEmpty(); }
bool isNotEmpty(const QString &text);
bool hasText(const QString &text); // false for blanks
inline QString ifEmpty(const QString &text, const QString &fallback) { return text.isEmpty() ? fallback : text; }
// For a field that the user has left blank, the server expects an empty text instead of null.
inline QString nullToEmpty(const QString &text) { return text.isNull() ? QString("") : text; }
inline int length(const QString &text) { return int(text.size()); }
bool equalIgnoreCase(const QString &a, const QString &b);
bool containsIgnoreCase(const QString &text, const QString &part);
// Whether a comma-separated list contains the value.
bool equalSplitIgnoreCase(const QString &list, const QString &value);

QString trim(const QString &text);
QString trimLeft(const QString &text);
QString trimRight(const QString &text);
QString removeExtraWhitespace(const QString &text);
QString padLeft(QString text, const QString &pad, int length);
QString padRight(QString text, const QString &pad, int length);
QString remove(QString text, const QString &part, bool caseSensitive = true);
// Replaces "#n" by line breaks, in spite of the "link" in its name. The function after it replaces "#t" by tabs.
QString replaceTemplateAllByLinkBreak(QString text, const QString &token = QStringLiteral("#n"),
                                      const QString &replacement = QStringLiteral("\n"));
QString replaceTemplateAllByTabSign(const QString &text, const QString &token = QStringLiteral("#t"),
                                    const QString &replacement = QStringLiteral("\t"));
QString reverse(QString text);
// Reverses the order of the words, and joins them without spaces: "a bc d" becomes "dbca".
QString reverseWords(const QString &text);
QString capitalize(const QString &text, bool allWords = false);
// Converts "WELL, I AM. I SEE." to "Well, I am. i see.": only the first letter and one word "I" are in upper case.
QString properCase(const QString &text);
// Swaps the case of the first letter only.
QString swapCase(QString text);
QString stripTags(QString text);
QString quote(QString text);
inline QString appendline(const QString &text, const QString &line) { return text + line + u'\n'; }
// If the text is too long, cuts it off at the end of a word and appends the suffix.
QString truncate(const QString &text, int length, const QString &suffix = QStringLiteral("..."));
// Cuts the text off at the given width. Characters above U+00FF, such as Chinese ones, count twice.
QString getLimitString(QString text, int width);
// Replaces {0}, {1} and so on, but not within the inserted values.
QString format(const QString &text, const QStringList &values);
// Splits the text into pieces of at most `length` characters, each of which ends with a delimiter. If a piece contains
// none, its end is replaced by "...", and an empty piece follows it.
QStringList block(const QString &text, int length, const QString &delimiter = QStringLiteral("."));

inline bool contains(const QString &text, const QString &part) { return !text.isNull() && text.contains(part); }
inline bool beginsWith(const QString &text, const QString &start) { return !text.isNull() && text.startsWith(start); }
inline bool endsWith(const QString &text, const QString &end) { return text.endsWith(end); }
// These return an empty text if the separator is missing.
QString afterFirst(const QString &text, const QString &separator);
QString afterLast(const QString &text, const QString &separator);
QString beforeFirst(const QString &text, const QString &separator);
QString beforeLast(const QString &text, const QString &separator);
QString between(const QString &text, const QString &start, const QString &end);
int countOf(const QString &text, const QString &part, bool caseSensitive = true);
int wordCount(const QString &text);
int editDistance(const QString &a, const QString &b);  // the Levenshtein distance
double similarity(const QString &a, const QString &b); // in percent

// Converts "0x5E9A3A", "#5E9A3A" or a number to 0xRRGGBB.
std::optional<quint32> parseColour(QString text);

// These validate user input. An empty text is never valid.
bool isNumeric(const QString &text);
bool isEmailAddress(const QString &text);
bool isURL(const QString &text); // the part "http://" may be missing
bool isMobileNO(const QString &text);
// A Chinese ID number with its check character, or a masked one that ends in "*".
bool isIDCardNO(const QString &text);
bool isCardNo(const QString &text); // at least five digits, after any number of letters
bool isName(const QString &text);   // up to 20 Latin letters and blanks, or up to 10 Chinese characters

} // namespace StringUtils

// Patterns for member searches and coupon forms.
namespace RegStatic {
extern const QRegularExpression MAIL_REG;
extern const QRegularExpression MOBILE_PHONE_REG;
extern const QRegularExpression ID_REG;         // Chinese ID number
extern const QRegularExpression CH_EN_NAME_REG; // Chinese or English name
extern const QRegularExpression CHINESE_REG;    // a text that contains Chinese characters
extern const QRegularExpression ALL_CHARACTER;  // a text of Latin letters only
extern const QRegularExpression R_N_CHARACTER;  // line break of Windows
extern const QRegularExpression N_CHARACTER;    // line break
extern const QRegularExpression BR_CHARACTER;   // line break of HTML, whose "<" and ">" were escaped twice
} // namespace RegStatic

namespace ChineseNumberLowerToUpper {
// Returns the amount in Chinese financial numerals for receipts. In other languages than Simplified Chinese, it is a
// plain number.
QString conver(double amount);
} // namespace ChineseNumberLowerToUpper

// Masks card and ID numbers except for their last four digits. restoreMaskedNumbers() restores them after the user has
// edited the masked text.
QString maskCardAndIdNumbers(QString text);
QString restoreMaskedNumbers(QString edited, const QString &original);
