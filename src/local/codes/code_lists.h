#pragma once

#include "local/codes/code_table_cache.h"

// Reads codes from the local tables. Disabled ("halted") codes are omitted, unless stated otherwise.
namespace LocalDBUtil {

// Returns the codes of a catalogue in the table CodeBase, such as the markets. They are sorted by `listOrder`.
QList<CodeBase> getCodeBaseByParentCode(const QString &parentCode);
// Returns only the codes that also match a condition, which the name calls "FileSql". This is SQL that begins with
// "AND", such as "AND flag = '3'", and must not contain user input.
QList<CodeBase> getCodeBaseByParentCodeAndFileSql(const QString &parentCode, const QString &additionalCondition = {});
std::optional<CodeBase> getCodeBaseByKeyCode(const QString &parentCode, const QString &code);
// Returns the description of a code, or an empty text for an unknown one.
QString getCodeBaseByParentCodeKeyCode(const QString &parentCode, const QString &code);
// Returns the field `flag` of a code, or an empty text for an unknown one.
QString getCodeBaseFlagByParentCodeKeyCode(const QString &parentCode, const QString &code);

// These four functions also return disabled codes. `additionalCondition` is SQL that begins with "AND".
QList<CodeCountry> getCodeCountry(const QString &additionalCondition = {});
QString getLanguageByCountry(const QString &countryCode);
QList<TranslateTable> getTranslateTableByCatalogAndCode(const QString &catalog, const QString &code);
std::optional<CodePackage> getCodePackage(const QString &code);

QList<CodeArticle> getCodeArticle();
// Returns the articles whose code or description contains the text. If a transaction code is given, returns only
// articles with this code.
QList<CodeArticle> getCodeArticleFuzzyQuery(const QString &transactionCode = {}, const QString &text = {});
std::optional<CodeArticle> getCodeArticleByCode(const QString &code);
QList<CodeReason> getCodeReason();
// Returns the room types that have at least one room.
QList<RoomType> getRoomType();
QList<CodeBase> getRoomFeature();
// Returns a level of member cards, even if another hotel of the group has defined it. Returns an empty record for an
// unknown code.
CardLevel getCardLevelExtraInfo(const QString &code);

// Returns the name of a cashier's shift, or "error" for an unknown one.
QString getCashierByCode(const QString &shiftCode);
// Returns the name of a cashier's shift, or the code itself for an unknown one.
QString getCashierDes(const QString &shiftCode);

// Evaluates a single SQL expression, such as "1 + 1". Returns an invalid QVariant if it fails.
QVariant execSqlScript(const QString &expression);

} // namespace LocalDBUtil
