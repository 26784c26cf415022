#include "practice_hotel.h"

#include "base/column_names.h"
#include "base/entity.h"
#include "local/codes/code_tables.h"
#include "sql_codes.h"

#include <QFile>

namespace {

// Reads the queries of lists.sql, by the code of the list. Each begins with the comment "-- " and its code.
QMap<QString, QString> readListQueries()
{
    QFile file(":/lists.sql");
    file.open(QFile::ReadOnly);
    QMap<QString, QString> lists;
    for (const auto &part : replaceCodeNames(QString::fromUtf8(file.readAll())).split("\n-- ")) {
        const auto code = part.section(u'\n', 0, 0), query = part.section(u'\n', 1);
        lists.insert(code, query);
    }
    return lists;
}

// Adapts a condition to SQLite: in the server's dialect || means "or", except within a text. Returns a condition that
// is always true if the text is empty. The condition may begin with "and".
QString toSqliteCondition(const QString &text)
{
    auto pieces = text.trimmed().split(u'\'');
    for (int i = 0; i < pieces.size(); i += 2) // every second piece is within quotes
        pieces[i].replace("||", " or ");
    const auto sql = pieces.join(u'\'');
    if (sql.isEmpty())
        return "1";
    return sql.startsWith("and ", Qt::CaseInsensitive) ? "1 " + sql : QStringLiteral("(%1)").arg(sql);
}

const QMap<QString, QString> &listQueriesByCode()
{
    static const auto lists = readListQueries();
    return lists;
}

QString createListSql(Call &call, const QString &code, const QString &clientCondition)
{
    const auto &lists = listQueriesByCode();
    if (!lists.contains(code))
        throw CallRejected{call.localized("没有这个列表：", "There is no list ") + code};
    return QString(lists[code])
        .replace("#CONDITION#", toSqliteCondition(clientCondition))
        .replace("#HOTEL_GROUP_ID#", QString::number(groupId))
        .replace("#HOTEL_ID#", QString::number(hotelId));
}

// Returns `size` rows of the list, beginning with the index `first`, or all rows if `size` is 0. If the list selects
// whole records ("select a.*"), converts their column names to field names.
QVariantList queryListRows(Call &call, const QString &sql, int first = 0, int size = 0)
{
    auto pageSql = sql;
    if (size)
        pageSql = "select * from (" + sql + QStringLiteral(") limit %1 offset %2").arg(size).arg(first);
    const auto rows = call.database.runClientQuery(pageSql);
    if (!sql.startsWith("select a.*"))
        return rows;
    QVariantList records;
    for (const auto &row : rows)
        records << convertRowKeysToFieldNames(row);
    return records;
}

QVariantList listBySyslistMeta(Call &call, Ignored, Ignored, const QString &code, const TextOrNull &clientCondition)
{
    return queryListRows(call, createListSql(call, code, clientCondition));
}

// Searches the folio lines of all accounts. Returns `size` rows, beginning with the index `first`.
Container findByCondition(Call &call, const QString &clientCondition, const QString &code, int first, int size)
{
    const auto rows = call.database.runClientQuery(createListSql(call, code, clientCondition));
    Container answer;
    answer.totalRows = int(rows.size());
    answer.firstResult = first;
    answer.maxResults = size;
    answer.results = rows.mid(first, size > 0 ? size : -1);
    return answer;
}

Container findBizObjBySyslistMetaCode(Call &call, Ignored, Ignored, const QString &code, const QString &page,
                                      const QString &pageSize, const TextOrNull &clientCondition)
{
    const auto sql = createListSql(call, code, clientCondition);
    Container answer;
    const auto countRows = call.database.runClientQuery(QStringLiteral("select count(*) as number from (%1)").arg(sql));
    answer.totalRows = value(countRows.value(0), "number").toInt();
    answer.firstResult = page.toInt();
    answer.maxResults = pageSize.toInt() > 0 ? pageSize.toInt() : answer.totalRows;
    const int pageIndex = qMax(1, page.toInt()) - 1; // the client counts from 1; 0 is the first page, too
    answer.results = queryListRows(call, sql, pageIndex * answer.maxResults, answer.maxResults);
    return answer;
}

} // namespace

CallHandlers listQueryCallHandlers()
{
    return {
        {"superFCommonFacadeService.listBySyslistMeta", listBySyslistMeta},
        {"superFCommonFacadeService.findBizObjBySyslistMetaCode", findBizObjBySyslistMetaCode},
        {"lostAndFoundFacadeService.listBySyslistMeta", findBizObjBySyslistMetaCode},
        {"rentalFacadeService.listBySyslistMeta", findBizObjBySyslistMetaCode},
        // Returns the definition of a list. Its SQL statement contains the condition 1=1, which the client replaces by
        // its own.
        {"superCodeFacadeService.getSysListMetaByCode",
         [](Call &call, const QString &code) {
             SysListMeta list;
             list.id = double(listQueriesByCode().keys().indexOf(code) + 1); // its position, counted from 1
             list.code = code;
             list.sqlDefine = createListSql(call, code, "1=1");
             list.pageSize = 20;
             return list;
         }},
        {"superCodeFacadeService.findListDataByMetaIdAndSql",
         [](Call &call, double id, int, const QString &clientCondition) {
             const auto code = listQueriesByCode().keys().value(int(id) - 1);
             return listBySyslistMeta(call, {}, {}, code, clientCondition);
         }},
        // The codes that the user has typed are inserted into the statement as quoted texts.
        {"superCodeFacadeService.translateSql",
         [](Call &call, const QString &statement, const QString &, const QString &, QString codes) {
             codes = u'\'' + codes.replace(u'\'', "''").replace(u',', "','") + u'\'';
             QVariantList names;
             for (const auto &row :
                  call.database.runClientQueryAsLists(QString(statement).replace("#TRANSLATE_CODE#", codes)))
                 names += row.toList();
             return names;
         }},
        {"fAccountFacade.findByCondition", findByCondition},
        // The client sends an SQL statement in the field `accnt`, which is meant for an account number.
        {"accountSubFacade.listByCode",
         [](Call &call, const QVariantMap &request) {
             return call.database.runClientQueryAsLists(request["accnt"].toString());
         }},
        // Returns the restaurants and other points of sale.
        {"posInterfaceQuellanFacadeService.infoOfPosInterfaceMap2",
         returnRows("select code, descript, descript_en, 'ta_code' as link_type from pos_outlet")},
        {"superFCommonFacadeService.listBySql",
         [](Call &call, const QString &sql) {
             return call.database.runClientQuery(QString(sql).replace("#HOTEL_GROUP_ID#", QString::number(groupId)));
         }},
    };
}
