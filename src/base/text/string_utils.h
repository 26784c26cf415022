#pragma once

#include <QRegularExpression>
#include <QStringList>
#include <optional>

// A missing text is a null QString.
namespace StringUtils {

// A text of blanks isn't, nor is "null".
bool isNotEmpty(const QString &text);
inline QString ifEmpty(const QString &text, const QString &fallback) { return text.isEmpty() ? fallback : text; }
// What wasn't typed is empty to the hotel, not missing.
inline QString notNull(const QString &text) { return text.isNull() ? QString("") : text; }
// Empty when either end is missing.
QString between(const QString &text, const QString &start, const QString &end);

// A colour as 0xRRGGBB. It is written "0x5E9A3A", "#5E9A3A" or as a number; nothing for other text.
std::optional<quint32> colour(QString text);

// Tests of typed text; an empty one passes none.
bool isNumeric(const QString &text);
bool isEmailAddress(const QString &text);
bool isMobileNO(const QString &text);
// A citizen identity number with its check character, or a masked number ending in "*".
bool isIDCardNO(const QString &text);

} // namespace StringUtils

// Patterns for member searches and coupon forms.
namespace RegStatic {
extern const QRegularExpression MAIL_REG;
extern const QRegularExpression MOBILE_PHONE_REG;
} // namespace RegStatic

namespace ChineseNumberLowerToUpper {
// The amount in capital numerals for printed slips; in other languages than Simplified Chinese a plain number.
QString conver(double amount);
} // namespace ChineseNumberLowerToUpper

// Card and identity numbers stay readable in their last four digits only. A masked text that was edited gets the
// numbers of the original back.
QString maskedNumbers(QString text);
QString unmaskedNumbers(QString edited, const QString &original);
