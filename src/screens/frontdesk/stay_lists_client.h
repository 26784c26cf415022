#pragma once

#include "app/window/module_area.h"
#include "hotel/stay/stay_lists.h"

class ActionList;
class ButtonBar;
class LastDayTips;
class ListView;
class QStackedWidget;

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

private:
    ListView *makeList(StayLists::List list);
    ListView *current();
    void show(int list);
    void showLastDay();
    void open(const QVariant &row, const QString &step = {}, bool thisRoom = false);

    std::array<ListView *, StayLists::listCount> lists{};
    ButtonBar *tabs;
    QStackedWidget *stack;
    ActionList *actions;
    LastDayTips *lastDayTips;
};
