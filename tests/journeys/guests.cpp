#include "journey.h"
#include "store.h"

// How the desk gets to know who comes.
class GuestsJourney : public QObject
{
    Q_OBJECT

    // The reservation of 505, whose guest has shown no document yet.
    static bool opensExpected(Journey &journey, Store &hotel, const QString &name = "周敏")
    {
        hotel.run("update master_guest set name = ?, id_no = '' "
                  "where id = (select id from master_base where rmno = '505' and sta = 'R')",
                  {name});
        if (!journey.logIn("lin"))
            return false;
        journey.key("F6");
        journey.type("505\n");
        return journey.shows(journey.text("in_live"));
    }
    static bool lays(Journey &journey)
    {
        return QTest::qWaitFor([&] { return journey.tellDevice("101", "lay"); });
    }

private Q_SLOTS:
    void oneWasHereBefore_data()
    {
        QTest::addColumn<QString>("rooms");
        QTest::addRow("zh_CN") << "标准双床房";
        QTest::addRow("en_US") << "Std Twin";
    }
    void oneWasHereBefore()
    {
        const QString language = QTest::currentDataTag();
        Journey journey("guests-" + language, language);
        const auto text = [&](const char *key) { return journey.text(key); };
        QVERIFY(journey.logIn("lin"));
        journey.key("Ctrl+W");
        QVERIFY(journey.goTo(text("room_type_colon")));
        journey.type("ST");
        QVERIFY(journey.shows(text("sellable")));
        journey.type("\t");
        QFETCH(QString, rooms);
        QVERIFY(journey.shows(rooms));
        journey.key("Down");
        journey.type("\n");
        QVERIFY(journey.goTo(text("name_colon")));
        journey.picture("empty");

        journey.type("San");
        QVERIFY(journey.shows("P5010123"));
        journey.picture("found");
        journey.key("Down"); // another guest of this name
        journey.key("Down");
        journey.type("\n");
        QVERIFY(journey.shows("13900010123"));
        QVERIFY(journey.answer(text("is_show"))); // other stays with this number
        QVERIFY(journey.shows(text("note_produce_rema")));
        journey.picture("same-number");
        journey.type("\n");

        // The next document means another person, here in place of the first.
        QVERIFY(journey.click(text("scan_document")));
        QVERIFY(journey.click(text("yesLabel")));
        QVERIFY(journey.shows("1985-09-23"));
        QVERIFY(!journey.texts().contains("13900010123"));
        journey.picture("scanned");
        journey.key("Alt+A");
        QTest::qWait(200);
        journey.key("Alt+S");
        QVERIFY(journey.shows(text("name_not_null")));
        journey.picture("nameless");
        QVERIFY(journey.click(text("more")));
        QVERIFY(journey.shows(text("plate_no")));
        journey.picture("more");
        QVERIFY(journey.click(text("guest_info1_title")));

        // The card that a member hands over.
        QVERIFY(journey.click(text("readCard")));
        QVERIFY(journey.shows("8800001001"));
        journey.picture("member");
    }

    // The card still has the number of an old passport.
    void cardAndDocumentComeInAnyOrder_data()
    {
        QTest::addColumn<QByteArrayList>("order");
        QTest::addRow("card") << QByteArrayList{"readCard", "scan_document"};
        QTest::addRow("document") << QByteArrayList{"scan_document", "readCard"};
    }
    void cardAndDocumentComeInAnyOrder()
    {
        QFETCH(QByteArrayList, order);
        Journey journey(QString("card-and-") + QTest::currentDataTag());
        Store hotel(journey.folder.filePath("hotel.db"));
        hotel.run("update member set name = '周敏', id_code = '02', id_no = 'P-OLD' where id = 4");
        QVERIFY(journey.logIn("lin"));
        journey.key("Ctrl+W");
        QVERIFY(journey.goTo(journey.text("room_type_colon")));
        journey.type("ST\t506\t");
        QVERIFY(journey.goTo(journey.text("name_colon")));
        for (const auto &device : order) {
            QVERIFY(journey.click(journey.text(device)));
            QVERIFY(journey.shows(device == "readCard" ? "8800001001" : "990101199005170220"));
        }
        journey.key("Alt+S");
        QVERIFY(journey.shows(journey.text("stay_checked_in").replace("{0}", "506 周敏")));
        QCOMPARE(
            hotel.cell("select id_code || ' ' || id_no || ' ' || m.member_no || ' ' || ratecode from master_guest g "
                       "join master_base m on m.id = g.id where rmno = '506' and sta = 'I'"),
            "01 990101199005170220 8800001001 MEMB");
    }

    // Whoever has a reservation lays down their document in front of "Check in", or a moment after it.
    void whoIsExpectedIsReadAtOnce_data()
    {
        QTest::addColumn<bool>("isLate");
        QTest::addColumn<QString>("name");
        QTest::addRow("before") << false << "周敏";
        QTest::addRow("after") << true << "周敏";
        QTest::addRow("after, booked in Latin letters") << true << "Zhou Min";
    }
    void whoIsExpectedIsReadAtOnce()
    {
        QFETCH(bool, isLate);
        QFETCH(QString, name);
        Journey journey("expected");
        Store hotel(journey.folder.filePath("hotel.db"));
        const QString room = "from master_base where rmno = '505' and sta";
        QVERIFY(opensExpected(journey, hotel, name));
        if (isLate)
            journey.tellHotel("trouble?call=checkIn&kind=slow");
        else
            QVERIFY(lays(journey) && journey.shows("990101199005170220"));
        QVERIFY(journey.click(journey.text("in_live")));
        QVERIFY(isLate ? lays(journey) : journey.shows(journey.text("stay_checked_in").replace("{0}", "505 周敏")));
        QTRY_COMPARE(hotel.cell("select id_no from master_guest where id = (select id " + room + " = 'I')"),
                     "990101199005170220");
    }

    // The second guest lays theirs down while the first one is being saved.
    void whoIsReadDuringTheCheckInIsInTheBooks()
    {
        Journey journey("both");
        Store hotel(journey.folder.filePath("hotel.db"));
        const QString room = " from master_base where rmno = '505' and sta ";
        QVERIFY(opensExpected(journey, hotel));
        journey.key("Alt+2");
        QVERIFY(journey.click(journey.text("add_one_house")));
        journey.type("John\t");
        journey.key("Alt+S");
        QTRY_COMPARE(hotel.cell("select count(*)" + room + "= 'R'").toInt(), 2);
        journey.key("Alt+5");
        QVERIFY(lays(journey) && journey.shows("990101199005170220"));
        journey.tellHotel("trouble?call=updateMaster&kind=slow");
        QVERIFY(journey.click(journey.text("in_live")) && lays(journey));
        const auto read = "select count(*) from master_guest where id_no <> '' and id in (select id" + room + "= 'I')";
        QTRY_COMPARE(hotel.cell(read).toInt(), 2);
    }
};

QTEST_GUILESS_MAIN(GuestsJourney)
#include "guests.moc"
