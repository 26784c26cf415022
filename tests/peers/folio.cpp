#include "open_hotel.h"

#include "base/rows.h"
#include "hotel/article/article_receipt.h"
#include "hotel/bill/bill_service.h"
#include "hotel/calls/common_service.h"
#include "hotel/calls/underway.h"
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

// What happens on a guest's account, with the program's own services.
class FolioTest : public QObject
{
    Q_OBJECT

    using Order = std::function<void(const Reply<> &done, const Reply<Fault> &failed)>;

    QTemporaryDir folder;
    std::unique_ptr<PracticeHotel> hotel;
    QList<Num> guests; // in house, one a room, without anything on their folios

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
        return ask(AccountFacadeService::saveAccount, line);
    }
    Money balance(Num accnt) { return FolioSummary::of(ask(AccountFacadeService::findPreAccountInfo, accnt)).balance; }
    QList<Account> open(Num accnt) { return ask(AccountFacadeService::listAccountByAccnt, accnt, true, true); }
    QString cell(const char *sql, Num accnt) { return hotel->store.cell(sql, {accnt.toDouble()}).toString(); }
    Num checkOut(const QList<Num> &accounts)
    {
        return ask(AccountSubFacadeService::checkOut, Account(), FolioRequest::listed(accounts));
    }
    // Whose rooms a party settles together, in their order.
    QList<Num> settledWith(Num stay)
    {
        QList<Num> rooms;
        for (const auto &room : FolioView{*ask(FMasterFacadeService::findByMasterId, HotelIds(), stay)}.rooms(true))
            rooms << room.accnt;
        return rooms;
    }

private Q_SLOTS:
    void initTestCase() { QVERIFY(hotel = openHotel(folder.path())); }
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
        ask(AccountFacadeService::balanceAccountReason, wrong, guest.toString(), "typed twice");
        QVERIFY2(
            cell("select gen_date > datetime('now', 'localtime', '-1 hour') from account where accnt = ? and charge "
                 "= -58",
                 guest)
                .toInt(),
            "it belongs to the shift that is open now");
        QCOMPARE(balance(guest), Money(388.1));
        ask(AccountFacadeService::balanceAccountReason, wrong, guest.toString(), "typed twice");
        QVERIFY2(!refusal.isEmpty(), "what was reversed can't be reversed again");

        // The part counts for the cashier and the day of the line.
        hotel->store.run("update account set biz_date = datetime(biz_date, '-1 day'), create_user = 'CHEN', cashier = "
                         "3 where id = ?",
                         {room.toDouble()});
        FolioRequest split;
        split.line = open(guest).value(0);
        split.part = 88.05;
        ask(AccountSubFacadeService::splitAccount, split.dto());
        QCOMPARE(open(guest).size(), 2);
        QCOMPARE(balance(guest), Money(388.1));
        QCOMPARE(
            hotel->store
                .cell("select total(charge) from account where create_user = 'CHEN' and cashier = 3 and biz_date < "
                      "(select biz_date from business_day)")
                .toDouble(),
            388.1);
        ask(AccountSubFacadeService::splitAccount, split.dto());
        QVERIFY2(!refusal.isEmpty(), "an answer that got lost splits nothing twice");

        ask(AccountFacadeService::transferAccount, guest.toString(), other.toString(), "F", 1, "company pays",
            QStringList{room.toString()}, "");
        QCOMPARE(balance(guest), Money(88.05));
        QCOMPARE(balance(other), Money(300.05));
        QCOMPARE(open(guest).size(), 1);

        // What a company pays it owes once, however the payment is cut.
        const auto owed = [&] { return cell("select balance from receivable where id = ?", 801).toDouble(); };
        const auto before = owed();
        split.line.id = post(other, "9500", 0, 300, "CAR801");
        split.line.charge = 0;
        split.line.pay = 300;
        split.part = 100;
        ask(AccountSubFacadeService::splitAccount, split.dto());
        QVERIFY2(refusal.isEmpty(), qPrintable(refusal));
        QCOMPARE(owed(), before + 300);
    }

    // Each reservation has a folio of its own, and who won't come gets back what was paid for it.
    void aDepositIsPaidBack()
    {
        const Num mine = 10101, other = 10102;
        post(mine, "9000", 0, 200);
        post(other, "9000", 0, 500);
        ask(FMasterFacadeService::cancelResrv, HotelIds(), mine, "", "", "F");
        QCOMPARE(ask(AccountSubFacadeService::getChargeAndPay, FolioRequest{{mine}}.dto()), "0.00,200.00");
        QVERIFY2(post(mine, "9001", 0, -200) > 0, qPrintable(refusal));
        QVERIFY2(checkOut({mine}) > 0, qPrintable(refusal));
        QVERIFY2(!(post(mine, "9001", 0, -200) > 0), "it is settled");
        QCOMPARE(balance(other), Money(-500));
    }

    // Whoever leaves the room behind, or the house account, by mistake or not: nothing is lost and all can be mended.
    void whatAGuestLeavesBehind()
    {
        const auto guest = guests[0], sharer = guests[1];
        hotel->store.run("update master_base set master_id = ? where id = ?", {guest.toDouble(), sharer.toDouble()});
        post(sharer, "2020", 58);
        ask(FMasterFacadeService::deleteMaster, HotelIds(), sharer);
        QCOMPARE(balance(guest), Money(58));

        // The check-in of one of two was a mistake, and then of both.
        const auto inHouse = [&] {
            return hotel->store
                .cell("select count(*) from master_base where master_id = ? and sta = 'I'", {guests[3].toDouble()})
                .toInt();
        };
        hotel->store.run("update master_base set (master_id, rmno) = (select id, rmno from master_base where id = ?) "
                         "where id = ?",
                         {guests[3].toDouble(), guests[4].toDouble()});
        ask(FMasterFacadeService::cancelCheckIn, HotelIds(), guests[4], true);
        QCOMPARE(inHouse(), 1);
        ask(FMasterFacadeService::checkIn, HotelIds(), Num(), QStringList{guests[4].toString()});
        QCOMPARE(inHouse(), 2);
        ask(FMasterFacadeService::cancelCheckIn, HotelIds(), guests[3], false);
        QCOMPARE(inHouse(), 0);

        const auto late = guests[2];
        const auto deposit = post(late, "9000", 0, 500);
        ask(FMasterFacadeService::cancelCheckIn, HotelIds(), late, false);
        QVERIFY(!refusal.isEmpty());
        ask(AccountFacadeService::balanceAccountReason, QStringList{deposit.toString()}, late.toString(), "");
        ask(FMasterFacadeService::cancelCheckIn, HotelIds(), late, false);
        QVERIFY2(refusal.isEmpty(), qPrintable(refusal));

        // Somebody else has the room of who was cancelled.
        const Num gone = hotel->store.cell("select min(id) from master_base where sta = 'R' and rmno <> ''").toDouble();
        hotel->store.run(
            "update master_base set sta = 'X', rmno = (select rmno from master_base where id = ?2) where id = ?1",
            {gone.toDouble(), guest.toDouble()});
        auto cancelled = *ask(FMasterFacadeService::findByMasterId, HotelIds(), gone);
        cancelled.masterBase.rmno = "";
        ask(FMasterFacadeService::updateMaster, HotelIds(), cancelled);
        QVERIFY2(refusal.isEmpty(), qPrintable(refusal));

        const Num house = 10090;
        const auto number = checkOut({house});
        ask(AccountSubFacadeService::revocationCheckOut, FolioRequest{{house}, {}, number}.dto());
        QVERIFY2(refusal.isEmpty(), qPrintable(refusal));
    }

    void closedBooksTakeNothing()
    {
        using namespace AccountCashierLogFacadeService;
        ask(updateCloseCahsier, HotelIds(), "LIN", "", "1", QDateTime());
        QVERIFY(!(post(guests[0], "9000", 0, 100) > 0) && !refusal.isEmpty());
        ask(updateOpenCahsier, HotelIds(), "LIN", "", "1", QDateTime());
        QVERIFY(post(guests[0], "9000", 0, 100) > 0);
    }

    void aSettledLineStaysAsItIs()
    {
        const auto guest = guests[0];
        const QList<Num> lines{post(guest, "2020", 58), post(guest, "9000", 0, 58)};
        post(guest, "1000", 388);
        const FolioRequest part{{guest}, lines};
        QCOMPARE(ask(AccountSubFacadeService::getChargeAndPay, part.dto()), "58.00,58.00");
        // The answer gets lost, and the check-out is asked for again.
        trouble(*hotel, "anticipatedCheckOut", "cut");
        for (int i = 0; i < 2; ++i) {
            Num number;
            bool done = false;
            FolioChanges::settleLines(part,
                                      {this,
                                       [&](Num given) {
                                           number = given;
                                           done = true;
                                       }},
                                      {this, [&](const Fault &) { done = true; }});
            wait(done);
            QVERIFY(number > 0);
            QCOMPARE(cell("select max(close_id) from account where accnt = ?", guest), number.toString());
        }
        QCOMPARE(open(guest).size(), 1);
        const QStringList settled{lines[0].toString()};
        ask(AccountFacadeService::balanceAccountReason, settled, guest.toString(), "");
        QVERIFY(!refusal.isEmpty());
        ask(AccountFacadeService::transferAccount, guest.toString(), guests[1].toString(), "F", 1, "", settled, "");
        QVERIFY(!refusal.isEmpty());
        QCOMPARE(balance(guest), Money(388));
    }

    void aRoomIsChargedAsItWasShown()
    {
        AccountDto request;
        request.fixedCharge = FixedCharge();
        request.fixedCharge->taCode = "group";
        request.fixedCharge->arrangeCode = FolioRequest::listed(guests.mid(0, 2));
        request.fixedCharge->amount = -1;
        const auto rooms = ask(FAccountSubFacadeService::preAddRoomCharge, request);
        QCOMPARE(rooms.size(), 2);
        QCOMPARE(balance(guests[0]), Money(0));
        Money charged = 0;
        for (const auto &[days, shown] : {std::pair(0, "halfDay"), {1, "wholeDay"}}) {
            request.fixedCharge->amount = days;
            QCOMPARE(ask(FAccountSubFacadeService::addRoomCharge, request), "SUCCESS");
            const Money day = value(rooms[1], shown).toDouble();
            QVERIFY(day > Money(0));
            QCOMPARE(balance(guests[1]), charged += day);
        }
    }

    // Who owed nothing can be called back, too, and takes nobody else's bill along.
    void anEmptyFolioIsSettledLikeOthers()
    {
        QList<Num> numbers;
        for (const auto guest : {guests[0], guests[1]})
            numbers += checkOut({guest});
        QVERIFY(numbers[0] > 0 && numbers[1] > numbers[0]);
        const auto settlements = ask(AccountFacadeService::listAccountClose, guests[0]);
        QCOMPARE(value(settlements.value(settlements.size() - 1), "closeId").toDouble(), numbers[0].toDouble());
        ask(AccountSubFacadeService::revocationCheckOut, FolioRequest{{guests[0]}, {}, numbers[0]}.dto());
        QCOMPARE(cell("select sta from master_base where id = ?", guests[0]), "I");
        QCOMPARE(cell("select sta from master_base where id = ?", guests[1]), "O");
        ask(AccountSubFacadeService::revocationCheckOut, FolioRequest{{guests[1]}, {}, numbers[1]}.dto());
    }

    // Whoever is asked for it: of a room that was settled with another one, without what a company pays.
    void aSettlementHasOneInvoice()
    {
        const auto main = guests[0], other = guests[1], friends = guests[2];
        const auto share = [&](Num with) {
            hotel->store.run("update master_base set master_id = ? where id = ?", {with.toDouble(), other.toDouble()});
        };
        share(main);
        const QList<Num> lines{post(main, "2020", 60), post(other, "2020", 30), post(other, "9500", 0, 50, "CAR801"),
                               post(friends, "2020", 20), post(other, "9000", 0, 60)};
        const auto number = ask(AccountSubFacadeService::anticipatedCheckOut, FolioRequest{{main}, lines}.dto());
        for (const auto guest : {main, other, friends}) {
            QCOMPARE(ask(FMasterFacadeService::findInvoiceSumCharge, HotelIds(), guest), 60);
            const auto listed = ask(FCommonFacadeService::listBySyslistMeta, HotelIds(), "list_close_id_f",
                                    "a.hotel_id = 9 and a.accnt = '" + guest.toString() + "'");
            QCOMPARE(listed.size(), 1);
            QCOMPARE(value(listed[0], "charge").toDouble(), 60);
        }
        InvoceDto request;
        const auto issue = [&](const char *kind, const QString &bill) {
            request.accntType = kind;
            request.closeIds = {bill};
            ask(AccountSubFacadeService::saveInvoceInterface, Num(2), Num(9), request);
            return refusal.isEmpty()
                       ? hotel->store.cell("select accnt || ' ' || amount from receipt where close_id = ?", {bill})
                             .toString()
                       : "refused";
        };
        QCOMPARE(issue("FO", number.toString()), main.toString() + " 60");
        // Two that went to a room and to a company, and one that was paid.
        QCOMPARE(issue("POS", "B0001") + issue("POS", "R0003") + issue("POS", "R0002"), "refusedrefused0 92");
        share(other);
    }

    // The answer got lost, nobody could look, and the same is ordered again.
    void whatMayHaveArrivedIsLookedForFirst()
    {
        const auto guest = guests[0];
        AccountDto day;
        day.fixedCharge = FixedCharge();
        day.fixedCharge->taCode = "accnt";
        day.fixedCharge->arrangeCode = guest.toString();
        day.fixedCharge->amount = 1;
        const auto price = value(ask(FAccountSubFacadeService::preAddRoomCharge, day).value(0), "wholeDay").toDouble();
        const auto charge = [&](const Reply<> &done, const Reply<Fault> &failed) {
            FolioChanges::addRoomCharge(day, "805", newMoment(), done, failed);
        };
        Num latest;
        Account first;
        const auto readLatest = [&] {
            const auto settlements = ask(AccountFacadeService::listAccountClose, guest);
            latest = settlements.isEmpty() ? Num() : Num(value(settlements.last(), "closeId").toDouble());
            first = open(guest).value(0);
        };
        const auto takeBack = [&](const Reply<> &done, const Reply<Fault> &failed) {
            FolioChanges::takeBack(guest, latest, newMoment(), done, failed);
        };
        const auto settle = [&](double amount) {
            const FolioRequest part{{guest}, {post(guest, "2020", amount), post(guest, "9000", 0, amount)}};
            QVERIFY(ask(AccountSubFacadeService::anticipatedCheckOut, part.dto()) > 0);
        };
        const auto changes = [&](const FolioChanges::Send &send, const QString &mark, double by = 0, Num to = {}) {
            return [=, &first](const Reply<> &done, const Reply<Fault> &failed) {
                auto then = first;
                then.charge -= by;
                then.actFlag = mark;
                then.transAccnt = to;
                FolioChanges::changeLines({then}, "Minibar", newMoment(), send, done, failed);
            };
        };
        const FolioChanges::Send split = [&](const Reply<> &done, const Reply<Fault> &failed) {
            FolioRequest request;
            request.line = first;
            request.part = 1;
            AccountSubFacadeService::splitAccount(request.dto(), done, failed);
        };
        const FolioChanges::Send reverse = [&](const Reply<> &done, const Reply<Fault> &failed) {
            AccountFacadeService::balanceAccountReason({first.id.toString()}, guest.toString(), "", done, failed);
        };
        const FolioChanges::Send transfer = [&](const Reply<> &done, const Reply<Fault> &failed) {
            AccountFacadeService::transferAccount(guest.toString(), guests[1].toString(), "F", 1, "",
                                                  {first.id.toString()}, "", done, failed);
        };
        FixedCharge nightly;
        nightly.accnt = guest;
        nightly.taCode = "2000";
        nightly.createDatetime = newMoment();
        const auto chargeNightly = [&](const Reply<> &done, const Reply<Fault> &failed) {
            nightly.amount += 30; // in the same form, and yet another one
            FolioChanges::addFixedCharge(nightly, done, failed);
        };
        const auto lend = [&](const Reply<> &done, const Reply<Fault> &failed) {
            Rental umbrella;
            umbrella.accnt = guest;
            umbrella.pluCode = "UMB";
            umbrella.beginDatetime = newMoment();
            Rental::lend(umbrella, done, failed);
        };
        const auto takeIn = [&](const Reply<> &done, const Reply<Fault> &failed) {
            ArticleReceiptDto goods;
            goods.articleReceiptMaster.descript = "Minibar";
            goods.articleReceiptDetails = {ArticleReceiptDetail()};
            ArticleReceiptDto::save(goods, newMoment(), done, failed);
        };
        const auto invoice = [&](const Reply<> &done, const Reply<Fault> &failed) {
            InvoceDto request;
            request.accntType = "FO";
            settle(10); // each settlement has one
            readLatest();
            request.closeIds = {latest.toString()};
            InvoceDto::send(request, guest.toString(), newMoment(), done, failed);
        };
        OfflineCreditExtend guarantee;
        guarantee.masterId = hotel->store.cell("select id from master_sub where web_class = 'TAOBAO_FACE'").toDouble();
        guarantee.checkOut = QDateTime::currentDateTime().addDays(100);
        const auto extend = [&](const Reply<> &done, const Reply<Fault> &failed) {
            guarantee.checkOut = guarantee.checkOut.addDays(1);
            OfflineCreditExtend::send(guarantee, done, failed);
        };
        for (int i = 0; i < 4; ++i)
            post(guest, "2020", 5);
        settle(20);
        settle(30);
        const auto lines = [&] {
            return int(open(guest).size() +
                       ask(AccountFacadeService::listFixedCharge, HotelIds(), QString("MASTER"), guest).size()) +
                   hotel->store
                       .cell("select (select count(*) from rental) + (select count(*) from article_receipt_master) + "
                             "(select count(*) from receipt) + (select count(*) from offline_credit_extend)")
                       .toInt();
        };

        struct Sent
        {
            const char *call, *look;
            Order send;
            int adds;              // lines that are open then
            bool isListed = false; // what looks like it is listed before it leaves
        };
        for (const auto &[call, look, send, adds, isListed] :
             {Sent{"addRoomCharge", "listAccountByAccnt", charge, 1, true},
              Sent{"revocationCheckOut", "listAccountClose", takeBack, 2},
              Sent{"splitAccount", "listAccountByAccnt", changes(split, "", 1), 1},
              Sent{"balanceAccountReason", "listAccountByAccnt", changes(reverse, "C"), -1},
              Sent{"transferAccount", "listAccountByAccnt", changes(transfer, "L", 0, guests[1]), -1},
              Sent{"updateFixedCharge", "listFixedCharge", chargeNightly, 1, true},
              Sent{"saveRental", "findRentalByAccntId", lend, 1, true},
              Sent{"saveOrUpdateArticleReceiptDto", "listBySyslistMeta", takeIn, 1, true},
              Sent{"saveInvoceInterface", "listBySyslistMeta", invoice, 1, true},
              Sent{"extend", "findMain", extend, 1}}) {
            const auto order = [&, &send = send] {
                std::optional<Fault> fault;
                bool done = false;
                send({this, [&] { done = true; }}, {this, [&](const Fault &why) {
                                                        fault = why;
                                                        done = true;
                                                    }});
                wait(done);
                return fault;
            };
            const int before = lines();
            readLatest();
            trouble(*hotel, call, "cut");
            QVERIFY2(!order(), call); // it was there
            QCOMPARE(lines(), before + adds);
            if (adds == 2)
                settle(30);

            // Neither the one before nor a colleague's is this one.
            for (const auto *kind : {"lost", "colleague"}) {
                if (!isListed && kind == QByteArray("colleague"))
                    continue;
                readLatest();
                trouble(*hotel, call, kind);
                const auto lost = order();
                QVERIFY2(lost && Underway::isOpen(*lost), call);
                for (const auto &sent : Underway::of(*lost))
                    sent.forget();
            }

            const int now = lines();
            readLatest();
            trouble(*hotel, call, "cut");
            trouble(*hotel, look, "fail");
            if (isListed)
                trouble(*hotel, look, ""); // the latest comes first
            const auto unknown = order();
            QVERIFY2(unknown && Underway::isOpen(*unknown) && !Underway::mayResend(*unknown), call);
            QCOMPARE(lines(), now + adds);
            readLatest();
            const auto told = order();
            QVERIFY2(told && told->kind == Fault::Business, call);
            QCOMPARE(lines(), now + adds);
        }
        QVERIFY(balance(guest) >= Money(2 * price));

        // A colleague has moved the line that was to be reversed or split.
        readLatest();
        ask(AccountFacadeService::transferAccount, guest.toString(), guests[1].toString(), "F", 1, "",
            QStringList{first.id.toString()}, "");
        for (const auto &[call, order] :
             {std::pair("balanceAccountReason", changes(reverse, "C")), {"splitAccount", changes(split, "", 1)}}) {
            trouble(*hotel, call, "lost");
            std::optional<Fault> fault;
            order({}, {this, [&](const Fault &why) { fault = why; }});
            QTRY_VERIFY2(fault && Underway::isOpen(*fault), call);
            Underway::of(*fault).first().forget();
        }
    }

    // Where the hotel is gone just after a change, nothing else is said to have gone through that never left.
    void whatNeverLeftIsSaidToBe()
    {
        Accredit held;
        held.accnt = guests[0];
        held.accntType = "F";
        held.taCode = "9110";
        held.amount = 300;
        held.createDatetime = newMoment();
        trouble(*hotel, "listAccreditTagR", "cut&times=2");
        const auto fault = sent([&](const Reply<> &done, const Reply<Fault> &failed) {
            const auto hold = [=] { Deposits::hold(held, done, failed); };
            AccountFacadeService::updateTaremark(0, "", {done, hold}, failed);
        });
        QVERIFY(fault);
        QCOMPARE(fault->faultString, standardText("Client.Error.MessageSend"));
    }

    // One that is there already, and one that a colleague makes at that moment, aren't the one that got lost.
    void whatLooksTheSameIsAnotherOne_data()
    {
        QTest::addColumn<QString>("call");
        QTest::addColumn<Order>("order");
        const auto add = [](const char *call, const Order &order) { QTest::addRow("%s", call) << call << order; };
        const auto guest = guests[0];
        add("saveAccredit", [=](const Reply<> &done, const Reply<Fault> &failed) {
            Accredit held;
            held.accnt = guest;
            held.accntType = "F";
            held.taCode = "9110";
            held.amount = 300;
            held.createDatetime = newMoment();
            Deposits::hold(held, done, failed);
        });
        add("saveOrUpdateCmsList", [=](const Reply<> &done, const Reply<Fault> &failed) {
            CmsList earned;
            earned.sta = CommissionSta::New;
            earned.isAuto = "F";
            earned.accnt = guest;
            earned.belongId = 3;
            earned.amount = 38;
            saveCommission(earned, {}, newMoment(), done, failed);
        });
        add("breakFastUsed", [=, this](const Reply<> &done, const Reply<Fault> &failed) {
            const auto meals = hotel->store.objects("select * from meal_today where quantity - quantity_used > 1");
            useMeal(toRecord<PackageBfDetail>(meals.last()), 1, {}, done, failed);
        });
        add("savePosAccntToMaster", [=, this](const Reply<> &done, const Reply<Fault> &failed) {
            PosBfStation station;
            station.taCode = "2000";
            postMeal(cell("select rmno from master_base where id = ?", guest), station, done, failed);
        });
        add("addAccountByType", [](const Reply<> &done, const Reply<Fault> &failed) {
            CardBase card;
            card.innerCardNo = "1";
            card.id = 1;
            openCardAccount(card, "MON", "Dining", "", newMoment(),
                            {done, [done](const CardAccountMaster &) { done(); }}, failed);
        });
        add("addArAccount", [](const Reply<> &done, const Reply<Fault> &failed) {
            ArAccountDto account;
            account.name = "Harbour Ltd";
            ReceivableChanges::open(account, newMoment(), {done, [done](Num) { done(); }}, failed);
        });
        add("saveRatecodeAdjustAndSub", [](const Reply<> &done, const Reply<Fault> &failed) {
            CodeRatecodeDetailAdjust adjustment;
            adjustment.name = "Fair";
            adjustment.isAudit = "F";
            saveRateAdjustment(adjustment, {}, newMoment(), done, failed);
        });
        const auto save = [](const FMasterDto &stay, const Reply<> &done, const Reply<Fault> &failed) {
            StayDesk::save(stay, {}, {done, [done](const FMasterDto &) { done(); }}, failed);
        };
        add("saveReserve", [=](const Reply<> &done, const Reply<Fault> &failed) {
            save(reservationFor("Nina Twice", 1), done, failed);
        });
        add("saveHMaster", [=](const Reply<> &done, const Reply<Fault> &failed) {
            FMasterDto account;
            account.masterBase.rsvClass = StayClass::HOUSE_ACCOUNT;
            account.masterGuest.name = "Banquets";
            save(account, done, failed);
        });
    }
    void whatLooksTheSameIsAnotherOne()
    {
        QFETCH(QString, call);
        QFETCH(Order, order);
        const auto first = sent(order);
        QVERIFY2(!first, first ? qPrintable(first->faultString) : "");
        for (const auto *kind : {"lost", "colleague"}) {
            trouble(*hotel, call, kind);
            const auto lost = sent(order);
            QVERIFY2(lost && Underway::isOpen(*lost), lost ? qPrintable(lost->faultString) : kind);
            for (const auto &one : Underway::of(*lost))
                one.forget();
        }
        trouble(*hotel, call, "cut");
        const auto arrived = sent(order);
        QVERIFY2(!arrived, arrived ? qPrintable(arrived->faultString) : "");
    }

    // The first of them is free, and gets no line.
    void linkedRoomsAreChargedOnce()
    {
        const auto first = guests[0].toString(), both = FolioRequest::listed(guests.mid(0, 2));
        hotel->store.run("update master_base set link_id = 1 where id in (" + both + ')');
        hotel->store.run("create trigger free after insert on account when new.accnt = " + first +
                         " begin delete from account where id = new.id; end");
        AccountDto day;
        day.fixedCharge = FixedCharge();
        day.fixedCharge->taCode = "group";
        day.fixedCharge->arrangeCode = both;
        day.fixedCharge->amount = 1;
        trouble(*hotel, "addRoomCharge", "cut");
        const auto fault = sent([&](const Reply<> &done, const Reply<Fault> &failed) {
            FolioChanges::addRoomCharge(day, "201", newMoment(), done, failed);
        });
        hotel->store.run("drop trigger free");
        QVERIFY2(!fault, fault ? qPrintable(fault->faultString) : "");
    }

    // Also where the hotel had worked it out by itself.
    void whoRaisesACommissionHasEnteredIt()
    {
        hotel->store.run("update cms_list set is_auto = 'T', create_user = 'ZHOU', amount = 38 where sta = 'I'");
        const auto listed = [&] {
            CmsList like;
            like.sta = CommissionSta::New;
            return asRecords<CmsList>(
                ask(CmsCoodeFacadeService::listCmsList, like, QDateTime(), QDateTime(), 0, 1).results);
        };
        for (const double amount : {30., 380.}) {
            const auto before = listed();
            QCOMPARE(enteredByAuditor(before, "LIN"), "");
            auto changed = before.value(0);
            changed.amount = amount;
            QVERIFY(!sent([&](const Reply<> &done, const Reply<Fault> &failed) {
                saveCommission(changed, before.value(0), newMoment(), done, failed);
            }));
        }
        QVERIFY(!enteredByAuditor(listed(), "LIN").isEmpty());
    }

    // Under one number for the same amount, and yet others are paid.
    void aPaymentOfCommissionsIsKnownByItsRecords()
    {
        const auto pay = [&](const Reply<> &done, const Reply<Fault> &failed) {
            hotel->store.run("insert into cms_list(sta, accnt, belong_id, amount) values ('A', 1, 3, 50)");
            CmsList like;
            like.sta = CommissionSta::Audited;
            const auto open = ask(CmsCoodeFacadeService::listCmsList, like, QDateTime(), QDateTime(), 0, 1).results;
            const auto records = asRecords<CmsList>(open);
            auto payment = *paymentOf(records);
            payment.payNo = "P1";
            payCommissions(records, payment, done, failed);
        };
        QVERIFY(!sent(pay));
        trouble(*hotel, "cmsListPay", "lost");
        const auto lost = sent(pay);
        QVERIFY(lost && Underway::isOpen(*lost));
    }

    // Nobody knows whether the first is there; the second is another one.
    void whatIsUnknownHoldsUpNothingElse()
    {
        using Send = std::function<void(const QString &name, const Reply<> &done, const Reply<Fault> &failed)>;
        const Send lend = [&](const QString &name, const Reply<> &done, const Reply<Fault> &failed) {
            Rental rental;
            rental.accnt = guests[0];
            rental.pluCode = name;
            Rental::lend(rental, done, failed);
        };
        const Send takeIn = [](const QString &name, const Reply<> &done, const Reply<Fault> &failed) {
            ArticleReceiptDto goods;
            goods.articleReceiptMaster.descript = name;
            ArticleReceiptDto::save(goods, newMoment(), done, failed);
        };
        const Send adjust = [](const QString &name, const Reply<> &done, const Reply<Fault> &failed) {
            CodeRatecodeDetailAdjust adjustment;
            adjustment.name = name;
            adjustment.isAudit = "F";
            saveRateAdjustment(adjustment, {}, newMoment(), done, failed);
        };
        for (const auto &[call, look, send] : {std::tuple("saveRental", "findRentalByAccntId", lend),
                                               {"saveOrUpdateArticleReceiptDto", "listBySyslistMeta", takeIn},
                                               {"saveRatecodeAdjustAndSub", "listRatecodeAdjustUnAudit", adjust}}) {
            const auto order = [&, &send = send](const char *name) {
                return sent([&](const Reply<> &done, const Reply<Fault> &failed) { send(name, done, failed); });
            };
            trouble(*hotel, call, "cut");
            trouble(*hotel, look, "fail");
            QVERIFY2(order("ONE"), call);
            QVERIFY2(!order("TWO"), call);
        }
    }

    // By the guest's phone, and by the marketplace that guarantees the stay.
    void othersPayToo()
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
            return ask(AccountFacadeService::scanAndCharge, paid, phone, groupId, hotelId, "ALIPAY", "", "", "", "",
                       "");
        };
        QVERIFY(!(scan("280000000000000013") > 0) && !refusal.isEmpty());
        QVERIFY(scan("280000000000000001") > 0);

        const auto answerFor = [&](const char *web) {
            hotel->store.run("insert or replace into master_sub(id, web_class) values (?, ?)", {guest.toDouble(), web});
        };
        answerFor("TAOBAO_FACE");
        OfflineCreditCancel none;
        none.masterId = guest;
        QVERIFY(ask(OfflineCreditFacadeService::cancel, none).success);
        QVERIFY(!ask(OfflineCreditFacadeService::findMain, HotelIds(), guest));
        QVERIFY(ask(FAccountSubFacadeService::findTaoBaoFaceResrvListAndBalance, HotelIds(), guest).isEmpty());
        answerFor("TAOBAO_FACE");
        const auto bill = ask(FAccountSubFacadeService::findTaoBaoFaceResrvListAndBalance, HotelIds(), guest);
        QCOMPARE(bill["balance"].toDouble(), 200.);
        const auto leave = [&](double balance) {
            ask(FAccountSubFacadeService::updateCheckOutTaoBaoFace, HotelIds(), guest, bill["accounts"].toString(),
                balance, "");
        };
        leave(150);
        QVERIFY2(!refusal.isEmpty(), "the bill is another one");
        leave(200);
        QVERIFY2(refusal.isEmpty(), qPrintable(refusal));
        QCOMPARE(cell("select sta from master_base where id = ?", guest), "O");
        QVERIFY(open(guest).isEmpty());
    }

    // The hotel failed, and the guest still has the question on the phone: no time that passes makes another payment
    // safe.
    void aPhonePaymentStaysOpen()
    {
        const auto usual = std::exchange(Underway::longestWay, std::chrono::seconds(0));
        const auto mend = qScopeGuard([=] { Underway::longestWay = usual; });
        hotel->store.run("delete from scan_log");
        Account line;
        line.accnt = guests[0];
        line.taCode = "9200";
        line.arrangeCode = "98";
        line.pay = 100;
        line.genDate = newMoment();
        QString outcome;
        const Reply<Fault> failed{this, [&](const Fault &fault) {
                                      outcome =
                                          Underway::mayResend(fault) && Underway::isOnPhone(fault) ? "open" : "failed";
                                  }};
        const auto pay = [&](const QString &phoneCode) {
            outcome.clear();
            Deposits::post(line, {this, [&](Num) { outcome = "paid"; }}, failed, phoneCode);
            return QTest::qWaitFor([&] { return !outcome.isEmpty(); }, 20000) ? outcome : "no answer";
        };
        trouble(*hotel, "scanAndCharge");
        QCOMPARE(pay("280000000000000001"), "open");
        QCOMPARE(pay("280000000000000002"), "open");
        line.taCode = "9000"; // in cash
        QCOMPARE(pay({}), "open");
        outcome.clear();
        Deposits::afterEarlier({guests[1], guests[0]}, {this, [&] { outcome = "free"; }}, failed);
        QTRY_COMPARE(outcome, "open");

        hotel->store.run("insert into scan_log(scan_channel, log_type, accnt_type, master_id, accnt, total_fee, "
                         "create_datetime, posted) values ('ALIPAY', 'NOT_IN_PMS', 'FO', ?1, ?1, 100, ?2, 0)",
                         {line.accnt.toDouble(), line.genDate});
        line.taCode = "9200";
        QCOMPARE(pay("280000000000000003"), "paid");
        QCOMPARE(balance(guests[0]), Money(-100));
        QCOMPARE(open(guests[0]).size(), 1);
    }

    // Who takes another payment behind one that never arrived has both in the books, each once.
    void whatGotLostGoesFirst()
    {
        const auto usual = std::exchange(Underway::longestWay, std::chrono::seconds(0));
        const auto mend = qScopeGuard([=] { Underway::longestWay = usual; });
        Account line;
        line.accnt = guests[0];
        line.taCode = "9000";
        line.arrangeCode = "98";
        std::optional<Fault> fault;
        QList<double> paid;
        const Reply<Fault> failed{this, [&](const Fault &why) { fault = why; }};
        const auto pay = [&](double amount) {
            fault = {};
            line.pay = amount;
            line.genDate = newMoment();
            Deposits::post(line, {this, [&, amount](Num) { paid << amount; }}, failed);
        };
        const auto booked = [&] {
            return cell("select group_concat(cast(pay as integer)) from (select pay from account where accnt = ? and "
                        "pay > 0 order by id)",
                        guests[0]);
        };
        trouble(*hotel, "saveAccount", "lost");
        pay(100);
        QTRY_VERIFY(fault);
        pay(70);
        QTRY_VERIFY(fault);
        QVERIFY(Underway::isEarlier(*fault) && Underway::mayResend(*fault) && fault->faultString.contains("100.00"));
        QCOMPARE(booked(), "");
        // The answer gets lost once more, but the payment is there.
        trouble(*hotel, "saveAccount", "cut");
        fault->earlierFirst();
        QTRY_COMPARE(paid, QList{70.});
        QCOMPARE(booked(), "100,70");

        // It is a part of what is owed: who wants to pay that is told, and nothing else follows.
        bool isFree = false;
        trouble(*hotel, "saveAccount", "lost");
        pay(30);
        QTRY_VERIFY(fault);
        fault = {};
        Deposits::afterEarlier({guests[0]}, {this, [&] { isFree = true; }}, failed);
        QTRY_VERIFY(fault);
        std::exchange(fault, {})->earlierFirst();
        QTRY_VERIFY(fault);
        QVERIFY(fault->isTold && Underway::isThere(*fault) && !isFree);
        QCOMPARE(booked(), "100,70,30");
        Deposits::afterEarlier({guests[0]}, {this, [&] { isFree = true; }}, failed);
        QTRY_VERIFY(isFree);

        // So is whoever looks again for one that somebody else has found meanwhile, in whichever message.
        QList<Reply<>> looks;
        trouble(*hotel, "saveAccount", "cut");
        for (const double amount : {20, 40}) {
            trouble(*hotel, "listAccountByAccnt", "fail");
            pay(amount);
            QTRY_VERIFY(fault);
            looks << fault->again;
        }
        Underway::of(*std::exchange(fault, {})).value(0).closeUnheard();
        looks[1]();
        QTRY_VERIFY(fault);
        QVERIFY(Underway::isThere(*fault));
        looks[0]();
        QTRY_COMPARE(paid.last(), 20.);
        QCOMPARE(booked(), "100,70,30,20");
    }

    // The half day was added, or the minibar taken over for a friend, just before, and got lost.
    void nobodyLeavesBeforeTheBillIsRight()
    {
        const auto usual = std::exchange(Underway::longestWay, std::chrono::seconds(0));
        const auto mend = qScopeGuard([=] { Underway::longestWay = usual; });
        const auto guest = guests[0], other = guests[1];
        AccountDto half;
        half.fixedCharge = FixedCharge();
        half.fixedCharge->taCode = "accnt";
        half.fixedCharge->arrangeCode = guest.toString();
        half.fixedCharge->amount = 0;
        const auto price = value(ask(FAccountSubFacadeService::preAddRoomCharge, half).value(0), "halfDay").toDouble();
        const auto minibar = post(guest, "2020", 58);
        auto moved = open(guest).value(0);
        moved.actFlag = "L";
        moved.transAccnt = other;
        auto lunch = moved; // of a linked room, moved with it
        lunch.id = minibar.toDouble() + 1;
        lunch.accnt = guests[3];
        const FolioChanges::Send transfer = [&](const Reply<> &done, const Reply<Fault> &failed) {
            AccountFacadeService::transferAccount(guest.toString(), other.toString(), "F", 1, "", {minibar.toString()},
                                                  "", done, failed);
        };
        struct Lost
        {
            const char *call;
            QList<Num> leaving;
            Num another;
            Order send;
        };
        for (const auto &[call, leaving, another, send] :
             {Lost{"addRoomCharge",
                   {guest},
                   other,
                   [&](const Reply<> &done, const Reply<Fault> &failed) {
                       FolioChanges::addRoomCharge(half, "201", newMoment(), done, failed);
                   }},
              Lost{"transferAccount",
                   {lunch.accnt, other},
                   guests[2],
                   [&](const Reply<> &done, const Reply<Fault> &failed) {
                       FolioChanges::changeLines({moved, lunch}, "Minibar", newMoment(), transfer, done, failed);
                   }}}) {
            trouble(*hotel, call, "lost");
            QVERIFY(sent(send));
            int free = 0;
            std::optional<Fault> fault;
            const Reply<> go{this, [&] { ++free; }};
            const Reply<Fault> told{this, [&](const Fault &why) { fault = why; }};
            FolioChanges::afterEarlier({another}, go, told);
            QCOMPARE(free, 1);
            for (const auto one : leaving) {
                fault.reset();
                FolioChanges::afterEarlier({another, one}, go, told);
                QTRY_VERIFY(fault);
            }
            QVERIFY(free == 1 && Underway::isEarlier(*fault) && fault->earlierFirst);
            // Of chosen lines only the minibar waits for what becomes of it.
            int settled = 0;
            std::optional<Fault> held;
            const Num breakfast = minibar.toDouble() + 2;
            for (const auto line : {breakfast, minibar})
                FolioChanges::afterChangesTo({line}, {this, [&] { ++settled; }},
                                             {this, [&](const Fault &why) { held = why; }});
            QTRY_COMPARE(settled + held.has_value(), 2);
            QCOMPARE(held.has_value(), another == guests[2]);
            fault->earlierFirst();
            QTRY_COMPARE(free, 2);
        }
        QCOMPARE(balance(guest), Money(price));
        QCOMPARE(balance(other), Money(58));
    }

    void severalRoomsLeaveOnOneBill()
    {
        const auto rooms = guests.mid(0, 3);
        for (const auto guest : rooms)
            post(guest, "1000", 100);
        post(rooms[0], "9000", 0, 250);
        checkOut(rooms);
        QVERIFY2(refusal.contains("50.00"), qPrintable(refusal));
        QCOMPARE(cell("select sta from master_base where id = ?", rooms[1]), "I");

        hotel->store.run("update master_base set dep = datetime('now', 'localtime', '2 days') where id = ?",
                         {rooms[1].toDouble()});
        const auto questions = ask(AccountSubFacadeService::getCheckOutPromp, FolioRequest{rooms}.dto());
        QVERIFY2(questions.join(' ').contains(cell("select rmno from master_base where id = ?", rooms[1])),
                 "who was to stay longer is asked about");

        post(rooms[0], "9100", 0, 50);
        const auto number = checkOut(rooms);
        QVERIFY2(number > 0, qPrintable(refusal));
        QCOMPARE(checkOut(rooms), number); // its answer got lost
        const auto state = "select occ_sta || room_sta from room_now where code = (select rmno from master_base where "
                           "id = ?)";
        for (const auto guest : rooms) {
            QCOMPARE(cell(state, guest), "VD");
            QVERIFY(open(guest).isEmpty());
            QCOMPARE(cell("select charge || ' ' || pay from master_base where id = ?", guest),
                     "100 100"); // whoever paid
        }
        QVERIFY(!(post(rooms[0], "2020", 5) > 0));

        ask(AccountSubFacadeService::revocationCheckOut, FolioRequest{{rooms[0]}, {}, number}.dto());
        QVERIFY2(refusal.isEmpty(), qPrintable(refusal));
        QCOMPARE(cell(state, rooms[1]).left(1), "O");
        QCOMPARE(open(rooms[0]).size(), 3);
        QVERIFY(
            cell("select dep > datetime('now', 'localtime', '1 day') from master_base where id = ?", rooms[1]).toInt());

        ask(AccountSubFacadeService::addRoomChargeAndsuspend, FolioRequest{{rooms[2]}}.dto());
        QCOMPARE(cell("select sta from master_base where id = ?", rooms[2]), "S");
        QCOMPARE(cell(state, rooms[2]), "VD");
        QVERIFY2(post(rooms[2], "9000", 0, 100) > 0, "the money may come later");
    }

    // One pays for the other, who has left since.
    void aJointSettlementOutlastsADeparture()
    {
        const auto host = guests[3], friends = guests[4];
        const QList<Num> lines{post(friends, "2020", 30), post(host, "9000", 0, 30)};
        FolioRequest joint{{host}}, departure{{friends}};
        joint.closeId = ask(AccountSubFacadeService::anticipatedCheckOut, FolioRequest{{host}, lines}.dto());
        post(host, "2020", 8);
        const auto bill = ask(BillFacadeService::getXmlFormat, host.toString(), QString("205"), QString("checkoutBill"),
                              "a.accnt = " + host.toString(), QVariantMap(), 0, QVariant(), QString());
        const auto page = ReportPages::read(bill.result.toString())->pages[0];
        const auto due =
            std::ranges::find_if(page, [](const PageItem &item) { return item.content.contains(u"Amount due"); });
        QVERIFY2(due != page.end() && (due + 1)->content == u"8.00", "what is settled isn't due, nor a credit");
        departure.closeId = checkOut({friends});
        ask(AccountSubFacadeService::revocationCheckOut, joint.dto());
        QVERIFY2(refusal.contains(cell("select rmno from master_base where id = ?", friends)), qPrintable(refusal));
        QCOMPARE(balance(host), Money(8));
        for (const auto &one : {departure, joint}) {
            ask(AccountSubFacadeService::revocationCheckOut, one.dto());
            QCOMPARE(refusal, "");
        }
        QCOMPARE(balance(host), Money(-22));
        QCOMPARE(balance(friends), Money(30));
        for (const auto guest : {host, friends})
            for (const auto &line : open(guest))
                ask(AccountFacadeService::balanceAccountReason, QStringList{line.id.toString()}, guest.toString(), "");
    }

    void whoComesBackHasTheirNights()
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
                ask(AccountSubFacadeService::addRoomChargeAndsuspend, FolioRequest{{guest}}.dto());
            QVERIFY(!leaves().startsWith("I"));
            // The night after the next one is somebody else's meanwhile.
            hotel->store.run("insert into master_base(id, master_id, sta, rmno, arr, dep) values (7, 7, 'R', ?, ?, ?)",
                             {room, in(2), in(4)});
            ask(FMasterFacadeService::reCheckin, HotelIds(), guest);
            QVERIFY(refusal.contains(room));
            if (isPaid) {
                ask(AccountSubFacadeService::revocationCheckOut, FolioRequest{{guest}, {}, number}.dto());
                QVERIFY(refusal.contains(room));
            }
            QVERIFY(!leaves().startsWith("I"));
            hotel->store.run("delete from master_base where id = 7");
            ask(FMasterFacadeService::reCheckin, HotelIds(), guest);
            QCOMPARE(leaves(), staysUntil(in(3)));
            QVERIFY2(ask(AccountFacadeService::listAccountClose, guest).isEmpty(), "nobody would come back with it");
        }
    }

    void whoLeavesAPartyTakesNobodyAlong()
    {
        const auto join = [&](int one, int other) {
            ask(FMasterFacadeService::updateAddMasterLink, HotelIds(), guests[one], guests[other]);
        };
        join(0, 1);
        join(0, 2);
        ask(FMasterFacadeService::updateDeleteMasterLink, HotelIds(), guests[2], guests[0]);
        join(0, 3);
        auto main = *ask(FMasterFacadeService::findByMasterId, HotelIds(), guests[0]);
        main.masterLiveList = {StayDesk::newSharer(main)};
        ask(FMasterFacadeService::updateMaster, HotelIds(), main);
        QCOMPARE(settledWith(guests[0]), (QList{guests[0], guests[3]}));
        QCOMPARE(settledWith(guests[1]), (QList{guests[1], guests[2]}));
        QCOMPARE(cell("select count(distinct link_id) from master_base where master_id = ?", guests[0]), "1");
        ask(FMasterFacadeService::updateDeleteMasterLink, HotelIds(), guests[2], guests[1]);
        QCOMPARE(cell("select link_id from master_base where id = ?", guests[2]), "0");
    }

    void aGroupSettlesWhoIsInIt()
    {
        const Num group = guests[0];
        hotel->store.run("update master_base set rsv_id = ?1, grp_accnt = iif(id = ?1, 0, ?1), rsv_class = iif(id = "
                         "?1, 'G', 'F') where id in (?1, ?2, ?3)",
                         {group.toDouble(), guests[1].toDouble(), guests[2].toDouble()});
        ask(FMasterFacadeService::outGroup, HotelIds(),
            *ask(FMasterFacadeService::findByMasterId, HotelIds(), guests[1]));
        ask(FMasterFacadeService::inGroup, HotelIds(), group,
            *ask(FMasterFacadeService::findByMasterId, HotelIds(), guests[3]));
        QCOMPARE(settledWith(group), (QList{group, guests[2], guests[3]}));
        for (int i = 0; i < 4; ++i)
            post(guests[i], "2020", 1 << i);
        QCOMPARE(FolioSummary::of(ask(AccountFacadeService::findPreAccountInfoLink, group)).balance, Money(13));
        Money charged;
        for (const auto &room : ask(AccountFacadeService::listResrvAllAccount, group, true))
            charged = charged + Money(value(room, "charge").toDouble());
        QCOMPARE(charged, Money(13));
    }
};

QTEST_GUILESS_MAIN(FolioTest)
#include "folio.moc"
