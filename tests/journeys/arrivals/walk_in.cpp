#include "journeys/journey.h"

#include "store.h"

// At the front desk without the mouse.
class WalkInJourney : public QObject
{
    Q_OBJECT

    // Two nights in a clean room of a type, which the list of rooms describes in these words.
    static bool room(Journey &journey, const QString &rmtype, const QString &listed)
    {
        journey.key("Ctrl+W");
        if (!journey.goTo(journey.text("inlive_days_colon")))
            return false;
        journey.type("2");
        journey.picture("stay");
        journey.key("Tab");
        return journey.goTo(journey.text("room_type_colon")) && roomOf(journey, rmtype, listed);
    }
    static bool roomOf(Journey &journey, const QString &rmtype, const QString &listed)
    {
        journey.type(rmtype);
        if (!journey.shows(journey.text("sellable")))
            return false;
        journey.type("\t");
        if (!journey.shows(listed))
            return false;
        journey.key("Down");
        journey.type("\n");
        return journey.goTo(journey.text("name_colon"));
    }
    static bool guest(Journey &journey, const QString &name, const QString &document)
    {
        journey.type(name + '\t');
        if (!journey.goTo(journey.text("card_no_type_colon")))
            return false;
        journey.type("02\t" + document + '\t');
        if (!journey.goTo(journey.text("nationality_colon")))
            return false;
        journey.type("GB\t");
        return true;
    }
    // The last Tab of the rates checks the guest in.
    static bool checkedIn(Journey &journey)
    {
        if (!journey.goTo(journey.text("commission_code_colon")))
            return false;
        journey.key("Tab");
        return journey.shows(journey.text("deposit_take")) && journey.goTo(journey.text("money_colon"));
    }
    static bool deposit(Journey &journey, const QString &amount)
    {
        journey.type(amount + "\n\n");
        return journey.shows(journey.text("deposit_taken").replace("{0}", amount));
    }

private Q_SLOTS:
    void aGuestWalksIn_data()
    {
        QTest::addColumn<QString>("listed");
        QTest::addRow("zh_CN") << "标准双床房";
        QTest::addRow("en_US") << "Std Twin";
    }
    // One is read from an identity card, the other typed.
    void aGuestWalksIn()
    {
        const QString language = QTest::currentDataTag();
        Journey journey("walk-in-" + language, language);
        QVERIFY(journey.logIn("lin"));
        QFETCH(QString, listed);
        QVERIFY(room(journey, "ST", listed));
        journey.key("Down");
        QVERIFY(journey.shows("990101199005170220"));
        journey.key("Down");
        journey.type("\n");
        QVERIFY(journey.shows("1990-05-17"));
        journey.picture("guest");
        journey.key("Alt+A");
        QVERIFY(guest(journey, "Nora O'Neil", "P7001234"));
        journey.picture("sharer");
        QVERIFY(journey.goTo(journey.text("room_rate_type")));
        journey.picture("rate");
        QVERIFY(checkedIn(journey));
        journey.type("80");
        journey.key("Ctrl+W"); // the money isn't in the till yet
        const auto question = journey.text("deposit_not_taken").replace("{0}", "80.00");
        QVERIFY(journey.shows(question));
        journey.type("\n");
        QVERIFY(journey.hides(question));
        QVERIFY(deposit(journey, "500.00"));
        journey.picture("deposit");
        journey.key("Alt+6");
        QVERIFY(journey.shows("9000"));
        journey.picture("folio");
    }

    // Who has booked by telephone comes to the desk like anybody else.
    void whoIsExpectedIsntCheckedInTwiceUnasked()
    {
        Journey journey("expected");
        QVERIFY(journey.logIn("lin"));
        QVERIFY(room(journey, "ST", "Std Twin"));
        QVERIFY(guest(journey, "Anna Lindqvist", "P5010105"));
        journey.key("Alt+A");
        QVERIFY(guest(journey, "Bo Berg", "P7005005"));
        const auto day = [](int days) { return QDate::currentDate().addDays(days).toString("MM-dd"); };
        const auto question =
            journey.text("check_in_reserved") + "\nStandard King 林安娜 " + day(0) + '/' + day(1) + " 388.00";
        Store hotel(journey.folder.filePath("hotel.db"));
        hotel.run(
            "update master_guest set id_no = '', name = '林安娜', name2 = 'LINDQVIST ANNA' where id_no = 'P5010105'");
        journey.key("Alt+S");
        QVERIFY(journey.shows(question));
        const auto stays = [&] {
            return hotel.cell("select count(*) from master_guest where name = 'Anna Lindqvist'").toInt();
        };
        const int before = stays();
        journey.key("Return");
        QVERIFY(journey.shows(journey.text("resrv_arrange_all")));
        for (const auto *name : {"Bo Berg", "Anna Lindqvist"}) {
            QVERIFY(journey.rings(journey.text("document_not_reserved")
                                      .replace("{0}", name)
                                      .replace("{1}", journey.text("quick_reg_model"))));
            QVERIFY(journey.click(journey.text("okLabel")));
        }
        QVERIFY(journey.click(journey.text("back")) && journey.shows("506 Anna Lindqvist"));
        journey.tellHotel("trouble?call=findSearchCondition&kind=stall"); // holds up nobody
        journey.key("Alt+S");
        QVERIFY(journey.shows(question));
        QCOMPARE(stays(), before);
        // There they have come in meanwhile.
        journey.key("Escape");
        hotel.run("update master_base set sta = 'I', rsv_id = 1 where id = (select id from master_guest where name = "
                  "'林安娜')");
        journey.key("Alt+S");
        QVERIFY(journey.shows(
            QString(question).replace(journey.text("check_in_reserved"), journey.text("check_in_again"))));
        QVERIFY(journey.click(journey.text("check_in")));
        QTRY_COMPARE(stays(), before + 1);
    }

    // The form that was left for the reservation goes with the check-in.
    void whoComesInByTheReservationIsntTypedAnyMore()
    {
        Journey journey("left");
        QVERIFY(journey.logIn("lin"));
        QVERIFY(room(journey, "ST", "Std Twin"));
        QVERIFY(guest(journey, "Anna Lindqvist", "P5010105"));
        const auto other = journey.text("note_produce_rema") + " Anna Lindqvist " + journey.text("res");
        QVERIFY(journey.shows(other));
        journey.key("Alt+S");
        QVERIFY(journey.click(journey.text("self_reservation")));
        QVERIFY(journey.hides(other)); // it is this one
        QVERIFY(journey.click(journey.text("resrv_arrange_all")) && journey.shows("703"));
        QVERIFY(journey.click(journey.text("check_in")));
        QVERIFY(journey.shows(journey.text("resrv_sta_in_house")));
        QVERIFY(journey.click(journey.text("back")) && journey.shows(journey.text("inlive_days_colon")));
        QVERIFY(!journey.texts().contains("506 Anna Lindqvist"));
    }

    void eachRateHasItsPrice()
    {
        Journey journey("rates");
        QVERIFY(journey.logIn("lin"));
        struct Kind
        {
            QString category, partner, partnerCode, ratecode, rmtype, room, price;
        };
        const Kind kinds[] = {{"C", "cmp_colon", "2", "", "ST", "Std Twin", "330.00"},
                              {"A", "agent_colon", "5", "", "SK", "Std King", "349.00"},
                              {"P", "salespro_code_colon", "LAKE", "PROMO", "SU", "Suite", "666.00"},
                              {"O", "", "", "FREE", "ST", "Std Twin", ""}};
        int number = 0;
        for (const auto &kind : kinds) {
            QVERIFY(room(journey, kind.rmtype, kind.room));
            QVERIFY(guest(journey, "Guest " + kind.category, "P800" + QString::number(++number)));
            QVERIFY(journey.goTo(journey.text("room_rate_type")));
            journey.type(kind.category + '\t');
            if (!kind.partner.isEmpty()) {
                QVERIFY(journey.goTo(journey.text(kind.partner)));
                journey.type(kind.partnerCode + '\n');
            }
            if (!kind.ratecode.isEmpty()) {
                QVERIFY(journey.goTo(journey.text("room_rate_code_colon")));
                journey.type(kind.ratecode + '\t');
            }
            QVERIFY(kind.price.isEmpty() || journey.shows(kind.price));
            journey.picture(kind.category);
            QVERIFY(checkedIn(journey));
            journey.key("Escape");
            QVERIFY(journey.shows("R10108"));
        }
    }

    // Three guests in a row, without a look at the screen, on a hotel that takes its time.
    void whoTypesDoesntWait()
    {
        Journey journey("fast");
        QVERIFY(journey.logIn("lin"));
        const auto theRest = journey.wayToCheckIn();
        journey.tellHotel("slow?ms=800");
        struct Guest
        {
            QString nights, rmtype, room, name, document, deposit;
        };
        const Guest guests[] = {{"2", "ST", "506", "Ann Able", "P1230001", "500"},
                                {"1", "ST", "605", "Bo Baker", "P1230002", "450"},
                                {"3", "SK", "703", "Cy Carter", "P1230003", "1200"}};
        for (const auto &guest : guests) {
            journey.key("Ctrl+W");
            journey.type(guest.nights + "\t\t" + guest.rmtype + '\t' + guest.room + '\t' + guest.name + "\t\t02\t" +
                         guest.document + '\t' + theRest + guest.deposit + "\n\n");
        }
        QVERIFY(journey.shows(journey.text("deposit_taken").replace("{0}", "1200.00")));
        QVERIFY(journey.texts().contains("1200.00 (1)")); // before the hotel tells the new sums
        journey.picture("end");
        Store hotel(journey.folder.filePath("hotel.db"));
        for (const auto &guest : guests) {
            const auto stays =
                hotel.rows("select m.pay, m.arr, m.dep, g.id_no, (select count(*) from account where accnt = "
                           "m.id) as lines from master_base m join master_guest g on g.id = m.id where "
                           "g.name = ? and m.rmno = ? and m.sta = 'I'",
                           {guest.name, guest.room});
            QCOMPARE(stays.size(), 1);
            const auto stay = [&](const char *field) { return value(stays[0], field).toString(); };
            QCOMPARE(stay("pay"), guest.deposit);
            QCOMPARE(stay("lines"), "1");
            QCOMPARE(stay("id_no"), guest.document);
            QCOMPARE(value(stays[0], "arr").toDate().daysTo(value(stays[0], "dep").toDate()), guest.nights.toInt());
        }
    }

    // Who saves before the price has come doesn't save that of another code.
    void aCodeIsSavedWithItsPrice()
    {
        Journey journey("late-price");
        QVERIFY(journey.logIn("lin"));
        QVERIFY(room(journey, "ST", "Std Twin"));
        QVERIFY(guest(journey, "Late Price", "P7005555"));
        QVERIFY(journey.goTo(journey.text("room_rate_type")));
        QVERIFY(journey.shows("388.00"));
        QVERIFY(checkedIn(journey));
        journey.key("Alt+3");
        QVERIFY(journey.goTo(journey.text("room_rate_code_colon")));
        journey.type("RACKB");
        journey.key("Alt+S");
        QVERIFY(journey.shows(journey.text("comm_save_success")));
        QVERIFY(journey.shows("427.00"));

        // One that the hotel didn't answer comes with the next try.
        const auto choose = [&](const QString &code) {
            journey.key("Alt+3");
            if (!journey.goTo(journey.text("room_rate_code_colon")))
                return false;
            journey.type(code);
            journey.key("Alt+S");
            return true;
        };
        journey.tellHotel("trouble?call=findRateCodeDetailByCodeRmtypeDate&kind=fail");
        QVERIFY(choose("RACK"));
        QVERIFY(journey.shows("Trouble, as ordered"));
        journey.key("Alt+S");
        QVERIFY(journey.shows("388.00"));

        // Nobody stays for nothing because a code has none.
        Store hotel(journey.folder.filePath("hotel.db"));
        hotel.run("update code_ratecode set share = null where code = 'RACKB'");
        QVERIFY(choose("RACKB"));
        QVERIFY(journey.shows(journey.text("house_price_no_define")));
        journey.picture("no-price");
        journey.key("Return");
        journey.key("Alt+S");
        QVERIFY(journey.shows(journey.text("houseprice_input_illeg")));
        QCOMPARE(hotel.cell("select ratecode || real_rate from master_base order by id desc limit 1"), "RACK388");
    }

    // Nor does who saves before the hotel has looked at a document.
    void aNumberIsLookedAtBeforeItIsSaved()
    {
        Journey journey("number");
        QVERIFY(journey.logIn("lin"));
        QVERIFY(room(journey, "ST", "Std Twin"));
        QVERIFY(guest(journey, "Late Number", "P7006666"));
        QVERIFY(checkedIn(journey));
        journey.key("Alt+2");
        QVERIFY(journey.goTo(journey.text("card_no_type_colon")));
        journey.type("01\t");
        Store hotel(journey.folder.filePath("hotel.db"));
        hotel.run("create table written(id_no)");
        hotel.run(
            "create trigger writes after update on master_guest begin insert into written values(new.id_no); end");
        journey.tellHotel("slow?ms=500");
        journey.type("110101199003071230");
        journey.key("Alt+S");
        QVERIFY(journey.shows(journey.text("card_no_exception")));
        QTest::qWait(1500); // keys of before are refused with it
        journey.key("Ctrl+A");
        journey.type("110101199003071233");
        journey.key("Alt+S");
        QTRY_COMPARE(hotel.cell("select group_concat(distinct id_no) from written"), "110101199003071233");
    }

    // Nor is a member's card left out, or does a code come through that a late list doesn't have, also where the last
    // Tab saves.
    void whatIsTypedLastIsLookedUpBeforeItIsSaved()
    {
        Journey journey("sales-person");
        Store hotel(journey.folder.filePath("hotel.db"));
        const auto inHouse = [&] {
            return hotel.cell("select count(*) from master_guest where name = 'Late Seller'").toInt();
        };
        QVERIFY(journey.logIn("lin"));
        QVERIFY(room(journey, "ST", "Std Twin"));
        QVERIFY(guest(journey, "Late Seller", "P7007777"));
        QVERIFY(journey.goTo(journey.text("vip_no_colon")));
        journey.type("V80001");
        journey.key("Alt+S");
        QVERIFY(journey.shows(journey.text("list_mem_charge_self_label")));
        QTest::qWait(500);
        QCOMPARE(inHouse(), 0);
        journey.key("Escape");
        journey.key("Alt+3");
        QVERIFY(journey.goTo(journey.text("res_type_colon")));
        journey.tellHotel("slow?ms=1500");
        journey.type("\tzz" + QString(4, '\t'));
        QVERIFY(journey.refuses("zz"));
        QCOMPARE(inHouse(), 0);
        journey.tellHotel("slow?ms=0");
        QVERIFY(checkedIn(journey));
        QCOMPARE(inHouse(), 1);
    }

    // By the hour, and for a month.
    void aStayHasItsKind()
    {
        Journey journey("kinds");
        QVERIFY(journey.logIn("lin"));
        struct Kind
        {
            QString name, ratecode, price;
        };
        for (const auto &[name, ratecode, price] : {Kind{"hourroom", "DAY", "136.00"}, {"long_package", "LONG", ""}}) {
            journey.key("Ctrl+W");
            QVERIFY(journey.goTo(journey.text("inlive_days_colon")));
            journey.key("Shift+Tab");
            for (int i = 0; i < (name == "hourroom" ? 1 : 2); ++i)
                journey.key("Right");
            QVERIFY(journey.goTo(journey.text("room_type_colon")));
            journey.picture(name);
            QVERIFY(roomOf(journey, "ST", "Std Twin"));
            journey.picture(name + "-room");
            QVERIFY(guest(journey, "Guest " + name, "P9" + ratecode));
            QVERIFY(journey.goTo(journey.text("room_rate_code_colon")));
            journey.type(ratecode + '\t');
            QVERIFY(price.isEmpty() || journey.shows(price));
            journey.picture(name + "-rate");
            QVERIFY(checkedIn(journey));
            journey.key("Escape");
            QVERIFY(journey.shows("R10108"));
        }
    }

    // Somebody else is quicker than the guest whose stay is being typed.
    void theNextGuestHasAnEmptyForm()
    {
        Journey journey("next-guest");
        QVERIFY(journey.logIn("lin"));
        journey.key("Ctrl+W");
        journey.type("2\t\tST\t506\tAnn Able\t");
        journey.key("Ctrl+W");
        journey.type("3\t\tSK\t703\tBo Baker\t");
        QVERIFY(journey.shows("703 Bo Baker"));
        journey.picture("next");
        journey.key("F8");
        QVERIFY(journey.click("506"));
        QVERIFY(journey.shows("506 Ann Able"));
        journey.picture("back");
        // Who comes after them lays down the document before a room is chosen.
        journey.key("Ctrl+W");
        QVERIFY(journey.goTo(journey.text("room_type_colon")));
        QTRY_VERIFY(journey.tellDevice("101", "lay"));
        QVERIFY(journey.shows("周敏"));
    }

    // The hotel finds it while the next guest is being typed.
    void aLateCardIsItsGuests_data()
    {
        QTest::addColumn<bool>("failsBefore");
        QTest::addRow("back") << false;
        QTest::addRow("power failure") << true;
    }
    void aLateCardIsItsGuests()
    {
        QFETCH(bool, failsBefore);
        Journey journey("late-card");
        QVERIFY(journey.logIn("lin"));
        const auto theRest = journey.wayToCheckIn();
        journey.tellHotel("trouble?call=listByMemberQueryDto&kind=slow");
        journey.key("Ctrl+W");
        journey.type("1\t\tST\t605\t沈若兰\t\t01\t990101198803121226\t");
        journey.key("Ctrl+W");
        journey.type("1\t\tSK\t703\tBo Baker\t\t");
        QVERIFY(journey.shows("703 Bo Baker"));
        QTest::qWait(5000);
        journey.type("02\tP1230002\t" + theRest);
        QVERIFY(journey.shows(journey.text("deposit_take")));
        Store hotel(journey.folder.filePath("hotel.db"));
        QCOMPARE(hotel.cell("select ratecode || member_no from master_base order by id desc limit 1"), "RACK");
        if (failsBefore) {
            journey.restart();
            QVERIFY(journey.logIn("lin"));
        } else {
            journey.key("Ctrl+W"); // in a form that is free
        }
        journey.key("F8");
        QVERIFY(journey.click("605"));
        QVERIFY(journey.shows("605 沈若兰"));
        QVERIFY(journey.shows("V80001"));
        journey.picture("back");
    }

    void typedChangesWait()
    {
        Journey journey("unsaved");
        QVERIFY(journey.logIn("lin"));
        QVERIFY(journey.click("Arrived today"));
        const auto open = [&] {
            if (!journey.click("807"))
                return false;
            journey.key("Return");
            return journey.shows("1000.00 (1)");
        };
        QVERIFY(open());
        journey.key("Alt+2");
        QVERIFY(journey.goTo("Name"));
        journey.type("Zoe");
        journey.key("Escape"); // to the home screen
        const auto question = journey.text("stay_unsaved_found");
        for (const auto *answer : {"Escape", "Return"}) {
            QVERIFY(open());
            QVERIFY(journey.shows(question));
            journey.key(answer);
            QVERIFY(journey.hides(question));
        }
        journey.key("Alt+2");
        QVERIFY(journey.shows("Zoe"));
    }
};

QTEST_GUILESS_MAIN(WalkInJourney)
#include "walk_in.moc"
