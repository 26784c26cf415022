#include "screens/reports/rep_audit_client.h"

#include "base/date_utils.h"
#include "base/text/language.h"
#include "hotel/report/report_service.h"
#include "hotel/staff/session.h"
#include "screens/reports/report_util.h"
#include "ui/dates/date_field.h"
#include "ui/fields/choice_box.h"
#include "ui/fields/inputs.h"
#include "ui/forms/form_dialog.h"
#include "ui/lists/list_search_bar.h"

namespace {

constexpr auto passedAuditStateCode = "T", failedAuditStateCode = "N";

constexpr auto auditListActionOnEnter = "run"; // also run by a double click

QDateTime yesterday() { return DateUtils::addDays(DateUtils::bizDate.value(), -1); }

const char *auditStateText(const QVariant &row)
{
    const auto state = value(row, "repAudit").toString();
    if (state == QLatin1String(passedAuditStateCode))
        return "audit_pass";
    if (state == QLatin1String(failedAuditStateCode))
        return "audit_not_pass";
    return "ar_weishenhe"; // "Not approved"
}

// Returns the ids of all reports that haven't passed the audit yet. Each id is followed by a comma.
QString joinIdsWithoutPassedAudit(const QVariantList &rows)
{
    QString ids;
    for (const auto &row : rows)
        if (value(row, "repAudit") != QVariant(passedAuditStateCode))
            ids += valueToText(value(row, "id")) + u',';
    return ids;
}

void openReportsAuditForm(const QVariantList &rows, const CompletionHandler &done)
{
    const auto idsOfReportsToAudit = joinIdsWithoutPassedAudit(rows);
    auto *dialog = new FormDialog(
        "rmk" /* "Remark" */, QVariantMap{{"verdict", passedAuditStateCode}, {"remark", ""}},
        {{"verdict", "shenhe_lable" /* "Approve" */,
          new ChoiceBox({{passedAuditStateCode, "audit_pass"}, {failedAuditStateCode, "audit_not_pass"}})},
         {"remark", "rmk" /* "Remark" */, new TextAreaCanEnter}},
        [idsOfReportsToAudit](const QVariantMap &formValues, const CompletionHandler &saved) {
            RepAuditFacadeService::updateRepAuditByIds(idsOfReportsToAudit, formValues["verdict"].toString(),
                                                       formValues["remark"].toString(), saved);
        });
    dialog->open(done);
}

void fetchReportsToAudit(const ListQuery &query, const ListCallback &answer)
{
    auto filter = query.record<RepAudit>();
    filter.hotelGroupId = UserManager::getHotelGroupId();
    filter.hotelId = UserManager::getHotelId();
    RepAuditFacadeService::listReport(filter, answer);
}

} // namespace

RepAuditClient::RepAuditClient()
    : ListScreen(
          {.source = fetchReportsToAudit,
           .columns = {{"repDescript|repDescriptEn", "report", 220},
                       {.field = "repAudit",
                        .title = "status",
                        .width = 90,
                        .text = [](const QVariant &row) -> QVariant { return Language::text(auditStateText(row)); }},
                       {"repAuditRemark", "rmk" /* "Remark" */, 220},
                       {"auditUser", "audit_user_vy_all", 90},
                       {.field = "auditDatetime",
                        .title = "operate_datetime_vy_acc_list",
                        .width = 140,
                        .format = DateUtils::dateAndTimeMask}},
           .search = {{.caption = "biz_date_colon",
                       .field = new DateField,
                       .conditionOrFieldName = "bizDate",
                       .initialValue = yesterday},
                      {"status",
                       new ChoiceBox({{"", "all"},
                                      {passedAuditStateCode, "audit_pass"},
                                      {failedAuditStateCode, "audit_not_pass"}}),
                       "repAudit"},
                      {"report_code", new QLineEdit, "repCode"}},
           .allowsMultiSelection = true},
          {{.caption = "shenhe_lable" /* "Approve" */,
            .icon = "done",
            .isEnabled = [](const QVariantList &rows) { return !rows.isEmpty(); },
            .permission = "act!repaudit!audit",
            .refusalReason =
                [](const QVariantList &rows) {
                    const bool haveAllPassed = joinIdsWithoutPassedAudit(rows).isEmpty();
                    return QString(haveAllPassed ? "rep_audit_has_audit" : "");
                },
            .execute = openReportsAuditForm},
           {.caption = "run",
            .icon = "chart",
            .isEnabled =
                [](const QVariantList &rows) {
                    const auto hasReport = [](const QVariant &entry) { return value(entry, "repId").toDouble() > 0; };
                    return rows.size() == 1 && hasReport(rows[0]);
                },
            .execute =
                [](const QVariantList &rows) {
                    ReportUtil::previewByReportCenterId(value(rows[0], "repId").toDouble());
                }},
           createReturnToHomeScreenAction<QVariantList>()},
          auditListActionOnEnter)
{}

// Always begins with yesterday's reports. The user may have searched another day the last time.
void RepAuditClient::opened()
{
    list->searchBar->fields->set("bizDate", yesterday());
    list->search();
    list->grid->setFocus(Qt::OtherFocusReason);
}
