#include "hotel/company/company_search.h"

#include "base/text/language.h"
#include "hotel/calls/sql.h"
#include "hotel/stay/stay.h"
#include "hotel/system/code_service.h"
#include "local/codes/code_help.h"
#include "local/codes/code_texts.h"
#include "local/options.h"
#include "remote/call_context.h"

QString MivoUtil::companySearchCondition(const QString &categoryLetters, const QString &searchText, bool isGroupSearch,
                                         bool isForNewBookings)
{
    QStringList conditions;
    const auto categories = categoryLetters.split(QString(), Qt::SkipEmptyParts); // "AC" becomes "A" and "C"
    if (!categoryLetters.isEmpty())
        conditions += bindSqlValues(u"a.sys_cat IN (?)", {QVariant(categories)});
    const bool hasSearchText = !searchText.isEmpty() && searchText != u"0"; // an unset id is "0"
    if (hasSearchText) {
        const QString pattern = '%' + searchText + '%';
        const auto idNameOrNumber =
            bindSqlValues(u"b.id = ? OR b.name LIKE ? OR a.manual_no LIKE ?", {searchText, pattern, pattern});
        conditions += '(' + idNameOrNumber + englishCompanyNameCondition(searchText) + ')';
    }
    if (isForNewBookings && isOptionOn("reserve", "company_type_filter_date"))
        conditions += "(a.valid_begin IS NULL OR a.valid_begin <= now()) AND (a.valid_end IS NULL OR a.valid_end >= "
                      "DATE(now()))"; // the last day is included
    conditions += '(' + companyIsGroupSearchFilterSql(isGroupSearch) + ')';
    return conditions.join(QLatin1String(" AND "));
}

QString MivoUtil::englishCompanyNameCondition(const QString &searchText)
{
    return LanguageUtil::isChinese() ? QString() : bindSqlValues(u" OR b.name2 LIKE ?", {'%' + searchText + '%'});
}

QString MivoUtil::companyIsGroupSearchFilterSql(bool isGroupSearch)
{
    // With this option, only the companies are found whose column `strict` allows this hotel to see them.
    const bool isSearchLimited = isOptionOn("profile", "search_limited");
    const auto hotel = HotelIds().hotel.toString();
    QString condition = " 1=1 AND b.is_visible <> 'F' ";
    if (!isGroupSearch) {
        condition += " AND a.hotel_id = " + hotel;
        return condition + (isSearchLimited ? " AND b.strict = '." + hotel + "' " : QStringLiteral(" "));
    }
    condition += " AND a.hotel_id = 0 "; // belongs to the hotel group
    // Companies of the hotel group can be limited to certain hotels, by their id, brand, area or city. The server
    // replaces the placeholders with the ids of this hotel.
    if (isSearchLimited)
        condition += " AND (b.strict = '*' OR b.strict IN( "
                     " SELECT "
                     " e.code "
                     " FROM code_hotel_select_detail e, "
                     " hotel f "
                     " WHERE e.hotel_group_id = #HOTEL_GROUP_ID# "
                     " AND e.hotel_id = 0 "
                     " AND e.hotel_group_id = f.hotel_group_id "
                     " AND f.id = #HOTEL_ID# "
                     " AND (e.hotel_value = CONCAT('hotelid:',f.id) "
                     " OR e.hotel_value = CONCAT('brand:',IFNULL(f.brand_code, '')) "
                     " OR e.hotel_value = CONCAT('area1:',IFNULL(f.area1, '')) "
                     " OR e.hotel_value = CONCAT('city:', IFNULL(f.city_code, '')) "
                     " ) "
                     " )) ";
    return condition;
}

// First looks up the name in the local tables. A new company may be missing there, so its name is fetched from the
// server.
void MivoUtil::fetchCompanyName(const QString &id, const Callback<QString> &name)
{
    const auto nameOrId = translateToLocalLanguage("company_base", id);
    const bool isKnown = nameOrId != id;
    if (isKnown)
        return name(nameOrId);
    const auto nameQuery =
        LocalDBUtil::getSysHelp("searchCompanyProfile"); // with the SQL that returns a name for an id
    if (!nameQuery || nameQuery->translateSql.trimmed().isEmpty())
        return name({});
    // If the request fails, the user sees no error message.
    const BackgroundCallScope backgroundScope({name.owner(), [name](const Fault &) { name({}); }});
    constexpr auto noFurtherCondition = "1=1";
    const auto passFirst = [name](const QVariantList &found) { name(found.value(0).toString()); };
    CodeFacadeService::translateSql(nameQuery->translateSql, nameQuery->code, noFurtherCondition, id,
                                    {name.owner(), passFirst});
}

void MivoUtil::fetchCompanyName(const FMasterDto &stay, const Callback<QString> &name)
{
    const auto &base = stay.masterBase;
    const auto &nameOrId = stay.companyDes; // some stays only contain the company's id
    const QStringList ids{base.companyId.toString(), base.agentId.toString(), base.sourceId.toString()};
    const bool isId = !nameOrId.isEmpty() && ids.contains(nameOrId);
    if (isId)
        fetchCompanyName(nameOrId, name);
    else
        name(nameOrId);
}
