#pragma once

#include "local/codes/code_tables.h"
#include "remote/service.h"

// What an input field suggests: a list of codes, or a window in which the user selects one.
struct CodeInputExDto : Record
{
    Q_GADGET
    FIELD(QString, descript)
    FIELD(QString, descriptEn)
    FIELD(QString, formatDefine) // not used
    FIELD(QString, translateSql) // SQL that selects the descriptions of entered codes
    FIELD(QVariantList, result)  // the suggested rows, as maps by column name; empty for a window
    FIELD(QString, winName)      // the window if winType is "win", otherwise the id of a list (SysListMeta)
    FIELD(QString, winType)      // "win" if the field opens a window instead of a list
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
// Returns the definition of a field's suggestions, even if it is disabled.
std::optional<SysHelp> getSysHelp(const QString &key, const HotelIds &hotel = {});
std::optional<SysListMeta> getSysListMetaById(const QString &id);
std::optional<SysListMeta> getSysListMetaByCode(const QString &code);

// Returns the suggestions for an input field. `key` is the code of the SysHelp record that defines them, or the name of
// a catalogue in the table CodeBase, such as "market_code". For a catalogue, returns all its codes.
std::optional<CodeInputExDto> getFindCodeHelpByHelpKey(const QString &key, const QString &filter = {},
                                                       const HotelIds &hotel = {});
// Returns the descriptions of codes that are separated by ",".
std::optional<QStringList> translateCodeHelpByHelpKey(const QString &translateSql, const QString &key,
                                                      const QString &filter, const QString &codes,
                                                      const HotelIds &hotel = {});
// Returns the suggestions for a field of the logged-in hotel, and the descriptions of the codes that it contains.
std::optional<TranslateCodeInputExDto> getTranslateCodeHelpByHelpKey(const QString &key, const QString &filter,
                                                                     const QString &codes);
} // namespace LocalDBUtil
