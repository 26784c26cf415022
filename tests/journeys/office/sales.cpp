#include "journeys/journey.h"

#include "store.h"

// What the sales office saves is what the desk can sell a moment later.
class SalesJourney : public QObject
{
    Q_OBJECT

    Journey journey{"sales"};

    bool open(const char *screen)
    {
        return journey.click(journey.text("home")) && journey.click(journey.text("more")) &&
               journey.click(journey.text(screen));
    }
    bool fill(const char *caption, const QString &value)
    {
        if (!journey.goTo(journey.text(caption)))
            return false;
        journey.type(value + '\t');
        return true;
    }
    // Somewhere in a longer text.
    bool says(const QString &part)
    {
        return journey.waitsFor([&] { return !journey.texts().filter(part).isEmpty(); });
    }
    bool ok() { return journey.click(journey.text("okLabel")) && journey.hides(journey.text("okLabel")); }
    bool beginsReservation(const QString &rmtype)
    {
        journey.key("Ctrl+R");
        return journey.goTo(journey.text("inlive_days_colon")) && fill("room_type_colon", rmtype);
    }
    // The last Tab of the sales codes saves.
    bool reserves(const QString &rmtype, const QString &rooms, const QString &channel)
    {
        if (!beginsReservation(rmtype) || !fill("resrv_rooms_colon", rooms))
            return false;
        journey.key("Alt+2");
        return fill("res_p_colon", "Ada Brook") && fill("cellphone_colon", "13900011122") &&
               fill("ditch_colon", channel) && fill("commission_code_colon", "");
    }

private Q_SLOTS:
    void aMonthIsPlannedAndComparedWithWhatWasSold()
    {
        Store books(journey.folder.filePath("hotel.db"));
        QVERIFY(journey.logIn("admin") && open("budget") && journey.shows("6480000.00"));
        const int month = QDate::currentDate().month();
        for (int i = 1; i < month; ++i)
            journey.key("Right");
        books.run("delete from budget");
        journey.key("F5");
        QVERIFY(journey.hides("6480000.00"));
        // A letter is no figure.
        journey.type("x\n");
        QVERIFY(journey.shows(journey.text("amount_again").replace("{0}", "2")));
        journey.key("Esc");
        journey.type("500000\n");
        QVERIFY(journey.waitsFor([&] { return journey.texts().count("500000.00") == 2; })); // the month and the year
        journey.picture("budget");

        // What is entered by day has the sum of its days.
        QVERIFY(journey.click("Breakfast"));
        journey.type("1"); // opens them, and goes nowhere
        QVERIFY(journey.shows("22 – 28"));
        journey.key("Home");
        journey.type("120\n130.5\n");
        QVERIFY(journey.shows("250.50"));
        journey.picture("days");
        journey.key("Esc");
        QVERIFY(journey.hides("22 – 28") && journey.shows("250.50"));

        journey.key("F7");
        QVERIFY(journey.shows(journey.text("copy_report")));
        journey.type("budget\n");
        QVERIFY(journey.shows(journey.text("arg_input_win")));
        journey.type(QDate::currentDate().toString("yyyyMMdd") + '\n'); // yesterday may have been another month
        const auto sold = books.cell("select printf('%.2f', total(charge)) from revenue, business_day where ta_code = "
                                     "'1000' and day between date(biz_date, 'start of month') and date(biz_date)");
        QVERIFY(journey.shows("500000.00") && journey.shows(sold.toString()));
        journey.picture("compared");
    }

    void aLimitStopsTheNextReservation()
    {
        QVERIFY(journey.logInAgain("admin"));
        journey.key("F4");
        QVERIFY(journey.click(journey.text("availability_limits")) && journey.click(journey.text("add_label")));
        QVERIFY(fill("room_type", "AC") && fill("super_res", "1") && ok());
        QVERIFY(journey.shows("100.00%"));
        journey.picture("limit");
        QVERIFY(journey.logInAgain("lin") && reserves("AC", "2", "PHO") && journey.shows(journey.text("deposit_take")));
        QVERIFY(journey.logInAgain("lin") && beginsReservation("AC"));
        QVERIFY(journey.shows(journey.text("rmtype_full").replace("{0}", "AC")));
        journey.picture("full");
    }

    void anActivityIsSignedUpForAndHasItsRooms()
    {
        QVERIFY(journey.logInAgain("admin") && open("simple_m_active"));
        QVERIFY(journey.click("LAKE") && journey.click(journey.text("quota_of_hotel")));
        QVERIFY(journey.shows(journey.text("please_sign_up_act")) && journey.click(journey.text("okLabel")));
        QVERIFY(journey.click("LAKE") && journey.click(journey.text("enroll")));
        QVERIFY(journey.shows(journey.text("quota_sign_up_question")) && journey.click(journey.text("yesLabel")));
        QVERIFY(journey.hides(journey.text("quota_sign_up_question")));
        QVERIFY(journey.click("LAKE") && journey.click(journey.text("quota_of_hotel")));
        QVERIFY(journey.click(journey.text("add_label")) && fill("rates_room_types", "SK,DK"));
        journey.type("\t\t40\t");
        QVERIFY(journey.click(journey.text("okLabel")));
        // 3 to 18 of the 60 rooms.
        QVERIFY(journey.shows(journey.text("quota_beyond_rooms").replace("{0}", "3").replace("{1}", "18")));
        journey.picture("beyond");
        journey.type("9\t");
        QVERIFY(ok() && says("\u00a09"));
        journey.picture("quota");
        // The calendar shows rooms that have some.
        QVERIFY(fill("room_type", "SU") && journey.refuses("SU"));
    }

    void anAllotmentIsSoldOut()
    {
        QVERIFY(journey.logInAgain("admin") && open("saleschannel"));
        journey.type("OTA\t");
        QVERIFY(journey.click(journey.text("allotment_set")) && journey.shows(journey.text("okLabel")));
        QVERIFY(journey.click(journey.text("allotment_rate_codes")) && fill("rates_room_types", "SK"));
        journey.type("\t" + QString("1\t\t").repeated(7));
        journey.picture("allotment");
        QVERIFY(ok() && journey.shows(journey.text("comm_save_success")) && journey.shows("0/1"));
        QVERIFY(journey.logInAgain("lin") && reserves("SK", "1", "OTA") && journey.shows(journey.text("deposit_take")));
        QVERIFY(journey.logInAgain("lin") && reserves("SK", "1", "OTA"));
        QVERIFY(says("The allotment of the channel is sold: OTA"));
        journey.picture("sold");
    }
};

QTEST_GUILESS_MAIN(SalesJourney)
#include "sales.moc"
