#pragma once

#include "local/codes/code_table_cache.h"

// Look-ups in the hotel's code lists, answered at once. Halted codes are left out unless said otherwise.
namespace LocalDBUtil {

// A catalogue of CodeBase, in list order.
QList<CodeBase> getCodeBaseByParentCode(const QString &parentCode);
// The same under a condition that the program wrote: "AND flag = '3'".
QList<CodeBase> getCodeBaseByParentCodeAndFileSql(const QString &parentCode, const QString &condition = {});
std::optional<CodeBase> getCodeBaseByKeyCode(const QString &parentCode, const QString &code);
// These answer the empty text for an unknown code.
QString getCodeBaseByParentCodeKeyCode(const QString &parentCode, const QString &code);
QString getCodeBaseFlagByParentCodeKeyCode(const QString &parentCode, const QString &code);

// Halted ones too, as in the next three.
QList<CodeCountry> getCodeCountry(const QString &condition = {});
QString getLanguageByCountry(const QString &code);
QList<TranslateTable> getTranslateTableByCatalogAndCode(const QString &catalog, const QString &code);
std::optional<CodePackage> getCodePackage(const QString &code);
QList<CodeArticle> getCodeArticle();
// Articles whose code or description contains the text; those of one transaction code when that is given.
QList<CodeArticle> getCodeArticleFuzzyQuery(const QString &taCode = {}, const QString &text = {});
std::optional<CodeArticle> getCodeArticleByCode(const QString &code);
QList<CodeReason> getCodeReason();
// Types that have rooms.
QList<RoomType> getRoomType();
QList<CodeBase> getRoomFeature();
// Of any hotel of the group; an empty record for an unknown code.
CardLevel getCardLevelExtraInfo(const QString &code);

// The name of a cashier shift; for an unknown one "error", or the code itself.
QString getCashierByCode(const QString &code);
QString getCashierDes(const QString &code);

// The value of an SQL expression; nothing when the database refuses it.
QVariant execSqlScript(const QString &expression);

} // namespace LocalDBUtil
