#include "journey.h"

#include <sys/stat.h>

// Whoever writes a guest's name writes on every screen of the hotel.
class HostileNames : public QObject
{
    Q_OBJECT

private Q_SLOTS:
    void aNameIsOnlyRead()
    {
        Journey journey("hostile-names");
        // Whoever opens the file stands still.
        const auto trap = journey.folder.filePath("trap");
        QCOMPARE(mkfifo(QFile::encodeName(trap), 0600), 0);
        const auto name = "<link rel=stylesheet href=" + trap + "><img src=" + trap + "><b>Li Ming</b><!--";
        Store hotel(journey.folder.filePath("hotel.db"));
        hotel.run("update master_guest set name = ?, name2 = ? where id = (select id from master_base where rmno = "
                  "'807' and sta = 'I')",
                  {name, name});
        hotel.run("update alarm_clock set times = datetime('now', 'localtime'), body = ?", {name});
        hotel.run("update async_message set body = ? where header = 'MARQUEE'", {"<b>Welcome</b> " + name});

        const auto reads = [&](const QString &text) {
            return journey.waitsFor([&] { return !journey.texts().filter(text).isEmpty(); });
        };
        QVERIFY(journey.logIn("zhou"));
        QVERIFY(journey.shows(journey.text("notice_later")) && reads(name)); // in the notice
        QVERIFY(journey.answer(journey.text("notice_later")));
        QVERIFY(journey.click(journey.text("msg_model")) && reads(name.toHtmlEscaped()));
        journey.picture("messages");
        QVERIFY(journey.click(journey.text("home")));
        QVERIFY(journey.click(journey.text("today_arriving")));
        QVERIFY(journey.shows(name));
        journey.picture("home");
        journey.key("F3");
        QVERIFY(journey.shows(journey.text("join_house_vy_all_checkin")));
        journey.type("\t\t807\n");
        QVERIFY(journey.shows(name));
        journey.picture("list");
        QVERIFY(journey.finds("807"));
        journey.picture("search");
        journey.key("Esc");
        journey.key("F6");
        QVERIFY(journey.shows(journey.text("clean_house")));
        journey.type("807 ");
        QVERIFY(journey.shows(name));
        journey.picture("board");
        QVERIFY(journey.click(name));
        QVERIFY(journey.shows(journey.text("settings_scene_stay")) && journey.shows(name));
        journey.picture("stay");
        journey.key("Alt+P");
        QVERIFY(journey.click(journey.text("preview")));
        QVERIFY(journey.shows(journey.text("bill_sign")));
        journey.picture("bill");
    }
};

QTEST_GUILESS_MAIN(HostileNames)
#include "hostile_names.moc"
