/*
 * Looks up the stays that share a tour number and lets the user open one of them. The constructor
 * sets the query as the list's source and wires row activation; opened() then starts the search.
 * Activating a row closes the dialog and opens that stay.
 */
#include "screens/stay/actions/tour_plan.h"

#include "app/open_stay.h"
#include "hotel/calls/common_service.h"
#include "hotel/calls/sql.h"
#include "ui/forms/layout.h"
#include "ui/lists/list_view.h"
#include "ui/theme/theme.h"

TourPlanWnd::TourPlanWnd(const QString &tourNo)
    : AbstractWnd("tour_plan")
{
    // Captures the number by value, because the function is still needed after the constructor has
    // returned.
    const auto fetchRows = [tourNo](const ListCallback &show) {
        // The inner join leaves out a stay that has no master_guest row.
        const auto sql =
            fromatSql("select m.id, m.rsv_no as rsvNo, m.rmtype, m.rmno, m.rmnum, m.arr, m.dep, g.name from "
                      "master_base m join master_guest g on g.id = m.id where m.hotel_group_id = "
                      "#HOTEL_GROUP_ID# and m.hotel_id = #HOTEL_ID# and m.tour_no = ? order by m.arr, m.id");
        FCommonFacadeService::listBySql(bindSqlValues(sql, {tourNo}), show);
    };
    list = new ListView({.source = fetchRows,
                         .columns = {{"rsvNo", "res_no", 115},
                                     {"name", "name", 125},
                                     {"rmtype", "room_type", 90},
                                     {"rmno", "room_no", 80},
                                     {"rmnum", "count", 50},
                                     {"arr", "arriving", 95},
                                     {"dep", "leaving", 95}}});
    list->setFixedSize(Theme::size(680), Theme::size(320));
    connect(list->grid, &Grid::rowActivated, this, [this](const QVariant &row) {
        dismiss();
        // No column shows the id; the query selects it for this call.
        openStay(value(row, "id").toDouble());
    });
    Column{list}.attachTo(content());
}

void TourPlanWnd::opened() { list->search(); }
