#pragma once

#include "hotel/report/report.h"
#include "remote/remote.h"

namespace ReportFacadeService {
inline constexpr auto destination = "reportFacadeService";
inline constexpr Remote<QList<ReportCategory>()> getReportCategoryList{destination, "getReportCategoryList"};
// Find a report by its code, or by the id of its entry in one of three lists: the user's own reports, the reports to
// audit, and the reports that are printed at the end of a shift.
inline constexpr Remote<std::optional<ReportCenter>(QString code)> getReportCenterByCode{destination,
                                                                                         "getReportCenterByCode"};
inline constexpr Remote<std::optional<ReportCenter>(Num entry)> getReportCenterByMyReportId{
    destination, "getReportCenterByMyReportId"},
    getReportCenterByReportAuditId{destination, "getReportCenterByReportAuditId"},
    getReportCenterByExpressReportId{destination, "getReportCenterByExpressReportId"};
// Finds a report whose fields are equal to those that are set in `like`, such as its id.
inline constexpr Remote<std::optional<ReportCenter>(ReportCenter like)> loadData{destination, "loadData", ReadOnly};
// Add, change or delete a `record` of the type ReportCenter, ReportMy or ReportAudit. To delete one, only its id is
// needed. If `hotels` is "*", it is deleted in all hotels of the group.
inline constexpr Remote<void(QVariant record)> saveData{destination, "saveData"}, updateData{destination, "updateData"},
    deleteData{destination, "deleteData"};
inline constexpr Remote<void(QVariant record, QString hotels)> deleteGroupData{destination, "deleteGroupData"};
// Returns pages of a report as XML. The first page is 0. If `last` is 0, the server decides how many pages it sends.
// `list` is the server's list that provides the rows, and `condition` an SQL condition for it.
inline constexpr Remote<ROResult(HotelIds, QString code, TextOrNull list, TextOrNull condition, QVariant parameters,
                                 int first, int last)>
    getXmlReportByHotelId{destination, "getXmlReportByHotelId"};
// Formats are "PDF", "EXCEL" and "WORD".
inline constexpr Remote<ROResult(HotelIds, QString format, QString code, TextOrNull list, TextOrNull condition,
                                 QVariant parameters)>
    exportToFileByHotelId{destination, "exportToFileByHotelId", ReadOnly};
} // namespace ReportFacadeService

namespace FReportFacadeService {
// Saves a report. `levels` contains the permission of each role for it.
inline constexpr Remote<void(ReportCenter report, QVariantMap levels)> saveReportCenter{"fReportFacadeService",
                                                                                        "saveReportCenter"};
} // namespace FReportFacadeService

namespace RepAuditFacadeService {
inline constexpr auto destination = "repAuditFacadeService";
inline constexpr Remote<QList<RepAudit>(RepAudit like)> listReport{destination, "listReport"};
// Saves the result of an audit. `verdict` is "T" (approved) or "N" (refused). `ids` has a comma after each id, even
// after the last one.
inline constexpr Remote<void(HotelIds, QString ids, QString verdict, QString remark)> updateRepAuditByIds{
    destination, "updateRepAuditByIds"};
} // namespace RepAuditFacadeService

// Reports about past business days, whose values the user can correct.
namespace RepJourHistoryCustomFacadeService {
inline constexpr auto destination = "repJourHistoryCustomFacadeService";
// Returns the lines of the report for the business date of `searchCriteria`.
inline constexpr Remote<QList<RepJourHistoryCustom>(HotelIds, RepJourHistoryCustom searchCriteria)>
    listRepJourHistoryCustom{destination, "listRepJourHistoryCustom"};
inline constexpr Remote<void(RepJourHistoryCustom)> saveOrUpdateRepJourHistoryCustom{
    destination, "saveOrUpdateRepJourHistoryCustom"};
inline constexpr Remote<void(HotelIds, QDateTime date)> updateReBuildReport{destination, "updateReBuildReport"};
} // namespace RepJourHistoryCustomFacadeService
