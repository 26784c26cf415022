#include "journey.h"

#include "hotel_database.h"

class NotificationsJourney : public QObject
{
    Q_OBJECT

private Q_SLOTS:
    void wakeUpCallDoesNotInterruptTyping_data()
    {
        QTest::addColumn<QString>("language");
        for (const auto *language : {"en_US", "zh_CN", "zh_TW", "ko_KR"})
            QTest::addRow("%s", language) << QString(language);
    }
    void wakeUpCallDoesNotInterruptTyping()
    {
        QFETCH(QString, language);
        Journey journey("news-" + language, language);
        QVERIFY(journey.waitForText("湖畔练习酒店"));
        HotelDatabase(journey.temporaryFolder.filePath("hotel.db"))
            .run("update alarm_clock set times = datetime('now', 'localtime')");
        journey.type("lin\nmivo\n");
        const auto uiText = [&](const char *key) { return journey.uiText(key); };
        QVERIFY(journey.waitForText(uiText("notice_later")));
        journey.pressKey("F1");
        journey.type("Anna");
        QVERIFY(journey.waitForText("Anna"));
        journey.takeScreenshot("rings");
        QVERIFY(journey.answerNotice(uiText("yes_deal")));
        QVERIFY(journey.waitForTextGone(uiText("notice_later")));
        journey.type(" L"); // the click on the notice didn't move the focus
        QVERIFY(journey.waitForText("Anna L"));
        QVERIFY(journey.click(uiText("msg_model")));
        QVERIFY(journey.waitForText("下午三点前厅例会"));
        journey.takeScreenshot("messages");
        QVERIFY(journey.click(uiText("message_mark_done")));
        QVERIFY(journey.waitForTextGone("下午三点前厅例会"));
        // Pressing again because of a slow reply doesn't affect the next message.
        QVERIFY(journey.click(uiText("message_mark_done")));
        QTest::qWait(500);
        QVERIFY(!journey.visibleTexts().filter("有快递在前台").isEmpty());
    }

    void mistypedNewPasswordCanBeCorrected()
    {
        Journey journey("password");
        QVERIFY(journey.waitForText("User name"));
        journey.type("lin\nmivo\n");
        QVERIFY(journey.waitForText("Anna Lindqvist"));
        QVERIFY(journey.click("Lin Xiao") && journey.click("Change password"));
        QVERIFY(journey.waitForText("Current password"));
        journey.type("mivo\tlake\tLake\n");
        journey.takeScreenshot("differ");
        QVERIFY(journey.waitForText("Current password"));
        journey.pressKey("Ctrl+A");
        journey.type("lake\n");
        QVERIFY(journey.waitForText("Password changed."));
    }

    void quickSearchWorksOnHomeScreen()
    {
        Journey journey("search");
        QVERIFY(journey.waitForText("User name"));
        journey.type("lin\nmivo\n");
        QVERIFY(journey.waitForText("R10108"));
        QVERIFY(journey.waitForSearchResult("201"));
        journey.takeScreenshot("found");
        journey.pressKey("Return");
        QVERIFY(journey.waitForTextGone("Due in, not arrived"));
        journey.takeScreenshot("opened");
    }
};

QTEST_GUILESS_MAIN(NotificationsJourney)
#include "news.moc"
