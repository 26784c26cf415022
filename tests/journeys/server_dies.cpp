#include "journey.h"

#include "hotel_database.h"

// The server stops at each step of a check-in. The user can continue, and nothing is created twice.
class ServerDiesJourney : public QObject
{
    Q_OBJECT

    const QString unreachableServerText = "The hotel's server can't be reached. Check the network and try again.";

    // Restarts the hotel's server, which loses all sessions. Then presses `nextKey`, which sends a request. The server
    // refuses it, so the program asks for the password.
    bool restartHotelAndLogIn(Journey &journey, const QString &nextKey, const QString &failure = {})
    {
        journey.startHotel();
        if (!failure.isEmpty())
            journey.sendHotelCommand(failure);
        journey.pressKey(nextKey);
        if (!journey.waitForPasswordPrompt())
            return false;
        journey.type("mivo\n");
        return journey.waitForTextGone("Enter your password to unlock.");
    }

private Q_SLOTS:
    void checkInSurvivesServerOutage()
    {
        Journey journey("dying-server");
        QVERIFY(journey.logIn("lin"));
        journey.pressKey("Ctrl+W");
        QVERIFY(journey.focusField("Nights"));
        journey.type("2\t");
        QVERIFY(journey.focusField("Room type"));
        QVERIFY(journey.waitForText("Sellable"));

        // The server is down during the search for a room.
        journey.stopHotel();
        journey.type("ST\t");
        QVERIFY(journey.waitForText(unreachableServerText));
        journey.takeScreenshot("room");
        // The server doesn't return the price of the night.
        const QString noPrice = "trouble?call=findRateCodeDetailByCodeRmtypeDate&kind=stall&times=9";
        QVERIFY(restartHotelAndLogIn(journey, "Down", noPrice));
        QVERIFY(journey.focusField("Room no."));
        journey.pressKey("Down");
        QVERIFY(journey.waitForText("Std Twin"));
        journey.pressKey("Down");
        journey.type("\n");

        // The server is down during the search for the guest.
        QVERIFY(journey.focusField("Name"));
        journey.stopHotel();
        journey.type("Nora O'Neil\t");
        QVERIFY(journey.focusField("ID type"));
        journey.type("02\tP7001234\t");
        QVERIFY(journey.focusField("Nationality"));
        journey.type("GB\t");
        QVERIFY(journey.waitForText("P7001234"));
        journey.takeScreenshot("guest");

        // The price is unknown, so the check-in is rejected.
        QVERIFY(journey.click("3. Market and sales"));
        const auto isRefusalVisible = [&] { return journey.visibleTexts().contains("Enter a valid rate."); };
        const auto isCheckInRefused = [&] {
            journey.pressKey("Alt+S");                      // saving waits while the price is being requested
            return QTest::qWaitFor(isRefusalVisible, 3000); // a slow computer needs time to show it
        };
        QVERIFY(QTest::qWaitFor(isCheckInRefused, 60000));
        journey.takeScreenshot("rate");
        journey.pressKey("Alt+2");
        QVERIFY(restartHotelAndLogIn(journey, "Alt+3"));
        journey.pressKey("Alt+2");
        journey.pressKey("Alt+3");
        QVERIFY(journey.waitForText("388.00"));

        // The guest is checked in, but the reply is lost.
        journey.sendHotelCommand("trouble?call=saveWalkIn&kind=cut");
        QVERIFY(journey.focusField("Commission code"));
        journey.pressKey("Tab");
        QVERIFY(journey.waitForText("Take deposit"));
        QVERIFY(journey.focusField("Amount"));
        QTest::qWait(1500); // requests that follow a check-in need some time

        journey.stopHotel();
        journey.type("500\n\n");
        QVERIFY(journey.waitForText("OK"));
        journey.takeScreenshot("deposit");
        journey.pressKey("Return");
        QVERIFY(restartHotelAndLogIn(journey, "Return"));
        QVERIFY(journey.click("Take deposit"));
        QVERIFY(journey.waitForText("Deposit of 500.00 taken"));

        journey.stopHotel();
        journey.pressKey("Alt+6");
        QVERIFY(restartHotelAndLogIn(journey, "F5"));
        journey.pressKey("F5");
        QVERIFY(journey.waitForText("500.00 (1)"));
        journey.takeScreenshot("folio");
    }

    // The replies are lost, and the program can't query the results either.
    void unverifiablePaymentIsNotRepeated()
    {
        Journey journey("unheard");
        HotelDatabase hotel(journey.temporaryFolder.filePath("hotel.db"));
        journey.setHotelOption("reserve/resrveSimple", "T");
        QVERIFY(journey.logIn("lin"));
        journey.pressKey("Ctrl+W");
        QVERIFY(journey.fillOnePageForm());
        for (const auto *trouble : {"saveWalkIn&kind=cut", "findMasterBaseInHotel&kind=cut&times=2",
                                    "saveAccount&kind=cut", "listAccountByAccnt&kind=fail"})
            journey.sendHotelCommand(QStringLiteral("trouble?call=") + trouble);
        journey.pressKey("Alt+S");
        QVERIFY(journey.answerNotice("Check again"));
        // The guest is checked in, and the uncertain deposit doesn't block the next guest.
        QVERIFY(journey.waitForText(
            "506 Ann Able: The payment of 500.00 (Cash): The connection was lost, but it may still have gone through. "
            "Check before you try again."));
        journey.takeScreenshot("deposit");
        QVERIFY(journey.answerNotice("Check again"));
        QVERIFY(journey.waitForTextGone("Check again"));
        QCOMPARE(
            hotel.queryValue("select group_concat(m.create_user || ' ' || a.pay) from master_base m join account a on "
                             "a.accnt = m.id where m.rmno = '506' and m.sta = 'I'"),
            "LIN 500");
    }

    void checkInSurvivesProgramCrash()
    {
        Journey journey("dying-program");
        QVERIFY(journey.logIn("lin"));
        journey.sendHotelCommand("trouble?call=saveWalkIn&kind=stall");
        journey.pressKey("Ctrl+W");
        journey.type("2\t\tST\t506\tAnn Able\t\t02\tP1230001\t\t\tGB\t");
        QVERIFY(journey.focusField(journey.uiText("commission_code_colon")));
        journey.pressKey("Tab");
        HotelDatabase hotel(journey.temporaryFolder.filePath("hotel.db"));
        const auto countStays = [&] {
            return hotel.queryValue("select count(*) from master_guest where name = 'Ann Able'").toInt();
        };
        QTRY_COMPARE(countStays(), 1);
        journey.restart();
        QVERIFY(journey.logIn("lin"));
        QTRY_COMPARE(hotel
                         .queryValue("select count(*) from police_report p join master_guest g on g.id = "
                                     "p.accnt where g.name = 'Ann Able'")
                         .toInt(),
                     1);
        journey.pressKey("F8");
        QVERIFY(journey.waitForText(journey.uiText("tray_empty"))); // the guest isn't offered for another check-in
    }

    // Only the one-page form knew the deposit.
    void depositNotTakenIsReportedAfterProgramCrash()
    {
        Journey journey("dying-form");
        journey.setHotelOption("reserve/resrveSimple", "T");
        QVERIFY(journey.logIn("lin"));
        journey.sendHotelCommand("trouble?call=saveWalkIn&kind=stall");
        journey.pressKey("Ctrl+W");
        QVERIFY(journey.fillOnePageForm());
        journey.pressKey("Alt+S");
        HotelDatabase hotel(journey.temporaryFolder.filePath("hotel.db"));
        QTRY_COMPARE(hotel.queryValue("select count(*) from master_guest where name = 'Ann Able'").toInt(), 1);
        journey.restart();
        QVERIFY(journey.logIn("lin"));
        QVERIFY(journey.waitForText("506 Ann Able\nThe amount you entered, 500.00, hasn't been taken yet."));
    }

    // The program is killed before it can report a change to the police. The report is sent after the next login.
    void policeReportSurvivesProgramCrash()
    {
        Journey journey("dying-reports");
        journey.setHotelOption("interface/send_to_police", "T");
        HotelDatabase hotel(journey.temporaryFolder.filePath("hotel.db"));
        const auto reportedGuests = [&](const char *reason) {
            return hotel.queryValue("select group_concat(distinct accnt) from police_report where bizpoint = ?",
                                    {reason});
        };
        const auto savedGuestField = [&](const char *name, const char *column) {
            return hotel
                .queryValue(
                    QString("select %1 from master_base m join master_guest g on g.id = m.id where g.name = ? and "
                            "m.rmno = '306'")
                        .arg(column),
                    {name})
                .toString();
        };
        const auto openStay = [&] {
            if (!journey.waitForSearchResult("306"))
                return false;
            journey.pressKey("Return");
            const bool isFormOpen = journey.waitForText("2. Guest");
            journey.pressKey("Alt+2");
            return isFormOpen;
        };
        const auto enterDocument = [&](const QString &number) {
            if (!journey.focusField("ID type"))
                return false;
            journey.type("02\t");
            const bool isFieldFound = journey.focusField("ID no.");
            journey.type(number + '\t');
            return isFieldFound;
        };

        // A guest with a reservation arrives.
        QVERIFY(journey.logIn("lin"));
        QVERIFY(journey.click(journey.uiText("home_all_lists")));
        QVERIFY(journey.click("黄子轩"));
        journey.sendHotelCommand("trouble?call=checkIn&kind=stall");
        journey.pressKey("Alt+I");
        QVERIFY(journey.click("Yes"));
        QTRY_COMPARE(savedGuestField("黄子轩", "sta"), "I");
        journey.restart();
        QVERIFY(journey.logIn("lin"));
        QTRY_COMPARE(reportedGuests("CHECKIN").toString(), savedGuestField("黄子轩", "m.id"));

        // The guest shows another document.
        QVERIFY(openStay());
        QVERIFY(enterDocument("P7770001"));
        journey.sendHotelCommand("trouble?call=updateMaster&kind=stall");
        journey.pressKey("Alt+S");
        QTRY_COMPARE(savedGuestField("黄子轩", "id_no"), "P7770001");
        journey.restart();
        QVERIFY(journey.logIn("lin"));
        QTRY_COMPARE(reportedGuests("GUESTCHGIN").toString(), savedGuestField("黄子轩", "m.id"));

        // A second guest is added and removed again.
        QVERIFY(openStay());
        journey.pressKey("Alt+A");
        QVERIFY(journey.focusField("Name"));
        journey.type("Ben Able\t");
        QVERIFY(enterDocument("P7770002"));
        QVERIFY(journey.focusField("Nationality"));
        journey.type("GB\t");
        journey.pressKey("Alt+S");
        QTRY_COMPARE(savedGuestField("Ben Able", "is_send"), "T");
        QVERIFY(journey.click("2"));
        journey.sendHotelCommand("trouble?call=deleteMaster&kind=stall");
        QVERIFY(journey.click("Delete"));
        QVERIFY(journey.click("Yes"));
        QTRY_COMPARE(savedGuestField("Ben Able", "sta"), "D");
        journey.restart();
        QVERIFY(journey.logIn("lin"));
        const auto lastPrintedReport = [&] {
            QFile report(journey.temporaryFolder.filePath("prints/" + journey.printedFiles().constLast()));
            return report.open(QFile::ReadOnly) ? QString::fromUtf8(report.readAll()) : QString();
        };
        QTRY_VERIFY(lastPrintedReport().contains("checkout\n" + savedGuestField("Ben Able", "m.id") + "\nBen Able"));
    }
};

QTEST_GUILESS_MAIN(ServerDiesJourney)
#include "server_dies.moc"
