#include "journeys/journey.h"
#include "store.h"

// Another guest than the one who is known, in the real form.
class WhoComesJourney : public QObject
{
    Q_OBJECT

private Q_SLOTS:
    void aCardComesWithTheName()
    {
        Journey journey("who-comes");
        QVERIFY(journey.openFolio());
        journey.key("Alt+2");
        QVERIFY(journey.goTo(journey.text("name_colon")));
        journey.type("程立\t");
        QVERIFY(journey.goTo(journey.text("vip_no_colon")));
        journey.type("V80002\t");
        QVERIFY(journey.shows(journey.text("list_mem_charge_self_label")));
        journey.picture("card");
        QVERIFY(journey.click(journey.text("list_mem_charge_self_label")));
        QVERIFY(journey.shows("990101197911050336"));
        journey.picture("there");
        journey.key("Alt+S");
        Store hotel(journey.folder.filePath("hotel.db"));
        QTRY_COMPARE(hotel.cell("select g.name || g.id_no || m.member_no from master_base m join master_guest g on "
                                "g.id = m.id where m.rmno = '807' and m.sta = 'I'"),
                     "程立990101197911050336V80002");
    }
};

QTEST_GUILESS_MAIN(WhoComesJourney)
#include "who_comes.moc"
