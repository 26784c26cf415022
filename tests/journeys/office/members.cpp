#include "journeys/journey.h"

// A guest who walks in has a member's card.
class MembersJourney : public QObject
{
    Q_OBJECT

private Q_SLOTS:
    void aMemberWalksIn_data()
    {
        QTest::addColumn<QString>("rate");
        QTest::addRow("zh_CN") << "会员价含双早";
        QTest::addRow("en_US") << "Member Rate with Breakfasts";
    }
    // The card allows two rate codes and to leave later.
    void aMemberWalksIn()
    {
        const QString language = QTest::currentDataTag();
        Journey journey("member-" + language, language);
        QVERIFY(journey.logIn("lin"));
        journey.key("Ctrl+W");
        QVERIFY(journey.goTo(journey.text("room_type_colon")));
        journey.type("ST");
        QVERIFY(journey.shows(journey.text("sellable")));
        journey.type("\t");
        QTest::qWait(500);
        journey.key("Down");
        journey.type("\n");
        QVERIFY(journey.goTo(journey.text("name_colon")));
        journey.type("Cheng Li\t");
        QVERIFY(journey.goTo(journey.text("card_no_type_colon")));
        journey.type("02\tP9001\t");
        journey.key("Alt+S"); // a passport may be of any country
        QVERIFY(journey.shows(journey.text("choise_true_nation")));
        QVERIFY(journey.goTo(journey.text("nationality_colon")));
        journey.type("CA\t");
        QVERIFY(journey.goTo(journey.text("room_rate_type")));
        journey.type("M\t");
        QVERIFY(journey.goTo(journey.text("vip_no_colon")));
        journey.type("13900020002\t");
        QVERIFY(journey.shows("V80002"));
        journey.picture("cards");
        journey.type("\n");
        QFETCH(QString, rate);
        QVERIFY(journey.shows(rate));
        journey.picture("rates");
        journey.type("MEMBB\n\n");
        QVERIFY(journey.shows("BF2,PKG"));
        journey.picture("rate");
        QVERIFY(journey.goTo(journey.text("commission_code_colon")));
        journey.key("Tab");
        QVERIFY(journey.shows(journey.text("deposit_take")));
        // Who comes before six has come for the night that is ending.
        const int nights = QTime::currentTime() < QTime(6, 0) ? 0 : 1;
        QVERIFY(journey.shows(QDate::currentDate().addDays(nights).toString(Qt::ISODate) + " 16:00"));
        journey.picture("stay");
    }

    // Where the hotel can't search its list of cards, a document still tells whose they are.
    void aDocumentFindsCards()
    {
        Journey journey("member-cards");
        QVERIFY(journey.logIn("lin"));
        journey.key("Ctrl+K");
        QVERIFY(journey.shows(journey.text("list_mem_title")));
        journey.tellHotel("trouble?call=listBySyslistMeta&kind=fail");
        journey.type("990101197911050336\n");
        QVERIFY(journey.shows("V80002") && journey.shows("V80005"));
    }
};

QTEST_GUILESS_MAIN(MembersJourney)
#include "members.moc"
