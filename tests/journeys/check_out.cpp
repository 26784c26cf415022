#include "journey.h"

class CheckOutJourney : public QObject
{
    Q_OBJECT

    static bool enterCharge(Journey &journey, const QString &code, const QString &amount)
    {
        journey.pressKey("Alt+E");
        if (!journey.focusField(journey.uiText("charge_code_colon")))
            return false;
        journey.type(code + '\t' + amount + "\n\n");
        return journey.waitForText(amount + " (1)"); // the new line is selected
    }
    // Opens the payment with the given keys. For a single room, the program first asks whether the guest really leaves
    // early, which this function confirms. For several rooms (Alt+M), that question follows after the payment.
    static bool openPayment(Journey &journey, const QString &keys = "Alt+O")
    {
        journey.pressKey(keys);
        return (keys == "Alt+M" || confirmEarlyDeparture(journey)) &&
               journey.waitForText(journey.uiText("settle_owed"));
    }
    // Confirms that the guests leave early. If several rooms are shown, the question refers to the selected ones.
    static bool confirmEarlyDeparture(Journey &journey)
    {
        return journey.click(journey.uiText("yesLabel")) && journey.waitForTextGone(journey.uiText("yesLabel"));
    }

private Q_SLOTS:
    void paidGuestIsCheckedOut_data() { addLanguageRows(); }
    // A wrong minibar charge is corrected. One part of the bill is paid by cheque, the rest by card.
    void paidGuestIsCheckedOut()
    {
        QFETCH(QString, language);
        Journey journey("check-out-" + language, language);
        QVERIFY(journey.logInAndOpenFolio());
        QVERIFY(enterCharge(journey, "1000", "1200.00"));
        QVERIFY(enterCharge(journey, "2020", "85.00"));
        // The sum of the selected line is shown separately from the balance.
        QVERIFY(journey.waitForText(journey.uiText("folio_selected").replace("{0}", "1").replace("{1}", "3")));
        journey.takeScreenshot("posted");
        // The user presses Enter twice. The second press arrives before the reply and must not open another dialog.
        QVERIFY(journey.click("1200.00") && journey.click("85.00"));
        journey.pressKey("Alt+R");
        QVERIFY(journey.focusField(journey.uiText("folio_reason")));
        journey.type("meant 58");
        journey.takeScreenshot("reverse");
        journey.type("\n\n");
        QVERIFY(journey.waitForTextGone("85.00"));
        QVERIFY(enterCharge(journey, "2020", "58.00"));

        QVERIFY(openPayment(journey));
        QVERIFY(journey.waitForText("258.00"));
        QVERIFY(journey.click(journey.uiText("settle_print")));
        QVERIFY(journey.focusField(journey.uiText("money_colon")));
        journey.takeScreenshot("bill");
        journey.pressKey("Shift+Tab");
        journey.type("9300\t");
        QVERIFY(journey.focusField(journey.uiText("money_colon")));
        QVERIFY(journey.visibleTexts().contains("9300"));
        journey.takeScreenshot("cheque");
        journey.type("100\n\n");
        QVERIFY(journey.waitForText("158.00") && journey.focusField(journey.uiText("payment_colon"), "Shift+Tab"));
        journey.type("9100\t");
        journey.takeScreenshot("card");
        journey.type("\n\n");
        QVERIFY(journey.waitForText(journey.uiText("card_as_usual")));
        journey.takeScreenshot("terminal");
        journey.pressKey("Return");
        QVERIFY(journey.waitForTextGone(journey.uiText("settle_owed")));
        QVERIFY(journey.waitForText("B9;")); // the lines are settled by bill 9
        journey.takeScreenshot("gone");
        QTRY_COMPARE(journey.printedFiles().size(), 1);
        QVERIFY(journey.waitForTextGone(journey.uiText("print_success")));

        // The wrong guest was checked out. The user undoes the check-out.
        journey.pressKey("Alt+V");
        const auto undoSettlementQuestion = journey.uiText("settle_back_sure").section("{1}", 0, 0).replace("{0}", "9");
        QTRY_VERIFY(!journey.visibleTexts().filter(undoSettlementQuestion).isEmpty());
        journey.pressKey("Return");
        QVERIFY(journey.waitForTextGone("B9;"));
        QVERIFY(openPayment(journey));
        QVERIFY(journey.waitForText(journey.uiText("settle_leave")));
        journey.takeScreenshot("back");
    }

    // If the reply to a charge or a check-out is lost, the folio shows whether it was successful.
    void folioShowsResultOfLostReplies()
    {
        Journey journey("lost-charge");
        QVERIFY(journey.logInAndOpenFolio());
        QVERIFY(journey.waitForText("9000")); // the payment is listed
        journey.sendHotelCommand("trouble?call=listAccountByAccntWithPage&kind=fail");
        QVERIFY(journey.click("All") && journey.waitForText(journey.uiText("folio_outdated")));
        QVERIFY(journey.click("Open") && journey.waitForTextGone(journey.uiText("folio_outdated")));
        journey.sendHotelCommand("trouble?call=addRoomCharge&kind=cut");
        journey.sendHotelCommand("trouble?call=listAccountByAccnt&kind=cut&times=2");
        // The simulated failures take effect in reverse order. So the first query, which is sent before the charge,
        // succeeds.
        journey.sendHotelCommand("trouble?call=listAccountByAccnt&kind=");
        journey.pressKey("Alt+H");
        QVERIFY(journey.click(journey.uiText("promt_day")));
        QVERIFY(journey.waitForText(journey.uiText("underway_look")));
        QVERIFY(journey.waitForText("439.00 (1)"));
        journey.pressKey("Return");
        QVERIFY(journey.waitForTextGone(journey.uiText("underway_look")));
        QVERIFY(journey.waitForText("439.00 (1)"));
        QVERIFY(openPayment(journey));
        // A colleague refunds the remaining amount while the bill is open.
        HotelDatabase hotel(journey.temporaryFolder.filePath("hotel.db"));
        hotel.run(
            "insert into account(accnt, rmno, ta_code, arrange_code, pay) select id, rmno, '9001', '98', charge - "
            "pay from master_base where rmno = '807' and sta = 'I'");
        journey.type("\n\n");
        QVERIFY(journey.waitForText(journey.uiText("settle_leave")));
        journey.takeScreenshot("changed");
        journey.sendHotelCommand("trouble?call=checkOut&kind=cut");
        QVERIFY(journey.click(journey.uiText("settle_leave")));
        QVERIFY(journey.waitForText(journey.uiText("fault_in_doubt")));
        QVERIFY(journey.click(journey.uiText("cancelLabel")));
        QVERIFY(journey.waitForText("B8;"));
        QCOMPARE(hotel.queryValue("select count(*) from account where rmno = '807' and ta_code = '9001'").toInt(), 1);
        // A colleague's posting also updates the balance while another step is displayed.
        journey.pressKey("Alt+5");
        hotel.run("insert into account(accnt, rmno, ta_code, arrange_code, pay) select id, rmno, '9000', '98', 58 from "
                  "master_base where rmno = '807'");
        journey.pressKey("Alt+6");
        QVERIFY(journey.waitForText("-58.00"));
    }

    // The company pays for the room and the guests for their drinks. All three rooms check out with one bill.
    void threeRoomsCheckOutOnOneBill()
    {
        Journey journey("one-bill");
        QVERIFY(journey.logInAndOpenFolio("201"));
        QVERIFY(journey.waitForText("3000.00 (3)"));
        QVERIFY(journey.click("This room"));
        QVERIFY(journey.click("Detail"));
        QVERIFY(journey.waitForText("1000.00 (1)"));
        // The room stays selected after a preview of its bill. Otherwise, a payment by phone would include all rooms.
        journey.pressKey("Alt+F");
        QVERIFY(journey.click(journey.uiText("preview")) && journey.waitForText("125%"));
        journey.pressKey("Escape");
        QVERIFY(journey.waitForTextGone("125%") && journey.waitForText("1000.00 (1)"));
        // If the server rejects a new charge, the user can correct it in the form and post it.
        journey.sendHotelCommand("trouble?call=saveAccount&kind=refuse");
        journey.pressKey("Alt+E");
        QVERIFY(journey.focusField(journey.uiText("charge_code_colon")));
        journey.type("2020\t58\t\t\n");
        QVERIFY(journey.waitForText("The hotel says no"));
        journey.type("1000\t900\n\n");
        QVERIFY(journey.waitForText("900.00 (1)"));
        QVERIFY(journey.click(journey.uiText("more")) && journey.click(journey.uiText("folio_split")));
        QVERIFY(journey.focusField(journey.uiText("money_colon")));
        journey.type("950\n");
        QVERIFY(journey.waitForText("The part must be smaller than the entry"));
        journey.type("300");
        QVERIFY2(journey.waitForText("300"), "typing must replace the rejected amount");
        QVERIFY(journey.click(journey.uiText("cancelLabel")) && journey.waitForTextGone("300"));
        journey.pressKey("Alt+T");
        QVERIFY(journey.focusField(journey.uiText("folio_target")));
        journey.type("晨光");
        QVERIFY(journey.waitForText("晨光科技"));
        journey.type("\n");
        QVERIFY(journey.focusField(journey.uiText("folio_reason")));
        journey.type("contract");
        journey.takeScreenshot("transfer");
        journey.type("\n\n");
        QVERIFY(journey.waitForTextGone("900.00"));
        QVERIFY(journey.click("All linked"));
        QVERIFY(journey.waitForText("3000.00 (3)"));
        journey.takeScreenshot("linked");
        journey.pressKey("Alt+G");
        QVERIFY(journey.waitForText(journey.uiText("yesLabel")));
        journey.pressKey("Return"); // Enter must not check out a guest who is staying
        QVERIFY(journey.waitForTextGone(journey.uiText("yesLabel")));
        QVERIFY(openPayment(journey, "Alt+G"));
        QVERIFY(journey.waitForText("-2955.00"));
        journey.takeScreenshot("bill");
        journey.type("\n\n");
        QVERIFY(journey.waitForTextGone(journey.uiText("settle_owed")));
        QVERIFY(journey.waitForText("9/9")); // the balance is zero, no matter which guest paid
        QVERIFY(journey.click("Detail"));
        QVERIFY(journey.waitForText("B9;"));
        journey.takeScreenshot("gone");
        journey.pressKey("Alt+V");
        QVERIFY(journey.waitForText(journey.uiText("yesLabel")));
        journey.pressKey("Return"); // Enter must not undo the check-out
        QVERIFY(journey.waitForTextGone(journey.uiText("yesLabel")));
        QVERIFY(journey.click(journey.uiText("print_bills")));
        QVERIFY2(journey.waitForText("B9"), "the bill of the joint settlement must be selected, not an earlier one");
    }

    // The user splits a charge again while the list is still being loaded.
    void chargeIsSplitTwice()
    {
        Journey journey("split-twice");
        QVERIFY(journey.logInAndOpenFolio() && enterCharge(journey, "1000", "300.00"));
        journey.sendHotelCommand("slow?ms=300");
        for (const auto *part : {"100\n", "50\n"}) {
            journey.pressKey("Alt+D");
            journey.type(part);
        }
        QVERIFY(journey.waitForText("150.00 (1)"));
    }

    // The guest gets refunds in several parts. Meanwhile the balance can't be loaded, and a colleague posts another
    // payment.
    void splitPaymentsSettleBill()
    {
        Journey journey("parts");
        QVERIFY(journey.logInAndOpenFolio());
        // Meanwhile another guest has moved into the room and stays.
        HotelDatabase hotel(journey.temporaryFolder.filePath("hotel.db"));
        hotel.run("update master_base set master_id = 10057, rmno = '807' where id = 10013");
        journey.pressKey("Alt+O");
        QVERIFY(journey.waitForText(journey.uiText("yesLabel")));
        journey.pressKey("Return");
        QVERIFY(journey.waitForTextGone(journey.uiText("yesLabel")));
        hotel.run("update master_base set master_id = id, rmno = '303' where id = 10013");
        QVERIFY(openPayment(journey));
        QVERIFY(journey.waitForText("-1000.00"));
        journey.type("9100\n\n"); // the code of a card is typed into the field of the amount
        const auto unusualAmountQuestion =
            journey.uiText("settle_unusual").replace("{0}", "9100.00").replace("{1}", "1000.00");
        QVERIFY(journey.waitForText(unusualAmountQuestion));
        journey.pressKey("Return"); // the default answer is No
        QVERIFY(journey.waitForTextGone(unusualAmountQuestion));
        journey.sendHotelCommand("trouble?call=getChargeAndPay&kind=fail");
        journey.type("100\n\n");
        QVERIFY(journey.waitUntil([&] { return !journey.visibleTexts().filter("Server.Processing").isEmpty(); }));
        journey.takeScreenshot("unknown");
        QTest::qWait(1100); // the payment form ignores keys until the user could read it
        journey.sendHotelCommand("trouble?call=saveAccount&kind=slow");
        journey.type("\n\n");
        QVERIFY(journey.waitForText(journey.uiText("settle_taking")));
        hotel.run("insert into account(accnt, rmno, ta_code, arrange_code, pay) select id, rmno, '9000', '98', 100 "
                  "from master_base where rmno = '807' and sta = 'I'");
        // The folio below the form is still being loaded when the next part is paid.
        journey.sendHotelCommand("trouble?call=listAccountByAccntWithPage&kind=stall");
        QVERIFY(journey.waitForTextGone(journey.uiText("settle_taking")));
        QTest::qWait(1100);
        journey.type("100\n\n");
        QVERIFY(journey.waitForText("-900.00"));
        QCOMPARE(hotel.queryValue("select group_concat(pay) from account where rmno = '807' and ta_code = '9001'"),
                 "-100,-100");
        // The balance changes after the server has rejected a refund. The selected payment method and the amount that
        // the user has typed since are kept.
        journey.pressKey("Shift+Tab");
        journey.type("9110\t");
        journey.sendHotelCommand("trouble?call=saveAccount&kind=refuse");
        QVERIFY(journey.click(journey.uiText("settle_return")) && journey.waitForText("The hotel says no"));
        QVERIFY(journey.focusField(journey.uiText("money_colon")));
        journey.type("70");
        const auto correctPaidAmount = [&](const char *amount) {
            hotel.run(QStringLiteral("update account set pay = pay + %1 where rmno = '807' and ta_code = '9000'")
                          .arg(QLatin1String(amount)));
            return journey.click(journey.uiText("settle_return")) &&
                   journey.waitForText(journey.uiText("settle_changed_back"));
        };
        QVERIFY(correctPaidAmount("50"));
        QVERIFY(journey.waitForText("9110") && journey.waitForText("70.00"));
        // The refund of 20 gets lost, so the refund of 60 isn't sent either. After another change of the balance, the
        // form still contains the 60.
        journey.sendHotelCommand("trouble?call=saveAccount&kind=lost");
        for (const auto *amount : {"20", "60"}) {
            QVERIFY(journey.focusField(journey.uiText("money_colon")));
            journey.type(amount);
            QVERIFY(journey.click(journey.uiText("settle_return")) &&
                    journey.waitForText(journey.uiText("underway_look")));
            QVERIFY(journey.click(journey.uiText("close_label")) &&
                    journey.waitForTextGone(journey.uiText("underway_look")));
        }
        QVERIFY(correctPaidAmount("-20"));
        QVERIFY(journey.waitForText("9110") && journey.waitForText("60.00"));
    }

    // Two rooms check out, and a guest in the third one stays. The amount that is held on that guest's card must be
    // neither released nor offered for release.
    void onlyHeldAmountsOfDepartingGuestsAreShown()
    {
        Journey journey("some-rooms");
        HotelDatabase hotel(journey.temporaryFolder.filePath("hotel.db"));
        hotel.run("update master_base set master_id = 10001, rmno = '201' where id = 10004");
        hotel.run("insert into accredit(accnt, ta_code, card_no, amount) values (10004, '9100', '62221111', 300), "
                  "(10045, '9100', '62222222', 80)");
        QVERIFY(journey.logInAndOpenFolio("201"));
        journey.pressKey("Alt+X");
        QVERIFY(journey.waitForText(journey.uiText("yesLabel")));
        journey.takeScreenshot("release");
        journey.pressKey("Return"); // the amount held for the remaining guest isn't released
        QVERIFY(journey.waitForTextGone(journey.uiText("yesLabel")));
        QVERIFY(openPayment(journey, "Alt+M"));
        journey.type("100\n\n");
        QVERIFY(confirmEarlyDeparture(journey) && journey.waitForText("-2986.00"));
        // The refund of 100 was posted to room 201. The user deselects this room, and the other rooms have no balance.
        // They are checked out only when the user confirms it, and not by the earlier refund.
        hotel.run("insert into account(accnt, rmno, ta_code, arrange_code, charge) select id, rmno, '1000', '1', 1000 "
                  "from master_base where rmno in ('705', '803') and sta = 'I'");
        QVERIFY(journey.click("201 张秋月"));
        journey.pressKey("Space");
        QVERIFY(journey.waitForText(journey.uiText("settle_leave")) &&
                journey.waitForTextGone(journey.uiText("money_colon")));
        QVERIFY(journey.waitForText(journey.uiText("settle_elsewhere")
                                        .replace("{0}", journey.uiText("refund_of").replace("{0}", "100.00"))
                                        .replace("{1}", "201 张秋月")));
        journey.type("\n");
        QVERIFY(confirmEarlyDeparture(journey) && journey.waitForTextGone(journey.uiText("settle_owed")));
        const auto isCardShown = [&](const QString &card) { return !journey.visibleTexts().filter(card).isEmpty(); };
        QVERIFY(journey.waitUntil([&] { return isCardShown("2222") || isCardShown("1111"); }));
        QTest::qWait(500);
        journey.takeScreenshot("held");
        QVERIFY(isCardShown("2222") && !isCardShown("1111"));
    }

    // The guest pays a part by phone, then with the pre-authorisation from the check-in, and the rest with the same
    // card.
    void preauthorisationIsUsedBeforeNewCardPayment()
    {
        Journey journey("held");
        QVERIFY(journey.logInAndOpenFolio());
        journey.pressKey("Alt+Y");
        QVERIFY(journey.focusField(QLocale::c().toString(QDate::currentDate(), "yyyy-MM-dd ddd")));
        journey.takeScreenshot("nights");
        journey.pressKey("Escape");
        QVERIFY(enterCharge(journey, "1000", "1200.00"));
        journey.pressKey("Alt+W");
        QVERIFY(journey.focusField(journey.uiText("folio_item")));
        journey.type("W02\t2");
        journey.takeScreenshot("article");
        journey.type("\n\n");
        QVERIFY(journey.waitForText("16.00 (1)"));
        // A payment by phone includes the whole balance, not only the line that was just posted, even after a preview.
        QVERIFY(openPayment(journey));
        journey.pressKey("Escape");
        QVERIFY(journey.waitForTextGone(journey.uiText("settle_owed")));
        journey.pressKey("Alt+Q");
        QVERIFY(confirmEarlyDeparture(journey) && journey.waitForText(journey.uiText("phone_code")));
        QVERIFY(journey.waitForText("216.00"));
        journey.takeScreenshot("phone");
        journey.pressKey("Escape");
        QVERIFY(journey.waitForTextGone(journey.uiText("phone_code")));
        for (const QString amount : {"80", "150"}) {
            journey.pressKey("Alt+4");
            QVERIFY(journey.click(journey.uiText("pre_auth")));
            QVERIFY(journey.focusField(journey.uiText("money_colon")));
            journey.type(amount + "\n\n");
            QVERIFY(journey.waitForText(journey.uiText("card_as_usual")));
            journey.pressKey("Return");
            QVERIFY(journey.waitForText(journey.uiText("preauth_taken").replace("{0}", amount + ".00")));
            journey.pressKey("Alt+6");
            QVERIFY(journey.waitForText(journey.uiText("folio_post")));
            if (amount == "150")
                break;
            journey.pressKey("Alt+X"); // removes the first amount, which was too small
            QVERIFY(journey.waitForText(journey.uiText("yesLabel")));
            journey.takeScreenshot("release");
            journey.pressKey("Return");
            QVERIFY(journey.waitForText(journey.uiText("card_back_now")));
            journey.pressKey("Return");
            QVERIFY(journey.waitForText(journey.uiText("card_released")));
        }
        QVERIFY(openPayment(journey));
        QVERIFY(journey.waitForText("216.00"));
        journey.pressKey("Shift+Tab");
        journey.type("9200\t50\n280000000000000001\n"); // a barcode scanner sends Enter at the end
        QVERIFY(journey.waitForText(journey.uiText("settle_part")
                                        .replace("{0}", journey.uiText("payment_of").replace("{0}", "50.00"))
                                        .replace("{1}", "166.00")));
        QVERIFY(journey.focusField(journey.uiText("payment_colon"), "Shift+Tab"));
        journey.type("9100\t\n\n");
        QVERIFY(journey.waitForText(journey.uiText("card_held_first")));
        journey.takeScreenshot("card");
        journey.pressKey("Return");
        QVERIFY(journey.waitForText(journey.uiText("card_as_usual")));
        journey.pressKey("Return");
        QVERIFY(journey.waitForTextGone(journey.uiText("card_held_first")));
        QVERIFY(journey.waitForText("16.00"));
        QVERIFY(journey.waitForText(journey.uiText("card_as_usual")));
        journey.pressKey("Return");
        QVERIFY(journey.waitForTextGone(journey.uiText("settle_owed")));
        QVERIFY(journey.waitForText("B8;"));
        journey.takeScreenshot("gone");

        // The wrong guest was checked out. The user undoes the check-out. The pre-authorised amount is held on the card
        // again.
        journey.pressKey("Alt+V");
        QVERIFY(journey.waitForText(journey.uiText("yesLabel")));
        journey.pressKey("Return");
        QVERIFY(journey.waitForTextGone("B8;") && journey.click("150.00"));
        journey.pressKey("Alt+K");
        QVERIFY(journey.waitForText(journey.uiText("settle_return")));
        QTest::qWait(1100); // the payment form ignores keys until the user could read it
        journey.type("\n\n");
        QVERIFY(journey.waitForText(journey.uiText("card_back_now")));
        journey.pressKey("Return");
        QVERIFY(journey.waitForTextGone(journey.uiText("settle_owed")));
        HotelDatabase hotel(journey.temporaryFolder.filePath("hotel.db"));
        QCOMPARE(hotel.queryValue("select ta_code || ' ' || pay from account order by id desc"), "9100 -150");
    }

    // A part of the bill is paid with a held amount, and the user cancels the card payment of the rest. The next time,
    // the result of the rest is unknown.
    void partOfCardPaymentIsReported()
    {
        Journey journey("part-by-card");
        HotelDatabase hotel(journey.temporaryFolder.filePath("hotel.db"));
        const auto insertHold = "insert into accredit(accnt, ta_code, amount) values (10057, '9120', 200)";
        hotel.run(insertHold);
        QVERIFY(journey.logInAndOpenFolio());
        QVERIFY(enterCharge(journey, "1000", "1490.00"));
        const auto payWithHeldAmount = [&](const QString &due, const QString &rest) {
            if (!journey.waitForText(due) || !journey.focusField(journey.uiText("payment_colon"), "Shift+Tab"))
                return false;
            journey.type("9100\t\n\n");
            return journey.waitForText(journey.uiText("card_held_first")) &&
                   journey.click(journey.uiText("settle_take")) && journey.click(journey.uiText("card_as_usual")) &&
                   journey.waitForText(rest) && journey.waitForText(journey.uiText("card_as_usual"));
        };
        const auto partialPaymentText = [&](const QString &paid, const QString &due) {
            const auto payment = journey.uiText("payment_of").replace("{0}", paid);
            return journey.uiText("settle_part").replace("{0}", payment).replace("{1}", due);
        };
        QVERIFY(openPayment(journey) && payWithHeldAmount("490.00", "290.00"));
        journey.pressKey("Escape");
        QVERIFY(journey.click(journey.uiText("okLabel")) && journey.click(journey.uiText("cancelLabel")));
        QVERIFY(journey.waitForText(partialPaymentText("200.00", "290.00")));

        hotel.run(insertHold);
        QVERIFY(payWithHeldAmount("290.00", "90.00"));
        QVERIFY(journey.setDeviceBehaviour(IntSocketUtil::POS301, "lose"));
        QVERIFY(journey.click(journey.uiText("card_as_usual")));
        const auto isResultShown = [&] {
            const auto notes = journey.visibleTexts().filter(partialPaymentText("200.00", "90.00"));
            const auto unknownResult = journey.uiText("card_unknown").section("{0}", 1).section("{1}", 0, 0);
            return !notes.filter(unknownResult).isEmpty();
        };
        QVERIFY(journey.waitUntil(isResultShown));
        journey.takeScreenshot("unknown");
    }

    // The user opens the folio while the terminal is working, and then enters the same pre-authorisation again. The
    // program reports that the first one is still pending. The user then selects a deposit, but the terminal's reply is
    // still that to the pre-authorisation.
    void pendingPreauthorisationIsNotRepeated()
    {
        Journey journey("deposit-once");
        HotelDatabase(journey.temporaryFolder.filePath("hotel.db"))
            .run("insert into accredit(accnt, ta_code, amount) values (10057, '9200', 70)");
        QVERIFY(journey.logInAndOpenFolio());
        QVERIFY(journey.setDeviceBehaviour(IntSocketUtil::POS301, "slow"));
        journey.pressKey("Alt+4");
        QVERIFY(journey.click(journey.uiText("pre_auth")));
        QVERIFY(journey.focusField(journey.uiText("money_colon")));
        journey.type("80\n\n");
        QVERIFY(journey.waitForText(journey.uiText("card_as_usual")));
        journey.pressKey("Return");
        journey.pressKey("Alt+6");
        QVERIFY(journey.waitForText(journey.uiText("folio_post")));
        journey.pressKey("Alt+4");
        journey.type("\n\n");
        const auto pendingHold = journey.uiText("hold_of").replace("{0}", "80.00");
        QVERIFY(journey.waitForText(journey.uiText("taking_open").replace("{0}", pendingHold)));
        journey.takeScreenshot("again");
        QTest::qWait(1100); // clicks that directly follow a rejected key are discarded with it
        QVERIFY(journey.click(journey.uiText("simple_m_prePay")));
        QVERIFY(journey.waitForText(journey.uiText("deposit_take")));
        journey.pressKey("Escape");
        QVERIFY(journey.waitForText(journey.uiText("hold_unknown").replace("{0}", "80.00")));
        QVERIFY(journey.click(journey.uiText("noLabel")));
        QVERIFY(journey.setDeviceBehaviour(IntSocketUtil::POS301, "done"));
        QVERIFY(journey.waitForText(journey.uiText("preauth_taken").replace("{0}", "80.00")));
        QVERIFY(!journey.visibleTexts().contains(journey.uiText("card_as_usual")));

        // After the cash deposit is refunded at the check-out, the program offers to release the pre-authorisation,
        // too.
        QTest::qWait(1100); // keys that directly follow a rejected key are discarded with it
        journey.pressKey("Alt+6");
        QVERIFY(journey.waitForText(journey.uiText("folio_post")));
        QVERIFY(openPayment(journey));
        QVERIFY(journey.waitForText("-1000.00"));
        journey.type("\n\n");
        QVERIFY(journey.waitForTextGone(journey.uiText("settle_owed")));
        const auto isRefundShown = [&] {
            return !journey.visibleTexts().filter(QRegularExpression("80.00 .*\\*2222$")).isEmpty();
        };
        QVERIFY(journey.waitUntil(isRefundShown));
        journey.takeScreenshot("held");
        QVERIFY(journey.answerNotice(journey.uiText("card_release")));
        QVERIFY(journey.waitForText(journey.uiText("yesLabel")));
        journey.pressKey("Return");
        QVERIFY(journey.waitForText(journey.uiText("card_back_now")));
        journey.pressKey("Return");
        QVERIFY(journey.waitForText(journey.uiText("card_released")));
        QVERIFY(!isRefundShown());
        // The card terminal can't release the amount that is held by phone.
        QVERIFY(!journey.visibleTexts().filter("70.00 ").isEmpty());
    }

    // The reply to a deposit is lost. When the user then posts a charge, the program reports that the deposit has
    // arrived. The form must not contain it any more, so that it isn't sent again.
    void arrivedDepositIsRemovedFromForm()
    {
        Journey journey("deposit-lost");
        QVERIFY(journey.logInAndOpenFolio());
        journey.sendHotelCommand("trouble?call=saveAccount&kind=cut");
        journey.sendHotelCommand("trouble?call=listAccountByAccnt&kind=cut&times=2");
        journey.pressKey("Alt+4");
        QVERIFY(journey.focusField(journey.uiText("money_colon")));
        journey.type("300\n\n");
        QVERIFY(journey.waitForText(journey.uiText("underway_look")));
        QVERIFY(journey.click(journey.uiText("close_label")));
        QVERIFY(journey.waitForTextGone(journey.uiText("underway_look")));
        journey.pressKey("Alt+6");
        QVERIFY(journey.waitForText(journey.uiText("folio_post")));
        journey.pressKey("Alt+E");
        QVERIFY(journey.focusField(journey.uiText("charge_code_colon")));
        journey.type("2020\t58\n\n");
        QVERIFY(journey.click(journey.uiText("okLabel")));
        QTest::qWait(1100);
        journey.type("\n");
        QVERIFY(journey.waitForText("58.00 (1)"));
        journey.pressKey("Alt+4");
        QVERIFY(journey.waitForText(journey.uiText("deposit_take")));
        QVERIFY(!journey.visibleTexts().contains("300.00"));
    }

    // During a refund to a card, the user can't select other rooms or refund the same amount in cash.
    void billIsLockedDuringPayment()
    {
        Journey journey("rooms-of-a-bill");
        QVERIFY(journey.logInAndOpenFolio("201"));
        QVERIFY(journey.waitForText("3000.00 (3)"));
        QVERIFY(journey.setDeviceBehaviour(IntSocketUtil::POS301, "slow"));
        QVERIFY(openPayment(journey, "Alt+M"));
        QVERIFY(journey.waitForText("-2955.00"));
        journey.pressKey("Shift+Tab");
        journey.type("9100\t\n\n");
        QVERIFY(confirmEarlyDeparture(journey) && journey.click(journey.uiText("card_back_now")));
        QVERIFY(journey.waitForText(journey.uiText("settle_taking")));
        for (const auto &blockedWidget : {QString("705 张小雨"), journey.uiText("settle_return")})
            QVERIFY(!journey.tryClick(blockedWidget));
        journey.pressKey("Space");
        journey.pressKey("Escape");
        journey.takeScreenshot("paying");
        QVERIFY(journey.setDeviceBehaviour(IntSocketUtil::POS301, "done"));
        QVERIFY(journey.waitForTextGone(journey.uiText("settle_owed")));
        HotelDatabase hotel(journey.temporaryFolder.filePath("hotel.db"));
        QCOMPARE(hotel.queryValue("select pay from account order by id desc").toInt(), -2955);
    }

    // The result of a refund for room 705 is unknown when room 201 settles the bill of all linked rooms. The amount of
    // room 705 must not be refunded again in cash.
    void pendingRefundIsNotRepeatedInCash()
    {
        Journey journey("back-once");
        QVERIFY(journey.logInAndOpenFolio("705"));
        QVERIFY(journey.click(journey.uiText("vuz_guest_information")));
        QVERIFY(journey.waitForText("9000"));
        QVERIFY(journey.setDeviceBehaviour(IntSocketUtil::POS301, "lose"));
        QVERIFY(openPayment(journey));
        QVERIFY(journey.waitForText("-1000.00"));
        journey.pressKey("Shift+Tab");
        journey.type("9100\t\n\n");
        QVERIFY(journey.click(journey.uiText("card_back_now")));
        const auto refundText = journey.uiText("refund_of").replace("{0}", "1000.00");
        QVERIFY(journey.waitUntil([&] { return !journey.visibleTexts().filter(refundText).isEmpty(); }));
        QVERIFY(journey.click(journey.uiText("cancelLabel")));
        QVERIFY(journey.waitForTextGone(journey.uiText("settle_owed")));
        journey.pressKey("F1");
        journey.type("201\n");
        QVERIFY(journey.waitForText("201 张秋月    Balance: -955.00"));
        QVERIFY(openPayment(journey, "Alt+M"));
        QVERIFY(journey.waitForText("-2955.00"));
        journey.type("\n\n"); // the whole amount is refunded in cash
        QVERIFY(confirmEarlyDeparture(journey) && journey.waitForText(journey.uiText("card_unknown_wait")));
        journey.takeScreenshot("unknown");
        journey.pressKey("Return");
        QVERIFY(journey.setDeviceBehaviour(IntSocketUtil::POS301, "works"));
        QVERIFY(journey.waitForText("-1955.00"));
        QVERIFY(journey.click("201 张秋月"));
        journey.pressKey("Space");
        QVERIFY(journey.waitForText("-1000.00"));
        journey.takeScreenshot("rest");
        QVERIFY(journey.click(journey.uiText("settle_return")));
        QVERIFY(confirmEarlyDeparture(journey) && journey.waitForTextGone(journey.uiText("settle_owed")));
        HotelDatabase hotel(journey.temporaryFolder.filePath("hotel.db"));
        QCOMPARE(hotel.queryValue("select group_concat(pay) from (select pay from account order by id desc limit 2)"),
                 "-1000,-1000");
        QCOMPARE(hotel.queryValue(
                     "select group_concat(sta, '') from (select sta from master_base where rmno in ('201', '705', "
                     "'803') and sta in ('I', 'O') order by rmno)"),
                 "IOO");
    }

    // The card is charged, the terminal loses its connection, and then the workstation loses its power.
    void cardPaymentSurvivesPowerFailure()
    {
        Journey journey("terminal");
        QVERIFY(journey.logInAndOpenFolio());
        QVERIFY(enterCharge(journey, "1000", "1200.00"));
        QVERIFY(openPayment(journey));
        QVERIFY(journey.waitForText("200.00"));
        QVERIFY(journey.setDeviceBehaviour(IntSocketUtil::POS301, "lose"));
        journey.pressKey("Shift+Tab");
        journey.type("9100\t\n\n");
        QVERIFY(journey.waitForText(journey.uiText("card_as_usual")));
        journey.pressKey("Return");
        QVERIFY(journey.waitForText(journey.uiText("settle_taking")));
        QTest::qWait(3000); // by now the terminal has received the payment
        journey.takeScreenshot("lost");
        journey.restart();
        QVERIFY(journey.setDeviceBehaviour(IntSocketUtil::POS301, "works"));
        QVERIFY(journey.waitForText("Log in"));
        journey.type("zhou\tmivo\n");
        const auto paymentText = journey.uiText("payment_of").replace("{0}", "200.00");
        const auto guestName =
            HotelDatabase(journey.temporaryFolder.filePath("hotel.db"))
                .queryValue("select m.rmno || ' ' || g.name from master_base m join master_guest g on g.id = "
                            "m.id where m.rmno = '807' and m.sta = 'I'")
                .toString();
        QVERIFY(
            journey.waitForText(journey.uiText("card_settled").replace("{0}", paymentText).replace("{1}", guestName)));
        journey.takeScreenshot("found");

        // By default, the money is refunded to the card.
        QVERIFY(journey.click(journey.uiText("today_arriving")) && journey.click("807"));
        journey.pressKey("Return");
        QVERIFY(journey.click("Bank Card"));
        journey.pressKey("Alt+K");
        QVERIFY(journey.waitForText("-200.00"));
        QTest::qWait(1100);
        journey.type("\n\n");
        QVERIFY(journey.waitForText(journey.uiText("card_back_now")));
    }

    void settledBillIsNotPaidAgain()
    {
        Journey journey("settled-lines");
        QVERIFY(journey.logInAndOpenFolio("201"));
        QVERIFY(journey.click("This room") && journey.click("Minibar")); // selects all minibar charges
        journey.pressKey("Alt+K");
        QVERIFY(journey.waitForText(journey.uiText("settle_take")));
        // A partial payment is made although its reply is lost, and the rest is paid later.
        QTest::qWait(1100);
        for (const auto *trouble : {"saveAccount&kind=cut", "listAccountByAccnt&kind=fail",
                                    "listAccountByAccnt&kind="}) // takes effect first: the first query succeeds
            journey.sendHotelCommand(QStringLiteral("trouble?call=") + trouble);
        journey.type("20\n\n");
        QVERIFY(journey.click(journey.uiText("close_label")));
        QVERIFY(journey.waitForText("25.00"));
        QVERIFY(journey.click(journey.uiText("cancelLabel")) && journey.waitForTextGone(journey.uiText("settle_take")));
        journey.pressKey("Alt+Q"); // the payment by phone is limited to the same amount
        QVERIFY(journey.waitForText(journey.uiText("phone_code")) && journey.waitForText("25.00"));
        journey.pressKey("Escape");
        QVERIFY(journey.waitForTextGone(journey.uiText("phone_code")));
        journey.pressKey("Alt+K");
        QVERIFY(journey.waitForText(journey.uiText("settle_take")));
        HotelDatabase hotel(journey.temporaryFolder.filePath("hotel.db"));
        hotel.run("update account set close_flag = 'B', close_id = 77 where rmno = '201' and charge = 45");
        const auto totalPaidAmount = hotel.queryValue("select total(pay) from account");
        QTest::qWait(1100);
        journey.type("\n\n");
        QVERIFY(journey.waitForText(journey.uiText("settle_lines_gone")));
        QCOMPARE(hotel.queryValue("select total(pay) from account"), totalPaidAmount);
        QVERIFY(journey.click(journey.uiText("cancelLabel")) && journey.waitForTextGone("45.00"));
        journey.pressKey("Alt+F");
        QVERIFY2(journey.waitForText("B77"), "the bill of the partial payment must be selected");
    }

    // The reply to a charge is lost. The user closes the dialog and posts the charge again.
    void repeatedChargeIsReportedAsDuplicate()
    {
        Journey journey("typed-again");
        QVERIFY(journey.logInAndOpenFolio());
        for (const auto *trouble : {"saveAccount&kind=cut", "listAccountByAccnt&kind=fail"})
            journey.sendHotelCommand(QStringLiteral("trouble?call=") + trouble);
        const auto postCharge = [&] {
            journey.pressKey("Alt+E");
            const bool isFormOpen = journey.focusField(journey.uiText("charge_code_colon"));
            journey.type("2020\t58\n\n");
            return isFormOpen;
        };
        QVERIFY(postCharge() && journey.click(journey.uiText("close_label")) &&
                journey.click(journey.uiText("cancelLabel")));
        // The end of the message. Its beginning contains the time of the first charge, which varies.
        const auto alreadyPostedText = journey.uiText("underway_arrived").section("{1}", 1);
        const auto isDuplicateReported = [&] {
            return !journey.visibleTexts().filter(alreadyPostedText).filter("58.00").isEmpty();
        };
        QVERIFY(postCharge() && journey.waitUntil(isDuplicateReported));
        journey.takeScreenshot("arrived");
        journey.type("\n\n"); // Enter is pressed once more than necessary
        QVERIFY(journey.waitForTextGone(journey.uiText("charge_code_colon")) && !isDuplicateReported());
        QCOMPARE(HotelDatabase(journey.temporaryFolder.filePath("hotel.db"))
                     .queryValue("select count(*) from account where charge = 58"),
                 1);
    }

    void transferredChargeIsPaidOnce_data()
    {
        QTest::addColumn<bool>("isCoGuest");
        QTest::newRow("linked") << false;
        QTest::newRow("co-guest") << true;
    }
    // The folio of room 705 also shows a minibar charge of room 201. The user pays the charge in this folio, and the
    // server stops before its reply arrives.
    void transferredChargeIsPaidOnce()
    {
        QFETCH(bool, isCoGuest);
        Journey journey("settled-unheard");
        HotelDatabase hotel(journey.temporaryFolder.filePath("hotel.db"));
        if (isCoGuest)
            hotel.run("update master_base set master_id = 10001, link_id = 0 where rmno = '705' and sta = 'I'");
        QVERIFY(journey.logInAndOpenFolio("705"));
        QVERIFY(journey.click("Detail") && journey.click("45.00"));
        journey.pressKey("Alt+K");
        QVERIFY(journey.waitForText(journey.uiText("settle_take")));
        journey.sendHotelCommand("trouble?call=anticipatedCheckOut&kind=slow");
        QTest::qWait(1100);
        journey.type("\n\n");
        const auto settledLines =
            "select group_concat(charge || ' ' || pay) from (select * from account where rmno = '201' "
            "and close_flag = 'B' order by id)";
        QTRY_COMPARE(hotel.queryValue(settledLines), "45 0,0 45");
        journey.stopHotel();
        QVERIFY(journey.waitForText(journey.uiText("underway_look")));
        journey.startHotel();
        QVERIFY(journey.click(journey.uiText("underway_look")) && journey.waitForPasswordPrompt());
        journey.type("mivo\n");
        QVERIFY(journey.waitForTextGone(journey.uiText("settle_owed")) && journey.waitForTextGone("45.00"));
        QCOMPARE(hotel.queryValue(settledLines), "45 0,0 45");
    }

    void marketplaceGuaranteeIsExtended()
    {
        Journey journey("credit-stay");
        QVERIFY(journey.logInAndOpenFolio("501"));
        QVERIFY(journey.waitForText("1000.00 (1)"));
        QVERIFY(journey.click(journey.uiText("more")));
        journey.takeScreenshot("more");
        QVERIFY(journey.click(journey.uiText("offline_stay_credit")));
        QVERIFY(journey.waitForText("1047.00"));
        journey.takeScreenshot("order");
        QVERIFY(journey.click(journey.uiText("credit_extend")));
        QVERIFY(journey.click(journey.uiText("okLabel")));
        QVERIFY(journey.waitForText(journey.uiText("credit_extend_later")));
        journey.takeScreenshot("extend");
        journey.type(QDate::currentDate().addDays(9).toString("yyyyMMdd") + "\t\t349");
        QVERIFY(journey.click(journey.uiText("okLabel")));
        QVERIFY(journey.waitForText(journey.uiText("credit_done")));
    }
};

QTEST_GUILESS_MAIN(CheckOutJourney)
#include "check_out.moc"
