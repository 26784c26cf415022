#pragma once

#include "app/window/module_area.h"

class CashInfo;
class MainDataGrid;
class MivoMenuBar;
class SyncDBUtil;
class SyncNotice;
class TwoChart;

// Where a day's work starts.
class HomeClient : public HistroyClient
{
    Q_OBJECT

public:
    HomeClient();
    void opened() override;
    void refresh() override;
    void handleNewBusinessDay() override { refresh(); }

private:
    void synchronise();
    void handleSyncSuccess();

    SyncNotice *syncNotice;
    MivoMenuBar *menu;
    QWidget *dayPanels; // what needs the code tables
    MainDataGrid *mainDataGrid;
    TwoChart *twoChart;
    CashInfo *cashInfo;
    QPointer<SyncDBUtil> sync; // while it runs
    std::shared_ptr<void> typeAheadPause;
};
