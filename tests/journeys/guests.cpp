#include "hotel_database.h"
#include "journey.h"

class GuestsJourney : public QObject
{
    Q_OBJECT

    // Opens the reservation for room 505, whose guest has no document yet.
    static bool logInAndOpenReservation(Journey &journey, HotelDatabase &hotel, const QString &name = "周敏")
    {
        hotel.run("update master_guest set name = ?, id_no = '' "
                  "where id = (select id from master_base where rmno = '505' and sta = 'R')",
                  {name});
        if (!journey.logIn("lin"))
            return false;
        journey.pressKey("F6");
        journey.type("505\n");
        return journey.waitForText(journey.uiText("in_live"));
    }
    static bool putDocumentOnScanner(Journey &journey)
    {
        return QTest::qWaitFor([&] { return journey.setDeviceBehaviour(IntSocketUtil::SCAN, "lay"); });
    }

private Q_SLOTS:
    void returningGuestIsRecognized_data()
    {
        QTest::addColumn<QString>("rooms");
        QTest::addRow("zh_CN") << "标准双床房";
        QTest::addRow("en_US") << "Std Twin";
    }
    void returningGuestIsRecognized()
    {
        const QString language = QTest::currentDataTag();
        Journey journey("guests-" + language, language);
        const auto text = [&](const char *key) { return journey.uiText(key); };
        QVERIFY(journey.logIn("lin"));
        journey.pressKey("Ctrl+W");
        QVERIFY(journey.focusField(text("room_type_colon")));
        journey.type("ST");
        QVERIFY(journey.waitForText(text("sellable")));
        journey.type("\t");
        QFETCH(QString, rooms);
        QVERIFY(journey.waitForText(rooms));
        journey.pressKey("Down");
        journey.type("\n");
        QVERIFY(journey.focusField(text("name_colon")));
        journey.takeScreenshot("empty");

        journey.type("San");
        QVERIFY(journey.waitForText("P5010123"));
        journey.takeScreenshot("found");
        journey.pressKey("Down"); // selects another guest with the same name
        journey.pressKey("Down");
        journey.type("\n");
        QVERIFY(journey.waitForText("13900010123"));
        QVERIFY(journey.answerNotice(text("is_show"))); // the notice lists other stays with this telephone number
        QVERIFY(journey.waitForText(text("note_produce_rema")));
        journey.takeScreenshot("same-number");
        journey.type("\n");

        // The next document belongs to another person, who replaces the first guest here. The form has already asked
        // for the document that was on the scanner before. If that reply arrived later, it would count as the scan.
        QVERIFY(journey.waitForTextGone(text("now_chech_service")));
        QVERIFY(journey.click(text("scan_document")));
        QVERIFY(journey.answerNotice(text("yesLabel")));
        QVERIFY(journey.waitForText("1985-09-23"));
        QVERIFY(!journey.visibleTexts().contains("13900010123"));
        journey.takeScreenshot("scanned");
        journey.pressKey("Alt+A");
        QTest::qWait(200);
        journey.pressKey("Alt+S");
        QVERIFY(journey.waitForText(text("name_not_null")));
        journey.takeScreenshot("nameless");
        QVERIFY(journey.click(text("more")));
        QVERIFY(journey.waitForText(text("plate_no")));
        journey.takeScreenshot("more");
        QVERIFY(journey.click(text("guest_info1_title")));

        QVERIFY(journey.click(text("readCard")));
        QVERIFY(journey.waitForText("8800001001"));
        journey.takeScreenshot("member");
    }

    // The member's profile still has the number of an old passport. The stay must get the number from the document, no
    // matter which is read first.
    void memberCardAndDocumentAreReadInAnyOrder_data()
    {
        QTest::addColumn<QByteArrayList>("readers");
        QTest::addRow("card first") << QByteArrayList{"readCard", "scan_document"};
        QTest::addRow("document first") << QByteArrayList{"scan_document", "readCard"};
    }
    void memberCardAndDocumentAreReadInAnyOrder()
    {
        QFETCH(QByteArrayList, readers);
        Journey journey(QString("card-and-") + QTest::currentDataTag());
        HotelDatabase hotel(journey.temporaryFolder.filePath("hotel.db"));
        hotel.run("update member set name = '周敏', id_code = '02', id_no = 'P-OLD' where id = 4");
        QVERIFY(journey.logIn("lin"));
        journey.pressKey("Ctrl+W");
        QVERIFY(journey.focusField(journey.uiText("room_type_colon")));
        journey.type("ST\t506\t");
        QVERIFY(journey.focusField(journey.uiText("name_colon")));
        for (const auto &device : readers) {
            QVERIFY(journey.click(journey.uiText(device)));
            QVERIFY(journey.waitForText(device == "readCard" ? "8800001001" : "990101199005170220"));
        }
        journey.pressKey("Alt+S");
        QVERIFY(journey.waitForText(journey.uiText("stay_checked_in").replace("{0}", "506 周敏")));
        QCOMPARE(hotel.queryValue(
                     "select id_code || ' ' || id_no || ' ' || m.member_no || ' ' || ratecode from master_guest g "
                     "join master_base m on m.id = g.id where rmno = '506' and sta = 'I'"),
                 "01 990101199005170220 8800001001 MEMB");
    }

    // The document of a guest with a reservation is read before "Check in" is pressed, or shortly after.
    void documentReadAtCheckInReachesReservedGuest_data()
    {
        QTest::addColumn<bool>("isLate");
        QTest::addColumn<QString>("name");
        QTest::addRow("before the check-in") << false << "周敏";
        QTest::addRow("during the check-in") << true << "周敏";
        QTest::addRow("during the check-in, reserved in Latin letters") << true << "Zhou Min";
    }
    void documentReadAtCheckInReachesReservedGuest()
    {
        QFETCH(bool, isLate);
        QFETCH(QString, name);
        Journey journey("expected");
        HotelDatabase hotel(journey.temporaryFolder.filePath("hotel.db"));
        const QString whereReservedStay = "from master_base where rmno = '505' and sta";
        QVERIFY(logInAndOpenReservation(journey, hotel, name));
        if (isLate)
            journey.sendHotelCommand("trouble?call=checkIn&kind=slow");
        else
            QVERIFY(putDocumentOnScanner(journey) && journey.waitForText("990101199005170220"));
        QVERIFY(journey.click(journey.uiText("in_live")));
        QVERIFY(isLate ? putDocumentOnScanner(journey)
                       : journey.waitForText(journey.uiText("stay_checked_in").replace("{0}", "505 周敏")));
        QTRY_COMPARE(
            hotel.queryValue("select id_no from master_guest where id = (select id " + whereReservedStay + " = 'I')"),
            "990101199005170220");
    }

    // The second guest's document is scanned while the first guest is being saved.
    void documentScannedDuringSaveIsKept()
    {
        Journey journey("both");
        HotelDatabase hotel(journey.temporaryFolder.filePath("hotel.db"));
        const QString whereReservedStay = " from master_base where rmno = '505' and sta ";
        QVERIFY(logInAndOpenReservation(journey, hotel));
        journey.pressKey("Alt+2");
        QVERIFY(journey.click(journey.uiText("add_one_house")));
        journey.type("John\t");
        journey.pressKey("Alt+S");
        QTRY_COMPARE(hotel.queryValue("select count(*)" + whereReservedStay + "= 'R'").toInt(), 2);
        journey.pressKey("Alt+5");
        QVERIFY(putDocumentOnScanner(journey) && journey.waitForText("990101199005170220"));
        journey.sendHotelCommand("trouble?call=updateMaster&kind=slow");
        QVERIFY(journey.click(journey.uiText("in_live")) && putDocumentOnScanner(journey));
        const auto documentCount =
            "select count(*) from master_guest where id_no <> '' and id in (select id" + whereReservedStay + "= 'I')";
        QTRY_COMPARE(hotel.queryValue(documentCount).toInt(), 2);
    }
};

QTEST_GUILESS_MAIN(GuestsJourney)
#include "guests.moc"
