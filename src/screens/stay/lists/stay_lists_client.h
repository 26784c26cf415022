#pragma once

#include "app/window/module_area.h"
#include "hotel/stay/stay_lists.h"

class ActionList;
class IncludeYesterdayArrivalsToggle;
class ListView;
class Tabs;

// The rooms whose folios are shown first when a stay is opened.
enum class FolioRooms { Linked, OnlyThisRoom };

// The screen ("client") with all stays and reservations, in nine lists. Enter or a double click opens a row.
class DetailDataGridClient : public HistroyClient
{
    Q_OBJECT

public:
    DetailDataGridClient();
    // Opens a list. `data` is its number, from the home screen or a keyboard shortcut.
    void dealWithData(const QVariant &data) override;
    void opened() override;
    void refresh() override;
    void handleNewBusinessDay() override { refresh(); }

private:
    ListView *createStayListView(StayLists::List list);
    // Empties the other lists, which are loaded again when they are opened. Also updates the buttons.
    void handleListOpened(int list);
    ListView *currentListView() const;
    void updateYesterdayArrivalsButton();
    // Hides the guests who were expected yesterday, unless the user wants to see them.
    QVariantList filterAndSortTodaysArrivals(const QVariantList &rows) const;
    void openStayOfRow(const QVariant &row, const QString &step = {}, FolioRooms rooms = FolioRooms::Linked);

    Tabs *stayListTabs;
    ActionList *actionsForSelectedStays;
    // The button that hides the guests who were expected yesterday, the "last day". Only visible in the list of today's
    // arrivals.
    IncludeYesterdayArrivalsToggle *lastDayTips;
};
