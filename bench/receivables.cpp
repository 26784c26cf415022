// Measures how long an account with 20,000 entries takes to open after the server's reply. The entries are added to the
// account 806 of the practice hotel.
#include "benchmark_window.h"

#include "hotel/receivable/receivable_account.h"
#include "hotel/receivable/receivable_entry.h"
#include "hotel/receivable/receivable_service.h"
#include "screens/cashier/receivables/ar_account_client.h"

#include <QTest>

// Times two stages apart: the request that returns the open entries, and the screen that shows
// them. The entries of the first stage are kept and handed to the screen directly, so no request
// runs inside the second measurement.
int main(int argc, char **argv)
{
    // Qt chooses its platform plugin when the application object is created, so this has to come
    // before the window below.
    qputenv("QT_QPA_PLATFORM", "offscreen");
    BenchmarkWindow desk(argc, argv);
    // Audited entries that were transferred from the bills of guests.
    desk.hotel->database.runAll(
        "with recursive n(i) as (select 1 union all select i + 1 from n where i < 20000) "
        "insert into ar_account(accnt, number, modu_code, biz_date, gen_date, create_datetime, ta_code, ta_descript, "
        "                       ta_descript_en, charge, guest_name, rmno, create_user, audit_tag) "
        "select '806', i, '02', datetime(b.biz_date, -i % 300 || ' days'), b.biz_date, b.biz_date, '3900', "
        "    '客账转入', 'From a Folio', '500.00', '宾客' || i, 200 + i % 700, 'CHEN', '1' "
        "from n, business_day b");
    ArAccountDto account;
    runUntilDone([&](auto done) {
        ArAccountFacade::findArByArid("806", ArAccountFacade::noLink,
                                      {&desk.owner, [&account, done](const QList<ArAccountDto> &found) {
                                           // The account has to exist, because first() needs a
                                           // list that isn't empty. The callback copies done,
                                           // which is a parameter of the enclosing lambda and is
                                           // gone once that returns.
                                           account = found.first();
                                           done();
                                       }});
    });
    constexpr bool onlyOpenEntries = true;
    QList<ArAccount> entries;
    printDuration("the hotel's answer", measureMilliseconds([&](auto done) {
                      ArAccountFacade::findArAccountByAccntEffective(
                          "806", onlyOpenEntries, {&desk.owner, [&entries, done](const QList<ArAccount> &found) {
                                                       entries = found;
                                                       done();
                                                   }});
                  }));
    Views::openClient(StaticConst::CLIENT_ARACCOUNT, QVariant::fromValue(account));
    auto *screen = desk.view->findChild<ArAccountClient *>();
    QTest::qWait(4000); // excludes the screen's own requests
    desk.view->grab();
    for (const char *time : {"first", "second", "third"}) {
        // Runs outside the measurement, so each round starts from an empty list and only the
        // filling is counted.
        screen->showOpenEntries({}); // empties the list
        printDuration(QByteArray("20000 entries shown, " + QByteArray(time) + " time"),
                      measureMilliseconds([&](auto done) {
                          screen->showOpenEntries(entries);
                          // grab() renders the view at once, which puts the painting inside the
                          // measured time.
                          desk.view->grab();
                          done();
                      }));
    }
}
