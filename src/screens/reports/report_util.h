#pragma once

#include "base/callback.h"
#include "hotel/report/report_definition.h"

class QWidget;

// Runs a report: fetches its definition, checks the user's right, asks for the parameters and displays the pages.
namespace ReportUtil {

struct RunParameters
{
    std::optional<Num> hotelId{};          // if unset, the current hotel
    std::optional<QVariantMap> paramMap{}; // if set, the report runs with these parameters, without a dialog
    QString listMetaCode{};                // if set, the report shows the rows of the server's list with this code
    QString filterSql{};                   // an SQL condition for these rows
};

void previewReportByCode(const QString &code, const RunParameters &options = {});
void previewByReportCenterId(Num reportId, const RunParameters &options = {}); // the id of a ReportCenter
// Run a report from the user's own list, from the list of reports to audit, or from the list that is printed for a
// shift.
void previewByMyReportId(Num entryId, const RunParameters &options = {});
void previewByReportAuditId(Num entryId, const RunParameters &options = {});
void previewByExpressReportId(Num entryId, const RunParameters &options = {});
void previewReportCenter(const ReportCenter &report, const RunParameters &options = {});

// Export a report's definition to a file, or import it.
void exportReport(QWidget *parent, const ReportCenter &report);
void parseReport(QWidget *parent, const Callback<ReportCenter> &parsed);

} // namespace ReportUtil
