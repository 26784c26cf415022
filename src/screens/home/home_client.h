#pragma once

#include "app/module_area.h"

class MainDataGrid;
class SyncDBUtil;
class SyncNotice;

// Where a day's work starts.
class HomeClient : public HistroyClient
{
    Q_OBJECT

public:
    HomeClient();
    void opened() override;
    void refresh() override;

private:
    void synchronise();
    void synchronised();

    SyncNotice *notice;
    MainDataGrid *mainDataGrid;
    QPointer<SyncDBUtil> sync; // while it runs
};
