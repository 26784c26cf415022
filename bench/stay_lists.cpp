// Measures how long a list of five thousand stays takes to show its first page after the reply, and to be sorted.
#include "benchmark_window.h"

#include "hotel/stay/stay_lists.h"
#include "hotel/stay/stay_service.h"
#include "screens/stay/lists/stay_lists_client.h"
#include "ui/lists/list_view.h"

int main(int argc, char **argv)
{
    qputenv("QT_QPA_PLATFORM", "offscreen");
    BenchmarkWindow desk(argc, argv);
    // Copies the stays of five guests until there are five thousand, in a temporary table. The practice hotel replaces
    // the names of codes, such as IN_HOUSE, in its SQL.
    desk.hotel->database.runAll(
        "create temp table many as "
        "with recursive n(i) as (select 1 union all select i + 1 from n where i < 5000) "
        "select m.*, n.i "
        "from n "
        "join master_base m on m.id = (select min(id) from master_base where sta = IN_HOUSE) + n.i % 5;"
        "update many set id = 100000 + i, master_id = 100000 + i, rmno = 1000 + i, rsv_id = 0, sta = IN_HOUSE, "
        "    real_rate = i % 700;"
        "alter table many drop column i; insert into master_base select * from many;"
        "insert into master_guest(id, name) select id, 'Guest ' || (id * 7919 % 5000) from many;");
    Views::openClient(StaticConst::CLIENT_MASTER_INFO, int(FrontDesk::Departed)); // the rows are replaced below
    auto *screen = desk.view->findChild<DetailDataGridClient *>();
    auto *list = screen->findChild<ListView *>(); // the screen has several, and shows one of them
    for (auto *view : screen->findChildren<ListView *>())
        if (view->isVisible())
            list = view;
    Container answer;
    constexpr int firstPage = 1, unlimitedPageSize = 0;
    runUntilDone([&](auto done) {
        FMasterFacadeService::listReserve1({}, firstPage, unlimitedPageSize,
                                           StayLists::serverListNumber(StayLists::InHouse), {},
                                           {&desk.owner, [&answer, done](const Container &rows) {
                                                answer = rows;
                                                done();
                                            }});
    });
    printf("%d stays\n", int(answer.results.size()));
    for (const char *time : {"first", "second", "third"})
        printDuration(QByteArray("shown, " + QByteArray(time) + " time"), measureMilliseconds([&](auto done) {
                          list->grid->setRows(StayLists::sortByStatus(answer.results));
                          StayLists::totalBalance(StayLists::InHouse, list->grid->rows());
                          desk.view->grab();
                          done();
                      }));
    for (int column = 0; column < list->grid->model()->columnCount(); ++column)
        printDuration("sorted by " + list->grid->model()->headerData(column, Qt::Horizontal).toString().toUtf8(),
                      measureMilliseconds([&](auto done) {
                          list->grid->sortByColumn(column, Qt::AscendingOrder);
                          desk.view->grab();
                          done();
                      }));
}
