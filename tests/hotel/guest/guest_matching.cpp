/*
 * Checks the rules by which guest data is compared, filled in, cleared and merged, along with some
 * neighbouring rules for card texts, search texts and company contracts. Found data enters a stay
 * through applyFoundGuestData, which also gets the record as it was at the time of the query, so
 * it can spare what was typed since. A replaced guest is removed either through a GuestFactLog,
 * whose identities before and after a step are copied to the stay as a difference, or by comparing
 * two versions of the record directly. The last slot replaces global settings and does not restore
 * them, so a slot added after it would run with its values.
 */
#include "hotel/guest/guest_identity.h"

#include "base/date_utils.h"
#include "hotel/company/company_profile_rules.h"
#include "hotel/guest/guest.h"
#include "hotel/guest/guest_file.h"
#include "hotel/member/parsed_member_card_data.h"
#include "remote/service.h"

#include <QTest>

class GuestMatchingTest : public QObject
{
    Q_OBJECT

    const QVariant profile =
        QVariantMap{{"guestBase", QVariantMap{{"name", "周敏"},
                                              {"name2", "Zhou Min"},
                                              {"idCode", "01"},
                                              {"sex", "2"},
                                              {"birth", QDate(1990, 5, 17).startOfDay()},
                                              {"race", "HU"},
                                              {"picPhoto", 7.}}},
                    {"guestLinkBase", QVariantMap{{"mobile", "13900001111"}, {"email", ""}}},
                    {"guestLinkAddrs", QVariantList{QVariantMap{{"street", "东山街3号"}, {"isDefault", "F"}},
                                                    QVariantMap{{"street", "湖滨路12号"}, {"isDefault", "T"}}}},
                    {"guestPrefer", QVariantMap{{"preferFront", "安静"}, {"amenity", "PIL"}}}};
    // A flat record, unlike the nested profile. Its keys differ from those of the guest: cardNo
    // has to arrive in masterBase.memberNo and address in street. The number P1 equals the one
    // that the test has in the form, so the record fits the guest's document.
    const QVariant member = QVariantMap{{"name", "周敏"},     {"idNo", "P1"},       {"nation", "SG"},
                                        {"cardNo", "V80001"}, {"innerCardNo", 12.}, {"address", "新加坡"}};
    const QVariant dataFromIdNumber =
        QVariantMap{{"sex", "2"}, {"birth", QDate(1990, 5, 17).startOfDay()}, {"division", "990101"}};

private Q_SLOTS:
    // Qt Test calls this function to get the rows, and then runs the slot of the same name once
    // for each of them. The column names and types must match the QFETCH lines there.
    void emptyFieldsAreFilledFromSource_data()
    {
        QTest::addColumn<GuestDataSource>("source");
        QTest::addColumn<QVariant>("known");
        QTest::addColumn<bool>("hasDocument");
        QTest::addColumn<QVariantMap>("expected");
        // The values are streamed in the order of the addColumn calls, and a wrong order or type
        // only shows at run time. addRow expects a format string, so the name is passed as an
        // argument for "%s".
        const auto row = [](const char *name, GuestDataSource source, const QVariant &known, bool hasDocument,
                            const QVariantMap &expected) {
            QTest::addRow("%s", name) << source << known << hasDocument << expected;
        };
        // The profile has two addresses, and the second is used because it is the default. Its
        // email is empty, so the typed one is kept, while the typed name is replaced. Two fields
        // change their names on the way: preferFront becomes interest, and amenity becomes
        // masterBase.amenities.
        row("profile", GuestDataSource::Profile, profile, false,
            {{"name", "周敏"},
             {"name2", "Zhou Min"},
             {"street", "湖滨路12号"},
             {"race", "HU"},
             {"mobile", "13900001111"},
             {"email", "typed@lake.example"},
             {"interest", "安静"},
             {"masterBase.amenities", "PIL"},
             {"sex", "2"}});
        // Same profile, but now a document has already supplied the personal data. Name, sex and
        // the empty street are left as they are, since the document is more reliable. Race and
        // mobile are still filled in from the profile.
        row("profile beside a document", GuestDataSource::Profile, profile, true,
            {{"name", "Typed"}, {"street", ""}, {"sex", "1"}, {"race", "HU"}, {"mobile", "13900001111"}});
        row("member", GuestDataSource::Member, member, false,
            {{"name", "周敏"}, {"nation", "SG"}, {"street", "新加坡"}, {"masterBase.memberNo", "V80001"}});
        // The member record knows the older passport P0, while the form has P1. The type "02"
        // describes P0, so it must not be combined with P1 and idCode stays empty. The nationality
        // does not depend on the passport and is taken over.
        row("member with an older passport", GuestDataSource::Member,
            QVariantMap{{"name", "Typed"}, {"idNo", "P0"}, {"idCode", "02"}, {"nation", "SG"}}, false,
            {{"idNo", "P1"}, {"idCode", ""}, {"nation", "SG"}});
        // A card reply keeps the person and the card in separate branches, so name, address and
        // card number come from different places. The only address has no isDefault mark and is
        // used all the same.
        row("member card", GuestDataSource::Card,
            QVariantMap{
                {"memberInfoDto", QVariantMap{{"memberBase", QVariantMap{{"name", "周敏"}, {"sex", "2"}}},
                                              {"memberLinkAddrs", QVariantList{QVariantMap{{"street", "新加坡"}}}}}},
                {"cardInfoDto", QVariantMap{{"cardBase", QVariantMap{{"cardNo", "V80001"}}}}}},
            false, {{"name", "周敏"}, {"street", "新加坡"}, {"masterBase.memberNo", "V80001"}});
        // The sex from the number replaces the preset "1". The division is part of the source
        // data, but the guest's field of this name is expected to stay empty.
        row("ID card number", GuestDataSource::IdNumber, dataFromIdNumber, false,
            {{"name", "Typed"}, {"sex", "2"}, {"division", ""}});
        // An empty reply must change nothing. In particular, it must not reset the sex, which the
        // row above replaces.
        row("unknown ID card number", GuestDataSource::IdNumber, QVariantMap(), false,
            {{"name", "Typed"}, {"sex", "1"}});
        // A list row has its own formats: the sex is a Chinese word that becomes "2", and the
        // birthday is text that becomes a date. The row has no document number, so the form's P1
        // is cleared, because it would otherwise be attributed to the selected guest.
        row("guest selected from a list", GuestDataSource::ScannedOrSelectedRow,
            QVariantMap{{"id", 31.}, {"name", "郑伟"}, {"sex", "女"}, {"idType", "01"}, {"birth", "19850923"}}, false,
            {{"name", "郑伟"}, {"sex", "2"}, {"idNo", ""}, {"birth", QDate(1985, 9, 23).startOfDay()}});
    }
    void emptyFieldsAreFilledFromSource()
    {
        QFETCH(GuestDataSource, source);
        QFETCH(QVariant, known);
        QFETCH(bool, hasDocument);
        QFETCH(QVariantMap, expected);
        FMasterDto guest;
        guest.masterGuest.name = "Typed";
        guest.masterGuest.idNo = "P1";
        guest.masterGuest.sex = "1";
        guest.masterGuest.email = "typed@lake.example";
        // The guest is also passed as the state at the time of the query, so none of its values
        // counts as typed since then, and "Typed" may be replaced. The next slot tests the
        // opposite case.
        GuestMatching::applyFoundGuestData(guest, guest, source, known, hasDocument);
        // Only the listed fields are compared, so a row can leave out what it does not care about.
        // Keys with the prefix "masterBase." lead to the stay's base data instead of the guest's.
        for (auto field = expected.begin(); field != expected.end(); ++field)
            QCOMPARE(GuestMatching::guestFieldValue(guest, field.key().toLatin1()), *field);
    }

    void typedValuesSurviveLateReply()
    {
        const FMasterDto guestAtQuery;
        auto guest = guestAtQuery;
        // This value differs from guestAtQuery, so it was typed while the query was running. The
        // reply has 13900001111 and must not overwrite it. The name is unchanged since the query,
        // so it is still filled in.
        guest.masterGuest.mobile = "13800002222";
        GuestMatching::applyFoundGuestData(guest, guestAtQuery, GuestDataSource::Profile, profile, false);
        QCOMPARE(guest.masterGuest.mobile, "13800002222");
        QCOMPARE(guest.masterGuest.name, "周敏");
    }

    // The user selected one of two guests with the same name, and then typed the document number of the other one.
    void documentNumberReplacesChosenNamesake()
    {
        FMasterDto guest;
        GuestFactLog facts;
        // copyIdentityChangesToStay writes the difference between two identities, so the state
        // before each step has to be kept. The first step starts from an empty log, the second one
        // from the chosen guest.
        const auto emptyIdentity = facts.currentIdentity();
        facts.addFacts({FactSource::ScannedOrSelected,
                        {{"name", "周敏"}, {"profileId", 31.}, {"photoPic", 5.}, {"mobile", "13800002222"}}});
        const auto chosenIdentity = facts.currentIdentity();
        GuestFactLog::copyIdentityChangesToStay(guest, emptyIdentity, chosenIdentity);
        // The other guest has the same name but profile 32. The contact data is emptied on
        // purpose: with a phone in the new profile, the test could not tell whether the former
        // phone was removed or just overwritten.
        auto otherProfile = profile.toMap();
        otherProfile["guestBase"] = QVariantMap{{"id", 32.}, {"name", "周敏"}};
        otherProfile["guestLinkBase"] = QVariantMap();
        MasterGuest typed;
        typed.idNo = "P1";
        facts.setTypedIdNo(typed);
        facts.addFacts(GuestFacts::fromSourceData(GuestDataSource::Profile, otherProfile, typed.idNo));
        // The starting point must be chosenIdentity, because this is what the stay contains after
        // the first copy. With emptyIdentity, the values of the first guest would not appear as
        // removed.
        GuestFactLog::copyIdentityChangesToStay(guest, chosenIdentity, facts.currentIdentity());
        // Link, photo and phone all came from the chosen namesake, so none of them may survive the
        // new number, although the names are equal.
        QCOMPARE(guest.masterGuest.profileId.orZero(), 0.);
        QVERIFY(!guest.masterGuest.photoPic.hasValue());
        QCOMPARE(guest.masterGuest.mobile, "");
    }

    // The user changes the guest's name or document number. If this only corrects an error, the guest is the same, and
    // their other data stays. Otherwise, it is removed.
    void renamedGuestDropsDataOfFormerGuest()
    {
        using namespace StaySta;
        // In a reservation, "Lake Tours" and "Lin Xiao" are different guests, so an unchanged P1
        // belongs to the former one and is dropped, while a newly typed P2 stays. If the stay is
        // the reservation itself, with rsvId 8, the phone "told" is kept, since it serves to reach
        // the booker. In the house, a typed change from P1 to P2 under the same name is a
        // correction, but a scan that leads to another profile is a replacement. A stay without a
        // name has no former guest, so nothing is dropped.
        const struct
        {
            QLatin1String sta;
            int reservationId; // the stay's own id is 8
            const char *nameBefore, *documentNumberBefore, *nameNow, *documentNumberNow;
            bool isScannedOrSelected;
            const char *keptData; // document number, birth and sex, phone, email
        } cases[] = {
            {RESERVED, 7, "Lake Tours", "P1", "Lin Xiao", "P1", false, "typed"},
            {RESERVED, 7, "Lake Tours", "", "Lin Xiao", "P2", false, "P2 typed"},
            {RESERVED, 7, "John Smith", "P1", "SMITH, JOHN", "P1", false, "P1 born told typed"},
            {RESERVED, 8, "Lake Tours", "P1", "Lin Xiao", "P1", false, "told typed"}, // the reservation itself
            {IN_HOUSE, 7, "Lin Xao", "P1", "Lin Xiao", "P1", false, "P1 born told typed"},
            {IN_HOUSE, 7, "Lin Xiao", "P1", "Lin Xiao", "P2", false, "P2 born told typed"},
            {IN_HOUSE, 7, "Lin Xiao", "P1", "Lin Xiao", "P2", true, "P2 typed"},
            {IN_HOUSE, 7, "Lin Xiao", "P1", "Zhou Min", "P2", false, "P2 typed"},
            {IN_HOUSE, 0, "", "", "Zhou Min", "P2", true, "P2 born told typed"},
        };
        for (const auto &[sta, reservationId, nameBefore, documentNumberBefore, nameNow, documentNumberNow,
                          isScannedOrSelected, keptData] : cases) {
            FMasterDto former;
            former.masterBase.id = 8;
            former.masterBase.rsvId = reservationId;
            former.masterBase.sta = sta;
            former.masterGuest.name = nameBefore;
            former.masterGuest.idNo = documentNumberBefore;
            former.masterGuest.birth = QDate(1990, 1, 1).startOfDay();
            former.masterGuest.sex = "2";
            former.masterGuest.nation = "US";
            former.masterGuest.mobile = "told";
            auto guest = former;
            guest.masterGuest.name = nameNow;
            guest.masterGuest.idNo = documentNumberNow;
            // Only the current version has this email, so it was entered for the new guest. It
            // must remain in each case, whoever the guest was before.
            guest.masterGuest.email = "typed";
            if (isScannedOrSelected) {
                // Both versions start with profile 31, so the scanned profile 32 contradicts it.
                // This is how two guests named Lin Xiao are told apart in the scanned case.
                former.masterGuest.profileId = guest.masterGuest.profileId = 31;
                GuestFactLog facts(former);
                const auto known = facts.currentIdentity();
                facts.addFacts({FactSource::ScannedOrSelected,
                                {{"name", nameNow}, {"idNo", documentNumberNow}, {"profileId", 32.}}});
                GuestFactLog::copyIdentityChangesToStay(guest, known, facts.currentIdentity());
            } else {
                // Without a scan there is no log, so the two versions of the record are compared
                // directly, and the guest is changed in place.
                GuestMatching::clearFormerGuestIfReplaced(guest, former);
            }
            const auto &person = guest.masterGuest;
            // Values that were dropped become empty strings, which removeAll takes out. What
            // remains is joined in the same order as in keptData.
            QStringList remainingData{person.idNo, person.birth.isValid() ? "born" : "", person.mobile, person.email};
            remainingData.removeAll({});
            // Sex and nation describe the person just like the birthday, so they must be kept or
            // dropped together with it. This is why keptData does not mention them.
            QCOMPARE(person.sex, person.birth.isValid() ? "2" : "");
            QCOMPARE(person.nation, person.birth.isValid() ? "US" : "");
            // QCOMPARE takes no message of its own. The name in front of both texts shows which
            // case has failed.
            QCOMPARE(nameNow + QString(": ") + remainingData.join(' '), nameNow + QString(": ") + keptData);
        }
    }

    // The test checks every field of the record, including those that are added in the future.
    void replacedGuestLeavesNoFieldBehind()
    {
        FMasterDto former;
        former.masterBase.id = 8;
        former.masterBase.sta = StaySta::IN_HOUSE;
        // Fills the fields by name, so a field that is added to the record takes part without a
        // change here. Date fields get a date, and the others get "7", which can be converted to
        // text as well as to a number. An empty field could not show whether it was cleared.
        for (const auto &field : GuestMatching::guestFieldNames())
            GuestMatching::setGuestFieldValue(former, field,
                                              GuestMatching::guestFieldValue(former, field).typeId() ==
                                                      QMetaType::QDateTime
                                                  ? QVariant(QDate(1990, 1, 1).startOfDay())
                                                  : QVariant("7"));
        auto guest = former;
        guest.masterGuest.name = "Zhou Min";
        guest.masterGuest.idNo = "P2";
        // Name and number both change for a guest in the house, which counts as a replacement. The
        // return value reports that the former data was cleared.
        QVERIFY(GuestMatching::clearFormerGuestIfReplaced(guest, former));
        QByteArrayList remainingFields;
        // A field that still has the former value was not cleared. Name and number were changed
        // above, so they do not turn up here.
        for (const auto &field : RecordType::of<MasterGuest>().ownFields())
            if (field.value(&guest.masterGuest) == field.value(&former.masterGuest))
                remainingFields << field.name;
        // These four fields may outlive the guest. If a new field is not cleared, its name appears
        // in this list and the test fails until someone decides where it belongs.
        QCOMPARE(remainingFields.join(' '), "profileType idCode nameCombine country");
    }

    void similarNameCountsAsTypo()
    {
        // One typo is a replaced, missing or added character, or two neighbours that are swapped,
        // as in "Jhon". Case, extra spaces and the order of the words do not count, so "Jon Smith"
        // is one letter away from "SMITH, JOHN". Equal names are no typo, and "Jon Smyth" has two
        // errors. "Nhoj" is "John" backwards, which is more than one swap.
        const struct
        {
            const char *name, *other;
            bool isTypo;
        } cases[] = {{"王方", "王芳", true},
                     {"王芳", "李芳", true},
                     {"Sandra Tayler", "sandra  taylor ", true},
                     {"Jon Smith", "John Smith", true},
                     {"Anna", "Ana", true},
                     {"Jhon Smith", "John Smith", true},
                     {"Jon Smith", "SMITH, JOHN", true},
                     {"王芳", "李敏", false},
                     {"Jon Smyth", "John Smith", false},
                     {"Tom Taylor", "Sandra Taylor", false},
                     {"Nhoj", "John", false},
                     {"Ann Lee", "ann lee", false}};
        // The rule must not depend on which name is the wrong one, so each pair is tested in both
        // directions.
        for (const auto &[name, other, isTypo] : cases)
            for (const auto &[first, second] : {std::pair(name, other), {other, name}})
                QVERIFY2(GuestMatching::differsByOneTypo(first, second) == isTypo, first);
    }

    void accentsAreIgnoredInNames()
    {
        // A "ü" may be written as "u" or as "ue", so "Müller" has to match both forms. Apostrophes
        // are dropped, while a hyphen separates words like a space does. The same pairs must also
        // pass as partial names, so both checks need the same simplification.
        for (const auto &[name, written] : {std::pair("José Núñez", "NUNEZ JOSE"),
                                            {"Nguyễn Văn Đức", "NGUYEN VAN DUC"},
                                            {"Hans Müller", "Hans Muller"},
                                            {"Hans Müller", "MUELLER HANS"},
                                            {"Pat O’Hara", "OHARA PAT"},
                                            {"Anna-Maria Strauß", "STRAUSS ANNA MARIA"}})
            QVERIFY2(GuestMatching::isSameName(name, written) && GuestMatching::isPartialNameOf(name, written), name);
        // The limits of the rule: "u" and "ue" are only equal if there was an umlaut, so "Xu" is
        // not "XUE". In Unicode, "が" can be split into "か" and a combining mark, but removing this
        // mark as if it were an accent would produce another syllable.
        for (const auto &[name, other] : {std::pair("Xu Li", "XUE LI"), {"か", "が"}, {"김민지", "김민디"}})
            QVERIFY2(!GuestMatching::isSameName(name, other), name);
    }

    void partialNameMatchesFullName()
    {
        // A part may be a family name, also one with two characters, a name with a title, or a
        // name with an initial. Word order and spaces within given names do not matter: "WANG/QIU
        // YUE MS" fits "Qiuyue Wang".
        for (const auto &[part, whole] : {std::pair("王", "王晓明"),
                                          {"王先生", "王晓明"},
                                          {"欧阳", "欧阳娜娜"},
                                          {"Mr. Wang", "WANG XIAOMING"},
                                          {"smith", "John Smith"},
                                          {"John Smith", "SMITH, JOHN PAUL"},
                                          {"SMITH/JOHN MR", "John Smith"},
                                          {"WANG/QIU YUE MS", "Qiuyue Wang"},
                                          {"Smith J", "SMITH JOHN"},
                                          {"Mr J. Smith", "SMITH JOHN"}})
            QVERIFY2(GuestMatching::isPartialNameOf(part, whole), part);
        // Parts must match whole words or initials, so "Li" is not found in "Linda Lim". A title
        // only counts as a separate word: cutting "Dr" off "Drew" would leave "ew", the beginning
        // of "Ewan". "郭明" is a complete name, not a family name, and thus someone other than
        // "郭明辉". For "Lee J", the initial would fit John, but the family name does not.
        for (const auto &[part, whole] : {std::pair("王先生", "李晓明"),
                                          {"郭明", "郭明辉"},
                                          {"Mr. Wang", "John Smith"},
                                          {"Mr Li", "Linda Lim"},
                                          {"Drew", "Ewan Berg"},
                                          {"Smith J", "SMITH ANNA"},
                                          {"Lee J", "JOHN SMITH"}})
            QVERIFY2(!GuestMatching::isPartialNameOf(part, whole), part);
    }

    void guestIsRecognizedByNameAndBirth()
    {
        // The first guest was born in 1990 in each case. An unknown birthday does not prevent a
        // match by name, but a different one does. Spaces may split a given name, as in "Qiu Yue",
        // but may not move letters between names: "Wan Gang" and "Wang Ang" are two people. If
        // both have Chinese names, these decide, so "周敏" and "周民" differ despite equal Latin
        // names. Two empty names do not match, even with the same birthday.
        const struct
        {
            const char *name, *latinName, *otherName, *otherLatinName;
            int otherBirth; // year of birth; 0 if unknown
            bool isSamePerson;
        } cases[] = {{"John Smith", "", "SMITH, JOHN", "", 1990, true},
                     {"John Smith", "", "SMITH JOHN", "", 0, true},
                     {"John Smith", "", "SMITH JOHN", "", 1960, false},
                     {"周敏", "Zhou Min", "ZHOU MIN", "", 0, true},
                     {"ZHOU MIN", "", "周敏", "Zhou Min", 0, true},
                     {"王秋月", "Wang Qiuyue", "Wang Qiu-Yue", "", 1990, true},
                     {"Qiuyue Wang", "", "Wang Qiu Yue", "", 1990, true},
                     {"王秋月", "Wang Qiuyue", "Qiu Yue Wang", "", 1990, true},
                     {"王晓明", "", "王　晓明", "", 1990, true},
                     {"Li Na", "", "Lina", "", 1990, false},
                     {"Wan Gang", "", "Wang Ang", "", 1990, false},
                     {"周敏", "Zhou Min", "周民", "Zhou Min", 0, false},
                     {"", "", "", "", 1990, false}};
        for (const auto &[name, latinName, otherName, otherLatinName, otherBirth, isSamePerson] : cases) {
            MasterGuest guest, other;
            guest.name = name;
            guest.name2 = latinName;
            guest.birth = QDate(1990, 1, 1).startOfDay();
            other.name = otherName;
            other.name2 = otherLatinName;
            // For 0, the birthday is left at its default, so it is missing and not merely
            // different.
            if (otherBirth)
                other.birth = QDate(otherBirth, 1, 1).startOfDay();
            QVERIFY2(GuestMatching::isSameGuest(guest, other) == isSamePerson, otherName);
        }
    }

    void newPassportClearsVisa()
    {
        FMasterDto former;
        former.masterGuest.idNo = "P1";
        former.masterGuest.visaNo = "V1";
        former.masterGuest.idEnd = former.masterGuest.visaEnd = QDate(2026, 1, 1).startOfDay();
        former.masterGuest.photoPic = 7;
        former.masterGuest.mobile = "told";
        former.masterBase.id = 8;
        former.masterGuest.name = "Ann Able";
        auto guest = former;
        GuestFactLog facts(former);
        // Repeats the steps of one scan. The user's edits enter the log before the snapshot is
        // taken, so that the scan can tell a typed visa number from one that came with the former
        // passport. Only the difference that the scan makes is then copied to the guest.
        const auto scanPassport = [&](const char *number) {
            facts.addEditedFields(guest, former);
            const auto identityBefore = facts.currentIdentity();
            facts.addFacts({FactSource::ScannedOrSelected, {{"name", "ABLE ANN"}, {"idNo", number}}});
            GuestFactLog::copyIdentityChangesToStay(guest, identityBefore, facts.currentIdentity());
        };
        // P1 is the number that the guest already has, so its expiry date is still valid and must
        // not be cleared.
        scanPassport("P1"); // the same passport again
        QVERIFY(guest.masterGuest.idEnd.isValid());
        guest.masterGuest.visaNo = "typed";
        // P2 is a new passport of the same person, since "ABLE ANN" and "Ann Able" are equal. Visa
        // and photo belonged to the old document and go with it, whereas the phone belongs to the
        // person and stays. The visa number has just been typed, so it is kept as well.
        scanPassport("P2");
        const auto &person = guest.masterGuest;
        QVERIFY(!person.idEnd.isValid() && !person.visaEnd.isValid() && !person.photoPic.hasValue());
        QCOMPARE(person.visaNo, "typed");
        QCOMPARE(person.mobile, "told");
    }

    void newGuestsAreListedFirst()
    {
        FMasterDto stay, sharer, linked;
        stay.masterGuest.name = "main";
        sharer.masterGuest.name = "sharer";
        linked.masterGuest.name = "linked";
        stay.masterLiveList = {sharer};
        stay.masterLinkList = {linked};
        QList<ScannedGuest> scanned;
        // The order mixes the groups on purpose, so that an unsorted list would fail.
        for (const auto *name : {"sharer", "earlier", "new", "main", "newer", "linked"}) {
            scanned.emplaceBack();
            scanned.last().name = name;
        }
        QStringList order;
        for (const auto &guest : GuestMatching::sortNewGuestsFirst(scanned, stay, {"earlier", "main"}))
            order << guest.name;
        // Unknown guests come first, then those who already share or are linked to the stay, and
        // last the names in the third argument. Within a group, the order of the scans is kept, so
        // "new" stays before "newer".
        QCOMPARE(order.join(' '), "new newer sharer linked earlier main");
    }

    void memberCardDataIsParsed()
    {
        struct Case
        {
            const char *provider, *text, *expectedResult;
        };
        // The texts have a different layout for each provider. Without one, the text is a list
        // separated by commas that begins with the given "MIVO", and all four parts are needed:
        // with only three, the result is an error key instead of a card with shifted values.
        const Case cases[] = {{"QW", "HOTEL001 88 ", " 88 "},
                              {"TQ", "8800001001      rest", "8800001001"},
                              {"", "MIVO,1001,8800001001,7F3A", "1001 7F3A"},
                              {"", "MIVO,1001,7F3A", "read_card_failure"},
                              {"XX", "OTHER,1001,8800001001,7F3A", "hotel_card_unavaiable"}};
        for (const auto &[provider, text, expectedResult] : cases) {
            const auto card = ParsedMemberCardData::parse(provider, text, "MIVO");
            // Reduces the parsed card to one text. An error key comes first, then the card number,
            // and the inner number with its crc is only used if there is no card number.
            QString result = card.errorTextKey;
            if (result.isEmpty())
                result = card.cardNo.isEmpty() ? card.innerCardNo + ' ' + card.crc : card.cardNo;
            QCOMPARE(result, expectedResult);
        }
    }

    void searchFieldFollowsTextFormat()
    {
        QCOMPARE(GuestSearchDto::fromText("zhou@lake.example").email, "zhou@lake.example");
        // Spaces and hyphens are removed and full-width digits become ASCII digits, so a number
        // pasted from a Chinese text can be found.
        QCOMPARE(GuestSearchDto::fromText("139 0000-１１１１").mobile, "13900001111");
        const auto byName = GuestSearchDto::fromText("周敏");
        QCOMPARE(byName.name, "周敏");
        // The text must end up in one field only. Any value in the other three would make their
        // joined text non-empty.
        QCOMPARE(byName.idNo + byName.mobile + byName.email, "");
    }

    void revokedCategoryEndsBlacklisting()
    {
        // Categories: "N" regular guest, "B" blacklisted.
        const auto createProfile = [](const char *category, const QVariant &black) {
            return QVariantMap{{"guestType", QVariantMap{{"sysCat", category}}}, {"guestBlack", black}};
        };
        // Either sign is enough: the category "B", or an entry with a non-empty blackType. An
        // entry with an empty blackType is what remains after a revocation, so it must not count,
        // as the second check shows.
        QVERIFY(!GuestMatching::isBlackListed(createProfile("N", {})));
        QVERIFY(!GuestMatching::isBlackListed(createProfile("N", QVariantMap{{"blackType", ""}})));
        QVERIFY(GuestMatching::isBlackListed(createProfile("N", QVariantMap{{"blackType", "1"}})));
        QVERIFY(GuestMatching::isBlackListed(createProfile("B", {})));
    }

    void savingProfileKeepsHiddenFields()
    {
        GuestFile before;
        before.guestBase.id = 7;
        // The time of 08:00 is not visible in a form that only edits the date. profileToSave has
        // to take the new day from the typed data and the time from the former profile, so 3
        // February 1981 is saved with 08:00.
        before.guestBase.birth = {{1980, 5, 1}, {8, 0}};
        before.guestType.sysCat = GuestCategory::REGULAR;
        before.guestType.vip = "2";
        auto typed = before;
        typed.guestBase.birth = QDate(1981, 2, 3).startOfDay();
        QCOMPARE(typed.profileToSave(before).guestBase.birth, QDateTime({1981, 2, 3}, {8, 0}));
        QCOMPARE(typed.profileToSave(before).guestType.vip, "2");
        // No street was typed, so no empty address may be created.
        QVERIFY(typed.profileToSave(before).guestLinkAddrs.isEmpty());

        // The following edits build on the same typed profile, which still has the VIP level "2".
        // Blacklisting has to clear it when saving.
        typed.street = "3 Lake Road";
        typed.guestType.sysCat = GuestCategory::BLACKLISTED;
        typed.guestBlack.emplace().blackType = "1";
        const auto blacklistedProfile = typed.profileToSave(before);
        QCOMPARE(blacklistedProfile.street(), "3 Lake Road");
        QCOMPARE(blacklistedProfile.guestType.vip, "");
        // Only blackType was set above. The link to guest 7 must be filled in when saving, as the
        // entry would otherwise belong to no one.
        QCOMPARE(blacklistedProfile.guestBlack->guestId, Num(7));
        // Here typed serves as the former, blacklisted state. The entry is not removed but saved
        // with an empty blackType, the form that revokedCategoryEndsBlacklisting expects to be
        // harmless.
        auto profileAfterRevocation = typed;
        profileAfterRevocation.guestType.sysCat = GuestCategory::REGULAR;
        QCOMPARE(profileAfterRevocation.profileToSave(typed).guestBlack->blackType, "");
    }

    void duplicateProfilesAreMerged()
    {
        GuestFile kept, other;
        kept.guestBase.id = 7;
        kept.guestBase.idCode = "01"; // no document number
        kept.guestLinkBase.mobile = "13900001111";
        kept.guestType.sysCat = GuestCategory::REGULAR;
        kept.guestType.vip = "2";
        other.guestBase.id = 8;
        other.guestBase.idCode = "02";
        other.guestBase.idNo = "P1";
        other.guestBase.sex = "2";
        other.guestLinkBase.mobile = "13900002222";
        other.guestPrefer.emplace().preferFront = "No nuts";
        other.guestType.comments = "Comes late";
        other.street = "3 Lake Road";
        // Captures by reference, so each call sees the current state of both profiles, including
        // the changes and the swap below. It works on a copy of the profile to keep, so repeated
        // calls do not build on each other.
        const auto mergeProfiles = [&] {
            auto mergedProfile = kept;
            mergedProfile.fillEmptyFieldsFrom(other);
            return mergedProfile.profileToSave(kept);
        };
        // The kept profile has the type "01" but no number. Type and number must be taken over as
        // a pair, as P1 would otherwise be saved as an ID card number.
        QCOMPARE(mergeProfiles().guestBase.idCode, "02");
        QCOMPARE(mergeProfiles().guestBase.idNo, "P1");
        QCOMPARE(mergeProfiles().guestBase.sex, "2");
        // Both profiles have a phone, so the one in the kept profile wins. Only empty fields are
        // filled.
        QCOMPARE(mergeProfiles().guestLinkBase.mobile, "13900001111");
        QCOMPARE(mergeProfiles().guestPrefer->preferFront, "No nuts");
        QCOMPARE(mergeProfiles().guestType.comments, "Comes late");
        QCOMPARE(mergeProfiles().street(), "3 Lake Road");
        QVERIFY(!GuestMatching::isBlackListed(QVariant::fromValue(mergeProfiles())));
        // "0" counts as no VIP level, so it gives way to "3". If the other profile has no level
        // either, "0" stays as it is and is not replaced by an empty text. A real level such as
        // "2" is not overwritten.
        for (const auto &[vip, others, left] : {std::tuple("2", "3", "2"), {"0", "3", "3"}, {"0", "", "0"}}) {
            kept.guestType.vip = vip;
            other.guestType.sysCat = GuestCategory::REGULAR;
            other.guestType.vip = others;
            QCOMPARE(mergeProfiles().guestType.vip, left);
        }

        // Blacklisting is the exception to the rule that the kept profile wins: it must not get
        // lost in a merge, so category and entry come from the other profile. The VIP level is
        // cleared, and the entry's guestId changes from 8 to 7, the id of the profile that
        // remains.
        other.guestType.sysCat = GuestCategory::BLACKLISTED;
        other.guestBlack.emplace().blackType = "1";
        other.guestBlack->guestId = 8;
        QCOMPARE(mergeProfiles().guestType.sysCat, GuestCategory::BLACKLISTED);
        QCOMPARE(mergeProfiles().guestType.vip, "");
        QCOMPARE(mergeProfiles().guestBlack->blackType, "1");
        QCOMPARE(mergeProfiles().guestBlack->guestId, Num(7));
        // The lambda refers to the variables and not to their former contents, so after the swap
        // it merges in the opposite direction. A regular profile must not lift the blacklisting of
        // the kept one.
        std::swap(kept, other); // now the profile to keep is blacklisted, and the other one is not
        QCOMPARE(mergeProfiles().guestType.sysCat, GuestCategory::BLACKLISTED);
        QCOMPARE(mergeProfiles().guestBlack->blackType, "1");
    }

    void companyTermsAreValidForOneYear()
    {
        // Both settings are global and must be in place before a default company is created, since
        // the contract's dates depend on the business date.
        Service::hotelIdsProvider = [] { return HotelIds(2, 9); };
        DateUtils::bizDate = QDate(2024, 2, 29).startOfDay();
        // 29 February does not exist in 2025. The term then ends on 1 March, not on 28 February,
        // which QDate::addYears would return.
        QCOMPARE(CompanyProfileRules::createDefaultCompany().companyType.validEnd.date(), QDate(2025, 3, 1));
        DateUtils::bizDate = QDate(2024, 12, 31).startOfDay();
        QCOMPARE(CompanyProfileRules::createDefaultCompany().companyType.validEnd.date(), QDate(2025, 12, 31));

        auto company = CompanyProfileRules::createDefaultCompany();
        QVERIFY(!CompanyProfileRules::doesNewContractStartInPast(company));
        // One day before the business date of 31 December 2024 is enough to count as past. The
        // unchanged default company above must pass the same check.
        company.companyType.validBegin = QDate(2024, 12, 30).startOfDay();
        QVERIFY(CompanyProfileRules::doesNewContractStartInPast(company));
        // An id marks a contract that has already been saved. The same begin date is then
        // accepted.
        company.companyType.id = 7; // an existing contract may have begun in the past
        QVERIFY(!CompanyProfileRules::doesNewContractStartInPast(company));
    }
};

QTEST_GUILESS_MAIN(GuestMatchingTest)
#include "guest_matching.moc"
