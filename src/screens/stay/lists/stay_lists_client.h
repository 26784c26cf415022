#pragma once

#include "app/window/module_area.h"
#include "hotel/stay/stay_lists.h"

class ActionList;
class LastDayTips;
class ListView;
class Tabs;

// All stays and reservations, on nine lists. Enter or a double click opens one; the buttons act on what is selected.
class DetailDataGridClient : public HistroyClient
{
    Q_OBJECT

public:
    DetailDataGridClient();
    // The number of a list of the home screen, or that of a short key.
    void dealWithData(const QVariant &data) override;
    void opened() override;
    void refresh() override;
    void handleNewBusinessDay() override { refresh(); }

private:
    ListView *makeList(StayLists::List list);
    ListView *current() const;
    void showLastDay();
    void open(const QVariant &row, const QString &step = {}, bool thisRoom = false);

    Tabs *tabs;
    ActionList *actions;
    LastDayTips *lastDayTips;
};
