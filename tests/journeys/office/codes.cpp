#include "journeys/journey.h"

#include "store.h"

class CodesJourney : public QObject
{
    Q_OBJECT

private Q_SLOTS:
    // The program runs on; the next login brings what the office changed.
    void aRenamedRoomTypeIsOfferedByItsNewName()
    {
        Journey journey("codes");
        QVERIFY(journey.logIn("lin"));
        QVERIFY(offers(journey, "Standard Twin"));
        journey.type("t");  // a whole code is work
        journey.key("Esc"); // the list
        journey.key("F12");
        QVERIFY(journey.shows("There is work that isn't saved. Finish it first?"));
        journey.type("\t\n"); // log out all the same
        QVERIFY(journey.shows("1.0.0"));

        Store books(journey.folder.filePath("hotel.db"));
        books.run("update room_type set descript_en = 'Garden Twin' where code = 'ST'");

        QVERIFY(journey.logIn("lin"));
        QVERIFY(offers(journey, "Garden Twin"));
        journey.picture("renamed");
    }

    // Nor does anybody have to log in again for it.
    void aColleaguesChangeArrivesWhileSomebodyWorks()
    {
        Journey journey("codes-news");
        Store books(journey.folder.filePath("hotel.db"));
        books.run("update sys_option set set_value = '1' where item = 'message_cycle'");
        QVERIFY(journey.logIn("lin"));
        QVERIFY(offers(journey, "Standard Twin"));
        journey.key("Esc"); // the list
        journey.key("Ctrl+A");
        journey.key("Backspace");
        books.run("update room_type set descript_en = 'Garden Twin' where code = 'ST'");
        // The program asks for changes every other second.
        QVERIFY(QTest::qWaitFor(
            [&] {
                journey.key("Backspace");
                journey.type("s");
                QTest::qWait(500);
                return journey.texts().contains("Garden Twin");
            },
            60000));
        journey.picture("offered");
    }

private:
    static bool offers(Journey &journey, const QString &roomType)
    {
        journey.key("Ctrl+W");
        if (!journey.goTo(journey.text("room_type_colon")))
            return false;
        journey.type("s");
        return journey.shows(roomType);
    }
};

QTEST_GUILESS_MAIN(CodesJourney)
#include "codes.moc"
