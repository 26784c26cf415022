#include "journeys/journey.h"

#include "store.h"

// Hotels that want a stay on one page.
class OnePageJourney : public QObject
{
    Q_OBJECT

    static void begin(Journey &journey)
    {
        journey.setOption("reserve/resrveSimple", "T");
        journey.setOption("account/deposit_print_num", "1");
        journey.type("lin\tmivo\n");
    }

private Q_SLOTS:
    void aCoupleWalksIn_data() { inTwoLanguages(); }
    // By keyboard alone.
    void aCoupleWalksIn()
    {
        QFETCH(QString, language);
        Journey journey("one-page-" + language, language);
        journey.setOption("walkin/default_name", "NoName");
        begin(journey);
        QVERIFY(journey.shows("R10108"));
        int keys = 0;
        const auto type = [&](const QString &text) {
            journey.type(text);
            keys += int(text.size());
        };
        const auto key = [&](const QString &chord) {
            journey.key(chord);
            ++keys;
        };
        key("Ctrl+W");
        QVERIFY(journey.shows(journey.text("simple_m_fit")));
        journey.picture("empty");
        QVERIFY(!journey.texts().contains("NoName"));
        // From Save on Tab begins anew.
        QVERIFY(journey.goTo(journey.text("remark")));
        QVERIFY(journey.goTo(journey.text("stay_class")));
        QVERIFY(journey.goTo(journey.text("name")));
        type("Ann Able\t02\tP1230001\tGB\t");
        key("Alt+A");
        type("Bo Able\t02\tP1230002\tGB\t\t\t"); // mobile and member number
        type("2\t\tST\t506\t");
        journey.picture("typed");
        QVERIFY(journey.goTo(journey.text("money_colon")));
        journey.picture("deposit");
        type("500");
        key("Alt+S");
        // The page goes on where the steps have the folio.
        QVERIFY(journey.shows(journey.text("folio_post")));
        QVERIFY(journey.shows("-500.00"));
        journey.picture("in");
        journey.key("Alt+1"); // the folio has a button of that name, too
        QVERIFY(journey.shows(journey.text("arriving_colon")));
        QVERIFY(journey.click(journey.text("detail")));
        QVERIFY(journey.shows(journey.text("simple_m_agent")));
        QVERIFY(journey.shows("-500.00"));
        // Three a second are no hurry.
        QVERIFY2(keys < 40 * 3, qPrintable(QString::number(keys)));
        Store hotel(journey.folder.filePath("hotel.db"));
        const auto guests = hotel.cell("select group_concat(x) from (select m.rmno || g.name || g.id_no || m.sta as x "
                                       "from master_base m join master_guest g on g.id = m.id where g.name like "
                                       "'% Able' order by g.name)");
        QCOMPARE(guests.toString(), "506Ann AbleP1230001I,506Bo AbleP1230002I");
    }

    // The hotel and the police hear of each guest, with the photo, although the form is gone by then.
    void aFamilyShowsItsDocuments()
    {
        Journey journey("one-page-family");
        journey.setOption("interface/send_to_police", "T");
        journey.setOption("walkin/auto_check_interface_status", "F"); // documents are read when one asks for it
        begin(journey);
        QVERIFY(journey.shows("R10108"));
        journey.key("Ctrl+W");
        QVERIFY(journey.shows(journey.text("simple_m_fit")));
        const QStringList names{"周敏", "郑伟", "SMITH JOHN"};
        for (const auto &name : names) {
            if (name != names[0])
                journey.key("Alt+A");
            QVERIFY(journey.click(journey.text("scan_document")));
            QVERIFY(journey.shows(name));
        }
        journey.picture("scanned");
        QVERIFY(journey.goTo(journey.text("inlive_days_colon")));
        journey.type("2\t\tST\t506\t");
        journey.key("Alt+S");
        QVERIFY(journey.shows(journey.text("folio_post")));
        Store hotel(journey.folder.filePath("hotel.db"));
        const auto known = [&] {
            return hotel
                .cell("select group_concat(name) from (select g.name from master_guest g join master_base m on m.id = "
                      "g.id join upload_file f on f.id = g.photo_pic join police_report p on p.accnt = m.id where "
                      "m.rmno = '506' and m.sta = 'I' and m.is_send = 'T' order by m.id)")
                .toString();
        };
        QTRY_COMPARE_WITH_TIMEOUT(known(), names.join(','), 20000);
        QCOMPARE(journey.prints().filter("police").size(), 3);
    }

    // The number of a document tells it, and the rate follows; without the card the usual one comes back.
    void aMemberWalksIn()
    {
        Journey journey("one-page-member");
        begin(journey);
        QVERIFY(journey.shows("R10108"));
        journey.key("Ctrl+W");
        QVERIFY(journey.shows(journey.text("simple_m_fit")));
        const auto comes = [&](const QString &idNo) {
            const bool isThere = journey.goTo(journey.text("id_card_no"));
            journey.key("Ctrl+A");
            journey.type(idNo + '\t');
            return isThere;
        };
        QVERIFY(comes("990101198803121226") && journey.shows("V80001") && journey.shows("MEMB"));
        // Who comes in place of a member has neither the card nor its price.
        QVERIFY(comes("990101199007241010") && journey.hides("V80001") && journey.shows("RACK"));
        QVERIFY(comes("990101198803121226") && journey.shows("V80001") && journey.shows("MEMB"));
        journey.picture("found");
        // The next guest comes first. What the card has brought still goes with it.
        QVERIFY(journey.shows("14:00"));
        journey.key("Ctrl+W");
        QVERIFY(journey.hides("V80001"));
        journey.key("F8");
        QVERIFY(journey.click("沈若兰") && journey.shows("V80001"));
        QVERIFY(journey.goTo(journey.text("vip_no")));
        journey.key("Ctrl+A");
        journey.key("Delete");
        journey.type("\t");
        QVERIFY(journey.shows("RACK") && journey.hides("14:00"));
        journey.picture("without");
    }

    void aGuestStaysLonger()
    {
        Journey journey("one-page-stay");
        journey.setOption("reserve/resrveSimple", "T");
        QVERIFY(journey.openFolio());
        QVERIFY(journey.click(journey.text("detail")));
        QVERIFY(journey.shows(journey.text("order_center_colon")));
        journey.picture("page");
        QVERIFY(journey.goTo(journey.text("inlive_days_colon")));
        journey.type("5");
        // The steps go on with what was typed, and the page goes on with theirs.
        QVERIFY(journey.click(journey.text("detail")));
        QVERIFY(journey.shows(journey.text("folio_post")));
        QVERIFY(journey.click(journey.text("detail")));
        QVERIFY(journey.shows(journey.text("order_center_colon")));
        QVERIFY(journey.goTo(journey.text("remark")));
        journey.type("High floor\t\n"); // after the last field comes Save
        QVERIFY(journey.shows(journey.text("stay_longer_title")));
        journey.picture("longer");
        QVERIFY(journey.click(journey.text("okLabel")));
        QVERIFY(journey.shows(journey.text("folio_post")));
        journey.picture("saved");
        // Somebody else has come, and has their own name in Latin letters, too.
        QVERIFY(journey.click(journey.text("detail")));
        QVERIFY(journey.shows(journey.text("order_center_colon")));
        journey.type("杨小雨");
        journey.key("Alt+S");
        QVERIFY(journey.answer(journey.text("yesLabel")));
        QVERIFY(journey.shows(journey.text("dax_ID_No_not_null")));
        journey.type("990101198404120031");
        journey.key("Alt+S");
        QVERIFY(journey.shows(journey.text("folio_post")));

        Store hotel(journey.folder.filePath("hotel.db"));
        const auto stay =
            hotel
                .rows("select b.arr, b.dep, b.remark, g.name2, g.id_no from master_base b join master_guest g on "
                      "g.id = b.id where b.rmno = '807' and b.sta = 'I'")
                .value(0);
        QCOMPARE(value(stay, "name2").toString(), "Yang Xiaoyu");
        QCOMPARE(value(stay, "id_no").toString(), "990101198404120031");
        QCOMPARE(value(stay, "arr").toDate().daysTo(value(stay, "dep").toDate()), 5);
        QCOMPARE(value(stay, "remark").toString(), "High floor");
    }

    void eachGuestHasTheirRate()
    {
        Journey journey("one-page-rates");
        begin(journey);
        QVERIFY(journey.shows("R10108"));
        struct Kind
        {
            const char *type;
            QString company, roomType, room, stay;
        };
        for (const auto &[type, company, roomType, room, stay] :
             {Kind{"simple_m_cor", "2", "ST", "506", "F CORP 330.00 2 0"},
              Kind{"simple_m_agent", "5", "ST", "605", "F AGENT 349.00 0 5"},
              Kind{"hourroom", "", "DK", "208", "D DAY 171.00 0 0"},
              Kind{"long_package", "", "SK", "703", "F LONG 233.00 0 0"}}) {
            journey.key("Ctrl+W");
            QVERIFY(journey.shows(journey.text("simple_m_fit")));
            if (company.isEmpty()) {
                QVERIFY(journey.goTo(journey.text("stay_class"), "Shift+Tab")); // it stands above the guests
                journey.key("Right");
            }
            if (room == "703") { // for longer than other guests may stay
                journey.key("Right");
                QVERIFY(journey.goTo(journey.text("inlive_days_colon")));
                journey.type("180\t");
            }
            QVERIFY(journey.goTo(journey.text("name")));
            journey.type("Guest " + room + "\t02\tP9" + room + "\tGB\t");
            QVERIFY(journey.goTo(journey.text("room_type_colon")));
            journey.type(roomType + '\t' + room + '\t');
            // What follows from the company is saved, too, though nobody waits for it.
            if (!company.isEmpty()) {
                QVERIFY(journey.goTo(journey.text("remark")) && journey.click(journey.text(type)));
                journey.type(company);
            }
            journey.picture(type);
            journey.key("Alt+S");
            QVERIFY(journey.shows(journey.text("folio_post")));
            Store hotel(journey.folder.filePath("hotel.db"));
            const auto made =
                hotel.cell("select rsv_class || ' ' || ratecode || ' ' || printf('%.2f', real_rate) || ' ' || "
                           "coalesce(company_id, 0) || ' ' || coalesce(source_id, 0) from master_base where "
                           "rmno = ? and sta = 'I'",
                           {room});
            QCOMPARE(made.toString(), stay);
        }
    }

    // The hotel doesn't say who has a number: it counts as it was typed.
    void aCompanyCantBeLookedUp()
    {
        Journey journey("one-page-company");
        begin(journey);
        QVERIFY(journey.shows("R10108"));
        journey.key("Ctrl+W");
        QVERIFY(journey.shows(journey.text("simple_m_fit")));
        journey.tellHotel("trouble?call=listBySyslistMeta&kind=fail&times=9");
        QVERIFY(journey.click(journey.text("simple_m_cor")));
        journey.type("2\t");
        QVERIFY(journey.goTo(journey.text("name")));
        journey.picture("unknown");
        journey.type("Ann Able\t02\tP1230001\tGB\t");
        QVERIFY(journey.goTo(journey.text("room_type_colon")));
        journey.type("ST\t506\t");
        QVERIFY(journey.goTo(journey.text("room_rate_code_colon")));
        journey.type("CORP\t");
        QVERIFY(journey.shows("330.00"));
        journey.picture("typed");
        journey.key("Alt+S");
        QVERIFY(journey.shows(journey.text("folio_post")));
        Store hotel(journey.folder.filePath("hotel.db"));
        QCOMPARE(hotel.cell("select company_id from master_base where rmno = '506' and sta = 'I'").toInt(), 2);
    }

    // Six in the evening: three guests in a row, without a look at the screen, on a hotel that takes its time.
    void whoTypesDoesntWait()
    {
        Journey journey("one-page-fast");
        journey.setOption("reserve/auto_make_doorcard", "T"); // the card waits, too
        begin(journey);
        QVERIFY(journey.shows("R10108"));
        // Who knows the form by heart
        journey.key("Ctrl+W");
        QVERIFY(journey.goTo(journey.text("cellphone_colon")));
        const auto toRoom = journey.wayTo(journey.text("room_type_colon"));
        QVERIFY(journey.goTo(journey.text("room_no_colon")));
        const auto toMoney = journey.wayTo(journey.text("money_colon"));
        journey.key("Escape");
        journey.tellHotel("slow?ms=500");
        struct Guest
        {
            QString name, document, room, amount;
        };
        const Guest guests[] = {{"Ann Able", "P1230001", "ST\t506", "500"},
                                {"Bo Baker", "P1230002", "ST\t605", "450"},
                                {"Cy Carter", "P1230003", "SK\t703", "1200"}};
        for (const auto &guest : guests) {
            journey.key("Ctrl+W");
            journey.type(guest.name + "\t02\t" + guest.document + "\tGB\t" + toRoom + guest.room + toMoney +
                         guest.amount);
            journey.key("Alt+S");
        }
        QVERIFY(journey.shows("-1200.00"));
        journey.picture("end");
        Store hotel(journey.folder.filePath("hotel.db"));
        const auto stays = hotel.cell(
            "select group_concat(x) from (select m.rmno || ' ' || g.name || ' ' || g.id_no || ' ' || m.pay as x from "
            "master_base m join master_guest g on g.id = m.id where g.id_no like 'P123000%' order by g.name)");
        QCOMPARE(stays.toString(), "506 Ann Able P1230001 500,605 Bo Baker P1230002 450,703 Cy Carter P1230003 1200");
    }

    // When all come at once: somebody else was quicker, the room isn't clean, the deposit is refused.
    void aBadEvening_data() { inTwoLanguages(); }
    void aBadEvening()
    {
        QFETCH(QString, language);
        Journey journey("one-page-evening-" + language, language);
        Store hotel(journey.folder.filePath("hotel.db"));
        begin(journey);
        QVERIFY(journey.shows("R10108"));
        journey.key("Ctrl+W");
        QVERIFY(journey.shows(journey.text("simple_m_fit")));
        QVERIFY(journey.typeOnePage());
        QVERIFY(journey.shows("500"));
        hotel.run("update master_base set rmno = '506' where rmno = '807' and sta = 'I'");
        journey.key("Alt+S");
        QVERIFY(journey.shows(language == "en_US" ? "506 is taken by another guest" : "506 房已有客人入住"));
        journey.picture("taken");
        journey.key("Return");
        QVERIFY(journey.shows("605")); // the rooms that are left
        journey.picture("others");
        hotel.run("update room_no set room_sta = 'D' where code = '605'");
        journey.type("605\t");
        journey.key("Alt+S");
        QVERIFY(journey.shows(journey.text("yesLabel")));
        journey.picture("dirty");
        journey.tellHotel("trouble?call=saveAccount&kind=fail");
        journey.key("Shift+Tab"); // in spite of it
        journey.key("Return");
        // Who types the next guest hears of the deposit all the same.
        journey.key("Ctrl+W");
        journey.type("Bo Baker");
        QVERIFY(journey.shows(journey.text("deposit_failed")
                                  .replace("{0}", "605 Ann Able")
                                  .replace("{1}", "500.00")
                                  .replace("{2}", "Trouble, as ordered - Server.Processing")));
        QVERIFY(journey.shows("Bo Baker"));
        journey.picture("next");
    }

    // A deposit that was refused stands where it is asked for again.
    void aDepositComesLater()
    {
        Journey journey("one-page-deposit");
        begin(journey);
        QVERIFY(journey.shows("R10108"));
        journey.key("Ctrl+W");
        QVERIFY(journey.shows(journey.text("simple_m_fit")));
        QVERIFY(journey.typeOnePage());
        journey.key("Ctrl+A");
        journey.type("-500");
        journey.key("Alt+S");
        QVERIFY(journey.shows(journey.text("above_zero")));
        journey.key("Ctrl+A"); // seen
        journey.type("500");
        journey.tellHotel("trouble?call=saveAccount&kind=fail");
        journey.key("Alt+S");
        QVERIFY(journey.shows(journey.text("deposit_take")));
        journey.picture("again");
        journey.type("\n\n");
        QVERIFY(journey.shows(journey.text("deposit_taken").replace("{0}", "500.00")));
    }

    // A deposit, or an amount that the card holds.
    void aMemberPaysFromTheirCard()
    {
        Journey journey("one-page-card");
        begin(journey);
        QVERIFY(journey.shows("R10108"));
        for (const auto &[room, kind] : {std::pair("506", "deposit"), std::pair("605", "hold")}) {
            journey.key("Ctrl+W");
            QVERIFY(journey.shows(journey.text("simple_m_fit")));
            journey.type(QStringLiteral("Ann Able\t02\tP12%1\tGB\t").arg(room));
            QVERIFY(journey.goTo(journey.text("room_type_colon")));
            journey.type(QStringLiteral("ST\t%1\t").arg(room));
            QVERIFY(journey.goTo(journey.text("payment_colon")));
            if (kind == QLatin1String("hold")) {
                journey.key("Shift+Tab");
                journey.key("Right");
                journey.key("Tab");
            }
            journey.type("9400\t400\t\tV80002\t");
            QVERIFY(journey.shows("****0336"));
            journey.key("Return");
            QVERIFY(journey.hides("****0336"));
            journey.picture(kind);
            journey.key("Alt+S");
            QVERIFY(journey.shows(journey.text("supervisor_title")));
            journey.type("2468\n");
            QVERIFY(journey.shows(journey.text("folio_post")));
        }
        Store hotel(journey.folder.filePath("hotel.db"));
        const auto taken = hotel.cell(
            "select group_concat(x) from (select m.rmno || ' ' || a.pay || ' ' || a.ta_remark as x from account a join "
            "master_base m on m.id = a.accnt where a.ta_code = '9400' union all select m.rmno || ' ' || amount || ' ' "
            "|| "
            "card_no from accredit c join master_base m on m.id = c.accnt where c.ta_code = '9400')");
        QCOMPARE(taken.toString(), "506 400 V80002,605 400 V80002");
    }
};

QTEST_GUILESS_MAIN(OnePageJourney)
#include "one_page.moc"
