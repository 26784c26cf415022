#include "journey.h"

class MainWindowJourney : public QObject
{
    Q_OBJECT

    Journey journey{"main-window"};

private Q_SLOTS:
    void screensOpenByKeyAndMenu()
    {
        QVERIFY(journey.logOutAndLogIn("lin"));
        journey.pressKey("Ctrl+W");
        QVERIFY(journey.waitForText("1. Stay"));
        journey.pressKey("Esc");
        QVERIFY(journey.waitForText("R10108"));
        QVERIFY(journey.click("Forward"));
        QVERIFY(journey.waitForText("1. Stay"));
        journey.takeScreenshot("forward");
        QVERIFY(journey.click("Back"));
        QVERIFY(journey.click("Check-in"));
        QVERIFY(journey.waitForText("1. Stay"));
        QVERIFY(journey.click("Home"));
        QVERIFY(journey.waitForText("R10108"));
    }

    void missingPermissionIsNamed()
    {
        QVERIFY(journey.logOutAndLogIn("chen"));
        journey.pressKey("Ctrl+W");
        QVERIFY(journey.waitForText("You don't have permission for: Reception - recept!fit!ci Check In"));
        journey.takeScreenshot("no-right");
        journey.type("\n");
        QVERIFY(journey.waitForText("R10108"));
        QVERIFY(!journey.visibleTexts().contains("1. Stay"));
    }

    void workContinuesAfterServerOutage()
    {
        QVERIFY(journey.logOutAndLogIn("lin"));
        journey.stopHotel();
        journey.pressKey("F5");
        QVERIFY(journey.waitForText(
            "This couldn't be done\nThe hotel's server can't be reached. Check the network and try again."));
        journey.takeScreenshot("server-lost");
        journey.type("\n");
        journey.startHotel();
        journey.pressKey("F5");
        QVERIFY(journey.waitForPasswordPrompt());
        journey.type("mivo\n");
        QVERIFY(journey.waitForTextGone("Enter your password to unlock."));
        journey.pressKey("Ctrl+W");
        QVERIFY(journey.waitForText("1. Stay"));
    }

    // The user logs out right after typing into a list, whose cells are saved one by one.
    void lastEditOfListIsSavedBeforeLogout()
    {
        const auto openRooms = [this] {
            journey.pressKey("F1");
            journey.type("R10108");
            QTest::qWait(1500);
            journey.pressKey("Return");
            return journey.waitForText("0 of 5 rooms assigned");
        };
        QVERIFY(journey.logOutAndLogIn("lin") && openRooms());
        journey.sendHotelCommand("slow?ms=500");
        journey.type("\t李娜");
        journey.pressKey("F12");
        QVERIFY(journey.waitForText(MIVO_VERSION));
        journey.sendHotelCommand("slow?ms=0");
        QVERIFY(journey.logIn("lin") && openRooms() && journey.waitForText("李娜"));

        // The edit opens a question, so the user stays logged in.
        journey.type("209\n");
        QVERIFY(journey.waitForText("1 of 5 rooms assigned"));
        journey.pressKey("Up");
        journey.type("709");
        QVERIFY(journey.waitForText("Family"));
        journey.pressKey("F12");
        QVERIFY(journey.waitForText("209 is already assigned. Change it to 709?\nFA 209 李娜"));
        QVERIFY(journey.answerNotice("No"));
    }

    void scannedDocumentFillsGuest()
    {
        QVERIFY(journey.logOutAndLogIn("lin"));
        openWalkInFormWithRoom();
        QVERIFY(journey.setDeviceBehaviour(IntSocketUtil::SCAN, "fail"));
        QVERIFY(journey.click("Scan ID"));
        QVERIFY(journey.waitForText("设备故障"));
        QVERIFY(journey.setDeviceBehaviour(IntSocketUtil::SCAN, "works"));
        QVERIFY(journey.click("设备故障"));
        QVERIFY(journey.waitForText("周敏"));
        QVERIFY(journey.waitForText("990101199005170220"));
        journey.takeScreenshot("guest");
    }

    void unsavedFormSurvivesLogout()
    {
        QVERIFY(journey.logOutAndLogIn("lin"));
        openWalkInFormWithRoom();
        journey.type("李四\n");
        journey.pressKey("Alt+A");
        journey.type("Cora\t\t\tE12");
        journey.pressKey("F2"); // the user switches to another screen
        QVERIFY(journey.waitForText("All reservations"));
        QVERIFY(journey.click("Back"));
        journey.type("34"); // typing continues at the same place
        QVERIFY(journey.waitForText("E1234"));
        journey.pressKey("F12");
        QVERIFY(journey.waitForText("There is work that isn't saved. Finish it first?"));
        journey.type("\n"); // Return shows the unsaved work
        QVERIFY(journey.waitForText("Not saved"));
        journey.takeScreenshot("tray");
        journey.pressKey("Esc");
        journey.pressKey("F12");
        QVERIFY(journey.waitForText("There is work that isn't saved. Finish it first?"));
        journey.type("\t\n"); // logs out despite the unsaved work
        QVERIFY(journey.waitForText(MIVO_VERSION));
        QVERIFY(journey.logIn("lin"));
        journey.pressKey("F8");
        QVERIFY(journey.click("703"));
        QVERIFY(journey.waitForText("Cora"));
        journey.type("Dora\t"); // replaces the half-typed name of the previous guest
        QVERIFY(journey.waitForText("Dora") && journey.waitForTextGone("Cora"));
        QVERIFY(journey.visibleTexts().contains("李四"));
    }

private:
    void openWalkInFormWithRoom()
    {
        journey.pressKey("Ctrl+W");
        QVERIFY(journey.waitForText("1. Stay"));
        journey.type("2\n\ns");
        QVERIFY(journey.waitForText("Standard Twin"));
        journey.type("\n");
        QVERIFY(journey.waitForText("703"));
        journey.type("703\n");
        QVERIFY(journey.waitForText("Add co-guest"));
    }
};

QTEST_GUILESS_MAIN(MainWindowJourney)
#include "main_window.moc"
