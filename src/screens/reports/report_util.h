#pragma once

#include "base/callback.h"
#include "hotel/report/report_definition.h"

class QWidget;

// The way to every report: its definition is fetched, the user's right is checked, what the report needs to know is
// asked, and its pages are shown.
namespace ReportUtil {

struct RunOptions
{
    std::optional<Num> hotelId{};          // the logged-in one, unless it is given
    std::optional<QVariantMap> paramMap{}; // nothing is asked with one
    QString listMetaCode{}, filterSql{};
};

void previewByReportCenterCode(const QString &code, const RunOptions &run = {});
void previewByReportCenterId(Num report, const RunOptions &run = {});
// By an entry of a user's own list, of the list to be audited or of those that a shift prints.
void previewByMyReportId(Num entry, const RunOptions &run = {});
void previewByReportAuditId(Num entry, const RunOptions &run = {});
void previewByExpressReportId(Num entry, const RunOptions &run = {});
void previewReportCenter(const ReportCenter &report, const RunOptions &run = {});

// A definition as a file, and back.
void exportReport(QWidget *parent, const ReportCenter &report);
void parseReport(QWidget *parent, const Callback<ReportCenter> &read);

} // namespace ReportUtil
