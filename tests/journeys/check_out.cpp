#include "journey.h"

// From the last charge to the door, by keyboard.
class CheckOutJourney : public QObject
{
    Q_OBJECT

    // The folio of a guest who arrived today and has paid 1000.00.
    static bool folio(Journey &journey, const QString &list)
    {
        journey.type("zhou\tmivo\n");
        if (!journey.shows("R10108") || !journey.click(list) || !journey.click("807"))
            return false;
        journey.key("Return");
        return journey.shows(journey.text("folio_post")) && journey.shows("1000.00 (1)");
    }
    static bool charge(Journey &journey, const QString &code, const QString &amount)
    {
        journey.key("Alt+E");
        if (!journey.goTo(journey.text("charge_code_colon")))
            return false;
        journey.type(code + '\t' + amount + "\n\n\n");
        return journey.shows(amount + " (1)"); // the new line is selected
    }
    // To the payment, past the question about the nights that were booked.
    static bool bill(Journey &journey)
    {
        journey.key("Alt+O");
        if (!journey.shows(journey.text("zuv_operation_tips")))
            return false;
        journey.key("Return");
        return journey.shows(journey.text("settle_owed"));
    }

private Q_SLOTS:
    void aGuestPaysAndLeaves_data()
    {
        QTest::addColumn<QString>("list");
        QTest::addRow("en_US") << "Arrived today";
        QTest::addRow("zh_CN") << "今日已到";
    }
    // Two nights and a minibar, which is typed wrongly at first; half is paid in cash and half by card.
    void aGuestPaysAndLeaves()
    {
        QFETCH(QString, list);
        const QString language = QTest::currentDataTag();
        Journey journey("check-out-" + language, language);
        QVERIFY(folio(journey, list));
        QVERIFY(charge(journey, "1000", "1200.00"));
        QVERIFY(charge(journey, "2020", "85.00"));
        journey.picture("posted");
        journey.key("Alt+R");
        QVERIFY(journey.goTo(journey.text("folio_reason")));
        journey.type("meant 58");
        journey.picture("reverse");
        journey.type("\n\n");
        QVERIFY(journey.hides("85.00"));
        QVERIFY(charge(journey, "2020", "58.00"));

        QVERIFY(bill(journey));
        QVERIFY(journey.shows("258.00"));
        journey.picture("bill");
        journey.type("100\n\n\n");
        QVERIFY(journey.shows("158.00"));
        journey.key("Shift+Tab");
        journey.type("9100\t");
        journey.picture("card");
        journey.type("\n\n");
        QVERIFY(journey.shows(journey.text("card_as_usual")));
        journey.picture("terminal");
        journey.key("Return");
        QVERIFY(journey.hides(journey.text("settle_owed")));
        QTest::qWait(1000);
        journey.picture("gone");
    }
};

QTEST_GUILESS_MAIN(CheckOutJourney)
#include "check_out.moc"
