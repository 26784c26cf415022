#include "hotel_fixture.h"

#include "base/date_utils.h"
#include "hotel/audit/audit.h"
#include "hotel/audit/audit_service.h"
#include "hotel/calls/common_service.h"
#include "hotel/folio/folio_service.h"
#include "hotel/member/card_service.h"
#include "hotel/receivable/receivable_entry.h"
#include "hotel/receivable/receivable_service.h"
#include "hotel/report/report_document.h"
#include "hotel/report/report_service.h"
#include "hotel/room/room.h"
#include "hotel/room/room_service.h"
#include "hotel/stay/stay_service.h"
#include "remote/compress.h"

#include <QTemporaryDir>

using namespace TransactionCode;

class ReportsTest : public QObject
{
    Q_OBJECT

    QTemporaryDir temporaryFolder;
    std::unique_ptr<PracticeHotel> hotel;

    ReportDocument fetchReport(const char *code, const QVariantMap &parameters = {}, int first = 0, int last = 0)
    {
        auto answer = callAndWait(ReportFacadeService::getXmlReportByHotelId, code, QString(), QString(),
                                  QVariant(parameters), first, last);
        CompressedUtil::tryDecompressROResult(answer);
        return ReportDocument::fromXml(answer.result.toString()).value_or(ReportDocument());
    }
    static QStringList findLine(const ReportDocument &report, const QString &begin)
    {
        QStringList texts;
        for (const auto &page : report.pages) {
            double y = -1;
            for (const auto &item : page) {
                if (item.content.simplified().startsWith(begin))
                    y = item.y;
                if (item.kind == ReportPageItem::Text && item.y == y && !item.content.isEmpty())
                    texts << item.content;
            }
        }
        return texts;
    }
    static QStringList totalLine(const ReportDocument &report) { return findLine(report, "合计 Total"); }

private Q_SLOTS:
    void initTestCase() { QVERIFY(hotel = startHotelAndLogIn(temporaryFolder.path())); }

    void reportSumsMatchScreens()
    {
        const auto today = DateUtils::bizDate.value();
        const auto arrivals = callAndWait(FMasterFacadeService::statReserve1).value("stat1").toInt();
        QVERIFY(arrivals > 0);
        QCOMPARE(totalLine(fetchReport("ARRIVAL", {{"arrdate", today}})).value(1).toInt(), arrivals);

        double payments = 0;
        for (const auto &sum : callAndWait(AccountFacadeService::findCashInfo).split(u','))
            payments += sum.toDouble();
        const auto shift = fetchReport("CASHIER", {{"BIZ_DATE", today}, {"USER_CODE", "LIN"}, {"CASHIER", ""}});
        QCOMPARE(totalLine(shift).value(1).toDouble(), payments);

        // The report also has to list reservations whose rooms all have numbers, and accounts without a room. So these
        // get payments.
        hotel->database.run(
            "insert into account(accnt, biz_date, ta_code, arrange_code, pay) select m.id, b.biz_date, "
            "'9000', '98', 300 from master_base m, business_day b where m.sta = 'R' and m.rsv_id = m.id "
            "and m.id not in (select accnt from rsv_src where rmnum > 0) union all select 10090, "
            "biz_date, '9000', '98', 1000 from business_day");
        const auto balances = totalLine(fetchReport("BALANCE"));
        QCOMPARE(balances.value(3).toDouble(),
                 hotel->database.queryValue("select sum(charge - pay) from master_base").toDouble());
        double companyDebt = 0;
        for (const auto &account : callAndWait(FCommonFacadeService::listBySyslistMeta, "findMasterAr_f", QString()))
            companyDebt += value(account, "balance").toDouble();
        QVERIFY(companyDebt > 0);
        QCOMPARE(totalLine(fetchReport("RECEIVABLE")).value(3).toDouble(), companyDebt);

        RoomOccQueryDto query;
        query.startDate = today;
        query.isMinSal = "T";
        int sold = 0, available = 0;
        for (const auto &roomUse : callAndWait(FRoomFacadeService::findRoomUseOccByRoomOccQueryDto, query).toList())
            if (value(roomUse, "date").toString().startsWith(today.toString("yyyy-MM-dd"))) {
                sold += value(roomUse, "sold").toInt();
                available += value(roomUse, "free").toInt();
            }
        const auto night = findLine(fetchReport("OCCUPANCY"), today.toString("yyyy-MM-dd "));
        enum { DateAndOccupancy, Rooms, Blocked, Arrivals, Departures, Sold, Available, ColumnCount };
        const auto column = [&](int number) { return night[night.size() - ColumnCount + number]; };
        QVERIFY(sold > 0);
        QCOMPARE(column(Sold).toInt(), sold);
        QCOMPARE(column(Available).toInt(), available);
        QCOMPARE(column(Arrivals).toInt(), arrivals);
        const int roomCount = hotel->database.queryValue("select count(*) from room_no").toInt();
        QVERIFY(column(DateAndOccupancy).endsWith(QString::number(100. * sold / roomCount, 'f', 0) + '%'));

        // Two guests now share a room. Its price is counted once.
        hotel->database.run(
            "update master_base set master_id = (select min(id) from master_base where sta = 'I') where "
            "id = (select max(id) from master_base where sta = 'I' and rmno <> '')");
        QCOMPARE(totalLine(fetchReport("INHOUSE")).last().toDouble(),
                 hotel->database.queryValue("select sum(real_rate) from master_base where sta = 'I' and master_id = id")
                     .toDouble());
    }

    void balanceIsSameInAllReports()
    {
        const auto today = DateUtils::bizDate.value();
        const auto guest = hotel->database
                               .queryRows("select id, rmno from master_base where sta = 'I' and rmno <> '' and "
                                          "date(dep) = date(?) and charge > pay order by rmno desc",
                                          {today})
                               .value(0);
        const auto folio = callAndWait(FMasterFacadeService::findByMasterId, value(guest, "id").toDouble());
        QVERIFY(folio);
        const auto balance = (folio->masterBase.charge - folio->masterBase.pay).toString();
        QVERIFY(balance.toDouble() > 0);
        for (const auto &[code, parameters] :
             {std::pair("BALANCE", QVariantMap()), {"DEPARTURE", QVariantMap{{"arrdate", today}}}})
            QVERIFY(findLine(fetchReport(code, parameters), value(guest, "rmno").toString()).endsWith(balance));
        const auto ledger = callAndWait(AuditFacadeService::updateGetJieDaiDto, today.toString("yyyy-MM-dd"), "D", "9");
        QCOMPARE(Money(ledger.HP1.toDouble()),
                 Money(hotel->database.queryValue("select total(charge - pay) from master_base").toDouble()));
        // The guest leaves tomorrow and isn't listed with today's departures.
        QVERIFY(findLine(fetchReport("DEPARTURE", {{"arrdate", today.addDays(1)}}), value(guest, "rmno").toString())
                    .isEmpty());
    }

    // Yesterday's reports don't list guests who haven't arrived or left yet.
    void reportOfPastDayListsGuestsOfThatDay()
    {
        for (const auto &[code, dateColumn, states] :
             {std::tuple("ARRIVAL", "arr", "'I', 'O', 'S'"), {"DEPARTURE", "dep", "'O', 'S'"}}) {
            if (qstrcmp(code, "DEPARTURE") == 0)
                hotel->database.run("update master_base set dep = datetime(dep, '-1 day') where sta = 'O'");
            const auto rooms = hotel->database.queryRows(
                QStringLiteral("select rmno from master_base, business_day b where date(%1) = date(b.biz_date, '-1 "
                               "day') and sta in (%2) and rsv_class <> 'H'")
                    .arg(QLatin1String(dateColumn), QLatin1String(states)));
            QVERIFY(!rooms.isEmpty());
            const auto list = fetchReport(code, {{"arrdate", DateUtils::bizDate.value().addDays(-1)}});
            for (const auto &room : rooms)
                QVERIFY2(!findLine(list, value(room, "rmno").toString()).isEmpty(), code);
        }
    }

    void leapDayIsComparedWithLastDayOfFebruary()
    {
        for (const auto &[day, charge] : {std::pair("2019-02-01", 10), {"2019-02-28", 100}, {"2019-03-01", 7}})
            hotel->database.run(
                "insert into account(accnt, biz_date, ta_code, arrange_code, charge) values (1, ?, '3000', "
                "'30', ?)",
                {day, charge});
        // The columns of the report are the day, the same day of last year, the month, and the same month of last year.
        const auto sums = totalLine(fetchReport("REVENUE", {{"BIZ_DATE", QDate(2020, 2, 29).startOfDay()}}));
        QCOMPARE(sums.mid(1), (QStringList{"0.00", "100.00", "0.00", "110.00"}));
    }

    void reversedNightIsNotCountedAsSold()
    {
        const QVariantMap day{{"BIZ_DATE", DateUtils::bizDate.value()}};
        const auto soldNights = [&] { return findLine(fetchReport("REVENUE", day), "售出房晚").value(1).toInt(); };
        const int nightsBefore = soldNights();
        for (const int charge : {400, -400, 400})
            hotel->database.run("insert into account(accnt, biz_date, ta_code, arrange_code, charge) select id, "
                                "biz_date, '1000', '10', ? from master_base where sta = 'I' limit 1",
                                {charge});
        hotel->database.run("update account set biz_date = (select biz_date from business_day) where rmno is null");
        QCOMPARE(soldNights(), nightsBefore + 1);
        // A price correction doesn't change the number of nights, even if the line is moved to another account.
        const auto guests = hotel->database.queryRows("select id from master_base where sta = 'I' limit 2");
        const auto [oldAccount, newAccount] =
            std::pair(value(guests[0], "id").toDouble(), value(guests[1], "id").toDouble());
        Account discount;
        discount.accnt = oldAccount;
        discount.taCode = RoomCharge;
        discount.quantity = 1;
        discount.charge = -50;
        discount.reason = "noise";
        const auto line = callAndWait(AccountFacadeService::saveAccount, discount);
        QCOMPARE(soldNights(), nightsBefore + 1);
        callAndWait(AccountFacadeService::transferAccount, Num(oldAccount).toString(), Num(newAccount).toString(), "F",
                    1, "paid there", QStringList{line.toString()}, "");
        QCOMPARE(lastServerError, "");
        QCOMPARE(soldNights(), nightsBefore + 1);
        const auto journal =
            hotel->database.queryValue("select day from day_journal where code = 'NIGHTS' and date(biz_date) = "
                                       "date(?)",
                                       {day["BIZ_DATE"]});
        QCOMPARE(journal.toInt(), nightsBefore + 1);
    }

    // The totals are equal for all kinds of payments. They also match the change of the balances of guests, companies
    // and member cards.
    void journalVouchersAndShiftsHaveEqualTotals()
    {
        const auto querySum = [&](const QString &sql) { return Money(hotel->database.queryValue(sql).toDouble()); };
        const auto *debit = "dc = '借'", *credit = "dc = '贷'";
        const auto voucherTotal = [&](const QString &code, const char *condition) {
            return querySum("select total(amount) from day_voucher join business_day using (biz_date) where '" + code +
                            "' in (bs_code, bs_item) and " + condition);
        };
        const struct
        {
            const char *item, *balanceQuery;
        } ledgers[]{
            {"1131", "select total(charge - pay) from master_base"},
            {"1122", "select total(open) from receivable_entry"},
            {"2203", "select -total(pay - charge + (times_pay - times_charge) * charge_pt) from card_account_sum"}};
        const auto balanceWithoutVouchers = [&](const auto &ledger) {
            return querySum(ledger.balanceQuery) -
                   (voucherTotal(ledger.item, debit) - voucherTotal(ledger.item, credit));
        };
        QList<Money> balancesBefore;
        for (const auto &ledger : ledgers)
            balancesBefore << balanceWithoutVouchers(ledger);

        const auto guest = hotel->database.queryValue("select min(id) from master_base where sta = 'I'").toDouble();
        for (const auto &[code, charge, pay, card] : {std::tuple(Minibar, 58, 0, ""),
                                                      {Cash, 0, 100, ""},
                                                      {CashRefund, 0, -30, ""},
                                                      {Alipay, 0, 70, ""},
                                                      {Receivable, 0, 200, "CAR801"},
                                                      {MemberCard, 0, 50, "V80001"}}) {
            Account line;
            line.accnt = guest;
            line.taCode = code;
            line.arrangeCode = charge ? ArrangeCode::FoodAndBeverage : ArrangeCode::Payment;
            line.charge = charge;
            line.pay = pay;
            line.cardNo = card;
            callAndWait(AccountFacadeService::saveAccount, line);
            QCOMPARE(lastServerError, "");
        }
        for (const auto &[code, charge, pay] : {std::tuple(RoomCharge, "500", ""), {Cash, "", "300"}}) {
            ArAccount entry;
            entry.taCode = code;
            entry.charge = charge;
            entry.pay = pay;
            callAndWait(ArAccountFacade::addaccount, "802", "", "", entry);
            QCOMPARE(lastServerError, "");
        }
        const auto accountWithTag = [&](const QString &tag) {
            return hotel->database.queryValue("select id from card_account_master where card_id = 1 and tag = ?", {tag})
                .toString();
        };
        callAndWait(CardFacadeService::saveAccountPay, "1", accountWithTag(CardAccountTag::BASE), "400", BankCard, "",
                    "", "", "", "");
        callAndWait(CardFacadeService::saveAccountPayTimes, "1", accountWithTag(CardAccountTag::TIMES), "176", Cash, "",
                    "", "", "");
        callAndWait(CardFacadeService::saveAccountChargeOwn, "1", accountWithTag(CardAccountTag::BASE), "", "25",
                    "2010", QVariant(), "", QVariant(), QVariant(), QDateTime::currentDateTime(), "", "");
        QCOMPARE(lastServerError, "");

        const QVariantMap day{{"BIZ_DATE", DateUtils::bizDate.value()}, {"USER_CODE", ""}, {"CASHIER", ""}};
        const auto journalTotal = [&](const char *code) {
            return querySum(
                QStringLiteral("select day from day_journal join business_day using (biz_date) where code = '%1'")
                    .arg(code));
        };
        for (const auto *side : {debit, credit}) {
            QCOMPARE(voucherTotal("REV", side), journalTotal("TOTAL"));
            QCOMPARE(voucherTotal("PAY", side), journalTotal("PAID"));
        }
        QCOMPARE(Money(totalLine(fetchReport("REVENUE", day)).value(1).toDouble()), journalTotal("TOTAL"));
        QCOMPARE(Money(totalLine(fetchReport("CASHIER", day)).value(1).toDouble()), journalTotal("PAID"));
        for (const auto &ledger : ledgers)
            QCOMPARE(ledger.item + (' ' + balanceWithoutVouchers(ledger).toString()),
                     ledger.item + (' ' + balancesBefore.takeFirst().toString()));
    }

    void everyReportHasPages()
    {
        for (const auto &row : hotel->database.queryRows("select code from report_center")) {
            const auto pages =
                fetchReport(value(row, "code").toByteArray(), {{"BIZ_DATE", DateUtils::bizDate.value()}});
            QVERIFY2(pages.pageCount > 0 && pages.pages.contains(0), value(row, "code").toByteArray());
        }
    }

    void longReportIsLoadedInParts()
    {
        const auto firstPart = fetchReport("NIGHTS");
        QVERIFY(firstPart.pageCount >= 500 && firstPart.pages.size() < 10);
        const auto secondPart = fetchReport("NIGHTS", {}, 300, 302);
        QCOMPARE(secondPart.pages.keys(), (QList<int>{300, 301, 302}));
        QVERIFY(secondPart.pages[301].last().content.contains("302 / "));
    }
};

QTEST_GUILESS_MAIN(ReportsTest)
#include "reports.moc"
