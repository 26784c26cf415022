#pragma once

#include "hotel/report/report.h"
#include "remote/remote.h"

// The hotel's reports: their definitions, their pages and the files made of them.
namespace ReportFacadeService {
inline constexpr auto destination = "reportFacadeService";
inline constexpr Remote<QList<ReportCategory>()> getReportCategoryList{destination, "getReportCategoryList"};
// By its code, by an entry of a user's own list, of the list to be audited or of those that a shift prints.
inline constexpr Remote<std::optional<ReportCenter>(QString code)> getReportCenterByCode{destination,
                                                                                         "getReportCenterByCode"};
inline constexpr Remote<std::optional<ReportCenter>(Num entry)> getReportCenterByMyReportId{
    destination, "getReportCenterByMyReportId"},
    getReportCenterByReportAuditId{destination, "getReportCenterByReportAuditId"},
    getReportCenterByExpressReportId{destination, "getReportCenterByExpressReportId"};
inline constexpr Remote<std::optional<ReportCenter>(ReportCenter like)> loadData{destination, "loadData", ReadOnly};
// A ReportCenter, ReportMy or ReportAudit; to delete one its id is enough. "*" deletes it at all hotels of the group.
inline constexpr Remote<void(QVariant record)> saveData{destination, "saveData"}, updateData{destination, "updateData"},
    deleteData{destination, "deleteData"};
inline constexpr Remote<void(QVariant record, QString hotels)> deleteGroupData{destination, "deleteGroupData"};
// Pages count from 0. Without a last one the server chooses how many it sends.
inline constexpr Remote<ROResult(HotelIds, QString code, TextOrNull list, TextOrNull condition, QVariant parameters,
                                 int first, int last)>
    getXmlReportByHotelId{destination, "getXmlReportByHotelId"};
// "PDF", "EXCEL" or "WORD"
inline constexpr Remote<ROResult(HotelIds, QString format, QString code, TextOrNull list, TextOrNull condition,
                                 QVariant parameters)>
    exportToFileByHotelId{destination, "exportToFileByHotelId", ReadOnly};
} // namespace ReportFacadeService

namespace FReportFacadeService {
// A new one, with what each role may do with it.
inline constexpr Remote<void(ReportCenter report, QVariantMap levels)> saveReportCenter{"fReportFacadeService",
                                                                                        "saveReportCenter"};
} // namespace FReportFacadeService

// Which reports of a business date were looked at, and by whom.
namespace RepAuditFacadeService {
inline constexpr auto destination = "repAuditFacadeService";
inline constexpr Remote<QList<RepAudit>(RepAudit like)> listReport{destination, "listReport"};
// Ids with a comma behind each; "T" or "N", and a remark.
inline constexpr Remote<void(HotelIds, QString ids, QString verdict, QString remark)> updateRepAuditByIds{
    destination, "updateRepAuditByIds"};
} // namespace RepAuditFacadeService

// The daily figures of past business dates, corrected by hand.
namespace RepJourHistoryCustomFacadeService {
inline constexpr auto destination = "repJourHistoryCustomFacadeService";
// The lines of the example's business date.
inline constexpr Remote<QList<RepJourHistoryCustom>(HotelIds, RepJourHistoryCustom example)> listRepJourHistoryCustom{
    destination, "listRepJourHistoryCustom"};
inline constexpr Remote<void(RepJourHistoryCustom)> saveOrUpdateRepJourHistoryCustom{
    destination, "saveOrUpdateRepJourHistoryCustom"};
inline constexpr Remote<void(HotelIds, QDateTime date)> updateReBuildReport{destination, "updateReBuildReport"};
} // namespace RepJourHistoryCustomFacadeService
