#include "journey.h"

#include <sys/stat.h>

// Guest names come from outside and appear on every screen, so they must never be interpreted as HTML.
class HostileNamesJourney : public QObject
{
    Q_OBJECT

private Q_SLOTS:
    void htmlInNamesIsShownAsText()
    {
        Journey journey("hostile-names");
        // Opening this named pipe would block the program.
        const auto trapFilePath = journey.temporaryFolder.filePath("trap");
        QCOMPARE(mkfifo(QFile::encodeName(trapFilePath), 0600), 0);
        const auto hostileName =
            "<link rel=stylesheet href=" + trapFilePath + "><img src=" + trapFilePath + "><b>Li Ming</b><!--";
        HotelDatabase hotel(journey.temporaryFolder.filePath("hotel.db"));
        hotel.run("update master_guest set name = ?, name2 = ? where id = (select id from master_base where rmno = "
                  "'807' and sta = 'I')",
                  {hostileName, hostileName});
        hotel.run("update alarm_clock set times = datetime('now', 'localtime'), body = ?", {hostileName});
        hotel.run("update async_message set body = ? where header = 'MARQUEE'", {"<b>Welcome</b> " + hostileName});

        const auto waitForPartOfText = [&](const QString &text) {
            return journey.waitUntil([&] { return !journey.visibleTexts().filter(text).isEmpty(); });
        };
        QVERIFY(journey.logIn("zhou"));
        // The name also appears in the notice.
        QVERIFY(journey.waitForText(journey.uiText("notice_later")) && waitForPartOfText(hostileName));
        QVERIFY(journey.answerNotice(journey.uiText("notice_later")));
        QVERIFY(journey.click(journey.uiText("msg_model")) && waitForPartOfText(hostileName.toHtmlEscaped()));
        journey.takeScreenshot("messages");
        QVERIFY(journey.click(journey.uiText("home")));
        QVERIFY(journey.click(journey.uiText("today_arriving")));
        QVERIFY(journey.waitForText(hostileName));
        journey.takeScreenshot("home");
        journey.pressKey("F3");
        QVERIFY(journey.waitForText(journey.uiText("join_house_vy_all_checkin")));
        journey.type("\t\t807\n");
        QVERIFY(journey.waitForText(hostileName));
        journey.takeScreenshot("list");
        QVERIFY(journey.waitForSearchResult("807"));
        journey.takeScreenshot("search");
        journey.pressKey("Esc");
        journey.pressKey("F6");
        QVERIFY(journey.waitForText(journey.uiText("clean_house")));
        journey.type("807 ");
        QVERIFY(journey.waitForText(hostileName));
        journey.takeScreenshot("board");
        QVERIFY(journey.click(hostileName));
        QVERIFY(journey.waitForText(journey.uiText("settings_scene_stay")) && journey.waitForText(hostileName));
        journey.takeScreenshot("stay");
        journey.pressKey("Alt+P");
        QVERIFY(journey.click(journey.uiText("preview")));
        QVERIFY(journey.waitForText(journey.uiText("bill_sign")));
        journey.takeScreenshot("bill");
    }
};

QTEST_GUILESS_MAIN(HostileNamesJourney)
#include "hostile_names.moc"
