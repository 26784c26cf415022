#include "journeys/journey.h"

#include "store.h"

// A hotel that takes its reservations on one page. The agent has the caller on the telephone, and both hands on the
// keyboard.
class OnePageReservationJourney : public QObject
{
    Q_OBJECT

private Q_SLOTS:
    void aCompanyReserves_data() { inTwoLanguages(); }
    void aCompanyReserves()
    {
        const QString language = QTest::currentDataTag();
        Journey journey("one-page-reservation-" + language, language);
        // Who may make new ones needs no other right.
        Store hotel(journey.folder.filePath("hotel.db"));
        hotel.run("update role_right set pattern = 'resrv!fit!add' where pattern = 'resrv!fit!*'");
        begin(journey);
        journey.key("Ctrl+R");
        QVERIFY(journey.shows("388.00"));
        journey.picture("new");
        // Who books comes.
        journey.type("Ada Brook\t13900011122\t");
        QVERIFY(journey.goTo(journey.text("guest_type_colon")));
        journey.key("Right");
        journey.key("Right");
        QVERIFY(journey.goTo(journey.text("simple_m_company")));
        journey.type("2\n");
        QVERIFY(journey.shows("330.00")); // the focus has gone on to the arrival by itself
        QVERIFY(journey.goTo(journey.text("arriving_colon")));
        journey.type("\t21\t");
        QVERIFY(journey.goTo(journey.text("inlive_days_colon")));
        journey.type("2\t");
        QVERIFY(journey.goTo(journey.text("room_type_colon")));
        journey.type("XX\t"); // nobody goes on and reserves the room type that stood there before
        QVERIFY(journey.refuses("XX"));
        journey.type("ST\t2\t");
        QVERIFY(journey.shows("330.00"));
        journey.key("Alt+A");
        QVERIFY(journey.goTo(journey.text("room_type_colon")));
        journey.type("SU\t");
        QVERIFY(journey.shows("755.00"));
        journey.picture("blocks");
        journey.key("Alt+A");
        journey.key("Alt+Delete"); // the caller thinks better of it
        QVERIFY(journey.goTo(journey.text("remark")));
        journey.type("Quiet rooms\t\n");
        // Nobody gives the rooms away before the guests were to come.
        QVERIFY(journey.shows(journey.text("arrKeepError")));
        journey.picture("held");
        journey.type("23\t");
        journey.key("Alt+S");
        QVERIFY(journey.shows(journey.text("resrv_arrange")));
        journey.picture("saved");
        QCOMPARE(hotel
                     .cell("select group_concat(rmnum || rmtype || ratecode || real_rate) from rsv_src "
                           "where accnt = (select max(id) from master_base)")
                     .toString(),
                 "2STCORP330,1SUCORP755");
        QVERIFY(hotel.cell("select arr from master_base order by id desc limit 1").toString().contains("21:00"));
    }

    // Nobody gets a room for nothing because it has no price, or the hotel didn't answer.
    void aMissingPriceIsAskedForAgain()
    {
        Journey journey("one-page-price");
        begin(journey);
        journey.key("Ctrl+R");
        QVERIFY(journey.shows("388.00"));
        Store(journey.folder.filePath("hotel.db")).run("update code_ratecode set share = null where code = 'RACKB'");
        journey.type("Ada Brook\t");
        QVERIFY(journey.goTo(journey.text("room_rate_code_colon")));
        journey.type("RACKB\t");
        QVERIFY(journey.shows(journey.text("house_price_no_define")));
        journey.key("Alt+S");
        QVERIFY(journey.shows(journey.text("house_price_no_define")));
        journey.picture("none");
        journey.type("RACK\t"); // the code is refused, since nobody may type a price here
        QVERIFY(journey.shows("388.00"));

        journey.key("Alt+A");
        journey.tellHotel("trouble?call=findRateCodeDetailByCodeRmtypeDate&kind=fail");
        journey.type("SU\t");
        QVERIFY(journey.shows("Trouble, as ordered"));
        journey.key("Alt+S");
        QVERIFY(journey.shows("0 of 2 rooms assigned"));
        QVERIFY(journey.shows("888.00"));
    }

    // Nothing is saved with a code that isn't in its list, whether it was typed in haste on a slow evening or came with
    // the company.
    void onlyWhatIsSoldIsReserved()
    {
        Journey journey("one-page-codes");
        Store hotel(journey.folder.filePath("hotel.db"));
        hotel.run("update company_type set code1 = 'RACK' where company_id = 2");
        const auto reservations = [&] { return hotel.cell("select count(*) from master_base where is_resrv = 'T'"); };
        const auto before = reservations();
        begin(journey);
        journey.key("Ctrl+R");
        QVERIFY(journey.shows("388.00"));
        journey.type("Ada Brook\t");
        QVERIFY(journey.goTo(journey.text("guest_type_colon")));
        journey.key("Right");
        journey.key("Right");
        QVERIFY(journey.goTo(journey.text("simple_m_company")));
        journey.type("2\n");
        QVERIFY(journey.shows("S02"));
        journey.tellHotel("slow?ms=300");
        const std::pair<const char *, QString> codes[] = {{"arriving_colon", ""},
                                                          {"room_rate_code_colon", "GROUP"},
                                                          {"res_type_colon", "ZZ"},
                                                          {"salesman_colon", "ZZ"}};
        for (const auto &[field, code] : codes) {
            QVERIFY(journey.goTo(journey.text(field)));
            journey.type(code);
            journey.key("Alt+S");
            QVERIFY(journey.refuses(code.isEmpty() ? QString("RACK") : code));
            journey.picture(field);
            QCOMPARE(reservations(), before);
        }
    }

    // Picked on the room board, each type of them makes a block.
    void aMemberReservesRoomsOfTheBoard()
    {
        Journey journey("one-page-board");
        begin(journey);
        journey.key("F6");
        QVERIFY(journey.shows("OC 27"));
        QVERIFY(journey.click(journey.text("res_model")));
        journey.type("504 802 ");
        QVERIFY(journey.shows("SK*1"));
        journey.key("Return");
        QVERIFY(journey.goTo(journey.text("res_p_colon")));
        journey.type("Ada Brook\t");
        QVERIFY(journey.goTo(journey.text("guest_type_colon")));
        journey.key("Right");
        QVERIFY(journey.goTo(journey.text("vip_no_colon")));
        journey.type("13900020001\t");
        QVERIFY(journey.shows("V80001"));
        journey.type("\n");
        QVERIFY(journey.shows("341.00"));
        journey.picture("member");
        journey.key("Alt+S");
        QVERIFY(journey.shows("2 of 2 rooms assigned"));
    }

    // The member was known there already, and leaves as late as the card allows.
    void aMemberIsFoundOnTheBoard()
    {
        Journey journey("one-page-board-member");
        begin(journey);
        journey.key("F6");
        QVERIFY(journey.shows("OC 27"));
        QVERIFY(journey.click(journey.text("res_model")));
        QVERIFY(journey.click(journey.text("mem_gridColumn")));
        journey.type("13900020002\t");
        QVERIFY(journey.shows("V80002"));
        journey.picture("found");
        journey.type("\n");
        QVERIFY(journey.shows("MEMB"));
        journey.picture("panel");
        journey.type("504 ");
        QVERIFY(journey.shows("ST*1"));
        journey.key("Return");
        QVERIFY(journey.shows("16:00"));
        QVERIFY(journey.shows("22:00"));
        journey.picture("page");
    }

    // One that was there before.
    void itIsChangedOnTheSamePage()
    {
        Journey journey("one-page-change");
        begin(journey, "zhou");
        QVERIFY(journey.click("郭小雨"));
        journey.type("\n");
        QVERIFY(journey.shows("0 of 5 rooms assigned"));
        QVERIFY(journey.click(journey.text("detail")));
        QVERIFY(journey.shows(journey.text("simple_r_addRsvSrc")));
        journey.picture("shown");

        // Two more nights at another price, and a room for the driver.
        QVERIFY(journey.goTo(journey.text("inlive_days_colon")));
        journey.type("6\t");
        QVERIFY(journey.goTo(journey.text("house_price_colon")));
        journey.key("Delete");
        journey.key("Alt+S");
        QVERIFY(journey.shows(journey.text("houseprice_input_illeg")));
        journey.type("400\t");
        QVERIFY(journey.goTo(journey.text("reason")));
        journey.type("01\t");
        journey.key("Alt+A");
        journey.type("SK\t");
        QVERIFY(journey.shows("272.00"));
        journey.picture("changed");
        // Somebody else comes, whose name the hotel spells in Latin letters before it is saved.
        QVERIFY(journey.goTo(journey.text("cms_guest_label"), "Backtab"));
        journey.type("杨小雨");
        journey.key("Alt+S");
        QVERIFY(journey.answer(journey.text("yesLabel")));
        QVERIFY(journey.shows("0 of 6 rooms assigned"));
        Store hotel(journey.folder.filePath("hotel.db"));
        QCOMPARE(hotel.cell("select name2 from master_guest where name = '杨小雨'").toString(), "Yang Xiaoyu");

        // Looking at it changes nothing, and the room board comes next.
        QVERIFY(journey.click(journey.text("detail")));
        QVERIFY(journey.shows(journey.text("simple_r_addRsvSrc")));
        journey.key("Escape");
        QVERIFY(journey.shows("OC 27"));
    }

private:
    static void begin(Journey &journey, const QString &user = "lin")
    {
        journey.setOption("reserve/resrveSimple", "T");
        QVERIFY(journey.logIn(user));
    }
};

QTEST_GUILESS_MAIN(OnePageReservationJourney)
#include "one_page_reservation.moc"
