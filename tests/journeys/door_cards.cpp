#include "journey.h"

#include "store.h"

// Guests get their cards, lose one, and move to another room.
class DoorCardsJourney : public QObject
{
    Q_OBJECT

    static int cards(const Journey &journey, const QString &condition)
    {
        return Store(journey.folder.filePath("hotel.db"))
            .cell("select coalesce(sum(num), 0) from doorcard_log where " + condition)
            .toInt();
    }
    // The card is made and its message read.
    static bool made(Journey &journey, const QString &step)
    {
        if (!journey.shows(journey.text("write_card_success")))
            return false;
        journey.picture(step);
        journey.key("Return");
        return journey.hides(journey.text("write_card_success"));
    }
    static QString figures(const Journey &journey, int rooms, int cards)
    {
        return journey.text("door_card_figures")
            .replace("{0}", QString::number(rooms))
            .replace("{1}", QString::number(cards));
    }

private Q_SLOTS:
    void twoGuestsInARoom_data()
    {
        QTest::addColumn<QString>("room");
        QTest::addRow("en_US") << "Std Twin";
        QTest::addRow("zh_CN") << "标准双床房";
    }
    // Two cards for the room, the first with one key after the check-in, and one for who shares it; that one is lost.
    void twoGuestsInARoom()
    {
        const QString language = QTest::currentDataTag();
        Journey journey("door-cards-" + language, language);
        journey.setOption("reserve/auto_make_doorcard", "T");
        QVERIFY(journey.tellDevice("206", "card"));
        QVERIFY(journey.logIn("zhou"));
        journey.key("Ctrl+W");
        journey.type("2\t\tST\t506\tAda Berg\t\t02\tP1230001\t\t\tSE\t");
        journey.key("Alt+A");
        journey.type("Ben Berg\t\t02\tP1230002\t");
        journey.picture("sharer");
        QVERIFY(journey.goTo(journey.text("commission_code_colon")));
        journey.key("Tab");
        const auto question = "506 Ada Berg\n" + journey.text("make_door_card_tip");
        QVERIFY(journey.shows(question));
        journey.picture("question");
        journey.key("Return");
        QVERIFY(made(journey, "first"));
        QVERIFY(journey.shows(figures(journey, 1, 1)));
        journey.key("Return");
        QVERIFY(made(journey, "second"));
        QVERIFY(journey.shows(figures(journey, 1, 2)));
        journey.picture("window");

        QVERIFY(journey.click(journey.text("door_card_sharers")));
        QVERIFY(journey.shows(figures(journey, 1, 2))); // none until they have come
        journey.key("Tab");
        journey.key("Space"); // not for who has two
        journey.key("Alt+M");
        QVERIFY(journey.shows(journey.text("tack_door_card")));
        journey.picture("lay");
        journey.key("Return");
        QVERIFY(made(journey, "sharers"));
        QVERIFY(journey.shows(figures(journey, 1, 3)));
        QVERIFY(journey.click("Ben Berg"));
        journey.key("Alt+L");
        QVERIFY(journey.shows(journey.text("door_card_uncounted")));
        journey.picture("lost");
        journey.key("Return");
        QVERIFY(journey.shows(figures(journey, 1, 2)));
        QCOMPARE(cards(journey, "guest_name = 'Ada Berg'"), 2);
        QCOMPARE(cards(journey, "guest_name = 'Ben Berg'"), 0);
        // The lost one opens the door until there is a new one, not a copy, also when the window was closed meanwhile.
        const int before = cards(journey, "card_type = '1'");
        journey.key("Escape");
        journey.key("Alt+F12");
        QVERIFY(journey.shows(figures(journey, 1, 2)));
        journey.key("Return");
        QVERIFY(made(journey, "replaced"));
        QCOMPARE(cards(journey, "card_type = '1'"), before + 1);

        // Who shares the room has a window of their own, and would lock out the other one. That they should have left
        // an hour ago is said before.
        Store(journey.folder.filePath("hotel.db"))
            .run("update master_base set dep = datetime('now', 'localtime', '-1 hour') where id = (select id from "
                 "master_guest where name = 'Ben Berg')");
        journey.key("Escape");
        journey.key("F1");
        journey.type("Ben Berg\n");
        QVERIFY(journey.shows(journey.text("folio_post")));
        journey.key("Alt+F12");
        QVERIFY(journey.shows(figures(journey, 1, 0)));
        journey.key("Return");
        const auto ended = [&] { return !journey.texts().filter(journey.text("door_card_ended")).isEmpty(); };
        QVERIFY(journey.waitsFor(ended));
        journey.picture("ended");
        QVERIFY(journey.click(journey.text("yesLabel")));
        QVERIFY(made(journey, "shared"));
        QCOMPARE(cards(journey, "card_type = '1'"), before + 1);
        QCOMPARE(cards(journey, "guest_name = 'Ben Berg'"), 1);
    }

    // Whoever types a deposit by then takes it with the next keys, and the card waits.
    void aDepositComesFirst()
    {
        Journey journey("door-cards-deposit");
        journey.setOption("reserve/auto_make_doorcard", "T");
        QVERIFY(journey.logIn("zhou"));
        journey.key("Ctrl+W");
        journey.type("2\t\tST\t506\tAda Berg\t\t02\tP1230001\t\t\tSE\t");
        QVERIFY(journey.goTo(journey.text("money_colon")));
        journey.type("500");
        QVERIFY(journey.shows("506 Ada Berg\n" + journey.text("make_door_card_tip")));
        journey.type("\n\n");
        QVERIFY(journey.shows(journey.text("deposit_taken").replace("{0}", "500.00")));
    }

    void threeRoomsAndADeadEncoder()
    {
        Journey journey("door-cards-dead");
        QVERIFY(journey.tellDevice("206", "card"));
        const auto room = Store(journey.folder.filePath("hotel.db"))
                              .cell("select rmno from master_base where link_id > 0 order by arr desc")
                              .toString();
        QVERIFY(journey.openFolio(room));
        journey.key("Alt+F12");
        QVERIFY(journey.click(journey.text("door_card_linked")));
        QVERIFY(journey.shows(figures(journey, 3, 0)));
        journey.picture("window");
        journey.key("Alt+M");
        QVERIFY(journey.shows(journey.text("tack_door_card")));
        journey.picture("lay");
        journey.key("Return");
        QVERIFY(made(journey, "first"));
        QVERIFY(journey.tellDevice("206", "close"));
        QVERIFY(journey.shows(journey.text("tack_door_card")));
        journey.key("Return");
        QVERIFY(journey.shows(journey.text("door_card_again")));
        journey.picture("dead");
        QVERIFY(journey.tellDevice("206", "works"));
        journey.key("Return");
        QVERIFY(journey.shows(journey.text("tack_door_card")));
        journey.key("Return");
        QVERIFY(made(journey, "second"));
        QVERIFY(journey.shows(journey.text("tack_door_card")));
        journey.key("Return");
        QVERIFY(made(journey, "third"));
        QVERIFY(journey.shows(figures(journey, 3, 3)));
    }

    // Where the program speaks to the encoder itself, a card that opens another door isn't written over.
    void anotherRoom()
    {
        Journey journey("door-cards-moved");
        journey.setOption("interface/use_new_doorcard", "T");
        Store(journey.folder.filePath("hotel.db")).run("delete from role_right where pattern = 'sys!noDoorcard'");
        QVERIFY(journey.tellDevice("206", "card"));
        QVERIFY(journey.openFolio());
        journey.key("Alt+F12");
        QVERIFY(journey.shows(figures(journey, 1, 0)));
        journey.key("Return");
        QVERIFY(made(journey, "before"));
        journey.key("Esc");
        journey.key("Alt+1");
        QVERIFY(journey.goTo(journey.text("room_no_colon")));
        journey.type("307\t2\t");
        QVERIFY(!journey.texts().contains("807"));
        journey.key("Alt+F12"); // the guest still lives where they were
        QVERIFY(journey.shows("807"));
        journey.key("Escape");
        journey.key("Alt+S");
        QVERIFY(journey.shows(journey.text("comm_save_success")));
        journey.key("Alt+F12");
        QVERIFY(journey.shows(figures(journey, 1, 0)));
        journey.key("Return");
        QVERIFY(journey.shows(journey.text("write_card_error")));
        journey.picture("refused");
        journey.key("Return");
        journey.key("Alt+X");
        QVERIFY(journey.shows(journey.text("logout_card_success")));
        journey.picture("cancelled");
        journey.key("Return");
        journey.key("Alt+M");
        QVERIFY(made(journey, "after"));
        QCOMPARE(cards(journey, "rmno = '807'"), 0);
        QCOMPARE(cards(journey, "rmno = '307'"), 1);
        // Whoever lost it needs nobody's leave.
        journey.key("Alt+L");
        QVERIFY(journey.shows(journey.text("door_card_uncounted")));
        QCOMPARE(cards(journey, "rmno = '307'"), 0);
    }

    // A card that was found leads to its guest, through the gateway or without it.
    void aFoundCard_data()
    {
        QTest::addColumn<QString>("isDirect");
        QTest::addRow("en_US") << "T";
        QTest::addRow("zh_CN") << "F";
    }
    void aFoundCard()
    {
        const QString language = QTest::currentDataTag();
        QFETCH(QString, isDirect);
        Journey journey("found-card-" + language, language);
        journey.setOption("interface/use_new_doorcard", isDirect);
        QVERIFY(journey.logIn("zhou"));
        journey.key("Ctrl+D");
        QVERIFY(journey.shows("Patrick O'Brien"));
        journey.picture("read");
        // They leave: the room is looked at, and then they pay.
        QVERIFY(journey.click(journey.text("door_card_check_room")));
        QVERIFY(journey.shows(journey.text("door_card_check_sent")));
        journey.key("Return");
        QVERIFY(journey.hides(journey.text("door_card_check_sent")));
        journey.key("Return");
        QVERIFY(journey.shows(journey.text("folio_post")));

        // A card for a room where nobody stays.
        journey.key("Alt+F12");
        QVERIFY(journey.shows(figures(journey, 1, 1)));
        QVERIFY(journey.click(journey.text("door_card_times")));
        journey.picture("times");
        journey.key("Esc");
        QVERIFY(journey.tellDevice("206", "card"));
        journey.key("Alt+T");
        journey.type("808");
        journey.picture("temporary");
        QVERIFY(journey.click(journey.text("okLabel")));
        QVERIFY(made(journey, "temporary-made"));
        QCOMPARE(cards(journey, "rmno = '808'"), 1);
        QVERIFY(journey.click(journey.text("door_card_log")));
        QVERIFY(journey.shows("C1001"));
        journey.picture("log");
    }

    void cardsOfTheStaff()
    {
        Journey journey("staff-cards");
        QVERIFY(journey.logIn("zhou"));
        QVERIFY(journey.click(journey.text("more")));
        QVERIFY(journey.click(journey.text("menu_special_cards")));
        QVERIFY(journey.goTo(journey.text("staff_card_port")));
        journey.type("1\t8888\t");
        QVERIFY(journey.click(journey.text("door_card_make")));
        QVERIFY(made(journey, "made"));
        QVERIFY(journey.shows(journey.text("staff_card_made").replace("{0}", "1")));
        QCOMPARE(Store(journey.folder.filePath("hotel.db")).cell("select count(*) from doorcard_manager_log").toInt(),
                 1);

        // Nobody leaves before the encoder is done.
        QVERIFY(journey.tellDevice("206", "stall"));
        QVERIFY(journey.click(journey.text("door_card_make")));
        journey.key("F12");
        QVERIFY(journey.shows(journey.text("encoder_busy")));
        journey.key("Return");

        QVERIFY(journey.click(journey.text("staff_card_setting")));
        journey.type("808\t");
        QVERIFY(journey.shows("0808"));
        journey.picture("setting");
    }
};

QTEST_GUILESS_MAIN(DoorCardsJourney)
#include "door_cards.moc"
