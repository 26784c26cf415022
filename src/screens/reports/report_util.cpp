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

void openReportViewer(const ReportCenter &report, const RunParameters &options, const QVariant &parameters)
{
    ReportRequest request;
    request.reportDescript = LanguageUtil::localizedName(report.descript, report.descriptEn);
    request.reportCode = report.code;
    request.paramMap = parameters;
    request.listMetaCode = options.listMetaCode;
    request.filterSql = options.filterSql;
    request.hotelId = options.hotelId.value_or(UserManager::getHotelId());
    Views::openClient(StaticConst::CLIENT_REPORT_VIEWER, QVariant::fromValue(request));
}

void promptAndPreview(const ReportCenter &report, const RunParameters &options)
{
    const auto dialogSettings = parameterDialogSettings(report); // nothing if the definition is invalid
    const bool hasNoParameters = dialogSettings && dialogSettings->parameters.isEmpty();
    const QVariant noParameters;
    if (hasNoParameters)
        return openReportViewer(report, options, noParameters);
    std::optional<ParamDialogSpec> dialogSpec;
    if (dialogSettings)
        dialogSpec = ReportDialogRegistry::lookup(dialogSettings->dialogClass, dialogSettings->parameters);
    if (!dialogSpec) {
        TheAlert::show(Language::text("arg_input_win_mb_no_succ_load" /* "Couldn't open the report parameters." */));
        return;
    }
    promptForParams(*dialogSpec, {UserManager::sessionContext(), [=](const QVariantMap &parameters) {
                                      openReportViewer(report, options, parameters);
                                  }});
}

Callback<std::optional<ReportCenter>> createCallbackToRunFoundReport(const RunParameters &options)
{
    return {UserManager::sessionContext(), [options](const std::optional<ReportCenter> &report) {
                if (report)
                    previewReportCenter(*report, options);
            }};
}

} // namespace

void previewReportCenter(const ReportCenter &report, const RunParameters &options)
{
    const bool isDefined = !report.repDefine.trimmed().isEmpty();
    if (!isDefined) // there is nothing to show
        return;
    const auto preview = [=] {
        if (options.paramMap)
            openReportViewer(report, options, *options.paramMap);
        else
            promptAndPreview(report, options);
    };
    const auto showRefusal = [](const Fault &fault) {
        if (fault.kind != Fault::NoSession) // the program is locked then, and asks for the password
            TheAlert::show(StringUtils::ifEmpty(fault.faultDetail, faultText(fault)), Language::warningAlert());
    };
    constexpr auto always1 = "1"; // the server expects this text; what it stands for is unknown
    UserAuthFacadeService::findUserAuthReport(report, always1, {UserManager::sessionContext(), preview},
                                              {UserManager::sessionContext(), showRefusal});
}

void previewReportByCode(const QString &code, const RunParameters &options)
{
    ReportFacadeService::getReportCenterByCode(code, createCallbackToRunFoundReport(options));
}

void previewByReportCenterId(Num reportId, const RunParameters &options)
{
    ReportCenter query;
    query.id = reportId;
    ReportFacadeService::loadData(query, createCallbackToRunFoundReport(options));
}

void previewByMyReportId(Num entryId, const RunParameters &options)
{
    ReportFacadeService::getReportCenterByMyReportId(entryId, createCallbackToRunFoundReport(options));
}

void previewByReportAuditId(Num entryId, const RunParameters &options)
{
    ReportFacadeService::getReportCenterByReportAuditId(entryId, createCallbackToRunFoundReport(options));
}

void previewByExpressReportId(Num entryId, const RunParameters &options)
{
    ReportFacadeService::getReportCenterByExpressReportId(entryId, createCallbackToRunFoundReport(options));
}

void exportReport(QWidget *parent, const ReportCenter &report)
{
    FileUtil::saveFileAs(parent, report.code.trimmed() + ".xml", definitionToXml(report).toUtf8());
}

void parseReport(QWidget *parent, const Callback<ReportCenter> &parsed)
{
    const auto parseFile = [parsed](const QString &path) {
        QFile file(path);
        const bool isFileOpen = file.open(QFile::ReadOnly);
        const auto report = definitionFromXml(file.readAll());
        if (isFileOpen && report)
            parsed(*report);
        else
            TheAlert::show(Language::text("report_file_form_illeg"), Language::warningAlert());
    };
    FileUtil::openSingleWndForUpload(parent, {parent, parseFile},
                                     {Language::text("varo_report_file") + " (*.xml)", "*"},
                                     Language::text("choise_varo_report_file"));
}

} // namespace ReportUtil
