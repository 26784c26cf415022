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

    QTemporaryDir folder;
    std::unique_ptr<PracticeHotel> hotel;

    QVariant cell(const char *sql) { return hotel->store.cell(sql); }
    // Settles all arrivals and departures, and closes all shifts.
    void settleDay()
    {
        hotel->store.runAll("update master_base set sta = 'N' where sta = 'R' and date(arr) <= (select date(biz_date) "
                            "from business_day); update master_base set dep = datetime(dep, '+3 days') where sta = 'I';"
                            "delete from open_cashier");
    }
    int chargedTwice()
    {
        return cell("select count(*) from (select 1 from account where ta_code = '1000' and create_user = 'AUDIT' "
                    "group by accnt, biz_date having count(*) > 1)")
            .toInt();
    }

private Q_SLOTS:
    void initTestCase()
    {
        QVERIFY(hotel = startHotelAndLogIn(folder.path()));
        DayClose::replyTimeout = std::chrono::seconds(1);
        // The tests close several nights, so the guests must have arrived long ago.
        hotel->store.runAll("update business_day set biz_date = datetime(biz_date, '-20 days');"
                            "update master_base set arr = datetime(arr, '-30 days') where sta = 'I'");
        BusinessDay::setCurrent(hotel->businessDate());
    }

    void stepIsBlockedByUnsettledStep_data()
    {
        QTest::addColumn<int>("place");
        QTest::addColumn<QString>("by");
        QTest::newRow("nothing before") << 0 << "";
        QTest::newRow("a step that must be settled") << 1 << "arrivals";
        QTest::newRow("the first of two") << 4 << "arrivals";
    }
    void stepIsBlockedByUnsettledStep()
    {
        QFETCH(int, place);
        QFETCH(QString, by);
        QList<AuditStep> steps(4);
        steps[0].winName = "arrivals";
        steps[2].winName = "shifts";
        for (auto &step : steps)
            step.countNum = 1;
        steps[0].isMustZero = steps[2].isMustZero = "T";
        const auto held = ::firstBlockingStep(steps, place);
        QCOMPARE(held ? held->winName : QString(), by);
        steps[0].isMustZero = "F";
        QVERIFY(!::firstBlockingStep(steps, 2));
    }

    void unsettledDayCannotBeClosed()
    {
        const auto day = cell("select biz_date from business_day");
        auto *close = DayClose::instance();
        close->run(hotel->businessDate());
        QTRY_COMPARE(close->state(), DayClose::Stopped);
        QVERIFY(!close->reason().isEmpty());
        QCOMPARE(cell("select biz_date from business_day"), day);
        QCOMPARE(cell("select count(*) from account where create_user = 'AUDIT'").toInt(), 0);
        // The message disappears when a colleague has closed the day.
        BusinessDay::setCurrent(hotel->businessDate().addDays(1));
        QCOMPARE(close->reason(), "");
        BusinessDay::setCurrent(hotel->businessDate());
    }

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
        settleDay();
        const auto day = cell("select biz_date from business_day").toDateTime();
        auto *close = DayClose::instance();
        QSignalSpy finished(close, &DayClose::finished);
        simulateFailure(*hotel, call, kind);
        close->run(hotel->businessDate());
        // After a rejection by the hotel, the user continues the audit.
        QTRY_VERIFY(!finished.isEmpty() || close->state() == DayClose::Stopped);
        if (finished.isEmpty())
            close->run(hotel->businessDate());
        QTRY_COMPARE(finished.size(), 1);
        QCOMPARE(cell("select biz_date from business_day").toDateTime(), day.addDays(1));
        QCOMPARE(chargedTwice(), 0);
        QCOMPARE(
            cell("select count(*) from account, business_day b where create_user = 'AUDIT' and ta_code = '1000' and "
                 "account.biz_date = datetime(b.biz_date, '-1 day')"),
            cell("select count(*) from room_now where occ_sta = 'O'"));
        // On the bill, a night has the date on which it began.
        QCOMPARE(cell("select count(*) from account where create_user = 'AUDIT' and date(gen_date) <> date(biz_date)"),
                 0);
    }

    // A guest who arrives after the ended night doesn't pay for it.
    void lateCloseChargesOnlyItsNight()
    {
        settleDay();
        const auto guest = cell("select accnt from account where create_user = 'AUDIT' and ta_code = '1000'");
        const auto arrival = hotel->store.cell("select arr from master_base where id = ?", {guest});
        const auto day = hotel->businessDate();
        hotel->store.run("update master_base set arr = ? where id = ?", {day.addSecs(44 * 3600), guest});
        auto *close = DayClose::instance();
        QSignalSpy finished(close, &DayClose::finished);
        close->run(hotel->businessDate());
        QTRY_COMPARE(finished.size(), 1);
        hotel->store.run("update master_base set arr = ? where id = ?", {arrival, guest});
        QVERIFY(
            !hotel->store
                 .cell("select 1 from account where create_user = 'AUDIT' and accnt = ? and date(biz_date) = date(?)",
                       {guest, day})
                 .toBool());
    }

    // A colleague closes the day while the question is open.
    void onlyConfirmedDayIsClosed()
    {
        settleDay();
        const auto day = hotel->businessDate();
        auto *close = DayClose::instance();
        QSignalSpy finished(close, &DayClose::finished);
        close->run(day.addDays(-1));
        QTRY_COMPARE(finished.size(), 1);
        QCOMPARE(hotel->businessDate(), day);
    }

    // A reply that was requested before the change of date contains the old date.
    void lateReplyDoesNotResetBusinessDate()
    {
        const auto day = hotel->businessDate(), next = day.addDays(1);
        BusinessDay::setCurrent(day);
        BusinessDay::refresh();
        BusinessDay::setCurrent(next);
        QCOMPARE(callAndWait(SysOptionFacadeService::findBizDate), day);
        QCOMPARE(DateUtils::bizDate.value(), next);
        BusinessDay::setCurrent(day);
    }

    // The program ended before it could send its request. Much later the user is told, and then the request is sent.
    void undeliveredRequestIsReportedAndResent()
    {
        settleDay();
        PendingRequest sent;
        sent.subject = "night_audit 1";
        sent.key = hotel->businessDate().toString("yyyy-MM-dd");
        sent.text = "Mark no-shows";
        sent.sentAt = sent.until = QDateTime::currentDateTime().addSecs(-3600);
        sent.program = QCoreApplication::applicationPid();
        sent.save();
        auto *close = DayClose::instance();
        close->run(hotel->businessDate());
        QTRY_COMPARE(close->state(), DayClose::Stopped);
        QVERIFY(close->reason().contains("Mark no-shows"));
        QCOMPARE(cell("select count(*) from audit_process where is_done = 'T' and exec_type = 'A'").toInt(), 0);
        close->run(hotel->businessDate());
        QTRY_COMPARE(close->state(), DayClose::Idle);
    }

    void auditRunsAtOneWorkstation()
    {
        settleDay();
        simulateFailure(*hotel, "updateBizDate", "fail");
        auto *close = DayClose::instance();
        close->run(hotel->businessDate());
        QTRY_COMPARE(close->state(), DayClose::Stopped);
        AuditResultDto other;
        FAuditFacadeService::findAuditStepsForAudit("FO99",
                                                    {this, [&](const AuditResultDto &result) { other = result; }});
        QTRY_COMPARE(other.flag, AuditResultDto::OTHER);
        QVERIFY(other.message.contains("LIN"));
        close->run(hotel->businessDate());
        QTRY_COMPARE(close->state(), DayClose::Idle);
    }

    // The reports are created one after the other. If the server asks to wait, the program retries by itself.
    void auditReportsAreMadeInSequence()
    {
        ReportRebuild run;
        QSignalSpy ended(&run, &ReportRebuild::finished);
        simulateFailure(*hotel, "updateReportAuditProcess", "wait");
        int percentThen = -1;
        connect(&run, &ReportRebuild::changed, this, [&] {
            if (run.retryDelay() == 2)
                percentThen = run.percent();
        });
        run.start();
        QTRY_COMPARE(ended.size(), 1);
        QCOMPARE(percentThen, 0);
        QCOMPARE(ended[0][0].value<ReportRebuild::Result>(), ReportRebuild::Completed);
        QCOMPARE(run.percent(), 100);
        QVERIFY(run.processes()[0].startTime.isValid());
        QVERIFY(cell("select day from rep_jour_history_custom h, business_day b where code = 'ROOM' and h.biz_date = "
                     "datetime(b.biz_date, '-1 day')")
                    .toDouble() > 0);
        run.start();
        QTRY_COMPARE(ended.size(), 2);
        QCOMPARE(ended[1][0].value<ReportRebuild::Result>(), ReportRebuild::NothingDue);
    }
    void vouchersAreExported()
    {
        const auto day = hotel->businessDate().addDays(-1);
        hotel->store.run(
            "update bursar_out_history set remark = 'a' || char(9) || 'b', amount = iif(dc = '借', 12.345, "
            "0) where bs_code = 'REV' and date(biz_date) = date(?)",
            {day});
        QVariantList entries;
        // The time of day is ignored.
        Vouchers::findEntries(QVariantMap{{"code", "REV"}, {"bsNo", "2"}}, day.addSecs(3600 * 15), day,
                              {this, [&](const QVariantList &found) { entries = found; }});
        QTRY_COMPARE(entries.size(), 1);
        QCOMPARE(Vouchers::toTabSeparatedText(entries), "date\tcode\tvno\tvkind\tvremark\tvcode\tjie\tdai\r\n" +
                                                            day.toString("yyyy-MM-dd") +
                                                            "\tREV\t2\t资产\ta b\t1131\t12.35\t0.00\r\n");
    }
    void durationIsFormatted()
    {
        QCOMPARE(ReportRebuild::durationText(600), "00:10:00");
        QCOMPARE(ReportRebuild::durationText(3661), "01:01:01");
    }
};

QTEST_GUILESS_MAIN(NightAuditTest)
#include "night_audit.moc"
