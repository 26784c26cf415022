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
        const auto theRest = journey.wayToCheckIn();
        hotel.run("create table earlier as select id, sta, rmno, dep, charge, pay from master_base");
        const auto lastLine = hotel.cell("select max(id) from account");
        const auto lose = [&](const char *call) { journey.tellHotel(QStringLiteral("trouble?kind=cut&call=") + call); };
        journey.tellHotel("slow?ms=4000");
        journey.patience = 180000;
        const auto open = [&](const QString &room, const QString &sign) {
            journey.key("F1");
            journey.type(room + '\n');
            return journey.shows(sign);
        };

        // Two walk in, one typed behind the other. Of the first nobody hears whether she is in, and whether she has
        // paid.
        lose("saveWalkIn");
        lose("saveAccount");
        const QStringList guests[] = {{"2", "506", "Ann Able", "P1230001", "500"},
                                      {"1", "605", "Bo Baker", "P1230002", "450"}};
        for (const auto &guest : guests) {
            journey.key("Ctrl+W");
            journey.type(guest[0] + "\t\tST\t" + guest[1] + '\t' + guest[2] + "\t\t02\t" + guest[3] + '\t' + theRest +
                         guest[4] + "\n\n");
        }
        QVERIFY(journey.shows(journey.text("deposit_taken").replace("{0}", "450.00")));

        // She stays for five nights, not for fifteen.
        QVERIFY(open("605", journey.text("folio_post")));
        journey.key("Alt+1");
        QVERIFY(journey.goTo(journey.text("inlive_days_colon"), "Shift+Tab"));
        journey.key("Alt+1");
        journey.type("5\t");
        journey.picture("nights");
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
        lose("saveAccount");
        journey.key("Alt+E");
        journey.type(charge);
        QVERIFY(journey.shows("103.00 (2)")); // beside an earlier one

        // The next one pays and leaves, though nobody hears of it; who presses once more hears that it is done.
        QVERIFY(open("210", "523.00"));
        journey.key("Alt+O");
        QVERIFY(journey.shows(journey.text("settle_owed")));
        lose("checkOut");
        journey.type("\n\n");
        QVERIFY(journey.shows(journey.text("fault_in_doubt")));
        journey.picture("leaving");
        QVERIFY(journey.click(journey.text("settle_leave")));
        QVERIFY(journey.shows("B8;"));

        const auto all = [&](const char *lines, const QVariantList &values = {}) {
            return hotel.cell(QStringLiteral("select group_concat(line, '; ') from (%1)").arg(lines), values)
                .toString();
        };
        QCOMPARE(all("select m.rmno || ' ' || a.ta_code || ' ' || (a.charge + a.pay) as line from account a join "
                     "master_base m on m.id = a.accnt where a.id > ? order by a.id",
                     {lastLine}),
                 "506 9000 500; 605 9000 450; 201 2020 58; 210 9000 523");
        // Nobody else has come, gone, moved or paid.
        QCOMPARE(all("select rmno || ' ' || sta || ' ' || cast(julianday(date(dep)) - julianday(date(biz_date)) as "
                     "int) || ' ' || (charge - pay) as line from (select id, sta, rmno, dep, charge, pay from "
                     "master_base except select * from earlier), business_day order by rmno"),
                 "201 I 1 -897; 210 O 0 0; 506 I 2 -500; 605 I 5 -450");
    }
};

QTEST_GUILESS_MAIN(BusyHourJourney)
#include "busy_hour.moc"
