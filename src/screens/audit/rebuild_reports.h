#pragma once

#include "hotel/audit/report_rebuild.h"
#include "ui/grids/record_model.h"
#include "ui/panels/dialog.h"

class Grid;
class QLabel;
class QProgressBar;

// When a process of the night began. One that isn't done has last night's time.
GridColumn startTimeColumn();

// Makes a night's reports again while the user looks on. Closing it ends that.
class NightAuditReBuildReportFlowProcessWnd : public AbstractWnd
{
    Q_OBJECT

public:
    // None while another one is at it. Where no report is due, the user may choose some.
    static Popup *open(bool chooseFlag);

    void opened() override;

private:
    explicit NightAuditReBuildReportFlowProcessWnd(bool chooseFlag);
    void closeRequested() override;
    void showProgress();
    void handleResult(ReportRebuild::Result end, const QDateTime &at, const Fault &fault);

    const bool chooseFlag;
    ReportRebuild *const rebuild;
    Grid *const dg;
    QLabel *const progressBarLabel;
    QProgressBar *const progressBar;
};
