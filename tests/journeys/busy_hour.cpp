#include "journey.h"

#include "store.h"

// An hour in which everybody comes at once: answers take four seconds, some never come, and the hands don't wait. In
// the end the books hold what was meant.
class BusyHourJourney : public QObject
{
    Q_OBJECT

private Q_SLOTS:
    void theBooksHoldWhatWasMeant()
    {
        Journey journey("busy-hour");
        QVERIFY(journey.logIn("zhou"));
        Store hotel(journey.folder.filePath("hotel.db"));
        const auto lastLine = hotel.cell("select max(id) from account");
        const auto trouble = [&](const char *kind, std::initializer_list<const char *> calls) {
            for (const auto *call : calls)
                journey.tellHotel(QStringLiteral("trouble?kind=%1&call=%2").arg(kind, call));
        };
        const auto open = [&](const QString &room, const QString &sign) {
            journey.key("F1");
            journey.type(room + '\n');
            return journey.shows(sign);
        };

        // Two walk in, one typed behind the other. Of the first nobody hears whether he is in, of the second whether
        // she has paid.
        trouble("slow", {"checkDirtyRooms", "checkDirtyRooms"});
        trouble("cut", {"saveWalkIn", "saveAccount"});
        const QStringList guests[] = {{"2", "506", "Ann Able", "P1230001", "500"},
                                      {"1", "605", "Bo Baker", "P1230002", "450"}};
        for (const auto &guest : guests) {
            journey.key("Ctrl+W");
            journey.type(guest[0] + "\t\tST\t" + guest[1] + '\t' + guest[2] + "\t\t02\t" + guest[3] +
                         QString(20, '\t') + guest[4] + "\n\n");
        }
        QVERIFY(journey.shows(journey.text("deposit_taken").replace("{0}", "450.00")));

        // She stays for five nights, not for fifteen.
        QVERIFY(open("605", journey.text("folio_post")));
        journey.key("Alt+1");
        QVERIFY(journey.goTo(journey.text("inlive_days_colon"), "Shift+Tab"));
        journey.key("Alt+1");
        journey.type("5\t");
        journey.picture("nights");
        trouble("slow", {"updateMaster"});
        journey.key("Alt+S");
        QVERIFY(journey.click(journey.text("okLabel"))); // at the same price

        // The thumb slips, and the amount goes nowhere. Then it is charged once, although no answer comes.
        QVERIFY(open("201", "3000.00 (3)"));
        const QString charge = "2020\t58\n\n";
        journey.key("Alt+9");
        journey.type(charge);
        QVERIFY(journey.shows(journey.text("key_refused").replace("{0}", "Alt+9")));
        journey.picture("refused");
        QTest::qWait(1500); // who reads it types nothing
        trouble("slow", {"listAccountByAccnt"});
        trouble("cut", {"saveAccount"});
        journey.key("Alt+E");
        journey.type(charge);

        const auto meant = [&] {
            return hotel.cell("select group_concat(line, '; ') from (select m.rmno || ' ' || a.ta_code || ' ' || "
                              "(a.charge + a.pay) as line from account a join master_base m on m.id = a.accnt where "
                              "a.id > ? order by a.id)",
                              {lastLine});
        };
        QTRY_COMPARE(meant().toString(), "506 9000 500; 605 9000 450; 201 2020 58");
        QTRY_COMPARE(hotel
                         .cell("select group_concat(rmno || ' ' || cast(julianday(date(dep)) - julianday(date(arr)) as "
                               "int), '; ') from (select * from master_base where sta = 'I' and rmno in ('506', '605') "
                               "order by rmno)")
                         .toString(),
                     "506 2; 605 5");
    }
};

QTEST_GUILESS_MAIN(BusyHourJourney)
#include "busy_hour.moc"
