#include "local/codes/code_texts.h"

#include "base/constants.h"
#include "base/text/language.h"
#include "local/codes/code_lists.h"
#include "local/language_util.h"

namespace MivoUtil {

template <class T>
static QString findDescription(const QList<T> &rows, const QString &code, const QString &fallback)
{
    for (const auto &row : rows)
        if (row.code == code)
            return LanguageUtil::localizedName(row.descript, row.descriptEn);
    return fallback;
}

// Calls a function for each code, and joins the descriptions that it returns.
template <class DescribeCode>
static QString describeCodes(const QString &catalogue, const QString &codes, DescribeCode describeCode)
{
    QStringList descriptions;
    for (const auto &code : codes.split(u','))
        descriptions += describeCode(catalogue, code);
    return descriptions.join(u',');
}

QString codeBaseCodeToDescript(const QString &parentCode, const QString &code)
{
    return findDescription(LocalDBUtil::getCodeBaseByParentCode(parentCode), code, QStringLiteral(""));
}

// "Mul" means several codes, which are separated by ",".
QString codeBaseCodeToDescriptMul(const QString &parentCode, const QString &codes)
{
    return describeCodes(parentCode, codes, codeBaseCodeToDescript);
}

QString codeBaseDescriptToCode(const QString &parentCode, const QString &text)
{
    if (!text.isEmpty())
        for (const auto &row : LocalDBUtil::getCodeBaseByParentCode(parentCode))
            if (row.descript.contains(text))
                return row.code;
    return StaticConst::RACE_HAN; // the function is meant for ethnic groups, and this is the largest one
}

QString translateToLocalLanguage(const QString &catalog, const QString &code)
{
    return findDescription(LocalDBUtil::getTranslateTableByCatalogAndCode(catalog, code), code, code);
}

// Despite its name, translates to the current language, not always to Chinese.
QString translateToCNMul(const QString &catalog, const QString &codes)
{
    return describeCodes(catalog, codes, translateToLocalLanguage);
}

} // namespace MivoUtil
