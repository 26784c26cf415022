// Measures how long a report of five hundred pages takes from the key press to its first page, and to the pages after
// it.
#include "benchmark_window.h"

#include "hotel/report/report.h"
#include "ui/report/report_view.h"

#include <QPushButton>
#include <QTest>

int main(int argc, char **argv)
{
    qputenv("QT_QPA_PLATFORM", "offscreen");
    BenchmarkWindow desk(argc, argv);
    ReportRequest request;
    request.reportCode = "NIGHTS";
    request.hotelId = 9;                                  // the practice hotel
    Views::openClient(StaticConst::CLIENT_REPORT_VIEWER); // creates the screen, which isn't measured
    auto *pages = desk.view->findChild<ReportView *>();
    // The practice hotel runs in the same process, so its time to lay out the report is included.
    const auto measurePageLoad = [&](const std::function<void()> &requestPage) {
        return measureMilliseconds([&](auto done) {
            QObject::connect(pages, &ReportView::pageRangeLoaded, &desk.owner, done, Qt::SingleShotConnection);
            requestPage();
        });
    };
    Views::openClient(StaticConst::CLIENT_HOME);
    printDuration("first page, with the hotel's work", measurePageLoad([&] {
                      Views::openClient(StaticConst::CLIENT_REPORT_VIEWER, QVariant::fromValue(request));
                  }));
    constexpr int nextPageButton = 2, lastPageButton = 3;
    const auto clickButton = [&](int button) { pages->findChildren<QPushButton *>()[button]->click(); };
    printDuration("next page, which is here", measureMilliseconds([&] {
                      clickButton(nextPageButton);
                      desk.view->grab();
                  }));
    printDuration("last page, which is fetched", measurePageLoad([&] { clickButton(lastPageButton); }));
}
