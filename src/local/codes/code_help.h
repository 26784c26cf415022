#pragma once

#include "local/codes/code_tables.h"
#include "remote/service.h"

// The list of codes that an input field suggests.
struct CodeInputExDto : Record
{
    Q_GADGET
    FIELD(QString, descript)
    FIELD(QString, descriptEn)
    FIELD(QString, formatDefine)
    FIELD(QString, translateSql)
    FIELD(QVariantList, result) // the suggested rows, as maps by column name
    FIELD(QString, winName)
    FIELD(QString, winType) // "win" if the field opens a window instead of a list
};

struct TranslateCodeInputExDto : Record
{
    Q_GADGET
    FIELD(CodeInputExDto, codeInputExDto)
    FIELD(QStringList, translateText)
};

// Input fields for codes suggest values. The hotel defines these lists with SQL statements, which run on the local
// tables. `filter` is an additional SQL condition, and must not contain user input. The functions return nullopt if
// there are no suggestions or the SQL fails.
namespace LocalDBUtil {
// Also returns disabled definitions.
std::optional<SysHelp> getSysHelp(const QString &key, const HotelIds &hotel = {});
std::optional<SysListMeta> getSysListMetaById(const QString &id);
std::optional<SysListMeta> getSysListMetaByCode(const QString &code);

// Returns the suggestions for a key. If the key has no definition, it is the code of a CodeBase catalogue, and the
// codes of that catalogue are returned.
std::optional<CodeInputExDto> getFindCodeHelpByHelpKey(const QString &key, const QString &filter = {},
                                                       const HotelIds &hotel = {});
// Returns the descriptions of codes that are separated by ",".
std::optional<QStringList> translateCodeHelpByHelpKey(const QString &translateSql, const QString &key,
                                                      const QString &filter, const QString &codes,
                                                      const HotelIds &hotel = {});
std::optional<TranslateCodeInputExDto> getTranslateCodeHelpByHelpKey(const QString &key, const QString &filter,
                                                                     const QString &codes);
} // namespace LocalDBUtil
