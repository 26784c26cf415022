#include "hotel_database.h"
#include "journeys/journey.h"

class GuestIdentityJourney : public QObject
{
    Q_OBJECT

private Q_SLOTS:
    void typedNameAndMemberCardReplaceGuest()
    {
        Journey journey("who-comes");
        QVERIFY(journey.logInAndOpenFolio());
        journey.pressKey("Alt+2");
        QVERIFY(journey.focusField(journey.uiText("name_colon")));
        journey.type("程立\t");
        QVERIFY(journey.focusField(journey.uiText("vip_no_colon")));
        journey.type("V80002\t");
        QVERIFY(journey.waitForText(journey.uiText("list_mem_charge_self_label")));
        journey.takeScreenshot("card");
        QVERIFY(journey.click(journey.uiText("list_mem_charge_self_label")));
        QVERIFY(journey.waitForText("990101197911050336"));
        journey.takeScreenshot("there");
        journey.pressKey("Alt+S");
        HotelDatabase hotel(journey.temporaryFolder.filePath("hotel.db"));
        QTRY_COMPARE(hotel.queryValue("select g.name || ' ' || g.id_no || ' ' || m.member_no from master_base m join "
                                      "master_guest g on g.id = m.id where m.rmno = '807' and m.sta = 'I'"),
                     "程立 990101197911050336 V80002");
    }
};

QTEST_GUILESS_MAIN(GuestIdentityJourney)
#include "guest_identity.moc"
