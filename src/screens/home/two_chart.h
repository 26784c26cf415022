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
    void init(); // called whenever the home screen is opened or refreshed

private:
    enum View { RoomsByStatus, RoomsByRate, HouseStatus };

    void fetchRoomStateColours(const QString &colourSet);
    void showView(View view);
    void scheduleChartRequest();
    void fetchDisplayedView();
    void getHousePre();    // fetches the charts of the rooms by status
    void getHouseStatus(); // fetches the table with the house status
    void fetchRateCategoryChart();
    void fetchRoomTypeChartForStatus();
    void fetchRoomTypeChartForRateCategory();
    void showRoomStatusChart();
    void showBody();

    QWidget *body;
    QStackedWidget *viewStack;
    SingleChoiceButtonBar *tab;
    DrawPieGraph *pie, *ratecodecategory; // the rooms by status and by rate category
    BarChart *pand, *ratecodepand;        // the room types of the slice that is selected in each pie chart
    Grid *detailView;                     // the house status
    DateField *selDate;                   // the day of the house status

    QVariantList roomStatusCounts; // the number of rooms of each status
    RoomStaClass roomStateColours;
    std::optional<SysOption> roomStaClassLast; // the option for which the colours were fetched
    StaleReplyFilter latestRoomsRequest, latestRoomTypesRequest, latestRatesRequest, latestRateRoomTypesRequest,
        latestHouseStatusRequest;
    QTimer chartRequestTimer; // combines several changes of the selection into one request
    PeriodicTask periodicRefresh;
};
