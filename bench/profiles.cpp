// Searches 200,000 guests for the first letters of a name. Measures how long the first and the second page of results
// take.
#include "benchmark_window.h"

#include "ui/lists/list_search_bar.h"
#include "ui/lists/list_view.h"

#include <QPushButton>
#include <QSignalSpy>
#include <QTest>

int main(int argc, char **argv)
{
    qputenv("QT_QPA_PLATFORM", "offscreen");
    BenchmarkWindow desk(argc, argv);
    // Creates guests with the ids 100001 to 300000 in the practice hotel, which has the id 9. Their names are short,
    // such as "Tom", and end with the id. The practice hotel replaces the names of codes, such as ACTIVE, in its SQL.
    desk.hotel->database.runAll(
        "with recursive n(i) as (select 100001 union all select i + 1 from n where i < 300000) "
        "insert into guest_base(id, hotel_id, name, id_no) "
        "select i, 9, "
        "    substr('ABCDEFGHIJKLMNOPQRSTUVWXYZ', i % 26 + 1, 1) || substr('aeiou', i / 26 % 5 + 1, 1) || "
        "        substr('lmnrst', i / 130 % 6 + 1, 1) || ' ' || i, "
        "    'B' || i "
        "from n;"
        "insert into guest_link_base(id, mobile) select id, '138' || id from guest_base where id > 100000;"
        "insert into guest_type(guest_id, hotel_id, sys_cat, sta) "
        "select id, 9, 'N', ACTIVE from guest_base where id > 100000");
    const auto measureSearch = [](ListView *list, const std::function<void()> &search) {
        QSignalSpy shown(list, &ListView::displayedRowsChanged);
        QElapsedTimer timer;
        timer.start();
        search();
        while (shown.isEmpty())
            QCoreApplication::processEvents(QEventLoop::AllEvents, 1);
        return timer.nsecsElapsed() / 1e6;
    };
    Views::openClient(StaticConst::CLIENT_GUEST);
    QTest::qWait(2000); // excludes the screen's own requests
    auto *list = desk.view->findChild<MiddleContent *>()->currentClient()->findChild<ListView *>();
    for (const char *text : {"Tom", "Ras", "Lin"}) {
        constexpr auto guestNameField = "b.name like ?%"; // the fields are named after their conditions
        list->searchBar->fields->set(guestNameField, QString(text));
        printDuration(QByteArray("search for ") + text, measureSearch(list, [&] { list->search(); }));
        desk.view->grab();
        for (auto *page : list->findChildren<QPushButton *>())
            if (page->text() == "2")
                printDuration("next page", measureSearch(list, [&] { page->click(); }));
        desk.view->grab();
    }
}
