#include "hotel/stay/registered_guests.h"
#include "code_fixtures.h"
#include "hotel/stay/stay.h"
#include "local/store/storage.h"

#include <QTemporaryDir>
#include <QTest>

using namespace RegisteredGuests;

class RegisteredGuestsTest : public QObject
{
    Q_OBJECT

    QTemporaryDir temporaryFolder;

    static PoliceGuestLog createRegisteredGuest(int id, const char *name, const char *rmno, const char *done = "F")
    {
        PoliceGuestLog guest;
        guest.id = id;
        guest.name = name;
        guest.rmno = rmno;
        guest.rmtype = "ST";
        guest.isDone = done;
        guest.idCode = "02";
        guest.country = "US";
        return guest;
    }
    static QString joinNames(const PoliceRecords &guests)
    {
        QStringList names;
        for (const auto &guest : guests)
            names << guest.name;
        return names.join(u' ');
    }
    const PoliceRecords all{createRegisteredGuest(1, "Ann", "506"), createRegisteredGuest(2, "Bo", "506"),
                            createRegisteredGuest(3, "Ann", "506"), createRegisteredGuest(4, "Cy", "506", "T"),
                            createRegisteredGuest(5, "Di", "302")};

private Q_SLOTS:
    void initTestCase()
    {
        setStorageFolder(temporaryFolder.path());
        insertCodeRow<CodeCountry>({{"code", "US"}, {"language", "E"}});
        setHotelOption("profile", "cn_id_code", "01");
    }

    void onlyGuestsNotCheckedInAreListed()
    {
        QCOMPARE(joinNames(guestsToCheckIn(all, "")), "Ann Bo Ann Di");
        QCOMPARE(joinNames(guestsToCheckIn(all, "302")), "Di");
        QCOMPARE(joinNames(guestsAlreadyCheckedIn(all)), "Cy");
        QCOMPARE(joinNames(guestsRegisteredForRoom(all, "506")), "Ann Bo Ann Cy");
        QCOMPARE(joinNames(guestsRegisteredForRoom(all, "50")), "");
    }

    // Ann was registered twice for room 506, and Bo once. Two registrations with the same name are the same guest.
    void companionsAreCheckedInTogether()
    {
        QCOMPARE(joinNames(findCompanionsToCheckIn(all[0], all)), "Bo");
        QCOMPARE(joinNames(findCompanionsToCheckIn(all[1], all)), "Ann Ann");
        auto stay = createWalkIn(all[0]);
        // The user chooses Ann again. The stay keeps its number, so she isn't checked in twice.
        QCOMPARE(stay.localId(), createWalkIn(all[0]).localId());
        addCompanionsAsSharers(stay, all[0], {all[1]});
        QCOMPARE(stay.valueMap["pglIdStr"], "1,2");
        QCOMPARE(stay.masterLiveList.size(), 1);
        const auto &sharer = stay.masterLiveList.first();
        QCOMPARE(sharer.masterGuest.name, "Bo");
        QCOMPARE(sharer.masterGuest.nation, "US");
        QCOMPARE(sharer.masterGuest.language, "E");
        QCOMPARE(sharer.masterGuest.idCode, "02");
        QCOMPARE(sharer.masterBase.isSend, "T");
    }

    void checkInRefusalNamesReason()
    {
        auto withoutRoom = all[0], alreadyCheckedIn = all[0];
        withoutRoom.isAllowFlag = "F";
        alreadyCheckedIn.hasLive = "T";
        alreadyCheckedIn.hasMasterId = "10012";
        const bool isReserved = true;
        QCOMPARE(checkInError({}, !isReserved), "police_choose_record");
        QCOMPARE(checkInError(all[3], !isReserved), "police_record_done");
        QCOMPARE(checkInError(withoutRoom, !isReserved), "police_no_such_room");
        QCOMPARE(checkInError(alreadyCheckedIn, isReserved), "police_reserved_no_sharer");
        QVERIFY(!checkInError(alreadyCheckedIn, !isReserved) && !checkInError(all[0], isReserved));
    }

    // A reservation line without a room number stands for several rooms, and has no stay yet.
    void reservedRoomIsUsedForRegisteredGuest()
    {
        QVariantMap line{{"id", 7}, {"rsvId", 6}, {"rsvSrcId", 5}, {"rmno", ""}};
        const auto walkIn = createWalkIn(all[0]);
        QCOMPARE(createRoomAssignmentForCheckIn(line, all[0], walkIn).id, Num(0));
        line["rmno"] = "505";
        const auto room = createRoomAssignmentForCheckIn(line, all[0], walkIn);
        QCOMPARE(room.id, Num(7));
        QCOMPARE(room.rmno, "506"); // the room in the police registration
        FMasterDto existing;
        existing.masterBase.sta = StaySta::IN_HOUSE;
        existing.masterBase.remark = "late";
        existing.masterGuest.name = "Ann"; // the name that was used at check-in
        existing.masterGuest.mobile = "13800002222";
        const auto stay = replaceBookerData(existing, walkIn, "Lake Tours");
        QCOMPARE(stay.masterBase.remark, "late");
        QCOMPARE(stay.masterGuest.nameCombine, "Ann");
        QCOMPARE(stay.masterGuest.mobile, "");
        QCOMPARE(replaceBookerData(existing, walkIn, "Ann").masterGuest.mobile, "13800002222");
        auto chineseWalkIn = walkIn;
        chineseWalkIn.masterGuest.name = "郭明";
        chineseWalkIn.masterGuest.name2 = "Guo Ming";
        QCOMPARE(replaceBookerData(existing, chineseWalkIn, "GUO/MING MR").masterGuest.mobile, "13800002222");
        addOrUpdateGuestInStay(existing, all[1], createWalkIn(all[1]));
        QCOMPARE(existing.masterLiveList[0].masterGuest.nameCombine, "Bo");
        FMasterDto emptyStay;
        addOrUpdateGuestInStay(emptyStay, all[1], createWalkIn(all[1]));
        QCOMPARE(emptyStay.masterGuest.nameCombine, "Bo");
        QCOMPARE(emptyStay.masterGuest.language, "E");
        QVERIFY(emptyStay.masterLiveList.isEmpty());
        FMasterDto stayWithLanguage;
        stayWithLanguage.masterBase.id = 9;
        stayWithLanguage.masterGuest.name = "Bo";
        stayWithLanguage.masterGuest.language = "K"; // chosen by the user
        addOrUpdateGuestInStay(stayWithLanguage, all[1], createWalkIn(all[1]));
        QCOMPARE(stayWithLanguage.masterGuest.language, "K");
        // The sharer has no document number, so the registered guest is matched by name.
        existing.masterLiveList[0].masterGuest.idNo = "";
        existing.masterLiveList[0].masterGuest.name = "Mr Bo";
        addOrUpdateGuestInStay(existing, all[1], createWalkIn(all[1]));
        QCOMPARE(existing.masterLiveList.size(), 1);
        QCOMPARE(existing.masterLiveList[0].masterGuest.name, "Bo");
    }

    void reservedStayKeepsDataOfSamePersonOnly()
    {
        const char *const own = "990101198509230130", *const others = "990101196203040057";
        const struct
        {
            const char *booked, *bookedIdNo, *name, *name2, *idNo;
            bool isDataKept;
        } cases[] = {{"郭明", own, "郭明", "Guo Ming", own, true},
                     {"郭明", own, "郭明", "Guo Ming", others, false},
                     {"郭明", own, "郭明辉", "Guo Minghui", others, false},
                     {"GUO/MING MR", "", "郭明", "Guo Ming", own, true},
                     {"GUO/MING MR", own, "郭明", "Guo Ming", others, false},
                     {"John Smith", "P1111111", "SMITH JOHN", "", "P2222222", true}}; // a new passport
        for (const auto &[booked, bookedIdNo, name, name2, idNo, isDataKept] : cases) {
            FMasterDto reserved, registered;
            const auto setDocument = [](FMasterDto &stay, const char *name, const QString &idNo) {
                stay.masterGuest.name = name;
                stay.masterGuest.idNo = idNo;
                stay.masterGuest.idCode = idNo.startsWith('P') ? "02" : "01";
            };
            setDocument(reserved, booked, bookedIdNo);
            reserved.masterBase.sta = StaySta::IN_HOUSE;
            reserved.masterBase.setMemberCard("V80001", 7);
            reserved.masterGuest.mobile = "13800002222";
            reserved.masterGuest.vip = "3";
            reserved.masterGuest.profileId = 31;
            setDocument(registered, name, idNo);
            registered.masterGuest.name2 = name2;
            const auto stay = replaceBookerData(reserved, registered, booked);
            const auto &guest = stay.masterGuest;
            QCOMPARE(guest.name, name);
            QCOMPARE(guest.idNo, idNo);
            QCOMPARE(guest.mobile, isDataKept ? "13800002222" : "");
            QCOMPARE(guest.vip, isDataKept ? "3" : "0");
            QCOMPARE(guest.profileId, Num(isDataKept ? 31 : 0));
            QCOMPARE(stay.masterBase.memberNo, isDataKept ? "V80001" : "");
        }
    }

    // The server removes the booked guest's ID number and profile if the names are written differently. Some profiles
    // have no ID number.
    void birthdayDecidesWithoutBookedIdNo()
    {
        for (const auto &[profile, birthYear] : {std::pair(0, 1985), {0, 1962}, {31, 1962}}) {
            FMasterDto reserved, registered;
            reserved.masterGuest.profileId = profile;
            reserved.masterGuest.birth = QDate(1985, 9, 23).startOfDay();
            reserved.masterGuest.mobile = "13800002222";
            registered.masterGuest.name = "郭明";
            registered.masterGuest.name2 = "Guo Ming";
            registered.masterGuest.idNo = "P1234567";
            registered.masterGuest.birth = QDate(birthYear, 9, 23).startOfDay();
            QCOMPARE(replaceBookerData(reserved, registered, "GUO/MING MR").masterGuest.mobile,
                     birthYear == 1985 ? "13800002222" : "");
        }
    }

    void profileIsRestoredOnlyForSamePerson()
    {
        const struct
        {
            const char *name, *birth, *nation, *idCode;
            bool isRestored;
        } cases[] = {{"MUELLER JAN PETER", "1978-11-02", "DE", "02", true},
                     {"MUELLER PETER JAN", "1978-11-02", "DE", "02", false}, // a twin
                     {"MUELLER JAN", "1978-11-02", "DE", "02", false},
                     {"MUELLER JAN PETER", "1978-11-03", "DE", "02", false},
                     {"MUELLER JAN PETER", "", "DE", "02", false},
                     {"MUELLER JAN PETER", "1978-11-02", "AT", "02", false},
                     {"MUELLER JAN PETER", "1978-11-02", "DE", "01", false}}; // a national ID number never changes
        for (const auto &[name, birth, nation, idCode, isRestored] : cases) {
            FMasterDto stay;
            auto &guest = stay.masterGuest;
            guest.name = name;
            guest.birth = QDateTime::fromString(birth, Qt::ISODate);
            guest.nation = nation;
            guest.idCode = idCode;
            guest.idNo = "P2222222";
            auto booked = guest;
            booked.name = "Jan Peter Müller";
            booked.birth = QDate(1978, 11, 2).startOfDay();
            booked.nation = "DE";
            booked.idNo = "P1111111";
            booked.profileId = 31;
            QCOMPARE(restoreBookedProfile(stay, booked).masterGuest.profileId > 0, isRestored);
        }
    }

    void guestWithSameDocumentIsNotAddedAgain()
    {
        auto registered = all[1];
        registered.idNo = "P1234567";
        FMasterDto existing;
        existing.masterGuest.name = "Ann";
        existing.masterLiveList = {FMasterDto(), FMasterDto()}; // the first sharer has no name yet
        auto &person = existing.masterLiveList[1].masterGuest;
        person.name = "Mr Bo";
        person.idNo = registered.idNo;
        person.street = "Lake Road 1";
        const auto &updatedSharer = addOrUpdateGuestInStay(existing, registered, createWalkIn(registered));
        QCOMPARE(&updatedSharer, &existing.masterLiveList[1]);
        QCOMPARE(existing.masterLiveList.size(), 2);
        QCOMPARE(updatedSharer.masterGuest.nation, "US");
        QCOMPARE(updatedSharer.masterGuest.street, "Lake Road 1"); // not part of the police registration
        QCOMPARE(updatedSharer.valueMap["pglIdStr"], "2");
    }
};

QTEST_GUILESS_MAIN(RegisteredGuestsTest)
#include "registered_guests.moc"
