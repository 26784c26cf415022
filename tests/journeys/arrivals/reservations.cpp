#include "journeys/journey.h"

#include "store.h"

// An agent on the telephone, without the mouse.
class ReservationsJourney : public QObject
{
    Q_OBJECT

    static bool begin(Journey &journey)
    {
        journey.type("lin\tmivo\n");
        if (!journey.shows("R10108"))
            return false;
        journey.key("Ctrl+R");
        return journey.goTo(journey.text("inlive_days_colon"));
    }
    static bool rooms(Journey &journey, const QString &rmtype, const QString &count)
    {
        if (!journey.goTo(journey.text("room_type_colon")))
            return false;
        journey.type(rmtype + '\t');
        if (!journey.goTo(journey.text("resrv_rooms_colon")))
            return false;
        journey.type(count + '\t');
        return journey.goTo(journey.text("room_rate_type"));
    }
    // The last Tab of the sales codes saves.
    static bool booked(Journey &journey, const QString &name)
    {
        journey.key("Alt+2");
        if (!journey.goTo(journey.text("res_p_colon")))
            return false;
        journey.type(name + '\t');
        if (!journey.goTo(journey.text("cellphone_colon")))
            return false;
        journey.type("13900011122\t");
        journey.picture("booker");
        if (!journey.goTo(journey.text("commission_code_colon")))
            return false;
        journey.picture("sales");
        journey.key("Tab");
        return journey.shows(journey.text("deposit_take"));
    }

private Q_SLOTS:
    void aCompanyReserves_data()
    {
        QTest::addColumn<QString>("company");
        QTest::addRow("zh_CN") << "北岸机械";
        QTest::addRow("en_US") << "北岸机械";
    }
    void aCompanyReserves()
    {
        const QString language = QTest::currentDataTag();
        Journey journey("reserve-" + language, language);
        QVERIFY(begin(journey));
        journey.type("2\t");
        QVERIFY(rooms(journey, "ST", "2"));
        journey.type("C\t");
        QVERIFY(journey.goTo(journey.text("cmp_colon")));
        journey.type("2\n");
        QVERIFY(journey.shows("330.00"));
        journey.picture("block");
        journey.key("Alt+A");
        QVERIFY(journey.goTo(journey.text("room_type_colon")));
        journey.type("SU\t");
        QVERIFY(journey.shows("755.00"));
        journey.picture("blocks");
        QVERIFY(booked(journey, "Ada Brook"));
        journey.picture("saved");

        // The caller wants it in writing, as a colleague has just noted it.
        Store hotel(journey.folder.filePath("hotel.db"));
        hotel.run("update master_base set remark = 'quiet' where id = (select max(id) from master_base)");
        journey.key("Alt+P");
        QVERIFY(journey.shows(journey.text("bills_print_choise")));
        journey.picture("print");
        QVERIFY(journey.click(journey.text("okLabel")));
        QTRY_VERIFY(!journey.prints().isEmpty());
        QFile paper(journey.folder.filePath("prints/" + journey.prints().constFirst()));
        QVERIFY(paper.open(QFile::ReadOnly) && journey.waitsFor([&] { return paper.readAll().contains("quiet"); }));

        // Looking at it changes nothing.
        journey.key("Alt+1");
        QVERIFY(journey.goTo(journey.text("arriving_colon")));
        journey.key("Shift+Tab");
        journey.key("Shift+Tab");
        journey.key("Right");
        QVERIFY(journey.shows("755.00"));
        journey.picture("looked-at");
        QVERIFY(journey.click(journey.text("detail")));
        QVERIFY(journey.shows(journey.text("res_detail_model")));
        journey.picture("detail");
        QVERIFY(journey.click(journey.text("close_label")));
        QVERIFY(journey.shows(journey.text("resrv_add_block")));
        journey.key("Escape");
        QVERIFY(journey.shows("R10108"));
        QVERIFY(!journey.texts().contains(journey.text("content_modify_not_save")));
    }

    // The company that pays was named with the second block only.
    void eachBlockHasACodeOfWhoPays()
    {
        Journey journey("codes");
        QVERIFY(begin(journey));
        journey.type("1\t");
        QVERIFY(rooms(journey, "ST", "1"));
        journey.key("Alt+A");
        QVERIFY(rooms(journey, "SU", "1"));
        const auto pays = [&] {
            journey.type("C\t");
            if (!journey.goTo(journey.text("cmp_colon")))
                return false;
            journey.type("2\n");
            return journey.shows("755.00");
        };
        QVERIFY(pays());
        // The company books as long as it pays.
        QVERIFY(journey.shows("北岸机械") && journey.goTo(journey.text("room_rate_type"), "Shift+Tab"));
        journey.type("R\t");
        QVERIFY(journey.hides("北岸机械") && journey.goTo(journey.text("room_rate_type"), "Shift+Tab"));
        QVERIFY(pays());
        journey.key("Alt+2");
        journey.type("Ada Brook\t");
        QVERIFY(journey.goTo(journey.text("cellphone_colon")));
        journey.type("13900011122\t");
        journey.key("Alt+S");
        QVERIFY(journey.refuses("RACK"));
        journey.type("CORP\t");
        journey.key("Alt+S");
        Store hotel(journey.folder.filePath("hotel.db"));
        QTRY_COMPARE(hotel.cell("select group_concat(b.ratecode || b.real_rate) from rsv_src b join master_guest g on "
                                "g.id = b.accnt where g.name = 'Ada Brook'"),
                     "CORP330,CORP755");
    }

    // One that was there before, opened from the day's arrivals.
    void lookingChangesNothing()
    {
        Journey journey("look");
        QVERIFY(journey.logIn("lin"));
        QVERIFY(journey.click("郭小雨"));
        journey.type("\n");
        QVERIFY(journey.shows("0 of 5 rooms assigned"));
        for (const auto *step : {"Alt+1", "Alt+2", "Alt+3"}) {
            journey.key(step);
            QTest::qWait(300);
        }
        journey.key("Escape"); // the list of the field
        journey.key("Escape");
        QVERIFY(journey.hides(journey.text("resrv_step_rooms")));
    }

    // Typed one below the other, before the rooms have numbers, and by two at once.
    void theGuestsOfAGroupGetTheirNames()
    {
        Journey journey("names");
        QVERIFY(journey.logIn("lin"));
        QVERIFY(journey.click("郭小雨"));
        journey.type("\n");
        QVERIFY(journey.shows("0 of 5 rooms assigned"));
        Store hotel(journey.folder.filePath("hotel.db"));
        QString all;
        const auto comes = [&](Journey &desk, const QString &name) {
            desk.type(name + '\n');
            all += name;
            return desk.waitsFor([&] {
                return all == hotel.cell("select group_concat(name, '') from (select name from master_guest g join "
                                         "master_base m on m.id = g.id where rsv_id = 10108 and m.id <> 10108 order by "
                                         "m.id)");
            });
        };
        // Begun at the end: she stands by then in the line that is clicked for the next one, and stays there.
        journey.key("End");
        journey.type(all = "Anna One");
        QVERIFY(journey.click("FA") && journey.shows(all));
        Journey colleague("names-beside", journey);
        QVERIFY(colleague.logIn("admin") && colleague.click("郭小雨"));
        colleague.type("\n");
        QVERIFY(colleague.shows("Anna One"));
        QVERIFY(comes(colleague, "Eve") && comes(journey, "Bert Two") && comes(journey, "Cora Three"));
        journey.picture("typed");
        // Also whoever was chosen may be another by now.
        hotel.run("update master_guest set name = 'Eva' where name = 'Eve'");
        QVERIFY(colleague.click("Eve"));
        colleague.type("Ernst\n");
        QVERIFY(colleague.waitsFor([&] { return !colleague.texts().filter("\nEva\n").isEmpty(); }));
        // The typed guests are four of the five.
        journey.key("Alt+1");
        QVERIFY(journey.shows("5 × FA"));
        // Who has a room pays its price, whatever the others' nights cost.
        QVERIFY(journey.click(journey.text("modify_label")));
        QVERIFY(journey.shows(QLocale::c().toString(QDate::currentDate(), "yyyy-MM-dd ddd")));
        QVERIFY(journey.hides(journey.text("cancelLabel")));
        journey.key("Escape");
        // What was changed before is saved first, or the room would be as it was.
        journey.key("Alt+2");
        QVERIFY(journey.goTo(journey.text("cellphone_colon")));
        journey.type("13911112222\t");
        journey.key("Alt+5");
        journey.type("Carl Three\n");
        QVERIFY(journey.shows(journey.text("resrv_save_first")) && journey.click(journey.text("okLabel")));
        journey.key("Alt+S");
        QVERIFY(journey.shows(journey.text("comm_save_success") + " R10108"));
        // And who leaves at once has given the name, too.
        journey.type("Carl Three\n");
        journey.key("F2");
        QTRY_VERIFY(hotel.cell("select count(*) from master_guest where name = 'Carl Three'").toInt() == 1);
    }

    // As they stand on the group's list, with a room whose guest isn't known yet, and two that come once more. One is
    // of another type than the next open line, and the first number was wrong.
    void roomsAndTheirGuestsAreTypedInTurn()
    {
        Journey journey("in-turn");
        Store hotel(journey.folder.filePath("hotel.db"));
        // The first room is a block of its own.
        const QString same = "accnt, arr_date, dep_date, rsv_arr_date, rsv_dep_date, ratecode, real_rate";
        for (const QString block : {"3, 'FA'", "1, 'DK'"})
            hotel.run("insert into rsv_src(rmnum, rmtype, " + same + ") select " + block + ", " + same +
                      " from rsv_src where accnt = 10108 limit 1");
        hotel.run("update rsv_src set rmnum = 1 where id = (select min(id) from rsv_src where accnt = 10108)");
        QVERIFY(journey.logIn("lin"));
        QVERIFY(journey.click("郭小雨"));
        journey.type("\n");
        QVERIFY(journey.shows("0 of 5 rooms assigned"));
        journey.type("709\n");
        QVERIFY(journey.shows("1 of 5 rooms assigned") && journey.click("709"));
        journey.type("209\n");
        QVERIFY(journey.answer(journey.text("yesLabel")));
        journey.type("Anna One\n709\n208\n209\nEve\n208\nBert Two\n");
        QTRY_COMPARE(hotel.cell("select group_concat(rmno || name) from (select rmno, name from master_guest g join "
                                "master_base m on m.id = g.id where rsv_id = 10108 and m.id <> 10108 order by rmno)"),
                     "208Bert Two,209Anna One,709郭小雨");
    }

    // Rooms and guests belong together in the order in which they were typed, also where one guest was known before.
    void allNumbersOrAllGuestsMayComeFirst()
    {
        const QString numbers = "605\n206\n506\n", names = "Anna One\nBert Two\nCora Three\n";
        for (const auto &[known, typed] :
             {std::pair(QString(), numbers + names), {"", names + numbers}, {"Dora", "604\n" + numbers + names}}) {
            Journey journey("columns");
            Store hotel(journey.folder.filePath("hotel.db"));
            const int count = known.isEmpty() ? 3 : 4;
            hotel.run("update rsv_src set rmnum = ?, rmtype = 'ST' where accnt = 10108", {count});
            QVERIFY(journey.logIn("lin"));
            QVERIFY(journey.click("郭小雨"));
            journey.type("\n");
            QVERIFY(journey.shows(QString("0 of %1 rooms assigned").arg(count)));
            if (!known.isEmpty()) {
                journey.type(known + '\n');
                QVERIFY(journey.shows(known) && journey.click(known));
            }
            journey.type(typed);
            const auto guests = [&] {
                return hotel.cell("select group_concat(rmno || name) from (select rmno, name from master_guest g join "
                                  "master_base m on m.id = g.id where rsv_id = 10108 and m.id <> 10108 and name <> "
                                  "'Dora' order by rmno)");
            };
            QTRY_COMPARE(guests(), "206Bert Two,506Cora Three,605Anna One");
            // Two are put right with the mouse.
            QVERIFY(journey.shows("Cora Three") && journey.click("Cora Three"));
            journey.type("Carla");
            QVERIFY(journey.click("Anna One"));
            QTRY_COMPARE(guests(), "206Bert Two,506Carla,605Anna One");
            journey.type("Hanna\n");
            QTRY_COMPARE(guests(), "206Bert Two,506Carla,605Hanna");
        }
    }

    // A letter was wrong; or somebody else comes.
    void aCorrectedNameKeepsItsGuest()
    {
        Journey journey("corrected");
        QVERIFY(journey.logIn("lin"));
        QVERIFY(journey.finds("Taylor"));
        journey.key("Return");
        QVERIFY(journey.shows("0 of 1 room assigned"));
        Store hotel(journey.folder.filePath("hotel.db"));
        const auto known = [&] { // to the only room and the reservation alike, but for how to reach who booked
            return hotel.cell("select group_concat(distinct g.name || ' ' || g.id_no || g.nation) || max(iif(m.id = "
                              "10123, '', g.mobile)) from master_guest g join master_base m on m.id = g.id where "
                              "m.rsv_id = 10123");
        };
        // Enter is the likelier answer, in the list of rooms and in the reservation's own form.
        for (const auto &[step, name, left] : {std::tuple("Alt+5", "Sandra Tayler", " P5010123US13900010123"),
                                               {"Alt+2", "Sandra Tailer", " P5010123US13900010123"},
                                               {"Alt+5", "Tom Taylor", " CN"},
                                               {"Alt+2", "Sue Reed", " CN"}}) {
            const bool inList = step == QLatin1String("Alt+5");
            journey.key(step);
            journey.type(inList ? QString(name) + '\n' : '\t' + QString(name) + '\t');
            if (!inList)
                journey.key("Alt+S");
            if (name != QLatin1String("Sue Reed")) { // nothing is known of Tom
                QVERIFY(journey.rings(journey.text("noLabel")));
                journey.key("Return");
            }
            QTRY_COMPARE(known().toString(), name + QString(left));
        }

        // And where its guest checks in.
        const auto numberOf = [&](const char *name) {
            return hotel.cell("select id_no from master_guest where name = ?", {name}).toString();
        };
        hotel.run(
            "update master_base set ratecode_category = 'R', ratecode = 'RACK', real_rate = 388 where id = 10016");
        QVERIFY(journey.finds("306"));
        journey.key("Return");
        QVERIFY(journey.shows(journey.text("check_in")));
        journey.key("Alt+2");
        // Who types the former name again has the former guest, at the price that was agreed.
        journey.type("王芳\t");
        QVERIFY(journey.hides("990101198612091618"));
        journey.key("Shift+Tab");
        journey.type("黄子轩\t");
        QVERIFY(journey.shows("990101198612091618"));
        // Or nearly, and leaves the field in the middle of it.
        journey.key("Shift+Tab");
        journey.type("黄\t");
        QVERIFY(journey.hides("990101198612091618"));
        journey.key("Shift+Tab");
        journey.type("黄子萱\t");
        QVERIFY(journey.shows("990101198612091618"));
        journey.key("Alt+S");
        QVERIFY(journey.rings(journey.text("noLabel")));
        journey.key("Return");
        QTRY_COMPARE(numberOf("黄子萱"), "990101198612091618");
        // A colleague who corrects the same letter has given the room to nobody else.
        hotel.run("update master_guest set name = '黄子轩' where name = '黄子萱'");
        journey.key("Shift+Tab");
        journey.type("黄子宣\t");
        journey.key("Alt+S");
        QVERIFY(journey.rings(journey.text("noLabel")));
        journey.key("Return");
        QVERIFY(journey.answer(journey.text("yesLabel")));
        QTRY_COMPARE(numberOf("黄子宣"), "990101198612091618");
        QCOMPARE(hotel.cell("select member_no || real_rate from master_base where id = 10016"), "M10016388");
    }

    // Both counted on two more rooms and another number.
    void aColleagueChangesItMeanwhile()
    {
        Journey journey("colleague");
        QVERIFY(journey.logIn("lin"));
        QVERIFY(journey.click("郭小雨"));
        journey.type("\n");
        QVERIFY(journey.shows("0 of 5 rooms assigned"));
        Store elsewhere(journey.folder.filePath("hotel.db"));
        elsewhere.run("update rsv_src set rmnum = 7 where accnt = 10108");
        elsewhere.run("update master_base set remark = 'two vegetarians' where id = 10108");
        journey.key("Alt+2");
        QVERIFY(journey.goTo(journey.text("cellphone_colon")));
        journey.type("13911112222\t");
        journey.key("Alt+S");
        QVERIFY(journey.shows("two vegetarians"));
        QVERIFY(journey.shows("13911112222"));
        journey.key("Alt+5");
        QVERIFY(journey.shows("0 of 7 rooms assigned"));
        // The caller is told six, and a colleague counts eight.
        elsewhere.run("update rsv_src set rmnum = 8 where accnt = 10108");
        journey.key("Alt+1");
        QVERIFY(journey.goTo(journey.text("resrv_rooms_colon")));
        journey.type("6\t");
        journey.key("Alt+S");
        QVERIFY(journey.answer(journey.text("yesLabel")));
        QVERIFY(journey.shows("0 of 6 rooms assigned"));
        QCOMPARE(elsewhere.cell("select rmnum from master_base where id = 10108").toInt(), 6);
    }

    // The card brings its holder, the rate and how long the room is kept. Who types on needn't wait for it.
    void aMemberReserves()
    {
        Journey journey("member-reserves");
        QVERIFY(begin(journey));
        QVERIFY(rooms(journey, "ST", "1"));
        journey.type("M\t");
        QVERIFY(journey.goTo(journey.text("vip_no_colon")));
        journey.type("13900020002\t");
        QVERIFY(journey.shows("V80002"));
        journey.type("\n");
        QVERIFY(journey.shows("MEMBB"));
        journey.type("MEMB\t\n");
        QVERIFY(journey.shows("341.00"));
        journey.picture("rate");
        journey.key("Alt+S");
        Store hotel(journey.folder.filePath("hotel.db"));
        const auto brought = [&](const QString &name) {
            return hotel.cell(
                "select m.member_no || ' ' || m.salesman || substr(m.cutoff_date, 11, 6) from master_base m join "
                "master_guest g on g.id = m.id where rsv_id = m.id and name = ?",
                {name});
        };
        QTRY_COMPARE(brought("程立"), "V80002 S01 22:00");

        journey.key("Ctrl+R");
        QVERIFY(journey.goTo(journey.text("room_rate_type")));
        journey.type("M\t");
        QVERIFY(journey.goTo(journey.text("vip_no_colon")));
        journey.type("13900020001\t");
        QVERIFY(journey.shows("V80001"));
        journey.tellHotel("trouble?call=findPersonWithCardByCardNo&kind=slow");
        journey.type("\n");
        journey.key("Alt+2");
        QVERIFY(journey.shows(journey.text("res_p_colon")));
        journey.picture("guest");
        // She pays like anybody else, and nobody has sold it by the card.
        journey.key("Alt+1");
        QVERIFY(journey.goTo(journey.text("room_rate_type")));
        journey.type("R\t");
        QVERIFY(journey.goTo(journey.text("room_rate_code_colon")));
        journey.type("RACK\t");
        journey.key("Alt+S");
        QTRY_COMPARE(brought("沈若兰"), "  20:00");
    }

    // The answer gets lost on its way, and the agent saves again.
    void anAnswerGetsLost()
    {
        Journey journey("lost-reservation");
        QVERIFY(begin(journey));
        QVERIFY(rooms(journey, "ST", "1"));
        journey.key("Alt+A");
        QVERIFY(rooms(journey, "SU", "2"));
        journey.tellHotel("trouble?call=saveReserve&kind=cut");
        QVERIFY(booked(journey, "Lost Answer"));
        // The suites aren't wanted, and are gone although nobody hears of it.
        journey.key("Alt+1");
        QVERIFY(journey.shows("1 × ST, 2 × SU") && journey.click("2"));
        journey.tellHotel("trouble?call=deleteRsvSrc&kind=cut");
        journey.key("Alt+Del");
        QVERIFY(journey.click(journey.text("yesLabel")) && journey.shows("1 × ST"));
        journey.key("Escape");
        QVERIFY(journey.shows("R10108"));
        QVERIFY(journey.shows("R10125"));
        QVERIFY(!journey.texts().contains("R10126"));
    }

    // The folio and what the reservation owes follow whatever is done there.
    void aReservationPays()
    {
        Journey journey("reservation-pays");
        QVERIFY(journey.logIn("zhou"));
        QVERIFY(journey.click("郭小雨"));
        journey.type("\n");
        QVERIFY(journey.shows("0 of 5 rooms assigned"));
        journey.key("Alt+6");
        QVERIFY(journey.shows("0/0"));
        journey.picture("folio");
        journey.key("Alt+E");
        QVERIFY(journey.goTo(journey.text("charge_code_colon")));
        journey.type("2020\t85\n\n");
        QVERIFY(journey.shows("85.00 (1)"));
        journey.key("Alt+O");
        QVERIFY(journey.shows(journey.text("settle_owed")));
        journey.picture("bill");
        journey.type("\n\n");
        QVERIFY(journey.hides(journey.text("settle_owed")));
        QVERIFY(journey.hides("2020"));
        journey.picture("paid");
        journey.key("Alt+V");
        QVERIFY(journey.click(journey.text("yesLabel")));
        QVERIFY(journey.shows("2020"));
        journey.picture("taken-back");
        journey.key("Alt+Z");
        QVERIFY(journey.shows("0 of 5 rooms assigned"));
    }

    // Four more rooms are to come, for which it is as well.
    void whoComesFirstLeavesTheDeposit()
    {
        Journey journey("deposit-of-all");
        Store hotel(journey.folder.filePath("hotel.db"));
        hotel.run("update room_no set room_sta = 'R', code = iif(code = '209', 'A209', code)");
        QVERIFY(journey.logIn("lin"));
        journey.tellHotel("trouble?call=listByRoomQueryDto&kind=stall"); // hands are faster than the free rooms
        QVERIFY(journey.click("郭小雨"));
        journey.type("\n");
        QVERIFY(journey.shows("0 of 5 rooms assigned"));
        journey.type("a201\n"); // a room, and no name
        QVERIFY(journey.shows("a201 isn't in the list."));
        journey.type("a209\n");
        QVERIFY(journey.shows("1 of 5 rooms assigned"));
        journey.key("Alt+4");
        QVERIFY(journey.goTo(journey.text("money_colon")));
        journey.type("1000\n\n");
        QVERIFY(journey.shows(journey.text("deposit_taken").replace("{0}", "1000.00")));
        journey.key("Alt+5");
        journey.key("Alt+I");
        QVERIFY(journey.shows(journey.text("vad_if_together")));
        for (int i = 0; i < 2; ++i) { // also once more than it takes
            journey.key("Return");
            QTest::qWait(500);
        }
        QCOMPARE(hotel.cell("select accnt from account where pay = 1000 order by id desc limit 1").toInt(), 10108);
    }

    // The caller doesn't come, and then does.
    void theOnlyRoomIsCancelledAndTakenBack()
    {
        Journey journey("only-room");
        Store hotel(journey.folder.filePath("hotel.db"));
        const auto state = [&] {
            return hotel.cell("select m.sta || b.rmnum from master_base m join rsv_src b on b.accnt = m.id where m.id "
                              "= 10101");
        };
        // Their card still holds something.
        hotel.run("insert into accredit(accnt, accnt_type, amount, amount_use, tag) values (10101, 'F', 777, 0, 'R')");
        const auto isTold = [&] { return !journey.texts().filter(": 777.00").isEmpty(); };
        QVERIFY(journey.logIn("lin"));
        QVERIFY(journey.click("R10101"));
        journey.type("\n");
        QVERIFY(journey.shows("0 of 1 room assigned"));
        QVERIFY(journey.click(journey.text("resrv_cancel_rooms")) && journey.click(journey.text("yesLabel")));
        QTRY_COMPARE(state(), "X1");
        QVERIFY(journey.waitsFor(isTold) && journey.answer(journey.text("okLabel")) && !isTold());
        QVERIFY(journey.click(journey.text("resrv_recover_rooms")));
        QTRY_COMPARE(state(), "R1");
        // Also when it has its number.
        QVERIFY(journey.click(journey.text("resrv_arrange_all")));
        QTRY_COMPARE(state(), "R0");
        QVERIFY(journey.click(journey.text("resrv_cancel_rooms")) && journey.click(journey.text("yesLabel")));
        QTRY_COMPARE(state(), "X0");
        QVERIFY(journey.waitsFor(isTold));
        QVERIFY(journey.click("Whole reservation") && journey.click(journey.text("resrv_recover")));
        QTRY_COMPARE(state(), "R0");
        QVERIFY(journey.waitsFor([&] { return !isTold(); }));
        // Or by its guest: they come back together, too.
        journey.key("Escape");
        QVERIFY(
            journey.shows(hotel.cell("select rmno from master_base where rsv_id = 10101 and rmno <> ''").toString()));
        QVERIFY(journey.click("R10101"));
        journey.type("\n");
        QVERIFY(journey.click(journey.text("resrv_cancel")) && journey.click(journey.text("yesLabel")));
        QTRY_COMPARE(state(), "X0");
        QVERIFY(journey.waitsFor(isTold));
        QCOMPARE(hotel.cell("select count(*) from given_up where rsv_id = 10101").toInt(), 2);
    }

    // A better room type is asked about once, and the save goes on with the answer. Who answers nothing changes
    // nothing.
    void aBetterRoomType()
    {
        Journey journey("upgrade");
        Store hotel(journey.folder.filePath("hotel.db"));
        const auto rmtype = [&] { return hotel.cell("select rmtype || up_rmtype from rsv_src where accnt = 10101"); };
        journey.setOption("walkin/rmno_upgrade_f", "T");
        QVERIFY(journey.logIn("lin"));
        QVERIFY(journey.click("R10101"));
        journey.type("\n");
        QVERIFY(journey.shows("0 of 1 room assigned"));
        const auto choose = [&](const QString &type) {
            journey.key("Alt+1");
            if (!journey.goTo(journey.text("room_type_colon")))
                return false;
            journey.type(type);
            journey.key("Alt+S");
            return true;
        };
        QVERIFY(choose("SU"));
        QVERIFY(journey.shows(journey.text("master_upgrade_free")));
        journey.picture("asked");
        journey.key("Escape");
        QVERIFY(journey.hides(journey.text("master_upgrade_free")));
        QCOMPARE(rmtype(), "ST");
        QVERIFY(choose("SU"));
        QVERIFY(journey.answer(journey.text("master_upgrade_free")));
        QVERIFY(journey.shows("0 of 1 room assigned"));
        QTRY_COMPARE(rmtype(), "SUST");
    }

    // Twenty rooms get their numbers, ten guests come, one room is cancelled and taken back.
    void aGroupComes()
    {
        Journey journey("group");
        Store hotel(journey.folder.filePath("hotel.db"));
        journey.setOption("walkin/print_master_auto", "T");
        hotel.run("insert into role_right values ('RECEPT', 'act!partout')");
        QVERIFY(begin(journey));
        journey.type("1\t");
        QVERIFY(rooms(journey, "SK", "6"));
        for (const auto &[rmtype, count] : {std::pair("ST", "6"), std::pair("DK", "3")}) {
            journey.key("Alt+A");
            QVERIFY(rooms(journey, rmtype, count));
        }
        // Five come later.
        journey.key("Alt+A");
        QVERIFY(rooms(journey, "ST", "5"));
        journey.key("Alt+2");
        journey.key("Alt+1");
        QVERIFY(journey.goTo(journey.text("arriving_colon")));
        journey.type(QDate::currentDate().addDays(4).toString("yyyyMMdd") + '\t');
        journey.picture("later");
        QVERIFY(booked(journey, "Peter Hill"));
        journey.key("Alt+5");
        QVERIFY(journey.shows("0 of 20 rooms assigned"));
        journey.picture("rooms");
        journey.key("Ctrl+A");
        journey.key("Alt+Z");
        QVERIFY(journey.hides("0 of 20 rooms assigned"));
        journey.picture("arranged");
        QVERIFY(journey.hides("0 of 20 rooms assigned"));
        // Whose number is taken back stays chosen, and gets another one.
        const auto numbered = [&] {
            return hotel.cell("select count(*) from master_base where rmno <> '' and rsv_id = (select max(rsv_id) from "
                              "master_base)");
        };
        const auto before = numbered().toInt();
        journey.key("Home");
        QVERIFY(journey.click(journey.text("resrv_unarrange")));
        QTRY_COMPARE(numbered().toInt(), before - 1);
        QVERIFY(journey.click(journey.text("resrv_arrange_all")));
        QTRY_COMPARE(numbered().toInt(), before);
        journey.key("Home");
        for (int i = 1; i < 10; ++i)
            journey.key("Shift+Down");
        journey.key("Alt+I");
        QVERIFY(journey.answer(journey.text("yesLabel"))); // some aren't clean yet
        QVERIFY(journey.shows(journey.text("resrv_sta_in_house")));
        QTRY_COMPARE(hotel.cell("select count(*) from police_report").toInt(), 10);
        QTRY_COMPARE(journey.prints().size(), 10);
        QVERIFY(journey.hides(journey.text("print_success")));
        journey.picture("checked-in");
        journey.key("Home");
        for (int i = 0; i < 11; ++i)
            journey.key("Down");
        const auto cancelled = journey.text("resrv_sta_cancelled");
        QVERIFY(journey.click(journey.text("resrv_cancel_rooms")));
        QVERIFY(journey.shows(journey.text("resrv_cancel_rooms_ask")));
        QVERIFY(journey.click(journey.text("yesLabel")));
        QVERIFY(journey.shows(cancelled));
        journey.picture("cancelled");
        journey.type("Next Guest\n"); // who doesn't open the stay that was cancelled
        QVERIFY(journey.shows("Peter Hill isn't due any more: Cancelled."));
        QVERIFY(journey.click(journey.text("resrv_recover_rooms")));
        QVERIFY(journey.hides(cancelled));

        // What each room owes, and pays from here.
        hotel.run("insert into account(accnt, rmno, ta_code, arrange_code, charge) select id, rmno, '2020', '20', 33 "
                  "from master_base where id = (select max(id) from master_base where sta = 'I')");
        journey.key("Alt+6");
        QVERIFY(journey.click("All folios"));
        QVERIFY(journey.shows("1/1") && journey.click("33.00"));
        journey.picture("folios");
        journey.key("Alt+K");
        QVERIFY(journey.goTo(journey.text("money_colon")));
        QTest::qWait(1100); // what is pressed in one breath with the first keys doesn't count
        journey.type("\n\n");
        QVERIFY(journey.hides("33.00"));
        QCOMPARE(hotel.cell("select close_flag from account where charge = 33"), "B");
    }
};

QTEST_GUILESS_MAIN(ReservationsJourney)
#include "reservations.moc"
