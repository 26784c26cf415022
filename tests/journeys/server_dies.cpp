#include "journey.h"

#include "store.h"

// The hotel's server goes away at each step of a check-in. Whoever types goes on, and nothing is there twice.
class ServerDiesJourney : public QObject
{
    Q_OBJECT

    const QString unreachable = "The hotel's server can't be reached. Check the network and try again.";

    // The hotel's computer is back, and knows nobody any more: the next question asks for the password.
    bool returns(Journey &journey, const QString &asking, const QString &trouble = {})
    {
        journey.startHotel();
        if (!trouble.isEmpty())
            journey.tellHotel(trouble);
        journey.key(asking);
        if (!journey.locks())
            return false;
        journey.type("mivo\n");
        return journey.hides("Enter your password to unlock.");
    }

private Q_SLOTS:
    void whileAGuestChecksIn()
    {
        Journey journey("dying-server");
        QVERIFY(journey.logIn("lin"));
        journey.key("Ctrl+W");
        QVERIFY(journey.goTo("Nights"));
        journey.type("2\t");
        QVERIFY(journey.goTo("Room type"));
        QVERIFY(journey.shows("Sellable"));

        // Looking for a room
        journey.stopHotel();
        journey.type("ST\t");
        QVERIFY(journey.shows(unreachable));
        journey.picture("room");
        // The hotel doesn't get to say what the night costs.
        const QString noPrice = "trouble?call=findRateCodeDetailByCodeRmtypeDate&kind=stall&times=9";
        QVERIFY(returns(journey, "Down", noPrice));
        QVERIFY(journey.goTo("Room no."));
        journey.key("Down");
        QVERIFY(journey.shows("Std Twin"));
        journey.key("Down");
        journey.type("\n");

        // Looking for the guest
        QVERIFY(journey.goTo("Name"));
        journey.stopHotel();
        journey.type("Nora O'Neil\t");
        QVERIFY(journey.goTo("ID type"));
        journey.type("02\tP7001234\t");
        QVERIFY(journey.goTo("Nationality"));
        journey.type("GB\t");
        QVERIFY(journey.shows("P7001234"));
        journey.picture("guest");

        // What the night costs isn't known, and nobody stays for nothing.
        QVERIFY(journey.click("3. Market and sales"));
        const auto isRefused = [&] {
            journey.key("Alt+S"); // which waits while the price is asked for
            return journey.texts().contains("Enter a valid rate.");
        };
        QVERIFY(QTest::qWaitFor(isRefused, 60000));
        journey.picture("rate");
        journey.key("Alt+2");
        QVERIFY(returns(journey, "Alt+3"));
        journey.key("Alt+2");
        journey.key("Alt+3");
        QVERIFY(journey.shows("388.00"));

        // The hotel has the guest, and the program doesn't hear of it.
        journey.tellHotel("trouble?call=saveWalkIn&kind=cut");
        QVERIFY(journey.goTo("Commission code"));
        journey.key("Tab");
        QVERIFY(journey.shows("Take deposit"));
        QVERIFY(journey.goTo("Amount"));
        QTest::qWait(1500); // what follows a check-in has reached the hotel

        journey.stopHotel();
        journey.type("500\n\n");
        QVERIFY(journey.shows("OK"));
        journey.picture("deposit");
        journey.key("Return");
        QVERIFY(returns(journey, "Return"));
        QVERIFY(journey.click("Take deposit"));
        QVERIFY(journey.shows("Deposit of 500.00 taken"));

        journey.stopHotel();
        journey.key("Alt+6");
        QVERIFY(returns(journey, "F5"));
        journey.key("F5");
        QVERIFY(journey.shows("500.00 (1)"));
        journey.picture("folio");
    }

    // Neither the answers arrive, nor those to the question whether it was done.
    void nobodyKnowsWhetherAGuestHasPaid()
    {
        Journey journey("unheard");
        Store hotel(journey.folder.filePath("hotel.db"));
        journey.setOption("reserve/resrveSimple", "T");
        QVERIFY(journey.logIn("lin"));
        journey.key("Ctrl+W");
        QVERIFY(journey.typeOnePage());
        for (const auto *trouble : {"saveWalkIn&kind=cut", "findMasterBaseInHotel&kind=cut&times=2",
                                    "saveAccount&kind=cut", "listAccountByAccnt&kind=fail"})
            journey.tellHotel(QStringLiteral("trouble?call=") + trouble);
        journey.key("Alt+S");
        QVERIFY(journey.answer("Check again"));
        // The guest is in, and the next one isn't kept waiting by the deposit.
        QVERIFY(journey.shows(
            "506 Ann Able: The payment of 500.00 (Cash): The connection was lost, but it may still have gone through. "
            "Check before you try again."));
        journey.picture("deposit");
        QVERIFY(journey.answer("Check again"));
        QVERIFY(journey.hides("Check again"));
        QCOMPARE(hotel.cell("select group_concat(m.create_user || ' ' || a.pay) from master_base m join account a on "
                            "a.accnt = m.id where m.rmno = '506' and m.sta = 'I'"),
                 "LIN 500");
    }

    // The check-in arrived, and the program didn't live to hear of it.
    void theProgramDiesWhileAGuestChecksIn()
    {
        Journey journey("dying-program");
        QVERIFY(journey.logIn("lin"));
        journey.tellHotel("trouble?call=saveWalkIn&kind=stall");
        journey.key("Ctrl+W");
        journey.type("2\t\tST\t506\tAnn Able\t\t02\tP1230001\t\t\tGB\t");
        QVERIFY(journey.goTo(journey.text("commission_code_colon")));
        journey.key("Tab");
        Store hotel(journey.folder.filePath("hotel.db"));
        const auto stays = [&] {
            return hotel.cell("select count(*) from master_guest where name = 'Ann Able'").toInt();
        };
        QTRY_COMPARE(stays(), 1);
        journey.restart();
        QVERIFY(journey.logIn("lin"));
        QTRY_COMPARE(hotel
                         .cell("select count(*) from police_report p join master_guest g on g.id = "
                               "p.accnt where g.name = 'Ann Able'")
                         .toInt(),
                     1);
        journey.key("F8");
        QVERIFY(journey.shows(journey.text("tray_empty"))); // nobody checks her in once more
    }

    // The hotel has the change, the program didn't live to hear of it, and the police still do.
    void theProgramDiesWhileGuestsAreChanged()
    {
        Journey journey("dying-reports");
        journey.setOption("interface/send_to_police", "T");
        Store hotel(journey.folder.filePath("hotel.db"));
        const auto reports = [&](const char *point) {
            return hotel.cell("select group_concat(distinct accnt) from police_report where bizpoint = ?", {point});
        };
        const auto guest = [&](const char *name, const char *what) {
            return hotel
                .cell(QString("select %1 from master_base m join master_guest g on g.id = m.id where g.name = ? and "
                              "m.rmno = '306'")
                          .arg(what),
                      {name})
                .toString();
        };
        const auto open = [&] {
            if (!journey.finds("306"))
                return false;
            journey.key("Return");
            const bool isOpen = journey.shows("2. Guest");
            journey.key("Alt+2");
            return isOpen;
        };
        const auto showDocument = [&](const QString &number) {
            if (!journey.goTo("ID type"))
                return false;
            journey.type("02\t");
            const bool isThere = journey.goTo("ID no.");
            journey.type(number + '\t');
            return isThere;
        };

        // Somebody who has reserved comes.
        QVERIFY(journey.logIn("lin"));
        QVERIFY(journey.click(journey.text("home_all_lists")));
        QVERIFY(journey.click("黄子轩"));
        journey.tellHotel("trouble?call=checkIn&kind=stall");
        journey.key("Alt+I");
        QVERIFY(journey.click("Yes"));
        QTRY_COMPARE(guest("黄子轩", "sta"), "I");
        journey.restart();
        QVERIFY(journey.logIn("lin"));
        QTRY_COMPARE(reports("CHECKIN").toString(), guest("黄子轩", "m.id"));

        // And shows another document.
        QVERIFY(open());
        QVERIFY(showDocument("P7770001"));
        journey.tellHotel("trouble?call=updateMaster&kind=stall");
        journey.key("Alt+S");
        QTRY_COMPARE(guest("黄子轩", "id_no"), "P7770001");
        journey.restart();
        QVERIFY(journey.logIn("lin"));
        QTRY_COMPARE(reports("GUESTCHGIN").toString(), guest("黄子轩", "m.id"));

        // Who came along goes away again.
        QVERIFY(open());
        journey.key("Alt+A");
        QVERIFY(journey.goTo("Name"));
        journey.type("Ben Able\t");
        QVERIFY(showDocument("P7770002"));
        QVERIFY(journey.goTo("Nationality"));
        journey.type("GB\t");
        journey.key("Alt+S");
        QTRY_COMPARE(guest("Ben Able", "is_send"), "T");
        QVERIFY(journey.click("2"));
        journey.tellHotel("trouble?call=deleteMaster&kind=stall");
        QVERIFY(journey.click("Delete"));
        QVERIFY(journey.click("Yes"));
        QTRY_COMPARE(guest("Ben Able", "sta"), "D");
        journey.restart();
        QVERIFY(journey.logIn("lin"));
        const auto lastReport = [&] {
            QFile report(journey.folder.filePath("prints/" + journey.prints().constLast()));
            return report.open(QFile::ReadOnly) ? QString::fromUtf8(report.readAll()) : QString();
        };
        QTRY_VERIFY(lastReport().contains("checkout\n" + guest("Ben Able", "m.id") + "\nBen Able"));
    }
};

QTEST_GUILESS_MAIN(ServerDiesJourney)
#include "server_dies.moc"
