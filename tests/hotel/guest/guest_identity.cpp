/*
 * Checks how facts about one guest from different sources are weighed against each other when new
 * data is typed, scanned or looked up. The tests fill a GuestFactLog from a helper or from a
 * stay's record, add facts in the order in which the user would cause them, and read the outcome
 * from currentIdentity(). compareNewFacts() judges a lookup result against that identity without
 * adding it to the log. The order of the calls is part of what is tested, since the same name or
 * number can mean a correction or another guest, depending on what came before. The last slot
 * compares two versions of a stay's record instead.
 */
#include "hotel/guest/guest_identity.h"

#include "code_fixtures.h"
#include "hotel/shared/constants.h"

#include <QTest>

// Decides whether typed or looked-up data belongs to Zhang San, who is already in the form, or to another guest.
class GuestIdentityTest : public QObject
{
    Q_OBJECT

    using enum FactSource;
    using enum IdentityMatch;

    // The two ID numbers contain dates that the tests rely on: sampleIdNo has 19800102, which is
    // the birthday in createZhangSanFacts, and otherSampleIdNo has 19880312. The residence permit
    // number also has 18 characters, so length alone must not decide the document type.
    static inline const char *const samplePassportNo = "G1002003", *const sampleIdNo = "990101198001020012",
                                    *const otherSampleIdNo = "990101198803121226",
                                    *const sampleResidencePermitNo = "810000199408230021";

    // Puts all data under one source, so a test can vary how much the known facts weigh. The
    // document type follows from the length: 18 characters give "01", and anything else, even an
    // empty number, gives "02". The member number is only filled for MemberCard, and profile 0
    // stands for a guest without a profile.
    static GuestFactLog createZhangSanFacts(FactSource knownSource, const char *idNo, double profile = 0)
    {
        GuestFactLog facts;
        const QString number(idNo);
        facts.addFacts({knownSource,
                        {{"name", "Zhang San"},
                         {"idNo", number},
                         {"idCode", number.size() == 18 ? "01" : "02"},
                         {"birth", QDate(1980, 1, 2).startOfDay()},
                         {"masterBase.memberNo", knownSource == MemberCard ? "V90" : ""},
                         {"profileId", profile}}});
        return facts;
    }

private Q_SLOTS:
    // Qt Test runs this once before the first test slot. It makes "01" the code for the national
    // ID card, the same code that the tables here pair with 18-character numbers.
    void initTestCase() { setHotelOption("profile", "cn_id_code", "01"); }

    // Each row starts with a fresh log, so one row's typing cannot influence the next. The tested
    // value is the comparison result after the last typed entry.
    void typedNameOrNumberIsMatched()
    {
        const struct
        {
            FactSource knownSource;
            // Null and empty differ here: null skips the setter, while "" is passed on as a name
            // that the user has cleared. The row with "" expects Unsure, because an empty name
            // neither confirms nor excludes Zhang San.
            const char *idNo, *name, *number; // null if not typed
            // The same input can have different results, depending on the source. "Zhang Sam" is
            // Same if the former name was typed by the user, but Unsure if it was booked together
            // with a passport number. "Li Wei" without a number is Different for that booking, but
            // Unsure for a stay with a passport, where the former name may have been wrong.
            IdentityMatch expectedMatch;
        } cases[] = {{Stay, samplePassportNo, "SAN, ZHANG", nullptr, Same},
                     {Stay, samplePassportNo, nullptr, "K5554443", Same},
                     {Stay, sampleIdNo, nullptr, "990101198001020013", Same},
                     {Stay, sampleIdNo, nullptr, otherSampleIdNo, Different}, // another guest of the same name
                     {Stay, samplePassportNo, nullptr, otherSampleIdNo, Same},
                     {Stay, samplePassportNo, "", nullptr, Unsure},
                     {UserInput, samplePassportNo, "Zhang Sam", nullptr, Same},
                     {Stay, "", "Zhang Sam", nullptr, Same},
                     {Booking, samplePassportNo, "Zhang Sam", nullptr, Unsure},
                     {Booking, samplePassportNo, "Li Wei", nullptr, Different},
                     {Booking, "", "Li Wei", nullptr, Different},
                     {Booking, "", "Zhang San Feng", nullptr, Same},
                     {Stay, samplePassportNo, "Li Wei", "K5554443", Different},
                     {Booking, "", "Zhang Sam", otherSampleIdNo, Different}, // a brother with a similar name
                     {Stay, samplePassportNo, "Li Wei", "G1002004", Unsure}, // both may be typing errors
                     {Stay, samplePassportNo, "Li Wei", nullptr, Unsure},
                     {Stay, "", "Li Wei", "K5554443", Unsure},
                     {MemberCard, "", "Li Wei", nullptr, Unsure},
                     {Stay, "", "Li Wei", nullptr, Same}};
        for (const auto &[knownSource, idNo, name, number, expectedMatch] : cases) {
            auto facts = createZhangSanFacts(knownSource, idNo);
            MasterGuest typed;
            typed.idNo = number;
            typed.idCode = typed.idNo.size() == 18 ? "01" : "02";
            // The number goes first, so in rows with both values the name is judged with the new
            // number already in the log. For a stay with a passport, "K5554443" alone is Same and
            // "Li Wei" alone is Unsure, but both together are Different. G1002004 differs from the
            // known G1002003 by one digit only, so with "Li Wei" the result stays Unsure.
            if (number)
                facts.setTypedIdNo(typed);
            if (name)
                facts.setTypedName(name);
            QVERIFY2(facts.currentIdentity().lastComparisonResult == expectedMatch,
                     qPrintable(QString("%1 %2 %3").arg(int(knownSource)).arg(name, number)));
        }
    }

    // The known guest is Zhang San, born on 2 January 1980, in each row. What varies is how
    // reliable his data is, where the new data comes from, and which parts of it contradict him.
    void lookupResultIsMatched()
    {
        // The lookup source matters as much as the data. For a booking with profile 31 and no
        // number, a "Zhang San" born in 1988 is Same if his document was scanned, Unsure if a
        // member card was read, and Different if the ID number was looked up.
        const struct
        {
            FactSource knownSource;
            const char *idNo;
            double profile;
            FactSource lookupSource;
            const char *name, *number;
            // Combined with 2 January below, so 1980 repeats the known birthday and other years
            // contradict it. QDate has no year 0, so 0 produces an invalid date, which stands for
            // an unknown birthday.
            int birthYear;
            // 0 means that the lookup brought no profile. Two different profiles outweigh a
            // matching name and birthday: 32 against the known 31 gives Different for "Zhang San",
            // born in 1980.
            double foundProfileId;
            IdentityMatch expectedMatch;
        } cases[] = {{Stay, samplePassportNo, 31, ScannedOrSelected, "ZHANG, SAN", "G7777777", 1980, 0, Same},
                     {Stay, samplePassportNo, 31, ScannedOrSelected, "ZHANG SAN", "G7777777", 1970, 0,
                      Same}, // corrected birthday
                     {Booking, samplePassportNo, 31, ScannedOrSelected, "ZHANG SAN", "G7777777", 1980, 0, Same},
                     {Booking, samplePassportNo, 31, ScannedOrSelected, "ZHANG SAN", "G7777777", 1970, 0, Different},
                     {Booking, "", 31, ScannedOrSelected, "Zhang San", "G7777777", 1980, 0, Same},
                     {Booking, "", 31, ScannedOrSelected, "Zhang San", otherSampleIdNo, 1988, 0,
                      Same}, // the profile has no ID number, and its birthday may be wrong
                     {Stay, sampleIdNo, 31, ScannedOrSelected, "Zhang San", otherSampleIdNo, 1988, 0, Different},
                     {Stay, samplePassportNo, 31, ScannedOrSelected, "Zhang San", "G7777777", 1980, 32, Different},
                     {Stay, samplePassportNo, 31, ScannedOrSelected, "Zhang San Feng", "G7777777", 1980, 0, Same},
                     {Stay, samplePassportNo, 31, ScannedOrSelected, "Zhang Sam", "G7777777", 1980, 0, Same},
                     {Stay, samplePassportNo, 31, ScannedOrSelected, "Zhang Sam", "G7777777", 1990, 0, Different},
                     {Stay, samplePassportNo, 31, ScannedOrSelected, "Li Wei", samplePassportNo, 1990, 0,
                      Same}, // the same document number
                     {Stay, samplePassportNo, 31, ScannedOrSelected, "Li Wei", "E9008007", 1990, 0, Different},
                     {Stay, "", 0, ScannedOrSelected, "Li Wei", "E9008007", 1990, 0, Same},
                     {Booking, "", 0, ScannedOrSelected, "Li Wei", "E9008007", 1990, 0, Different},
                     {Booking, "", 0, ScannedOrSelected, "Zhang Sam", "E9008007", 0, 0, Same},
                     {Stay, samplePassportNo, 31, IdNumber, "Li Wei", "E9008007", 1990, 32, Different},
                     {Stay, samplePassportNo, 31, MemberCard, "Li Wei", "E9008007", 1990, 0, Unsure},
                     {Stay, "", 0, MemberCard, "Li Wei", "E9008007", 1990, 0, Unsure}, // already in the house
                     {Booking, "", 0, MemberCard, "Li Wei", "E9008007", 1990, 0, Different},
                     {Booking, "", 31, MemberCard, "Zhang San", otherSampleIdNo, 1988, 0, Unsure},
                     {Booking, "", 31, IdNumber, "Zhang San", otherSampleIdNo, 1988, 0, Different},
                     {UserInput, "", 0, MemberCard, "Li Wei", "", 1990, 0, Different}};
        for (const auto &[knownSource, idNo, profile, lookupSource, name, number, birthYear, foundProfileId,
                          expectedMatch] : cases) {
            const GuestFacts found{lookupSource,
                                   {{"name", name},
                                    {"idNo", number},
                                    {"idCode", QString(number).size() == 18 ? "01" : "02"},
                                    {"birth", QDate(birthYear, 1, 2).startOfDay()},
                                    {"profileId", foundProfileId}}};
            // The found facts are only compared and not added, and the log is a temporary, so rows
            // cannot affect each other.
            QVERIFY2(createZhangSanFacts(knownSource, idNo, profile).currentIdentity().compareNewFacts(found) ==
                         expectedMatch,
                     qPrintable(QString("%1 %2 %3 %4").arg(int(knownSource)).arg(int(lookupSource)).arg(name, number)));
        }
    }

    // The birthday in the booking is wrong. The user types the ID number, which finds the record of the booked card.
    void recordOfBookedCardCorrectsBirthday()
    {
        // The helper leaves the member number empty for a booking, so the card is added in a
        // second step under the same source. The shared card V90 is what makes the guest the same.
        // Without it, lookupResultIsMatched expects Different for a booked "Zhang San" whose ID
        // number leads to a birthday in 1988.
        auto facts = createZhangSanFacts(Booking, "", 31);
        facts.addFacts({Booking, {{"masterBase.memberNo", "V90"}}});
        const GuestFacts found{IdNumber,
                               {{"name", "Zhang San"},
                                {"idNo", otherSampleIdNo},
                                {"birth", QDate(1988, 3, 12).startOfDay()},
                                {"masterBase.memberNo", "V90"}}};
        QVERIFY(facts.currentIdentity().compareNewFacts(found) == Same);
    }

    // The user types the new document number first, and then the name.
    void typedIdNumberThenNameReplacesGuest()
    {
        // Both passes type the same things, but the former data is dropped at different moments:
        // for a booking as soon as the number changes, for a stay only when the name changes too.
        for (const auto knownSource : {Stay, Booking}) {
            auto facts = createZhangSanFacts(knownSource, sampleIdNo, 31);
            facts.addFacts({knownSource, {{"mobile", "13800001111"}, {"street", "Lake Road"}}});
            MasterGuest typed;
            typed.idCode = "01";
            typed.idNo = otherSampleIdNo;
            facts.setTypedIdNo(typed);
            // Imitates the data derived from the typed number. Its street is a weak value that
            // must not displace a known address. It only shows once the former guest's street is
            // gone, which is the case for the booking but not yet for the stay.
            facts.addFacts({IdNumber, {{"idNo", otherSampleIdNo}, {"street", "Lake District"}}});
            // For a guest in the house, the former number may just have been wrong, so the other data is kept.
            const auto identityAfterNumber = facts.currentIdentity();
            QCOMPARE(identityAfterNumber.value("mobile").toString(), knownSource == Stay ? "13800001111" : "");
            QCOMPARE(identityAfterNumber.value("street").toString(),
                     knownSource == Stay ? "Lake Road" : "Lake District");
            // Now both the name and the number contradict Zhang San. This settles the matter for
            // the stay as well, so the mobile goes and the user need not be asked.
            facts.setTypedName("Li Wei");
            const auto identityAfterName = facts.currentIdentity();
            QCOMPARE(identityAfterName.value("mobile").toString(), "");
            QVERIFY(!identityAfterName.needsUserDecision());
            QCOMPARE(identityAfterName.value("idNo").toString(), otherSampleIdNo);
            // No fact added here contains a sex, so it has to come from the typed number. In
            // Chinese ID numbers, an even second to last digit means female, and here it is 2.
            QCOMPARE(identityAfterName.value("sex").toString(), StaticConst::SEX_FEMALE);
            // The link to profile 31 has to go with the former guest. Otherwise, Li Wei's stay
            // would still point to Zhang San's profile.
            QCOMPARE(identityAfterName.value("profileId").toDouble(), 0.);
        }
    }

    // A guest who is added to a foreigner's room starts with the document type "passport".
    void nationalIdNumberSetsDocumentType()
    {
        FMasterDto added;
        added.masterGuest.idCode = "02";
        added.masterGuest.nation = "KR";
        GuestFactLog facts(added);
        auto typed = added.masterGuest;
        // One log is used for the whole loop, so the second row also checks the way back: after
        // the ID number has set "01" and "CN", the passport number must restore "02" and "KR". The
        // permit number has 18 characters but keeps both values.
        for (const auto &[number, idCode, nation] : {std::tuple(otherSampleIdNo, "01", "CN"),
                                                     {samplePassportNo, "02", "KR"},
                                                     {sampleResidencePermitNo, "02", "KR"}}) {
            typed.idNo = number;
            facts.setTypedIdNo(typed);
            QCOMPARE(facts.currentIdentity().value("idCode").toString(), idCode);
            QCOMPARE(facts.currentIdentity().value("nation").toString(), nation);
        }
    }

    // The booking only has the former guest's name. Sex and nationality are defaults of the form.
    void newNameKeepsDefaultSexAndCountry()
    {
        // The stay's id differs from its rsvId, so this is a room within a reservation and not the
        // reservation itself.
        FMasterDto booked;
        booked.masterBase.sta = StaySta::RESERVED;
        booked.masterBase.id = 8;
        booked.masterBase.rsvId = 7;
        booked.masterGuest.name = "Zhang San";
        booked.masterGuest.sex = StaticConst::SEX_MALE;
        booked.masterGuest.nation = "CN";
        booked.masterGuest.mobile = "13800001111";
        GuestFactLog facts(booked);
        // The new name replaces the booked guest, so his mobile is dropped below. Sex and nation
        // stay although the record contains them, because without a document they count as values
        // that the form has set, not as facts about Zhang San.
        facts.setTypedName("Li Wei");
        const auto identityAfterRename = facts.currentIdentity();
        QCOMPARE(identityAfterRename.value("sex").toString(), StaticConst::SEX_MALE);
        QCOMPARE(identityAfterRename.value("nation").toString(), "CN");
        QCOMPARE(identityAfterRename.value("mobile").toString(), "");
        booked.masterBase.sta = StaySta::IN_HOUSE; // checked in without a document
        // A new log is built from the changed record, since the status is read when the log is
        // created. Being in the house does not make the nation a known fact as long as there is no
        // document number.
        QVERIFY(GuestFactLog(booked).currentIdentity().sourceOf("nation") == FactSource::FormDefault);
    }

    // All rooms of a party were checked in under the booker's name. Now another guest's document is scanned in one of
    // them.
    void newGuestDropsBookersPhone()
    {
        // The guest's name equals the booker's, as it does after checking in all rooms under one
        // name. Whether the mobile is also the booker's is decided per case by masterBase.mobile.
        FMasterDto guest;
        guest.masterBase.sta = StaySta::IN_HOUSE;
        guest.masterBase.id = 8;
        guest.masterBase.rsvId = 7;
        guest.masterBase.rsvMan = guest.masterGuest.name = "Zhang San";
        guest.masterGuest.birth = QDate(1980, 1, 2).startOfDay();
        guest.masterGuest.mobile = "13800001111";
        // The first and the third case differ only in the booker's number. If it equals the
        // guest's, the phone belongs to Zhang San and leaves with him when Li Wei's document is
        // scanned. If it differs, someone entered this phone for the guest in the room, so it
        // stays. The second case scans the booker himself, who keeps his phone.
        const struct
        {
            const char *bookersMobile, *name, *expectedMobile;
        } cases[] = {{"13800001111", "Li Wei", ""},
                     {"13800001111", "ZHANG, SAN", "13800001111"},
                     {"13900002222", "Li Wei", "13800001111"}}; // the guest's own number, not the booker's
        for (const auto &[bookersMobile, name, expectedMobile] : cases) {
            guest.masterBase.mobile = bookersMobile;
            GuestFactLog facts(guest);
            facts.addFacts({ScannedOrSelected, {{"name", name}, {"idNo", "E9008007"}}});
            QCOMPARE(facts.currentIdentity().value("mobile").toString(), expectedMobile);
        }
        // The last case has left another number in the booker's data, so it is made equal again
        // before the typed name is tested.
        guest.masterBase.mobile = guest.masterGuest.mobile;
        GuestFactLog facts(guest);
        // Unlike a scanned document, a typed name proves nothing about the person, so the log has
        // to ask instead of dropping data.
        facts.setTypedName("Li Wei"); // this is another guest, or the booker's name was wrong
        QVERIFY(facts.currentIdentity().needsUserDecision());
    }

    void changedChineseNameNeedsNewTransliteration()
    {
        GuestFactLog facts;
        facts.addFacts({Stay, {{"name", "王小雨"}, {"name2", "Wang Xiaoyu"}}});
        // One character changes while the pronunciation stays the same. The Latin name is still
        // dropped, because it was made for the former characters and the log cannot know that it
        // would be spelled the same.
        facts.setTypedName("王晓雨");
        QCOMPARE(facts.currentIdentity().value("name2").toString(), "");
        // Passes the Chinese name along with its Latin form. Here it is the name that is now in
        // the log, so the Latin form is accepted.
        facts.setLatinName("王晓雨", "Wang Xiaoyu");
        QCOMPARE(facts.currentIdentity().value("name2").toString(), "Wang Xiaoyu");
    }

    // The user has typed a new name, and then reads a card. It belongs to the guest with this name, or to a third
    // person.
    void cardReadAfterNameIsMatched()
    {
        // The card says LI WEI both times. If the user has typed this name before, the two agree,
        // and the guest is clearly not Zhang San. With "Ben Berg", the card fits neither the typed
        // nor the former name, so the result is Unsure.
        for (const auto &[name, expectedMatch] : {std::pair("Li Wei", Different), {"Ben Berg", Unsure}}) {
            auto facts = createZhangSanFacts(Stay, samplePassportNo, 31);
            facts.setTypedName(name);
            QVERIFY(facts.currentIdentity().compareNewFacts({MemberCard, {{"name", "LI WEI"}, {"idNo", "E9008007"}}}) ==
                    expectedMatch);
        }
    }

    // Another guest's document was scanned by mistake, so the user types the former name again. This drops the
    // document's data. If only the spelling is corrected, the new passport stays.
    void retypedNameRestoresFormerGuest()
    {
        auto facts = createZhangSanFacts(Stay, samplePassportNo, 31);
        // Name and number both differ, so the scan replaces Zhang San, and the profile link
        // becomes 0. His facts remain in the log, though, which makes the next step possible.
        facts.addFacts({ScannedOrSelected, {{"name", "LI WEI"}, {"idNo", "E9008007"}, {"mobile", "13900009999"}}});
        QCOMPARE(facts.currentIdentity().value("profileId").toDouble(), 0.);
        // The name fits the earlier facts again, so his passport and profile 31 come back. The
        // mobile from the scan must not stay, because it belongs to Li Wei.
        facts.setTypedName("Zhang San");
        const auto restoredIdentity = facts.currentIdentity();
        QCOMPARE(restoredIdentity.value("idNo").toString(), samplePassportNo);
        QCOMPARE(restoredIdentity.value("mobile").toString(), "");
        QCOMPARE(restoredIdentity.value("profileId").toDouble(), 31.);
        // This time the new number comes with Zhang San's own name. Typing the name again
        // afterwards changes nothing about the person, so G7777777 stays and the log does not go
        // back to G1002003.
        facts.addFacts({ScannedOrSelected, {{"name", "ZHANG SAN"}, {"idNo", "G7777777"}}});
        facts.setTypedName("Zhang San");
        QCOMPARE(facts.currentIdentity().value("idNo").toString(), "G7777777");
        // Scanning a new passport with the former guest's name also restores that guest.
        facts.addFacts({ScannedOrSelected, {{"name", "LI WEI"}, {"idNo", "E9008007"}}});
        facts.addFacts({ScannedOrSelected, {{"name", "ZHANG SAN"}, {"idNo", "G8888888"}}});
        QCOMPARE(facts.currentIdentity().value("profileId").toDouble(), 31.);
        // The user answered "another guest" by mistake, and types the former data again.
        for (const bool byName : {true, false}) {
            // Each pass needs a new log, because the steps above and the previous pass have left
            // facts and a decision behind.
            facts = createZhangSanFacts(Stay, samplePassportNo, 31);
            facts.setTypedName("Li Wei");
            // For a stay with a passport, "Li Wei" alone is Unsure. The user's answer turns this
            // into a replacement, so profile 31 is dropped until the former data is typed again.
            facts.setUserIdentityDecision(Different);
            QCOMPARE(facts.currentIdentity().value("profileId").toDouble(), 0.);
            MasterGuest typed;
            // Either the name or the number is enough to bring Zhang San back. Whichever is typed,
            // the other one and the profile must return with it.
            typed.idNo = samplePassportNo;
            if (byName)
                facts.setTypedName("Zhang San");
            else
                facts.setTypedIdNo(typed);
            const auto identityAfterCorrection = facts.currentIdentity();
            QCOMPARE(identityAfterCorrection.value("name").toString(), "Zhang San");
            QCOMPARE(identityAfterCorrection.value("idNo").toString(), samplePassportNo);
            QCOMPARE(identityAfterCorrection.value("profileId").toDouble(), 31.);
        }
    }

    // Compares two versions of a stay's record. In the later one, the guest may have been corrected or replaced.
    void replacedGuestIsDetectedInChangedRecord()
    {
        FMasterDto former;
        former.masterBase.id = 8;
        former.masterBase.sta = StaySta::IN_HOUSE;
        former.masterGuest.name = "Zhang San";
        former.masterGuest.idNo = sampleIdNo;
        former.masterGuest.idCode = "01";
        former.masterGuest.mobile = "13800001111";
        // The document number outweighs the name: "Li Wei" with the same number is a corrected
        // name, but with another number or none he is another guest. The phone does not decide: an
        // empty one does not make Zhang San another guest, and the same one in the last case does
        // not make Li Wei the same.
        const struct
        {
            const char *name, *idNo, *mobile;
            bool isAnotherGuest;
        } cases[] = {{"Zhang San", sampleIdNo, "", false},
                     {"Zhang Sam", sampleIdNo, "13800001111", false},
                     {"Li Wei", sampleIdNo, "13800001111", false}, // same document, so only the name was wrong
                     {"Li Wei", "", "", true},
                     {"Li Wei", otherSampleIdNo, "", true},
                     {"Li Wei", samplePassportNo, "13800001111", true}};
        for (const auto &[name, idNo, mobile, isAnotherGuest] : cases) {
            // Starts from the former record each time, so id, status and document type stay equal
            // and only the three listed values can differ. The changed record is the first
            // argument of isDifferentGuest, the former one the second.
            auto changedStay = former;
            changedStay.masterGuest.name = name;
            changedStay.masterGuest.idNo = idNo;
            changedStay.masterGuest.mobile = mobile;
            QVERIFY2(GuestMatching::isDifferentGuest(changedStay, former) == isAnotherGuest,
                     qPrintable(QString(name) + idNo));
        }
        // A guest who was booked in Latin letters now has a Chinese document.
        former.masterBase.sta = StaySta::RESERVED;
        former.masterGuest.idNo = "";
        // Copied only after the status and number of the former record have been changed, so both
        // versions are a booking. The match must come from name2, since "张三" and "Zhang San" have
        // no characters in common.
        auto stayAfterScan = former;
        stayAfterScan.masterGuest.name = "张三";
        stayAfterScan.masterGuest.name2 = "ZHANG SAN";
        stayAfterScan.masterGuest.idNo = sampleIdNo;
        QVERIFY(!GuestMatching::isDifferentGuest(stayAfterScan, former));
    }
};

QTEST_GUILESS_MAIN(GuestIdentityTest)
#include "guest_identity.moc"
