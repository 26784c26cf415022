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
    request.hotelId = 9;
    Views::openClient(StaticConst::CLIENT_REPORT_VIEWER);
    auto *pages = desk.view->findChild<ReportView *>();
    // The practice hotel runs in the same process, so its time to lay out the report is included.
    const auto arrives = [&](const std::function<void()> &press) {
        return milliseconds([&](auto done) {
            QObject::connect(pages, &ReportView::pagesLoaded, &desk.owner, done, Qt::SingleShotConnection);
            press();
        });
    };
    Views::openClient(StaticConst::CLIENT_HOME);
    show("first page, with the hotel's work",
         arrives([&] { Views::openClient(StaticConst::CLIENT_REPORT_VIEWER, QVariant::fromValue(request)); }));
    const auto press = [&](int button) { pages->findChildren<QPushButton *>()[button]->click(); };
    show("next page, which is here", milliseconds([&] {
             press(2);
             desk.view->grab();
         }));
    show("last page, which is fetched", arrives([&] { press(3); }));
}
