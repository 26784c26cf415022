#pragma once

#include "app/window/module_area.h"
#include "hotel/stay/stay_lists.h"

class ActionList;
class IncludeYesterdayArrivalsToggle;
class ListView;
class Tabs;

// The rooms whose folios are shown first when a stay is opened.
enum class FolioRooms { Linked, OnlyThisRoom };

// All stays and reservations, in nine lists. Enter or a double click opens a row.
class DetailDataGridClient : public HistroyClient
{
    Q_OBJECT

public:
    DetailDataGridClient();
    // `data` is the number of a list, from the home screen or a keyboard shortcut.
    void dealWithData(const QVariant &data) override;
    void opened() override;
    void refresh() override;
    void handleNewBusinessDay() override { refresh(); }

private:
    ListView *createStayListView(StayLists::List list);
    // Empties the other lists, and updates the buttons.
    void handleListOpened(int list);
    ListView *currentListView() const;
    void updateYesterdayArrivalsButton();
    void openStayOfRow(const QVariant &row, const QString &step = {}, FolioRooms rooms = FolioRooms::Linked);

    Tabs *stayListTabs;
    ActionList *actionsForSelectedStays;
    IncludeYesterdayArrivalsToggle *lastDayTips; // only visible in the list of today's arrivals
};
