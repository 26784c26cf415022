#include "hotel/report/shift_reports.h"

#include "base/record.h"
#include "hotel/calls/common_service.h"
#include "hotel/calls/sql.h"
#include "hotel/staff/session.h"

void ShiftReports::fetchShiftReportList(const Callback<QVariantList> &reports)
{
    const auto group = UserManager::getHotelGroupId().toDouble(), hotel = UserManager::getHotelId().toDouble();
    // `num` is the number of copies to print.
    FCommonFacadeService::listBySql(
        bindSqlValues(
            u"SELECT a.id,a.print_num num,b.code,b.descript,b.descript_en descriptEn,b.remark,a.category_code FROM "
            u"report_express_define a,report_center b WHERE a.category_code IN "
            u"('EXP_DAY','EXP_AR','EXP_RM','EXP_CARD') AND a.hotel_group_id = ? AND a.hotel_id = ? AND "
            u"b.hotel_group_id = ? AND b.hotel_id = ? AND a.report_code = b.code AND a.is_halt = 'F' AND b.is_halt "
            u"= 'F'",
            {group, hotel, group, hotel}),
        {UserManager::sessionContext(), [reports](const QVariantList &rows) { reports(sortReportsByCategory(rows)); }});
}

QVariantList ShiftReports::sortReportsByCategory(const QVariantList &rows)
{
    QVariantList sortedReports;
    // Reports about the business day, receivable accounts, rooms and cards.
    for (const auto *category : {"EXP_DAY", "EXP_AR", "EXP_RM", "EXP_CARD"})
        for (const auto &row : rows)
            if (value(row, "category_code").toString() == QLatin1String(category))
                sortedReports << row;
    return sortedReports;
}
