#include "screens/stay/saving/stay_save.h"

#include "app/window/notice_bar.h"
#include "app/window/tray.h"
#include "base/text/language.h"
#include "code_fixtures.h"
#include "hotel/calls/pending_task.h"
#include "hotel/doorcard/door_card_manager.h"
#include "hotel/guest/guest_identity.h"
#include "hotel/guest/guest_registration.h"
#include "hotel/room/room.h"
#include "hotel/staff/session.h"
#include "hotel/stay/stay_service.h"
#include "local/store/key_value_store.h"
#include "peers/device_fixture.h"
#include "peers/hotel_fixture.h"
#include "remote/call_context.h"
#include "screens/rooms/doorcard/outdated_cards.h"
#include "screens/stay/guests/identity_check.h"
#include "screens/stay/record/shown_stay.h"
#include "screens/stay/saving/check_ins.h"
#include "screens/stay/saving/stay_merge.h"
#include "screens/stay/saving/stored_follow_up.h"
#include "screens/stay/saving/unanswered_check_ins.h"
#include "screens/stay/saving/unregistered_guests.h"
#include "ui/panels/the_alert.h"

#include <QLabel>
#include <QPushButton>
#include <QSignalSpy>
#include <QTemporaryDir>

class StaySaveTest : public QObject
{
    Q_OBJECT

    QTemporaryDir temporaryFolder;
    std::unique_ptr<PracticeHotel> hotel;

    // Returns the stay as an up-to-date list shows it.
    CheckIns::SeenStay seenStay(const QString &id)
    {
        const auto row = hotel->database.queryRows(
            "select rmno, name from master_base m join master_guest g on g.id = m.id where m.id = ?", {id})[0];
        return {id, value(row, "rmno").toString(), value(row, "name").toString()};
    }
    QString findNextReservedStay()
    {
        return hotel->database.queryValue("select id from master_base where sta = 'R' and rmno <> '' order by arr")
            .toString();
    }
    // Returns the last reserved stay of a main guest. Tests that check it in leave the next ones to the other tests.
    Num findLastReservedMainGuest()
    {
        return hotel->database
            .queryValue(
                "select id from master_base where sta = 'R' and rmno <> '' and master_id = id order by arr desc")
            .toDouble();
    }

private Q_SLOTS:
    void initTestCase()
    {
        PendingTask::retryDelay = std::chrono::milliseconds(200);
        DeviceChannel::commandInterval = std::chrono::milliseconds(5);
        QVERIFY(hotel = startHotelAndLogIn(temporaryFolder.path()));
    }

    void checkInReportsReservedGuestToPolice()
    {
        const auto stay = findNextReservedStay();
        failNextCall(*hotel, "checkIn", "cut");
        // A colleague has entered the guest's name since the list was loaded.
        CheckIns::checkInReservedStays(0, {{stay, seenStay(stay).rmno, "NoName"}}, {}, {});
        const auto reportedStays = [&] {
            return hotel->database.queryValue("select group_concat(accnt) from police_report").toString();
        };
        QTRY_COMPARE(reportedStays(), stay);
        // The user checks in the same stay again from an outdated list. A message says that the guest is already in the
        // house, and the action ends when the user closes it.
        QWidget desk;
        desk.show();
        bool isActionDone = false;
        CheckIns::checkInReservedStays(0, {seenStay(stay)}, {this, [&](const auto &) { isActionDone = true; }}, {});
        QTRY_VERIFY(desk.findChild<TheAlert *>());
        QVERIFY(!isActionDone && clickButton(desk, "okLabel") && isActionDone);
        QTest::qWait(300);
        QCOMPARE(reportedStays(), stay);
    }

    // The list still shows the former guest or room.
    void changedStayIsNotCheckedInWithoutQuestion()
    {
        const auto stay =
            hotel->database.queryValue("select id from master_base where sta = 'R' and rmno <> ''").toString();
        const auto current = seenStay(stay);
        for (const auto &seen :
             {CheckIns::SeenStay{stay, current.rmno, "Former Guest"}, {stay, "999", current.guest}}) {
            QWidget desk;
            desk.show();
            bool isActionDone = false;
            CheckIns::checkInReservedStays(0, {seen}, {this, [&](const auto &) { isActionDone = true; }}, {});
            QTRY_VERIFY(clickButton(desk, "noLabel"));
            QTRY_VERIFY(isActionDone);
            QCOMPARE(hotel->database.queryValue("select sta from master_base where id = ?", {stay}), "R");
        }
    }

    // While the user is asked about the changed room, a colleague checks the guest in.
    void stayIsLoadedAgainAfterQuestion()
    {
        const auto stay = findNextReservedStay();
        const auto setStatus = [&](const QString &status) {
            hotel->database.run("update master_base set sta = ? where id = ?", {status, stay});
        };
        QWidget desk;
        desk.show();
        bool isActionDone = false;
        CheckIns::checkInReservedStays(0, {{stay, "999", seenStay(stay).guest}},
                                       {this, [&](const auto &) { isActionDone = true; }}, {});
        QTRY_VERIFY(desk.findChild<TheAlert *>());
        const QPointer question(desk.findChild<TheAlert *>());
        setStatus(StaySta::IN_HOUSE);
        UserActionId::begin();
        QVERIFY(clickButton(*question, "yesLabel"));
        QTRY_VERIFY(!question && desk.findChild<TheAlert *>());
        QVERIFY(clickButton(*desk.findChild<TheAlert *>(), "okLabel") && isActionDone);
        setStatus(StaySta::RESERVED);
    }

    // The list still shows the former room, but a colleague has moved the guest to a room that isn't clean.
    void dirtyRoomIsNoticedAfterMove()
    {
        const auto stay = findNextReservedStay();
        const auto current = seenStay(stay);
        const auto setRoomState = [&](const QString &state) {
            hotel->database.run("update room_no set room_sta = ? where code = ?", {state, current.rmno});
        };
        setRoomState(RoomSta::DIRTY);
        QWidget desk;
        desk.show();
        bool isActionDone = false;
        CheckIns::checkInReservedStays(0, {{stay, "999", current.guest}},
                                       {this, [&](const auto &) { isActionDone = true; }}, {});
        QTRY_VERIFY(clickButton(desk, "yesLabel"));
        QTRY_VERIFY(clickButton(desk, "cancelLabel"));
        QVERIFY(isActionDone);
        QCOMPARE(hotel->database.queryValue("select sta from master_base where id = ?", {stay}), "R");
        setRoomState(RoomSta::CLEAN);
    }

    // The connection is lost while two guests are checked in.
    void reloadAfterLostReplyKeepsGuestsCheckedIn()
    {
        const Num id = findLastReservedMainGuest();
        auto stay = *callAndWait(FMasterFacadeService::findByMasterId, id);
        stay.masterLiveList << StayDesk::createSharer(stay);
        stay.masterLiveList[0].masterGuest.name = "Ulla Strand";
        failNextCall(*hotel, "checkIn", "cut");
        failNextCalls(*hotel, "findByMasterId", "fail", 2);
        bool isSaved = false;
        Fault lost;
        StayDesk::saveGuestsAndCheckIn(stay, stay, {}, {this, [&](const FMasterDto &) { isSaved = true; }},
                                       {this, [&](const Fault &fault) { lost = fault; }});
        QTRY_VERIFY(lost.retry);
        lost.retry();
        QTRY_VERIFY(isSaved);
        QCOMPARE(hotel->database.queryValue("select group_concat(sta) from master_base where master_id = ?",
                                            {id.toDouble()}),
                 "I,I");
    }

    // The server has confirmed the check-in, but the request that reloads the stay fails. The form still has to show
    // both guests as checked in.
    void failedReloadShowsSharerCheckedIn()
    {
        const Num id = findLastReservedMainGuest();
        auto stay = *callAndWait(FMasterFacadeService::findByMasterId, id);
        stay.masterLiveList = {StayDesk::createSharer(stay)};
        stay.masterLiveList[0].masterGuest.name = "Siv Dahl";
        failNextCall(*hotel, "findByMasterId");
        std::optional<FMasterDto> saved;
        StayDesk::saveGuestsAndCheckIn(stay, stay, {}, {this, [&](const FMasterDto &answer) { saved = answer; }}, {});
        QTRY_VERIFY(saved);
        QCOMPARE(saved->masterBase.sta, StaySta::IN_HOUSE);
        QCOMPARE(saved->masterLiveList.value(0).masterBase.sta, StaySta::IN_HOUSE);
        hotel->database.run("update master_base set sta = iif(id = master_id, 'R', 'D') where master_id = ?",
                            {id.toDouble()}); // frees one of the last reservations for other tests
    }

    // A colleague saves the same room after the program has loaded it, and before it sends the user's edits. A question
    // that the user has already answered isn't asked again.
    void savesAtSameMomentAreMerged()
    {
        QWidget desk;
        desk.show();
        const Num id =
            hotel->database.queryValue("select id from master_base where sta = 'I' and rmno = '302'").toDouble();
        const auto setMobile = [&](const char *mobile, const char *savedAt) {
            hotel->database.run("update master_guest set mobile = ?, modify_user = 'ZHOU', modify_datetime = "
                                "datetime('now', 'localtime', ?) where id = ?",
                                {mobile, savedAt, id.toDouble()});
        };
        setMobile("", "-9 seconds");
        const auto loaded = *callAndWait(FMasterFacadeService::findByMasterId, id);
        hotel->database.run("update master_base set remark = 'early' where id = ?", {id.toDouble()});
        auto editedStay = loaded;
        editedStay.masterBase.remark = "late";
        int attempts = 0;
        const auto saveColleaguesEdit = [&](const FMasterDto &, const FMasterDto &) {
            if (++attempts == 1)
                setMobile("13900001111", "+0 seconds");
        };
        bool isSaved = false;
        Fault fault;
        const Callback<Fault> failed{this, [&](const Fault &received) { fault = received; }};
        mergeAndSaveEdits(editedStay, loaded, {this, [&](const FMasterDto &) { isSaved = true; }}, failed,
                          {this, saveColleaguesEdit});
        QTRY_VERIFY(clickButton(desk, "yesLabel"));
        QTRY_VERIFY(isSaved);
        QCOMPARE(hotel->database.queryValue(
                     "select m.remark || ' ' || g.mobile from master_base m join master_guest g on g.id = m.id where "
                     "m.id = ?",
                     {id.toDouble()}),
                 "late 13900001111");
        // If the colleague saves again during the retry, the user has to save again.
        const auto saveColleaguesEditAgain = [&](const FMasterDto &, const FMasterDto &) {
            setMobile("13900001112", ++attempts % 2 ? "+20 seconds" : "+40 seconds");
        };
        attempts = 0;
        mergeAndSaveEdits(editedStay, loaded, {}, failed, {this, saveColleaguesEditAgain});
        QTRY_COMPARE(fault.faultString, Language::text("saved_at_same_moment"));
        QCOMPARE(attempts, 2);
        // Another error of the server isn't taken for a conflict.
        failNextCall(*hotel, "updateMaster");
        editedStay.masterBase.remark = "later";
        StayDesk::checkInOrSaveStay(editedStay, loaded, {}, failed);
        QTRY_COMPARE(fault.kind, Fault::UnexpectedServerError);
    }

    // The server never receives the check-in, so the user sends it again.
    void lostQuickCheckInIsSentAgain()
    {
        failNextCall(*hotel, "quickCheckIn", "lost");
        Fault lost;
        std::optional<FMasterDto> saved;
        StayDesk::checkInRegisteredGuests(createWalkInRecord("Nora Quick"),
                                          {this, [&](const FMasterDto &answer) { saved = answer; }},
                                          {this, [&](const Fault &fault) { lost = fault; }});
        QTRY_VERIFY(lost.retry);
        // The lost request might still arrive, so the program wouldn't send it again yet.
        PendingRequest::find(lost).value(0).deleteFromStore();
        lost.retry();
        QTRY_VERIFY(saved);
        hotel->database.run("update master_base set sta = 'O' where id = ?",
                            {saved->masterBase.id.toDouble()}); // frees one of the last rooms
    }

    // A colleague has just checked in the same room, also without a name, and the user's own request is lost.
    void lostQuickCheckInDoesNotReturnColleaguesStay()
    {
        auto stay = createWalkInRecord({});
        int savedStays = 0;
        Fault lost;
        const auto checkIn = [&] {
            stay.serialVersionUID = FMasterDto::createUniqueSerial();
            StayDesk::checkInSeveralRooms({stay}, {this, [&](const FMasterDto &) { ++savedStays; }},
                                          {this, [&](const Fault &fault) { lost = fault; }});
        };
        const auto setCreator = [&](const QString &user) {
            hotel->database.run("update master_base set create_user = ? where rmno = ? and sta = 'I'",
                                {user, stay.masterBase.rmno});
        };
        checkIn();
        QTRY_COMPARE(savedStays, 1);
        setCreator("COLLEAGUE");
        failNextCall(*hotel, "quickCheckIn", "lost");
        checkIn();
        QTRY_VERIFY(lost.retry);
        QCOMPARE(savedStays, 1);
        setCreator(UserManager::getUserCode()); // as if the user's request had arrived first
        lost.retry();
        QTRY_COMPARE(savedStays, 2);
        hotel->database.run("update master_base set sta = 'O' where rmno = ?", {stay.masterBase.rmno});
    }

    // A guest comes for a room that another person has booked. The police have registered the guest already. The reply
    // to the check-in is lost, and the user closes the form before the program knows the outcome.
    void guestInReservedRoomReplacesBooker_data()
    {
        QTest::addColumn<bool>("isUpdateFailing");
        QTest::addRow("guest is saved") << false;
        QTest::addRow("server error") << true;
    }
    void guestInReservedRoomReplacesBooker()
    {
        QFETCH(bool, isUpdateFailing);
        setHotelOption("interface", "send_to_police", "T");
        const auto devices = startPracticeDevices(temporaryFolder.filePath("booked"), "fserver_ps");
        NoticeBar bar;
        QWidget desk;
        desk.show();
        const auto reserved =
            hotel->database
                .queryRows("select m.id, m.rsv_id, rmno from master_base m join room_now on code = rmno "
                           "where m.sta = 'R' and m.id = m.master_id and occ_sta = 'V' order by arr desc")
                .value(0);
        ResrvListDto room;
        room.id = value(reserved, "id").toDouble();
        room.rmno = value(reserved, "rmno").toString();
        // Marks the room as clean. Otherwise, the program would ask whether a dirty room may be used.
        hotel->database.run("update room_no set room_sta = 'R' where code = ?", {room.rmno});
        hotel->database.run("update master_guest set name = 'Ann Booker', id_no = 'B100' where id = ?",
                            {room.id.toDouble()});
        auto guest = createWalkInRecord("Ida Falk");
        guest.masterBase.rmno = room.rmno;
        guest.masterGuest.idNo = "P200";
        failNextCall(*hotel, "arrangeAndCheckIn", "cut");
        failNextCall(*hotel, "findMasterBaseInHotel", "fail");
        if (isUpdateFailing)
            failNextCall(*hotel, "updateMaster");
        auto *save = new StaySave(guest, {});
        save->sendRequest = [=](const auto &...answers) {
            StayDesk::checkInToRoomBookedByOther(guest, room, "Ann Booker", {}, answers...);
        };
        QSignalSpy failed(save, &StaySave::failed);
        save->start();
        QTRY_COMPARE(failed.size(), 1);
        delete save;
        QVERIFY(clickButton(desk, "close_label"));
        QTRY_VERIFY(PendingRequest::find("stay " + guest.localId().toString())->isDone);
        QCOMPARE(hotel->database.queryValue(
                     "select sta || '/' || name || '/' || id_no from master_base join master_guest using (id) "
                     "where id = ?",
                     {room.id.toDouble()}),
                 isUpdateFailing ? "I/Ann Booker/B100" : "I/Ida Falk/P200");
        QCOMPARE(NoticeBar::hasNotice("guest not saved " + room.rmno), isUpdateFailing);
        QTest::qWait(300);
        QCOMPARE(devices->receivedCommands, QStringList()); // no second report to the police
        setHotelOption("interface", "send_to_police", "F");
        // Frees one of the last reservations for other tests.
        hotel->database.run("update master_base set sta = 'R', is_send = 'F' where id = ?", {room.id.toDouble()});
    }

    // Two users add the same guest to a room, both starting from the same version of the stay.
    void sharerAddedTwiceIsSavedOnce()
    {
        const Num id =
            hotel->database.queryValue("select id from master_base where sta = 'I' and rmno = '302'").toDouble();
        const auto loaded = *callAndWait(FMasterFacadeService::findByMasterId, id);
        for (int clerk = 0; clerk < 2; ++clerk) {
            auto editedStay = loaded;
            editedStay.masterLiveList << StayDesk::createSharer(loaded);
            editedStay.masterLiveList.last().masterGuest.name = "Tove Lie";
            editedStay.masterLiveList.last().masterGuest.idNo = "N7700001";
            auto *save = new StaySave(editedStay, loaded);
            QSignalSpy saved(save, &StaySave::saved);
            save->start();
            QTRY_COMPARE(saved.size(), 1);
        }
        QCOMPARE(hotel->database.queryValue("select count(*) from master_guest where id_no = 'N7700001'"), 1);
    }

    // The reply to a first change was lost, so the program hasn't reported it to the police yet. Meanwhile, the user
    // adds a sharer, and this save reports the sharer. The late report of the first change must not include the sharer
    // again.
    void sharerAddedAfterLostReplyIsReportedOnce()
    {
        const Num id =
            hotel->database.queryValue("select id from master_base where sta = 'I' and rmno = '302'").toDouble();
        const auto before = *callAndWait(FMasterFacadeService::findByMasterId, id);
        const auto pendingFollowUp = StoredFollowUp::store({.stayIds = {id.toString()}, .stayBeforeChange = before});
        hotel->database.run("update master_guest set id_no = 'N7700002' where id = ?", {id.toDouble()});
        const auto loaded = *callAndWait(FMasterFacadeService::findByMasterId, id);
        auto editedStay = loaded;
        editedStay.masterLiveList << StayDesk::createSharer(loaded);
        editedStay.masterLiveList.last().masterGuest.name = "Liv Moe";
        (new StaySave(editedStay, loaded))->start();
        QTRY_COMPARE(countPoliceReports("Liv Moe"), 1);
        pendingFollowUp->runFollowUpForSucceededChanges();
        QTRY_COMPARE(
            hotel->database.queryValue("select count(*) from police_report where bizpoint = 'GUESTCHGIN' and accnt = ?",
                                       {id.toDouble()}),
            1);
        QTest::qWait(300);
        QCOMPARE(countPoliceReports("Liv Moe"), 1);
    }

    // A guest has booked two rooms, and both are checked in under the same name. The police get one report for this
    // guest, and another one when the actual guest of the second room is entered.
    void bookerOfSeveralRoomsIsReportedOnce()
    {
        setHotelOption("interface", "send_to_police", "T");
        const auto devices = startPracticeDevices(temporaryFolder.filePath("devices"), "fserver_ps");

        QStringList stays;
        for (const auto &row :
             hotel->database.queryRows("select id from master_base where sta = 'R' and rmno <> '' and "
                                       "master_id = id order by arr limit 2"))
            stays << value(row, "id").toString();
        hotel->database.run("update master_guest set name = 'Ida Berg', id_no = 'N1234567' where id in (?, ?)",
                            {stays.value(0), stays.value(1)});
        hotel->database.run("update room_no set room_sta = 'R' where room_sta = 'D'");
        CheckIns::checkInReservedStays(0, {seenStay(stays[0]), seenStay(stays[1])}, {}, {});
        const auto reportCount = [&](const char *who) { return devices->receivedCommands.filter(who).size(); };
        QTRY_COMPARE(reportCount("Ida Berg"), 1);
        QTRY_COMPARE(hotel->database.queryValue("select count(*) from master_base where is_send = 'T' and id in (?, ?)",
                                                {stays[0], stays[1]}),
                     1);

        const auto unreportedStayId = hotel->database.queryValue(
            "select id from master_base where is_send <> 'T' and id in (?, ?)", {stays[0], stays[1]});
        const auto loaded = *callAndWait(FMasterFacadeService::findByMasterId, Num(unreportedStayId.toDouble()));
        auto stayWithGuestName = loaded;
        stayWithGuestName.masterGuest.name = "Nils Dahl";
        stayWithGuestName.masterGuest.idNo = "N7654321";
        (new StaySave(stayWithGuestName, loaded))->start();
        QTRY_COMPARE(reportCount("Nils Dahl"), 1);
        QCOMPARE(reportCount("Ida Berg"), 1);
    }

    void reportSentDuringSaveIsNotRepeated()
    {
        setHotelOption("interface", "send_to_police", "T");
        const auto devices = startPracticeDevices(temporaryFolder.filePath("meanwhile"), "fserver_ps");
        const Num id =
            hotel->database.queryValue("select id from master_base where sta = 'I' and rmno = '302'").toDouble();
        hotel->database.run("update master_base set is_send = 'F' where id = ?", {id.toDouble()});
        hotel->database.run("update master_guest set name = 'Vera Holt', id_no = 'N7700003' where id = ?",
                            {id.toDouble()});
        const auto loaded = *callAndWait(FMasterFacadeService::findByMasterId, id);
        auto editedStay = loaded;
        editedStay.masterBase.remark = "quiet";
        failNextCall(*hotel, "updateMaster", "slow");
        failNextCalls(*hotel, "updatePoliceSendFlag", "fail", 2);
        auto *save = new StaySave(editedStay, loaded);
        QSignalSpy saved(save, &StaySave::saved);
        save->start();
        QTRY_COMPARE(hotel->database.queryValue("select remark from master_base where id = ?", {id.toDouble()}),
                     "quiet");
        MasterUtil::sendDataToPolice(loaded, MasterUtil::CHECK_IN, MasterUtil::ReportedFlag::SaveOnServer);
        QTRY_COMPARE(saved.size(), 1);
        QCOMPARE(saved[0][0].value<FMasterDto>().masterBase.isSend, "T");
        QTRY_COMPARE(hotel->database.queryValue("select is_send from master_base where id = ?", {id.toDouble()}), "T");
        QTest::qWait(300);
        QCOMPARE(devices->receivedCommands.filter("Vera Holt").size(), 1);
    }

    // The program has ended while a check-in was being sent, and the server doesn't know the stay. After the next
    // login, its form is in the tray again.
    void unsentStayIsListedAsOpen()
    {
        FMasterDto stay;
        stay.serialVersionUID = 7700004;
        stay.masterGuest.name = "Ole Lund";
        PendingRequest unansweredRequest;
        unansweredRequest.subject = "stay " + stay.localId().toString();
        unansweredRequest.what = QVariant::fromValue(stay);
        unansweredRequest.sentAt = QDateTime::currentDateTime().addSecs(-600);
        unansweredRequest.save();
        UnansweredCheckIns::resumeCheckInQueries();
        const auto recordInTray = [&] { return TrayManager::getInstance().retrieveTray(stay.localId()); };
        QTRY_VERIFY(recordInTray().isValid());
        QCOMPARE(toRecord<FMasterDto>(recordInTray()).masterGuest.name, "Ole Lund");
        TrayManager::getInstance().removeTray(stay.localId());
        unansweredRequest.deleteFromStore();
    }

    // The user has typed two guests without a reservation, and then found the reservation of the first one. A notice
    // says that the second guest isn't registered yet. It disappears when a sharer with the same name is checked in.
    void noticeStaysUntilSharerIsRegistered()
    {
        NoticeBar bar;
        const auto showsText = [&](const QString &text) {
            const auto labels = bar.findChildren<QLabel *>();
            return std::ranges::any_of(labels, [&](const QLabel *label) { return label->text().contains(text); });
        };
        FMasterDto reserved;
        reserved.masterBase.id = reserved.masterBase.rsvId = 6;
        reserved.masterBase.sta = StaySta::RESERVED;
        reserved.masterGuest.name = "Ann Able";
        auto walkIn = reserved;
        walkIn.masterLiveList = {FMasterDto()};
        walkIn.masterLiveList[0].masterGuest.name = "John Smith";
        const auto runFollowUp = [](const FMasterDto &saved) {
            StaySaveFollowUp{.isGuestDataFromPolice = true}.run(saved, saved);
        };
        UnregisteredGuests::showNoticesOfUnreservedCompanions(walkIn, reserved);
        QVERIFY(showsText(Language::text("quick_reg_model")));
        auto stay = reserved;
        stay.masterBase.id = 7;
        stay.masterBase.rmno = "703";
        stay.masterBase.sta = StaySta::IN_HOUSE;
        runFollowUp(stay);
        QVERIFY(showsText(Language::text("scan_document")));
        auto otherRoom = stay; // another room of the same reservation
        otherRoom.masterBase.id = 8;
        otherRoom.masterBase.rmno = "705";
        otherRoom.masterGuest.name = "Bo Berg";
        runFollowUp(otherRoom);
        QVERIFY(showsText("703"));
        auto stayWithSharer = stay;
        stayWithSharer.masterLiveList = {stay};
        stayWithSharer.masterLiveList[0].masterGuest.name = "SMITH JOHN";
        stayWithSharer.masterLiveList[0].masterGuest.idNo = "P5123456";
        runFollowUp(stayWithSharer);
        QVERIFY(!NoticeBar::hasNotice("withoutStayJohn Smith"));
    }

    // The reply to a check-in is lost, and the user doesn't react to the message. The program finds out by itself that
    // the guest was checked in, and runs the tasks that follow.
    void followUpsRunWithoutUserInput()
    {
        QWidget desk;
        desk.show();
        const auto stay = createWalkInRecord("Nora Holm");
        failNextCall(*hotel, "saveWalkIn", "cut");
        failNextCall(*hotel, "findMasterBaseInHotel", "fail");

        auto *save = new StaySave(stay, {});
        QSignalSpy failed(save, &StaySave::failed), saved(save, &StaySave::saved);
        // The user may be doing something else by now, so requests that follow the save, such as a deposit, must run in
        // the background.
        bool isInBackground = false;
        connect(save, &StaySave::saved, this, [&] { isInBackground = BackgroundCallScope::current(); });
        save->start();
        QTRY_COMPARE(failed.size(), 1);
        QVERIFY(desk.findChild<TheAlert *>());
        QTRY_COMPARE(saved.size(), 1);
        QVERIFY(isInBackground);
        QTRY_VERIFY(!desk.findChild<TheAlert *>());
        QTRY_COMPARE(countPoliceReports("Nora Holm"), 1);
        QCOMPARE(hotel->database.queryValue("select count(*) from master_guest where name = 'Nora Holm'"), 1);
    }

    // The first request is lost. The user sends the check-in again before the program has checked the first attempt,
    // and the reply to the second request is lost.
    void secondAttemptIsAlsoChecked()
    {
        const auto originalRetryDelay = std::exchange(PendingTask::retryDelay, std::chrono::seconds(2));
        QWidget desk;
        desk.show();
        const auto stay = createWalkInRecord("Vera Lund");
        const auto saveAndCloseMessage = [&] {
            auto *save = new StaySave(stay, {});
            QSignalSpy failed(save, &StaySave::failed);
            save->start();
            QTRY_COMPARE(failed.size(), 1);
            delete save;
            QVERIFY(clickButton(desk, "close_label"));
        };
        failNextCall(*hotel, "saveWalkIn", "lost");
        saveAndCloseMessage();
        // The lost request might still arrive, so the program wouldn't send it again yet.
        PendingRequest::find("stay " + stay.localId().toString())->deleteFromStore();
        failNextCall(*hotel, "saveWalkIn", "cut");
        failNextCall(*hotel, "findMasterBaseInHotel", "fail");
        saveAndCloseMessage();
        QTRY_COMPARE(countPoliceReports("Vera Lund"), 1);
        PendingTask::retryDelay = originalRetryDelay;
        // Frees one of the last rooms for other tests.
        hotel->database.run(
            "update master_base set sta = 'O' where id in (select id from master_guest where name = 'Vera Lund')");
    }

    // While the user types the guest's phone number, a colleague replaces the guest. The number must not be saved for
    // the new guest.
    void replacedGuestDropsPhone()
    {
        QWidget desk;
        desk.show();
        const Num id =
            hotel->database.queryValue("select id from master_base where sta = 'I' and rmno = '501'").toDouble();
        const auto loaded = *callAndWait(FMasterFacadeService::findByMasterId, id);
        hotel->database.run("update master_guest set name = 'Eva Lund', id_no = 'N8800001', mobile = '' where id = ?",
                            {id.toDouble()});
        auto editedStay = loaded;
        editedStay.masterGuest.mobile = "13812345678";
        auto *save = new StaySave(editedStay, loaded);
        QSignalSpy failed(save, &StaySave::failed);
        save->start();
        QTRY_VERIFY(desk.findChild<TheAlert *>());
        QVERIFY(clickButton(desk, "okLabel"));
        QTRY_COMPARE(failed.size(), 1);
        QVERIFY(failed[0][0].value<Fault>().isUserInformed);
        QCOMPARE(
            hotel->database.queryValue("select name || '/' || mobile from master_guest where id = ?", {id.toDouble()}),
            "Eva Lund/");
    }

    // The user enters another guest for a reserved room. Meanwhile, a colleague has checked in the first one.
    void checkedInGuestIsNotReplaced()
    {
        const Num id =
            hotel->database.queryValue("select id from master_base where sta = 'I' and rmno = '501'").toDouble();
        const auto setStatus = [&](QLatin1String sta) {
            hotel->database.run("update master_base set sta = ? where id = ?", {sta, id.toDouble()});
        };
        setStatus(StaySta::RESERVED);
        const auto loaded = *callAndWait(FMasterFacadeService::findByMasterId, id);
        auto editedStay = loaded;
        editedStay.masterGuest.name = "Berta Lind";
        GuestMatching::clearReplacedGuestAndSetDefaults(editedStay, loaded);
        setStatus(StaySta::IN_HOUSE);
        const auto current = *callAndWait(FMasterFacadeService::findByMasterId, id);
        const std::pair reloadedForm(StayDesk::mergeUserEdits(current, editedStay, loaded),
                                     StayDesk::createBaseForNextMerge(current, editedStay, loaded));
        for (const auto &[edited, base] : {std::pair(editedStay, loaded), reloadedForm}) {
            QString error;
            mergeAndSaveEdits(edited, base, {}, {this, [&](const Fault &fault) { error = fault.faultString; }});
            QTRY_COMPARE(error,
                         Language::text("stay_given_meanwhile", loaded.masterBase.rmno, loaded.masterGuest.name));
        }
        // The colleague undoes the check-in. The save must not check in the new guest.
        setStatus(StaySta::RESERVED);
        QString sentStatus;
        bool isSaved = false;
        mergeAndSaveEdits(
            reloadedForm.first, reloadedForm.second, {this, [&](const FMasterDto &) { isSaved = true; }}, {},
            {this, [&](const FMasterDto &stay, const FMasterDto &) { sentStatus = stay.masterBase.sta; }});
        QTRY_VERIFY(isSaved);
        QCOMPARE(sentStatus, StaySta::RESERVED);
        setStatus(StaySta::IN_HOUSE);
    }

    void lostReplyStillRemovesSharer()
    {
        const auto idInRoom = [&](const char *room) {
            return Num(hotel->database.queryValue("select id from master_base where sta = 'I' and rmno = ?", {room})
                           .toDouble());
        };
        const auto mainGuest = idInRoom("501"), sharer = idInRoom("502");
        hotel->database.run("update master_base set rmno = '501', master_id = ? where id = ?",
                            {mainGuest.toDouble(), sharer.toDouble()});
        failNextCall(*hotel, "deleteMaster", "cut");
        std::optional<FMasterDto> remainingStay;
        CheckIns::deleteGuestStay(*callAndWait(FMasterFacadeService::findByMasterId, sharer),
                                  {this, [&](const FMasterDto &stay) { remainingStay = stay; }});
        QTRY_VERIFY(remainingStay);
        QCOMPARE(remainingStay->masterBase.id, mainGuest);
        QVERIFY(remainingStay->masterLiveList.isEmpty());
    }

    // A room was checked in without a name. The user then enters two guests, and the reply to this save is lost.
    void pendingRequestNamesBothGuests()
    {
        QWidget desk;
        desk.show();
        const Num id =
            hotel->database.queryValue("select id from master_base where sta = 'I' and rmno = '501'").toDouble();
        hotel->database.run("update master_guest set name = '', id_no = '' where id = ?", {id.toDouble()});
        const auto loaded = *callAndWait(FMasterFacadeService::findByMasterId, id);
        auto editedStay = loaded;
        editedStay.masterGuest.name = "Kari Lunde";
        editedStay.masterLiveList << StayDesk::createSharer(editedStay);
        editedStay.masterLiveList.last().masterGuest.name = "Per Lunde";
        failNextCall(*hotel, "saveOrUpdateCheckInPeople", "cut");
        failNextCalls(*hotel, "findByMasterId", "fail", 2);
        auto *save = new StaySave(editedStay, loaded);
        save->sendRequest = [=](const auto &...answers) {
            StayDesk::saveGuestsAndCheckIn(editedStay, loaded, {}, answers...);
        };
        QSignalSpy failed(save, &StaySave::failed);
        save->start();
        QTRY_COMPARE(failed.size(), 1);
        QCOMPARE(PendingRequest::find("sharers " + id.toString())->text, "501 Kari Lunde, Per Lunde");
        clickButton(desk, "close_label");
        QTRY_COMPARE(countPoliceReports("Kari Lunde"), 1);
        QTRY_COMPARE(countPoliceReports("Per Lunde"), 1);
    }

    // The reply to a check-in is lost, and a background check finds the saved stay. The form still shows the guest as
    // new. Its next save has to change this stay instead of checking the guest in again.
    void staleFormUpdatesSavedSharer()
    {
        QWidget desk;
        desk.show();
        auto stay = createWalkInRecord("Runa Vik");
        failNextCall(*hotel, "saveWalkIn", "cut");
        failNextCall(*hotel, "findMasterBaseInHotel", "fail");
        auto *firstSave = new StaySave(stay, {});
        QSignalSpy failed(firstSave, &StaySave::failed);
        firstSave->start();
        QTRY_COMPARE(failed.size(), 1);
        clickButton(desk, "close_label");
        QTRY_COMPARE(countPoliceReports("Runa Vik"), 1);
        stay.masterBase.remark = "late";
        auto *secondSave = new StaySave(stay, {});
        QSignalSpy saved(secondSave, &StaySave::saved);
        secondSave->start();
        QTRY_COMPARE(saved.size(), 1);
        QCOMPARE(hotel->database.queryValue(
                     "select group_concat(m.remark) from master_base m join master_guest g using (id) "
                     "where g.name = 'Runa Vik'"),
                 "late");
        QTest::qWait(300);
        QCOMPARE(countPoliceReports("Runa Vik"), 1);
        hotel->database.run("update master_base set sta = 'O' where id in (select id from master_guest where name = "
                            "'Runa Vik')"); // frees one of the last rooms
    }

    // The reply to a check-in is lost, and a background check starts. The user saves the stay again meanwhile, so only
    // one of the two may report the guest to the police.
    void backgroundSaveYieldsToUser()
    {
        QWidget desk;
        desk.show();
        const auto stay = createWalkInRecord("Olga Lind");
        failNextCall(*hotel, "saveWalkIn", "cut");
        failNextCall(*hotel, "findMasterBaseInHotel", "fail");
        auto *firstSave = new StaySave(stay, {});
        QSignalSpy failed(firstSave, &StaySave::failed);
        firstSave->start();
        QTRY_COMPARE(failed.size(), 1);
        failNextCall(*hotel, "updateMaster", "slow");
        clickButton(desk, "close_label");
        auto *secondSave = new StaySave(stay, {});
        QSignalSpy saved(secondSave, &StaySave::saved);
        secondSave->start();
        QTRY_COMPARE(saved.size(), 1);
        QTRY_VERIFY(PendingTask::all("police/server").isEmpty());
        QCOMPARE(countPoliceReports("Olga Lind"), 1);
    }

    // The user and a colleague have changed the same phone number, so the program asks which one to keep. The colleague
    // has also added an attachment, which the form must show after the save. While the question is open, the colleague
    // changes another field. This change is kept, too.
    void conflictingChangeNeedsConfirmation()
    {
        QWidget desk;
        desk.show();
        const Num id =
            hotel->database.queryValue("select id from master_base where sta = 'I' and rsv_class = 'F' order by id")
                .toDouble();
        const auto loaded = *callAndWait(FMasterFacadeService::findByMasterId, id);
        auto editedStay = loaded;
        editedStay.masterGuest.mobile = "13900000002";
        editedStay.masterGuest.email = "anna@example.com";
        hotel->database.run("update master_guest set mobile = '13900000001' where id = ?", {id.toDouble()});
        hotel->database.run("update master_base set extra_flag = '1' || substr(extra_flag, 2) where id = ?",
                            {id.toDouble()});
        for (const auto &[answer, isSaved, colleaguesPhone, expectedContacts] :
             {std::tuple("noLabel", false, "301", "13900000001//301"),
              {"yesLabel", true, "302", "13900000002/anna@example.com/302"}}) {
            auto *save = new StaySave(editedStay, loaded);
            auto marks = loaded.masterBase.extraFlag;
            save->followUp.applyGuestChangeToForm = {this, [&](Num, const auto &change) {
                                                         FMasterDto guest;
                                                         change(guest);
                                                         marks = guest.masterBase.extraFlag;
                                                     }};
            QSignalSpy failed(save, &StaySave::failed), saved(save, &StaySave::saved);
            save->start();
            QTRY_VERIFY(desk.findChild<TheAlert *>());
            hotel->database.run("update master_guest set phone = ? where id = ?", {colleaguesPhone, id.toDouble()});
            QVERIFY(clickButton(desk, answer));
            QTRY_COMPARE((isSaved ? saved : failed).size(), 1);
            QCOMPARE(
                hotel->database.queryValue(
                    "select mobile || '/' || email || '/' || phone from master_guest where id = ?", {id.toDouble()}),
                expectedContacts);
            QCOMPARE(marks.startsWith('1'), isSaved);
            QTRY_VERIFY(!desk.findChild<TheAlert *>());
        }
    }

    // A colleague has assigned one of the five rooms before the user confirms a conflict. No room may get lost.
    void confirmedConflictKeepsRoomCount()
    {
        QWidget desk;
        desk.show();
        const auto loaded = *callAndWait(FMasterFacadeService::findByMasterId, Num(10108));
        auto editedReservation = loaded;
        editedReservation.masterBase.mobile = "13900000002";
        ResrvListDto room;
        room.masterRsvSrcId = loaded.rsvSrcList[0].id.toString();
        callAndWait(FMasterFacadeService::saveOrUpdateArrangedRooms, QList{room});
        hotel->database.run("update master_base set mobile = '13900000001' where id = 10108");
        auto *save = new StaySave(editedReservation, loaded);
        QSignalSpy saved(save, &StaySave::saved);
        save->start();
        QTRY_VERIFY(clickButton(desk, "yesLabel"));
        QTRY_COMPARE(saved.size(), 1);
        QCOMPARE(hotel->database.queryValue("select mobile || ' ' || rmnum from master_base where id = 10108"),
                 "13900000002 5");
    }

    // The user extends the stay in a room type that a colleague has removed from the reservation, or wants fewer rooms
    // than the colleague has assigned. The user's other edits stay in the form.
    void impossibleEditIsReported()
    {
        QWidget desk;
        desk.show();
        const Num id(10108);
        auto loaded = *callAndWait(FMasterFacadeService::findByMasterId, id);
        loaded.rsvSrcList << loaded.rsvSrcList[0];
        loaded.rsvSrcList[1].id = 999999;
        auto extended = loaded, reduced = loaded;
        extended.rsvSrcList[1].rsvDepDate = extended.rsvSrcList[1].rsvDepDate.addDays(1);
        reduced.rsvSrcList[0].rmnum = 0;
        ResrvListDto room;
        room.masterRsvSrcId = loaded.rsvSrcList[0].id.toString();
        callAndWait(FMasterFacadeService::saveOrUpdateArrangedRooms, QList{room});
        for (const auto &edited : {extended, reduced}) {
            auto *save = new StaySave(edited, loaded);
            QSignalSpy failed(save, &StaySave::failed);
            save->start();
            const auto isReported = [&] {
                const auto labels = desk.findChildren<QLabel *>();
                return std::ranges::any_of(labels, [](const QLabel *label) {
                    return label->text().endsWith(Language::text("edit_overtaken").section("{0}", 1));
                });
            };
            QTRY_VERIFY(isReported());
            QVERIFY(clickButton(desk, "okLabel"));
            QTRY_COMPARE(failed.size(), 1);
            QVERIFY(mergePreferenceAfterFailedSave(failed[0][0].value<Fault>()) == MergePreference::Mine);
            QTRY_VERIFY(!desk.findChild<TheAlert *>());
        }
    }

    // The user shortens a reservation that a colleague has moved to the next week.
    void mergedDepartureIsNotBeforeArrival()
    {
        QWidget desk;
        desk.show();
        const auto loaded = *callAndWait(FMasterFacadeService::findByMasterId, Num(10112));
        auto edited = loaded;
        auto &block = edited.rsvSrcList[0];
        block.rsvDepDate = block.rsvArrDate.addDays(1);
        hotel->database.run("update rsv_src set rsv_arr_date = datetime(rsv_arr_date, '+7 days'), rsv_dep_date = "
                            "datetime(rsv_dep_date, '+7 days') where accnt = 10112");
        bool hasFailed = false;
        mergeAndSaveEdits(edited, loaded, {}, {this, [&](const Fault &) { hasFailed = true; }});
        const auto isReported = [&] {
            const auto labels = desk.findChildren<QLabel *>();
            return std::ranges::find(labels, Language::text("outhotel_no_lg_inlivetime"), &QLabel::text) !=
                   labels.end();
        };
        QTRY_VERIFY(isReported());
        QVERIFY(clickButton(desk, "okLabel") && hasFailed);
    }

    // The program asks whether the departure may be in the past. Meanwhile, a colleague moves the guest to another
    // room, and lets the co-guest stay longer.
    void changeDuringQuestionIsKept()
    {
        QWidget desk;
        desk.show();
        const Num id =
            hotel->database.queryValue("select id from master_base where sta = 'I' and rmno = '302'").toDouble();
        auto room = *callAndWait(FMasterFacadeService::findByMasterId, id);
        room.masterLiveList << StayDesk::createSharer(room);
        room.masterLiveList.last().masterGuest.name = "Ylva Berg";
        const auto loaded = callAndWait(FMasterFacadeService::updateMaster, room);
        auto editedStay = loaded;
        // One minute ago, or two if that would be the minute 0: the question is only asked if the minute differs from
        // that of the former departure, which is 12:00.
        const auto now = QDateTime::currentDateTime();
        editedStay.masterBase.dep = now.addSecs(now.time().minute() == 1 ? -120 : -60);
        auto *save = new StaySave(editedStay, loaded);
        QSignalSpy saved(save, &StaySave::saved);
        save->start();
        QTRY_VERIFY(desk.findChild<TheAlert *>());
        hotel->database.run("update master_base set rmno = '999' where id = ?", {id.toDouble()});
        hotel->database.run("update master_base set dep = '2099-01-01 12:00:00' where id in (select id from "
                            "master_guest where name = 'Ylva Berg')");
        QVERIFY(clickButton(desk, "yesLabel"));
        QTRY_COMPARE(saved.size(), 1);
        QCOMPARE(hotel->database.queryValue("select rmno from master_base where id = ?", {id.toDouble()}), "999");
        QCOMPARE(hotel->database.queryValue("select date(dep) from master_base join master_guest using (id) "
                                            "where name = 'Ylva Berg'"),
                 "2099-01-01");
        hotel->database.run("update master_base set rmno = '302' where id = ?", {id.toDouble()});
    }

    // The tray contains a copy of the unsaved edits in a form. If the user moves the guest to another room, the stay is
    // saved without these edits, so their copy is kept. It is only removed when the form itself is saved.
    void changeInOneFormKeepsEditsInAnother()
    {
        const Num id = hotel->database.queryValue("select max(id) from master_base where sta = 'I'").toDouble();
        auto &tray = TrayManager::getInstance();
        for (const bool isRoomChange : {true, false}) {
            TrayData trayItem;
            trayItem.id = id;
            trayItem.isSaved = false;
            tray.addTray(trayItem);
            const auto loaded = *callAndWait(FMasterFacadeService::findByMasterId, id);
            auto editedStay = loaded;
            editedStay.masterBase.remark = isRoomChange ? "moved" : "typed";
            auto *save = new StaySave(editedStay, loaded);
            save->keepsTrayItem = isRoomChange;
            QSignalSpy saved(save, &StaySave::saved);
            save->start();
            QTRY_COMPARE(saved.size(), 1);
            QCOMPARE(tray.hasUnsavedItems(), isRoomChange);
        }
    }

    // The user gives a guest the ID number of another guest in the room. This is refused as a duplicate until the other
    // guest gets the first guest's number.
    void sharersCanSwapIdNumbers()
    {
        setHotelOption("walkin", "check_same_idno", "T");
        setHotelOption("walkin", "allow_same_idno_f", "F");
        const auto ids = hotel->database.queryRows(
            "select m.id from master_base m join master_guest g on g.id = m.id where sta = 'I' and "
            "id_no <> '' order by m.id limit 2");
        const auto load = [&](int i) {
            return *callAndWait(FMasterFacadeService::findByMasterId, Num(value(ids.value(i), "id").toDouble()));
        };
        auto room = load(0);
        room.masterLiveList = {load(1)};
        ShownStay stay;
        stay.replaceRecord(room);
        IdentityCheck check(stay, false);
        const auto isRefused = [&] {
            bool isCheckDone = false;
            check.checkDuplicateIdNo(*stay);
            check.runWhenChecked({this, [&] { isCheckDone = true; }});
            return QTest::qWaitFor([&] { return isCheckDone; }, 60000) && check.violatesUniqueIdNoRule(*stay);
        };
        stay->masterGuest.idNo = room.masterLiveList[0].masterGuest.idNo;
        QVERIFY(isRefused());
        stay->masterLiveList[0].masterGuest.idNo = room.masterGuest.idNo;
        QVERIFY(!isRefused());
    }

    void outdatedDoorCardIsReported()
    {
        NoticeBar bar;
        const auto card =
            hotel->database.queryRows("select accnt, rmno from doorcard_business where card_sta = 'I'").value(0);
        const Num id = value(card, "accnt").toDouble();
        const auto rmno = value(card, "rmno").toString(), endsEarlyText = Language::text("door_card_ends_early");
        const auto opensOldRoomText = [&](const QString &room) {
            return Language::text("door_card_opens_old", rmno, room);
        };
        const auto before = *callAndWait(FMasterFacadeService::findByMasterId, id);
        auto previousStay = before;
        const auto changeStay = [&](int extraDays, const QString &room) {
            auto changedStay = before;
            changedStay.masterBase.dep = before.masterBase.dep.addDays(extraDays);
            changedStay.masterBase.rmno = room;
            OutdatedCards::updateNoticesAfterStayChange(std::exchange(previousStay, changedStay), changedStay);
        };
        const auto noNoticeAppears = [&] {
            QTest::qWait(200);
            return !bar.isVisible();
        };
        changeStay(0, rmno);
        changeStay(-1, rmno);
        QVERIFY(noNoticeAppears());
        changeStay(2, rmno);
        QTRY_VERIFY(NoticeBar::hasNotice(endsEarlyText));
        changeStay(0, rmno); // the longer stay was a typing error
        QTRY_VERIFY(!NoticeBar::hasNotice(endsEarlyText));
        changeStay(0, "999");
        QTRY_VERIFY(NoticeBar::hasNotice(opensOldRoomText("999")));
        changeStay(1, "998");
        QTRY_VERIFY(NoticeBar::hasNotice(opensOldRoomText("998")) && !NoticeBar::hasNotice(opensOldRoomText("999")));
        changeStay(1, rmno);
        QTRY_VERIFY(NoticeBar::hasNotice(endsEarlyText) && !NoticeBar::hasNotice(opensOldRoomText("998")));
        OutdatedCards::dismissNoticesOfGuests({id});
        QVERIFY(!NoticeBar::hasNotice(endsEarlyText));
        hotel->database.run("update doorcard_business set \"end\" = ? where accnt = ?",
                            {before.masterBase.dep.addDays(3), id.toDouble()});
        changeStay(3, rmno);
        QVERIFY(noNoticeAppears());
        changeStay(4, rmno);
        QTRY_VERIFY(NoticeBar::hasNotice(endsEarlyText));
        hotel->database.run("update doorcard_log set num = 0 where accnt = ?", {id.toDouble()});
        Q_EMIT DoorCardManager::instance()->roomCardCancelled(rmno);
        QTRY_VERIFY(!NoticeBar::hasNotice(endsEarlyText));
        changeStay(5, rmno);
        QVERIFY(noNoticeAppears());
    }

    // No room of this type is free any more when the walk-in is saved, for example because a colleague has sold the
    // last one.
    void overbookingNeedsConfirmation()
    {
        QWidget desk;
        desk.show();
        const auto stay = createWalkInRecord("Lars Late");
        hotel->database.run("insert into rsv_limit(occ_date, rmtype, overbook_num) select date(biz_date), ?, -99 from "
                            "business_day",
                            {stay.masterBase.rmtype});
        auto *save = new StaySave(stay, {});
        QSignalSpy failed(save, &StaySave::failed);
        save->start();
        QTRY_VERIFY(desk.findChild<TheAlert *>());
        QVERIFY(clickButton(desk, "cancelLabel"));
        QTRY_COMPARE(failed.size(), 1);
        QCOMPARE(hotel->database.queryValue("select count(*) from master_guest where name = 'Lars Late'"), 0);
    }

private:
    static bool clickButton(QWidget &desk, const char *label)
    {
        for (auto *button : desk.findChildren<QPushButton *>())
            if (button->text().contains(Language::text(label))) {
                button->click();
                return true;
            }
        return false;
    }
    QVariant countPoliceReports(const QString &name)
    {
        return hotel->database.queryValue(
            "select count(*) from police_report join master_guest g on g.id = accnt where name = ?", {name});
    }
    FMasterDto createWalkInRecord(const QString &name)
    {
        FMasterDto stay;
        auto &base = stay.masterBase;
        base.sta = StaySta::IN_HOUSE;
        base.rsvClass = StayClass::ORDINARY;
        base.rmno =
            hotel->database.queryValue("select code from room_now where occ_sta = 'V' and room_sta = 'R'").toString();
        base.rmtype = hotel->database.queryValue("select rmtype from room_no where code = ?", {base.rmno}).toString();
        base.arr = QDateTime::currentDateTime();
        base.dep = base.arr.addDays(2);
        base.realRate = 388;
        stay.masterGuest.name = name;
        return stay;
    }
};

QTEST_MAIN(StaySaveTest)
#include "stay_save.moc"
