/*
 * Runs stays through booking, check-in, the night audit and departure against a running hotel, and
 * compares the charges, nightly prices and commission that end up in its database. A test builds
 * or loads a stay, sends it through the service calls with callAndWait, and often edits rows
 * directly with SQL to set arrival times or prices that the calls wouldn't produce by themselves.
 * closeDay then moves the hotel to its next business day, and the tests read the account, rsv_rate
 * and cms_list tables back. All tests share one database and one business day, so the nights
 * closed and the rows added by one test are still there for the next.
 */
#include "hotel_fixture.h"

#include "hotel/audit/audit.h"
#include "hotel/audit/audit_service.h"
#include "hotel/commission/commission_rules.h"
#include "hotel/folio/folio_operation_parameters.h"
#include "hotel/folio/folio_service.h"
#include "hotel/reservation/reservation.h"
#include "hotel/stay/stay.h"
#include "hotel/stay/stay_query.h"
#include "hotel/stay/stay_service.h"

#include <QTemporaryDir>

using namespace TransactionCode;

// Qt Test runs the private slots in the order of their declaration, after initTestCase. The
// helpers above them are plain methods, so they aren't taken for tests.
class NightChargesTest : public QObject
{
    Q_OBJECT

    QTemporaryDir temporaryFolder;
    // Declared after temporaryFolder, so it is destroyed before the folder is removed.
    std::unique_ptr<PracticeHotel> hotel;

    // Reads the database directly, so a test sees what was stored and not only what a service call
    // returned.
    QVariant queryValue(const QString &sql, const QVariantList &values = {})
    {
        return hotel->database.queryValue(sql, values);
    }
    // Joins the prices of the nights in the order of their dates, such as "388 427 427". The inner
    // select does the sorting, so that group_concat receives sorted rows. The stay must have its
    // rsvSrcId set, because the prices are stored under that id and not under the id of a
    // reservation.
    QString nightlyPrices(const MasterBase &stay)
    {
        return queryValue(
                   "select group_concat(real_rate, ' ') from (select * from rsv_rate where rsv_src_id = ? order by "
                   "rsv_date)",
                   {stay.rsvSrcId.toDouble()})
            .toString();
    }
    // Returns the transaction codes and amounts, such as "1000 310, 1020 100" for the room and an extra bed.
    QString describeNightCharges(const FMasterDto &stay)
    {
        // Only rows created by AUDIT count. Charges that a test or a receptionist posts under
        // another name don't appear, which several tests rely on to tell automatic charges from
        // manual ones.
        return queryValue(
                   "select group_concat(ta_code || ' ' || charge, ', ') from account where accnt = ? and create_user = "
                   "'AUDIT'",
                   {stay.masterBase.id.toDouble()})
            .toString();
    }
    // Whether the only charge is that for one night in the room.
    bool isChargedForOneNight(const FMasterDto &stay)
    {
        // Both ends are anchored, so "1000 310" matches, while "1000 310, 1000 320" and "1000 310,
        // 1020 100" don't. The amount must have exactly three digits.
        static const QRegularExpression oneRoomCharge("^1000 \\d{3}$");
        return describeNightCharges(stay).contains(oneRoomCharge);
    }
    // Looks for a vacant room of the type with status R or D that no reserved stay holds.
    QString findFreeRoom(const QString &rmtype)
    {
        return queryValue(
                   "select code from room_now where occ_sta = 'V' and room_sta in ('R', 'D') and rmtype = ? and code "
                   "not in "
                   "(select rmno from master_base where sta = 'R')",
                   {rmtype})
            .toString();
    }
    // Fills a record in memory only; it gets its id when a test saves it. The stay begins at 15:00
    // on the current business day and ends at noon, so a caller that passes 0 nights or needs
    // another arrival time has to adjust the dates.
    FMasterDto createStayRecord(const QString &rmtype, int nights)
    {
        FMasterDto stay;
        auto &base = stay.masterBase;
        base.sta = StaySta::IN_HOUSE;
        base.rsvClass = StayClass::ORDINARY;
        base.rmtype = rmtype;
        base.rmno = findFreeRoom(rmtype);
        base.arr = hotel->businessDate().addSecs(15 * 3600);
        base.dep = hotel->businessDate().addDays(nights).addSecs(12 * 3600);
        base.ratecode = "RACK";
        // The price is that of the current business day. After closeDay the same room type can
        // have another price, so tests compare with the stay's own realRate or set a price
        // themselves.
        base.negoRate = base.realRate =
            queryValue(
                "select rate1 from code_ratecode_detail, business_day where code = 'RACK' and rmtype = ? and date = "
                "biz_date",
                {rmtype})
                .toDouble();
        stay.masterGuest.name = "Nora Night";
        return stay;
    }
    // Cancels the stay, so that its room is free for the next test.
    void cancelStay(const FMasterDto &stay)
    {
        // Only the status changes. Charges and nightly prices of the stay remain in their tables.
        hotel->database.run("update master_base set sta = 'X' where id = ?", {stay.masterBase.id.toDouble()});
    }
    // Settles all arrivals and departures, and closes the day. `beforeDateChange` runs after the steps of the audit.
    void closeDay(const std::function<void()> &beforeDateChange = {})
    {
        // Stays that are due to leave get a new departure 84 hours after the start of the business
        // day, which is noon three days later. Expected arrivals that didn't come get the status
        // N. Since open_cashier is emptied too, a test that posts charges by hand afterwards has
        // to add its cashier again.
        hotel->database.runAll(
            "update master_base set dep = datetime((select biz_date from business_day), '+84 hours') where sta = 'I' "
            "and "
            "date(dep) <= (select date(biz_date) from business_day); update master_base set sta = 'N' where sta = 'R' "
            "and date(arr) <= (select date(biz_date) from business_day); delete from open_cashier");
        // The steps run one after the other in the order in which the server lists them, and each
        // must succeed before the next begins.
        for (const auto &process : callAndWait(FAuditFacadeService::findAuditProcessesForAudit, QString("FO1"))) {
            callAndWait(FAuditFacadeService::updateAuditProcess, process.id);
            // A failed comparison returns from closeDay only, before the date is changed. The
            // calling test continues but is marked as failed.
            QCOMPARE(lastServerError, "");
        }
        if (beforeDateChange)
            beforeDateChange();
        // The date changes last, so beforeDateChange sees a hotel whose audit steps are done but
        // whose business day is still the old one.
        callAndWait(FAuditFacadeService::updateBizDate);
        QCOMPARE(lastServerError, "");
    }

private Q_SLOTS:
    void initTestCase()
    {
        // If the hotel doesn't start, this check fails and Qt Test skips all tests, so they can
        // use the pointer without testing it.
        QVERIFY(hotel = startHotelAndLogIn(temporaryFolder.path()));
        // The tests close several nights, so they begin in the past. Some weekdays have a higher price. Three whole
        // weeks keep the weekday, so the first night has the low price.
        hotel->database.run("update business_day set biz_date = datetime(biz_date, '-21 days')");
    }

    // Follows one set of prices through a whole reservation: booking, editing, a longer stay, room
    // assignment, check-in, a shorter stay, two audits and a change to day use. Each step starts
    // from the state that the one before it left.
    void agreedPriceSurvivesReservationChanges()
    {
        FMasterDto reservation;
        // This reference stays valid when a reply is assigned to reservation, and then shows the
        // values of the reply. It must be read again after each assignment, not copied beforehand.
        auto &base = reservation.masterBase;
        base.sta = StaySta::RESERVED;
        base.rsvClass = StayClass::ORDINARY;
        RsvSrc block;
        block.rmtype = "SU";
        block.upRmtype = "SK"; // a better room at the same price
        block.ratecode = "RACK";
        block.rmnum = 1;
        block.negoRate = block.realRate = 388;
        // The dates are kept twice, in the reservation and in its block of rooms, and both get the
        // same values.
        base.arr = block.rsvArrDate = hotel->businessDate().addSecs(15 * 3600);
        base.dep = block.rsvDepDate = hotel->businessDate().addDays(3).addSecs(12 * 3600);
        reservation.rsvSrcList = {block};
        reservation = callAndWait(FMasterFacadeService::saveReserve, reservation, QString("F"));
        QCOMPARE(lastServerError, "");
        // nightlyPrices looks up the prices by this id, which the reservation itself doesn't carry
        // here, so it is copied from the block after each save.
        base.rsvSrcId = reservation.rsvSrcList[0].id;
        // The agreed 388 applies to the first night. The two later nights have the higher weekday
        // price of 427.
        QCOMPARE(nightlyPrices(base), "388 427 427");

        auto nights = callAndWait(FMasterFacadeService::listRsvRate, base.rsvSrcId, QString("SU"), QString("RACK"));
        QCOMPARE(nights.size(), 3);
        // Only two of the three nights get a new price. The third keeps 427, which shows below
        // that untouched nights aren't overwritten.
        nights[0].realRate = "310";
        nights[1].realRate = "320";
        callAndWait(FMasterFacadeService::updateRsvRateList, QVariant::fromValue(nights));
        reservation = *callAndWait(FMasterFacadeService::findByMasterId, base.id);
        // The price of the block follows the price of its first night.
        QCOMPARE(reservation.rsvSrcList[0].realRate, Money(310));
        // The stay becomes one night longer, which must keep the three existing prices and add a
        // fourth night at the regular 388.
        base.dep = reservation.rsvSrcList[0].rsvDepDate = base.dep.addDays(1);
        base.rsvSrcId = reservation.rsvSrcList[0].id;
        reservation = callAndWait(FMasterFacadeService::updateReserve, reservation, QString("F"));
        base.rsvSrcId = reservation.rsvSrcList[0].id;
        QCOMPARE(nightlyPrices(base), "310 320 427 388");

        ResrvListDto row;
        row.masterRsvSrcId = reservation.rsvSrcList[0].id.toString();
        row.rmno = findFreeRoom("SU");
        callAndWait(FMasterFacadeService::saveOrUpdateArrangedRooms, QList{row});
        QCOMPARE(lastServerError, "");
        // Arranging the room creates a stay of its own next to the reservation. It is the newest
        // record, so it has the highest id.
        const Num id = queryValue("select max(id) from master_base").toDouble();
        // The room is the only one of the reservation, so both have the same guest.
        auto reservedStay = *callAndWait(FMasterFacadeService::findByMasterId, id);
        reservedStay.masterGuest.name = "Cleo";
        callAndWait(FMasterFacadeService::updateMaster, reservedStay);
        QCOMPARE(callAndWait(FMasterFacadeService::findByMasterId, base.id)->masterGuest.name, "Cleo");
        // The message is left for the reservation. Check-in must hand it over to the stay, or it
        // would be missing where the guest's account is opened.
        const auto message = hotel->database.upsert("message_locator", {{"accnt", base.id.toDouble()}});
        callAndWait(FMasterFacadeService::checkIn, base.id, QStringList{id.toString()});
        QCOMPARE(queryValue("select accnt from message_locator where id = ?", {message}), id.toDouble());
        // The guest arrived some days ago.
        hotel->database.run("update master_base set arr = ? where id = ?", {base.arr, id.toDouble()});
        auto stay = *callAndWait(FMasterFacadeService::findByMasterId, id);
        QCOMPARE(nightlyPrices(stay.masterBase), "310 320 427 388");
        stay.masterBase.remark = "late";
        // One night less than before: the last price, 388, has to disappear and the other three
        // must remain.
        stay.masterBase.dep = stay.masterBase.dep.addDays(-1);
        stay = callAndWait(FMasterFacadeService::updateMaster, stay);
        QCOMPARE(lastServerError, "");
        QCOMPARE(nightlyPrices(stay.masterBase), "310 320 427");
        // The reservation follows the dates of its only room.
        const auto reservedUntil = [&] {
            // The value is read from the database at each call, because the reservation in memory
            // isn't updated when the stay changes.
            return queryValue("select dep from master_base where id = ?", {base.id.toDouble()}).toDateTime();
        };
        QCOMPARE(reservedUntil(), stay.masterBase.dep);
        QCOMPARE(nightlyPrices(base), "310 320 427");

        // Two audits charge the first two nights at the edited prices, 310 and 320.
        closeDay();
        closeDay();
        stay = *callAndWait(FMasterFacadeService::findByMasterId, id);
        QCOMPARE(describeNightCharges(stay), "1000 310, 1000 320");
        // After each audit the stay shows the price of the coming night, here the third one.
        QCOMPARE(stay.masterBase.realRate, Money(427));
        // A new price applies from the current night on. The two nights already charged keep 310
        // and 320, so only 427 becomes 350.
        stay.masterBase.realRate = 350;
        stay = callAndWait(FMasterFacadeService::updateMaster, stay);
        QCOMPARE(nightlyPrices(stay.masterBase), "310 320 350");
        // The price is changed together with a departure today. This is refused, because no night is left to which it
        // could apply.
        auto stayUntilToday = stay;
        stayUntilToday.masterBase.dep = hotel->businessDate().addSecs(12 * 3600);
        stayUntilToday.masterBase.realRate = 300;
        callAndWait(FMasterFacadeService::updateMaster, stayUntilToday);
        QVERIFY(!lastServerError.isEmpty());

        // Here stay is still the record from before the refused update, with a price of 350 and
        // the old departure. Unlike that update, the change to day use accepts a departure today,
        // and the reservation's departure must follow it once more.
        stay.masterBase.rsvClass = StayClass::DAY_USE;
        stay.masterBase.ratecode = "DAY";
        stay.masterBase.dep = hotel->businessDate().addSecs(20 * 3600);
        callAndWait(FMasterFacadeService::updateNormalToDayUse, stay);
        QCOMPARE(lastServerError, "");
        QCOMPARE(reservedUntil(), stay.masterBase.dep);
    }

    // A guest arrives a day earlier than reserved.
    void earlyArrivalNeedsRoomThatIsFreeToday()
    {
        // Takes a reservation from the hotel's initial data or an earlier test that already has a
        // room.
        const auto id = queryValue("select id from master_base where sta = 'R' and rmno <> '' limit 1").toDouble();
        // Books the stay from tomorrow at 14:00 to noon of the day after, in the room that the
        // given select returns, and then tries to check it in now. The dates are counted from the
        // computer's clock, not from the business day, which initTestCase has moved back.
        const auto checkInToRoom = [&](const char *room) {
            hotel->database.run("update master_base set arr = datetime(date('now', 'localtime'), '1 day', '14 hours'), "
                                "dep = datetime(date('now', 'localtime'), '2 days', '12 hours'), rmno = (" +
                                    QString(room) + ") where id = ?",
                                {id});
            callAndWait(FMasterFacadeService::checkIn, Num(), QStringList{Num(id).toString()});
        };
        // The guest in this room leaves tomorrow. It is therefore free on the reserved dates, but
        // not tonight, which is when the guest wants it.
        checkInToRoom(
            "select rmno from master_base where sta = 'I' and date(dep) = date('now', 'localtime', '1 day') limit 1");
        QVERIFY2(!lastServerError.isEmpty(), "an occupied room must be rejected");
        checkInToRoom(
            "select code from room_now where occ_sta = 'V' and room_sta = 'R' and code not in (select rmno from "
            "master_base where sta = 'R') limit 1");
        QCOMPARE(lastServerError, "");
        // A walk through the early check-in needs one priced night more than reserved: tonight and
        // tomorrow, so 2. Cancelling the check-in must remove tonight again and leave 1.
        const auto pricedNights = [&] {
            return queryValue("select count(*) from rsv_rate where rsv_src_id = ? and type = 'RMFEE'", {id}).toInt();
        };
        QCOMPARE(pricedNights(), 2);
        // The wrong guest was checked in. The right one is still expected tomorrow.
        const auto stay = callAndWait(FMasterFacadeService::cancelCheckIn, Num(id), true);
        QCOMPARE(lastServerError, "");
        QCOMPARE(stay.masterBase.arr, QDateTime(QDate::currentDate().addDays(1), QTime(14, 0)));
        QCOMPARE(pricedNights(), 1);
    }

    // The three guests are saved after the audit steps have run but before the date changes, so
    // those steps can't have charged them.
    void checkInDuringNightAuditIsCharged()
    {
        // One guest arrives before midnight and two after it, of whom one leaves in the morning and one stays for the
        // next night.
        QList<FMasterDto> stays;
        closeDay([&] {
            // Hours are counted from the start of the business day, so 25 means one o'clock in the
            // following night. With 1 night the guest leaves at noon of that same calendar day,
            // with 2 nights a day later.
            for (const auto &[hour, nights] : {std::pair(23, 1), {25, 1}, {25, 2}}) {
                auto guest = createStayRecord("ST", nights);
                guest.masterBase.arr = hotel->businessDate().addSecs(hour * 3600);
                stays << callAndWait(FMasterFacadeService::saveWalkIn, guest);
                QCOMPARE(lastServerError, "");
            }
            // The extra bed belongs to the guest who arrives after midnight and leaves in the
            // morning, and lasts from the business day until departure.
            hotel->database.run("insert into fixed_charge(accnt, ta_code, amount, begin_datetime, end_datetime) select "
                                "id, '1020', 100, biz_date, dep from master_base where id = ?",
                                {stays[1].masterBase.id.toDouble()});
        });
        // The guest of 23:00 owes the night that is just ending, although the audit steps were
        // already over.
        QVERIFY2(isChargedForOneNight(stays[0]), qPrintable(describeNightCharges(stays[0])));
        // A guest who leaves has paid for the night and its extra bed.
        callAndWait(AccountSubFacadeService::getChargeAndPay,
                    FolioOperationParameters{{stays[1].masterBase.id}}.toAccountDto());
        QCOMPARE(describeNightCharges(stays[1]).count(RoomCharge), 1);
        QCOMPARE(describeNightCharges(stays[1]).count(ExtraBed), 1);
        // This guest arrived after midnight and stays on, so nothing is due yet. The next audit
        // charges the first night.
        QCOMPARE(describeNightCharges(stays[2]), "");
        closeDay();
        QVERIFY2(isChargedForOneNight(stays[2]), qPrintable(describeNightCharges(stays[2])));
        // Looks through all accounts, not only those of this test: no account may have two
        // automatic room charges for one business day.
        QVERIFY(!queryValue(
                     "select 1 from account where create_user = 'AUDIT' and ta_code = '1000' group by accnt, biz_date "
                     "having count(*) > 1")
                     .toBool());
    }

    // A guest who arrives at half past one pays for both reserved nights. Guests who leave before the night audit, or
    // arrive after it, are charged when they leave.
    void checkInAfterMidnightPaysPreviousNight()
    {
        FMasterDto stay;
        // The half hour is added here, so 25 stands for 01:30 of the next day. The id is read when
        // the lambda is called, so stay must have been saved by then.
        const auto setArrivalHour = [&](int hours) {
            hotel->database.run("update master_base set arr = ? where id = ?",
                                {hotel->businessDate().addSecs(hours * 3600 + 1800), stay.masterBase.id.toDouble()});
        };
        closeDay([&] {
            // The stay is saved with an arrival at 15:00 and so reserves two nights, the first of
            // which is the current one. Only then is the arrival moved to 01:30. That is the
            // difference from a walk-in whose record is saved with an arrival after midnight,
            // which doesn't owe the ending night.
            stay = callAndWait(FMasterFacadeService::saveWalkIn, createStayRecord("SK", 2));
            setArrivalHour(25);
            // Loads the changed arrival before saving the stay again. Otherwise the update would
            // send the old arrival of 15:00.
            stay = *callAndWait(FMasterFacadeService::findByMasterId, stay.masterBase.id);
            stay = callAndWait(FMasterFacadeService::updateMaster, stay);
        });
        QVERIFY2(isChargedForOneNight(stay), qPrintable(describeNightCharges(stay)));
        closeDay();
        QCOMPARE(describeNightCharges(stay).count(RoomCharge), 2);

        // The first guest arrives at 15:00 and leaves before the audit. The second arrives at
        // 02:00, after the last audit, and leaves at noon of the same day.
        for (const auto &[hour, nights] : {std::pair(15, 1), {2, 0}}) {
            auto guest = createStayRecord("SK", nights);
            guest.masterBase.arr = hotel->businessDate().addSecs(hour * 3600);
            FMasterDto child = guest;
            // The second guest in the room has no price, so the room is paid by the main guest
            // alone.
            child.masterBase.realRate = 0;
            guest.masterLiveList = {child};
            stay = callAndWait(FMasterFacadeService::saveWalkIn, guest);
            // An extra bed is charged with the night. A bed that was posted manually doesn't replace the charge for the
            // night.
            const auto childId = stay.masterLiveList.value(0).masterBase.id.toDouble();
            // The bed is recorded for the second guest, but it must be part of the sum for the
            // main guest's departure.
            hotel->database.run("insert into fixed_charge(accnt_type, accnt, ta_code, amount, begin_datetime, "
                                "end_datetime) select 'MASTER', ?, '1020', 100, biz_date, biz_date from business_day",
                                {childId});
            hotel->database.run(
                "insert into account(accnt, biz_date, ta_code, arrange_code, charge) select ?, biz_date, "
                "'1020', '10', 50 from business_day",
                {stay.masterBase.id.toDouble()});
            // Room price plus 100 for the bed of the night plus 50 for the manual one: a room at
            // 388 gives 538. The part after the comma is what has been paid, which is nothing.
            const auto expectedSums = (stay.masterBase.realRate + Money(150)).toString() + ",0.00";
            // The second call must return the same sum, because asking for the balance posts the
            // missing charges only once.
            for (int i = 0; i < 2; ++i)
                QCOMPARE(callAndWait(AccountSubFacadeService::getChargeAndPay,
                                     FolioOperationParameters{{stay.masterBase.id}}.toAccountDto()),
                         expectedSums);
            closeDay();
            // The bed was charged at departure, so the audit that follows must not add it again.
            QCOMPARE(queryValue("select count(*) from account where accnt = ?", {childId}).toInt(), 1);
        }
    }

    // The nights that are charged for arrivals around the night audit. Last night costs 101, tonight 102.
    void checkInAroundNightAuditIsChargedCorrectly()
    {
        // The last case uses the current time as its arrival, so its expected result depends on
        // when the test runs.
        const int now = QTime::currentTime().msecsSinceStartOfDay() / 60000;
        const struct
        {
            int auditMinute, arrivalMinute; // times of the night audit and the arrival, in minutes from midnight
            int arrivalDayOffset, nights;   // the booked dates, in days from today
            // The room charges after asking for the balance, and those after the next day is
            // closed. An empty second value means that the guest has left and isn't followed any
            // further. In the first case the audit was at 23:00 and the guest came at 23:45, so
            // 101 is due at departure.
            QString chargesOfDeparting, chargesOfStaying;
        } cases[] = {
            {-60, -15, -1, 1, "101", ""},
            {-60, -15, -1, 2, "101", "101 102"},
            // These guests were marked as no-shows before they arrived.
            {60, 120, -1, 1, "101", ""},
            {60, 120, -1, 2, "101", "101 102"},
            {60, 11 * 60, -1, 2, "101", "101 102"},
            {60, 15 * 60, -1, 2, "", "102"},
            // These guests were charged by the night audit.
            {-60, -90, -1, 2, "101", "101 102"},
            {60, 30, -1, 2, "101", "101 102"},
            // Walk-ins. If the audit runs before midnight, the business day ends then.
            {60, 180, 0, 0, "99", ""},
            {60, 180, 0, 2, "102", "102"},
            {180, 90, 0, 2, "102", "102"},
            {-60, 24 * 60 - 1, 0, 1, "102", "102"},
            {-60, now, 0, 2, now > 6 * 60 ? "" : "102", "102"},
        };
        const auto day = queryValue("select biz_date from business_day");
        // The minutes and day offsets of the cases refer to today, so the business day has to be
        // today as well. The former day is put back at the end.
        hotel->database.run("update business_day set biz_date = date('now', 'localtime') || ' 00:00:00'");
        // Like describeNightCharges, but for one transaction code and with the amounts alone, such
        // as "101 102".
        const auto postedCharges = [&](const FMasterDto &stay, const char *code) {
            return queryValue(
                       "select group_concat(charge, ' ') from account where accnt = ? and ta_code = ? and create_user "
                       "= 'AUDIT'",
                       {stay.masterBase.id.toDouble(), code})
                .toString();
        };
        QList<std::pair<FMasterDto, QString>> chargesAfterDayClose;
        for (const auto &[auditMinute, arrivalMinute, arrivalDayOffset, nightCount, chargesOfDeparting,
                          chargesOfStaying] : cases) {
            // Only stays that are kept until the day is closed advance the room type, so that
            // these are spread over three types. Cancelled ones give their room back.
            auto guest = createStayRecord(QStringList{"ST", "SK", "DK"}[chargesAfterDayClose.size() % 3],
                                          arrivalDayOffset + nightCount);
            guest.masterBase.arr = hotel->businessDate().addDays(arrivalDayOffset).addSecs(15 * 3600);
            // Differs from the prices of both nights. A charge of 99 therefore shows that the
            // price of the stay was used, as for the walk-in who leaves without a reserved night.
            guest.masterBase.realRate = 99;
            guest.masterBase.agentId = 3;
            const auto stay = callAndWait(FMasterFacadeService::saveWalkIn, guest);
            QCOMPARE(lastServerError, "");
            const QVariantList id{stay.masterBase.id.toDouble()};
            // True if the guest was there before the audit and had booked last night. An audit at
            // -60 and an arrival at -90 with day offset -1 qualify; an arrival at 90 before an
            // audit at 180 doesn't, as the booking begins today.
            const bool isCharged = arrivalMinute < auditMinute && arrivalDayOffset < 0;
            // All audit steps get the same start time, which replaces that of the previous case.
            // With -60 it is 23:00 of the evening before.
            hotel->database.run(
                "update audit_process set start_time = (select datetime(biz_date, ? || ' minutes') from business_day)",
                {auditMinute});
            hotel->database.run("update master_base set arr = (select datetime(biz_date, ? || ' minutes') from "
                                "business_day) where id = ?",
                                {arrivalMinute, id[0]});
            // Gives each night a price that identifies it: last night 101, tonight 102, tomorrow
            // 103.
            hotel->database.run(
                "update rsv_rate set real_rate = 102 + julianday(date(rsv_date)) - julianday(date('now', "
                "'localtime')) where rsv_src_id = ?",
                id);
            // An extra bed is charged for each night. The room charge of another guest was transferred to this stay. It
            // doesn't replace a charge for this stay's own nights.
            hotel->database.run(
                "insert into fixed_charge(accnt, ta_code, amount, begin_datetime, end_datetime, "
                "charged_on) select id, '1020', 1, ?2, dep, iif(?3, datetime(biz_date, '-1 day'), null) "
                "from master_base where id = ?1",
                id + QVariantList{guest.masterBase.arr, isCharged});
            // The transferred charge of 300 is added in every case. The room and bed charges of
            // AUDIT are added only if isCharged, with the date of last night, as if the audit had
            // posted them.
            hotel->database.run(
                "insert into account(accnt, biz_date, ta_code, arrange_code, charge, trans_flag, "
                "create_user) select ?1, datetime(biz_date, iif(?2, '-1 day', '0 days')), column1, '10', "
                "column2, column3, column4 from business_day, (values ('1000', 300, 'FM', 'LIN'), "
                "('1000', 101, null, 'AUDIT'), ('1020', 1, null, 'AUDIT')) where ?2 or column4 = 'LIN'",
                id + QVariantList{isCharged});
            // The balance is requested twice to show that no night is posted a second time.
            for (int i = 0; i < 2; ++i)
                callAndWait(AccountSubFacadeService::getChargeAndPay,
                            FolioOperationParameters{{stay.masterBase.id}}.toAccountDto());
            // Both sides of the comparison begin with the data of the case, so a failure names it,
            // such as "180 0 2: 102".
            const auto testCase = QStringLiteral("%1 %2 %3").arg(arrivalMinute).arg(arrivalDayOffset).arg(nightCount);
            QCOMPARE(testCase + ": " + postedCharges(stay, RoomCharge), testCase + ": " + chargesOfDeparting);
            // One amount stands for one night, so "101" gives 1. Skipping empty parts makes an
            // empty text give 0 instead of 1.
            const auto nights = chargesOfDeparting.split(' ', Qt::SkipEmptyParts).size();
            // Each bed costs 1, so counting that digit counts the beds.
            QCOMPARE(postedCharges(stay, ExtraBed).count('1'), nights);
            // Commission is recorded when the service posts a night. A night that was inserted
            // above with SQL has no such record, so it is subtracted: 1 night with isCharged gives
            // 0.
            QCOMPARE(queryValue("select count(*) from cms_list where accnt = ?", id).toInt(), nights - isCharged);
            // A guest who leaves has to be gone before the day is closed, or the audit would
            // charge another night.
            if (chargesOfStaying.isEmpty())
                cancelStay(stay);
            else
                chargesAfterDayClose.append({stay, chargesOfStaying});
        }
        // One audit serves all remaining cases. Their charges must now include tonight's 102,
        // after the 101 of those who also owed last night.
        closeDay();
        for (const auto &[stay, nights] : chargesAfterDayClose) {
            QCOMPARE(postedCharges(stay, RoomCharge), nights);
            QCOMPARE(postedCharges(stay, ExtraBed).count('1'), nights.split(' ').size());
            cancelStay(stay);
        }
        hotel->database.run("update business_day set biz_date = ?", {day});
    }

    // If the receptionist has posted tonight's room charge, a guest who leaves at night isn't charged again. Another
    // room charge, posted for an earlier night, doesn't replace tonight's.
    void postedRoomChargeReplacesOnlyItsNight()
    {
        // closeDay has emptied open_cashier, so the cashier is added again before charges are
        // posted by hand. An existing entry is left as it is.
        hotel->database.run("insert or ignore into open_cashier values ('LIN', '1')");
        for (const bool isForTonight : {true, false}) {
            const auto stay = callAndWait(FMasterFacadeService::saveWalkIn, createStayRecord("SK", 2));
            const auto id = stay.masterBase.id;
            AccountDto roomCharge;
            roomCharge.fixedCharge.emplace();
            // In this request, taCode holds the word "accnt" and arrangeCode the id of the stay,
            // not a transaction code and its group.
            roomCharge.fixedCharge->taCode = "accnt";
            roomCharge.fixedCharge->arrangeCode = id.toString();
            roomCharge.fixedCharge->amount = 1;
            Account missingCharge;
            missingCharge.accnt = id;
            missingCharge.taCode = RoomCharge;
            missingCharge.charge = 300;
            if (isForTonight)
                QCOMPARE(callAndWait(FAccountSubFacadeService::addRoomCharge, roomCharge), "SUCCESS");
            else
                QVERIFY2(callAndWait(AccountFacadeService::saveAccount, missingCharge) > 0,
                         qPrintable(lastServerError));
            callAndWait(AccountSubFacadeService::getChargeAndPay, FolioOperationParameters{{id}}.toAccountDto());
            // The manual charge isn't counted, as it wasn't created by AUDIT. So 0 means that it
            // replaced the automatic charge, and 1 that tonight was charged in addition.
            QCOMPARE(describeNightCharges(stay).count(RoomCharge), isForTonight ? 0 : 1);
            cancelStay(stay);
        }
    }

    // When the main guest of a shared room is removed, the second guest takes over the nightly
    // prices and the extra bed.
    void remainingGuestKeepsAgreedPrice()
    {
        auto guest = createStayRecord("SK", 3);
        FMasterDto sharer = guest;
        guest.masterLiveList = {sharer};
        const auto stay = callAndWait(FMasterFacadeService::saveWalkIn, guest);
        // The price of 111 differs from the price list, so a recalculated night would be noticed.
        // The prices of a walk-in are stored under the id of the main guest.
        hotel->database.run("update rsv_rate set real_rate = 111 where rsv_src_id = ?",
                            {stay.masterBase.id.toDouble()});
        hotel->database.run(
            "insert into fixed_charge(accnt_type, accnt, ta_code, amount, begin_datetime, end_datetime) "
            "select 'MASTER', ?, '1020', 100, biz_date, datetime(biz_date, '+9 days') from business_day",
            {stay.masterBase.id.toDouble()});
        // Returns the stay of the guest who remains, which has to be used from here on.
        const auto remainingStay = callAndWait(FMasterFacadeService::deleteMaster, stay.masterBase.id);
        QCOMPARE(lastServerError, "");
        QCOMPARE(nightlyPrices(remainingStay.masterBase), "111 111 111");
        closeDay();
        QCOMPARE(describeNightCharges(remainingStay), "1000 111, 1020 100");
        cancelStay(remainingStay);
    }

    // While the main guest is checked out, the nights and their prices belong to the second guest, who hasn't arrived
    // yet.
    void undoneCheckOutKeepsAgreedPrice()
    {
        // The second record is copied from the first before either is changed. It then becomes a
        // reservation that begins two days later.
        auto guest = createStayRecord("SK", 3), other = guest;
        other.masterBase.sta = StaySta::RESERVED;
        other.masterBase.arr = guest.masterBase.arr.addDays(2);
        guest.masterLiveList = {other};
        const auto stay = callAndWait(FMasterFacadeService::saveWalkIn, guest);
        const auto id = stay.masterBase.id;
        // The first night costs 99 and the others 111, so the check below also notices prices that
        // were shifted to another night.
        hotel->database.run(
            "update rsv_rate set real_rate = iif(rsv_date = (select biz_date from business_day), 99, 111) "
            "where rsv_src_id = ?",
            {id.toDouble()});
        closeDay();
        // Checks the main guest out after the first paid night. The prices move to the second
        // guest and must return when the check-out is undone.
        callAndWait(AccountSubFacadeService::addRoomChargeAndsuspend, FolioOperationParameters{{id}}.toAccountDto());
        const auto reopenedStay = callAndWait(FMasterFacadeService::reCheckin, id);
        QCOMPARE(lastServerError, "");
        QCOMPARE(nightlyPrices(reopenedStay.masterBase), "99 111 111");
        cancelStay(reopenedStay);
    }

    // Two guests share a room for two nights at 400 each. The main guest leaves after the first night.
    void commissionIsCalculatedByRule()
    {
        using namespace CommissionRule;
        // At 400 a night, 10 percent gives 40 for each night, and a base price of 380 leaves 20. A
        // rule that counts stays gives its 30 only once for two nights. A rule that is valid from
        // day -9 to 0 covers only the first night, one from day 1 to 9 only the second.
        const struct
        {
            QLatin1String inhseMode, rmrateMode;
            double rate;
            // A halted rule, marked with "T", gives no commission at all.
            const char *isHalt, *expectedAmounts;
            int firstDay = 0, lastDay = 1; // first and last day of the rule, relative to today
        } rules[] = {{CountNights, PercentageOfRoomPrice, 0.1, "F", "40 40"},
                     {CountNights, FixedAmount, 30, "F", "30 30"},
                     {CountNights, AboveBasePrice, 380, "F", "20 20"},
                     {CountStays, FixedAmount, 30, "F", "30"},
                     {CountNights, FixedAmount, 30, "T", ""},
                     {CountNights, FixedAmount, 30, "F", "30", -9, 0},
                     {CountNights, FixedAmount, 30, "F", "30", 1, 9}};
        // Read before the day is closed, so that day 0 of the rules is the first night of the
        // stays.
        const auto day = hotel->database.queryValue("select biz_date from business_day").toDateTime();
        QList<FMasterDto> stays;
        for (const auto &[inhseMode, rmrateMode, rate, isHalt, expectedAmounts, firstDay, lastDay] : rules) {
            auto guest = createStayRecord(QStringList{"ST", "SK", "DK"}[stays.size() % 3], 3);
            auto &base = guest.masterBase;
            // Each rule gets its own code, from RULE0 on, so the stays don't affect one another.
            base.cmscode = QStringLiteral("RULE%1").arg(stays.size());
            base.agentId = 3;
            hotel->database.run("insert into code_cms_detail(cmscode, rmtype, inhse_mode, rmrate_mode, rate, is_halt) "
                                "values (?, ?, ?, ?, ?, ?)",
                                {base.cmscode, base.rmtype, inhseMode, rmrateMode, rate, isHalt});
            hotel->database.run("insert into code_cms(code, date_begin, date_end) values (?, ?, ?)",
                                {base.cmscode, day.addDays(firstDay), day.addDays(lastDay)});
            // Copied after the commission code and the agent are set, so the second guest has them
            // too. Without them the second night would bring no commission.
            const auto sharer = guest;
            guest.masterLiveList = {sharer};
            stays << callAndWait(FMasterFacadeService::saveWalkIn, guest);
            QCOMPARE(lastServerError, "");
            hotel->database.run("update rsv_rate set real_rate = 400 where rsv_src_id = ?",
                                {stays.last().masterBase.id.toDouble()});
        }
        closeDay();
        // The main guests leave after the first night. The loop replaces each stay with that of
        // the remaining guest, whose id is needed for the query below.
        for (auto &stay : stays)
            stay = callAndWait(FMasterFacadeService::deleteMaster, stay.masterBase.id);
        closeDay();
        for (int i = 0; i < stays.size(); ++i) {
            // The join over master_id also finds the commission of the guest who has left, so the
            // first night is included in the result.
            QCOMPARE(
                queryValue(
                    "select group_concat(c.amount, ' ') from cms_list c join master_base m on m.id = c.accnt where "
                    "m.master_id = ?",
                    {stays[i].masterBase.id.toDouble()})
                    .toString(),
                rules[i].expectedAmounts);
            cancelStay(stays[i]);
        }
    }

    // The first four hours have one price, each further hour another. Hours that were charged at the desk aren't
    // charged again by the night audit.
    void hourlyStayIsCharged()
    {
        auto guest = createStayRecord("DK", 0);
        guest.masterBase.rsvClass = StayClass::DAY_USE;
        guest.masterBase.ratecode = "DAY";
        guest.masterBase.realRate = guest.masterBase.negoRate = 171;
        const auto stay = callAndWait(FMasterFacadeService::saveWalkIn, guest);
        // Pretends that the guest arrived the given number of minutes ago and asks for the
        // balance. The charges of earlier calls stay, so the sum grows with each call.
        const auto sumsAfter = [&](int minutes) {
            hotel->database.run("update master_base set arr = datetime('now', 'localtime', ?) where id = ?",
                                {QString::number(-minutes) + " minutes", stay.masterBase.id.toDouble()});
            return callAndWait(AccountSubFacadeService::getChargeAndPay,
                               FolioOperationParameters{{stay.masterBase.id}}.toAccountDto());
        };
        QCOMPARE(sumsAfter(10), "171.00,0.00");
        // Ten minutes beyond the four hours cost nothing yet, but twenty minutes cost a further
        // hour at 34. At 400 minutes, three hours have been started beyond the first four: 171 + 3
        // * 34 = 273.
        QCOMPARE(sumsAfter(250), "171.00,0.00");
        QCOMPARE(sumsAfter(260), "205.00,0.00");
        QCOMPARE(sumsAfter(400), "273.00,0.00");
        closeDay();
        // Each call posted only the difference to what was already charged: 171, then 34, then 68
        // for two hours. The audit added nothing.
        QCOMPARE(describeNightCharges(stay), "1030 171, 1030 34, 1030 68");

        // After a paid night, the stay is changed to day use: only the hours after that night are charged.
        auto overnightStay = callAndWait(FMasterFacadeService::saveWalkIn, createStayRecord("SK", 3));
        closeDay();
        // The audit has changed the stored stay, so it is loaded again before it is edited.
        overnightStay = *callAndWait(FMasterFacadeService::findByMasterId, overnightStay.masterBase.id);
        overnightStay.masterBase.rsvClass = StayClass::DAY_USE;
        overnightStay.masterBase.ratecode = "DAY";
        overnightStay.masterBase.realRate = 136;
        overnightStay.masterBase.dep = hotel->businessDate().addSecs(20 * 3600);
        callAndWait(FMasterFacadeService::updateNormalToDayUse, overnightStay);
        // Sets the end of the night to noon, one hour ago, independent of the current time.
        hotel->database.run(
            "update account set biz_date = datetime('now', 'localtime', '-37 hours') where accnt = ? and ta_code = "
            "'1000'",
            {overnightStay.masterBase.id.toDouble()});
        // The night counts until noon of the day after its date, 36 hours later. With a date 37
        // hours ago one hour remains, which falls within the first four hours and costs 136.
        callAndWait(AccountSubFacadeService::getChargeAndPay,
                    FolioOperationParameters{{overnightStay.masterBase.id}}.toAccountDto());
        // The account also holds the charge of the paid night, so only the last entry is compared.
        QVERIFY2(describeNightCharges(overnightStay).endsWith("1030 136"),
                 qPrintable(describeNightCharges(overnightStay)));
    }

    // A night that was exchanged for points can't be exchanged again, and the audit must not
    // charge it.
    void aNightIsPaidWithPointsOnce()
    {
        const auto member = queryValue("select inner_card_no from member_card where sta = 'I' and card_no = 'V80001'");
        auto guest = createStayRecord("ST", 2);
        guest.masterBase.innerCardId = member.toDouble();
        const auto stay = callAndWait(FMasterFacadeService::saveWalkIn, guest);
        QCOMPARE(lastServerError, "");
        // Gives the member a large balance of points, so that the second exchange is refused
        // because of the night and not for a lack of points.
        hotel->database.run("insert into card_point(card_no, produce, apply) values (?, 1000000, 0)", {member});
        callAndWait(FMasterFacadeService::exchangeNightsPoint, stay.masterBase.id);
        QCOMPARE(lastServerError, "");
        callAndWait(FMasterFacadeService::exchangeNightsPoint, stay.masterBase.id);
        QVERIFY(!lastServerError.isEmpty());
        closeDay();
        QCOMPARE(describeNightCharges(stay), "");
    }
};

// Runs the tests with an event loop but without a graphical interface. The moc file is included
// below because the class with Q_OBJECT is defined in this source file and not in a header.
QTEST_GUILESS_MAIN(NightChargesTest)
#include "night_charges.moc"
