#include "journeys/journey.h"

#include "hotel_database.h"

class ProfilesJourney : public QObject
{
    Q_OBJECT

    static bool openProfileScreen(Journey &journey, const QString &screen)
    {
        return journey.click(journey.uiText("more")) && journey.click(journey.uiText(screen));
    }

private Q_SLOTS:
    void companyProfileGetsRateCode_data() { addLanguageRows(); }
    void companyProfileGetsRateCode()
    {
        QFETCH(QString, language);
        Journey journey("profiles", language);
        journey.setHotelOption("reserve/resrveSimple", "T");
        QVERIFY(journey.logIn("admin"));
        QVERIFY(openProfileScreen(journey, "cmp_file_manage") && journey.waitForText("C1002"));
        // Cancelling an edit without changes closes the form.
        QVERIFY(journey.click(journey.uiText("modify_label")) && journey.waitForText(journey.uiText("cancelLabel")));
        journey.pressKey("Esc");
        QVERIFY(openProfileScreen(journey, "cmp_file_manage") &&
                journey.waitForTextGone(journey.uiText("cancelLabel")));
        journey.pressKey("Alt+N");
        journey.type("Blue Harbour\t");
        QVERIFY(journey.focusField(journey.uiText("room_rate_code_colon")));
        journey.type("CORP\t");
        QVERIFY(journey.focusField(journey.uiText("market_colon")));
        journey.type("COR\t");
        journey.takeScreenshot("company-" + language);
        journey.pressKey("Alt+S");
        // The new company is found in the list and displayed.
        QVERIFY(journey.waitForTextGone("C1002") && journey.waitForText("Blue Harbour"));
        HotelDatabase hotel(journey.temporaryFolder.filePath("hotel.db"));
        const auto company = hotel.queryValue("select id from company_base where name = 'Blue Harbour'").toString();
        QVERIFY(!company.isEmpty());

        journey.pressKey("Ctrl+W");
        QVERIFY(journey.waitForText(journey.uiText("simple_m_fit")) && journey.click(journey.uiText("simple_m_cor")));
        journey.type(company + '\n');
        QVERIFY(journey.focusField(journey.uiText("name")));
        journey.type("Guest 506\t02\tP9506\tGB\t");
        QVERIFY(journey.focusField(journey.uiText("room_type_colon")));
        journey.type("ST\t506\t");
        journey.pressKey("Alt+S");
        QVERIFY(journey.waitForText(journey.uiText("folio_post")));
        QCOMPARE(
            hotel.queryValue("select ratecode || ' ' || company_id from master_base where rmno = '506' and sta = 'I'"),
            "CORP " + company);

        QVERIFY(journey.click(journey.uiText("home")) && openProfileScreen(journey, "cmp_file_manage"));
        QVERIFY(journey.click(journey.uiText("detail")));
        QVERIFY(journey.waitForText("Guest 506"));
        journey.takeScreenshot("brought-" + language);
        // The user opens a stay from the list, and then returns. The list shows the guest's new name.
        QVERIFY(journey.click("Guest 506"));
        journey.pressKey("Return");
        QVERIFY(journey.waitForText(journey.uiText("folio_post")));
        hotel.run("update master_guest set name = 'Guest of 506' where name = 'Guest 506'");
        QVERIFY(journey.click(journey.uiText("back")) && journey.waitForText("Guest of 506"));
    }

    void lateRepliesDoNotChangeNextProfile()
    {
        Journey journey("profiles-fast");
        QVERIFY(journey.logIn("admin") && openProfileScreen(journey, "guest_file_model") &&
                journey.waitForText("P5010005"));
        for (const auto *guest : {"Amy Abel\t\t\t\t\t02\tP7000001\t", "Bob Bell\t\t\t\t\t02\tP7000002\t"}) {
            journey.pressKey("Alt+N");
            journey.type(guest);
            journey.pressKey("Alt+S");
        }
        HotelDatabase hotel(journey.temporaryFolder.filePath("hotel.db"));
        QTRY_COMPARE(
            hotel.queryValue("select group_concat(name || ' ' || id_no) from guest_base where id_no like 'P700000%'"),
            "Amy Abel P7000001,Bob Bell P7000002");

        // Discarding a profile that never reached the server shows the list again.
        journey.sendHotelCommand("trouble?call=save&kind=lost");
        journey.pressKey("Alt+N");
        journey.type("Cid Cole\t");
        journey.pressKey("Alt+S");
        QVERIFY(journey.answerNotice(journey.uiText("underway_look")) &&
                journey.waitForText(journey.uiText("list_nothing_found")));
        QVERIFY(journey.click(journey.uiText("cancelLabel")) && journey.waitForText("P5010005"));
    }

    void guestProfileIsFound()
    {
        Journey journey("profiles-guest");
        QVERIFY(journey.logIn("admin") && openProfileScreen(journey, "guest_file_model"));
        journey.type("Ann\n");
        QVERIFY(journey.waitForTextGone("Kim Minji") && journey.waitForText("P5010005"));
        journey.pressKey("Return");
        QVERIFY(journey.click(journey.uiText("guest_info4_title")));
        QVERIFY(journey.focusField(journey.uiText("guest_info4_front")));
        journey.type("No nuts");
        // Leaving the screen warns about unsaved changes.
        journey.pressKey("Esc");
        QVERIFY(journey.click(journey.uiText("cancelLabel")));
        // A colleague's changes to other fields are kept.
        HotelDatabase hotel(journey.temporaryFolder.filePath("hotel.db"));
        const QString whereReturningGuest = " where id = (select id from guest_base where id_no = 'P5010005')";
        hotel.run("update guest_link_base set mobile = '13900009999'" + whereReturningGuest);
        journey.pressKey("Alt+S");
        QTRY_COMPARE(
            hotel.queryValue("select prefer_front from guest_prefer p join guest_base b on b.id = p.guest_id where "
                             "b.id_no = 'P5010005'"),
            "No nuts");
        QCOMPARE(hotel.queryValue("select mobile from guest_link_base" + whereReturningGuest), "13900009999");
        QVERIFY(journey.click(journey.uiText("log"))); // the save has opened the last step, which contains this button
        QVERIFY(journey.waitForText("Wishes at the desk"));
        journey.takeScreenshot("wishes");
        journey.pressKey("Esc");
        // The user keeps a colleague's remark. Then both the field and the summary show it.
        QVERIFY(journey.focusField(journey.uiText("remark")));
        journey.type("Vegan");
        hotel.run("update guest_type set comments = 'Vegetarian' "
                  "where guest_id = (select id from guest_base where id_no = 'P5010005')");
        journey.pressKey("Alt+S");
        QVERIFY(journey.click(journey.uiText("noLabel")) &&
                journey.waitUntil([&] { return journey.visibleTexts().count("Vegetarian") == 2; }));

        journey.pressKey("Ctrl+W");
        QVERIFY(journey.focusField(journey.uiText("room_type_colon")));
        journey.type("ST");
        QVERIFY(journey.waitForText(journey.uiText("sellable")));
        journey.type("\t");
        QVERIFY(journey.waitForText("Std Twin"));
        journey.pressKey("Down");
        journey.type("\n");
        QVERIFY(journey.focusField(journey.uiText("card_no_type_colon")));
        journey.type("02\tP5010005\t");
        QVERIFY(journey.waitForText("No nuts"));
        journey.takeScreenshot("seen");
    }

    void guestIsRegisteredAsMember()
    {
        Journey journey("profiles-member");
        QVERIFY(journey.logIn("admin") && openProfileScreen(journey, "guest_file_model"));
        journey.type("Ann\n");
        QVERIFY(journey.waitForTextGone("Kim Minji") && journey.waitForText("P5010005"));
        journey.pressKey("Return");
        QVERIFY(journey.click(journey.uiText("guest_info1_develop")) && journey.waitForText("LAKE"));
        journey.takeScreenshot("known");
        QVERIFY(journey.focusField(journey.uiText("salesman_colon")));
        journey.sendHotelCommand("slow?ms=300");
        journey.type("\n\n"); // the second Enter must not register the guest again
        HotelDatabase hotel(journey.temporaryFolder.filePath("hotel.db"));
        QTRY_COMPARE(
            hotel.queryValue("select m.name || ' ' || c.level from guest_type t join member_card c on c.card_no = "
                             "t.membership_no join member m on m.id = c.member_id where m.id_no = 'P5010005'"),
            "Anna Lindqvist SIL");
        QVERIFY(journey.waitForTextGone(journey.uiText("okLabel")));
    }

    void duplicateProfilesAreMerged()
    {
        Journey journey("profiles-merge");
        QVERIFY(journey.logIn("admin") && openProfileScreen(journey, "guest_file_model"));
        HotelDatabase hotel(journey.temporaryFolder.filePath("hotel.db"));
        journey.type("潘北辰\n");
        QVERIFY(journey.waitForText("13900020002"));
        journey.pressKey("Return");
        QVERIFY(journey.click(journey.uiText("merge_files")));
        journey.type("P5010023"); // another guest has the same name
        QVERIFY(journey.waitForTextGone("Kim Minji") && journey.waitForText("Sandra Taylor"));
        journey.pressKey("Return");
        QVERIFY(journey.waitForText(journey.uiText("yesLabel")));
        journey.takeScreenshot("question");
        QVERIFY(journey.click(journey.uiText("yesLabel")));
        QTRY_COMPARE(hotel.queryValue("select count(*) from master_guest where profile_id = 20002").toInt(), 1);
        QCOMPARE(
            hotel.queryValue("select t.sta from guest_type t join guest_base b on b.id = t.guest_id where b.id_no = "
                             "'P5010023'"),
            "X");
        QVERIFY(journey.waitForText("Sandra Taylor")); // the other profile has taken over her stay
        journey.takeScreenshot("merged");
    }
};

QTEST_GUILESS_MAIN(ProfilesJourney)
#include "profiles.moc"
