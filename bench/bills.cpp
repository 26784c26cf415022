// Measures how long a bill takes to show its first page after the reply, and to turn a page.
#include "stopwatch.h"

#include "ui/report/report_view.h"
#include "ui/theme/theme.h"

#include <QApplication>
#include <QPushButton>

// Builds a report in memory, turns it into XML and gives this to a report view as the immediate
// answer to its page request. Then clicks to the next page. Each timed part ends with a grab,
// which renders the view at once, so drawing is included.
int main(int argc, char **argv)
{
    qputenv("QT_QPA_PLATFORM", "offscreen");
    QApplication app(argc, argv);
    Theme::apply(app);
    ReportDocument report;
    report.pageCount = 10;
    for (int page = 0; page < report.pageCount; ++page)
        for (int i = 0; i < 250; ++i) { // 50 lines with five texts each
            ReportPageItem item;
            // The last text, i = 249, lands at x = 45 + 4 * 100 = 445 and y = 40 + 49 * 15 = 775.
            item.x = 45 + i % 5 * 100;
            item.y = 40 + i / 5 * 15;
            item.width = 95;
            item.height = 15;
            item.content = QStringLiteral("房费 Room %1").arg(i);
            report.pages[page] += item;
        }
    const auto xml = report.toXml();
    ReportView view;
    view.resize(1024, 700);
    view.grab();
    printDuration("first page of ten", measureMilliseconds([&] {
                      // Answers with all ten pages, whatever range is asked for.
                      view.open([&](const ReportDocument::PageRange &, const ReportView::PagesXmlCallback &answer) {
                          answer(xml);
                      });
                      view.grab();
                  }));
    constexpr int nextPageButton = 2;
    // Relies on the order of the view's buttons: a button added before this one shifts the index.
    auto *next = view.findChildren<QPushButton *>()[nextPageButton];
    printDuration("next page", measureMilliseconds([&] {
                      next->click();
                      view.grab();
                  }));
}
