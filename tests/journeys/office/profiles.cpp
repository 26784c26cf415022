#include "journeys/journey.h"

#include "store.h"

// People and companies who come back.
class ProfilesJourney : public QObject
{
    Q_OBJECT

    static bool open(Journey &journey, const QString &screen)
    {
        return journey.click(journey.text("more")) && journey.click(journey.text(screen));
    }

private Q_SLOTS:
    void aCompanyGetsItsRate_data() { inTwoLanguages(); }
    void aCompanyGetsItsRate()
    {
        QFETCH(QString, language);
        Journey journey("profiles", language);
        journey.setOption("reserve/resrveSimple", "T");
        QVERIFY(journey.logIn("admin"));
        QVERIFY(open(journey, "cmp_file_manage") && journey.shows("C1002"));
        // Who changes nothing after all finds the list free again.
        QVERIFY(journey.click(journey.text("modify_label")) && journey.shows(journey.text("cancelLabel")));
        journey.key("Esc");
        QVERIFY(open(journey, "cmp_file_manage") && journey.hides(journey.text("cancelLabel")));
        journey.key("Alt+N");
        journey.type("Blue Harbour\t");
        QVERIFY(journey.goTo(journey.text("room_rate_code_colon")));
        journey.type("CORP\t");
        QVERIFY(journey.goTo(journey.text("market_colon")));
        journey.type("COR\t");
        journey.picture("company-" + language);
        journey.key("Alt+S");
        // The new company is found among the others, and shown.
        QVERIFY(journey.hides("C1002") && journey.shows("Blue Harbour"));
        Store hotel(journey.folder.filePath("hotel.db"));
        const auto company = hotel.cell("select id from company_base where name = 'Blue Harbour'").toString();
        QVERIFY(!company.isEmpty());

        journey.key("Ctrl+W");
        QVERIFY(journey.shows(journey.text("simple_m_fit")) && journey.click(journey.text("simple_m_cor")));
        journey.type(company + '\n');
        QVERIFY(journey.goTo(journey.text("name")));
        journey.type("Guest 506\t02\tP9506\tGB\t");
        QVERIFY(journey.goTo(journey.text("room_type_colon")));
        journey.type("ST\t506\t");
        journey.key("Alt+S");
        QVERIFY(journey.shows(journey.text("folio_post")));
        QCOMPARE(hotel.cell("select ratecode || ' ' || company_id from master_base where rmno = '506' and sta = 'I'"),
                 "CORP " + company);

        QVERIFY(journey.click(journey.text("home")) && open(journey, "cmp_file_manage"));
        QVERIFY(journey.click(journey.text("detail")));
        QVERIFY(journey.shows("Guest 506"));
        journey.picture("brought-" + language);
        // Who comes back from the stay sees what has become of it.
        QVERIFY(journey.click("Guest 506"));
        journey.key("Return");
        QVERIFY(journey.shows(journey.text("folio_post")));
        hotel.run("update master_guest set name = 'Guest of 506' where name = 'Guest 506'");
        QVERIFY(journey.click(journey.text("back")) && journey.shows("Guest of 506"));
    }

    // Nothing that comes for the one who was just saved touches the next one.
    void guestsAreTypedOneAfterTheOther()
    {
        Journey journey("profiles-fast");
        QVERIFY(journey.logIn("admin") && open(journey, "guest_file_model") && journey.shows("P5010005"));
        for (const auto *guest : {"Amy Abel\t\t\t\t\t02\tP7000001\t", "Bob Bell\t\t\t\t\t02\tP7000002\t"}) {
            journey.key("Alt+N");
            journey.type(guest);
            journey.key("Alt+S");
        }
        Store hotel(journey.folder.filePath("hotel.db"));
        QTRY_COMPARE(hotel.cell("select group_concat(name || id_no) from guest_base where id_no like 'P700000%'"),
                     "Amy AbelP7000001,Bob BellP7000002");

        // Whoever gives up one that the hotel never got sees the others.
        journey.tellHotel("trouble?call=save&kind=lost");
        journey.key("Alt+N");
        journey.type("Cid Cole\t");
        journey.key("Alt+S");
        QVERIFY(journey.answer(journey.text("underway_look")) && journey.shows(journey.text("list_nothing_found")));
        QVERIFY(journey.click(journey.text("cancelLabel")) && journey.shows("P5010005"));
    }

    void aGuestIsKnown()
    {
        Journey journey("profiles-guest");
        QVERIFY(journey.logIn("admin") && open(journey, "guest_file_model"));
        journey.type("Ann\n");
        QVERIFY(journey.hides("Kim Minji") && journey.shows("P5010005"));
        journey.key("Return");
        QVERIFY(journey.click(journey.text("guest_info4_title")));
        QVERIFY(journey.goTo(journey.text("guest_info4_front")));
        journey.type("No nuts");
        // Nobody leaves it behind unsaved without knowing.
        journey.key("Esc");
        QVERIFY(journey.click(journey.text("cancelLabel")));
        // What a colleague changes meanwhile stays.
        Store hotel(journey.folder.filePath("hotel.db"));
        const QString theirs = " where id = (select id from guest_base where id_no = 'P5010005')";
        hotel.run("update guest_link_base set mobile = '13900009999'" + theirs);
        journey.key("Alt+S");
        QTRY_COMPARE(hotel.cell("select prefer_front from guest_prefer p join guest_base b on b.id = p.guest_id where "
                                "b.id_no = 'P5010005'"),
                     "No nuts");
        QCOMPARE(hotel.cell("select mobile from guest_link_base" + theirs), "13900009999");
        QVERIFY(journey.click(journey.text("log"))); // the last step follows a save
        QVERIFY(journey.shows("Wishes at the desk"));
        journey.picture("wishes");
        journey.key("Esc");

        journey.key("Ctrl+W");
        QVERIFY(journey.goTo(journey.text("room_type_colon")));
        journey.type("ST");
        QVERIFY(journey.shows(journey.text("sellable")));
        journey.type("\t");
        QVERIFY(journey.shows("Std Twin"));
        journey.key("Down");
        journey.type("\n");
        QVERIFY(journey.goTo(journey.text("card_no_type_colon")));
        journey.type("02\tP5010005\t");
        QVERIFY(journey.shows("No nuts"));
        journey.picture("seen");
    }

    void aGuestBecomesAMember()
    {
        Journey journey("profiles-member");
        QVERIFY(journey.logIn("admin") && open(journey, "guest_file_model"));
        journey.type("Ann\n");
        QVERIFY(journey.hides("Kim Minji") && journey.shows("P5010005"));
        journey.key("Return");
        QVERIFY(journey.click(journey.text("guest_info1_develop")) && journey.shows("LAKE"));
        journey.picture("known");
        QVERIFY(journey.goTo(journey.text("salesman_colon")));
        journey.tellHotel("slow?ms=300");
        journey.type("\n\n"); // which registers them once
        Store hotel(journey.folder.filePath("hotel.db"));
        QTRY_COMPARE(hotel.cell("select m.name || c.level from guest_type t join member_card c on c.card_no = "
                                "t.membership_no join member m on m.id = c.member_id where m.id_no = 'P5010005'"),
                     "Anna LindqvistSIL");
        QVERIFY(journey.hides(journey.text("okLabel")));
    }

    void twoProfilesBecomeOne()
    {
        Journey journey("profiles-merge");
        QVERIFY(journey.logIn("admin") && open(journey, "guest_file_model"));
        Store hotel(journey.folder.filePath("hotel.db"));
        journey.type("潘北辰\n");
        QVERIFY(journey.shows("13900020002"));
        journey.key("Return");
        QVERIFY(journey.click(journey.text("merge_files")));
        journey.type("Sandra");
        QVERIFY(journey.hides("Kim Minji") && journey.shows("P5010023"));
        journey.key("Return");
        QVERIFY(journey.shows(journey.text("yesLabel")));
        journey.picture("question");
        QVERIFY(journey.click(journey.text("yesLabel")));
        QTRY_COMPARE(hotel.cell("select count(*) from master_guest where profile_id = 20002").toInt(), 1);
        QCOMPARE(hotel.cell("select t.sta from guest_type t join guest_base b on b.id = t.guest_id where b.id_no = "
                            "'P5010023'"),
                 "X");
        QVERIFY(journey.shows("Sandra Taylor")); // whose stay is this guest's now
        journey.picture("merged");
    }
};

QTEST_GUILESS_MAIN(ProfilesJourney)
#include "profiles.moc"
