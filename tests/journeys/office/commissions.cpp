#include "journeys/journey.h"

#include "hotel_database.h"

// The commission for an agent is entered by one user, approved by another, and paid once.
class CommissionsJourney : public QObject
{
    Q_OBJECT

    static bool openScreen(Journey &journey, const char *screen)
    {
        return journey.click(journey.uiText("more")) && journey.click(journey.uiText(screen));
    }
    // Sets the commission of a room type on the open screen of commission codes.
    static bool addCommissionRule(Journey &journey, const QString &rmtype, const QString &amount)
    {
        if (!journey.click(rmtype) || !journey.click(journey.uiText("commission_rule_edit")))
            return false;
        journey.type("\t\t\t\t" + amount);
        return journey.click(journey.uiText("okLabel")) && journey.waitForText(amount + ".00");
    }
    static bool confirmQuestion(Journey &journey, const char *question)
    {
        return journey.waitForText(journey.uiText(question)) && journey.click(journey.uiText("yesLabel")) &&
               journey.waitForTextGone(journey.uiText(question));
    }

private Q_SLOTS:
    void commissionIsEnteredApprovedAndPaid()
    {
        Journey journey("commissions");
        QVERIFY(journey.logIn("admin"));
        QVERIFY(openScreen(journey, "commission_code") && journey.waitForText("C10"));
        QVERIFY(journey.click(journey.uiText("add_label")));
        journey.type("C20\tTwo rules\tTwo rules");
        QVERIFY(journey.click(journey.uiText("okLabel")) && journey.waitForTextGone(journey.uiText("okLabel")));
        QVERIFY(addCommissionRule(journey, "DK", "51") && addCommissionRule(journey, "SK", "30"));
        const char *countRulesWithoutOptions = "select count(*) from code_cms_detail where cmscode = 'C20' and "
                                               "is_inc_srv || is_inc_pkg || is_halt || is_special_time = 'FFFF'";
        QCOMPARE(
            HotelDatabase(journey.temporaryFolder.filePath("hotel.db")).queryValue(countRulesWithoutOptions).toInt(),
            2);
        journey.takeScreenshot("code");

        // Three nights in a DK room, booked through a booking centre.
        QVERIFY(journey.click(journey.uiText("home")) && openScreen(journey, "brokerage_model"));
        QVERIFY(journey.waitForText("C10") && journey.click(journey.uiText("add_label")));
        journey.type("807");
        QVERIFY(journey.waitForText("10057"));
        journey.pressKey("Return");
        QVERIFY(journey.waitForText("439.00"));
        journey.type("\tC20\t");
        QVERIFY(journey.waitForText("3 × 51.00 = 153.00"));
        journey.takeScreenshot("stay");
        QVERIFY(journey.focusField(journey.uiText("cms_real_charge_label")));
        journey.pressKey("Delete"); // an empty amount isn't a commission of 0
        QVERIFY(journey.click(journey.uiText("okLabel")) && journey.waitForText(journey.uiText("not_is_null")));
        QTest::qWait(500); // the time in which a user reads the message
        journey.type("153");
        QVERIFY(journey.click(journey.uiText("okLabel")) &&
                journey.click(journey.uiText("yesLabel"))); // confirms a second commission for the same stay
        QVERIFY(journey.waitForTextGone(journey.uiText("okLabel")));
        QVERIFY(journey.waitForText("153.00"));

        // The user who entered a commission can't approve it.
        QVERIFY(journey.click("153.00") && journey.click(journey.uiText("shenhe_lable")));
        QVERIFY(journey.waitForText(journey.uiText("commission_second_person").replace("{0}", "刘秋月")) &&
                journey.click(journey.uiText("okLabel")));

        QVERIFY(journey.logOutAndLogIn("zhou"));
        QVERIFY(openScreen(journey, "brokerage_model") && journey.click("153.00"));
        // A colleague has changed the same record, so it must be checked again.
        HotelDatabase(journey.temporaryFolder.filePath("hotel.db"))
            .run("update cms_list set remark = 'by phone' where amount = 153");
        QVERIFY(journey.click(journey.uiText("shenhe_lable")) && confirmQuestion(journey, "cms_shenhe"));
        QVERIFY(journey.waitForText(journey.uiText("commission_changed").replace("{0}", "刘秋月")));
        QVERIFY(journey.click(journey.uiText("okLabel")) && journey.click("153.00"));
        QVERIFY(journey.click(journey.uiText("shenhe_lable")) && confirmQuestion(journey, "cms_shenhe"));
        QVERIFY(journey.waitForTextGone("153.00"));
        QVERIFY(journey.click(journey.uiText("no_pay")) && journey.click("153.00"));
        QVERIFY(journey.click(journey.uiText("cms_pay_lable")));
        journey.type("P1");
        journey.takeScreenshot("payment");
        QVERIFY(journey.click(journey.uiText("okLabel")) && journey.waitForTextGone("153.00"));

        QVERIFY(journey.click(journey.uiText("payed")) && journey.click("P1") && journey.waitForText("C20"));
        journey.takeScreenshot("paid");
        QVERIFY(journey.click(journey.uiText("cancel_pay")) && journey.click(journey.uiText("yesLabel")));
        QVERIFY(journey.waitForText(journey.uiText("cancel_us")));
        QVERIFY(journey.click(journey.uiText("no_pay")) && journey.click("153.00"));
        QVERIFY(journey.click(journey.uiText("delete_label")) && confirmQuestion(journey, "delete_sure"));
        QVERIFY(journey.click(journey.uiText("deleted")) && journey.waitForText("153.00"));

        // At first, the list contains the commissions of all months. A search is limited to the current month by
        // default.
        HotelDatabase(journey.temporaryFolder.filePath("hotel.db"))
            .run("update cms_list set biz_date = datetime(biz_date, '-2 months') where rmno = '609'");
        QVERIFY(journey.click(journey.uiText("ar_weishenhe")) && journey.waitForText("609"));
        QVERIFY(journey.click(journey.uiText("search_label")) && journey.waitForTextGone("609"));
    }
};

QTEST_GUILESS_MAIN(CommissionsJourney)
#include "commissions.moc"
