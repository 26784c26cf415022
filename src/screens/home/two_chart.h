#pragma once

#include "base/reply.h"
#include "base/timer.h"
#include "hotel/room/room.h"
#include "local/codes/code_tables.h"
#include "ui/panels/opened.h"

#include <QTimer>

class BarChart;
class ButtonBar;
class DateField;
class DrawPieGraph;
class Grid;
class QStackedWidget;

// The rooms in charts: by state and type, by rate, and the house on a day. It takes no room until there is something to
// show.
class TwoChart : public OCContainer
{
    Q_OBJECT

public:
    TwoChart();

    void opened() override;
    void closed() override;
    void init();

private:
    enum View { Rooms, Rates, House };

    void showView(View view);
    void load();
    void getHousePre();
    void getHouseStatus();
    void getRates();
    void getRoomTypes();
    void getRateTypes();
    void drawRooms();
    void appear();

    QWidget *body;
    QStackedWidget *stack;
    ButtonBar *tab;
    DrawPieGraph *pie, *ratecodecategory;
    BarChart *pand, *ratecodepand;
    Grid *detailView;
    DateField *selDate;

    QVariantList rooms; // by state
    RoomStaClass look;
    std::optional<SysOption> roomStaClassLast;
    Latest latestRooms, latestTypes, latestRates, latestRateTypes, latestHouse;
    QTimer soon; // what is asked for more than once at a time is loaded once
    TickJob reload;
};
