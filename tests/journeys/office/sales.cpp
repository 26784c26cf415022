#include "journeys/journey.h"

#include "hotel_database.h"

// Changes by the sales office apply to the front desk at once.
class SalesJourney : public QObject
{
    Q_OBJECT

    Journey journey{"sales"};

    bool openScreen(const char *screen)
    {
        return journey.click(journey.uiText("home")) && journey.click(journey.uiText("more")) &&
               journey.click(journey.uiText(screen));
    }
    bool fillField(const char *caption, const QString &value)
    {
        if (!journey.focusField(journey.uiText(caption)))
            return false;
        journey.type(value + '\t');
        return true;
    }
    bool waitForPartialText(const QString &part)
    {
        return journey.waitUntil([&] { return !journey.visibleTexts().filter(part).isEmpty(); });
    }
    bool confirmDialog()
    {
        return journey.click(journey.uiText("okLabel")) && journey.waitForTextGone(journey.uiText("okLabel"));
    }
    bool startReservation(const QString &rmtype)
    {
        journey.pressKey("Ctrl+R");
        return journey.focusField(journey.uiText("inlive_days_colon")) && fillField("room_type_colon", rmtype);
    }
    // Fills in a reservation. Tab in the last field, the commission code, saves it.
    bool saveReservation(const QString &rmtype, const QString &rooms, const QString &channel)
    {
        if (!startReservation(rmtype) || !fillField("resrv_rooms_colon", rooms))
            return false;
        journey.pressKey("Alt+2");
        return fillField("res_p_colon", "Ada Brook") && fillField("cellphone_colon", "13900011122") &&
               fillField("ditch_colon", channel) && fillField("commission_code_colon", "");
    }

private Q_SLOTS:
    void budgetIsComparedWithRevenue()
    {
        HotelDatabase hotelDatabase(journey.temporaryFolder.filePath("hotel.db"));
        QVERIFY(journey.logIn("admin") && openScreen("budget") && journey.waitForText("6480000.00"));
        const int month = QDate::currentDate().month();
        for (int i = 1; i < month; ++i)
            journey.pressKey("Right");
        hotelDatabase.run("delete from budget");
        journey.pressKey("F5");
        QVERIFY(journey.waitForTextGone("6480000.00"));
        journey.type("x\n");
        QVERIFY(journey.waitForText(journey.uiText("amount_again").replace("{0}", "2")));
        journey.pressKey("Esc");
        journey.type("500000\n");
        QVERIFY(journey.waitUntil(
            [&] { return journey.visibleTexts().count("500000.00") == 2; })); // the totals of the month and the year
        journey.takeScreenshot("budget");

        // The last value is saved even if the user logs out right after typing.
        journey.type("600000");
        QVERIFY(journey.logOutAndLogIn("admin") && openScreen("budget") && journey.waitForText("600000.00"));

        // If a budget is entered for single days, the budget of the month is their sum.
        QVERIFY(journey.click("Breakfast"));
        journey.type("1\n2\n3\n"); // the first digit opens the list of days, and the other keys are ignored
        QVERIFY(journey.waitForText("22 – 28"));
        QTest::qWait(1100);
        journey.pressKey("Home");
        journey.type("120\n130.5\n");
        QVERIFY(journey.waitForText("250.50"));
        journey.takeScreenshot("days");
        journey.pressKey("Esc");
        QVERIFY(journey.waitForTextGone("22 – 28") && journey.waitForText("250.50"));

        journey.pressKey("F7");
        QVERIFY(journey.waitForText(journey.uiText("copy_report")));
        journey.type("budget\n");
        QVERIFY(journey.waitForText(journey.uiText("arg_input_win")));
        journey.type(QDate::currentDate().toString("yyyyMMdd") + '\n'); // yesterday, the default, may be last month
        const auto soldAmount =
            hotelDatabase.queryValue("select printf('%.2f', total(charge)) from revenue, business_day where ta_code = "
                                     "'1000' and day between date(biz_date, 'start of month') and date(biz_date)");
        QVERIFY(journey.waitForText("500000.00") && journey.waitForText(soldAmount.toString()));
        journey.takeScreenshot("compared");
    }

    void roomLimitBlocksReservation()
    {
        QVERIFY(journey.logOutAndLogIn("admin"));
        journey.pressKey("F4");
        QVERIFY(journey.click(journey.uiText("availability_limits")) && journey.click(journey.uiText("add_label")));
        QVERIFY(fillField("room_type", "AC") && fillField("super_res", "1") && confirmDialog());
        QVERIFY(journey.waitForText("100.00%"));
        journey.takeScreenshot("limit");
        QVERIFY(journey.logOutAndLogIn("lin") && saveReservation("AC", "2", "PHO") &&
                journey.waitForText(journey.uiText("deposit_take")));
        QVERIFY(journey.logOutAndLogIn("lin") && startReservation("AC"));
        QVERIFY(journey.waitForText(journey.uiText("rmtype_full").replace("{0}", "AC")));
        journey.takeScreenshot("full");
    }

    void activityQuotaLimitsReservations()
    {
        QVERIFY(journey.logOutAndLogIn("admin") && openScreen("simple_m_active"));
        QVERIFY(journey.click("LAKE") && journey.click(journey.uiText("quota_of_hotel")));
        QVERIFY(journey.waitForText(journey.uiText("please_sign_up_act")) && journey.click(journey.uiText("okLabel")));
        QVERIFY(journey.click("LAKE") && journey.click(journey.uiText("enroll")));
        QVERIFY(journey.waitForText(journey.uiText("quota_sign_up_question")) &&
                journey.click(journey.uiText("yesLabel")));
        QVERIFY(journey.waitForTextGone(journey.uiText("quota_sign_up_question")) && journey.waitForText("WEEK"));
        journey.type("LAKE\n"); // the button is disabled now, and the user can search for the next activity
        QVERIFY(journey.waitForTextGone("WEEK"));
        QVERIFY(journey.click("LAKE") && journey.click(journey.uiText("quota_of_hotel")));
        QVERIFY(journey.click(journey.uiText("add_label")) && fillField("rates_room_types", "SK,DK"));
        journey.type("\t\t40\t");
        QVERIFY(journey.click(journey.uiText("okLabel")));
        // The hotel has 60 rooms. The quota must be between 3 and 18 of them.
        QVERIFY(journey.waitForText(journey.uiText("quota_beyond_rooms").replace("{0}", "3").replace("{1}", "18")));
        journey.takeScreenshot("beyond");
        journey.type("9\t");
        // The other weekdays still have a quota of 0 rooms, so the program asks for a confirmation.
        QVERIFY(journey.click(journey.uiText("okLabel")) &&
                journey.waitForText(journey.uiText("online_none_question")));
        QVERIFY(journey.click(journey.uiText("yesLabel")) && journey.waitForTextGone(journey.uiText("okLabel")) &&
                waitForPartialText("\u00a09"));
        journey.takeScreenshot("quota");
        // The calendar accepts only room types with a quota.
        QVERIFY(fillField("room_type", "SU") && journey.waitForUnknownCodeMessage("SU"));
    }

    void soldOutAllotmentBlocksReservation()
    {
        QVERIFY(journey.logOutAndLogIn("admin") && openScreen("saleschannel"));
        journey.type("OTA\t");
        QVERIFY(journey.click(journey.uiText("allotment_set")) && journey.waitForText(journey.uiText("okLabel")));
        QVERIFY(journey.click(journey.uiText("allotment_rate_codes")) && fillField("rates_room_types", "SK"));
        QVERIFY(journey.click(journey.uiText("okLabel")) &&
                journey.waitForText(journey.uiText("online_none_question")));
        QVERIFY(journey.click(journey.uiText("noLabel")) && journey.focusField(journey.uiText("rates_room_types")));
        journey.type("\t\t" + QString("1\t\t").repeated(7)); // one room on each weekday
        journey.takeScreenshot("allotment");
        QVERIFY(confirmDialog() && journey.waitForText(journey.uiText("comm_save_success")) &&
                journey.waitForText("0/1"));
        QVERIFY(journey.logOutAndLogIn("lin") && saveReservation("SK", "1", "OTA") &&
                journey.waitForText(journey.uiText("deposit_take")));
        QVERIFY(journey.logOutAndLogIn("lin") && saveReservation("SK", "1", "OTA"));
        QVERIFY(waitForPartialText("The allotment of the channel is sold: OTA"));
        journey.takeScreenshot("sold");
    }
};

QTEST_GUILESS_MAIN(SalesJourney)
#include "sales.moc"
