#include "local/codes/code_lists.h"

#include "base/text/language.h"

template <class T>
static const T *findByCode(const QList<T> &rows, const QString &code)
{
    const auto found = std::find_if(rows.begin(), rows.end(), [&](const T &row) { return row.code == code; });
    return found == rows.end() ? nullptr : &*found;
}

static QString shiftName(const QString &code, const QString &fallback)
{
    for (const auto &shift : BasicLanguage::itemsOfListText(QStringLiteral("cashiers")))
        if (value(shift, "code").toString() == code)
            return value(shift, "label").toString();
    return fallback;
}

namespace LocalDBUtil {

QList<CodeBase> getCodeBaseByParentCode(const QString &parentCode)
{
    return getCodeBaseByParentCodeAndFileSql(parentCode);
}

// `additionalCondition` is SQL that begins with "AND".
QList<CodeBase> getCodeBaseByParentCodeAndFileSql(const QString &parentCode, const QString &additionalCondition)
{
    return findCodeRowsByCondition<CodeBase>(QLatin1String("parentCode = ? AND isHalt = 'F' ") + additionalCondition +
                                                 QLatin1String(" ORDER BY listOrder, id"),
                                             {parentCode});
}

std::optional<CodeBase> getCodeBaseByKeyCode(const QString &parentCode, const QString &code)
{
    const auto codes = getCodeBaseByParentCode(parentCode);
    const auto *found = findByCode(codes, code);
    return found ? std::optional(*found) : std::nullopt;
}

// Returns the code's description.
QString getCodeBaseByParentCodeKeyCode(const QString &parentCode, const QString &code)
{
    const auto codes = getCodeBaseByParentCode(parentCode);
    const auto *found = findByCode(codes, code);
    return found ? found->descript : QStringLiteral("");
}

QString getCodeBaseFlagByParentCodeKeyCode(const QString &parentCode, const QString &code)
{
    const auto codes = getCodeBaseByParentCode(parentCode);
    const auto *found = findByCode(codes, code);
    return found ? found->flag : QStringLiteral("");
}

QList<CodeCountry> getCodeCountry(const QString &condition)
{
    const QLatin1String alwaysTrue("1 "); // `condition` begins with "AND"
    return findCodeRowsByCondition<CodeCountry>(alwaysTrue + condition);
}

QString getLanguageByCountry(const QString &code)
{
    return findCodeRowByCondition<CodeCountry>("code = ?", {code}).value_or(CodeCountry()).language;
}

QList<TranslateTable> getTranslateTableByCatalogAndCode(const QString &catalog, const QString &code)
{
    return findCodeRowsByCondition<TranslateTable>("catalog = ? AND code = ?", {catalog, code});
}

std::optional<CodePackage> getCodePackage(const QString &code)
{
    return findCodeRowByCondition<CodePackage>("code = ?", {code});
}

QList<CodeArticle> getCodeArticle() { return findCodeRowsByCondition<CodeArticle>("isHalt = 'F' ORDER BY code"); }

QList<CodeArticle> getCodeArticleFuzzyQuery(const QString &taCode, const QString &text)
{
    auto articles = getCodeArticle();
    articles.removeIf([&](const CodeArticle &article) {
        const auto containsText = [&](const QString &field) { return field.contains(text, Qt::CaseInsensitive); };
        const bool hasRequestedTaCode = taCode.isEmpty() || article.taCode == taCode;
        const bool hasText =
            containsText(article.code) || containsText(article.descript) || containsText(article.descriptEn);
        const bool isFound = hasRequestedTaCode && hasText;
        return !isFound;
    });
    return articles;
}

std::optional<CodeArticle> getCodeArticleByCode(const QString &code)
{
    return findCodeRowByCondition<CodeArticle>("code = ? AND isHalt = 'F'", {code});
}

QList<CodeReason> getCodeReason() { return findCodeRowsByCondition<CodeReason>("isHalt = 'F'"); }

// Omits the types that have no room.
QList<RoomType> getRoomType() { return findCodeRowsByCondition<RoomType>("isHalt = 'F' AND quantity <> 0"); }

QList<CodeBase> getRoomFeature()
{
    return findCodeRowsByCondition<CodeBase>("parentCode = 'room_feature' AND isHalt = 'F'");
}

CardLevel getCardLevelExtraInfo(const QString &code)
{
    // The level of a member's card may be defined by another hotel of the group.
    return CodeTableCache::findRows<CardLevel>("hotelGroupId = ? AND code = ?", {HotelIds().group.toDouble(), code})
        .value(0);
}

// "Cashier" means a cashier's shift here.

QString getCashierByCode(const QString &code) { return shiftName(code, QStringLiteral("error")); }

QString getCashierDes(const QString &code) { return shiftName(code, code); }

// Evaluates one expression. If it is invalid, the error isn't reported.
QVariant execSqlScript(const QString &expression)
{
    QVariant result;
    auto &database = Database::getInstance();
    database.runStatementsUntilError([&] { result = database.value(QLatin1String("SELECT ") + expression); });
    return result;
}

} // namespace LocalDBUtil
