#pragma once

#include "local/codes/code_table_cache.h"

// Reads codes from the local tables. Disabled ("halted") codes are omitted, unless stated otherwise.
namespace LocalDBUtil {

// Returns the codes of a catalogue in the table CodeBase, such as the markets. They are sorted by `listOrder`.
QList<CodeBase> getCodeBaseByParentCode(const QString &parentCode);
// `condition` is SQL, such as "AND flag = '3'", and must not contain user input.
QList<CodeBase> getCodeBaseByParentCodeAndFileSql(const QString &parentCode, const QString &condition = {});
std::optional<CodeBase> getCodeBaseByKeyCode(const QString &parentCode, const QString &code);
// The first function returns the description of a code, the second its field `flag`. Both return an empty text for an
// unknown code.
QString getCodeBaseByParentCodeKeyCode(const QString &parentCode, const QString &code);
QString getCodeBaseFlagByParentCodeKeyCode(const QString &parentCode, const QString &code);

// This function and the next three also return disabled codes. `condition` is SQL that begins with "AND".
QList<CodeCountry> getCodeCountry(const QString &condition = {});
QString getLanguageByCountry(const QString &code);
QList<TranslateTable> getTranslateTableByCatalogAndCode(const QString &catalog, const QString &code);
std::optional<CodePackage> getCodePackage(const QString &code);
QList<CodeArticle> getCodeArticle();
// Returns the articles whose code or description contains the text. If `taCode` is set, returns only articles with this
// transaction code.
QList<CodeArticle> getCodeArticleFuzzyQuery(const QString &taCode = {}, const QString &text = {});
std::optional<CodeArticle> getCodeArticleByCode(const QString &code);
QList<CodeReason> getCodeReason();
// Returns the room types that have at least one room.
QList<RoomType> getRoomType();
QList<CodeBase> getRoomFeature();
// Searches all hotels of the group. Returns an empty record for an unknown code.
CardLevel getCardLevelExtraInfo(const QString &code);

// Return the name of a shift, not of a cashier. For an unknown shift, getCashierByCode() returns "error", and
// getCashierDes() returns the code.
QString getCashierByCode(const QString &code);
QString getCashierDes(const QString &code);

// Evaluates a single SQL expression, not a script. Returns an invalid QVariant if it fails.
QVariant execSqlScript(const QString &expression);

} // namespace LocalDBUtil
