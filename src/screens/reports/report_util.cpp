#include "screens/reports/report_util.h"

#include "app/window/module_area.h"
#include "base/text/string_utils.h"
#include "hotel/report/report_service.h"
#include "hotel/shared/constants.h"
#include "hotel/staff/session.h"
#include "hotel/staff/user_service.h"
#include "local/language_util.h"
#include "screens/reports/param_dialogs.h"
#include "ui/fields/file_choice.h"
#include "ui/panels/the_alert.h"

#include <QFile>

namespace ReportUtil {

namespace {

void preview(const ReportCenter &report, const RunOptions &run, const QVariant &parameters)
{
    ReportRequest request;
    request.reportDescript = LanguageUtil::localizedName(report.descript, report.descriptEn);
    request.reportCode = report.code;
    request.paramMap = parameters;
    request.listMetaCode = run.listMetaCode;
    request.filterSql = run.filterSql;
    request.hotelId = run.hotelId.value_or(UserManager::getHotelId());
    Views::openClient(StaticConst::CLIENT_REPORT_VIEWER, QVariant::fromValue(request));
}

void promptAndPreview(const ReportCenter &report, const RunOptions &run)
{
    const auto prompt = parameterPrompt(report);
    if (prompt && prompt->parameters.isEmpty())
        return preview(report, run, {});
    const auto dialog = prompt ? ReportDialogRegistry::lookup(prompt->dialog, prompt->parameters) : std::nullopt;
    if (!dialog)
        return void(TheAlert::show(Language::text("arg_input_win_mb_no_succ_load")));
    promptForParams(*dialog, {UserManager::sessionContext(),
                              [=](const QVariantMap &parameters) { preview(report, run, parameters); }});
}

Callback<std::optional<ReportCenter>> previewWhenLoaded(const RunOptions &run)
{
    return {UserManager::sessionContext(), [run](const std::optional<ReportCenter> &report) {
                if (report)
                    previewReportCenter(*report, run);
            }};
}

} // namespace

void previewReportCenter(const ReportCenter &report, const RunOptions &run)
{
    if (report.repDefine.trimmed().isEmpty())
        return;
    UserAuthFacadeService::findUserAuthReport(
        report, "1",
        {UserManager::sessionContext(),
         [=] {
             if (run.paramMap)
                 preview(report, run, *run.paramMap);
             else
                 promptAndPreview(report, run);
         }},
        {UserManager::sessionContext(), [](const Fault &fault) {
             if (fault.kind != Fault::NoSession)
                 TheAlert::show(StringUtils::ifEmpty(fault.faultDetail, faultText(fault)), Language::warningAlert());
         }});
}

void previewByReportCenterCode(const QString &code, const RunOptions &run)
{
    ReportFacadeService::getReportCenterByCode(code, previewWhenLoaded(run));
}

void previewByReportCenterId(Num report, const RunOptions &run)
{
    ReportCenter like;
    like.id = report;
    ReportFacadeService::loadData(like, previewWhenLoaded(run));
}

void previewByMyReportId(Num entry, const RunOptions &run)
{
    ReportFacadeService::getReportCenterByMyReportId(entry, previewWhenLoaded(run));
}

void previewByReportAuditId(Num entry, const RunOptions &run)
{
    ReportFacadeService::getReportCenterByReportAuditId(entry, previewWhenLoaded(run));
}

void previewByExpressReportId(Num entry, const RunOptions &run)
{
    ReportFacadeService::getReportCenterByExpressReportId(entry, previewWhenLoaded(run));
}

void exportReport(QWidget *parent, const ReportCenter &report)
{
    FileUtil::saveFile(parent, report.code.trimmed() + ".xml", definitionFile(report).toUtf8());
}

void parseReport(QWidget *parent, const Callback<ReportCenter> &read)
{
    FileUtil::openSingleWndForUpload(
        parent,
        {parent,
         [read](const QString &path) {
             QFile file(path);
             const bool isOpen = file.open(QFile::ReadOnly);
             if (const auto report = readDefinitionFile(file.readAll()); isOpen && report)
                 read(*report);
             else
                 TheAlert::show(Language::text("report_file_form_illeg"), Language::warningAlert());
         }},
        {Language::text("varo_report_file") + " (*.xml)", "*"}, Language::text("choise_varo_report_file"));
}

} // namespace ReportUtil
