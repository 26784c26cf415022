#include "journeys/journey.h"

#include "store.h"

// Somebody who sends guests gets his share: one enters it, another one checks it, and it is paid once.
class CommissionsJourney : public QObject
{
    Q_OBJECT

    static bool open(Journey &journey, const char *screen)
    {
        return journey.click(journey.text("more")) && journey.click(journey.text(screen));
    }
    // What a room type earns, on the open screen of codes.
    static bool addRule(Journey &journey, const QString &rmtype, const QString &amount)
    {
        if (!journey.click(rmtype) || !journey.click(journey.text("commission_rule_edit")))
            return false;
        journey.type("\t\t\t\t" + amount);
        return journey.click(journey.text("okLabel")) && journey.shows(amount + ".00");
    }
    static bool confirm(Journey &journey, const char *question)
    {
        return journey.shows(journey.text(question)) && journey.click(journey.text("yesLabel")) &&
               journey.hides(journey.text(question));
    }

private Q_SLOTS:
    void fromTheRuleToThePayment()
    {
        Journey journey("commissions");
        QVERIFY(journey.logIn("admin"));
        QVERIFY(open(journey, "commission_code") && journey.shows("C10"));
        QVERIFY(journey.click(journey.text("add_label")));
        journey.type("C20\tTwo rules\tTwo rules");
        QVERIFY(journey.click(journey.text("okLabel")) && journey.hides(journey.text("okLabel")));
        QVERIFY(addRule(journey, "DK", "51") && addRule(journey, "SK", "30"));
        const char *marked = "select count(*) from code_cms_detail where cmscode = 'C20' and "
                             "is_inc_srv || is_inc_pkg || is_halt || is_special_time = 'FFFF'";
        QCOMPARE(Store(journey.folder.filePath("hotel.db")).cell(marked).toInt(), 2);
        journey.picture("code");

        // Three nights in a DK; the guest came through a booking centre.
        QVERIFY(journey.click(journey.text("home")) && open(journey, "brokerage_model"));
        QVERIFY(journey.shows("C10") && journey.click(journey.text("add_label")));
        journey.type("807");
        QVERIFY(journey.shows("10057"));
        journey.key("Return");
        QVERIFY(journey.shows("439.00"));
        journey.type("\tC20\t");
        QVERIFY(journey.shows("3 × 51.00 = 153.00"));
        journey.picture("stay");
        QVERIFY(journey.goTo(journey.text("cms_real_charge_label")));
        journey.key("Delete"); // which is no commission of nothing
        QVERIFY(journey.click(journey.text("okLabel")) && journey.shows(journey.text("not_is_null")));
        QTest::qWait(500); // whoever has read it types on then
        journey.type("153");
        QVERIFY(journey.click(journey.text("okLabel")) && journey.click(journey.text("yesLabel"))); // beside the other
        QVERIFY(journey.hides(journey.text("okLabel")));
        QVERIFY(journey.shows("153.00"));

        // Who entered it doesn't audit it.
        QVERIFY(journey.click("153.00") && journey.click(journey.text("shenhe_lable")));
        QVERIFY(journey.shows(journey.text("commission_second_person").replace("{0}", "刘秋月")) &&
                journey.click(journey.text("okLabel")));

        QVERIFY(journey.logInAgain("zhou"));
        QVERIFY(open(journey, "brokerage_model") && journey.click("153.00"));
        // A colleague is at the same record, which has to be looked at again.
        Store(journey.folder.filePath("hotel.db")).run("update cms_list set remark = 'by phone' where amount = 153");
        QVERIFY(journey.click(journey.text("shenhe_lable")) && confirm(journey, "cms_shenhe"));
        QVERIFY(journey.shows(journey.text("commission_changed").replace("{0}", "刘秋月")));
        QVERIFY(journey.click(journey.text("okLabel")) && journey.click("153.00"));
        QVERIFY(journey.click(journey.text("shenhe_lable")) && confirm(journey, "cms_shenhe"));
        QVERIFY(journey.hides("153.00"));
        QVERIFY(journey.click(journey.text("no_pay")) && journey.click("153.00"));
        QVERIFY(journey.click(journey.text("cms_pay_lable")));
        journey.type("P1");
        journey.picture("payment");
        QVERIFY(journey.click(journey.text("okLabel")) && journey.hides("153.00"));

        QVERIFY(journey.click(journey.text("payed")) && journey.click("P1") && journey.shows("C20"));
        journey.picture("paid");
        QVERIFY(journey.click(journey.text("cancel_pay")) && journey.click(journey.text("yesLabel")));
        QVERIFY(journey.shows(journey.text("cancel_us")));
        QVERIFY(journey.click(journey.text("no_pay")) && journey.click("153.00"));
        QVERIFY(journey.click(journey.text("delete_label")) && confirm(journey, "delete_sure"));
        QVERIFY(journey.click(journey.text("deleted")) && journey.shows("153.00"));

        // Nobody forgets the old ones; whoever searches begins with this month.
        Store(journey.folder.filePath("hotel.db"))
            .run("update cms_list set biz_date = datetime(biz_date, '-2 months') where rmno = '609'");
        QVERIFY(journey.click(journey.text("ar_weishenhe")) && journey.shows("609"));
        QVERIFY(journey.click(journey.text("search_label")) && journey.hides("609"));
    }
};

QTEST_GUILESS_MAIN(CommissionsJourney)
#include "commissions.moc"
