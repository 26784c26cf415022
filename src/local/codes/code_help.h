#pragma once

#include "local/codes/code_tables.h"
#include "remote/service.h"

// What a code field offers as help.
struct CodeInputExDto : Record
{
    Q_GADGET
    FIELD(QString, descript)
    FIELD(QString, descriptEn)
    FIELD(QString, formatDefine)
    FIELD(QString, translateSql)
    FIELD(QVariantList, result) // maps by column name
    FIELD(QString, winName)
    FIELD(QString, winType) // "win": a window of its own, without a list
};

struct TranslateCodeInputExDto : Record
{
    Q_GADGET
    FIELD(CodeInputExDto, codeInputExDto)
    FIELD(QStringList, translateText)
};

// Helps come with the code tables; their statements run on the tables here. A filter is a condition that the program
// wrote. What can't be answered is nothing.
namespace LocalDBUtil {
// Halted ones too.
std::optional<SysHelp> getSysHelp(const QString &key, const HotelIds &hotel = {});
std::optional<SysListMeta> getSysListMetaById(const QString &id);
std::optional<SysListMeta> getSysListMetaByCode(const QString &code);

// A key without a help of its own is a catalogue of codes.
std::optional<CodeInputExDto> getFindCodeHelpByHelpKey(const QString &key, const QString &filter = {},
                                                       const HotelIds &hotel = {});
// The descriptions of typed codes, which are separated by ",".
std::optional<QStringList> translateCodeHelpByHelpKey(const QString &translateSql, const QString &key,
                                                      const QString &filter, const QString &codes,
                                                      const HotelIds &hotel = {});
std::optional<TranslateCodeInputExDto> getTranslateCodeHelpByHelpKey(const QString &key, const QString &filter,
                                                                     const QString &codes);
} // namespace LocalDBUtil
