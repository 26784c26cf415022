#include "hotel_fixture.h"

#include "base/rows.h"
#include "hotel/article/article_receipt.h"
#include "hotel/bill/bill_service.h"
#include "hotel/calls/common_service.h"
#include "hotel/calls/pending_request.h"
#include "hotel/cashier/accredit.h"
#include "hotel/cashier/deposits.h"
#include "hotel/commission/commission_rules.h"
#include "hotel/commission/commission_service.h"
#include "hotel/folio/cashier_shift.h"
#include "hotel/folio/folio_changes.h"
#include "hotel/folio/folio_request.h"
#include "hotel/folio/folio_service.h"
#include "hotel/folio/folio_summary.h"
#include "hotel/folio/folio_view.h"
#include "hotel/folio/offline_credit.h"
#include "hotel/folio/offline_credit_service.h"
#include "hotel/housekeeping/meal_check.h"
#include "hotel/housekeeping/rental.h"
#include "hotel/invoice/invoice.h"
#include "hotel/member/card_changes.h"
#include "hotel/price/rate_adjustment.h"
#include "hotel/receivable/receivable_changes.h"
#include "hotel/report/report_pages.h"
#include "hotel/stay/stay_desk.h"
#include "hotel/stay/stay_service.h"

#include <QTemporaryDir>
#include <QTest>

class FolioTest : public QObject
{
    Q_OBJECT

    using Request = std::function<void(const Callback<> &done, const Callback<Fault> &failed)>;

    QTemporaryDir folder;
    std::unique_ptr<PracticeHotel> hotel;
    QList<Num> guests; // guests in house, in separate rooms, with empty folios

    Num post(Num accnt, const char *code, double charge, double pay = 0, const QString &payer = "")
    {
        Account line;
        line.cardNo = payer;
        line.accnt = accnt;
        line.taCode = code;
        line.arrangeCode = pay != 0 ? "98" : "20";
        line.charge = charge;
        line.pay = pay;
        line.genDate = QDateTime::currentDateTime();
        return callAndWait(AccountFacadeService::saveAccount, line);
    }
    Money balance(Num accnt)
    {
        return FolioSummary::of(callAndWait(AccountFacadeService::findPreAccountInfo, accnt)).balance;
    }
    QList<Account> openLines(Num accnt)
    {
        return callAndWait(AccountFacadeService::listAccountByAccnt, accnt, true, true);
    }
    QString cell(const char *sql, Num accnt) { return hotel->store.cell(sql, {accnt.toDouble()}).toString(); }
    Num checkOut(const QList<Num> &accounts)
    {
        return callAndWait(AccountSubFacadeService::checkOut, Account(), FolioRequest::joinIds(accounts));
    }
    QList<Num> settledWith(Num stay)
    {
        QList<Num> rooms;
        for (const auto &room :
             FolioView{*callAndWait(FMasterFacadeService::findByMasterId, HotelIds(), stay)}.rooms(true))
            rooms << room.accnt;
        return rooms;
    }

private Q_SLOTS:
    void initTestCase() { QVERIFY(hotel = startHotelAndLogIn(folder.path())); }
    void init()
    {
        hotel->store.runAll("delete from account; update master_base set charge = 0, pay = 0, link_id = 0");
        guests.clear();
        for (const auto &stay : hotel->store.rows("select id from master_base where sta = 'I' and master_id = id"))
            guests.append(value(stay, "id").toDouble());
    }

    void correctionsKeepTheSums()
    {
        const auto [guest, other] = std::pair(guests[0], guests[1]);
        const auto minibar = post(guest, "2020", 58), room = post(guest, "1000", 388.1);
        const auto wrong = QStringList{minibar.toString()};
        hotel->store.run("update account set gen_date = datetime(gen_date, '-9 hours')");
        callAndWait(AccountFacadeService::balanceAccountReason, wrong, guest.toString(), "typed twice");
        QVERIFY2(
            cell("select gen_date > datetime('now', 'localtime', '-1 hour') from account where accnt = ? and charge "
                 "= -58",
                 guest)
                .toInt(),
            "the reversal must belong to the current shift");
        QCOMPARE(balance(guest), Money(388.1));
        callAndWait(AccountFacadeService::balanceAccountReason, wrong, guest.toString(), "typed twice");
        QVERIFY2(!lastRefusal.isEmpty(), "a reversed line can't be reversed again");

        // The split part keeps the cashier and date of the original line.
        hotel->store.run("update account set biz_date = datetime(biz_date, '-1 day'), create_user = 'CHEN', cashier = "
                         "3 where id = ?",
                         {room.toDouble()});
        FolioRequest split;
        split.line = openLines(guest).value(0);
        split.splitAmount = 88.05;
        callAndWait(AccountSubFacadeService::splitAccount, split.toDto());
        QCOMPARE(openLines(guest).size(), 2);
        QCOMPARE(balance(guest), Money(388.1));
        QCOMPARE(
            hotel->store
                .cell("select total(charge) from account where create_user = 'CHEN' and cashier = 3 and biz_date < "
                      "(select biz_date from business_day)")
                .toDouble(),
            388.1);
        callAndWait(AccountSubFacadeService::splitAccount, split.toDto());
        QVERIFY2(!lastRefusal.isEmpty(), "repeating a split must not split the line twice");

        callAndWait(AccountFacadeService::transferAccount, guest.toString(), other.toString(), "F", 1, "company pays",
                    QStringList{room.toString()}, "");
        QCOMPARE(balance(guest), Money(88.05));
        QCOMPARE(balance(other), Money(300.05));
        QCOMPARE(openLines(guest).size(), 1);

        // The debt of a company stays the same after its payment was split.
        const auto owed = [&] { return cell("select balance from receivable where id = ?", 801).toDouble(); };
        const auto before = owed();
        split.line.id = post(other, "9500", 0, 300, "CAR801");
        split.line.charge = 0;
        split.line.pay = 300;
        split.splitAmount = 100;
        callAndWait(AccountSubFacadeService::splitAccount, split.toDto());
        QVERIFY2(lastRefusal.isEmpty(), qPrintable(lastRefusal));
        QCOMPARE(owed(), before + 300);
    }

    // Each reservation has its own folio. A cancelled guest gets the deposit back.
    void cancelledReservationRefundsDeposit()
    {
        const Num mine = 10101, other = 10102;
        post(mine, "9000", 0, 200);
        post(other, "9000", 0, 500);
        callAndWait(FMasterFacadeService::cancelResrv, HotelIds(), mine, "", "", "F");
        QCOMPARE(callAndWait(AccountSubFacadeService::getChargeAndPay, FolioRequest{{mine}}.toDto()), "0.00,200.00");
        QVERIFY2(post(mine, "9001", 0, -200) > 0, qPrintable(lastRefusal));
        QVERIFY2(checkOut({mine}) > 0, qPrintable(lastRefusal));
        QVERIFY2(!(post(mine, "9001", 0, -200) > 0), "a settled folio must reject postings");
        QCOMPARE(balance(other), Money(-500));
    }

    // When a guest is removed from a room or a house account, no charge is lost and the removal can be undone.
    void removedGuestLeavesBalanceToRoom()
    {
        const auto guest = guests[0], sharer = guests[1];
        hotel->store.run("update master_base set master_id = ? where id = ?", {guest.toDouble(), sharer.toDouble()});
        post(sharer, "2020", 58);
        callAndWait(FMasterFacadeService::deleteMaster, HotelIds(), sharer);
        QCOMPARE(balance(guest), Money(58));

        // Undo the check-in of one of two guests, and then of both.
        const auto inHouse = [&] {
            return hotel->store
                .cell("select count(*) from master_base where master_id = ? and sta = 'I'", {guests[3].toDouble()})
                .toInt();
        };
        hotel->store.run("update master_base set (master_id, rmno) = (select id, rmno from master_base where id = ?) "
                         "where id = ?",
                         {guests[3].toDouble(), guests[4].toDouble()});
        callAndWait(FMasterFacadeService::cancelCheckIn, HotelIds(), guests[4], true);
        QCOMPARE(inHouse(), 1);
        callAndWait(FMasterFacadeService::checkIn, HotelIds(), Num(), QStringList{guests[4].toString()});
        QCOMPARE(inHouse(), 2);
        callAndWait(FMasterFacadeService::cancelCheckIn, HotelIds(), guests[3], false);
        QCOMPARE(inHouse(), 0);

        const auto late = guests[2];
        const auto deposit = post(late, "9000", 0, 500);
        callAndWait(FMasterFacadeService::cancelCheckIn, HotelIds(), late, false);
        QVERIFY(!lastRefusal.isEmpty());
        callAndWait(AccountFacadeService::balanceAccountReason, QStringList{deposit.toString()}, late.toString(), "");
        callAndWait(FMasterFacadeService::cancelCheckIn, HotelIds(), late, false);
        QVERIFY2(lastRefusal.isEmpty(), qPrintable(lastRefusal));

        // The room of the cancelled guest has been given to another guest.
        const Num cancelledStay =
            hotel->store.cell("select min(id) from master_base where sta = 'R' and rmno <> ''").toDouble();
        hotel->store.run(
            "update master_base set sta = 'X', rmno = (select rmno from master_base where id = ?2) where id = ?1",
            {cancelledStay.toDouble(), guest.toDouble()});
        auto cancelled = *callAndWait(FMasterFacadeService::findByMasterId, HotelIds(), cancelledStay);
        cancelled.masterBase.rmno = "";
        callAndWait(FMasterFacadeService::updateMaster, HotelIds(), cancelled);
        QVERIFY2(lastRefusal.isEmpty(), qPrintable(lastRefusal));

        const Num house = 10090;
        const auto number = checkOut({house});
        callAndWait(AccountSubFacadeService::revocationCheckOut, FolioRequest{{house}, {}, number}.toDto());
        QVERIFY2(lastRefusal.isEmpty(), qPrintable(lastRefusal));
    }

    void closedShiftRefusesPostings()
    {
        using namespace AccountCashierLogFacadeService;
        callAndWait(updateCloseCahsier, HotelIds(), "LIN", "", "1", QDateTime());
        QVERIFY(!(post(guests[0], "9000", 0, 100) > 0) && !lastRefusal.isEmpty());
        callAndWait(updateOpenCahsier, HotelIds(), "LIN", "", "1", QDateTime());
        QVERIFY(post(guests[0], "9000", 0, 100) > 0);
    }

    void settledLineCannotBeChanged()
    {
        const auto guest = guests[0];
        const QList<Num> lines{post(guest, "2020", 58), post(guest, "9000", 0, 58)};
        post(guest, "1000", 388);
        const FolioRequest part{{guest}, lines};
        QCOMPARE(callAndWait(AccountSubFacadeService::getChargeAndPay, part.toDto()), "58.00,58.00");
        // The reply is lost, and the check-out is repeated.
        simulateFailure(*hotel, "anticipatedCheckOut", "cut");
        for (int i = 0; i < 2; ++i) {
            Num number;
            bool done = false;
            FolioChanges::settleLines(part,
                                      {this,
                                       [&](Num closeId) {
                                           number = closeId;
                                           done = true;
                                       }},
                                      {this, [&](const Fault &) { done = true; }});
            waitUntilDone(done);
            QVERIFY(number > 0);
            QCOMPARE(cell("select max(close_id) from account where accnt = ?", guest), number.toString());
        }
        QCOMPARE(openLines(guest).size(), 1);
        const QStringList settled{lines[0].toString()};
        callAndWait(AccountFacadeService::balanceAccountReason, settled, guest.toString(), "");
        QVERIFY(!lastRefusal.isEmpty());
        callAndWait(AccountFacadeService::transferAccount, guest.toString(), guests[1].toString(), "F", 1, "", settled,
                    "");
        QVERIFY(!lastRefusal.isEmpty());
        QCOMPARE(balance(guest), Money(388));
    }

    void roomChargeMatchesPreview()
    {
        AccountDto request;
        request.fixedCharge = FixedCharge();
        request.fixedCharge->taCode = "group";
        request.fixedCharge->arrangeCode = FolioRequest::joinIds(guests.mid(0, 2));
        request.fixedCharge->amount = -1;
        const auto rooms = callAndWait(FAccountSubFacadeService::preAddRoomCharge, request);
        QCOMPARE(rooms.size(), 2);
        QCOMPARE(balance(guests[0]), Money(0));
        Money charged = 0;
        for (const auto &[days, shown] : {std::pair(0, "halfDay"), {1, "wholeDay"}}) {
            request.fixedCharge->amount = days;
            QCOMPARE(callAndWait(FAccountSubFacadeService::addRoomCharge, request), "SUCCESS");
            const Money day = value(rooms[1], shown).toDouble();
            QVERIFY(day > Money(0));
            QCOMPARE(balance(guests[1]), charged += day);
        }
    }

    // Undoing the check-out leaves other guests' bills unchanged.
    void emptyFolioCanBeSettledAndReopened()
    {
        QList<Num> numbers;
        for (const auto guest : {guests[0], guests[1]})
            numbers += checkOut({guest});
        QVERIFY(numbers[0] > 0 && numbers[1] > numbers[0]);
        const auto settlements = callAndWait(AccountFacadeService::listAccountClose, guests[0]);
        QCOMPARE(value(settlements.value(settlements.size() - 1), "closeId").toDouble(), numbers[0].toDouble());
        callAndWait(AccountSubFacadeService::revocationCheckOut, FolioRequest{{guests[0]}, {}, numbers[0]}.toDto());
        QCOMPARE(cell("select sta from master_base where id = ?", guests[0]), "I");
        QCOMPARE(cell("select sta from master_base where id = ?", guests[1]), "O");
        callAndWait(AccountSubFacadeService::revocationCheckOut, FolioRequest{{guests[1]}, {}, numbers[1]}.toDto());
    }

    // The invoice excludes the amounts that a company pays, no matter which guest requests it.
    void settlementHasOneInvoice()
    {
        const auto main = guests[0], other = guests[1], friends = guests[2];
        const auto share = [&](Num with) {
            hotel->store.run("update master_base set master_id = ? where id = ?", {with.toDouble(), other.toDouble()});
        };
        share(main);
        const QList<Num> lines{post(main, "2020", 60), post(other, "2020", 30), post(other, "9500", 0, 50, "CAR801"),
                               post(friends, "2020", 20), post(other, "9000", 0, 60)};
        const auto number =
            callAndWait(AccountSubFacadeService::anticipatedCheckOut, FolioRequest{{main}, lines}.toDto());
        for (const auto guest : {main, other, friends}) {
            QCOMPARE(callAndWait(FMasterFacadeService::findInvoiceSumCharge, HotelIds(), guest), 60);
            const auto listed = callAndWait(FCommonFacadeService::listBySyslistMeta, HotelIds(), "list_close_id_f",
                                            "a.hotel_id = 9 and a.accnt = '" + guest.toString() + "'");
            QCOMPARE(listed.size(), 1);
            QCOMPARE(value(listed[0], "charge").toDouble(), 60);
        }
        InvoceDto request;
        const auto issue = [&](const char *kind, const QString &bill) {
            request.accntType = kind;
            request.closeIds = {bill};
            callAndWait(AccountSubFacadeService::saveInvoceInterface, Num(2), Num(9), request);
            return lastRefusal.isEmpty()
                       ? hotel->store.cell("select accnt || ' ' || amount from receipt where close_id = ?", {bill})
                             .toString()
                       : "refused";
        };
        QCOMPARE(issue("FO", number.toString()), main.toString() + " 60");
        // Two restaurant bills were charged to a room and to a company; the third was paid at once.
        QCOMPARE(issue("POS", "B0001") + issue("POS", "R0003") + issue("POS", "R0002"), "refusedrefused0 92");
        share(other);
    }

    // The reply is lost, the check of the result fails, and the same request is repeated.
    void repeatedRequestIsVerifiedFirst()
    {
        const auto guest = guests[0];
        AccountDto day;
        day.fixedCharge = FixedCharge();
        day.fixedCharge->taCode = "accnt";
        day.fixedCharge->arrangeCode = guest.toString();
        day.fixedCharge->amount = 1;
        const auto price =
            value(callAndWait(FAccountSubFacadeService::preAddRoomCharge, day).value(0), "wholeDay").toDouble();
        const auto charge = [&](const Callback<> &done, const Callback<Fault> &failed) {
            FolioChanges::addRoomCharge(day, "805", newTimestamp(), done, failed);
        };
        Num latest;
        Account first;
        const auto readLatest = [&] {
            const auto settlements = callAndWait(AccountFacadeService::listAccountClose, guest);
            latest = settlements.isEmpty() ? Num() : Num(value(settlements.last(), "closeId").toDouble());
            first = openLines(guest).value(0);
        };
        const auto reverseLatest = [&](const Callback<> &done, const Callback<Fault> &failed) {
            FolioChanges::reverseSettlement(guest, latest, newTimestamp(), done, failed);
        };
        const auto settle = [&](double amount) {
            const FolioRequest part{{guest}, {post(guest, "2020", amount), post(guest, "9000", 0, amount)}};
            QVERIFY(callAndWait(AccountSubFacadeService::anticipatedCheckOut, part.toDto()) > 0);
        };
        const auto changes = [&](const FolioChanges::Send &send, const QString &mark, double by = 0, Num to = {}) {
            return [=, &first](const Callback<> &done, const Callback<Fault> &failed) {
                auto line = first;
                line.charge -= by;
                line.actFlag = mark;
                line.transAccnt = to;
                FolioChanges::changeLines({line}, "Minibar", newTimestamp(), send, done, failed);
            };
        };
        const FolioChanges::Send split = [&](const Callback<> &done, const Callback<Fault> &failed) {
            FolioRequest request;
            request.line = first;
            request.splitAmount = 1;
            AccountSubFacadeService::splitAccount(request.toDto(), done, failed);
        };
        const FolioChanges::Send reverse = [&](const Callback<> &done, const Callback<Fault> &failed) {
            AccountFacadeService::balanceAccountReason({first.id.toString()}, guest.toString(), "", done, failed);
        };
        const FolioChanges::Send transfer = [&](const Callback<> &done, const Callback<Fault> &failed) {
            AccountFacadeService::transferAccount(guest.toString(), guests[1].toString(), "F", 1, "",
                                                  {first.id.toString()}, "", done, failed);
        };
        FixedCharge nightly;
        nightly.accnt = guest;
        nightly.taCode = "2000";
        nightly.createDatetime = newTimestamp();
        const auto chargeNightly = [&](const Callback<> &done, const Callback<Fault> &failed) {
            nightly.amount += 30; // the form is the same, but the charge is different
            FolioChanges::addFixedCharge(nightly, done, failed);
        };
        const auto lend = [&](const Callback<> &done, const Callback<Fault> &failed) {
            Rental umbrella;
            umbrella.accnt = guest;
            umbrella.pluCode = "UMB";
            umbrella.beginDatetime = newTimestamp();
            Rental::lend(umbrella, done, failed);
        };
        const auto receiveArticles = [&](const Callback<> &done, const Callback<Fault> &failed) {
            ArticleReceiptDto goods;
            goods.articleReceiptMaster.descript = "Minibar";
            goods.articleReceiptDetails = {ArticleReceiptDetail()};
            ArticleReceiptDto::save(goods, newTimestamp(), done, failed);
        };
        const auto invoice = [&](const Callback<> &done, const Callback<Fault> &failed) {
            InvoceDto request;
            request.accntType = "FO";
            settle(10); // each settlement can have only one invoice
            readLatest();
            request.closeIds = {latest.toString()};
            InvoceDto::send(request, guest.toString(), newTimestamp(), done, failed);
        };
        OfflineCreditExtend guarantee;
        guarantee.masterId = hotel->store.cell("select id from master_sub where web_class = 'TAOBAO_FACE'").toDouble();
        guarantee.checkOut = QDateTime::currentDateTime().addDays(100);
        const auto extend = [&](const Callback<> &done, const Callback<Fault> &failed) {
            guarantee.checkOut = guarantee.checkOut.addDays(1);
            OfflineCreditExtend::send(guarantee, done, failed);
        };
        for (int i = 0; i < 4; ++i)
            post(guest, "2020", 5);
        settle(20);
        settle(30);
        const auto lines = [&] {
            return int(openLines(guest).size() +
                       callAndWait(AccountFacadeService::listFixedCharge, HotelIds(), QString("MASTER"), guest)
                           .size()) +
                   hotel->store
                       .cell("select (select count(*) from rental) + (select count(*) from article_receipt_master) + "
                             "(select count(*) from receipt) + (select count(*) from offline_credit_extend)")
                       .toInt();
        };

        struct Sent
        {
            const char *call, *look;
            Request send;
            int adds;              // change in the number of open lines
            bool isListed = false; // whether similar entries are listed before the request is sent
        };
        for (const auto &[call, look, send, adds, isListed] :
             {Sent{"addRoomCharge", "listAccountByAccnt", charge, 1, true},
              Sent{"revocationCheckOut", "listAccountClose", reverseLatest, 2},
              Sent{"splitAccount", "listAccountByAccnt", changes(split, "", 1), 1},
              Sent{"balanceAccountReason", "listAccountByAccnt", changes(reverse, "C"), -1},
              Sent{"transferAccount", "listAccountByAccnt", changes(transfer, "L", 0, guests[1]), -1},
              Sent{"updateFixedCharge", "listFixedCharge", chargeNightly, 1, true},
              Sent{"saveRental", "findRentalByAccntId", lend, 1, true},
              Sent{"saveOrUpdateArticleReceiptDto", "listBySyslistMeta", receiveArticles, 1, true},
              Sent{"saveInvoceInterface", "listBySyslistMeta", invoice, 1, true},
              Sent{"extend", "findMain", extend, 1}}) {
            const auto sendRequest = [&, &send = send] {
                std::optional<Fault> fault;
                bool done = false;
                send({this, [&] { done = true; }}, {this, [&](const Fault &error) {
                                                        fault = error;
                                                        done = true;
                                                    }});
                waitUntilDone(done);
                return fault;
            };
            const int before = lines();
            readLatest();
            simulateFailure(*hotel, call, "cut");
            QVERIFY2(!sendRequest(), call); // the program finds the result although the reply is lost
            QCOMPARE(lines(), before + adds);
            if (adds == 2)
                settle(30);

            // Neither an earlier entry nor a colleague's counts as this one.
            for (const auto *kind : {"lost", "colleague"}) {
                if (!isListed && kind == QByteArray("colleague"))
                    continue;
                readLatest();
                simulateFailure(*hotel, call, kind);
                const auto lost = sendRequest();
                QVERIFY2(lost && PendingRequest::isPendingFault(*lost), call);
                for (const auto &sent : PendingRequest::find(*lost))
                    sent.discard();
            }

            const int now = lines();
            readLatest();
            simulateFailure(*hotel, call, "cut");
            simulateFailure(*hotel, look, "fail");
            if (isListed)
                simulateFailure(*hotel, look, ""); // the first query, before the request, must succeed
            const auto unknown = sendRequest();
            QVERIFY2(unknown && PendingRequest::isPendingFault(*unknown) && !PendingRequest::isSafeToResend(*unknown),
                     call);
            QCOMPARE(lines(), now + adds);
            readLatest();
            const auto repeated = sendRequest();
            QVERIFY2(repeated && repeated->kind == Fault::Business, call);
            QCOMPARE(lines(), now + adds);
        }
        QVERIFY(balance(guest) >= Money(2 * price));

        // A colleague has moved the line that was to be reversed or split.
        readLatest();
        callAndWait(AccountFacadeService::transferAccount, guest.toString(), guests[1].toString(), "F", 1, "",
                    QStringList{first.id.toString()}, "");
        for (const auto &[call, order] :
             {std::pair("balanceAccountReason", changes(reverse, "C")), {"splitAccount", changes(split, "", 1)}}) {
            simulateFailure(*hotel, call, "lost");
            std::optional<Fault> fault;
            order({}, {this, [&](const Fault &error) { fault = error; }});
            QTRY_VERIFY2(fault && PendingRequest::isPendingFault(*fault), call);
            PendingRequest::find(*fault).first().discard();
        }
    }

    // If the server fails right after a change, a request that was never sent isn't reported as successful.
    void unsentRequestIsNotReportedAsDelivered()
    {
        Accredit held;
        held.accnt = guests[0];
        held.accntType = "F";
        held.taCode = "9110";
        held.amount = 300;
        held.createDatetime = newTimestamp();
        simulateFailure(*hotel, "listAccreditTagR", "cut&times=2");
        const auto fault = sendAndWait([&](const Callback<> &done, const Callback<Fault> &failed) {
            const auto hold = [=] { Deposits::postHold(held, done, failed); };
            AccountFacadeService::updateTaremark(0, "", {done, hold}, failed);
        });
        QVERIFY(fault);
        QCOMPARE(fault->faultString, connectionFaultText("Client.Error.MessageSend"));
    }

    // An existing entry and one that a colleague creates at the same time aren't mistaken for the lost one.
    void identicalOlderEntryIsNotMistaken_data()
    {
        QTest::addColumn<QString>("call");
        QTest::addColumn<Request>("order");
        const auto add = [](const char *call, const Request &request) { QTest::addRow("%s", call) << call << request; };
        const auto guest = guests[0];
        add("saveAccredit", [=](const Callback<> &done, const Callback<Fault> &failed) {
            Accredit held;
            held.accnt = guest;
            held.accntType = "F";
            held.taCode = "9110";
            held.amount = 300;
            held.createDatetime = newTimestamp();
            Deposits::postHold(held, done, failed);
        });
        add("saveOrUpdateCmsList", [=](const Callback<> &done, const Callback<Fault> &failed) {
            CmsList earned;
            earned.sta = CommissionSta::New;
            earned.isAuto = "F";
            earned.accnt = guest;
            earned.belongId = 3;
            earned.amount = 38;
            saveCommission(earned, {}, newTimestamp(), done, failed);
        });
        add("breakFastUsed", [=, this](const Callback<> &done, const Callback<Fault> &failed) {
            const auto meals =
                hotel->store.rowsWithFieldNames("select * from meal_today where quantity - quantity_used > 1");
            useMeal(toRecord<PackageBfDetail>(meals.last()), 1, {}, done, failed);
        });
        add("savePosAccntToMaster", [=, this](const Callback<> &done, const Callback<Fault> &failed) {
            PosBfStation station;
            station.taCode = "2000";
            chargeMealToRoom(cell("select rmno from master_base where id = ?", guest), station, done, failed);
        });
        add("addAccountByType", [](const Callback<> &done, const Callback<Fault> &failed) {
            CardBase card;
            card.innerCardNo = "1";
            card.id = 1;
            openCardAccount(card, "MON", "Dining", "", newTimestamp(),
                            {done, [done](const CardAccountMaster &) { done(); }}, failed);
        });
        add("addArAccount", [](const Callback<> &done, const Callback<Fault> &failed) {
            ArAccountDto account;
            account.name = "Harbour Ltd";
            ReceivableChanges::openAccount(account, newTimestamp(), {done, [done](Num) { done(); }}, failed);
        });
        add("saveRatecodeAdjustAndSub", [](const Callback<> &done, const Callback<Fault> &failed) {
            CodeRatecodeDetailAdjust adjustment;
            adjustment.name = "Fair";
            adjustment.isAudit = "F";
            saveRateAdjustment(adjustment, {}, newTimestamp(), done, failed);
        });
        const auto save = [](const FMasterDto &stay, const Callback<> &done, const Callback<Fault> &failed) {
            StayDesk::save(stay, {}, {done, [done](const FMasterDto &) { done(); }}, failed);
        };
        add("saveReserve", [=](const Callback<> &done, const Callback<Fault> &failed) {
            save(makeReservation("Nina Twice", 1), done, failed);
        });
        add("saveHMaster", [=](const Callback<> &done, const Callback<Fault> &failed) {
            FMasterDto account;
            account.masterBase.rsvClass = StayClass::HOUSE_ACCOUNT;
            account.masterGuest.name = "Banquets";
            save(account, done, failed);
        });
    }
    void identicalOlderEntryIsNotMistaken()
    {
        QFETCH(QString, call);
        QFETCH(Request, order);
        const auto first = sendAndWait(order);
        QVERIFY2(!first, first ? qPrintable(first->faultString) : "");
        for (const auto *kind : {"lost", "colleague"}) {
            simulateFailure(*hotel, call, kind);
            const auto lost = sendAndWait(order);
            QVERIFY2(lost && PendingRequest::isPendingFault(*lost), lost ? qPrintable(lost->faultString) : kind);
            for (const auto &request : PendingRequest::find(*lost))
                request.discard();
        }
        simulateFailure(*hotel, call, "cut");
        const auto arrived = sendAndWait(order);
        QVERIFY2(!arrived, arrived ? qPrintable(arrived->faultString) : "");
    }

    // The first room is free of charge and gets no line.
    void linkedRoomsAreChargedOnce()
    {
        const auto first = guests[0].toString(), both = FolioRequest::joinIds(guests.mid(0, 2));
        hotel->store.run("update master_base set link_id = 1 where id in (" + both + ')');
        hotel->store.run("create trigger free after insert on account when new.accnt = " + first +
                         " begin delete from account where id = new.id; end");
        AccountDto day;
        day.fixedCharge = FixedCharge();
        day.fixedCharge->taCode = "group";
        day.fixedCharge->arrangeCode = both;
        day.fixedCharge->amount = 1;
        simulateFailure(*hotel, "addRoomCharge", "cut");
        const auto fault = sendAndWait([&](const Callback<> &done, const Callback<Fault> &failed) {
            FolioChanges::addRoomCharge(day, "201", newTimestamp(), done, failed);
        });
        hotel->store.run("drop trigger free");
        QVERIFY2(!fault, fault ? qPrintable(fault->faultString) : "");
    }

    // The hotel had calculated the commission automatically.
    void changedCommissionNamesItsUser()
    {
        hotel->store.run("update cms_list set is_auto = 'T', create_user = 'ZHOU', amount = 38 where sta = 'I'");
        const auto listed = [&] {
            CmsList like;
            like.sta = CommissionSta::New;
            return toRecords<CmsList>(
                callAndWait(CmsCoodeFacadeService::listCmsList, like, QDateTime(), QDateTime(), 0, 1).results);
        };
        for (const double amount : {30., 380.}) {
            const auto before = listed();
            QCOMPARE(selfAuditError(before, "LIN"), "");
            auto changed = before.value(0);
            changed.amount = amount;
            QVERIFY(!sendAndWait([&](const Callback<> &done, const Callback<Fault> &failed) {
                saveCommission(changed, before.value(0), newTimestamp(), done, failed);
            }));
        }
        QVERIFY(!selfAuditError(listed(), "LIN").isEmpty());
    }

    // Other commissions are paid under the same number with the same amount.
    void commissionPaymentIsMatchedByRecords()
    {
        const auto pay = [&](const Callback<> &done, const Callback<Fault> &failed) {
            hotel->store.run("insert into cms_list(sta, accnt, belong_id, amount) values ('A', 1, 3, 50)");
            CmsList like;
            like.sta = CommissionSta::Audited;
            const auto open =
                callAndWait(CmsCoodeFacadeService::listCmsList, like, QDateTime(), QDateTime(), 0, 1).results;
            const auto records = toRecords<CmsList>(open);
            auto payment = *paymentOf(records);
            payment.payNo = "P1";
            payCommissions(records, payment, done, failed);
        };
        QVERIFY(!sendAndWait(pay));
        simulateFailure(*hotel, "cmsListPay", "lost");
        const auto lost = sendAndWait(pay);
        QVERIFY(lost && PendingRequest::isPendingFault(*lost));
    }

    // The result of the first request is unknown; the second one has different data.
    void uncertainRequestDoesNotBlockOthers()
    {
        using Send = std::function<void(const QString &name, const Callback<> &done, const Callback<Fault> &failed)>;
        const Send lend = [&](const QString &name, const Callback<> &done, const Callback<Fault> &failed) {
            Rental rental;
            rental.accnt = guests[0];
            rental.pluCode = name;
            Rental::lend(rental, done, failed);
        };
        const Send receiveArticles = [](const QString &name, const Callback<> &done, const Callback<Fault> &failed) {
            ArticleReceiptDto goods;
            goods.articleReceiptMaster.descript = name;
            ArticleReceiptDto::save(goods, newTimestamp(), done, failed);
        };
        const Send adjust = [](const QString &name, const Callback<> &done, const Callback<Fault> &failed) {
            CodeRatecodeDetailAdjust adjustment;
            adjustment.name = name;
            adjustment.isAudit = "F";
            saveRateAdjustment(adjustment, {}, newTimestamp(), done, failed);
        };
        for (const auto &[call, look, send] : {std::tuple("saveRental", "findRentalByAccntId", lend),
                                               {"saveOrUpdateArticleReceiptDto", "listBySyslistMeta", receiveArticles},
                                               {"saveRatecodeAdjustAndSub", "listRatecodeAdjustUnAudit", adjust}}) {
            const auto sendRequest = [&, &send = send](const char *name) {
                return sendAndWait(
                    [&](const Callback<> &done, const Callback<Fault> &failed) { send(name, done, failed); });
            };
            simulateFailure(*hotel, call, "cut");
            simulateFailure(*hotel, look, "fail");
            QVERIFY2(sendRequest("ONE"), call);
            QVERIFY2(!sendRequest("TWO"), call);
        }
    }

    void phoneAndMarketplacePaymentsArePosted()
    {
        const auto guest = guests[0];
        post(guest, "1000", 300);
        Account paid;
        paid.accnt = guest;
        paid.taCode = "9200";
        paid.arrangeCode = "98";
        paid.pay = 100;
        paid.genDate = QDateTime::currentDateTime();
        const auto scan = [&](const char *phone) {
            return callAndWait(AccountFacadeService::scanAndCharge, paid, phone, groupId, hotelId, "ALIPAY", "", "", "",
                               "", "");
        };
        QVERIFY(!(scan("280000000000000013") > 0) && !lastRefusal.isEmpty());
        QVERIFY(scan("280000000000000001") > 0);

        const auto answerFor = [&](const char *web) {
            hotel->store.run("insert or replace into master_sub(id, web_class) values (?, ?)", {guest.toDouble(), web});
        };
        answerFor("TAOBAO_FACE");
        OfflineCreditCancel none;
        none.masterId = guest;
        QVERIFY(callAndWait(OfflineCreditFacadeService::cancel, none).success);
        QVERIFY(!callAndWait(OfflineCreditFacadeService::findMain, HotelIds(), guest));
        QVERIFY(callAndWait(FAccountSubFacadeService::findTaoBaoFaceResrvListAndBalance, HotelIds(), guest).isEmpty());
        answerFor("TAOBAO_FACE");
        const auto bill = callAndWait(FAccountSubFacadeService::findTaoBaoFaceResrvListAndBalance, HotelIds(), guest);
        QCOMPARE(bill["balance"].toDouble(), 200.);
        const auto leave = [&](double balance) {
            callAndWait(FAccountSubFacadeService::updateCheckOutTaoBaoFace, HotelIds(), guest,
                        bill["accounts"].toString(), balance, "");
        };
        leave(150);
        QVERIFY2(!lastRefusal.isEmpty(), "an outdated balance must be rejected");
        leave(200);
        QVERIFY2(lastRefusal.isEmpty(), qPrintable(lastRefusal));
        QCOMPARE(cell("select sta from master_base where id = ?", guest), "O");
        QVERIFY(openLines(guest).isEmpty());
    }

    // The server failed, but the guest can still confirm the payment on the phone. It therefore stays pending, no
    // matter how much time passes.
    void failedPhonePaymentStaysPending()
    {
        const auto defaultTime = std::exchange(PendingRequest::maxDeliveryTime, std::chrono::seconds(0));
        const auto restore = qScopeGuard([=] { PendingRequest::maxDeliveryTime = defaultTime; });
        hotel->store.run("delete from scan_log");
        Account line;
        line.accnt = guests[0];
        line.taCode = "9200";
        line.arrangeCode = "98";
        line.pay = 100;
        line.genDate = newTimestamp();
        QString outcome;
        const Callback<Fault> failed{this, [&](const Fault &fault) {
                                         outcome = PendingRequest::isSafeToResend(fault) &&
                                                           PendingRequest::isPhonePayment(fault)
                                                       ? "open"
                                                       : "failed";
                                     }};
        const auto pay = [&](const QString &phoneCode) {
            outcome.clear();
            Deposits::post(line, {this, [&](Num) { outcome = "paid"; }}, failed, phoneCode);
            return QTest::qWaitFor([&] { return !outcome.isEmpty(); }, 20000) ? outcome : "no reply";
        };
        simulateFailure(*hotel, "scanAndCharge");
        QCOMPARE(pay("280000000000000001"), "open");
        QCOMPARE(pay("280000000000000002"), "open");
        line.taCode = "9000"; // the next payment is in cash
        QCOMPARE(pay({}), "open");
        outcome.clear();
        Deposits::ensureNonePending({guests[1], guests[0]}, {this, [&] { outcome = "free"; }}, failed);
        QTRY_COMPARE(outcome, "open");

        hotel->store.run("insert into scan_log(scan_channel, log_type, accnt_type, master_id, accnt, total_fee, "
                         "create_datetime, posted) values ('ALIPAY', 'NOT_IN_PMS', 'FO', ?1, ?1, 100, ?2, 0)",
                         {line.accnt.toDouble(), line.genDate});
        line.taCode = "9200";
        QCOMPARE(pay("280000000000000003"), "paid");
        QCOMPARE(balance(guests[0]), Money(-100));
        QCOMPARE(openLines(guests[0]).size(), 1);
    }

    // If a payment never arrived, it is sent again before the next one, and each is posted once.
    void lostPaymentIsSentBeforeNext()
    {
        const auto defaultTime = std::exchange(PendingRequest::maxDeliveryTime, std::chrono::seconds(0));
        const auto restore = qScopeGuard([=] { PendingRequest::maxDeliveryTime = defaultTime; });
        Account line;
        line.accnt = guests[0];
        line.taCode = "9000";
        line.arrangeCode = "98";
        std::optional<Fault> fault;
        QList<double> paid;
        const Callback<Fault> failed{this, [&](const Fault &error) { fault = error; }};
        const auto pay = [&](double amount) {
            fault = {};
            line.pay = amount;
            line.genDate = newTimestamp();
            Deposits::post(line, {this, [&, amount](Num) { paid << amount; }}, failed);
        };
        const auto booked = [&] {
            return cell("select group_concat(cast(pay as integer)) from (select pay from account where accnt = ? and "
                        "pay > 0 order by id)",
                        guests[0]);
        };
        simulateFailure(*hotel, "saveAccount", "lost");
        pay(100);
        QTRY_VERIFY(fault);
        pay(70);
        QTRY_VERIFY(fault);
        QVERIFY(PendingRequest::isAboutEarlierRequest(*fault) && PendingRequest::isSafeToResend(*fault) &&
                fault->faultString.contains("100.00"));
        QCOMPARE(booked(), "");
        // The reply is lost again, but the payment is posted.
        simulateFailure(*hotel, "saveAccount", "cut");
        fault->resendEarlierAndRetry();
        QTRY_COMPARE(paid, QList{70.});
        QCOMPARE(booked(), "100,70");

        // Resending a lost payment changes the balance, so the next payment doesn't continue by itself.
        bool isFree = false;
        simulateFailure(*hotel, "saveAccount", "lost");
        pay(30);
        QTRY_VERIFY(fault);
        fault = {};
        Deposits::ensureNonePending({guests[0]}, {this, [&] { isFree = true; }}, failed);
        QTRY_VERIFY(fault);
        std::exchange(fault, {})->resendEarlierAndRetry();
        QTRY_VERIFY(fault);
        QVERIFY(fault->isReported && PendingRequest::isAlreadySent(*fault) && !isFree);
        QCOMPARE(booked(), "100,70,30");
        Deposits::ensureNonePending({guests[0]}, {this, [&] { isFree = true; }}, failed);
        QTRY_VERIFY(isFree);

        // If another query has found the lost payment meanwhile, retrying reports that it is already posted.
        QList<Callback<>> looks;
        simulateFailure(*hotel, "saveAccount", "cut");
        for (const double amount : {20, 40}) {
            simulateFailure(*hotel, "listAccountByAccnt", "fail");
            pay(amount);
            QTRY_VERIFY(fault);
            looks << fault->retry;
        }
        PendingRequest::find(*std::exchange(fault, {})).value(0).markDoneUnreported();
        looks[1]();
        QTRY_VERIFY(fault);
        QVERIFY(PendingRequest::isAlreadySent(*fault));
        looks[0]();
        QTRY_COMPARE(paid.last(), 20.);
        QCOMPARE(booked(), "100,70,30,20");
    }

    void chargeAfterLostPaymentIsReportedAsUnsent_data()
    {
        QTest::addColumn<QString>("payment");
        QTest::addColumn<int>("failedSearches");
        QTest::newRow("the payment never arrived") << "lost" << 0;
        QTest::newRow("the payment arrived") << "cut" << 1;
        QTest::newRow("the server can't be asked") << "cut" << 2;
    }
    void chargeAfterLostPaymentIsReportedAsUnsent()
    {
        QFETCH(QString, payment);
        QFETCH(int, failedSearches);
        Account paid;
        paid.accnt = guests[0];
        paid.taCode = "9000";
        paid.arrangeCode = "98";
        paid.pay = 100;
        paid.genDate = newTimestamp();
        auto charged = paid;
        charged.taCode = "2020";
        charged.pay = 0;
        charged.charge = 58;
        charged.genDate = newTimestamp();
        simulateFailure(*hotel, "saveAccount", payment);
        for (int i = 0; i < failedSearches; ++i)
            simulateFailure(*hotel, "listAccountByAccnt", "fail");
        const auto forgetPayment = qScopeGuard([] {
            for (const auto &sent : PendingRequest::all())
                sent.discard();
        });
        for (const auto &[line, isChargeNamed] : {std::pair(paid, false), {charged, true}}) {
            std::optional<Fault> fault;
            Deposits::post(line, {}, {this, [&](const Fault &error) { fault = error; }});
            QTRY_VERIFY(fault);
            QVERIFY2(fault->faultString.contains("100.00") && fault->faultString.contains("58.00") == isChargeNamed,
                     qPrintable(fault->faultString));
        }
        QCOMPARE(cell("select count(*) from account where accnt = ? and charge > 0", guests[0]), "0");
    }

    // A half-day charge, or a minibar charge transferred from a friend's room, was lost just before the check-out.
    void pendingChargeBlocksCheckOut()
    {
        const auto defaultTime = std::exchange(PendingRequest::maxDeliveryTime, std::chrono::seconds(0));
        const auto restore = qScopeGuard([=] { PendingRequest::maxDeliveryTime = defaultTime; });
        const auto guest = guests[0], other = guests[1];
        AccountDto half;
        half.fixedCharge = FixedCharge();
        half.fixedCharge->taCode = "accnt";
        half.fixedCharge->arrangeCode = guest.toString();
        half.fixedCharge->amount = 0;
        const auto price =
            value(callAndWait(FAccountSubFacadeService::preAddRoomCharge, half).value(0), "halfDay").toDouble();
        const auto minibar = post(guest, "2020", 58);
        auto moved = openLines(guest).value(0);
        moved.actFlag = "L";
        moved.transAccnt = other;
        auto lunch = moved; // a linked room's charge, transferred with the other one
        lunch.id = minibar.toDouble() + 1;
        lunch.accnt = guests[3];
        const FolioChanges::Send transfer = [&](const Callback<> &done, const Callback<Fault> &failed) {
            AccountFacadeService::transferAccount(guest.toString(), other.toString(), "F", 1, "", {minibar.toString()},
                                                  "", done, failed);
        };
        struct Lost
        {
            const char *call;
            QList<Num> leaving;
            Num another;
            Request send;
        };
        for (const auto &[call, leaving, another, send] :
             {Lost{"addRoomCharge",
                   {guest},
                   other,
                   [&](const Callback<> &done, const Callback<Fault> &failed) {
                       FolioChanges::addRoomCharge(half, "201", newTimestamp(), done, failed);
                   }},
              Lost{"transferAccount",
                   {lunch.accnt, other},
                   guests[2],
                   [&](const Callback<> &done, const Callback<Fault> &failed) {
                       FolioChanges::changeLines({moved, lunch}, "Minibar", newTimestamp(), transfer, done, failed);
                   }}}) {
            simulateFailure(*hotel, call, "lost");
            QVERIFY(sendAndWait(send));
            int free = 0;
            std::optional<Fault> fault;
            const Callback<> go{this, [&] { ++free; }};
            const Callback<Fault> failed{this, [&](const Fault &error) { fault = error; }};
            FolioChanges::ensureNonePending({another}, go, failed);
            QCOMPARE(free, 1);
            for (const auto account : leaving) {
                fault.reset();
                FolioChanges::ensureNonePending({another, account}, go, failed);
                QTRY_VERIFY(fault);
            }
            QVERIFY(free == 1 && PendingRequest::isAboutEarlierRequest(*fault) && fault->resendEarlierAndRetry);
            // Of the selected lines, only the minibar charge is blocked by the pending transfer.
            int settled = 0;
            std::optional<Fault> held;
            const Num breakfast = minibar.toDouble() + 2;
            for (const auto line : {breakfast, minibar})
                FolioChanges::ensureNoPendingChangesTo({line}, {this, [&] { ++settled; }},
                                                       {this, [&](const Fault &error) { held = error; }});
            QTRY_COMPARE(settled + held.has_value(), 2);
            QCOMPARE(held.has_value(), another == guests[2]);
            fault->resendEarlierAndRetry();
            QTRY_COMPARE(free, 2);
        }
        QCOMPARE(balance(guest), Money(price));
        QCOMPARE(balance(other), Money(58));
    }

    void severalRoomsCheckOutOnOneBill()
    {
        const auto rooms = guests.mid(0, 3);
        for (const auto guest : rooms)
            post(guest, "1000", 100);
        post(rooms[0], "9000", 0, 250);
        checkOut(rooms);
        QVERIFY2(lastRefusal.contains("50.00"), qPrintable(lastRefusal));
        QCOMPARE(cell("select sta from master_base where id = ?", rooms[1]), "I");

        hotel->store.run("update master_base set dep = datetime('now', 'localtime', '2 days') where id = ?",
                         {rooms[1].toDouble()});
        const auto questions = callAndWait(AccountSubFacadeService::getCheckOutPromp, FolioRequest{rooms}.toDto());
        QVERIFY2(questions.join(' ').contains(cell("select rmno from master_base where id = ?", rooms[1])),
                 "the question must name the room that is booked longer");

        post(rooms[0], "9100", 0, 50);
        const auto number = checkOut(rooms);
        QVERIFY2(number > 0, qPrintable(lastRefusal));
        QCOMPARE(checkOut(rooms), number); // a repeated request returns the same settlement
        const auto state = "select occ_sta || room_sta from room_now where code = (select rmno from master_base where "
                           "id = ?)";
        for (const auto guest : rooms) {
            QCOMPARE(cell(state, guest), "VD");
            QVERIFY(openLines(guest).isEmpty());
            QCOMPARE(cell("select charge || ' ' || pay from master_base where id = ?", guest),
                     "100 100"); // the folio is settled, no matter which account paid
        }
        QVERIFY(!(post(rooms[0], "2020", 5) > 0));

        callAndWait(AccountSubFacadeService::revocationCheckOut, FolioRequest{{rooms[0]}, {}, number}.toDto());
        QVERIFY2(lastRefusal.isEmpty(), qPrintable(lastRefusal));
        QCOMPARE(cell(state, rooms[1]).left(1), "O");
        QCOMPARE(openLines(rooms[0]).size(), 3);
        QVERIFY(
            cell("select dep > datetime('now', 'localtime', '1 day') from master_base where id = ?", rooms[1]).toInt());

        callAndWait(AccountSubFacadeService::addRoomChargeAndsuspend, FolioRequest{{rooms[2]}}.toDto());
        QCOMPARE(cell("select sta from master_base where id = ?", rooms[2]), "S");
        QCOMPARE(cell(state, rooms[2]), "VD");
        QVERIFY2(post(rooms[2], "9000", 0, 100) > 0, "a guest who left without paying must be able to pay later");
    }

    // A guest has paid for another one, who has left since.
    void jointSettlementSurvivesCheckOut()
    {
        const auto host = guests[3], friends = guests[4];
        const QList<Num> lines{post(friends, "2020", 30), post(host, "9000", 0, 30)};
        FolioRequest joint{{host}}, departure{{friends}};
        joint.closeId = callAndWait(AccountSubFacadeService::anticipatedCheckOut, FolioRequest{{host}, lines}.toDto());
        post(host, "2020", 8);
        const auto bill =
            callAndWait(BillFacadeService::getXmlFormat, host.toString(), QString("205"), QString("checkoutBill"),
                        "a.accnt = " + host.toString(), QVariantMap(), 0, QVariant(), QString());
        const auto page = ReportPages::fromXml(bill.result.toString())->pages[0];
        const auto due =
            std::ranges::find_if(page, [](const PageItem &item) { return item.content.contains(u"Amount due"); });
        QVERIFY2(due != page.end() && (due + 1)->content == u"8.00", "settled lines must be neither due nor credited");
        departure.closeId = checkOut({friends});
        callAndWait(AccountSubFacadeService::revocationCheckOut, joint.toDto());
        QVERIFY2(lastRefusal.contains(cell("select rmno from master_base where id = ?", friends)),
                 qPrintable(lastRefusal));
        QCOMPARE(balance(host), Money(8));
        for (const auto &request : {departure, joint}) {
            callAndWait(AccountSubFacadeService::revocationCheckOut, request.toDto());
            QCOMPARE(lastRefusal, "");
        }
        QCOMPARE(balance(host), Money(-22));
        QCOMPARE(balance(friends), Money(30));
        for (const auto guest : {host, friends})
            for (const auto &line : openLines(guest))
                callAndWait(AccountFacadeService::balanceAccountReason, QStringList{line.id.toString()},
                            guest.toString(), "");
    }

    void undoneCheckOutRestoresNights()
    {
        const auto guest = guests[4];
        const auto room = cell("select rmno from master_base where id = ?", guest);
        const auto in = [&](int days) { return QDateTime(QDate::currentDate().addDays(days), QTime(12, 0)); };
        const auto leaves = [&] { return cell("select sta || ' ' || dep from master_base where id = ?", guest); };
        const auto staysUntil = [](const QDateTime &day) { return "I " + day.toString("yyyy-MM-dd HH:mm:ss"); };
        hotel->store.run("update master_base set dep = ? where id = ?", {in(3), guest.toDouble()});

        for (const bool isPaid : {true, false}) {
            const auto number = isPaid ? checkOut({guest}) : Num();
            if (!isPaid)
                callAndWait(AccountSubFacadeService::addRoomChargeAndsuspend, FolioRequest{{guest}}.toDto());
            QVERIFY(!leaves().startsWith("I"));
            // The room is reserved for another guest from the night after the next one.
            hotel->store.run("insert into master_base(id, master_id, sta, rmno, arr, dep) values (7, 7, 'R', ?, ?, ?)",
                             {room, in(2), in(4)});
            callAndWait(FMasterFacadeService::reCheckin, HotelIds(), guest);
            QVERIFY(lastRefusal.contains(room));
            if (isPaid) {
                callAndWait(AccountSubFacadeService::revocationCheckOut, FolioRequest{{guest}, {}, number}.toDto());
                QVERIFY(lastRefusal.contains(room));
            }
            QVERIFY(!leaves().startsWith("I"));
            hotel->store.run("delete from master_base where id = 7");
            callAndWait(FMasterFacadeService::reCheckin, HotelIds(), guest);
            QCOMPARE(leaves(), staysUntil(in(3)));
            QVERIFY2(callAndWait(AccountFacadeService::listAccountClose, guest).isEmpty(),
                     "an undone check-out must not leave a settlement");
        }
    }

    void unlinkedRoomLeavesOthersLinked()
    {
        const auto join = [&](int first, int other) {
            callAndWait(FMasterFacadeService::updateAddMasterLink, HotelIds(), guests[first], guests[other]);
        };
        join(0, 1);
        join(0, 2);
        callAndWait(FMasterFacadeService::updateDeleteMasterLink, HotelIds(), guests[2], guests[0]);
        join(0, 3);
        auto main = *callAndWait(FMasterFacadeService::findByMasterId, HotelIds(), guests[0]);
        main.masterLiveList = {StayDesk::newSharer(main)};
        callAndWait(FMasterFacadeService::updateMaster, HotelIds(), main);
        QCOMPARE(settledWith(guests[0]), (QList{guests[0], guests[3]}));
        QCOMPARE(settledWith(guests[1]), (QList{guests[1], guests[2]}));
        QCOMPARE(cell("select count(distinct link_id) from master_base where master_id = ?", guests[0]), "1");
        callAndWait(FMasterFacadeService::updateDeleteMasterLink, HotelIds(), guests[2], guests[1]);
        QCOMPARE(cell("select link_id from master_base where id = ?", guests[2]), "0");
    }

    void groupSettlementIncludesItsMembers()
    {
        const Num group = guests[0];
        hotel->store.run("update master_base set rsv_id = ?1, grp_accnt = iif(id = ?1, 0, ?1), rsv_class = iif(id = "
                         "?1, 'G', 'F') where id in (?1, ?2, ?3)",
                         {group.toDouble(), guests[1].toDouble(), guests[2].toDouble()});
        callAndWait(FMasterFacadeService::outGroup, HotelIds(),
                    *callAndWait(FMasterFacadeService::findByMasterId, HotelIds(), guests[1]));
        callAndWait(FMasterFacadeService::inGroup, HotelIds(), group,
                    *callAndWait(FMasterFacadeService::findByMasterId, HotelIds(), guests[3]));
        QCOMPARE(settledWith(group), (QList{group, guests[2], guests[3]}));
        for (int i = 0; i < 4; ++i)
            post(guests[i], "2020", 1 << i);
        QCOMPARE(FolioSummary::of(callAndWait(AccountFacadeService::findPreAccountInfoLink, group)).balance, Money(13));
        Money charged;
        for (const auto &room : callAndWait(AccountFacadeService::listResrvAllAccount, group, true))
            charged = charged + Money(value(room, "charge").toDouble());
        QCOMPARE(charged, Money(13));
    }
};

QTEST_GUILESS_MAIN(FolioTest)
#include "folio.moc"
