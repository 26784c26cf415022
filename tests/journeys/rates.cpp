#include "journey.h"

#include "hotel_database.h"

class RatesJourney : public QObject
{
    Q_OBJECT

    static bool logInAndOpenRates(Journey &journey)
    {
        return journey.logIn("zhou") && journey.click(journey.uiText("more")) &&
               journey.waitForText(journey.uiText("door_card_log")) &&
               journey.click(journey.uiText("house_price_set_model")) && journey.waitForText("RACKB");
    }
    // Shows a single rate code, with its first room type.
    static bool selectRateCode(Journey &journey, const QString &ratecode)
    {
        if (!journey.click(journey.uiText("rates_find")) || !journey.focusField(journey.uiText("rates_codes")))
            return false;
        journey.type(ratecode + '\t');
        return journey.click(journey.uiText("okLabel")) && waitForRateCode(journey, ratecode);
    }
    static bool waitForRateCode(Journey &journey, const QString &ratecode)
    {
        return journey.waitUntil(
            [&] { return !journey.visibleTexts().filter(QStringLiteral("【") + ratecode).isEmpty(); });
    }

private Q_SLOTS:
    void everyRateViewOpens_data() { addLanguageRows(); }
    void everyRateViewOpens()
    {
        QFETCH(QString, language);
        Journey journey("rates-" + language, language);
        // The login shows a notice about rate codes that expire soon.
        HotelDatabase(journey.temporaryFolder.filePath("hotel.db"))
            .run("update code_ratecode set date_end = datetime('now', 'localtime', '+9 days') where code = 'PROMO'");
        journey.type("zhou\tmivo\n");
        QVERIFY(journey.answerNotice(journey.uiText("is_show")) && journey.click("PROMO"));
        journey.takeScreenshot("expiry");
        journey.pressKey("Return");
        QVERIFY(journey.waitForText("RACKB"));
        journey.takeScreenshot("calendar");
        for (const auto &[view, shown] : {std::pair("house_price_set", "preview"),
                                          {"rates_by_day", "rates_copy_down"},
                                          {"rates_adjust", "rates_room_types"},
                                          {"trend_chart", "house_type_average"},
                                          {"rates_audit", "rates_refuse"}}) {
            QVERIFY(journey.click(journey.uiText(view)));
            QVERIFY(journey.waitForText(journey.uiText(shown)));
            if (QLatin1String(view) == "trend_chart")
                QVERIFY(journey.click(journey.uiText("search_label")));
            journey.takeScreenshot(view);
            QVERIFY(journey.click(journey.uiText("cancelLabel")));
        }
        QVERIFY(selectRateCode(journey, "MEMB") && journey.click("MEMB"));
        QVERIFY(journey.waitForText(journey.uiText("rates_group_manages")));
        journey.takeScreenshot("definition");
        QVERIFY(selectRateCode(journey, "DAY"));
        QVERIFY(journey.click(journey.uiText("house_price_set")));
        QVERIFY(journey.waitForText("00:00-23:59"));
        journey.takeScreenshot("hours");
    }

    // Viewing the definition of another rate code doesn't change the calendar.
    void calendarShowsSelectedRateCode()
    {
        Journey journey("rates-marked");
        QVERIFY(logInAndOpenRates(journey));
        const auto calendar = "【RACK Rack Rate--SK Standard King】" + journey.uiText("house_price_pre");
        QVERIFY(journey.waitForText(calendar));
        QVERIFY(journey.click("GROUP") && journey.waitForText(journey.uiText("house_code_difine")));
        QVERIFY(journey.click(journey.uiText("home")) && journey.click(journey.uiText("more")));
        QVERIFY(journey.click(journey.uiText("house_price_set_model")) && journey.waitForText(calendar));
    }

    // The change is saved, but the reply is lost, and the user discards the form.
    void discardedFormShowsDeliveredChange()
    {
        Journey journey("rates-unheard");
        QVERIFY(logInAndOpenRates(journey) && journey.click("+") && journey.focusField(journey.uiText("code")));
        journey.type("NIGHT\tR\t夜\tNight Rate\t");
        journey.sendHotelCommand("trouble?call=saveOrUpdateCodeRatecode&kind=cut");
        journey.pressKey("Alt+S");
        QVERIFY(journey.click(journey.uiText("underway_look")) && journey.click(journey.uiText("cancelLabel")));
        QVERIFY(journey.waitForText("NIGHT") && journey.waitForText("RACKB"));

        QVERIFY(selectRateCode(journey, "RACKB") && journey.click(journey.uiText("house_price_set")));
        QVERIFY(journey.focusField(journey.uiText("end_date")));
        journey.type("\t\t1234\t");
        journey.pressKey("Space");
        QVERIFY(journey.click(journey.uiText("preview")) && journey.waitForText(journey.uiText("back_label")));
        journey.sendHotelCommand("trouble?call=saveOrUpdateCodeRatecodeDetail&kind=cut");
        QVERIFY(journey.click(journey.uiText("save")) && journey.click(journey.uiText("okLabel")));
        QVERIFY(journey.click(journey.uiText("home")) && journey.click(journey.uiText("tray_give_up")));
        QVERIFY(journey.click(journey.uiText("more")) && journey.click(journey.uiText("house_price_set_model")));
        QVERIFY(journey.waitForText("1234"));
    }

    // A weekend rate code costs more during a trade fair, after the adjustment was approved.
    void approvedAdjustmentRaisesWeekendPrices()
    {
        Journey journey("fair");
        QVERIFY(logInAndOpenRates(journey));
        QVERIFY(journey.click("+"));
        QVERIFY(journey.click(journey.uiText("cancelLabel")));
        QVERIFY(journey.waitForText(journey.uiText("rates_by_day")));
        QVERIFY(journey.click("+"));
        QVERIFY(journey.focusField(journey.uiText("code")));
        journey.type("rack\tR\t周末价\tWeekend Rate\t\tWLK\tWI\t");
        journey.pressKey("Alt+S");
        // The code already exists. The other fields are kept.
        QVERIFY(journey.click(journey.uiText("okLabel")) && journey.focusField(journey.uiText("code")));
        journey.type("weekend\t");
        journey.takeScreenshot("code");
        journey.pressKey("Alt+S");
        QVERIFY(waitForRateCode(journey, "WEEKEND"));

        // All weekdays get the price of the first one, and today gets a different price.
        QVERIFY(journey.click(journey.uiText("house_price_set")));
        QVERIFY(journey.focusField(journey.uiText("end_date")));
        journey.type("\t\t300\t");
        journey.pressKey("Space");
        journey.takeScreenshot("weekdays");
        QVERIFY(journey.click(journey.uiText("preview")));
        QVERIFY(journey.waitForText(journey.uiText("back_label")));
        journey.takeScreenshot("preview");
        QVERIFY(journey.click(journey.uiText("save")));
        QVERIFY(journey.waitForText("RACKB"));
        QVERIFY(waitForRateCode(journey, "WEEKEND")); // the rate code stays selected for the next price
        // Prices that were discarded in the preview can't be saved later.
        QVERIFY(journey.click(journey.uiText("house_price_set")) && journey.focusField(journey.uiText("end_date")));
        journey.type("\t\t999\t");
        QVERIFY(journey.click(journey.uiText("preview")) && journey.waitForText(journey.uiText("save")));
        QVERIFY(journey.click(journey.uiText("home")) && journey.click(journey.uiText("tray_give_up")));
        QVERIFY(journey.click(journey.uiText("more")) && journey.click(journey.uiText("house_price_set_model")));
        QVERIFY(journey.click(journey.uiText("rates_by_day")));
        QVERIFY(journey.waitForText("300"));
        // An invalid price is neither truncated to its first digit nor replaced by the previous one.
        journey.type("3o2");
        for (const auto *key : {"Down", "Alt+S"}) {
            QTest::qWait(1100);
            journey.pressKey(key);
        }
        QTest::qWait(1100);
        journey.type("320"); // the price is saved without Enter
        QVERIFY(journey.waitForText(journey.uiText("rates_unsaved")));
        journey.takeScreenshot("day");
        journey.pressKey("Alt+S");
        QVERIFY(journey.waitForText("RACKB"));

        QVERIFY(journey.click(journey.uiText("rates_adjust")));
        QVERIFY(journey.focusField(journey.uiText("rates_name")));
        journey.type("Trade fair\tWEEKEND\t");
        // Clicking outside the form warns about unsaved data.
        QVERIFY(journey.click("RACKB"));
        QVERIFY(journey.waitForText(journey.uiText("typed_not_saved")));
        journey.takeScreenshot("leave");
        journey.pressKey("Escape");
        QVERIFY(journey.focusField(journey.uiText("rates_room_types")));
        journey.type("SK\t\t\tx\t90\t"); // 90 might be meant as a percentage
        QVERIFY(journey.click(journey.uiText("okLabel")) &&
                journey.waitForText(journey.uiText("rates_operation_factor")));
        const auto today = QDate::currentDate(), sunday = today.addDays(7 - today.dayOfWeek());
        QVERIFY(journey.focusField(sunday.toString("MM-dd")));
        journey.pressKey("Shift+Tab");
        journey.type("+\t50\t");
        journey.pressKey("Space");
        // The adjustment also applies to a second trade fair.
        const auto laterDay = QDate::currentDate().addDays(60).toString("yyyyMMdd");
        QVERIFY(journey.click(journey.uiText("rates_periods").replace("{0}", "0")));
        QVERIFY(journey.focusField(journey.uiText("begin_date")));
        journey.type(laterDay + '\t' + laterDay + '\t');
        QVERIFY(journey.click(journey.uiText("add_label")));
        QVERIFY(journey.click(journey.uiText("okLabel")));
        QVERIFY(journey.waitForText(journey.uiText("rates_periods").replace("{0}", "1")));
        journey.takeScreenshot("adjustment");
        QVERIFY(journey.click(journey.uiText("okLabel")));
        QVERIFY(journey.waitForText(journey.uiText("rates_adjust_sent")));
        HotelDatabase hotel(journey.temporaryFolder.filePath("hotel.db"));
        const auto savedPriceInDays = [&](int day = 0) {
            return hotel
                .queryValue(
                    "select rate1 from code_ratecode_detail, business_day where code = 'WEEKEND' and rmtype = 'SK' and "
                    "date = datetime(biz_date, ? || ' days')",
                    {day})
                .toInt();
        };
        QCOMPARE(savedPriceInDays(), 320);
        QVERIFY(journey.click(journey.uiText("rates_audit")));
        QVERIFY(journey.click("Trade fair"));
        journey.takeScreenshot("audit");
        QVERIFY(journey.click(journey.uiText("rates_pass")));
        QVERIFY(journey.waitForText("370"));
        QCOMPARE(savedPriceInDays(), 370);
        QCOMPARE(savedPriceInDays(59), 300);
        QCOMPARE(savedPriceInDays(60), 350);

        journey.pressKey("Ctrl+W");
        QVERIFY(journey.focusField(journey.uiText("room_type_colon")));
        journey.type("SK\t");
        QVERIFY(journey.waitForText("Std King"));
        journey.pressKey("Down");
        journey.type("\n");
        QVERIFY(journey.focusField(journey.uiText("name_colon")));
        journey.type("Fay Fairfield\t");
        QVERIFY(journey.focusField(journey.uiText("card_no_type_colon")));
        journey.type("02\tP7770001\t");
        QVERIFY(journey.focusField(journey.uiText("nationality_colon")));
        journey.type("GB\t");
        QVERIFY(journey.focusField(journey.uiText("room_rate_code_colon")));
        journey.type("WEEKEND\t");
        QVERIFY(journey.waitForText("370.00"));
        journey.takeScreenshot("walk-in");
        QVERIFY(journey.focusField(journey.uiText("commission_code_colon")));
        journey.pressKey("Tab");
        QVERIFY(journey.waitForText(journey.uiText("deposit_take")));
        QCOMPARE(
            hotel
                .queryValue("select real_rate from master_base m join master_guest g on g.id = m.id where g.name = "
                            "'Fay Fairfield'")
                .toInt(),
            370);
    }
};

QTEST_GUILESS_MAIN(RatesJourney)
#include "rates.moc"
