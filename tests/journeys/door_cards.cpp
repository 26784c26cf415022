#include "journey.h"

#include "hotel_database.h"

class DoorCardsJourney : public QObject
{
    Q_OBJECT

    static int issuedCardCount(const Journey &journey, const QString &condition)
    {
        return HotelDatabase(journey.temporaryFolder.filePath("hotel.db"))
            .queryValue("select coalesce(sum(num), 0) from doorcard_log where " + condition)
            .toInt();
    }
    // Waits until the card is written, and closes the message.
    static bool waitUntilCardIsWritten(Journey &journey, const QString &step)
    {
        if (!journey.waitForText(journey.uiText("write_card_success")))
            return false;
        journey.takeScreenshot(step);
        journey.pressKey("Return");
        return journey.waitForTextGone(journey.uiText("write_card_success"));
    }
    static QString cardCountText(const Journey &journey, int rooms, int cards)
    {
        return journey.uiText("door_card_figures")
            .replace("{0}", QString::number(rooms))
            .replace("{1}", QString::number(cards));
    }

private Q_SLOTS:
    void twoGuestsGetTheirCards_data() { addLanguageRows(); }
    // The main guest gets two cards. The co-guest gets one card and loses it.
    void twoGuestsGetTheirCards()
    {
        const QString language = QTest::currentDataTag();
        Journey journey("door-cards-" + language, language);
        journey.setHotelOption("reserve/auto_make_doorcard", "T");
        QVERIFY(journey.setDeviceBehaviour(IntSocketUtil::DOORCARD, "card"));
        QVERIFY(journey.logIn("zhou"));
        journey.pressKey("Ctrl+W");
        // Nights, room type, room, name, type and number of the document, and country.
        journey.type("2\t\tST\t506\tAda Berg\t\t02\tP1230001\t\t\tSE\t");
        journey.pressKey("Alt+A");
        journey.type("Ben Berg\t\t02\tP1230002\t");
        journey.takeScreenshot("sharer");
        QVERIFY(journey.focusField(journey.uiText("commission_code_colon")));
        journey.pressKey("Tab");
        const auto doorCardQuestion = "506 Ada Berg\n" + journey.uiText("make_door_card_tip");
        QVERIFY(journey.waitForText(doorCardQuestion));
        journey.takeScreenshot("question");
        journey.pressKey("Return");
        QVERIFY(waitUntilCardIsWritten(journey, "first"));
        QVERIFY(journey.waitForText(cardCountText(journey, 1, 1)));
        journey.pressKey("Return");
        QVERIFY(waitUntilCardIsWritten(journey, "second"));
        QVERIFY(journey.waitForText(cardCountText(journey, 1, 2)));
        journey.takeScreenshot("window");

        QVERIFY(journey.click(journey.uiText("door_card_sharers")));
        QVERIFY(journey.waitForText(cardCountText(journey, 1, 2))); // guests who haven't arrived get no card
        journey.pressKey("Tab");
        journey.pressKey("Space"); // excludes the guest who has two cards
        journey.pressKey("Alt+M");
        QVERIFY(journey.waitForText(journey.uiText("tack_door_card")));
        journey.takeScreenshot("lay");
        journey.pressKey("Return");
        QVERIFY(waitUntilCardIsWritten(journey, "sharers"));
        QVERIFY(journey.waitForText(cardCountText(journey, 1, 3)));
        QVERIFY(journey.click("Ben Berg"));
        journey.pressKey("Alt+L");
        QVERIFY(journey.waitForText(journey.uiText("door_card_uncounted")));
        journey.takeScreenshot("lost");
        journey.pressKey("Return");
        QVERIFY(journey.waitForText(cardCountText(journey, 1, 2)));
        QCOMPARE(issuedCardCount(journey, "guest_name = 'Ada Berg'"), 2);
        QCOMPARE(issuedCardCount(journey, "guest_name = 'Ben Berg'"), 0);
        // The next card must be a new one, because a copy would leave the lost card valid.
        const int newCardsBefore = issuedCardCount(journey, "card_type = '1'");
        journey.pressKey("Escape");
        journey.pressKey("Alt+F12");
        QVERIFY(journey.waitForText(cardCountText(journey, 1, 2)));
        journey.pressKey("Return");
        QVERIFY(waitUntilCardIsWritten(journey, "replaced"));
        QCOMPARE(issuedCardCount(journey, "card_type = '1'"), newCardsBefore + 1);

        // The co-guest gets a copy, because a new card would invalidate the main guest's. The dialog also warns that
        // the departure time has passed.
        HotelDatabase(journey.temporaryFolder.filePath("hotel.db"))
            .run("update master_base set dep = datetime('now', 'localtime', '-1 hour') where id = (select id from "
                 "master_guest where name = 'Ben Berg')");
        journey.pressKey("Escape");
        // The quick search would open the main guest's stay.
        QVERIFY(journey.click(journey.uiText("home")) && journey.click(journey.uiText("today_arriving")));
        QVERIFY(journey.click("Ben Berg"));
        journey.pressKey("Return");
        QVERIFY(journey.waitForText(journey.uiText("folio_post")));
        journey.pressKey("Alt+F12");
        QVERIFY(journey.waitForText(cardCountText(journey, 1, 0)));
        journey.pressKey("Return");
        const auto isDepartureWarningShown = [&] {
            return !journey.visibleTexts().filter(journey.uiText("door_card_ended")).isEmpty();
        };
        QVERIFY(journey.waitUntil(isDepartureWarningShown));
        journey.takeScreenshot("ended");
        QVERIFY(journey.click(journey.uiText("yesLabel")));
        QVERIFY(waitUntilCardIsWritten(journey, "shared"));
        QCOMPARE(issuedCardCount(journey, "card_type = '1'"), newCardsBefore + 1);
        QCOMPARE(issuedCardCount(journey, "guest_name = 'Ben Berg'"), 1);
    }

    // The program offers a door card while the user is typing a deposit. The next keys must complete the deposit.
    void doorCardWaitsForDeposit()
    {
        Journey journey("door-cards-deposit");
        journey.setHotelOption("reserve/auto_make_doorcard", "T");
        QVERIFY(journey.logIn("zhou"));
        journey.pressKey("Ctrl+W");
        journey.type("2\t\tST\t506\tAda Berg\t\t02\tP1230001\t\t\tSE\t");
        QVERIFY(journey.focusField(journey.uiText("money_colon")));
        journey.type("500");
        QVERIFY(journey.waitForText("506 Ada Berg\n" + journey.uiText("make_door_card_tip")));
        journey.type("\n\n");
        QVERIFY(journey.waitForText(journey.uiText("deposit_taken").replace("{0}", "500.00")));
    }

    void cardsAreWrittenAfterEncoderFailure()
    {
        Journey journey("door-cards-dead");
        QVERIFY(journey.setDeviceBehaviour(IntSocketUtil::DOORCARD, "card"));
        const auto room = HotelDatabase(journey.temporaryFolder.filePath("hotel.db"))
                              .queryValue("select rmno from master_base where link_id > 0 order by arr desc")
                              .toString();
        QVERIFY(journey.logInAndOpenFolio(room));
        journey.pressKey("Alt+F12");
        QVERIFY(journey.click(journey.uiText("door_card_linked")));
        QVERIFY(journey.waitForText(cardCountText(journey, 3, 0)));
        journey.takeScreenshot("window");
        journey.pressKey("Alt+M");
        QVERIFY(journey.waitForText(journey.uiText("tack_door_card")));
        journey.takeScreenshot("lay");
        journey.pressKey("Return");
        QVERIFY(waitUntilCardIsWritten(journey, "first"));
        QVERIFY(journey.setDeviceBehaviour(IntSocketUtil::DOORCARD, "close"));
        QVERIFY(journey.waitForText(journey.uiText("tack_door_card")));
        journey.pressKey("Return");
        QVERIFY(journey.waitForText(journey.uiText("door_card_again")));
        journey.takeScreenshot("dead");
        QVERIFY(journey.setDeviceBehaviour(IntSocketUtil::DOORCARD, "works"));
        journey.pressKey("Return");
        QVERIFY(journey.waitForText(journey.uiText("tack_door_card")));
        journey.pressKey("Return");
        QVERIFY(waitUntilCardIsWritten(journey, "second"));
        QVERIFY(journey.waitForText(journey.uiText("tack_door_card")));
        journey.pressKey("Return");
        QVERIFY(waitUntilCardIsWritten(journey, "third"));
        QVERIFY(journey.waitForText(cardCountText(journey, 3, 3)));
    }

    // A directly connected encoder can recognize the card of another room.
    void cardOfAnotherRoomIsNotOverwritten()
    {
        Journey journey("door-cards-moved");
        journey.setHotelOption("interface/use_new_doorcard", "T");
        HotelDatabase(journey.temporaryFolder.filePath("hotel.db"))
            .run("delete from role_right where pattern = 'sys!noDoorcard'");
        QVERIFY(journey.setDeviceBehaviour(IntSocketUtil::DOORCARD, "card"));
        QVERIFY(journey.logInAndOpenFolio());
        journey.pressKey("Alt+F12");
        QVERIFY(journey.waitForText(cardCountText(journey, 1, 0)));
        journey.pressKey("Return");
        QVERIFY(waitUntilCardIsWritten(journey, "before"));
        journey.pressKey("Esc");
        journey.pressKey("Alt+1");
        QVERIFY(journey.focusField(journey.uiText("room_no_colon")));
        journey.type("307\t2\t");
        QVERIFY(!journey.visibleTexts().contains("807"));
        journey.pressKey("Alt+F12"); // the guest is still in the previous room
        QVERIFY(journey.waitForText("807"));
        journey.pressKey("Escape");
        journey.pressKey("Alt+S");
        QVERIFY(journey.waitForText(journey.uiText("comm_save_success")));
        journey.pressKey("Alt+F12");
        QVERIFY(journey.waitForText(cardCountText(journey, 1, 0)));
        journey.pressKey("Return");
        QVERIFY(journey.waitForText(journey.uiText("write_card_error")));
        journey.takeScreenshot("refused");
        journey.pressKey("Return");
        journey.pressKey("Alt+X");
        QVERIFY(journey.waitForText(journey.uiText("logout_card_success")));
        journey.takeScreenshot("cancelled");
        journey.pressKey("Return");
        journey.pressKey("Alt+M");
        QVERIFY(waitUntilCardIsWritten(journey, "after"));
        QCOMPARE(issuedCardCount(journey, "rmno = '807'"), 0);
        QCOMPARE(issuedCardCount(journey, "rmno = '307'"), 1);
        // Reporting a lost card needs no permission.
        journey.pressKey("Alt+L");
        QVERIFY(journey.waitForText(journey.uiText("door_card_uncounted")));
        QCOMPARE(issuedCardCount(journey, "rmno = '307'"), 0);
    }

    // The English test uses an encoder with a direct connection, the Chinese one uses the device gateway.
    void readCardOpensItsGuest_data()
    {
        QTest::addColumn<QString>("isDirect");
        QTest::addRow("en_US") << "T";
        QTest::addRow("zh_CN") << "F";
    }
    void readCardOpensItsGuest()
    {
        const QString language = QTest::currentDataTag();
        QFETCH(QString, isDirect);
        Journey journey("found-card-" + language, language);
        journey.setHotelOption("interface/use_new_doorcard", isDirect);
        QVERIFY(journey.logIn("zhou"));
        journey.pressKey("Ctrl+D");
        QVERIFY(journey.waitForText("Patrick O'Brien"));
        journey.takeScreenshot("read");
        // The guest checks out: the room is inspected first, then the bill is paid.
        QVERIFY(journey.click(journey.uiText("door_card_check_room")));
        QVERIFY(journey.waitForText(journey.uiText("door_card_check_sent")));
        journey.pressKey("Return");
        QVERIFY(journey.waitForTextGone(journey.uiText("door_card_check_sent")));
        journey.pressKey("Return");
        QVERIFY(journey.waitForText(journey.uiText("folio_post")));

        journey.pressKey("Alt+F12");
        QVERIFY(journey.waitForText(cardCountText(journey, 1, 1)));
        QVERIFY(journey.click(journey.uiText("door_card_times")));
        journey.takeScreenshot("times");
        journey.pressKey("Esc");
        QVERIFY(journey.setDeviceBehaviour(IntSocketUtil::DOORCARD, "card"));
        journey.pressKey("Alt+T");
        journey.type("808");
        journey.takeScreenshot("temporary");
        QVERIFY(journey.click(journey.uiText("okLabel")));
        QVERIFY(waitUntilCardIsWritten(journey, "temporary-made"));
        QCOMPARE(issuedCardCount(journey, "rmno = '808'"), 1);
        QVERIFY(journey.click(journey.uiText("door_card_log")));
        QVERIFY(journey.waitForText("C1001"));
        journey.takeScreenshot("log");
    }

    void staffCardIsWritten()
    {
        Journey journey("staff-cards");
        QVERIFY(journey.logIn("zhou"));
        QVERIFY(journey.click(journey.uiText("more")));
        QVERIFY(journey.click(journey.uiText("menu_special_cards")));
        QVERIFY(journey.focusField(journey.uiText("staff_card_port")));
        journey.type("1\t8888\t");
        QVERIFY(journey.click(journey.uiText("door_card_make")));
        QVERIFY(waitUntilCardIsWritten(journey, "made"));
        QVERIFY(journey.waitForText(journey.uiText("staff_card_made").replace("{0}", "1")));
        QCOMPARE(HotelDatabase(journey.temporaryFolder.filePath("hotel.db"))
                     .queryValue("select count(*) from doorcard_manager_log")
                     .toInt(),
                 1);

        // The screen can't be closed while the encoder is working.
        QVERIFY(journey.setDeviceBehaviour(IntSocketUtil::DOORCARD, "stall"));
        QVERIFY(journey.click(journey.uiText("door_card_make")));
        journey.pressKey("F12");
        QVERIFY(journey.waitForText(journey.uiText("encoder_busy")));
        journey.pressKey("Return");

        QVERIFY(journey.click(journey.uiText("staff_card_setting")));
        journey.type("808\t");
        QVERIFY(journey.waitForText("0808"));
        journey.takeScreenshot("setting");
    }
};

QTEST_GUILESS_MAIN(DoorCardsJourney)
#include "door_cards.moc"
