#pragma once

#include "hotel/audit/report_rebuild.h"
#include "ui/grids/record_model.h"
#include "ui/panels/dialog.h"

class Grid;
class QLabel;
class QProgressBar;

// Creates a column that shows when a process has started. For unfinished processes, the column is empty, because the
// server still returns their time from the previous night.
GridColumn createProcessStartTimeColumn();

// Generates the reports of a night audit again, and shows the progress. Closing the window stops the generation.
class NightAuditReBuildReportFlowProcessWnd : public AbstractWnd
{
    Q_OBJECT

public:
    // Opens the window. Returns null if it can't be opened, for example because the reports are already being
    // generated. If the server has no reports to generate and `chooseFlag` is true, lets the user select some.
    static Popup *open(bool chooseFlag);

    void opened() override;

private:
    explicit NightAuditReBuildReportFlowProcessWnd(bool chooseFlag);
    void handleCloseRequest() override; // also leaves the screen below the window, and opens the home screen
    void showRebuildProgress();
    void handleRebuildResult(ReportRebuild::Result result, const QDateTime &finishedAt, const Fault &fault);

    const bool chooseFlag; // see open()
    ReportRebuild *const rebuild;
    Grid *const dg;
    QLabel *const progressBarLabel;
    QProgressBar *const progressBar;
};
