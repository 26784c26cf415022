#include "journey.h"

#include "store.h"

// What a night costs: a revenue manager changes it, and reception sells at it.
class RatesJourney : public QObject
{
    Q_OBJECT

    static bool open(Journey &journey)
    {
        return journey.logIn("zhou") && journey.click(journey.text("more")) &&
               journey.shows(journey.text("door_card_log")) && journey.click(journey.text("house_price_set_model")) &&
               journey.shows("RACKB");
    }
    // Shows one rate code alone, with its first room type.
    static bool choose(Journey &journey, const QString &ratecode)
    {
        if (!journey.click(journey.text("rates_find")) || !journey.goTo(journey.text("rates_codes")))
            return false;
        journey.type(ratecode + '\t');
        return journey.click(journey.text("okLabel")) && isChosen(journey, ratecode);
    }
    // Nothing can be done to it before the hotel has answered.
    static bool isChosen(Journey &journey, const QString &ratecode)
    {
        return journey.waitsFor([&] { return !journey.texts().filter(QStringLiteral("【") + ratecode).isEmpty(); });
    }

private Q_SLOTS:
    void everyViewCanBeRead_data() { inTwoLanguages(); }
    void everyViewCanBeRead()
    {
        QFETCH(QString, language);
        Journey journey("rates-" + language, language);
        // Who logs in hears of prices that end soon.
        Store(journey.folder.filePath("hotel.db"))
            .run("update code_ratecode set date_end = datetime('now', 'localtime', '+9 days') where code = 'PROMO'");
        journey.type("zhou\tmivo\n");
        QVERIFY(journey.answer(journey.text("is_show")) && journey.click("PROMO"));
        journey.picture("expiry");
        journey.key("Return");
        QVERIFY(journey.shows("RACKB"));
        journey.picture("calendar");
        for (const auto &[view, shown] : {std::pair("house_price_set", "preview"),
                                          {"rates_by_day", "rates_copy_down"},
                                          {"rates_adjust", "rates_room_types"},
                                          {"trend_chart", "house_type_average"},
                                          {"rates_audit", "rates_refuse"}}) {
            QVERIFY(journey.click(journey.text(view)));
            QVERIFY(journey.shows(journey.text(shown)));
            if (QLatin1String(view) == "trend_chart")
                QVERIFY(journey.click(journey.text("search_label")));
            journey.picture(view);
            QVERIFY(journey.click(journey.text("cancelLabel")));
        }
        QVERIFY(choose(journey, "MEMB") && journey.click("MEMB"));
        QVERIFY(journey.shows(journey.text("rates_group_manages")));
        journey.picture("definition");
        QVERIFY(choose(journey, "DAY"));
        QVERIFY(journey.click(journey.text("house_price_set")));
        QVERIFY(journey.shows("00:00-23:59"));
        journey.picture("hours");
    }

    // Another rate code's definition was only looked at.
    void theCalendarIsThatOfTheMarkedPrice()
    {
        Journey journey("rates-marked");
        QVERIFY(open(journey));
        const auto calendar = "【RACK Rack Rate--SK Standard King】" + journey.text("house_price_pre");
        QVERIFY(journey.shows(calendar));
        QVERIFY(journey.click("GROUP") && journey.shows(journey.text("house_code_difine")));
        QVERIFY(journey.click(journey.text("home")) && journey.click(journey.text("more")));
        QVERIFY(journey.click(journey.text("house_price_set_model")) && journey.shows(calendar));
    }

    // It is there, and nobody heard of it.
    void whatGotNoAnswerIsSeenOnceItIsGivenUp()
    {
        Journey journey("rates-unheard");
        QVERIFY(open(journey) && journey.click("+") && journey.goTo(journey.text("code")));
        journey.type("NIGHT\tR\t夜\tNight Rate\t");
        journey.tellHotel("trouble?call=saveOrUpdateCodeRatecode&kind=cut");
        journey.key("Alt+S");
        QVERIFY(journey.click(journey.text("underway_look")) && journey.click(journey.text("cancelLabel")));
        QVERIFY(journey.shows("NIGHT") && journey.shows("RACKB"));

        QVERIFY(choose(journey, "RACKB") && journey.click(journey.text("house_price_set")));
        QVERIFY(journey.goTo(journey.text("end_date")));
        journey.type("\t\t1234\t");
        journey.key("Space");
        QVERIFY(journey.click(journey.text("preview")) && journey.shows(journey.text("back_label")));
        journey.tellHotel("trouble?call=saveOrUpdateCodeRatecodeDetail&kind=cut");
        QVERIFY(journey.click(journey.text("save")) && journey.click(journey.text("okLabel")));
        QVERIFY(journey.click(journey.text("home")) && journey.click(journey.text("tray_give_up")));
        QVERIFY(journey.click(journey.text("more")) && journey.click(journey.text("house_price_set_model")));
        QVERIFY(journey.shows("1234"));
    }

    // A rate code for weekends costs more on the days of a fair, once somebody has approved it.
    void aFairMakesWeekendsDearer()
    {
        Journey journey("fair");
        QVERIFY(open(journey));
        // Begun by mistake, then in earnest
        QVERIFY(journey.click("+"));
        QVERIFY(journey.click(journey.text("cancelLabel")));
        QVERIFY(journey.shows(journey.text("rates_by_day")));
        QVERIFY(journey.click("+"));
        QVERIFY(journey.goTo(journey.text("code")));
        journey.type("rack\tR\t周末价\tWeekend Rate\t\tWLK\tWI\t");
        journey.key("Alt+S");
        // That code is taken; the rest needn't be typed again.
        QVERIFY(journey.click(journey.text("okLabel")) && journey.goTo(journey.text("code")));
        journey.type("weekend\t");
        journey.picture("code");
        journey.key("Alt+S");
        QVERIFY(isChosen(journey, "WEEKEND"));

        // Every weekday at the price of the first, and today another one.
        QVERIFY(journey.click(journey.text("house_price_set")));
        QVERIFY(journey.goTo(journey.text("end_date")));
        journey.type("\t\t300\t");
        journey.key("Space");
        journey.picture("weekdays");
        QVERIFY(journey.click(journey.text("preview")));
        QVERIFY(journey.shows(journey.text("back_label")));
        journey.picture("preview");
        QVERIFY(journey.click(journey.text("save")));
        QVERIFY(journey.shows("RACKB"));
        QVERIFY(isChosen(journey, "WEEKEND")); // still, for the next price
        // Prices that were given up in the preview aren't there to be saved later.
        QVERIFY(journey.click(journey.text("house_price_set")) && journey.goTo(journey.text("end_date")));
        journey.type("\t\t999\t");
        QVERIFY(journey.click(journey.text("preview")) && journey.shows(journey.text("save")));
        QVERIFY(journey.click(journey.text("home")) && journey.click(journey.text("tray_give_up")));
        QVERIFY(journey.click(journey.text("more")) && journey.click(journey.text("house_price_set_model")));
        QVERIFY(journey.click(journey.text("rates_by_day")));
        QVERIFY(journey.shows("300"));
        // A price with a slip isn't its first digit, nor the former one.
        journey.type("3o2");
        for (const auto *leaving : {"Down", "Alt+S"}) {
            QTest::qWait(1100);
            journey.key(leaving);
        }
        QTest::qWait(1100);
        journey.type("320"); // saved without Enter
        QVERIFY(journey.shows(journey.text("rates_unsaved")));
        journey.picture("day");
        journey.key("Alt+S");
        QVERIFY(journey.shows("RACKB"));

        QVERIFY(journey.click(journey.text("rates_adjust")));
        QVERIFY(journey.goTo(journey.text("rates_name")));
        journey.type("Trade fair\tWEEKEND\t");
        // A click beside it loses nothing unasked.
        QVERIFY(journey.click("RACKB"));
        QVERIFY(journey.shows(journey.text("typed_not_saved")));
        journey.picture("leave");
        journey.key("Escape");
        QVERIFY(journey.goTo(journey.text("rates_room_types")));
        journey.type("SK\t\t\tx\t90\t"); // percent, perhaps
        QVERIFY(journey.click(journey.text("okLabel")) && journey.shows(journey.text("rates_operation_factor")));
        const auto today = QDate::currentDate(), sunday = today.addDays(7 - today.dayOfWeek());
        QVERIFY(journey.goTo(sunday.toString("MM-dd")));
        journey.key("Shift+Tab");
        journey.type("+\t50\t");
        journey.key("Space");
        // The fair comes again.
        const auto again = QDate::currentDate().addDays(60).toString("yyyyMMdd");
        QVERIFY(journey.click(journey.text("rates_periods").replace("{0}", "0")));
        QVERIFY(journey.goTo(journey.text("begin_date")));
        journey.type(again + '\t' + again + '\t');
        QVERIFY(journey.click(journey.text("add_label")));
        QVERIFY(journey.click(journey.text("okLabel")));
        QVERIFY(journey.shows(journey.text("rates_periods").replace("{0}", "1")));
        journey.picture("adjustment");
        QVERIFY(journey.click(journey.text("okLabel")));
        QVERIFY(journey.shows(journey.text("rates_adjust_sent")));
        Store hotel(journey.folder.filePath("hotel.db"));
        const auto price = [&](int day = 0) {
            return hotel
                .cell(
                    "select rate1 from code_ratecode_detail, business_day where code = 'WEEKEND' and rmtype = 'SK' and "
                    "date = datetime(biz_date, ? || ' days')",
                    {day})
                .toInt();
        };
        QCOMPARE(price(), 320);
        QVERIFY(journey.click(journey.text("rates_audit")));
        QVERIFY(journey.click("Trade fair"));
        journey.picture("audit");
        QVERIFY(journey.click(journey.text("rates_pass")));
        QVERIFY(journey.shows("370"));
        QCOMPARE(price(), 370);
        QCOMPARE(price(59), 300);
        QCOMPARE(price(60), 350);

        journey.key("Ctrl+W");
        QVERIFY(journey.goTo(journey.text("room_type_colon")));
        journey.type("SK\t");
        QVERIFY(journey.shows("Std King"));
        journey.key("Down");
        journey.type("\n");
        QVERIFY(journey.goTo(journey.text("name_colon")));
        journey.type("Fay Fairfield\t");
        QVERIFY(journey.goTo(journey.text("card_no_type_colon")));
        journey.type("02\tP7770001\t");
        QVERIFY(journey.goTo(journey.text("nationality_colon")));
        journey.type("GB\t");
        QVERIFY(journey.goTo(journey.text("room_rate_code_colon")));
        journey.type("WEEKEND\t");
        QVERIFY(journey.shows("370.00"));
        journey.picture("walk-in");
        QVERIFY(journey.goTo(journey.text("commission_code_colon")));
        journey.key("Tab");
        QVERIFY(journey.shows(journey.text("deposit_take")));
        QCOMPARE(hotel
                     .cell("select real_rate from master_base m join master_guest g on g.id = m.id where g.name = "
                           "'Fay Fairfield'")
                     .toInt(),
                 370);
    }
};

QTEST_GUILESS_MAIN(RatesJourney)
#include "rates.moc"
