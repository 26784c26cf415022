/*
 * Checks the night audit against a practice hotel: closing the business day, recovering from lost
 * replies, rebuilding reports and exporting vouchers. Most tests settle the hotel, start DayClose,
 * wait for its finished signal or its state, and then compare the database. DayClose and the
 * business date are shared by the whole class, and one hotel serves all tests. The tests run in
 * the order of declaration, and several rely on nights that earlier ones have closed, so moving or
 * running one alone can change its result.
 */
#include "hotel_fixture.h"

#include "base/date_utils.h"
#include "hotel/audit/audit_service.h"
#include "hotel/audit/business_day.h"
#include "hotel/audit/day_close.h"
#include "hotel/audit/report_rebuild.h"
#include "hotel/calls/pending_request.h"
#include "hotel/folio/vouchers.h"
#include "local/options.h"

#include <QSignalSpy>
#include <QTemporaryDir>

class NightAuditTest : public QObject
{
    Q_OBJECT

    QTemporaryDir temporaryFolder;
    // Declared after the folder, so that it is destroyed before the folder is removed.
    std::unique_ptr<PracticeHotel> hotel;

    QVariant queryValue(const char *sql) { return hotel->database.queryValue(sql); }
    // Settles all arrivals and departures, and closes all shifts.
    void settleStaysAndShifts()
    {
        // On a business date of 10 May, a reservation for 10 May or earlier gets 'N', while one
        // for 11 May stays 'R'. Departures move three days at each call, which outpaces the single
        // day that a close adds to the business date, so repeated calls keep the guests in the
        // house.
        hotel->database.runAll(
            "update master_base set sta = 'N' where sta = 'R' and date(arr) <= (select date(biz_date) "
            "from business_day); update master_base set dep = datetime(dep, '+3 days') where sta = 'I';"
            "delete from open_cashier");
    }
    int countDuplicateCharges()
    {
        // Counts the nights that were charged more than once, not the surplus charges: a night
        // charged three times counts as one.
        return queryValue(
                   "select count(*) from (select 1 from account where ta_code = '1000' and create_user = 'AUDIT' "
                   "group by accnt, biz_date having count(*) > 1)")
            .toInt();
    }

private Q_SLOTS:
    void initTestCase()
    {
        QVERIFY(hotel = startHotelAndLogIn(temporaryFolder.path()));
        // A stalled reply must be given up well within the five seconds that the QTRY macros wait
        // by default.
        DayClose::replyTimeout = std::chrono::seconds(1);
        // The tests close several nights, so the guests must have arrived long ago.
        hotel->database.runAll("update business_day set biz_date = datetime(biz_date, '-20 days');"
                               "update master_base set arr = datetime(arr, '-30 days') where sta = 'I'");
        // The statements above change only the database, so the program's own date has to follow.
        // Someone who arrived on the original business date has now arrived ten days before the
        // new one: 30 days back against 20.
        BusinessDay::setBusinessDate(hotel->businessDate());
    }

    void unsettledStepBlocksLaterSteps_data()
    {
        QTest::addColumn<int>("stepIndex");
        QTest::addColumn<QString>("blockingStep");
        QTest::newRow("the first step") << 0 << "";
        QTest::newRow("after an unsettled step") << 1 << "arrivals";
        // Index 4 is one past the last of the four steps, so all of them are examined. The result
        // must be the first unsettled step, not "shifts".
        QTest::newRow("after two unsettled steps") << 4 << "arrivals";
    }
    void unsettledStepBlocksLaterSteps()
    {
        QFETCH(int, stepIndex);
        QFETCH(QString, blockingStep);
        QList<AuditStep> steps(4);
        steps[0].winName = "arrivals";
        steps[2].winName = "shifts";
        for (auto &step : steps)
            step.countNum = 1;
        // All four steps have something open, but only these two must be at zero. Steps 1 and 3
        // therefore never block.
        steps[0].isMustZero = steps[2].isMustZero = "T";
        const auto foundStep = ::firstBlockingStep(steps, stepIndex);
        QCOMPARE(foundStep ? foundStep->winName : QString(), blockingStep);
        steps[0].isMustZero = "F";
        // Only steps before the given index count. Step 0 no longer has to be zero and step 1
        // never had to, and step 2 doesn't block itself.
        QVERIFY(!::firstBlockingStep(steps, 2));
    }

    // Has to run before any test that closes a day, because it expects no charges by AUDIT at all.
    void unsettledDayCannotBeClosed()
    {
        const auto day = queryValue("select biz_date from business_day");
        auto *dayClose = DayClose::instance();
        dayClose->startClosingDay(hotel->businessDate());
        QTRY_COMPARE(dayClose->state(), DayClose::Stopped);
        QVERIFY(!dayClose->errorText().isEmpty());
        QCOMPARE(queryValue("select biz_date from business_day"), day);
        QCOMPARE(queryValue("select count(*) from account where create_user = 'AUDIT'").toInt(), 0);
        // The message disappears when a colleague has closed the day.
        BusinessDay::setBusinessDate(hotel->businessDate().addDays(1));
        QCOMPARE(dayClose->errorText(), "");
        // Only the program's date was moved, not the hotel's, so it is set back for the next
        // tests.
        BusinessDay::setBusinessDate(hotel->businessDate());
    }

    // Two calls with four kinds of failure give eight rows. Each row closes one more night,
    // starting from the date that the previous row left.
    void lostReplyClosesDayOnce_data()
    {
        QTest::addColumn<QString>("call");
        QTest::addColumn<QString>("kind");
        for (const auto *call : {"updateAuditProcess", "updateBizDate"})
            for (const auto *kind : {"cut", "fail", "garbage", "stall"})
                QTest::addRow("%s: %s", call, kind) << call << kind;
    }
    void lostReplyClosesDayOnce()
    {
        QFETCH(QString, call);
        QFETCH(QString, kind);
        settleStaysAndShifts();
        const auto day = queryValue("select biz_date from business_day").toDateTime();
        auto *dayClose = DayClose::instance();
        QSignalSpy finished(dayClose, &DayClose::finished);
        // Must be set before the audit starts, so that the audit's own call is the one that fails.
        failNextCall(*hotel, call, kind);
        dayClose->startClosingDay(hotel->businessDate());
        // If the server reported an error, the audit stops until the user continues it.
        QTRY_VERIFY(!finished.isEmpty() || dayClose->state() == DayClose::Stopped);
        if (finished.isEmpty())
            dayClose->startClosingDay(hotel->businessDate());
        QTRY_COMPARE(finished.size(), 1);
        // Exactly one day further. If continuing the audit closed a second day, the date would be
        // two days ahead.
        QCOMPARE(queryValue("select biz_date from business_day").toDateTime(), day.addDays(1));
        QCOMPARE(countDuplicateCharges(), 0);
        // The close has already moved the business date, so the charges of the closed night lie
        // one day before it. There must be one for each occupied room: with duplicates excluded
        // above, this finds missing charges.
        QCOMPARE(
            queryValue(
                "select count(*) from account, business_day b where create_user = 'AUDIT' and ta_code = '1000' and "
                "account.biz_date = datetime(b.biz_date, '-1 day')"),
            queryValue("select count(*) from room_now where occ_sta = 'O'"));
        // On the bill, a night has the date on which it began.
        QCOMPARE(
            queryValue("select count(*) from account where create_user = 'AUDIT' and date(gen_date) <> date(biz_date)"),
            0);
    }

    // The day is closed a day late. A guest who has arrived since doesn't pay for the night before.
    void lateDayCloseDoesNotChargeLaterArrival()
    {
        settleStaysAndShifts();
        // Picks a guest whom an earlier close has charged, so this test needs one to have run.
        const auto guest = queryValue("select accnt from account where create_user = 'AUDIT' and ta_code = '1000'");
        // Kept so that the arrival can be put back below. Otherwise the guest would have a changed
        // arrival in the later tests.
        const auto arrival = hotel->database.queryValue("select arr from master_base where id = ?", {guest});
        const auto day = hotel->businessDate();
        hotel->database.run("update master_base set arr = ? where id = ?",
                            {day.addSecs((24 + 20) * 3600), guest}); // 20:00 on the next day
        auto *dayClose = DayClose::instance();
        QSignalSpy finished(dayClose, &DayClose::finished);
        dayClose->startClosingDay(hotel->businessDate());
        QTRY_COMPARE(finished.size(), 1);
        hotel->database.run("update master_base set arr = ? where id = ?", {arrival, guest});
        // The day was read before the close, so it is the night that was closed. Without a
        // matching row the query gives a null value, which toBool() turns into false.
        QVERIFY(!hotel->database
                     .queryValue(
                         "select 1 from account where create_user = 'AUDIT' and accnt = ? and date(biz_date) = date(?)",
                         {guest, day})
                     .toBool());
    }

    // A colleague closes the day while the program asks this user for confirmation.
    void onlyConfirmedBusinessDateIsClosed()
    {
        // Everything is settled, so an open step can't be the reason why the day stays open.
        settleStaysAndShifts();
        const auto day = hotel->businessDate();
        auto *dayClose = DayClose::instance();
        QSignalSpy finished(dayClose, &DayClose::finished);
        // The confirmed date is already one day behind the hotel's, as it would be after a
        // colleague's close. The audit must still report that it has finished, but leave the
        // current day alone.
        dayClose->startClosingDay(day.addDays(-1));
        QTRY_COMPARE(finished.size(), 1);
        QCOMPARE(hotel->businessDate(), day);
    }

    // The business date changes between a query for it and the reply, which still contains the old date.
    void lateReplyDoesNotResetBusinessDate()
    {
        const auto day = hotel->businessDate(), next = day.addDays(1);
        BusinessDay::setBusinessDate(day);
        // The order matters: the query goes out while the old date is valid, and the date changes
        // before its reply can be handled.
        BusinessDay::fetchBusinessDate();
        BusinessDay::setBusinessDate(next);
        // Waiting for a second query lets the event loop handle replies, and shows that the server
        // still answers with the old date.
        QCOMPARE(callAndWait(SysOptionFacadeService::findBizDate), day);
        QCOMPARE(DateUtils::bizDate.value(), next);
        BusinessDay::setBusinessDate(day);
    }

    // The program ended before it could send a request of the audit. An hour later the user is told so, and the next
    // attempt sends the request.
    void undeliveredRequestIsReportedAndResent()
    {
        settleStaysAndShifts();
        PendingRequest request;
        request.subject = "night_audit 1";
        request.key = hotel->businessDate().toString("yyyy-MM-dd");
        request.text = "Mark no-shows";
        // Both times lie an hour back, so the request has already expired when the audit finds it.
        request.sentAt = request.until = QDateTime::currentDateTime().addSecs(-3600);
        request.program = QCoreApplication::applicationPid();
        request.save();
        auto *dayClose = DayClose::instance();
        dayClose->startClosingDay(hotel->businessDate());
        QTRY_COMPARE(dayClose->state(), DayClose::Stopped);
        QVERIFY(dayClose->errorText().contains("Mark no-shows"));
        // The first attempt may only report the request. No step of the audit may have been
        // carried out by then.
        QCOMPARE(queryValue("select count(*) from audit_process where is_done = 'T' and exec_type = 'A'").toInt(), 0);
        dayClose->startClosingDay(hotel->businessDate());
        // The state was Stopped before this attempt, so reaching Idle shows that the audit has
        // moved on.
        QTRY_COMPARE(dayClose->state(), DayClose::Idle);
    }

    void secondWorkstationCannotStartAudit()
    {
        settleStaysAndShifts();
        // Stops the audit halfway, so that it is still under way when the other workstation asks
        // for the steps.
        failNextCall(*hotel, "updateBizDate", "fail");
        auto *dayClose = DayClose::instance();
        dayClose->startClosingDay(hotel->businessDate());
        QTRY_COMPARE(dayClose->state(), DayClose::Stopped);
        AuditResultDto resultOfOtherWorkstation;
        FAuditFacadeService::findAuditStepsForAudit(
            "FO99", {this, [&](const AuditResultDto &result) { resultOfOtherWorkstation = result; }});
        QTRY_COMPARE(resultOfOtherWorkstation.flag, AuditResultDto::OTHER);
        QVERIFY(resultOfOtherWorkstation.message.contains("LIN"));
        // Finishes the interrupted audit, so that the next tests don't start with a half-closed
        // day.
        dayClose->startClosingDay(hotel->businessDate());
        QTRY_COMPARE(dayClose->state(), DayClose::Idle);
    }

    // The reports are created one after the other. If the server asks to wait, the program retries by itself.
    void auditReportsAreCreatedInSequence()
    {
        ReportRebuild rebuild;
        QSignalSpy finished(&rebuild, &ReportRebuild::finishedWithResult);
        failNextCall(*hotel, "updateReportAuditProcess", "wait");
        // Stays at -1 if the countdown never shows two seconds, so the comparison with 0 also
        // proves that the program did wait.
        int percentWhileWaiting = -1;
        connect(&rebuild, &ReportRebuild::progressChanged, this, [&] {
            if (rebuild.secondsUntilRetry() == 2)
                percentWhileWaiting = rebuild.progressPercent();
        });
        rebuild.start();
        QTRY_COMPARE(finished.size(), 1);
        QCOMPARE(percentWhileWaiting, 0);
        QCOMPARE(finished[0][0].value<ReportRebuild::Result>(), ReportRebuild::Completed);
        QCOMPARE(rebuild.progressPercent(), 100);
        QVERIFY(rebuild.processes()[0].startTime.isValid());
        // The reports belong to the last closed day, which is one day before the current business
        // date.
        QVERIFY(
            queryValue("select day from rep_jour_history_custom h, business_day b where code = 'ROOM' and h.biz_date = "
                       "datetime(b.biz_date, '-1 day')")
                .toDouble() > 0);
        // The reports exist now, so a second run must end with its own result instead of creating
        // them again.
        rebuild.start();
        QTRY_COMPARE(finished.size(), 2);
        QCOMPARE(finished[1][0].value<ReportRebuild::Result>(), ReportRebuild::NothingToRebuild);
    }
    void vouchersAreExported()
    {
        const auto day = hotel->businessDate().addDays(-1);
        // Prepares two things that the export has to convert: a tab inside the remark, and an
        // amount with three decimals.
        hotel->database.run(
            "update bursar_out_history set remark = 'a' || char(9) || 'b', amount = iif(dc = '借', 12.345, "
            "0) where bs_code = 'REV' and date(biz_date) = date(?)",
            {day});
        QVariantList entries;
        // The searched period is a single day, but its start has a later time than its end. The search ignores these
        // times.
        Vouchers::fetchVoucherEntries(QVariantMap{{"code", "REV"}, {"bsNo", "2"}}, day.addSecs(3600 * 15), day,
                                      {this, [&](const QVariantList &found) { entries = found; }});
        QTRY_COMPARE(entries.size(), 1);
        // The tab in the remark becomes a space, since it would otherwise start a new column. The
        // amount 12.345 becomes 12.35, and zero is written as 0.00. Each line, including the last,
        // ends with \r\n.
        QCOMPARE(Vouchers::toTabSeparatedText(entries), "date\tcode\tvno\tvkind\tvremark\tvcode\tjie\tdai\r\n" +
                                                            day.toString("yyyy-MM-dd") +
                                                            "\tREV\t2\t资产\ta b\t1131\t12.35\t0.00\r\n");
    }
    void durationIsFormatted()
    {
        QCOMPARE(ReportRebuild::formatDuration(600), "00:10:00");
        // The argument is in seconds: 3661 = 3600 + 60 + 1, with each part padded to two digits.
        QCOMPARE(ReportRebuild::formatDuration(3661), "01:01:01");
    }
};

QTEST_GUILESS_MAIN(NightAuditTest)
#include "night_audit.moc"
