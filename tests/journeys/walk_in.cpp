#include "journey.h"

// At the front desk without the mouse.
class WalkInJourney : public QObject
{
    Q_OBJECT

    static bool room(Journey &journey, const QString &rmtype, const QString &listed)
    {
        journey.key("Ctrl+W");
        if (!journey.goTo("Days"))
            return false;
        journey.type("2\t");
        if (!journey.goTo("Room type"))
            return false;
        journey.type(rmtype);
        if (!journey.shows("Sellable"))
            return false;
        journey.type("\t");
        if (!journey.shows(listed))
            return false;
        journey.key("Down");
        journey.type("\n");
        return journey.goTo("Name");
    }
    static bool guest(Journey &journey, const QString &name, const QString &document)
    {
        journey.type(name + '\t');
        if (!journey.goTo("ID type"))
            return false;
        journey.type("02\t" + document + '\t');
        return journey.goTo("Rate-code category");
    }
    // The last Tab checks the guest in.
    static bool goesOn(Journey &journey) { return journey.goTo("Amount") && journey.shows("Take deposit"); }

private Q_SLOTS:
    void aGuestWalksIn_data()
    {
        QTest::addColumn<QString>("language");
        QTest::addRow("zh_CN") << "zh_CN";
        QTest::addRow("en_US") << "en_US";
    }
    void aGuestWalksIn()
    {
        Journey journey("walk-in", "en_US");
        journey.type("lin\tmivo\n");
        QVERIFY(journey.shows("R10108"));
        QVERIFY(room(journey, "ST", "Std Twin"));
        journey.picture("guest");
        QVERIFY(guest(journey, "Nora O'Neil", "P7001234"));
        journey.picture("rate");
        QVERIFY(goesOn(journey));
        journey.type("500\n");
        QVERIFY(journey.shows("Deposit of 500.00 taken"));
        journey.picture("deposit");
        journey.key("Alt+5");
        QVERIFY(journey.shows("Cash"));
        journey.picture("folio");
    }
};

QTEST_GUILESS_MAIN(WalkInJourney)
#include "walk_in.moc"
