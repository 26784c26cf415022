#pragma once

#include "local/codes/code_table_cache.h"

// Descriptions of codes in the current language.
namespace MivoUtil {

// Returns the description of a code from a catalogue such as StaticConst::MARKET, or an empty text.
QString codeBaseCodeToDescript(const QString &parentCode, const QString &code);
// Returns the descriptions of several codes, which are separated by ",", in the same order.
QString codeBaseCodeToDescriptMul(const QString &parentCode, const QString &codes);
// Returns the first code whose Chinese description contains the text. If there is none, returns the code of the Han
// people, even if the catalogue doesn't contain races.
QString codeBaseDescriptToCode(const QString &parentCode, const QString &text);

// Translates a code of "room_type", "sales_man" or "company_base", for example. Returns an unknown code as it is.
QString translateToLocalLanguage(const QString &catalog, const QString &code);
// The same for several codes, which are separated by ",". Despite its name, it also translates to other languages than
// Chinese.
QString translateToCNMul(const QString &catalog, const QString &codes);

} // namespace MivoUtil
