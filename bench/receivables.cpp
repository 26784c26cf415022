// How long an account with 20,000 entries takes to open, beside the time of the hotel's answer alone.
#include "desk.h"

#include "hotel/receivable/receivable_account.h"
#include "hotel/receivable/receivable_entry.h"
#include "hotel/receivable/receivable_service.h"
#include "ui/grids/grid.h"

int main(int argc, char **argv)
{
    qputenv("QT_QPA_PLATFORM", "offscreen");
    Desk desk(argc, argv);
    desk.hotel->store.runAll(
        "with recursive n(i) as (select 1 union all select i + 1 from n where i < 20000) insert into ar_account(accnt, "
        "number, modu_code, biz_date, gen_date, create_datetime, ta_code, ta_descript, ta_descript_en, charge, "
        "guest_name, rmno, create_user, audit_tag) select '806', i, '02', datetime(b.biz_date, -i % 300 || ' days'), "
        "b.biz_date, b.biz_date, '3900', '客账转入', 'From a Folio', '500.00', '宾客' || i, 200 + i % 700, 'CHEN', '1' "
        "from n, business_day b");
    ArAccountDto account;
    milliseconds([&](auto done) {
        ArAccountFacade::findArByArid("806", "0", {&desk.owner, [&account, done](const QList<ArAccountDto> &found) {
                                                       account = found.first();
                                                       done();
                                                   }});
    });
    for (const char *time : {"first", "second", "third"}) {
        const double answer = milliseconds([&](auto done) {
            ArAccountFacade::findArAccountByAccntEffective({}, "806", true,
                                                           {&desk.owner, [done](const QList<ArAccount> &) { done(); }});
        });
        QTimer filled;
        const double whole = milliseconds([&](auto done) {
            Views::openClient(StaticConst::CLIENT_ARACCOUNT, QVariant::fromValue(account));
            QObject::connect(&filled, &QTimer::timeout, &desk.owner, [&, done] {
                for (const auto *grid : desk.view->findChildren<Grid *>())
                    if (grid->isVisible() && grid->model()->rowCount() == 20000) {
                        filled.stop();
                        desk.view->grab();
                        return done();
                    }
            });
            filled.start(1);
        });
        show(QByteArray("the hotel's answer, " + QByteArray(time) + " time"), answer);
        show("the account, after it", whole - answer);
        Views::openClient(StaticConst::CLIENT_HOME);
    }
}
