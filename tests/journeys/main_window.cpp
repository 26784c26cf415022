#include "journey.h"

class MainWindowJourney : public QObject
{
    Q_OBJECT

    Journey journey{"main-window"};

private Q_SLOTS:
    void screensOpenByKeyAndMenu()
    {
        QVERIFY(journey.logInAgain("lin"));
        journey.key("Ctrl+W");
        QVERIFY(journey.shows("1. Stay"));
        journey.key("Esc");
        QVERIFY(journey.shows("R10108"));
        QVERIFY(journey.click("Forward"));
        QVERIFY(journey.shows("1. Stay"));
        journey.picture("forward");
        QVERIFY(journey.click("Back"));
        QVERIFY(journey.click("Check-in")); // in the menu
        QVERIFY(journey.shows("1. Stay"));
        QVERIFY(journey.click("Home"));
        QVERIFY(journey.shows("R10108"));
    }

    void aMissingRightIsNamed()
    {
        QVERIFY(journey.logInAgain("chen"));
        journey.key("Ctrl+W");
        QVERIFY(journey.shows("You don't have permission for: Reception - recept!fit!ci Check In"));
        journey.picture("no-right");
        journey.type("\n");
        QVERIFY(journey.shows("R10108"));
        QVERIFY(!journey.texts().contains("1. Stay"));
    }

    void workGoesOnWhenTheServerIsBack()
    {
        QVERIFY(journey.logInAgain("lin"));
        journey.stopHotel();
        journey.key("F5");
        QVERIFY(journey.shows(
            "This couldn't be done\nThe hotel's server can't be reached. Check the network and try again."));
        journey.picture("server-lost");
        journey.type("\n");
        journey.startHotel();
        journey.key("F5");
        QVERIFY(journey.locks());
        journey.type("mivo\n");
        QVERIFY(journey.hides("Enter your password to unlock."));
        journey.key("Ctrl+W");
        QVERIFY(journey.shows("1. Stay"));
    }

    void aGuestIsReadFromTheScanner()
    {
        QVERIFY(journey.logInAgain("lin"));
        chooseRoom();
        QVERIFY(journey.tellDevice("101", "fail"));
        QVERIFY(journey.click("Scan ID"));
        QVERIFY(journey.shows("设备故障"));
        QVERIFY(journey.tellDevice("101", "works"));
        QVERIFY(journey.click("设备故障"));
        QVERIFY(journey.shows("周敏"));
        QVERIFY(journey.shows("990101199005170220"));
        journey.picture("guest");
    }

    void halfTypedWorkOutlivesTheLogout()
    {
        QVERIFY(journey.logInAgain("lin"));
        chooseRoom();
        journey.type("李四\n");
        journey.key("Alt+A");
        journey.type("Cora\t\t\tE12");
        journey.key("F2"); // somebody telephones
        QVERIFY(journey.shows("All reservations"));
        QVERIFY(journey.click("Back"));
        journey.type("34"); // the typing goes on where it was
        QVERIFY(journey.shows("E1234"));
        journey.key("F12");
        QVERIFY(journey.shows("There is work that isn't saved. Finish it first?"));
        journey.type("\n"); // to see what it is
        QVERIFY(journey.shows("Not saved"));
        journey.picture("tray");
        journey.key("Esc");
        journey.key("F12");
        QVERIFY(journey.shows("There is work that isn't saved. Finish it first?"));
        journey.type("\t\n"); // log out all the same
        QVERIFY(journey.shows("1.0.0"));
        QVERIFY(journey.logIn("lin"));
        journey.key("F8");
        QVERIFY(journey.click("703"));
        QVERIFY(journey.shows("Cora"));
        journey.type("Dora\t"); // in place of who was being typed
        QVERIFY(journey.shows("Dora") && journey.hides("Cora"));
        QVERIFY(journey.texts().contains("李四"));
    }

private:
    // A new stay, up to the guest.
    void chooseRoom()
    {
        journey.key("Ctrl+W");
        QVERIFY(journey.shows("1. Stay"));
        journey.type("2\n\ns");
        QVERIFY(journey.shows("Standard Twin"));
        journey.type("\n");
        QVERIFY(journey.shows("703"));
        journey.type("703\n");
        QVERIFY(journey.shows("Add co-guest"));
    }
};

QTEST_GUILESS_MAIN(MainWindowJourney)
#include "main_window.moc"
