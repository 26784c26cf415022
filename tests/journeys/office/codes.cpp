#include "journeys/journey.h"

#include "hotel_database.h"

class CodesJourney : public QObject
{
    Q_OBJECT

private Q_SLOTS:
    // A changed code appears after the next login, without a restart of the program.
    void renamedRoomTypeAppearsAfterLogin()
    {
        Journey journey("codes");
        QVERIFY(journey.logIn("lin"));
        QVERIFY(waitForRoomTypeInForm(journey, "Standard Twin"));
        journey.type("t");       // completes the code ST, which counts as unsaved work
        journey.pressKey("Esc"); // closes the drop-down list
        journey.pressKey("F12");
        QVERIFY(journey.waitForText("There is work that isn't saved. Finish it first?"));
        journey.type("\t\n"); // logs out despite the unsaved work
        QVERIFY(journey.waitForText(MIVO_VERSION));

        HotelDatabase hotelDatabase(journey.temporaryFolder.filePath("hotel.db"));
        hotelDatabase.run("update room_type set descript_en = 'Garden Twin' where code = 'ST'");

        QVERIFY(journey.logIn("lin"));
        QVERIFY(waitForRoomTypeInForm(journey, "Garden Twin"));
        journey.takeScreenshot("renamed");
    }

    void changedCodesArriveWithoutLogin()
    {
        Journey journey("codes-news");
        HotelDatabase hotelDatabase(journey.temporaryFolder.filePath("hotel.db"));
        hotelDatabase.run("update sys_option set set_value = '1' where item = 'message_cycle'");
        QVERIFY(journey.logIn("lin"));
        QVERIFY(waitForRoomTypeInForm(journey, "Standard Twin"));
        journey.pressKey("Esc"); // closes the drop-down list
        journey.pressKey("Ctrl+A");
        journey.pressKey("Backspace");
        hotelDatabase.run("update room_type set descript_en = 'Garden Twin' where code = 'ST'");
        // The program checks for changes every two seconds.
        QVERIFY(QTest::qWaitFor(
            [&] {
                journey.pressKey("Backspace");
                journey.type("s");
                QTest::qWait(500);
                return journey.visibleTexts().contains("Garden Twin");
            },
            60000));
        journey.takeScreenshot("offered");
    }

private:
    static bool waitForRoomTypeInForm(Journey &journey, const QString &roomType)
    {
        journey.pressKey("Ctrl+W");
        if (!journey.focusField(journey.uiText("room_type_colon")))
            return false;
        journey.type("s");
        return journey.waitForText(roomType);
    }
};

QTEST_GUILESS_MAIN(CodesJourney)
#include "codes.moc"
