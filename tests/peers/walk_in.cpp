#include "hotel_fixture.h"

#include "base/date_utils.h"
#include "base/program/config.h"
#include "hotel/cashier/deposits.h"
#include "hotel/folio/folio_service.h"
#include "hotel/guest/face_match.h"
#include "hotel/guest/face_scan_service.h"
#include "hotel/rate/stay_rates.h"
#include "hotel/room/room_service.h"
#include "hotel/stay/stay_desk.h"
#include "hotel/stay/stay_service.h"

#include <QTemporaryDir>
#include <QTest>

class WalkInTest : public QObject
{
    Q_OBJECT

    QTemporaryDir temporaryFolder;
    std::unique_ptr<PracticeHotel> hotel;
    std::optional<Fault> fault;

    template <class Answer, class Ask>
    Answer waitForReply(Ask ask)
    {
        std::optional<Answer> answer;
        fault.reset();
        ask(Callback<Answer>{this, [&](const Answer &got) { answer = got; }},
            Callback<Fault>{this, [&](const Fault &got) { fault = got; }});
        if (!QTest::qWaitFor([&] { return answer || fault; }, 20000))
            QTest::qFail("no answer", __FILE__, __LINE__);
        return answer.value_or(Answer());
    }
    FMasterDto saveStay(const FMasterDto &stay, const FMasterDto &loaded = {})
    {
        return waitForReply<FMasterDto>(
            [&](auto done, auto failed) { StayDesk::checkInOrSaveStay(stay, loaded, done, failed); });
    }
    QVariantList findFreeRooms(const QString &rmtype, const QDateTime &arr, const QDateTime &dep)
    {
        RoomQueryDto query;
        query.staOcc = RoomOccupancy::VACANT;
        query.rmtype = rmtype;
        query.arr = arr;
        query.dep = dep;
        return waitForReply<QVariantList>(
            [&](auto done, auto failed) { FRoomFacadeService::listByRoomQuery(query, done, failed); });
    }
    FMasterDto createStayRecord(const QString &room, const QString &name)
    {
        FMasterDto stay;
        auto &base = stay.masterBase;
        base.sta = StaySta::IN_HOUSE;
        base.rsvClass = StayClass::ORDINARY;
        base.rmno = room;
        base.rmtype = hotel->database.queryValue("select rmtype from room_no where code = ?", {room}).toString();
        base.arr = QDateTime::currentDateTime();
        base.dep = QDateTime(QDate::currentDate().addDays(2), QTime(12, 0));
        base.ratecode = "RACK";
        base.ratecodeCategory = "R";
        base.rackRate = base.negoRate = base.realRate = 388;
        stay.masterGuest.name = name;
        stay.masterGuest.idCode = "02";
        stay.masterGuest.idNo = "P77" + room;
        return stay;
    }
    int countStaysInRoom(const QString &room)
    {
        return hotel->database
            .queryValue("select count(*) from master_base where sta = 'I' and master_id = id and rmno = ?", {room})
            .toInt();
    }
    QString findFreeRoom(const QString &state = RoomSta::CLEAN)
    {
        return hotel->database
            .queryValue(
                "select code from room_now where occ_sta = 'V' and room_sta = ? and code not in (select rmno from "
                "master_base where sta = 'R') order by rmtype <> 'SK', code",
                {state})
            .toString();
    }

private Q_SLOTS:
    void initTestCase() { QVERIFY(hotel = startHotelAndLogIn(temporaryFolder.path())); }

    // Frees the rooms for the next tests.
    void cleanup()
    {
        hotel->database.run(
            "update master_base set sta = 'O' where sta = 'I' and master_id in (select id from master_base "
            "where is_walkin = 'T')");
    }

    void aGuestWalksIn()
    {
        auto stay = createStayRecord(findFreeRoom(), "Nora O'Neil");
        const auto room = stay.masterBase.rmno;
        const auto types = waitForReply<QVariantList>([&](auto done, auto failed) {
            FRoomFacadeService::rateQuery(makeRatecodeSearchQuery(stay, {}), done, failed);
        });
        QVERIFY(!types.isEmpty());
        const auto isRoom = [&](const QVariant &row) { return value(row, "code") == room; };
        auto rooms = findFreeRooms("SK", stay.masterBase.arr, stay.masterBase.dep);
        QVERIFY(std::any_of(rooms.begin(), rooms.end(), isRoom));

        const auto price = waitForReply<std::optional<CodeRatecodeDetail>>([&](auto done, auto failed) {
            FRoomFacadeService::findRateCodeDetailByCodeRmtypeDate("RACK", stay.masterBase.arr, "SK", done, failed);
        });
        QVERIFY(price && price->rate1 > Money(0));
        stay.masterBase.rackRate = stay.masterBase.negoRate = stay.masterBase.realRate = price->rate1;
        stay.masterLiveList.append(StayDesk::createSharer(stay));
        stay.masterLiveList.first().masterGuest.name = "何静";

        const auto saved = saveStay(stay);
        QVERIFY2(saved.isMainGuest(), fault ? qPrintable(fault->faultString) : "");
        QCOMPARE(saved.masterBase.sta, StaySta::IN_HOUSE);
        QCOMPARE(saved.masterBase.realRate, price->rate1);
        QCOMPARE(saved.liveDayNum, Num(2));
        QCOMPARE(saved.masterBase.extraFlag, QString(30, '0'));
        QCOMPARE(saved.masterLiveList.size(), 1);
        QVERIFY(!saved.masterLiveList.first().isNew());
        QCOMPARE(saved.masterLiveList.first().masterBase.rmno, room);
        QVERIFY(!StayDesk::isStayEdited(saved, saved));
        rooms = findFreeRooms("SK", stay.masterBase.arr, stay.masterBase.dep);
        QVERIFY2(std::none_of(rooms.begin(), rooms.end(), isRoom), "an occupied room must not be offered");

        const auto nights = waitForReply<QList<RsvRate>>([&](auto done, auto failed) {
            FMasterFacadeService::listRsvRate(saved.masterBase.rsvSrcId, "SK", "RACK", done, failed);
        });
        QCOMPARE(nights.size(), 2);
        QCOMPARE(Money(nights.first().realRate.toDouble()), price->rate1);

        Account deposit;
        deposit.accnt = saved.masterBase.id;
        deposit.rmno = room;
        deposit.taCode = TransactionCode::Cash;
        deposit.arrangeCode = ArrangeCode::Payment;
        deposit.pay = 500.1;
        deposit.genDate = QDateTime::currentDateTime();
        failNextCall(*hotel, "saveAccount", "cut");
        const auto postDeposit = [&] {
            return waitForReply<Num>(
                [&](auto done, auto failed) { Deposits::postPaymentOrCharge(deposit, done, failed); });
        };
        const auto paymentId = postDeposit();
        QVERIFY2(paymentId > 0, "the payment was posted although the reply was lost");
        QCOMPARE(postDeposit(), paymentId);

        // The hotel's server restarts.
        PracticeHotel restartedHotel(temporaryFolder.filePath("hotel.db"));
        QCOMPARE(restartedHotel.database
                     .queryValue("select pay from master_base where id = ?", {saved.masterBase.id.toDouble()})
                     .toDouble(),
                 500.1);
        QCOMPARE(restartedHotel.database
                     .queryValue("select count(*) from account where accnt = ?", {saved.masterBase.id.toDouble()})
                     .toInt(),
                 1);
    }

    // The room is reserved for some hours of an evening, so it isn't free for a guest who stays over that night.
    void hourlyReservationBlocksOvernightStay()
    {
        const auto room = findFreeRoom();
        auto guest = createStayRecord(room, "Evening");
        const auto noon = QDateTime(QDate::currentDate().addDays(1), QTime(12, 0));
        hotel->database.run(
            "insert into master_base(id, master_id, rmno, sta, arr, dep) values (99001, 99001, ?, 'R', ?, ?)",
            {room, noon.addSecs(6 * 3600), noon.addSecs(9 * 3600)});
        const auto isListed = [&](const QDateTime &departure) {
            const auto rooms = findFreeRooms(guest.masterBase.rmtype, noon, departure);
            return std::any_of(rooms.begin(), rooms.end(),
                               [&](const QVariant &row) { return value(row, "code") == room; });
        };
        QVERIFY(isListed(noon.addSecs(5 * 3600)));
        QVERIFY(!isListed(noon.addDays(1)));
        guest.masterBase.arr = noon;
        guest.masterBase.dep = noon.addDays(1);
        QVERIFY(saveStay(guest).isNew());
        QVERIFY(fault && fault->kind == Fault::Business);
        hotel->database.run("delete from master_base where id = 99001");
    }

    // The guest's face was scanned before the check-in. The first attempt to link the scan to the stay fails.
    // Refreshing the list of scans repeats it, even if the user refreshes again before the reply.
    void faceScanIsLinkedToStayAtCheckIn()
    {
        const auto scans = waitForReply<QList<TaobaoFacescan>>(
            [](auto done, auto failed) { TaobaoFacescanFacade::list({}, done, failed); });
        QVERIFY(!scans.isEmpty());
        const auto scan = scans.last();
        const auto savedScan = [&] {
            return hotel->database.queryRows("select status, accnt from taobao_facescan where id = ?",
                                             {scan.id.toDouble()})[0];
        };
        const auto linkedStay = [&] { return value(savedScan(), "accnt").toString(); };
        const auto guest = createStayRecord("201", scan.guestName), other = createStayRecord("202", scan.guestName);
        // After the scan, another guest was typed into the form, so the scan doesn't belong to this stay.
        FaceMatch::saveFaceScanUntilCheckIn(scan, guest);
        auto stranger = guest;
        stranger.masterGuest.name = "Somebody Else";
        FaceMatch::linkFaceScanToStay(stranger, 20203);
        FaceMatch::linkFaceScanToStay(guest, 20201);
        QVERIFY(linkedStay() != "20201" && linkedStay() != "20203");

        FaceMatch::saveFaceScanUntilCheckIn(scan, guest);
        FaceMatch::linkFaceScanToStay(other, 20202);
        failNextCall(*hotel, "update");
        FaceMatch::linkFaceScanToStay(guest, 20201);
        int refreshed = 0;
        const auto refresh = [&] { FaceMatch::retryLinkingFaceScansToStays({this, [&] { ++refreshed; }}); };
        refresh();
        refresh();
        QTRY_COMPARE(refreshed, 2);
        refresh();
        QTRY_COMPARE(refreshed, 3);
        QCOMPARE(value(savedScan(), "status").toString(), "1"); // linked to a stay
        QCOMPARE(linkedStay(), "20201");
    }

    void roomIsSoldOnce()
    {
        const auto room = findFreeRoom();
        saveStay(createStayRecord(room, "First"));
        QVERIFY(!fault);
        QVERIFY(saveStay(createStayRecord(room, "Second")).isNew());
        QVERIFY(fault);
        QCOMPARE(fault->kind, Fault::Business);
        QCOMPARE(countStaysInRoom(room), 1);
    }

    void lostReplyChecksInOnce()
    {
        const auto stay = createStayRecord(findFreeRoom(), "Lost");
        failNextCall(*hotel, "saveWalkIn", "cut");
        failNextCalls(*hotel, "findMasterBaseInHotel", "cut", 2);
        QVERIFY(saveStay(stay).isNew());
        QVERIFY(fault);
        auto stayInOtherRoom = stay;
        stayInOtherRoom.masterBase.rmno = findFreeRoom();
        // The second attempt finds the stay and saves the new room.
        QCOMPARE(saveStay(stayInOtherRoom).masterBase.rmno, stayInOtherRoom.masterBase.rmno);
        QCOMPARE(countStaysInRoom(stay.masterBase.rmno), 0);
        QCOMPARE(countStaysInRoom(stayInOtherRoom.masterBase.rmno), 1);

        // Another process on this workstation doesn't know that the stay is saved, and saves it as a new one.
        stayInOtherRoom.masterBase.rmno = findFreeRoom();
        QVERIFY(saveStay(stayInOtherRoom).isNew());
        QVERIFY(fault && fault->kind == Fault::Business);
        QCOMPARE(countStaysInRoom(stayInOtherRoom.masterBase.rmno), 0);
    }

    // The request is delayed, and arrives after the user has given up and repeated it.
    void delayedRequestIsNotSentAgain()
    {
        const auto defaultTimeout = LoadConfig::requestTimeout;
        const auto restore = qScopeGuard([=] { LoadConfig::requestTimeout = defaultTimeout; });
        LoadConfig::requestTimeout = 2;
        hotel->lateFailureDelay = std::chrono::seconds(15); // long enough for the next attempt on a busy machine
        const auto stay = createStayRecord(findFreeRoom(), "Held up");
        auto stayInOtherRoom = stay;
        stayInOtherRoom.masterBase.rmno = findFreeRoom(RoomSta::DIRTY);
        failNextCall(*hotel, "saveWalkIn", "late");
        for (const auto &typed : {stay, stayInOtherRoom}) {
            QVERIFY(saveStay(typed).isNew());
            QVERIFY2(fault && PendingRequest::isPendingFault(*fault), fault ? qPrintable(fault->faultString) : "");
        }
        QTRY_COMPARE(countStaysInRoom(stay.masterBase.rmno), 1);
        QCOMPARE(countStaysInRoom(stayInOtherRoom.masterBase.rmno), 0);
        QVERIFY(!saveStay(stayInOtherRoom).isNew());
        QCOMPARE(countStaysInRoom(stayInOtherRoom.masterBase.rmno), 1);
        QCOMPARE(countStaysInRoom(stay.masterBase.rmno), 0);

        Deposits::EnteredPayment payment;
        payment.code.code = TransactionCode::Cash;
        payment.code.arrangeCode = ArrangeCode::Payment;
        payment.amount = 300;
        payment.entryStartedAt = QDateTime::currentDateTime();
        const auto guest = saveStay(createStayRecord(findFreeRoom(), "Payer held up"));
        const auto postDeposit = [&] {
            return waitForReply<Num>([&](auto done, auto failed) {
                Deposits::postPaymentOrCharge(Deposits::toFolioLine(guest, payment), done, failed);
            });
        };
        failNextCall(*hotel, "saveAccount", "late");
        for (const auto amount : {300., 301.}) {
            payment.amount = amount;
            postDeposit();
            QVERIFY2(fault && PendingRequest::isPendingFault(*fault), fault ? qPrintable(fault->faultString) : "");
        }
        const auto paidAmount = [&] {
            return hotel->database.queryValue("select pay from master_base where id = ?",
                                              {guest.masterBase.id.toDouble()});
        };
        QTRY_COMPARE(paidAmount().toDouble(), 300.);
        postDeposit();
        QVERIFY(fault && fault->kind == Fault::Business);
        QCOMPARE(paidAmount().toDouble(), 300.);
    }

    void lostReplyCreatesOneReservation()
    {
        auto stay = createReservationRecord("Rita Booker", 2);
        auto block = stay.rsvSrcList.first();
        const auto savedReservations = [&] {
            return hotel->database.queryValue("select count(*) from master_guest where name = 'Rita Booker'").toInt();
        };
        failNextCall(*hotel, "saveReserve", "cut");
        failCallsAfterNext(*hotel, "listReserve1", "cut", 2); // the query before the request succeeds
        QVERIFY(saveStay(stay).isNew());
        stay.serialVersionUID = FMasterDto().localId(); // the form was closed, and the stay is typed again
        stay.rsvSrcList.first().remark = "quiet side";
        const auto saved = saveStay(stay);
        QVERIFY2(saved.isWholeReservation(), fault ? qPrintable(fault->faultString) : "");
        QCOMPARE(saved.rsvSrcList.value(0).remark, "quiet side");
        QCOMPARE(savedReservations(), 1);

        // A colleague adds a block and changes the other one.
        auto theirs = saved, ours = saved;
        theirs.rsvSrcList[0].rmnum = 5;
        theirs.rsvSrcList.append(block);
        saveStay(theirs, saved);
        ours.rsvSrcList[0].remark = "high floor";
        ours = saveStay(ours, saved);
        QCOMPARE(ours.rsvSrcList.size(), 2);
        QCOMPARE(ours.rsvSrcList[0].rmnum, 5);
        QCOMPARE(ours.rsvSrcList[0].remark, "high floor");

        // Another block is saved, but its reply is lost. Then its type is changed, and another block is added.
        const auto lastSaved = ours;
        ours.rsvSrcList.append(block);
        failNextCall(*hotel, "updateReserve", "cut");
        failNextCalls(*hotel, "findByMasterId", "cut", 2);
        QVERIFY(saveStay(ours).isNew());
        ours.rsvSrcList.last().rmtype = "DK";
        block.rmtype = "SU";
        ours.rsvSrcList.append(block);
        ours = saveStay(ours, lastSaved);
        QStringList types;
        for (const auto &reservedBlock : std::as_const(ours.rsvSrcList))
            types << reservedBlock.rmtype;
        QCOMPARE(types, (QStringList{"ST", "ST", "DK", "SU"}));
    }

    // The reply is lost, and the account is entered again. It counts as another account only if it begins on another
    // day.
    void lostReplyOpensOneHouseAccount()
    {
        for (const auto &[name, daysLater, opened] : {std::tuple("Laundry Ltd", 0, 1), {"Wedding", 1, 2}}) {
            FMasterDto account;
            account.masterBase.rsvClass = StayClass::HOUSE_ACCOUNT;
            account.masterBase.arr = QDateTime::currentDateTime();
            account.masterGuest.name = name;
            failNextCall(*hotel, "saveHMaster", "cut");
            failCallsAfterNext(*hotel, "listBySyslistMeta", "cut", 2); // the query before the request succeeds
            QVERIFY(saveStay(account).isNew());
            account.serialVersionUID = FMasterDto().localId(); // the account is typed again
            account.masterBase.arr = account.masterBase.arr.addDays(daysLater);
            QVERIFY(!saveStay(account).isNew());
            QCOMPARE(hotel->database.queryValue("select count(*) from master_guest where name = ?", {name}), opened);
        }
    }

    void sharersStayAsLongAsTheMainGuest()
    {
        auto stay = createStayRecord(findFreeRoom(), "Host");
        stay.masterLiveList.append(StayDesk::createSharer(stay));
        auto &sharer = stay.masterLiveList.first();
        sharer.masterGuest.name = "Friend";
        sharer.masterBase.memberNo = "M7";
        stay.masterBase.rmno = findFreeRoom(RoomSta::DIRTY);
        stay.masterBase.dep = stay.masterBase.dep.addDays(3);
        stay.masterBase.realRate = 250;
        const auto saved = saveStay(stay).masterLiveList.value(0).masterBase;
        QCOMPARE(saved.rmno, stay.masterBase.rmno);
        QCOMPARE(saved.dep, stay.masterBase.dep);
        QCOMPARE(saved.realRate, Money(250));
        QCOMPARE(saved.memberNo, "M7");
    }

    // The new sharer arrives today and stays until the last departure of the other guests.
    void addedSharerGetsDatesOfOtherGuests()
    {
        auto stay = saveStay(createStayRecord(findFreeRoom(RoomSta::DIRTY), "Host"));
        const auto addSharer = [&](const char *name, const QDateTime &mainGuestDeparture) {
            auto changedStay = stay;
            changedStay.masterBase.arr = changedStay.masterBase.arr.addDays(-3);
            changedStay.masterBase.dep = mainGuestDeparture;
            changedStay.masterLiveList.append(StayDesk::createSharer(changedStay));
            changedStay.masterLiveList.last().masterGuest.name = name;
            stay = saveStay(changedStay, stay);
            return stay.masterLiveList.last().masterBase;
        };
        const auto today = QDateTime::currentDateTime();
        const auto savedFriend = addSharer("Friend", today.addDays(2));
        QCOMPARE(savedFriend.arr.date(), today.date());
        QCOMPARE(savedFriend.dep.date(), today.addDays(2).date());
        stay.masterLiveList.first().masterBase.dep = today.addDays(4);
        stay = saveStay(stay);
        QCOMPARE(addSharer("Second", today.addDays(-1)).dep.date(), today.addDays(4).date());
    }

    void twoReservedGuestsCheckInTogether()
    {
        const Num id =
            hotel->database
                .queryValue("select id from master_base where sta = 'R' and rmno <> '' and date(arr) = (select "
                            "date(biz_date) from business_day)")
                .toDouble();
        auto stay = waitForReply<std::optional<FMasterDto>>([&](auto done, auto failed) {
                        FMasterFacadeService::findByMasterId(id, done, failed);
                    }).value();
        stay.masterLiveList.append(StayDesk::createSharer(stay));
        stay.masterLiveList.first().masterGuest.name = "Friend";
        saveStay(stay);
        waitForReply<std::optional<FMasterDto>>(
            [&](auto done, auto failed) { FMasterFacadeService::checkIn({}, {id.toString()}, done, failed); });
        QVERIFY2(!fault, fault ? qPrintable(fault->faultString) : "");
        QCOMPARE(hotel->database.queryValue("select count(*) from master_base where sta = 'I' and master_id = ?",
                                            {id.toDouble()}),
                 2);
    }

    void lostReplyAddsSharerOnce()
    {
        const auto loaded = saveStay(createStayRecord(findFreeRoom(), "Host"));
        auto stay = loaded;
        stay.masterLiveList.append(StayDesk::createSharer(stay));
        stay.masterLiveList.first().masterGuest.name = "Co-guest";
        failNextCall(*hotel, "updateMaster", "cut");
        failNextCalls(*hotel, "findByMasterId", "cut", 2);
        QVERIFY(saveStay(stay).isNew());
        stay.masterGuest.mobile = "13900001111";
        stay.masterLiveList.first().masterGuest.name = "Corrected";
        const auto saved = saveStay(stay, loaded);
        QCOMPARE(saved.masterGuest.mobile, stay.masterGuest.mobile);
        QCOMPARE(saved.masterLiveList.size(), 1);
        QCOMPARE(saved.masterLiveList.first().masterGuest.name, "Corrected");
    }

    void concurrentStayChangesAreMerged()
    {
        const auto loaded = saveStay(createStayRecord(findFreeRoom(RoomSta::DIRTY), "Shared"));
        auto theirs = loaded, ours = loaded;
        theirs.masterBase.rmno = findFreeRoom(RoomSta::DIRTY);
        theirs.masterBase.remark = "wants a quiet room";
        theirs.masterLiveList.append(StayDesk::createSharer(theirs));
        theirs.masterLiveList.first().masterGuest.name = "Another";
        theirs = saveStay(theirs, loaded);
        ours.masterGuest.mobile = "13900002222";
        ours.masterLiveList.append(StayDesk::createSharer(ours));
        ours.masterLiveList.first().masterGuest.name = "Friend";
        ours.masterBase.dep = ours.masterBase.dep.addDays(1);
        const auto saved = saveStay(ours, loaded);
        QCOMPARE(saved.masterBase.rmno, theirs.masterBase.rmno);
        QCOMPARE(saved.masterBase.remark, theirs.masterBase.remark);
        QCOMPARE(saved.masterGuest.mobile, ours.masterGuest.mobile);
        QCOMPARE(saved.masterLiveList.size(), 2);
        for (const auto &sharer : saved.masterLiveList)
            QCOMPARE(sharer.masterBase.dep, ours.masterBase.dep);

        // The guest has checked out meanwhile. Saving the outdated stay is refused, and doesn't check the guest in
        // again.
        hotel->database.run("update master_base set sta = 'O' where id = ?", {saved.masterBase.id.toDouble()});
        ours = saved;
        ours.masterBase.dep = ours.masterBase.dep.addDays(1);
        QVERIFY(saveStay(ours, saved).isNew());
        QVERIFY(fault && fault->kind == Fault::Business);
        QCOMPARE(countStaysInRoom(saved.masterBase.rmno), 0);
    }

    // The payment is posted but the reply is lost. Then another amount is typed.
    void changedAmountAfterLostReplyIsNotPaidTwice()
    {
        const auto stay = saveStay(createStayRecord(findFreeRoom(), "Payer"));
        Deposits::EnteredPayment payment;
        payment.code.code = TransactionCode::Cash;
        payment.code.arrangeCode = ArrangeCode::Payment;
        payment.amount = 500;
        payment.entryStartedAt = QDateTime::currentDateTime();
        const auto postDeposit = [&] {
            return waitForReply<Num>([&](auto done, auto failed) {
                Deposits::postPaymentOrCharge(Deposits::toFolioLine(stay, payment), done, failed);
            });
        };
        failNextCall(*hotel, "saveAccount", "cut");
        failNextCalls(*hotel, "listAccountByAccnt", "cut", 2);
        postDeposit();
        QVERIFY(fault);
        payment.amount = 200;
        postDeposit();
        QVERIFY(fault && fault->faultString.contains("500.00"));
        const auto paidAmount = [&] {
            return hotel->database.queryValue("select pay from master_base where id = ?",
                                              {stay.masterBase.id.toDouble()});
        };
        QCOMPARE(paidAmount().toDouble(), 500.);
        // The user sends the second payment again after the warning, so it is posted, too.
        QVERIFY(postDeposit() > 0);
        QCOMPARE(paidAmount().toDouble(), 700.);
    }

    void remarkIsPlacedAfterCardNumber()
    {
        Deposits::EnteredPayment payment;
        payment.remark = "for his brother";
        payment.memberCardNumber = "M10010";
        QCOMPARE(Deposits::toFolioLine({}, payment).taRemark, "M10010 for his brother");
    }

    void lostReplyHoldsAmountOnce()
    {
        const auto stay = saveStay(createStayRecord(findFreeRoom(RoomSta::DIRTY), "Card"));
        Deposits::EnteredPayment payment;
        payment.code.code = TransactionCode::CardHold;
        payment.amount = 1000.5;
        payment.cardNo = "6222";
        payment.entryStartedAt = QDateTime::currentDateTime();
        failNextCall(*hotel, "saveAccredit", "cut");
        for (int i = 0; i < 2; ++i)
            QVERIFY2(waitForReply<bool>([&](auto done, auto failed) {
                         Deposits::saveHoldOnServer(Deposits::toHoldRecord(stay, payment), {this, [=] { done(true); }},
                                                    failed);
                     }),
                     fault ? qPrintable(fault->faultString) : "");
        QCOMPARE(waitForReply<QString>([&](auto done, auto failed) {
                     AccountFacadeService::findPreAccountInfo(stay.masterBase.id, done, failed);
                 }),
                 "0.00,0,1000.50,1,0.00,0.00"); // no deposit, and one hold
        QCOMPARE(hotel->database.queryValue("select date(expiry_date) from accredit where accnt = ?",
                                            {stay.masterBase.id.toDouble()}),
                 payment.entryStartedAt.toString("yyyy-MM-dd")); // the form doesn't ask for the card's expiry date
    }

    void warningNamesDirtyRoom()
    {
        const auto dirtyRoomWarning = [&](const QString &room) {
            return waitForReply<QString>(
                [&](auto done, auto failed) { FRoomFacadeService::checkDirtyRooms(room, done, failed); });
        };
        QVERIFY(dirtyRoomWarning(findFreeRoom(RoomSta::CLEAN)).isNull());
        const auto dirtyRoom = findFreeRoom(RoomSta::DIRTY);
        QVERIFY(dirtyRoomWarning(dirtyRoom).contains(dirtyRoom));
    }

    void aLaterDepartureAddsNights()
    {
        auto stay = saveStay(createStayRecord(findFreeRoom(), "Longer"));
        const auto formerDeparture = stay.masterBase.dep;
        stay.masterBase.dep = formerDeparture.addDays(2);
        stay.stayRsvRate = createRatesForAddedNights(formerDeparture, stay.masterBase.dep, 250.5);
        stay = saveStay(stay);
        QVERIFY2(!fault, fault ? qPrintable(fault->faultString) : "");
        // The stay is saved again with another remark. The agreed price is kept.
        stay.masterBase.remark = "late breakfast";
        stay = saveStay(stay);
        const auto prices = hotel->database.queryRows(
            "select real_rate from rsv_rate where master_id = ? order by rsv_date", {stay.masterBase.id.toDouble()});
        QCOMPARE(prices.size(), 4);
        QCOMPARE(value(prices[3], "real_rate").toDouble(), 250.5);
        QVERIFY(value(prices[0], "real_rate").toDouble() > 300);
    }
};

QTEST_GUILESS_MAIN(WalkInTest)
#include "walk_in.moc"
