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
    const auto shifts = BasicLanguage::itemsOfListText(QStringLiteral("cashiers")); // from the texts of the program
    for (const auto &shift : shifts)
        if (value(shift, "code").toString() == code)
            return value(shift, "label").toString();
    return fallback;
}

namespace LocalDBUtil {

QList<CodeBase> getCodeBaseByParentCode(const QString &parentCode)
{
    return getCodeBaseByParentCodeAndFileSql(parentCode);
}

// "FileSql" means the additional condition: SQL that begins with "AND", or an empty text.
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

// Returns only the description, unlike getCodeBaseByKeyCode().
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

QList<CodeCountry> getCodeCountry(const QString &additionalCondition)
{
    const QLatin1String alwaysTrue("1 "); // the additional condition begins with "AND"
    return findCodeRowsByCondition<CodeCountry>(alwaysTrue + additionalCondition);
}

QString getLanguageByCountry(const QString &countryCode)
{
    return findCodeRowByCondition<CodeCountry>("code = ?", {countryCode}).value_or(CodeCountry()).language;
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

QList<CodeArticle> getCodeArticleFuzzyQuery(const QString &transactionCode, const QString &text)
{
    QList<CodeArticle> foundArticles;
    const auto containsText = [&](const QString &field) { return field.contains(text, Qt::CaseInsensitive); };
    for (const auto &article : getCodeArticle()) {
        const bool hasTransactionCode = transactionCode.isEmpty() || article.taCode == transactionCode;
        const bool hasText =
            containsText(article.code) || containsText(article.descript) || containsText(article.descriptEn);
        if (hasTransactionCode && hasText)
            foundArticles.append(article);
    }
    return foundArticles;
}

std::optional<CodeArticle> getCodeArticleByCode(const QString &code)
{
    return findCodeRowByCondition<CodeArticle>("code = ? AND isHalt = 'F'", {code});
}

QList<CodeReason> getCodeReason() { return findCodeRowsByCondition<CodeReason>("isHalt = 'F'"); }

QList<RoomType> getRoomType()
{
    const QString hasRooms = "quantity <> 0";
    return findCodeRowsByCondition<RoomType>("isHalt = 'F' AND " + hasRooms);
}

QList<CodeBase> getRoomFeature()
{
    return findCodeRowsByCondition<CodeBase>("parentCode = 'room_feature' AND isHalt = 'F'");
}

// Despite its name, returns the whole level.
CardLevel getCardLevelExtraInfo(const QString &code)
{
    // The level of a member's card may be defined by another hotel of the group.
    const HotelIds loggedInHotel;
    return CodeTableCache::findRows<CardLevel>("hotelGroupId = ? AND code = ?", {loggedInHotel.group.toDouble(), code})
        .value(0);
}

// These two functions return the name of a cashier's shift. They only differ if there is no such shift.
QString getCashierByCode(const QString &shiftCode) { return shiftName(shiftCode, QStringLiteral("error")); }
QString getCashierDes(const QString &shiftCode) { return shiftName(shiftCode, shiftCode); }

// Evaluates a single expression, not a script. If it is invalid, the error isn't reported.
QVariant execSqlScript(const QString &expression)
{
    QVariant result;
    auto &database = Database::getInstance();
    database.runStatementsUntilError([&] { result = database.value(QLatin1String("SELECT ") + expression); });
    return result;
}

} // namespace LocalDBUtil
