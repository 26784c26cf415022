#pragma once

#include "base/callback.h"
#include "base/timer.h"
#include "hotel/room/room.h"
#include "local/codes/code_tables.h"
#include "ui/panels/oc_container.h"

#include <QTimer>

class BarChart;
class SingleChoiceButtonBar;
class DateField;
class DrawPieGraph;
class Grid;
class QStackedWidget;

// Shows charts of the rooms by status, type and rate. Another view is the "house status" of a day, a table with the
// numbers of rooms and people. Hidden until data arrives.
class TwoChart : public OCContainer
{
    Q_OBJECT

public:
    TwoChart();

    void opened() override;
    void closed() override;
    void init();

private:
    enum View { RoomsByStatus, RoomsByRate, HouseStatus };

    void showView(View view);
    void scheduleChartRequest();
    void getHousePre();
    void getHouseStatus();
    void fetchRateCategoryChart();
    void fetchRoomTypeChartForStatus();
    void fetchRoomTypeChartForRateCategory();
    void showRoomStatusChart();
    void showBody();

    QWidget *body;
    QStackedWidget *viewStack;
    SingleChoiceButtonBar *tab;
    DrawPieGraph *pie, *ratecodecategory;
    BarChart *pand, *ratecodepand;
    Grid *detailView;
    DateField *selDate;

    QVariantList roomStatusCounts; // the number of rooms of each status
    RoomStaClass roomStateColours;
    std::optional<SysOption> roomStaClassLast;
    StaleReplyFilter latestRoomsRequest, latestRoomTypesRequest, latestRatesRequest, latestRateRoomTypesRequest,
        latestHouseStatusRequest;
    QTimer chartRequestTimer; // combines several changes of the selection into one request
    PeriodicTask periodicRefresh;
};
