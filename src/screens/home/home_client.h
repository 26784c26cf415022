#pragma once

#include "app/window/module_area.h"

class CashInfo;
class MainDataGrid;
class MivoMenuBar;
class SyncDBUtil;
class CodeTableDownloadNotice;
class TwoChart;

// The first screen after the login.
class HomeClient : public HistroyClient
{
    Q_OBJECT

public:
    HomeClient();
    void opened() override;
    void refresh() override;
    void handleNewBusinessDay() override { refresh(); }

private:
    void downloadCodeTables();
    void pauseInputUntilDownloadEnds();
    void offerToRestartSlowDownload();
    void handleCodeTablesDownloaded();

    CodeTableDownloadNotice *downloadNotice;
    MivoMenuBar *menu;
    QWidget *panelsNeedingCodeTables;
    MainDataGrid *mainDataGrid;
    TwoChart *roomCharts;
    CashInfo *cashInfo;
    QPointer<SyncDBUtil> codeTableDownload; // downloads the code tables; null if no download is running
    std::shared_ptr<void> inputPauseToken;  // key presses are queued while it exists
};
