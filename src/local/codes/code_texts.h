#pragma once

#include "local/codes/code_table_cache.h"

// What codes mean, in the language of the screen.
namespace MivoUtil {

// From a catalogue of codes such as StaticConst::MARKET; empty for an unknown code.
QString codeBaseCodeToDescript(const QString &parentCode, const QString &code);
// Of several codes, separated by ","; each keeps its place.
QString codeBaseCodeToDescriptMul(const QString &parentCode, const QString &codes);
// The first code whose Chinese description contains the text; that of the Han people when there is none.
QString codeBaseDescriptToCode(const QString &parentCode, const QString &text);

// From the table of names, such as "room_type", "sales_man" or "company_base"; an unknown code stands for itself.
QString translateToLocalLanguage(const QString &catalog, const QString &code);
QString translateToCNMul(const QString &catalog, const QString &codes);

} // namespace MivoUtil
