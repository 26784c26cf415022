#include "journey.h"

#include "store.h"

// What the hotel tells the desk while somebody works there.
class News : public QObject
{
    Q_OBJECT

private Q_SLOTS:
    void aWakeUpCallRingsWhileSomebodyTypes_data()
    {
        QTest::addColumn<QString>("language");
        for (const auto *language : {"en_US", "zh_CN", "zh_TW", "ko_KR"})
            QTest::addRow("%s", language) << QString(language);
    }
    void aWakeUpCallRingsWhileSomebodyTypes()
    {
        QFETCH(QString, language);
        Journey journey("news-" + language, language);
        QVERIFY(journey.shows("湖畔练习酒店"));
        Store(journey.folder.filePath("hotel.db")).run("update alarm_clock set times = datetime('now', 'localtime')");
        journey.type("lin\nmivo\n");
        const auto say = [&](const char *key) { return journey.text(key); };
        QVERIFY(journey.shows(say("notice_later")));
        journey.key("F1");
        journey.type("Anna");
        QVERIFY(journey.shows("Anna"));
        journey.picture("rings");
        QVERIFY(journey.answer(say("yes_deal")));
        QVERIFY(journey.hides(say("notice_later")));
        journey.type(" L"); // the click took no focus
        QVERIFY(journey.shows("Anna L"));
        QVERIFY(journey.click(say("msg_model")));
        QVERIFY(journey.shows("下午三点前厅例会"));
        journey.picture("messages");
        QVERIFY(journey.click(say("message_mark_done")));
        QVERIFY(journey.hides("下午三点前厅例会"));
        // Who presses once more, since the answer was late, means no other message.
        QVERIFY(journey.click(say("message_mark_done")));
        QTest::qWait(500);
        QVERIFY(!journey.texts().filter("有快递在前台").isEmpty());
    }

    void aPasswordIsChanged()
    {
        Journey journey("password");
        QVERIFY(journey.shows("User name"));
        journey.type("lin\nmivo\n");
        QVERIFY(journey.shows("Anna Lindqvist"));
        QVERIFY(journey.click("Lin Xiao") && journey.click("Change password"));
        QVERIFY(journey.shows("Current password"));
        journey.type("mivo\tlake\tLake\n");
        journey.picture("differ");
        QVERIFY(journey.shows("Current password"));
        journey.key("Ctrl+A");
        journey.type("lake\n");
        QVERIFY(journey.shows("Password changed."));
    }

    void aGuestIsFoundFromAnywhere()
    {
        Journey journey("search");
        QVERIFY(journey.shows("User name"));
        journey.type("lin\nmivo\n");
        QVERIFY(journey.shows("R10108"));
        QVERIFY(journey.finds("201"));
        journey.picture("found");
        journey.key("Return");
        QVERIFY(journey.hides("Due in, not arrived"));
        journey.picture("opened");
    }
};

QTEST_GUILESS_MAIN(News)
#include "news.moc"
