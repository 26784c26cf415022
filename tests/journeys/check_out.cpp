#include "journey.h"

// From the last charge to the door, by keyboard.
class CheckOutJourney : public QObject
{
    Q_OBJECT

    static bool charge(Journey &journey, const QString &code, const QString &amount)
    {
        journey.key("Alt+E");
        if (!journey.goTo(journey.text("charge_code_colon")))
            return false;
        journey.type(code + '\t' + amount + "\n\n");
        return journey.shows(amount + " (1)"); // the new line is selected
    }
    // To the payment, past the question about the nights that were booked.
    static bool bill(Journey &journey, const QString &keys = "Alt+O")
    {
        journey.key(keys);
        return (keys == "Alt+M" || confirm(journey)) && journey.shows(journey.text("settle_owed"));
    }
    // The guests leave before their time. Where rooms are chosen, this is asked for those.
    static bool confirm(Journey &journey)
    {
        return journey.click(journey.text("yesLabel")) && journey.hides(journey.text("yesLabel"));
    }

private Q_SLOTS:
    void aGuestPaysAndLeaves_data() { inTwoLanguages(); }
    // Two nights and a minibar, which is typed wrongly at first; half is paid by cheque and half by card.
    void aGuestPaysAndLeaves()
    {
        QFETCH(QString, language);
        Journey journey("check-out-" + language, language);
        QVERIFY(journey.openFolio());
        QVERIFY(charge(journey, "1000", "1200.00"));
        QVERIFY(charge(journey, "2020", "85.00"));
        // What the chosen line costs isn't what the guest owes.
        QVERIFY(journey.shows(journey.text("folio_selected").replace("{0}", "1").replace("{1}", "3")));
        journey.picture("posted");
        // Picked by hand; the second Enter comes before the answer, and opens nothing.
        QVERIFY(journey.click("1200.00") && journey.click("85.00"));
        journey.key("Alt+R");
        QVERIFY(journey.goTo(journey.text("folio_reason")));
        journey.type("meant 58");
        journey.picture("reverse");
        journey.type("\n\n");
        QVERIFY(journey.hides("85.00"));
        QVERIFY(charge(journey, "2020", "58.00"));

        QVERIFY(bill(journey));
        QVERIFY(journey.shows("258.00"));
        QVERIFY(journey.click(journey.text("settle_print")));
        QVERIFY(journey.goTo(journey.text("money_colon")));
        journey.picture("bill");
        journey.key("Shift+Tab");
        journey.type("9300\t");
        QVERIFY(journey.goTo(journey.text("money_colon")));
        QVERIFY(journey.texts().contains("9300"));
        journey.picture("cheque");
        journey.type("100\n\n");
        QVERIFY(journey.shows("158.00") && journey.goTo(journey.text("payment_colon"), "Shift+Tab"));
        journey.type("9100\t");
        journey.picture("card");
        journey.type("\n\n");
        QVERIFY(journey.shows(journey.text("card_as_usual")));
        journey.picture("terminal");
        journey.key("Return");
        QVERIFY(journey.hides(journey.text("settle_owed")));
        QVERIFY(journey.shows("B9;"));
        journey.picture("gone");
        QTRY_COMPARE(journey.prints().size(), 1);
        QVERIFY(journey.hides(journey.text("print_success")));

        // The wrong guest was checked out.
        journey.key("Alt+V");
        const auto question = journey.text("settle_back_sure").section("{1}", 0, 0).replace("{0}", "9");
        QTRY_VERIFY(!journey.texts().filter(question).isEmpty());
        journey.key("Return");
        QVERIFY(journey.hides("B9;"));
        QVERIFY(bill(journey));
        QVERIFY(journey.shows(journey.text("settle_leave")));
        journey.picture("back");
    }

    // Nobody knows whether the night was charged, or the guest has left: the folio tells, and nothing is done twice.
    void whatMayHaveHappenedIsReadAgain()
    {
        Journey journey("lost-charge");
        QVERIFY(journey.openFolio());
        QVERIFY(journey.shows("9000")); // it is listed
        journey.tellHotel("trouble?call=listAccountByAccntWithPage&kind=fail");
        QVERIFY(journey.click("All") && journey.shows(journey.text("folio_outdated")));
        QVERIFY(journey.click("Open") && journey.hides(journey.text("folio_outdated")));
        journey.tellHotel("trouble?call=addRoomCharge&kind=cut");
        journey.tellHotel("trouble?call=listAccountByAccnt&kind=cut&times=2");
        journey.tellHotel("trouble?call=listAccountByAccnt&kind="); // before it leaves
        journey.key("Alt+H");
        QVERIFY(journey.click(journey.text("promt_day")));
        QVERIFY(journey.shows(journey.text("underway_look")));
        QVERIFY(journey.shows("439.00 (1)"));
        journey.key("Return");
        QVERIFY(journey.hides(journey.text("underway_look")));
        QVERIFY(journey.shows("439.00 (1)"));
        QVERIFY(bill(journey));
        // A colleague gives the rest back, while the bill stands here.
        Store hotel(journey.folder.filePath("hotel.db"));
        hotel.run(
            "insert into account(accnt, rmno, ta_code, arrange_code, pay) select id, rmno, '9001', '98', charge - "
            "pay from master_base where rmno = '807' and sta = 'I'");
        journey.type("\n\n");
        QVERIFY(journey.shows(journey.text("settle_leave")));
        journey.picture("changed");
        journey.tellHotel("trouble?call=checkOut&kind=cut");
        QVERIFY(journey.click(journey.text("settle_leave")));
        QVERIFY(journey.shows(journey.text("fault_in_doubt")));
        QVERIFY(journey.click(journey.text("cancelLabel")));
        QVERIFY(journey.shows("B8;"));
        QCOMPARE(hotel.cell("select count(*) from account where rmno = '807' and ta_code = '9001'").toInt(), 1);
        // What a colleague posts while another step is open counts beside the folio, too.
        journey.key("Alt+5");
        hotel.run("insert into account(accnt, rmno, ta_code, arrange_code, pay) select id, rmno, '9000', '98', 58 from "
                  "master_base where rmno = '807'");
        journey.key("Alt+6");
        QVERIFY(journey.shows("-58.00"));
    }

    // The company pays the room, the guests what they drank, and all three rooms leave on one bill.
    void threeRoomsShareABill()
    {
        Journey journey("one-bill");
        QVERIFY(journey.openFolio("201"));
        QVERIFY(journey.shows("3000.00 (3)"));
        QVERIFY(journey.click("This room"));
        QVERIFY(journey.click("Detail"));
        QVERIFY(journey.shows("1000.00 (1)"));
        // Its bill is looked at, and it stays the only one: a phone would pay for all rooms that are shown.
        journey.key("Alt+F");
        QVERIFY(journey.click(journey.text("preview")) && journey.shows("125%"));
        journey.key("Escape");
        QVERIFY(journey.hides("125%") && journey.shows("1000.00 (1)"));
        // What the hotel refuses is typed anew where it stands.
        journey.tellHotel("trouble?call=saveAccount&kind=refuse");
        journey.key("Alt+E");
        QVERIFY(journey.goTo(journey.text("charge_code_colon")));
        journey.type("2020\t58\t\t\n");
        QVERIFY(journey.shows("The hotel says no"));
        journey.type("1000\t900\n\n");
        QVERIFY(journey.shows("900.00 (1)"));
        QVERIFY(journey.click(journey.text("more")) && journey.click(journey.text("folio_split")));
        QVERIFY(journey.goTo(journey.text("money_colon")));
        journey.type("950\n");
        QVERIFY(journey.shows("The part must be smaller than the entry"));
        journey.type("300");
        QVERIFY2(journey.shows("300"), "in place of the other amount");
        QVERIFY(journey.click(journey.text("cancelLabel")) && journey.hides("300"));
        journey.key("Alt+T");
        QVERIFY(journey.goTo(journey.text("folio_target")));
        journey.type("晨光");
        QVERIFY(journey.shows("晨光科技"));
        journey.type("\n");
        QVERIFY(journey.goTo(journey.text("folio_reason")));
        journey.type("contract");
        journey.picture("transfer");
        journey.type("\n\n");
        QVERIFY(journey.hides("900.00"));
        QVERIFY(journey.click("All linked"));
        QVERIFY(journey.shows("3000.00 (3)"));
        journey.picture("linked");
        journey.key("Alt+G");
        QVERIFY(journey.shows(journey.text("yesLabel")));
        journey.key("Return"); // sends nobody away who is staying
        QVERIFY(journey.hides(journey.text("yesLabel")));
        QVERIFY(bill(journey, "Alt+G"));
        QVERIFY(journey.shows("-2955.00"));
        journey.picture("bill");
        journey.type("\n\n");
        QVERIFY(journey.hides(journey.text("settle_owed")));
        QVERIFY(journey.shows("9/9")); // nobody owes anything, whoever paid
        QVERIFY(journey.click("Detail"));
        QVERIFY(journey.shows("B9;"));
        journey.picture("gone");
        journey.key("Alt+V");
        QVERIFY(journey.shows(journey.text("yesLabel")));
        journey.key("Return"); // brings nobody back who has gone
        QVERIFY(journey.hides(journey.text("yesLabel")));
        QVERIFY(journey.click(journey.text("print_bills")));
        QVERIFY2(journey.shows("B9"), "what they paid together, before what one of them had");
    }

    // The hotel can't say at first what is owed. Then a colleague takes as much as is given back, and the next payment
    // looks like the one before.
    void eachPartIsPaid()
    {
        Journey journey("parts");
        QVERIFY(journey.openFolio());
        // Somebody has moved in meanwhile, and stays.
        Store hotel(journey.folder.filePath("hotel.db"));
        hotel.run("update master_base set master_id = 10057, rmno = '807' where id = 10013");
        journey.key("Alt+O");
        QVERIFY(journey.shows(journey.text("yesLabel")));
        journey.key("Return");
        QVERIFY(journey.hides(journey.text("yesLabel")));
        hotel.run("update master_base set master_id = id, rmno = '303' where id = 10013");
        QVERIFY(bill(journey));
        QVERIFY(journey.shows("-1000.00"));
        journey.type("9100\n\n"); // the code of a card, in place of the amount
        const auto question = journey.text("settle_unusual").replace("{0}", "9100.00").replace("{1}", "1000.00");
        QVERIFY(journey.shows(question));
        journey.key("Return"); // No
        QVERIFY(journey.hides(question));
        journey.tellHotel("trouble?call=getChargeAndPay&kind=fail");
        journey.type("100\n\n");
        QVERIFY(journey.waitsFor([&] { return !journey.texts().filter("Server.Processing").isEmpty(); }));
        journey.picture("unknown");
        QTest::qWait(1100); // what is pressed in one breath with the first keys doesn't count
        journey.tellHotel("trouble?call=saveAccount&kind=slow");
        journey.type("\n\n");
        QVERIFY(journey.shows(journey.text("settle_taking")));
        hotel.run("insert into account(accnt, rmno, ta_code, arrange_code, pay) select id, rmno, '9000', '98', 100 "
                  "from master_base where rmno = '807' and sta = 'I'");
        QVERIFY(journey.hides(journey.text("settle_taking")));
        QTest::qWait(1100);
        journey.type("100\n\n");
        QVERIFY(journey.shows("-900.00"));
        QCOMPARE(hotel.cell("select group_concat(pay) from account where rmno = '807' and ta_code = '9001'"),
                 "-100,-100");
        // Another sum goes back to the card that was chosen, also after the hotel has refused the first, and a part
        // that was typed since stays.
        journey.key("Shift+Tab");
        journey.type("9110\t");
        journey.tellHotel("trouble?call=saveAccount&kind=refuse");
        QVERIFY(journey.click(journey.text("settle_return")) && journey.shows("The hotel says no"));
        QVERIFY(journey.goTo(journey.text("money_colon")));
        journey.type("70");
        const auto arrives = [&](const char *amount) {
            hotel.run(QStringLiteral("update account set pay = pay + %1 where rmno = '807' and ta_code = '9000'")
                          .arg(QLatin1String(amount)));
            return journey.click(journey.text("settle_return")) && journey.shows(journey.text("settle_changed_back"));
        };
        QVERIFY(arrives("50"));
        QVERIFY(journey.shows("9110") && journey.shows("70.00"));
        // So does what waits behind a payment that was lost, and arrives late.
        journey.tellHotel("trouble?call=saveAccount&kind=lost");
        for (const auto *amount : {"20", "60"}) {
            QVERIFY(journey.goTo(journey.text("money_colon")));
            journey.type(amount);
            QVERIFY(journey.click(journey.text("settle_return")) && journey.shows(journey.text("underway_look")));
            QVERIFY(journey.click(journey.text("close_label")) && journey.hides(journey.text("underway_look")));
        }
        QVERIFY(arrives("-20"));
        QVERIFY(journey.shows("9110") && journey.shows("60.00"));
    }

    // Two rooms leave. Who shares the third one stays, and so does what that card holds.
    void onlyWhoLeavesIsToldOfAHeldAmount()
    {
        Journey journey("some-rooms");
        Store hotel(journey.folder.filePath("hotel.db"));
        hotel.run("update master_base set master_id = 10001, rmno = '201' where id = 10004");
        hotel.run("insert into accredit(accnt, ta_code, card_no, amount) values (10004, '9100', '62221111', 300), "
                  "(10045, '9100', '62222222', 80)");
        QVERIFY(journey.openFolio("201"));
        journey.key("Alt+X");
        QVERIFY(journey.shows(journey.text("yesLabel")));
        journey.picture("release");
        journey.key("Return"); // releases nothing of who is staying
        QVERIFY(journey.hides(journey.text("yesLabel")));
        QVERIFY(bill(journey, "Alt+M"));
        journey.type("100\n\n");
        QVERIFY(confirm(journey) && journey.shows("-2986.00"));
        // What was paid for all of them checks nobody out when those are chosen who owe nothing.
        hotel.run("insert into account(accnt, rmno, ta_code, arrange_code, charge) select id, rmno, '1000', '1', 1000 "
                  "from master_base where rmno in ('705', '803') and sta = 'I'");
        QVERIFY(journey.click("201 张秋月"));
        journey.key("Space");
        QVERIFY(journey.shows(journey.text("settle_leave")) && journey.hides(journey.text("money_colon")));
        QVERIFY(journey.shows(journey.text("settle_elsewhere")
                                  .replace("{0}", journey.text("refund_of").replace("{0}", "100.00"))
                                  .replace("{1}", "201 张秋月")));
        journey.type("\n");
        QVERIFY(confirm(journey) && journey.hides(journey.text("settle_owed")));
        const auto isTold = [&](const QString &card) { return !journey.texts().filter(card).isEmpty(); };
        QVERIFY(journey.waitsFor([&] { return isTold("2222") || isTold("1111"); }));
        QTest::qWait(500);
        journey.picture("held");
        QVERIFY(isTold("2222") && !isTold("1111"));
    }

    // A phone pays a part; then what a card holds since check-in, and the same card the rest.
    void whatTheCardHoldsPaysFirst()
    {
        Journey journey("held");
        QVERIFY(journey.openFolio());
        journey.key("Alt+Y");
        QVERIFY(journey.goTo(QLocale::c().toString(QDate::currentDate(), "yyyy-MM-dd ddd")));
        journey.picture("nights");
        journey.key("Escape");
        QVERIFY(charge(journey, "1000", "1200.00"));
        journey.key("Alt+W");
        QVERIFY(journey.goTo(journey.text("folio_item")));
        journey.type("W02\t2");
        journey.picture("article");
        journey.type("\n\n");
        QVERIFY(journey.shows("16.00 (1)"));
        // A phone pays the whole, not the line that was just posted, also when the bill was looked at.
        QVERIFY(bill(journey));
        journey.key("Escape");
        QVERIFY(journey.hides(journey.text("settle_owed")));
        journey.key("Alt+Q");
        QVERIFY(confirm(journey) && journey.shows(journey.text("phone_code")));
        QVERIFY(journey.shows("216.00"));
        journey.picture("phone");
        journey.key("Escape");
        QVERIFY(journey.hides(journey.text("phone_code")));
        for (const QString amount : {"80", "150"}) {
            journey.key("Alt+4");
            QVERIFY(journey.click(journey.text("pre_auth")));
            QVERIFY(journey.goTo(journey.text("money_colon")));
            journey.type(amount + "\n\n");
            QVERIFY(journey.shows(journey.text("card_as_usual")));
            journey.key("Return");
            QVERIFY(journey.shows(journey.text("preauth_taken").replace("{0}", amount + ".00")));
            journey.key("Alt+6");
            QVERIFY(journey.shows(journey.text("folio_post")));
            if (amount == "150")
                break;
            journey.key("Alt+X"); // that was too little
            QVERIFY(journey.shows(journey.text("yesLabel")));
            journey.picture("release");
            journey.key("Return");
            QVERIFY(journey.shows(journey.text("card_back_now")));
            journey.key("Return");
            QVERIFY(journey.shows(journey.text("card_released")));
        }
        QVERIFY(bill(journey));
        QVERIFY(journey.shows("216.00"));
        journey.key("Shift+Tab");
        journey.type("9200\t50\n280000000000000001\n"); // a scanner ends with Enter
        QVERIFY(journey.shows(journey.text("settle_part")
                                  .replace("{0}", journey.text("payment_of").replace("{0}", "50.00"))
                                  .replace("{1}", "166.00")));
        QVERIFY(journey.goTo(journey.text("payment_colon"), "Shift+Tab"));
        journey.type("9100\t\n\n");
        QVERIFY(journey.shows(journey.text("card_held_first")));
        journey.picture("card");
        journey.key("Return");
        QVERIFY(journey.shows(journey.text("card_as_usual")));
        journey.key("Return");
        QVERIFY(journey.hides(journey.text("card_held_first")));
        QVERIFY(journey.shows("16.00"));
        QVERIFY(journey.shows(journey.text("card_as_usual")));
        journey.key("Return");
        QVERIFY(journey.hides(journey.text("settle_owed")));
        QVERIFY(journey.shows("B8;"));
        journey.picture("gone");

        // It was the wrong guest, and what the card had held goes back to it.
        journey.key("Alt+V");
        QVERIFY(journey.shows(journey.text("yesLabel")));
        journey.key("Return");
        QVERIFY(journey.hides("B8;") && journey.click("150.00"));
        journey.key("Alt+K");
        QVERIFY(journey.shows(journey.text("settle_return")));
        QTest::qWait(1100); // what is pressed in one breath with the first keys doesn't count
        journey.type("\n\n");
        QVERIFY(journey.shows(journey.text("card_back_now")));
        journey.key("Return");
        QVERIFY(journey.hides(journey.text("settle_owed")));
        Store hotel(journey.folder.filePath("hotel.db"));
        QCOMPARE(hotel.cell("select ta_code || pay from account order by id desc"), "9100-150");
    }

    // Whoever looks at the folio while the terminal works comes back to a payment that is under way.
    void aDepositIsTakenOnce()
    {
        Journey journey("deposit-once");
        QVERIFY(journey.openFolio());
        QVERIFY(journey.tellDevice("301", "slow"));
        journey.key("Alt+4");
        QVERIFY(journey.click(journey.text("pre_auth")));
        QVERIFY(journey.goTo(journey.text("money_colon")));
        journey.type("80\n\n");
        QVERIFY(journey.shows(journey.text("card_as_usual")));
        journey.key("Return");
        journey.key("Alt+6");
        QVERIFY(journey.shows(journey.text("folio_post")));
        journey.key("Alt+4");
        journey.type("\n\n");
        const auto taken = journey.text("hold_of").replace("{0}", "80.00");
        QVERIFY(journey.shows(journey.text("taking_open").replace("{0}", taken)));
        journey.picture("again");
        QVERIFY(journey.tellDevice("301", "done"));
        QVERIFY(journey.shows(journey.text("preauth_taken").replace("{0}", "80.00")));
        QVERIFY(!journey.texts().contains(journey.text("card_as_usual")));

        // The guest gets the cash back, and the card would hold on.
        QTest::qWait(1100); // what follows a refused key in one breath goes with it
        journey.key("Alt+6");
        QVERIFY(journey.shows(journey.text("folio_post")));
        QVERIFY(bill(journey));
        QVERIFY(journey.shows("-1000.00"));
        journey.type("\n\n");
        QVERIFY(journey.hides(journey.text("settle_owed")));
        const auto isTold = [&] { return !journey.texts().filter(QRegularExpression("80.00 .*\\*2222$")).isEmpty(); };
        QVERIFY(journey.waitsFor(isTold));
        journey.picture("held");
        QVERIFY(journey.answer(journey.text("card_release")));
        QVERIFY(journey.shows(journey.text("yesLabel")));
        journey.key("Return");
        QVERIFY(journey.shows(journey.text("card_back_now")));
        journey.key("Return");
        QVERIFY(journey.shows(journey.text("card_released")));
        QVERIFY(!isTold());
    }

    // Another sum would be given back besides, or the same one again in cash.
    void aBillThatIsBeingPaidStaysAsItIs()
    {
        Journey journey("rooms-of-a-bill");
        QVERIFY(journey.openFolio("201"));
        QVERIFY(journey.shows("3000.00 (3)"));
        QVERIFY(journey.tellDevice("301", "slow"));
        QVERIFY(bill(journey, "Alt+M"));
        QVERIFY(journey.shows("-2955.00"));
        journey.key("Shift+Tab");
        journey.type("9100\t\n\n");
        QVERIFY(confirm(journey) && journey.click(journey.text("card_back_now")));
        QVERIFY(journey.shows(journey.text("settle_taking")));
        for (const auto &another : {QString("705 张小雨"), journey.text("settle_return")})
            QVERIFY(!journey.presses(another));
        journey.key("Space");
        journey.key("Escape");
        journey.picture("paying");
        QVERIFY(journey.tellDevice("301", "done"));
        QVERIFY(journey.hides(journey.text("settle_owed")));
        Store hotel(journey.folder.filePath("hotel.db"));
        QCOMPARE(hotel.cell("select pay from account order by id desc").toInt(), -2955);
    }

    // Nobody knows yet what a card got back for one room when another one settles them all; then that one stays, and
    // the money is paid back once, for who leaves.
    void moneyGoesBackOnce()
    {
        Journey journey("back-once");
        QVERIFY(journey.openFolio("705"));
        QVERIFY(journey.click(journey.text("vuz_guest_information")));
        QVERIFY(journey.shows("9000"));
        QVERIFY(journey.tellDevice("301", "lose"));
        QVERIFY(bill(journey));
        QVERIFY(journey.shows("-1000.00"));
        journey.key("Shift+Tab");
        journey.type("9100\t\n\n");
        QVERIFY(journey.click(journey.text("card_back_now")));
        const auto refund = journey.text("refund_of").replace("{0}", "1000.00");
        QVERIFY(journey.waitsFor([&] { return !journey.texts().filter(refund).isEmpty(); }));
        QVERIFY(journey.click(journey.text("cancelLabel")));
        QVERIFY(journey.hides(journey.text("settle_owed")));
        journey.key("F1");
        journey.type("201\n");
        QVERIFY(journey.shows("201 张秋月    Balance: -955.00"));
        QVERIFY(bill(journey, "Alt+M"));
        QVERIFY(journey.shows("-2955.00"));
        journey.type("\n\n"); // all of it in cash
        QVERIFY(confirm(journey) && journey.shows(journey.text("card_unknown_wait")));
        journey.picture("unknown");
        journey.key("Return");
        QVERIFY(journey.tellDevice("301", "works"));
        QVERIFY(journey.shows("-1955.00"));
        QVERIFY(journey.click("201 张秋月"));
        journey.key("Space");
        QVERIFY(journey.shows("-1000.00"));
        journey.picture("rest");
        QVERIFY(journey.click(journey.text("settle_return")));
        QVERIFY(confirm(journey) && journey.hides(journey.text("settle_owed")));
        Store hotel(journey.folder.filePath("hotel.db"));
        QCOMPARE(hotel.cell("select group_concat(pay) from (select pay from account order by id desc limit 2)"),
                 "-1000,-1000");
        QCOMPARE(
            hotel.cell("select group_concat(sta, '') from (select sta from master_base where rmno in ('201', '705', "
                       "'803') and sta in ('I', 'O') order by rmno)"),
            "IOO");
    }

    // The card is charged, the terminal loses its line, and then the workstation its power.
    void aChargedCardIsNeverLost()
    {
        Journey journey("terminal");
        QVERIFY(journey.openFolio());
        QVERIFY(charge(journey, "1000", "1200.00"));
        QVERIFY(bill(journey));
        QVERIFY(journey.shows("200.00"));
        QVERIFY(journey.tellDevice("301", "lose"));
        journey.key("Shift+Tab");
        journey.type("9100\t\n\n");
        QVERIFY(journey.shows(journey.text("card_as_usual")));
        journey.key("Return");
        QVERIFY(journey.shows(journey.text("settle_taking")));
        QTest::qWait(3000); // the order has left
        journey.picture("lost");
        journey.restart();
        QVERIFY(journey.tellDevice("301", "works"));
        QVERIFY(journey.shows("Log in"));
        journey.type("zhou\tmivo\n");
        const auto payment = journey.text("payment_of").replace("{0}", "200.00");
        const auto guest = Store(journey.folder.filePath("hotel.db"))
                               .cell("select m.rmno || ' ' || g.name from master_base m join master_guest g on g.id = "
                                     "m.id where m.rmno = '807' and m.sta = 'I'")
                               .toString();
        QVERIFY(journey.shows(journey.text("card_settled").replace("{0}", payment).replace("{1}", guest)));
        journey.picture("found");

        // The money goes back to the card, whoever only presses on.
        QVERIFY(journey.click(journey.text("today_arriving")) && journey.click("807"));
        journey.key("Return");
        QVERIFY(journey.click("Bank Card"));
        journey.key("Alt+K");
        QVERIFY(journey.shows("-200.00"));
        QTest::qWait(1100);
        journey.type("\n\n");
        QVERIFY(journey.shows(journey.text("card_back_now")));
    }

    void whatAColleagueHasSettledIsntPaid()
    {
        Journey journey("settled-lines");
        QVERIFY(journey.openFolio("201"));
        QVERIFY(journey.click("This room") && journey.click("Minibar")); // all of them
        journey.key("Alt+K");
        QVERIFY(journey.shows(journey.text("settle_take")));
        // A part is paid, though nobody hears of it, and the rest later.
        QTest::qWait(1100);
        for (const auto *trouble :
             {"saveAccount&kind=cut", "listAccountByAccnt&kind=fail", "listAccountByAccnt&kind="}) // before it leaves
            journey.tellHotel(QStringLiteral("trouble?call=") + trouble);
        journey.type("20\n\n");
        QVERIFY(journey.click(journey.text("close_label")));
        QVERIFY(journey.shows("25.00"));
        QVERIFY(journey.click(journey.text("cancelLabel")) && journey.hides(journey.text("settle_take")));
        journey.key("Alt+Q"); // a phone pays no more than that either
        QVERIFY(journey.shows(journey.text("phone_code")) && journey.shows("25.00"));
        journey.key("Escape");
        QVERIFY(journey.hides(journey.text("phone_code")));
        journey.key("Alt+K");
        QVERIFY(journey.shows(journey.text("settle_take")));
        Store hotel(journey.folder.filePath("hotel.db"));
        hotel.run("update account set close_flag = 'B', close_id = 77 where rmno = '201' and charge = 45");
        const auto paid = hotel.cell("select total(pay) from account");
        QTest::qWait(1100);
        journey.type("\n\n");
        QVERIFY(journey.shows(journey.text("settle_lines_gone")));
        QCOMPARE(hotel.cell("select total(pay) from account"), paid);
        QVERIFY(journey.click(journey.text("cancelLabel")) && journey.hides("45.00"));
        journey.key("Alt+F");
        QVERIFY2(journey.shows("B77"), "whoever paid a part gets the bill of it");
    }

    // The answer is lost, and the window closed.
    void whoChargesAgainReadsThatItArrived()
    {
        Journey journey("typed-again");
        QVERIFY(journey.openFolio());
        for (const auto *trouble : {"saveAccount&kind=cut", "listAccountByAccnt&kind=fail"})
            journey.tellHotel(QStringLiteral("trouble?call=") + trouble);
        const auto charge = [&] {
            journey.key("Alt+E");
            const bool isOpen = journey.goTo(journey.text("charge_code_colon"));
            journey.type("2020\t58\n\n");
            return isOpen;
        };
        QVERIFY(charge() && journey.click(journey.text("close_label")) && journey.click(journey.text("cancelLabel")));
        const auto arrived = journey.text("underway_arrived").section("{1}", 1); // after the time
        const auto isTold = [&] { return !journey.texts().filter(arrived).filter("58.00").isEmpty(); };
        QVERIFY(charge() && journey.waitsFor(isTold));
        journey.picture("arrived");
        journey.type("\n\n"); // one too many
        QVERIFY(journey.hides(journey.text("charge_code_colon")) && !isTold());
        QCOMPARE(Store(journey.folder.filePath("hotel.db")).cell("select count(*) from account where charge = 58"), 1);
    }

    void aGuestPaysOnceForAnother_data()
    {
        QTest::addColumn<bool>("isCoGuest");
        QTest::newRow("linked") << false;
        QTest::newRow("co-guest") << true;
    }
    // The other's minibar is paid from this folio, and the hotel's computer goes down meanwhile.
    void aGuestPaysOnceForAnother()
    {
        QFETCH(bool, isCoGuest);
        Journey journey("settled-unheard");
        Store hotel(journey.folder.filePath("hotel.db"));
        if (isCoGuest)
            hotel.run("update master_base set master_id = 10001, link_id = 0 where rmno = '705' and sta = 'I'");
        QVERIFY(journey.openFolio("705"));
        QVERIFY(journey.click("Detail") && journey.click("45.00"));
        journey.key("Alt+K");
        QVERIFY(journey.shows(journey.text("settle_take")));
        journey.tellHotel("trouble?call=anticipatedCheckOut&kind=slow");
        QTest::qWait(1100);
        journey.type("\n\n");
        const auto settled = "select group_concat(charge || ' ' || pay) from (select * from account where rmno = '201' "
                             "and close_flag = 'B' order by id)";
        QTRY_COMPARE(hotel.cell(settled), "45 0,0 45");
        journey.stopHotel();
        QVERIFY(journey.shows(journey.text("underway_look")));
        journey.startHotel();
        QVERIFY(journey.click(journey.text("underway_look")) && journey.locks());
        journey.type("mivo\n");
        QVERIFY(journey.hides(journey.text("settle_owed")) && journey.hides("45.00"));
        QCOMPARE(hotel.cell(settled), "45 0,0 45");
    }

    void aMarketplaceGuaranteesForLonger()
    {
        Journey journey("credit-stay");
        QVERIFY(journey.openFolio("501"));
        QVERIFY(journey.shows("1000.00 (1)"));
        QVERIFY(journey.click(journey.text("more")));
        journey.picture("more");
        QVERIFY(journey.click(journey.text("offline_stay_credit")));
        QVERIFY(journey.shows("1047.00"));
        journey.picture("order");
        QVERIFY(journey.click(journey.text("credit_extend")));
        QVERIFY(journey.click(journey.text("okLabel")));
        QVERIFY(journey.shows(journey.text("credit_extend_later")));
        journey.picture("extend");
        journey.type(QDate::currentDate().addDays(9).toString("yyyyMMdd") + "\t\t349");
        QVERIFY(journey.click(journey.text("okLabel")));
        QVERIFY(journey.shows(journey.text("credit_done")));
    }
};

QTEST_GUILESS_MAIN(CheckOutJourney)
#include "check_out.moc"
