#include "hotel/report/report.h"

#include "moc_report.cpp"

RECORDS(ReportCenter, ReportCategory, ReportExpressCode, ReportExpressDefine, ReportMy, ReportAudit, RepAudit,
        ReportRequest, RepJourHistoryCustom)
