#include "journey.h"
#include "store.h"

// Between check-in and departure, by keyboard.
class GuestStays : public QObject
{
    Q_OBJECT

    // Half a name, and the guest's stay is open.
    static bool find(Journey &journey, const QString &typed)
    {
        journey.key("F1");
        journey.type(typed);
        QTest::qWait(1500); // the name stands on the home screen, too
        journey.key("Return");
        if (!journey.shows(journey.text("account_info_6")))
            return false;
        journey.key("Alt+5");
        return journey.shows(journey.text("cyc_recieve_cost"));
    }

private Q_SLOTS:
    void aGuestMovesAndIsWoken_data()
    {
        QTest::addColumn<QString>("language");
        QTest::newRow("zh_CN") << "zh_CN";
        QTest::newRow("en_US") << "en_US";
    }
    void aGuestMovesAndIsWoken()
    {
        QFETCH(QString, language);
        Journey journey("stays-" + language, language);
        const auto say = [&](const char *key) { return journey.text(key); };
        journey.type("lin\tmivo\n");
        QVERIFY(journey.shows("R10108"));
        QVERIFY(journey.click(say("yes_deal"))); // of another guest's call
        QVERIFY(find(journey, "Lindq"));
        journey.picture("board");

        journey.key("Alt+M");
        QVERIFY(journey.shows(say("content_colon")));
        journey.type("Call home");
        journey.picture("message");
        journey.key("Return");
        QVERIFY(journey.shows(say("guest_message_told")));
        journey.picture("messages");
        journey.key("Escape");

        journey.key("Alt+W");
        QVERIFY(journey.shows(say("wakeup_time")));
        // Soon, so that it rings at once.
        const auto soon = QDateTime::currentDateTime().addSecs(180);
        journey.type(soon.toString("yyyyMMdd") + '\n' + soon.toString("HHmm"));
        journey.picture("wakeup");
        journey.type("\n\n");
        QVERIFY(journey.shows(say("modify_label")));
        journey.picture("wakeups");
        journey.key("Escape");
        const auto rings = say("notice_reminder").section("{1}", 0, 0).replace("{0}", soon.toString("MM-dd HH:mm")) + "205 Anna Lindqvist";
        QVERIFY(journey.shows(rings));

        journey.key("Alt+H");
        QVERIFY(journey.goTo(say("room_change_to")));
        journey.type("504\t2\t");
        journey.picture("room");
        journey.key("Return");
        QVERIFY(journey.shows("504"));
        journey.picture("moved");

        // The call still stands.
        journey.restart();
        journey.type("lin\tmivo\n");
        QVERIFY(journey.shows(rings));
    }
};

QTEST_GUILESS_MAIN(GuestStays)
#include "guest_stays.moc"
