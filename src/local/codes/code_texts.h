#pragma once

#include "local/codes/code_table_cache.h"

// Descriptions of codes in the current language.
namespace MivoUtil {

// Returns the description of a code from a catalogue such as StaticConst::MARKET, or an empty text.
QString codeBaseCodeToDescript(const QString &parentCode, const QString &code);
// Returns the descriptions of several codes, which are separated by ",", in the same order.
QString codeBaseCodeToDescriptMul(const QString &parentCode, const QString &codes);
// Finds the code of an ethnic group by its Chinese name. Returns the first code whose description contains the text, or
// that of the Han people if there is none. It does so for all catalogues.
QString codeBaseDescriptToCode(const QString &parentCode, const QString &text);

// Returns the description of a code that isn't in the table CodeBase. `catalog` is "room_type", "sales_man" or
// "company_base", for example. Returns an unknown code as it is.
QString translateToLocalLanguage(const QString &catalog, const QString &code);
// The same for several codes, which are separated by ",". Despite its name, it also translates to other languages than
// Chinese.
QString translateToCNMul(const QString &catalog, const QString &codes);

} // namespace MivoUtil
