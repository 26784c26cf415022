#include "journey.h"
#include "store.h"

// A bus arrives: its rooms are checked in at once, and get their guests one after the other.
class QuickCheckInJourney : public QObject
{
    Q_OBJECT

private Q_SLOTS:
    void tenGuests_data() { inTwoLanguages(); }
    void tenGuests()
    {
        QFETCH(QString, language);
        Journey journey("quick-" + language, language);
        const auto text = [&](const char *key) { return journey.text(key); };
        choose(journey, "206 208 307 308 506 605 703 801 802 810 ", "888.00");
        journey.picture("empty");

        // A document and Enter for each.
        const QStringList guests{"206 周敏",   "208 郑伟",   "307 SMITH JOHN", "308 陈晓峰", "506 陈雨桐",
                                 "605 高建军", "703 林婉清", "801 马志远",     "802 唐静怡", "810 徐海波"};
        for (const auto &guest : guests) {
            QVERIFY(journey.click(text("scan_document")));
            QVERIFY(journey.shows(guest));
            if (guest == guests[2])
                journey.picture("scanned");
            journey.key("Return");
            QVERIFY(journey.shows(text("stay_checked_in").replace("{0}", guest)));
        }
        QCOMPARE(inHouse(journey), guests.join(','));

        // Then the first one pays.
        QVERIFY(journey.shows(text("deposit_take")));
        QVERIFY(journey.shows(guests[0]));
        journey.picture("deposit");
        journey.type("500\n\n");
        QVERIFY(journey.shows(text("deposit_taken").replace("{0}", "500.00")));
        journey.picture("paid");
    }

    // Three documents lie on the reader one after the other, and the hotel's answer gets lost.
    void aFamilyAndAFriend()
    {
        Journey journey("quick-family");
        const auto text = [&](const char *key) { return journey.text(key); };
        choose(journey, "307 308 ", "488.00");
        for (int i = 0; i < 3; ++i)
            QVERIFY(journey.click(text("scan_document")));
        QVERIFY(journey.shows("307 SMITH JOHN"));
        journey.picture("three");
        journey.tellHotel("trouble?call=saveOrUpdateCheckInPeople&kind=cut");
        journey.key("Alt+S");
        // The friend doesn't wait for the answer.
        QVERIFY(journey.tellDevice("101", "lay"));
        QVERIFY(journey.shows("308 陈晓峰"));
        journey.key("Alt+S");
        QVERIFY(journey.shows(text("deposit_take")));
        QCOMPARE(inHouse(journey), "307 周敏,307 郑伟,307 SMITH JOHN,308 陈晓峰");
    }

private:
    // On the room board, which tells the last room's price.
    static void choose(Journey &journey, const QString &rooms, const QString &price)
    {
        journey.setOption("walkin/auto_check_interface_status", "F"); // documents are read when one asks for it
        journey.type("zhou\tmivo\n");
        QVERIFY(journey.shows("R10108"));
        journey.key("F6");
        QVERIFY(journey.shows(journey.text("dirtyName") + " 11"));
        QVERIFY(journey.click(journey.text("quick_reg_model")));
        journey.type(rooms);
        QVERIFY(journey.shows(price));
        journey.key("Return");
        QVERIFY(journey.shows(journey.text("arriving_colon"))); // of the first room
    }
    static QString inHouse(const Journey &journey)
    {
        return Store(journey.folder.filePath("hotel.db"))
            .cell("select group_concat(guest) from (select m.rmno || ' ' || g.name as guest from master_base m join "
                  "master_guest g on g.id = m.id where m.sta = 'I' and m.create_user = 'ZHOU' order by m.rmno, m.id)")
            .toString();
    }
};

QTEST_GUILESS_MAIN(QuickCheckInJourney)
#include "quick_check_in.moc"
