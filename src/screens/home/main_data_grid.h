#pragma once

#include "base/callback.h"
#include "base/timer.h"
#include "hotel/stay/front_desk.h"
#include "ui/panels/oc_container.h"

class IncludeYesterdayArrivalsToggle;
class ListView;
class QBoxLayout;
class QLabel;
class QPushButton;
class QStackedWidget;

// The day's arrivals and departures, in four lists. A tab for each list shows the number of its entries. Enter or a
// double click opens a stay.
class MainDataGrid : public OCContainer
{
    Q_OBJECT

public:
    MainDataGrid();

    void opened() override;
    void closed() override;
    // Loads the current list, and the number of entries of the other lists.
    void init();

private:
    ListView *createDailyList(FrontDesk::DailyList list);
    void addDailyListPage(FrontDesk::DailyList list, QBoxLayout *tabLayout);
    void selectDailyListTab(FrontDesk::DailyList list);
    void updateYesterdayArrivalsButton();

    struct DailyListPage
    {
        QPushButton *tab;
        QLabel *countLabel;
        ListView *listView;
    };
    std::array<DailyListPage, FrontDesk::dailyListCount> pages;
    QStackedWidget *dailyListStack;
    QPushButton *allListsScreenButton;
    IncludeYesterdayArrivalsToggle *lastDayTips; // hides or shows yesterday's guests who haven't arrived
    PeriodicTask periodicRefresh;
    StaleReplyFilter latestCountsRequest;
};
