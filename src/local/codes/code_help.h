#pragma once

#include "local/codes/code_tables.h"
#include "remote/service.h"

// The list of codes that an input field suggests.
struct CodeInputExDto : Record
{
    Q_GADGET
    FIELD(QString, descript)
    FIELD(QString, descriptEn)
    FIELD(QString, formatDefine) // not used
    FIELD(QString, translateSql) // returns the descriptions of codes that the user has entered
    FIELD(QVariantList, result)  // the suggested rows, as maps by column name
    FIELD(QString, winName)
    FIELD(QString, winType) // "win" if the field opens a window instead of a list
};

struct TranslateCodeInputExDto : Record
{
    Q_GADGET
    FIELD(CodeInputExDto, codeInputExDto)
    FIELD(QStringList, translateText) // the descriptions of the entered codes
};

// Finds the codes that an input field suggests. The hotel defines these suggestions with SQL statements, which run on
// the local tables. `filter` is an additional SQL condition, and must not contain user input. The functions return
// nullopt if there are no suggestions or the SQL fails.
namespace LocalDBUtil {
// Also returns disabled definitions.
std::optional<SysHelp> getSysHelp(const QString &key, const HotelIds &hotel = {});
std::optional<SysListMeta> getSysListMetaById(const QString &id);
std::optional<SysListMeta> getSysListMetaByCode(const QString &code);

// Returns the suggestions for an input field. `key` is usually the code of a SysHelp record, which defines them. For
// simple lists of codes, there is no such record. Then `key` is the `parentCode` of the list in the table CodeBase,
// such as "market_code", and all codes of the list are returned.
std::optional<CodeInputExDto> getFindCodeHelpByHelpKey(const QString &key, const QString &filter = {},
                                                       const HotelIds &hotel = {});
// Returns the descriptions of codes that are separated by ",".
std::optional<QStringList> translateCodeHelpByHelpKey(const QString &translateSql, const QString &key,
                                                      const QString &filter, const QString &codes,
                                                      const HotelIds &hotel = {});
// Returns both: the suggestions for a field, and the descriptions of the codes that it contains.
std::optional<TranslateCodeInputExDto> getTranslateCodeHelpByHelpKey(const QString &key, const QString &filter,
                                                                     const QString &codes);
} // namespace LocalDBUtil
