#pragma once

#include "base/callback.h"
#include "hotel/report/report_definition.h"

class QWidget;

// Runs a report: fetches its definition, checks the user's right, asks for the parameters and displays the pages.
namespace ReportUtil {

struct RunOptions
{
    std::optional<Num> hotelId{};          // if unset, the current hotel
    std::optional<QVariantMap> paramMap{}; // if set, the report runs with these parameters, without a dialog
    QString listMetaCode{}, filterSql{};
};

void previewReportByCode(const QString &code, const RunOptions &options = {});
void previewByReportCenterId(Num reportId, const RunOptions &options = {});
// Run a report from the user's own list, from the list of reports to audit, or from the list that is printed for a
// shift.
void previewByMyReportId(Num entryId, const RunOptions &options = {});
void previewByReportAuditId(Num entryId, const RunOptions &options = {});
void previewByExpressReportId(Num entryId, const RunOptions &options = {});
void previewReportCenter(const ReportCenter &report, const RunOptions &options = {});

// Export a report's definition to a file, or import it.
void exportReport(QWidget *parent, const ReportCenter &report);
void parseReport(QWidget *parent, const Callback<ReportCenter> &parsed);

} // namespace ReportUtil
