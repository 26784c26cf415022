#include "journey.h"

// A bus arrives: ten rooms are checked in at once, and get their guests one after the other.
class QuickCheckInJourney : public QObject
{
    Q_OBJECT

private Q_SLOTS:
    void tenGuests_data() { inTwoLanguages(); }
    void tenGuests()
    {
        QFETCH(QString, language);
        Journey journey("quick-" + language, language);
        const auto text = [&](const char *key) { return journey.text(key); };
        journey.type("zhou\tmivo\n");
        QVERIFY(journey.shows("R10108"));
        journey.key("F6");
        QVERIFY(journey.shows(text("dirtyName") + " 11"));
        QVERIFY(journey.click(text("quick_reg_model")));
        journey.type("206 208 307 308 506 605 703 801 802 810 ");
        QVERIFY(journey.shows("SU*1"));
        journey.picture("rooms");
        journey.key("Return");
        QVERIFY(journey.shows(text("live_info_1")));
        QTest::qWait(1000);
        journey.picture("first");
    }
};

QTEST_GUILESS_MAIN(QuickCheckInJourney)
#include "quick_check_in.moc"
