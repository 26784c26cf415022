#include "journeys/journey.h"

class MembersJourney : public QObject
{
    Q_OBJECT

private Q_SLOTS:
    void memberCardFillsWalkInForm_data()
    {
        QTest::addColumn<QString>("rate");
        QTest::addRow("zh_CN") << "会员价含双早";
        QTest::addRow("en_US") << "Member Rate with Breakfasts";
    }
    // The card allows two rate codes and a late departure.
    void memberCardFillsWalkInForm()
    {
        const QString language = QTest::currentDataTag();
        Journey journey("member-" + language, language);
        QVERIFY(journey.logIn("lin"));
        journey.pressKey("Ctrl+W");
        QVERIFY(journey.focusField(journey.uiText("room_type_colon")));
        journey.type("ST");
        QVERIFY(journey.waitForText(journey.uiText("sellable")));
        journey.type("\t");
        QTest::qWait(500);
        journey.pressKey("Down");
        journey.type("\n");
        QVERIFY(journey.focusField(journey.uiText("name_colon")));
        journey.type("Cheng Li\t");
        QVERIFY(journey.focusField(journey.uiText("card_no_type_colon")));
        journey.type("02\tP9001\t");
        journey.pressKey("Alt+S"); // the country of a passport must be confirmed
        QVERIFY(journey.waitForText(journey.uiText("choise_true_nation")));
        QVERIFY(journey.focusField(journey.uiText("nationality_colon")));
        journey.type("CA\t");
        QVERIFY(journey.focusField(journey.uiText("room_rate_type")));
        journey.type("M\t");
        QVERIFY(journey.focusField(journey.uiText("vip_no_colon")));
        journey.type("13900020002\t");
        QVERIFY(journey.waitForText("V80002"));
        journey.takeScreenshot("cards");
        journey.type("\n");
        QFETCH(QString, rate);
        QVERIFY(journey.waitForText(rate));
        journey.takeScreenshot("rates");
        journey.type("MEMBB\n\n");
        QVERIFY(journey.waitForText("BF2,PKG"));
        journey.takeScreenshot("rate");
        QVERIFY(journey.focusField(journey.uiText("commission_code_colon")));
        journey.pressKey("Tab");
        QVERIFY(journey.waitForText(journey.uiText("deposit_take")));
        // A guest who arrives before 6 a.m. pays for the night that is ending. A stay of one night then ends on the
        // same day.
        const int nights = QTime::currentTime() < QTime(6, 0) ? 0 : 1;
        QVERIFY(journey.waitForText(QDate::currentDate().addDays(nights).toString(Qt::ISODate) + " 16:00"));
        journey.takeScreenshot("stay");
    }

    // The server's search in the list of cards fails. The program then finds the cards by the ID number of their owner.
    void documentFindsMemberCards()
    {
        Journey journey("member-cards");
        QVERIFY(journey.logIn("lin"));
        journey.pressKey("Ctrl+K");
        QVERIFY(journey.waitForText(journey.uiText("list_mem_title")));
        journey.sendHotelCommand("trouble?call=listBySyslistMeta&kind=fail");
        journey.type("990101197911050336\n");
        QVERIFY(journey.waitForText("V80002") && journey.waitForText("V80005"));
    }

    // The scanned document contains the guest's name only in Chinese characters. The form for new members adds the name
    // in Latin letters.
    void scannedMemberGetsLatinName()
    {
        Journey journey("member-scanned");
        QVERIFY(journey.logIn("lin"));
        journey.pressKey("Ctrl+W");
        journey.type("1\t\tST\t506\t");
        QVERIFY(journey.click(journey.uiText("guest_info1_develop")));
        QVERIFY(journey.waitForText(journey.uiText("cancelLabel")) &&
                journey.setDeviceBehaviour(IntSocketUtil::SCAN, "lay"));
        QVERIFY(journey.waitForText("990101199005170220") && journey.click(journey.uiText("okLabel")));
        HotelDatabase hotel(journey.temporaryFolder.filePath("hotel.db"));
        QTRY_COMPARE(hotel.queryValue("select name2 from member where id_no = '990101199005170220'"), "Zhou Min");
    }
};

QTEST_GUILESS_MAIN(MembersJourney)
#include "members.moc"
