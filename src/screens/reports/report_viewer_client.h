#pragma once

#include "app/window/module_area.h"
#include "hotel/report/report.h"
#include "ui/report/report_view.h"

class QPushButton;

// Displays, prints and exports a report. The screen is opened with a ReportRequest.
class ReportViewerClient : public HistroyClient
{
    Q_OBJECT

public:
    ReportViewerClient();

    void dealWithData(const QVariant &request) override;
    QVariant returnHistroyData() override { return QVariant::fromValue(displayedRequest); }
    void opened() override;

private:
    void printReport(ReportView::PagesToPrint pages);
    void openFormatMenu();
    void exportAs(const QString &format, const QString &suffix);

    ReportRequest displayedRequest;
    QPushButton *exportBtn;
    ReportView *reportView;
};
