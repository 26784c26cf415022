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

void preview(const ReportCenter &report, const Run &run, const QVariant &parameters)
{
    ReportRequest request;
    request.reportDescript = LanguageUtil::localName(report.descript, report.descriptEn);
    request.reportCode = report.code;
    request.paramMap = parameters;
    request.listMetaCode = run.listMetaCode;
    request.filterSql = run.filterSql;
    request.hotelId = run.hotelId.value_or(UserManager::getHotelId());
    Views::openClient(StaticConst::CLIENT_REPORT_VIEWER, QVariant::fromValue(request));
}

void ask(const ReportCenter &report, const Run &run)
{
    const auto prompt = promptOf(report);
    if (prompt && prompt->parameters.isEmpty())
        return preview(report, run, {});
    const auto dialog = prompt ? ReportDialogRegistry::lookup(prompt->dialog, prompt->parameters) : std::nullopt;
    if (!dialog)
        return void(TheAlert::show(Language::text("arg_input_win_mb_no_succ_load")));
    askParams(*dialog,
              {UserManager::whileLoggedIn(), [=](const QVariantMap &parameters) { preview(report, run, parameters); }});
}

Reply<std::optional<ReportCenter>> runs(const Run &run)
{
    return {UserManager::whileLoggedIn(), [run](const std::optional<ReportCenter> &report) {
                if (report)
                    previewReportCenter(*report, run);
            }};
}

} // namespace

void previewReportCenter(const ReportCenter &report, const Run &run)
{
    if (report.repDefine.trimmed().isEmpty())
        return;
    UserAuthFacadeService::findUserAuthReport(
        report, "1",
        {UserManager::whileLoggedIn(),
         [=] {
             if (run.paramMap)
                 preview(report, run, *run.paramMap);
             else
                 ask(report, run);
         }},
        {UserManager::whileLoggedIn(), [](const Fault &fault) {
             if (fault.kind != Fault::Refused)
                 TheAlert::show(StringUtils::ifEmpty(fault.faultDetail, faultText(fault)), Language::warningAlert());
         }});
}

void previewByReportCenterCode(const QString &code, const Run &run)
{
    ReportFacadeService::getReportCenterByCode(code, runs(run));
}

void previewByReportCenterId(Num report, const Run &run)
{
    ReportCenter like;
    like.id = report;
    ReportFacadeService::loadData(like, runs(run));
}

void previewByMyReportId(Num entry, const Run &run)
{
    ReportFacadeService::getReportCenterByMyReportId(entry, runs(run));
}

void previewByReportAuditId(Num entry, const Run &run)
{
    ReportFacadeService::getReportCenterByReportAuditId(entry, runs(run));
}

void previewByExpressReportId(Num entry, const Run &run)
{
    ReportFacadeService::getReportCenterByExpressReportId(entry, runs(run));
}

void exportReport(QWidget *parent, const ReportCenter &report)
{
    FileUtil::saveFile(parent, report.code.trimmed() + ".xml", definitionFile(report).toUtf8());
}

void parseReport(QWidget *parent, const Reply<ReportCenter> &read)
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
