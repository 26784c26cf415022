#include "local/codes/code_help.h"

#include "base/text/language.h"
#include "local/codes/code_table_cache.h"
#include "local/store/sql_helper.h"

#include <QRegularExpression>

#include "moc_code_help.cpp"

RECORDS(CodeInputExDto, TranslateCodeInputExDto)

// In these names, "help" means the suggestions for an input field: a list of codes, or a window in which the user
// selects one.
namespace LocalDBUtil {

static QString quoteText(QString text) { return u'\'' + text.replace("'", "''") + u'\''; }

// Replaces each placeholder, such as "#HOTEL_ID#", by its value. Placeholders without a value remain. "1=1" is also a
// placeholder: this condition, which is always true, marks the place for a filter.
static QString fillSqlPlaceholders(const QString &sql, const QHash<QString, QString> &values)
{
    static const QRegularExpression placeholder("#[A-Z_]+#|1=1|\\$descript");
    QString statement;
    qsizetype copiedLength = 0;
    for (auto matches = placeholder.globalMatch(sql); matches.hasNext();) {
        const auto match = matches.next();
        statement += sql.mid(copiedLength, match.capturedStart() - copiedLength);
        statement += values.value(match.captured(), match.captured());
        copiedLength = match.capturedEnd();
    }
    return statement + sql.mid(copiedLength);
}

// Runs a statement that the hotel has written. Returns nullopt if it fails.
static std::optional<QList<QVariantMap>> runHotelStatement(const QString &sql, const QString &key,
                                                           const QString &filter, const QString &codes,
                                                           const HotelIds &hotel)
{
    QStringList codeLiterals;
    for (const auto &code : codes.split(u','))
        codeLiterals.append(quoteText(code));
    const QChar blank = u' '; // the next word of the statement may follow the placeholder directly
    const QHash<QString, QString> values{{"#CODE#", quoteText(key)},
                                         {"#HOTEL_GROUP_ID#", hotel.group.toString() + blank},
                                         {"#HOTEL_ID#", hotel.hotel.toString() + blank},
                                         {"#TRANSLATE_CODE#", codeLiterals.join(u',')},
                                         {"1=1", filter.isEmpty() ? QStringLiteral("1=1") : filter},
                                         {"$descript", LanguageUtil::descriptField()}};
    const QString statement = fillSqlPlaceholders(sql, values);
    QList<QVariantMap> rows;
    const QString error =
        Database::getInstance().runStatementsUntilError([&] { rows = BaseDaoImpl::findByNativeSQL(statement); });
    return error.isEmpty() ? std::optional(rows) : std::nullopt;
}

std::optional<SysHelp> getSysHelp(const QString &key, const HotelIds &hotel)
{
    return findCodeRowByCondition<SysHelp>("code = ? ORDER BY listOrder", {key}, hotel);
}

std::optional<SysListMeta> getSysListMetaById(const QString &id)
{
    const auto found = CodeTableCache::findRows<SysListMeta>("id = ?", {id.toDouble()});
    return found.isEmpty() ? std::nullopt : std::optional(found.first());
}

std::optional<SysListMeta> getSysListMetaByCode(const QString &code)
{
    return findCodeRowByCondition<SysListMeta>("code = ?", {code});
}

// Returns the suggestions for an input field.
std::optional<CodeInputExDto> getFindCodeHelpByHelpKey(const QString &key, const QString &filter, const HotelIds &hotel)
{
    const auto specificHelp = getSysHelp(key, hotel);
    const QString helpForCatalogues = "codebase_help"; // `key` is then the name of a catalogue
    const auto help = specificHelp ? specificHelp : getSysHelp(helpForCatalogues, hotel);
    if (!help)
        return {};
    const QString &windowNameOrListId = help->helpDefine;
    const bool opensWindow = help->helpType == u"win";
    CodeInputExDto answer;
    answer.winName = windowNameOrListId;
    answer.winType = help->helpType;
    answer.translateSql = help->translateSql;
    if (specificHelp) {
        answer.descript = help->descript;
        answer.descriptEn = help->descriptEn;
        if (opensWindow)
            return answer;
    } else if (const auto catalogue = findCodeRowByCondition<CodeBase>("code = ?", {key}, hotel)) {
        answer.descript = catalogue->descript; // the table also has a row for each catalogue
        answer.descriptEn = catalogue->descriptEn;
    }
    const auto list = getSysListMetaById(windowNameOrListId);
    if (!list || list->sqlDefine.isEmpty())
        return {};
    answer.formatDefine = list->formatDefine;
    const auto rows = runHotelStatement(list->sqlDefine, key, filter, {}, hotel);
    if (!rows || rows->isEmpty())
        return {};
    answer.result = QVariantList(rows->begin(), rows->end());
    return answer;
}

// Returns the descriptions of codes that are separated by ",".
std::optional<QStringList> translateCodeHelpByHelpKey(const QString &translateSql, const QString &key,
                                                      const QString &filter, const QString &codes,
                                                      const HotelIds &hotel)
{
    if (translateSql.isEmpty())
        return {};
    const auto rows = runHotelStatement(translateSql, key, filter, codes, hotel);
    if (!rows)
        return {};
    QStringList descriptions;
    for (const auto &row : *rows)
        descriptions.append(row.first().toString()); // the statement selects a single column
    return descriptions;
}

// Returns the results of both functions above.
std::optional<TranslateCodeInputExDto> getTranslateCodeHelpByHelpKey(const QString &key, const QString &filter,
                                                                     const QString &codes)
{
    const auto help = getFindCodeHelpByHelpKey(key, filter);
    if (!help)
        return {};
    const auto descriptions = translateCodeHelpByHelpKey(help->translateSql, key, filter, codes);
    if (!descriptions)
        return {};
    TranslateCodeInputExDto answer;
    answer.codeInputExDto = *help;
    answer.translateText = *descriptions;
    return answer;
}

} // namespace LocalDBUtil
