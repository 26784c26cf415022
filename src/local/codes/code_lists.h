#pragma once

#include "local/codes/code_rows.h"

// Look-ups in the hotel's code lists, answered at once. Halted codes are left out unless said otherwise.
namespace LocalDBUtil {

// A catalogue of CodeBase, in list order.
QList<CodeBase> getCodeBaseByParentCode(const QString &parentCode);
// The same under a condition that the program wrote: "AND flag = '3'".
QList<CodeBase> getCodeBaseByParentCodeAndFileSql(const QString &parentCode, const QString &condition = {});
std::optional<CodeBase> getCodeBaseByKeyCode(const QString &parentCode, const QString &code);
// An empty text for an unknown code.
QString getCodeBaseFlagByParentCodeKeyCode(const QString &parentCode, const QString &code);

// Halted ones too, as in the next two.
QList<CodeCountry> getCodeCountry(const QString &condition = {});
QList<TranslateTable> getTranslateTableByCatalogAndCode(const QString &catalog, const QString &code);
std::optional<CodePackage> getCodePackage(const QString &code);
QList<CodeArticle> getCodeArticle();
// Articles whose code or description contains the text; those of one transaction code when that is given.
QList<CodeArticle> getCodeArticleFuzzyQuery(const QString &taCode = {}, const QString &text = {});
std::optional<CodeArticle> getCodeArticleByCode(const QString &code);
QList<CodeReason> getCodeReason();
// Types that have rooms.
QList<RoomType> getRoomType();

// The name of a cashier shift; "error" for an unknown one.
QString getCashierByCode(const QString &code);

} // namespace LocalDBUtil
