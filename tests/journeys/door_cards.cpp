#include "journey.h"

// A guest who arrived today gets cards, loses one, and another one lies on the desk.
class DoorCardsJourney : public QObject
{
    Q_OBJECT

    static bool card(Journey &journey)
    {
        journey.key("Return");
        if (!journey.shows(journey.text("write_card_success")))
            return false;
        journey.picture("made");
        journey.key("Return");
        return journey.hides(journey.text("write_card_success"));
    }
    static QString figures(const Journey &journey, int cards)
    {
        return journey.text("door_card_figures").replace("{0}", "1").replace("{1}", QString::number(cards));
    }

private Q_SLOTS:
    void cardsForARoom_data()
    {
        QTest::addColumn<QString>("list");
        QTest::addRow("en_US") << "Arrived today";
        QTest::addRow("zh_CN") << "今日已到";
    }
    void cardsForARoom()
    {
        QFETCH(QString, list);
        const QString language = QTest::currentDataTag();
        Journey journey("door-cards-" + language, language);
        QVERIFY(journey.tellDevice("206", "card"));
        journey.type("zhou\tmivo\n");
        QVERIFY(journey.shows("R10108") && journey.click(list) && journey.click("807"));
        journey.key("Return");
        QVERIFY(journey.shows(journey.text("folio_post")));
        journey.key("Alt+F12");
        QVERIFY(journey.shows(figures(journey, 0)));
        QVERIFY(card(journey));
        QVERIFY(card(journey));
        QVERIFY(journey.shows(figures(journey, 2)));
        journey.picture("window");

        // The encoder is dead, and works again at the second attempt.
        QVERIFY(journey.tellDevice("206", "close"));
        journey.key("Return");
        QVERIFY(journey.shows(journey.text("door_card_again")));
        journey.picture("dead");
        QVERIFY(journey.tellDevice("206", "works"));
        QVERIFY(card(journey));
        QVERIFY(journey.shows(figures(journey, 3)));

        journey.key("Alt+L");
        QVERIFY(journey.shows(journey.text("door_card_uncounted")));
        journey.key("Return");
        QVERIFY(journey.shows(figures(journey, 2)));
    }
};

QTEST_GUILESS_MAIN(DoorCardsJourney)
#include "door_cards.moc"
