#include "journey.h"

#include "hotel_database.h"

// Replies take four seconds, some are lost, and the user types on.
class BusyHourJourney : public QObject
{
    Q_OBJECT

private Q_SLOTS:
    void slowServerLosesAndDuplicatesNothing()
    {
        Journey journey("busy-hour");
        QVERIFY(journey.logIn("zhou"));
        HotelDatabase hotel(journey.temporaryFolder.filePath("hotel.db"));
        const auto keysToDeposit = journey.findKeysToCompleteCheckIn();
        hotel.run("create table earlier as select id, sta, rmno, dep, charge, pay from master_base");
        const auto lastAccountLineId = hotel.queryValue("select max(id) from account");
        const auto loseReplyToCall = [&](const char *call) {
            journey.sendHotelCommand(QStringLiteral("trouble?kind=cut&call=") + call);
        };
        journey.sendHotelCommand("slow?ms=4000");
        journey.timeoutMs = 180000;
        const auto openStayOfRoom = [&](const QString &room, const QString &expectedText) {
            journey.pressKey("F1");
            journey.type(room + '\n');
            return journey.waitForText(expectedText);
        };

        // Two guests without a reservation are checked in, and the user types without a pause. The replies to the first
        // guest's check-in and deposit are lost.
        loseReplyToCall("saveWalkIn");
        loseReplyToCall("saveAccount");
        struct Guest
        {
            QString nights, room, name, documentNumber, deposit;
        };
        const Guest guests[] = {{"2", "506", "Ann Able", "P1230001", "500"},
                                {"1", "605", "Bo Baker", "P1230002", "450"}};
        for (const auto &guest : guests) {
            journey.pressKey("Ctrl+W");
            journey.type(guest.nights + "\t\tST\t" + guest.room + '\t' + guest.name + "\t\t02\t" +
                         guest.documentNumber + '\t' + keysToDeposit + guest.deposit + "\n\n");
        }
        QVERIFY(journey.waitForText(journey.uiText("deposit_taken").replace("{0}", "450.00")));

        // The second guest's stay is changed to five nights.
        QVERIFY(openStayOfRoom("605", journey.uiText("folio_post")));
        journey.pressKey("Alt+1");
        QVERIFY(journey.focusField(journey.uiText("inlive_days_colon"), "Shift+Tab"));
        journey.pressKey("Alt+1");
        journey.type("5\t");
        journey.takeScreenshot("nights");
        journey.pressKey("Alt+S");
        QVERIFY(journey.click(journey.uiText("okLabel"))); // the price per night stays the same

        // The user presses a wrong key and types a charge, which must be ignored. Then the charge is entered correctly
        // and posted once, although the reply is lost.
        QVERIFY(openStayOfRoom("201", "3000.00 (3)"));
        const QString chargeKeys = "2020\t58\n\n";
        journey.pressKey("Alt+9");
        journey.type(chargeKeys);
        QVERIFY(journey.waitForText(journey.uiText("key_refused").replace("{0}", "Alt+9")));
        journey.takeScreenshot("refused");
        QTest::qWait(1500); // the time in which a user reads the message
        loseReplyToCall("saveAccount");
        journey.pressKey("Alt+E");
        journey.type(chargeKeys);
        QVERIFY(journey.waitForText("103.00 (2)")); // the total includes an earlier charge
        // Two more charges are posted with the button. Enter is pressed once too often between them.
        QVERIFY(journey.click(journey.uiText("folio_post")));
        journey.type("2020\t12\n\n\n2020\t13\n\n");
        QVERIFY(journey.waitForText("128.00 (4)"));

        // The next guest pays and checks out, but the reply is lost. Pressing the key again reports that the check-out
        // is done.
        QVERIFY(openStayOfRoom("210", "523.00"));
        journey.pressKey("Alt+O");
        QVERIFY(journey.waitForText(journey.uiText("settle_owed")));
        loseReplyToCall("checkOut");
        journey.type("\n\n");
        QVERIFY(journey.waitForText(journey.uiText("fault_in_doubt")));
        journey.takeScreenshot("leaving");
        QVERIFY(journey.click(journey.uiText("settle_leave")));
        QVERIFY(journey.waitForText("B8;"));

        const auto queryNewAccountLines = [&](const char *lines, const QVariantList &values = {}) {
            return hotel.queryValue(QStringLiteral("select group_concat(line, '; ') from (%1)").arg(lines), values)
                .toString();
        };
        QCOMPARE(queryNewAccountLines(
                     "select m.rmno || ' ' || a.ta_code || ' ' || (a.charge + a.pay) as line from account a join "
                     "master_base m on m.id = a.accnt where a.id > ? order by a.id",
                     {lastAccountLineId}),
                 "506 9000 500; 605 9000 450; 201 2020 58; 201 2020 12; 201 2020 13; 210 9000 523");
        // No other guest has arrived, left, moved or paid. The numbers are the remaining nights and the balance.
        QCOMPARE(queryNewAccountLines(
                     "select rmno || ' ' || sta || ' ' || cast(julianday(date(dep)) - julianday(date(biz_date)) as "
                     "int) || ' ' || (charge - pay) as line from (select id, sta, rmno, dep, charge, pay from "
                     "master_base except select * from earlier), business_day order by rmno"),
                 "201 I 1 -872; 210 O 0 0; 506 I 2 -500; 605 I 5 -450");
    }
};

QTEST_GUILESS_MAIN(BusyHourJourney)
#include "busy_hour.moc"
