#include "practice_hotel.h"

#include "base/text/string_utils.h"
#include "hotel/audit/audit.h"
#include "hotel/calls/sql.h"
#include "hotel/report/report_definition.h"
#include "page_layout.h"
#include "remote/compress.h"
#include "sql_codes.h"

#include <QFile>

#include <set>

// The practice hotel simulates the hotel's server for tests.

namespace {

struct ReportColumn : PageLayout::Column
{
    QString kind; // "right", "count", "money" or "group"
    bool isSummed() const { return kind == u"count" || kind == u"money"; }
    QString formatValue(const QVariant &value) const
    {
        if (kind == u"money" && !value.isNull())
            return Money(value.toDouble()).toString();
        return kind == u"count" ? QString::number(value.toInt()) : value.toString();
    }
};

QStringList parseParenthesizedArguments(const QString &statement)
{
    auto arguments = StringHelper::between(statement, u'(', u')').split(u',');
    for (auto &argument : arguments)
        argument = argument.trimmed();
    return arguments;
}

// Adds a table with its totals. Grouped rows are printed below the name of their group.
void addTableWithTotals(PageLayout &paper, const QList<ReportColumn> &columns, const QVariantList &rows)
{
    const bool isGrouped = !columns.isEmpty() && columns.first().kind == u"group";
    const auto printedColumns = columns.mid(isGrouped ? 1 : 0);
    using Sums = QList<double>;
    const auto makeSumLine = [&](const QString &caption, const Sums &sums) {
        QStringList line;
        for (int i = 0; i < printedColumns.size(); ++i)
            line << (printedColumns[i].isSummed() ? printedColumns[i].formatValue(sums[i]) : QString());
        if (line.first().isEmpty())
            line.first() = caption;
        return line;
    };
    QList<QStringList> lines;
    std::set<int> boldRows;
    Sums totals(printedColumns.size()), groupSums(printedColumns.size());
    QString group;
    const bool hasSums =
        std::any_of(printedColumns.begin(), printedColumns.end(), [](const auto &column) { return column.isSummed(); });
    const auto endGroup = [&] {
        if (group.isEmpty() || !hasSums)
            return;
        boldRows.insert(int(lines.size()));
        lines << makeSumLine("小计 Sum", groupSums);
        groupSums = Sums(printedColumns.size());
    };
    for (const auto &row : rows) {
        auto cells = row.toList();
        const auto groupOfRow = isGrouped ? cells.takeFirst().toString() : QString();
        if (groupOfRow != group) {
            endGroup();
            group = groupOfRow;
            boldRows.insert(int(lines.size()));
            lines << QStringList{group};
        }
        QStringList line;
        for (int i = 0; i < printedColumns.size(); ++i) {
            line << printedColumns[i].formatValue(cells.value(i));
            totals[i] += cells.value(i).toDouble();
            groupSums[i] += cells.value(i).toDouble();
        }
        lines << line;
    }
    endGroup();
    paper.addTable({printedColumns.begin(), printedColumns.end()}, lines,
                   hasSums ? makeSumLine("合计 Total", totals) : QStringList(), boldRows);
}

// Replaces the parameters of a statement, such as ":arrdate", by their values.
QString bindParameters(const Call &call, const QString &statement, const QVariantMap &parameters)
{
    static const QRegularExpression parameterName(":([A-Za-z_]\\w*)");
    QString boundStatement;
    qsizetype position = 0;
    for (auto matches = parameterName.globalMatch(statement); matches.hasNext();) {
        const auto match = matches.next();
        const auto name = match.captured(1);
        auto value = name == u"USER" ? call.session->userCode : parameters.value(name);
        if (!value.isValid()) // the user hasn't entered this parameter
            value = QString();
        const auto sqlLiteral = bindSqlValues(u"?", {value});
        boundStatement += statement.mid(position, match.capturedStart() - position) + sqlLiteral;
        position = match.capturedEnd();
    }
    return boundStatement + statement.mid(position);
}

// The client requests the pages of a long report one by one. The latest report of each user is cached for this.
struct CachedReport
{
    QString code;
    QVariantMap parameters;
    ReportDocument pages;
};
QHash<QString, CachedReport> reportCache;

enum ReportSource { CachedOrNewReport, NewReport };

const ReportDocument &findOrCreateReport(Call &call, const QString &code, const QVariantMap &parameters,
                                         ReportSource source)
{
    auto &latestReport = reportCache[call.session->userCode];
    if (source == NewReport || latestReport.code != code || latestReport.parameters != parameters)
        latestReport = {code, parameters, createReportPages(call, code, parameters)};
    return latestReport.pages;
}

constexpr int pagesPerReply = 5;

ROResult getXmlReport(Call &call, Ignored, Ignored, const QString &code, Ignored, Ignored,
                      const QVariantMap &parameters, int first, int last)
{
    const bool isOpenedOrReloaded = last == 0;
    auto report = findOrCreateReport(call, code, parameters, isOpenedOrReloaded ? NewReport : CachedOrNewReport);
    const int lastPage = last > 0 ? last : first + pagesPerReply - 1;
    QMap<int, ReportPageItems> selectedPages;
    for (int page = first; page <= lastPage && page < report.pageCount; ++page)
        selectedPages.insert(page, report.pages[page]);
    report.pages = selectedPages;
    ROResult answer;
    answer.result = report.toXml();
    // Results with several pages are compressed.
    if (selectedPages.size() > 1) {
        CompressedResult compressed;
        // The hotel's server sends the compressed data without its header and its checksum.
        compressed.data = SimpleBytesCompress::compress(answer.result).sliced(2).chopped(4);
        answer.result = QVariant::fromValue(compressed);
    }
    return answer;
}

// Returns the report as an HTML table that both word processors and spreadsheets can read. Texts at the same height of
// a page become the cells of a row.
QByteArray toHtml(const ReportDocument &report)
{
    QString text = "<html><head><meta charset=\"utf-8\"></head><body><table>";
    for (const auto &page : report.pages) {
        double line = -1;
        for (const auto &item : page) {
            if (item.kind != ReportPageItem::Text)
                continue;
            if (item.y != line)
                text += (line < 0 ? "<tr>" : "</tr><tr>");
            line = item.y;
            text += "<td align=\"" + item.align + "\">" + item.content.toHtmlEscaped().replace('\n', ' ') + "</td>";
        }
        text += "</tr>";
    }
    return text.toUtf8() + "</table></body></html>";
}

ROResult exportReport(Call &call, Ignored, Ignored, const QString &format, const QString &code, Ignored, Ignored,
                      const QVariantMap &parameters)
{
    const auto &report = findOrCreateReport(call, code, parameters, CachedOrNewReport);
    ROResult answer;
    answer.result = format == u"PDF" ? toPdf(report) : toHtml(report);
    return answer;
}

QString findReportDatabaseTable(const QVariant &record)
{
    const auto *type = RecordType::of(record.metaType());
    const auto table = type ? fieldToColumnName(type->name) : QString();
    static const QStringList tables{"report_center", "report_my", "report_audit"};
    if (!tables.contains(table))
        throw CallRejected{"There is no such list of reports"};
    return table;
}

// Returns the database table in which the record of a report is stored. Rejects the reports of the system, which can't
// be modified.
QString requireEditableReportTable(Call &call, const QVariant &record)
{
    const auto table = findReportDatabaseTable(record);
    if (table == u"report_center" && call.database.queryValue("select is_sys from report_center where id = ?",
                                                              {value(record, "id")}) == QVariant("T"))
        throw CallRejected{call.localized("系统报表不能修改", "System reports can't be modified")};
    return table;
}

void saveReportDefinition(Call &call, const QVariant &record)
{
    call.database.upsert(requireEditableReportTable(call, record), toMap(record));
}

void deleteReportDefinition(Call &call, const QVariant &record)
{
    call.database.run("delete from " + requireEditableReportTable(call, record) + " where id = ?",
                      {value(record, "id")});
}

std::optional<ReportCenter> findReportDefinition(Call &call, const QString &condition, const QVariant &key)
{
    return call.database.first<ReportCenter>(condition, {key});
}

// `table` is a list of reports, such as those that a user has selected. The handler returns the definition of the
// report in a row of this list.
CallHandler createReportDefinitionHandler(const char *table)
{
    return [table = QString::fromLatin1(table)](Call &call, double rowId) {
        return findReportDefinition(call, "code = (select report_code from " + table + " where id = ?)", rowId);
    };
}

} // namespace

QByteArray reportDefinitionsSql()
{
    QFile file(":/reports.sql");
    file.open(QFile::ReadOnly);
    QString statements;
    const auto toSqlLiteral = [](QString text) { return u'\'' + text.replace('\'', "''") + u'\''; };
    // Each report begins with a line such as "-- ARRIVAL|FRONT|今日到店客人表|Arrivals".
    const auto reports = replaceCodeNames(QString::fromUtf8(file.readAll())).split("\n-- ").mid(1);
    for (const auto &report : reports) {
        const auto headerFields = report.section(u'\n', 0, 0).split(u'|');
        if (headerFields.size() != 4)
            continue; // this part is a comment
        const auto &code = headerFields[0], &category = headerFields[1], &name = headerFields[2],
                   &englishName = headerFields[3];
        const auto shortCode = code.section(u'!', -1).left(3); // "GREP!POINT_LIST" -> "POI"
        statements +=
            "insert into report_center(code, alias_code, rep_category, descript, descript_en, is_sys, is_halt, "
            "                          list_order, rep_define) "
            "values (" +
            QStringList{toSqlLiteral(code),
                        toSqlLiteral(shortCode),
                        toSqlLiteral(category),
                        toSqlLiteral(name),
                        toSqlLiteral(englishName),
                        "'T', 'F', 100",
                        toSqlLiteral(report.section(u'\n', 1).trimmed())}
                .join(", ") +
            ");\n";
    }
    return statements.toUtf8();
}

// Returns the parameters that the user has entered, as captions and texts.
static QList<std::pair<QString, QString>> formatReportParameters(const ReportParamDescriptors &prompts,
                                                                 const QVariantMap &parameters)
{
    QList<std::pair<QString, QString>> parameterTexts;
    static const QHash<QString, QString> periods{{"D", "本日 Day"}, {"M", "本月 Month until then"}};
    for (const auto &prompt : prompts) {
        auto value = parameters.value(prompt.paramName);
        if (prompt.paramName == u"DMY")
            value = periods.value(value.toString());
        // A selection of several codes can begin and end with a comma.
        const auto text = value.typeId() == QMetaType::QDateTime ? value.toDateTime().toString("yyyy-MM-dd")
                                                                 : value.toString().remove(QRegularExpression("^,|,$"));
        const bool areAllSelected = text == u"*";
        if (!text.isEmpty() && !areAllSelected)
            parameterTexts << std::pair(prompt.label, text);
    }
    return parameterTexts;
}

ReportDocument createReportPages(Call &call, const QString &code, const QVariantMap &parameters)
{
    const auto report = findReportDefinition(call, "code = ?", code);
    if (!report)
        throw CallRejected{call.localized("没有这个报表：", "There is no report ") + code};
    ReportParamDescriptors prompts;
    QStringList statements;
    if (ReportUtil::isScriptDefinition(report->repDefine)) {
        prompts = ReportUtil::getParametersForSimpleScript(report->repDefine);
        statements = ReportUtil::splitScriptIntoStatements(report->repDefine);
    } else { // an XML definition
        prompts = ReportUtil::getParameters(report->repDefine).value_or(ReportParamDescriptors());
        statements = StringUtils::between(report->repDefine, "<body>", "</body>").split(u';');
    }

    PageLayout paper(*call.database.first<Hotel>("id = ?", {hotelId}));
    paper.addTitle(report->descript, report->descriptEn);
    const auto user =
        call.database.queryValue("select name from user where code = ?", {call.session->userCode}).toString();
    paper.addFields(formatReportParameters(prompts, parameters) +
                    QList<std::pair<QString, QString>>{
                        {"打印时间 Printed", QDateTime::currentDateTime().toString("yyyy-MM-dd HH:mm")},
                        {"打印人 Printed by", call.session->userCode + ' ' + user}});
    QList<ReportColumn> columns;
    bool isTableFinished = false;
    // The query follows the columns that it fills: "column(房号 Room, 58); column(房数 Rooms, 45, count); select …"
    for (const auto &part : statements) {
        const auto statement = part.trimmed();
        if (statement.startsWith("column")) {
            if (isTableFinished) // this is the first column of the next table
                columns.clear();
            isTableFinished = false;
            const auto arguments = parseParenthesizedArguments(statement);
            const auto caption = arguments.value(0), width = arguments.value(1), kind = arguments.value(2);
            columns << ReportColumn{{caption, width.toDouble(), kind.isEmpty() ? "left" : "right"}, kind};
        } else if (statement.startsWith("select") || statement.startsWith("with")) {
            addTableWithTotals(paper, columns,
                               call.database.runClientQueryAsLists(bindParameters(call, statement, parameters)));
            isTableFinished = true;
        }
    }
    return paper.finishWithPageNumbers();
}

void addReportsToAudit(HotelDatabase &database, const QDateTime &bizDate)
{
    database.run(
        "insert into rep_audit(hotel_group_id, hotel_id, biz_date, rep_id, rep_code, rep_descript, rep_descript_en, "
        "                      rep_audit) "
        "select c.hotel_group_id, c.hotel_id, ?1, c.id, c.code, c.descript, c.descript_en, '' "
        "from report_audit a "
        "join report_center c on c.code = a.report_code "
        "where not exists (select 1 from rep_audit r where r.rep_code = c.code and date(r.biz_date) = date(?1)) "
        "order by a.id",
        {bizDate});
}

// Returns the guest ledger of a day, or of its month up to that day ("M"). Fields that the client doesn't print stay
// empty.
static JieDaiDto createGuestLedger(Call &call, const QString &date, const QString &period)
{
    const auto figures = call.database.queryRows(
        "with period(first_day, last_day) as ("
        "    values (iif(?2 = 'M', date(?1, 'start of month'), date(?1)), date(?1))), "
        "line as ("
        "    select account.*, date(biz_date) >= first_day as is_in_period, ta_code like '90%' as is_cash, "
        "        ta_code like '91%' as is_bank_card "
        "    from account, period "
        "    where date(biz_date) <= last_day) "
        "select total(iif(is_in_period, 0, charge - pay)) as HQ1, "                              // brought forward
        "    total(iif(is_in_period and arrange_code < '20', charge, 0)) as A1, "                // rooms
        "    total(iif(is_in_period and arrange_code between '20' and '29', charge, 0)) as A2, " // food and drink
        "    total(iif(is_in_period and arrange_code >= '30', charge, 0)) as A3, "               // other services
        "    total(iif(is_in_period and is_cash, pay, 0)) as B1, "
        "    total(iif(is_in_period and is_bank_card, pay, 0)) as B2, "
        "    total(iif(is_in_period and not is_cash and not is_bank_card, pay, 0)) as B3, " // other payments
        "    total(charge - pay) as HP1 "                                                   // carried forward
        "from line",
        {date, period});
    return toRecord<JieDaiDto>(figures.value(0));
}

CallHandlers reportCallHandlers()
{
    const CallHandler save = saveReportDefinition, remove = deleteReportDefinition;
    return {
        {"reportFacadeService.getReportCategoryList",
         [](Call &call) { return call.database.find<ReportCategory>("is_halt = 'F' order by list_order"); }},
        {"reportFacadeService.getReportCenterByCode",
         [](Call &call, const QString &code) { return findReportDefinition(call, "code = ?", code); }},
        {"reportFacadeService.getReportCenterByMyReportId", createReportDefinitionHandler("report_my")},
        {"reportFacadeService.getReportCenterByReportAuditId", createReportDefinitionHandler("report_audit")},
        {"reportFacadeService.getReportCenterByExpressReportId",
         createReportDefinitionHandler("report_express_define")},
        {"reportFacadeService.loadData",
         [](Call &call, const ReportCenter &searchCriteria) {
             return findReportDefinition(call, "id = ?", searchCriteria.id.orZero());
         }},
        {"reportFacadeService.saveData", save},
        {"reportFacadeService.updateData", save},
        {"fReportFacadeService.saveReportCenter", save},
        {"reportFacadeService.deleteData", remove},
        {"reportFacadeService.deleteGroupData", remove},
        {"reportFacadeService.getXmlReportByHotelId", getXmlReport},
        {"reportFacadeService.exportToFileByHotelId", exportReport},
        // Receptionists may not open the manager's reports.
        {"superUserAuthFacadeService.findUserAuthReport",
         [](Call &call, const ReportCenter &report) {
             const auto job = call.database.queryValue("select job from user where code = ?", {call.session->userCode});
             if (report.repCategory == u"MANAGER" && job == QVariant("RECEPT"))
                 throw CallRejected{
                     call.localized("您没有权限查看报表：", "You don't have permission for this report: ") +
                     call.localized(report.descript.toUtf8(), report.descriptEn.toUtf8())};
         }},
        {"auditFacadeService.updateGetJieDaiDto", createGuestLedger},
        {"repAuditFacadeService.listReport",
         [](Call &call, const RepAudit &searchCriteria) {
             return call.database.find<RepAudit>(
                 "date(biz_date) = date(?1) and (?2 = '' or rep_audit = ?2) and "
                 "    instr(rep_code || rep_descript || rep_descript_en, ?3) "
                 "order by id",
                 {searchCriteria.bizDate, searchCriteria.repAudit, searchCriteria.repCode});
         }},
        {"repAuditFacadeService.updateRepAuditByIds",
         [](Call &call, Ignored, Ignored, const QString &ids, const QString &decision, const QString &remark) {
             // A comma follows each id, as in "12,15,".
             call.database.run(
                 "update rep_audit set rep_audit = ?, rep_audit_remark = ?, audit_user = ?, audit_datetime = now() "
                 "where instr(?, ',' || id || ',')",
                 {decision, remark, call.session->userCode, ',' + ids});
         }},
    };
}
