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
#include "hotel/folio/folio_operation_parameters.h"
#include "hotel/folio/folio_service.h"
#include "hotel/folio/folio_summary.h"
#include "hotel/folio/offline_credit.h"
#include "hotel/folio/offline_credit_service.h"
#include "hotel/folio/shown_folio.h"
#include "hotel/housekeeping/meal_check.h"
#include "hotel/housekeeping/rental.h"
#include "hotel/invoice/invoice.h"
#include "hotel/member/card_changes.h"
#include "hotel/price/rate_adjustment.h"
#include "hotel/receivable/receivable_changes.h"
#include "hotel/report/report_document.h"
#include "hotel/stay/stay_desk.h"
#include "hotel/stay/stay_service.h"

#include <QTemporaryDir>
#include <QTest>

using namespace TransactionCode;

class FolioTest : public QObject
{
    Q_OBJECT

    using RequestFunction = std::function<void(const Callback<> &done, const Callback<Fault> &failed)>;

    QTemporaryDir temporaryFolder;
    std::unique_ptr<PracticeHotel> hotel;
    QList<Num> guests; // guests in house, in separate rooms, with empty folios

    Num postCharge(Num accnt, const char *code, double charge) { return postLine(accnt, code, charge, 0, ""); }
    Num postPayment(Num accnt, const char *code, double pay, const QString &payer = "")
    {
        return postLine(accnt, code, 0, pay, payer);
    }
    Num postLine(Num accnt, const char *code, double charge, double pay, const QString &payer)
    {
        Account line;
        line.cardNo = payer;
        line.accnt = accnt;
        line.taCode = code;
        line.arrangeCode = pay != 0 ? ArrangeCode::Payment : ArrangeCode::FoodAndBeverage;
        line.charge = charge;
        line.pay = pay;
        line.genDate = QDateTime::currentDateTime();
        return callAndWait(AccountFacadeService::saveAccount, line);
    }
    Money balance(Num accnt)
    {
        return FolioSummary::parse(callAndWait(AccountFacadeService::findPreAccountInfo, accnt)).balance;
    }
    QList<Account> fetchOpenLines(Num accnt)
    {
        return callAndWait(AccountFacadeService::listAccountByAccnt, accnt, true, true);
    }
    QString queryValue(const char *sql, Num accnt)
    {
        return hotel->database.queryValue(sql, {accnt.toDouble()}).toString();
    }
    Num checkOut(const QList<Num> &accounts)
    {
        return callAndWait(AccountSubFacadeService::checkOut, Account(), FolioOperationParameters::joinIds(accounts));
    }
    QList<Num> findAccountsOnSameBill(Num stay)
    {
        QList<Num> accounts;
        for (const auto &room :
             ShownFolio{*callAndWait(FMasterFacadeService::findByMasterId, stay)}.roomsToSettle(true))
            accounts << room.accnt;
        return accounts;
    }

private Q_SLOTS:
    void initTestCase() { QVERIFY(hotel = startHotelAndLogIn(temporaryFolder.path())); }
    void init()
    {
        hotel->database.runAll("delete from account; update master_base set charge = 0, pay = 0, link_id = 0");
        guests.clear();
        for (const auto &stay :
             hotel->database.queryRows("select id from master_base where sta = 'I' and master_id = id"))
            guests.append(value(stay, "id").toDouble());
    }

    void correctionsKeepBalance()
    {
        const auto [guest, other] = std::pair(guests[0], guests[1]);
        const auto minibar = postCharge(guest, Minibar, 58), room = postCharge(guest, RoomCharge, 388.1);
        const auto wrongLines = QStringList{minibar.toString()};
        hotel->database.run("update account set gen_date = datetime(gen_date, '-9 hours')");
        callAndWait(AccountFacadeService::balanceAccountReason, wrongLines, guest.toString(), "typed twice");
        QVERIFY2(
            queryValue(
                "select gen_date > datetime('now', 'localtime', '-1 hour') from account where accnt = ? and charge "
                "= -58",
                guest)
                .toInt(),
            "the reversal must belong to the current shift");
        QCOMPARE(balance(guest), Money(388.1));
        callAndWait(AccountFacadeService::balanceAccountReason, wrongLines, guest.toString(), "typed twice");
        QVERIFY2(!lastServerError.isEmpty(), "a reversed line can't be reversed again");

        // Another cashier posted the line yesterday. After it is split, both parts keep the cashier and the date.
        hotel->database.run(
            "update account set biz_date = datetime(biz_date, '-1 day'), create_user = 'CHEN', cashier = "
            "3 where id = ?",
            {room.toDouble()});
        FolioOperationParameters split;
        split.lineToSplit = fetchOpenLines(guest).value(0);
        split.splitAmount = 88.05;
        callAndWait(AccountSubFacadeService::splitAccount, split.toAccountDto());
        QCOMPARE(fetchOpenLines(guest).size(), 2);
        QCOMPARE(balance(guest), Money(388.1));
        QCOMPARE(hotel->database
                     .queryValue(
                         "select total(charge) from account where create_user = 'CHEN' and cashier = 3 and biz_date < "
                         "(select biz_date from business_day)")
                     .toDouble(),
                 388.1);
        callAndWait(AccountSubFacadeService::splitAccount, split.toAccountDto());
        QVERIFY2(!lastServerError.isEmpty(), "repeating a split must not split the line twice");

        callAndWait(AccountFacadeService::transferAccount, guest.toString(), other.toString(), "F", 1, "company pays",
                    QStringList{room.toString()}, "");
        QCOMPARE(balance(guest), Money(88.05));
        QCOMPARE(balance(other), Money(300.05));
        QCOMPARE(fetchOpenLines(guest).size(), 1);

        // A payment that a company owes is split. The debt of the company stays the same.
        const auto companyDebt = [&] {
            return queryValue("select balance from receivable where id = ?", 801).toDouble();
        };
        const auto debtBeforeSplit = companyDebt();
        split.lineToSplit.id = postPayment(other, Receivable, 300, "CAR801");
        split.lineToSplit.charge = 0;
        split.lineToSplit.pay = 300;
        split.splitAmount = 100;
        callAndWait(AccountSubFacadeService::splitAccount, split.toAccountDto());
        QVERIFY2(lastServerError.isEmpty(), qPrintable(lastServerError));
        QCOMPARE(companyDebt(), debtBeforeSplit + 300);
    }

    // Two reservations have deposits, and one of them is cancelled. Only its own deposit is refunded.
    void depositOfCancelledReservationCanBeRefunded()
    {
        const Num cancelledReservation = 10101, otherReservation = 10102;
        postPayment(cancelledReservation, Cash, 200);
        postPayment(otherReservation, Cash, 500);
        callAndWait(FMasterFacadeService::cancelResrv, cancelledReservation, "", "", "F");
        QCOMPARE(callAndWait(AccountSubFacadeService::getChargeAndPay,
                             FolioOperationParameters{{cancelledReservation}}.toAccountDto()),
                 "0.00,200.00");
        QVERIFY2(postPayment(cancelledReservation, CashRefund, -200) > 0, qPrintable(lastServerError));
        QVERIFY2(checkOut({cancelledReservation}) > 0, qPrintable(lastServerError));
        QVERIFY2(!(postPayment(cancelledReservation, CashRefund, -200) > 0), "a settled folio must reject postings");
        QCOMPARE(balance(otherReservation), Money(-500));
    }

    // When a guest is removed from a room or a house account, no charge is lost and the removal can be undone.
    void chargesOfRemovedGuestMoveToMainGuest()
    {
        const auto guest = guests[0], sharer = guests[1];
        hotel->database.run("update master_base set master_id = ? where id = ?", {guest.toDouble(), sharer.toDouble()});
        postCharge(sharer, Minibar, 58);
        callAndWait(FMasterFacadeService::deleteMaster, sharer);
        QCOMPARE(balance(guest), Money(58));

        // Undo the check-in of one of two guests, and then of both.
        const auto checkedInGuests = [&] {
            return hotel->database
                .queryValue("select count(*) from master_base where master_id = ? and sta = 'I'",
                            {guests[3].toDouble()})
                .toInt();
        };
        hotel->database.run(
            "update master_base set (master_id, rmno) = (select id, rmno from master_base where id = ?) "
            "where id = ?",
            {guests[3].toDouble(), guests[4].toDouble()});
        callAndWait(FMasterFacadeService::cancelCheckIn, guests[4], true);
        QCOMPARE(checkedInGuests(), 1);
        callAndWait(FMasterFacadeService::checkIn, Num(), QStringList{guests[4].toString()});
        QCOMPARE(checkedInGuests(), 2);
        callAndWait(FMasterFacadeService::cancelCheckIn, guests[3], false);
        QCOMPARE(checkedInGuests(), 0);

        const auto guestWithDeposit = guests[2];
        const auto deposit = postPayment(guestWithDeposit, Cash, 500);
        callAndWait(FMasterFacadeService::cancelCheckIn, guestWithDeposit, false);
        QVERIFY(!lastServerError.isEmpty());
        callAndWait(AccountFacadeService::balanceAccountReason, QStringList{deposit.toString()},
                    guestWithDeposit.toString(), "");
        callAndWait(FMasterFacadeService::cancelCheckIn, guestWithDeposit, false);
        QVERIFY2(lastServerError.isEmpty(), qPrintable(lastServerError));

        // The room of the cancelled guest has been given to another guest.
        const Num cancelledStay =
            hotel->database.queryValue("select min(id) from master_base where sta = 'R' and rmno <> ''").toDouble();
        hotel->database.run(
            "update master_base set sta = 'X', rmno = (select rmno from master_base where id = ?2) where id = ?1",
            {cancelledStay.toDouble(), guest.toDouble()});
        auto cancelled = *callAndWait(FMasterFacadeService::findByMasterId, cancelledStay);
        cancelled.masterBase.rmno = "";
        callAndWait(FMasterFacadeService::updateMaster, cancelled);
        QVERIFY2(lastServerError.isEmpty(), qPrintable(lastServerError));

        const Num houseAccount = 10090;
        const auto settlementId = checkOut({houseAccount});
        callAndWait(AccountSubFacadeService::revocationCheckOut,
                    FolioOperationParameters{{houseAccount}, {}, settlementId}.toAccountDto());
        QVERIFY2(lastServerError.isEmpty(), qPrintable(lastServerError));
    }

    void closedShiftRefusesPostings()
    {
        using namespace AccountCashierLogFacadeService;
        callAndWait(updateCloseCahsier, "LIN", "", "1", QDateTime());
        QVERIFY(!(postPayment(guests[0], Cash, 100) > 0) && !lastServerError.isEmpty());
        callAndWait(updateOpenCahsier, "LIN", "", "1", QDateTime());
        QVERIFY(postPayment(guests[0], Cash, 100) > 0);
    }

    void settledLineCannotBeChanged()
    {
        const auto guest = guests[0];
        const QList<Num> lines{postCharge(guest, Minibar, 58), postPayment(guest, Cash, 58)};
        postCharge(guest, RoomCharge, 388);
        const FolioOperationParameters selectedLines{{guest}, lines};
        QCOMPARE(callAndWait(AccountSubFacadeService::getChargeAndPay, selectedLines.toAccountDto()), "58.00,58.00");
        // The reply to the settlement is lost, and the user repeats it.
        failNextCall(*hotel, "anticipatedCheckOut", "cut");
        for (int i = 0; i < 2; ++i) {
            Num settlementId;
            bool done = false;
            FolioChanges::settleLines(selectedLines,
                                      {this,
                                       [&](Num closeId) {
                                           settlementId = closeId;
                                           done = true;
                                       }},
                                      {this, [&](const Fault &) { done = true; }});
            waitUntilTrue(done);
            QVERIFY(settlementId > 0);
            QCOMPARE(queryValue("select max(close_id) from account where accnt = ?", guest), settlementId.toString());
        }
        QCOMPARE(fetchOpenLines(guest).size(), 1);
        const QStringList settledLines{lines[0].toString()};
        callAndWait(AccountFacadeService::balanceAccountReason, settledLines, guest.toString(), "");
        QVERIFY(!lastServerError.isEmpty());
        callAndWait(AccountFacadeService::transferAccount, guest.toString(), guests[1].toString(), "F", 1, "",
                    settledLines, "");
        QVERIFY(!lastServerError.isEmpty());
        QCOMPARE(balance(guest), Money(388));
    }

    void roomChargeMatchesPreview()
    {
        AccountDto request;
        request.fixedCharge = FixedCharge();
        request.fixedCharge->taCode = "group";
        request.fixedCharge->arrangeCode = FolioOperationParameters::joinIds(guests.mid(0, 2));
        request.fixedCharge->amount = -1;
        const auto rooms = callAndWait(FAccountSubFacadeService::preAddRoomCharge, request);
        QCOMPARE(rooms.size(), 2);
        QCOMPARE(balance(guests[0]), Money(0));
        Money charged = 0;
        for (const auto &[days, previewField] : {std::pair(0, "halfDay"), {1, "wholeDay"}}) {
            request.fixedCharge->amount = days;
            QCOMPARE(callAndWait(FAccountSubFacadeService::addRoomCharge, request), "SUCCESS");
            const Money previewedPrice = value(rooms[1], previewField).toDouble();
            QVERIFY(previewedPrice > Money(0));
            QCOMPARE(balance(guests[1]), charged += previewedPrice);
        }
    }

    // Two guests without charges check out. Undoing the check-out of the first one leaves the second one checked out.
    void emptyFolioCanBeSettledAndReopened()
    {
        QList<Num> settlementIds;
        for (const auto guest : {guests[0], guests[1]})
            settlementIds += checkOut({guest});
        QVERIFY(settlementIds[0] > 0 && settlementIds[1] > settlementIds[0]);
        const auto settlements = callAndWait(AccountFacadeService::listAccountClose, guests[0]);
        QCOMPARE(value(settlements.value(settlements.size() - 1), "closeId").toDouble(), settlementIds[0].toDouble());
        callAndWait(AccountSubFacadeService::revocationCheckOut,
                    FolioOperationParameters{{guests[0]}, {}, settlementIds[0]}.toAccountDto());
        QCOMPARE(queryValue("select sta from master_base where id = ?", guests[0]), "I");
        QCOMPARE(queryValue("select sta from master_base where id = ?", guests[1]), "O");
        callAndWait(AccountSubFacadeService::revocationCheckOut,
                    FolioOperationParameters{{guests[1]}, {}, settlementIds[1]}.toAccountDto());
    }

    // The invoice excludes the amounts that a company pays, no matter which guest requests it.
    void settlementHasOneInvoice()
    {
        const auto mainGuest = guests[0], sharer = guests[1], otherGuest = guests[2];
        const auto moveSharerTo = [&](Num newMainGuest) {
            hotel->database.run("update master_base set master_id = ? where id = ?",
                                {newMainGuest.toDouble(), sharer.toDouble()});
        };
        moveSharerTo(mainGuest);
        const QList<Num> lines{postCharge(mainGuest, Minibar, 60), postCharge(sharer, Minibar, 30),
                               postPayment(sharer, Receivable, 50, "CAR801"), postCharge(otherGuest, Minibar, 20),
                               postPayment(sharer, Cash, 60)};
        const auto settlementId = callAndWait(AccountSubFacadeService::anticipatedCheckOut,
                                              FolioOperationParameters{{mainGuest}, lines}.toAccountDto());
        for (const auto guest : {mainGuest, sharer, otherGuest}) {
            QCOMPARE(callAndWait(FMasterFacadeService::findInvoiceSumCharge, guest), 60);
            const auto settlements = callAndWait(FCommonFacadeService::listBySyslistMeta, "list_close_id_f",
                                                 "a.hotel_id = 9 and a.accnt = '" + guest.toString() + "'");
            QCOMPARE(settlements.size(), 1);
            QCOMPARE(value(settlements[0], "charge").toDouble(), 60);
        }
        InvoceDto request;
        const auto issueInvoice = [&](const QString &kind, const QString &bill) {
            request.accntType = kind;
            request.closeIds = {bill};
            callAndWait(AccountSubFacadeService::saveInvoceInterface, Num(groupId), Num(hotelId), request);
            return lastServerError.isEmpty()
                       ? hotel->database
                             .queryValue("select accnt || ' ' || amount from receipt where close_id = ?", {bill})
                             .toString()
                       : "refused";
        };
        QCOMPARE(issueInvoice(AccntType::Folio, settlementId.toString()), mainGuest.toString() + " 60");
        // Two restaurant bills were charged to a room and to a company, so they can't have invoices of their own. The
        // third bill was paid at once.
        QCOMPARE(issueInvoice(AccntType::Outlet, "B0001"), "refused");
        QCOMPARE(issueInvoice(AccntType::Outlet, "R0003"), "refused");
        QCOMPARE(issueInvoice(AccntType::Outlet, "R0002"), "0 92"); // belongs to no account
        moveSharerTo(sharer);
    }

    // For each kind of request, the reply is lost and the query for its result fails. If the user repeats the request,
    // the program must first find out whether the earlier one was successful.
    void repeatedRequestIsVerifiedFirst()
    {
        const auto guest = guests[0];
        AccountDto roomCharge;
        roomCharge.fixedCharge = FixedCharge();
        roomCharge.fixedCharge->taCode = "accnt";
        roomCharge.fixedCharge->arrangeCode = guest.toString();
        roomCharge.fixedCharge->amount = 1;
        const auto price =
            value(callAndWait(FAccountSubFacadeService::preAddRoomCharge, roomCharge).value(0), "wholeDay").toDouble();
        const auto postRoomCharge = [&](const Callback<> &done, const Callback<Fault> &failed) {
            FolioChanges::addRoomCharge(roomCharge, "805", createUniqueTimestamp(), done, failed);
        };
        Num latestSettlement;
        Account firstLine;
        const auto loadLatestEntries = [&] {
            const auto settlements = callAndWait(AccountFacadeService::listAccountClose, guest);
            latestSettlement = settlements.isEmpty() ? Num() : Num(value(settlements.last(), "closeId").toDouble());
            firstLine = fetchOpenLines(guest).value(0);
        };
        const auto reverseLatestSettlement = [&](const Callback<> &done, const Callback<Fault> &failed) {
            FolioChanges::reverseSettlement(guest, latestSettlement, createUniqueTimestamp(), done, failed);
        };
        const auto settleLines = [&](double amount) {
            const FolioOperationParameters selectedLines{
                {guest}, {postCharge(guest, Minibar, amount), postPayment(guest, Cash, amount)}};
            QVERIFY(callAndWait(AccountSubFacadeService::anticipatedCheckOut, selectedLines.toAccountDto()) > 0);
        };
        const auto changeFirstLine = [&](const FolioChanges::SendRequest &send, const QString &flag, double amount = 0,
                                         Num targetAccount = {}) {
            return [=, &firstLine](const Callback<> &done, const Callback<Fault> &failed) {
                auto line = firstLine;
                line.charge -= amount;
                line.actFlag = flag;
                line.transAccnt = targetAccount;
                FolioChanges::sendLineChangeRequest({line}, "Minibar", createUniqueTimestamp(), send, done, failed);
            };
        };
        const FolioChanges::SendRequest split = [&](const Callback<> &done, const Callback<Fault> &failed) {
            FolioOperationParameters request;
            request.lineToSplit = firstLine;
            request.splitAmount = 1;
            AccountSubFacadeService::splitAccount(request.toAccountDto(), done, failed);
        };
        const FolioChanges::SendRequest reverse = [&](const Callback<> &done, const Callback<Fault> &failed) {
            AccountFacadeService::balanceAccountReason({firstLine.id.toString()}, guest.toString(), "", done, failed);
        };
        const FolioChanges::SendRequest transfer = [&](const Callback<> &done, const Callback<Fault> &failed) {
            AccountFacadeService::transferAccount(guest.toString(), guests[1].toString(), "F", 1, "",
                                                  {firstLine.id.toString()}, "", done, failed);
        };
        FixedCharge nightlyCharge;
        nightlyCharge.accnt = guest;
        nightlyCharge.taCode = Breakfast;
        nightlyCharge.createDatetime = createUniqueTimestamp();
        const auto addNightlyCharge = [&](const Callback<> &done, const Callback<Fault> &failed) {
            nightlyCharge.amount += 30; // the user changes the amount in the same form
            FolioChanges::addFixedCharge(nightlyCharge, done, failed);
        };
        const auto lendUmbrella = [&](const Callback<> &done, const Callback<Fault> &failed) {
            Rental umbrella;
            umbrella.accnt = guest;
            umbrella.pluCode = "UMB";
            umbrella.beginDatetime = createUniqueTimestamp();
            Rental::lendItem(umbrella, done, failed);
        };
        const auto receiveArticles = [&](const Callback<> &done, const Callback<Fault> &failed) {
            ArticleReceiptDto goods;
            goods.articleReceiptMaster.descript = "Minibar";
            goods.articleReceiptDetails = {ArticleReceiptDetail()};
            ArticleReceiptDto::save(goods, createUniqueTimestamp(), done, failed);
        };
        const auto requestInvoice = [&](const Callback<> &done, const Callback<Fault> &failed) {
            InvoceDto request;
            request.accntType = AccntType::Folio;
            settleLines(10); // each settlement can have only one invoice
            loadLatestEntries();
            request.closeIds = {latestSettlement.toString()};
            InvoceDto::requestInvoice(request, guest.toString(), createUniqueTimestamp(), done, failed);
        };
        OfflineCreditExtend guarantee;
        guarantee.masterId =
            hotel->database.queryValue("select id from master_sub where web_class = 'TAOBAO_FACE'").toDouble();
        guarantee.checkOut = QDateTime::currentDateTime().addDays(100);
        const auto extendGuarantee = [&](const Callback<> &done, const Callback<Fault> &failed) {
            guarantee.checkOut = guarantee.checkOut.addDays(1);
            OfflineCreditExtend::send(guarantee, done, failed);
        };
        for (int i = 0; i < 4; ++i)
            postCharge(guest, Minibar, 5);
        settleLines(20);
        settleLines(30);
        const auto countEntries = [&] {
            return int(fetchOpenLines(guest).size() +
                       callAndWait(AccountFacadeService::listFixedCharge, QString("MASTER"), guest).size()) +
                   hotel->database
                       .queryValue(
                           "select (select count(*) from rental) + (select count(*) from article_receipt_master) + "
                           "(select count(*) from receipt) + (select count(*) from offline_credit_extend)")
                       .toInt();
        };

        struct LostReply
        {
            const char *call, *query;
            RequestFunction send;
            int addedEntries;               // change in the number of entries that countEntries() returns
            bool queriesBeforeSend = false; // whether the program also runs `query` before it sends the request
        };
        for (const auto &[call, query, send, addedEntries, queriesBeforeSend] :
             {LostReply{"addRoomCharge", "listAccountByAccnt", postRoomCharge, 1, true},
              LostReply{"revocationCheckOut", "listAccountClose", reverseLatestSettlement, 2},
              LostReply{"splitAccount", "listAccountByAccnt", changeFirstLine(split, "", 1), 1},
              LostReply{"balanceAccountReason", "listAccountByAccnt", changeFirstLine(reverse, Account::Reversal), -1},
              LostReply{"transferAccount", "listAccountByAccnt",
                        changeFirstLine(transfer, Account::Transferred, 0, guests[1]), -1},
              LostReply{"updateFixedCharge", "listFixedCharge", addNightlyCharge, 1, true},
              LostReply{"saveRental", "findRentalByAccntId", lendUmbrella, 1, true},
              LostReply{"saveOrUpdateArticleReceiptDto", "listBySyslistMeta", receiveArticles, 1, true},
              LostReply{"saveInvoceInterface", "listBySyslistMeta", requestInvoice, 1, true},
              LostReply{"extend", "findMain", extendGuarantee, 1}}) {
            const auto sendRequest = [&, &send = send] {
                std::optional<Fault> fault;
                bool done = false;
                send({this, [&] { done = true; }}, {this, [&](const Fault &error) {
                                                        fault = error;
                                                        done = true;
                                                    }});
                waitUntilTrue(done);
                return fault;
            };
            const int countBefore = countEntries();
            loadLatestEntries();
            failNextCall(*hotel, call, "cut");
            QVERIFY2(!sendRequest(), call); // the program finds the result although the reply is lost
            QCOMPARE(countEntries(), countBefore + addedEntries);
            const bool isSettlementReversed = addedEntries == 2;
            if (isSettlementReversed)
                settleLines(30); // for the next attempts

            // The request never arrives. An earlier entry, or a colleague's, must not be mistaken for its result.
            for (const auto *kind : {"lost", "colleague"}) {
                if (!queriesBeforeSend && kind == QByteArray("colleague"))
                    continue;
                loadLatestEntries();
                failNextCall(*hotel, call, kind);
                const auto lostRequest = sendRequest();
                QVERIFY2(lostRequest && PendingRequest::isPendingFault(*lostRequest), call);
                for (const auto &sent : PendingRequest::find(*lostRequest))
                    sent.deleteFromStore();
            }

            const int countBeforeRetry = countEntries();
            loadLatestEntries();
            failNextCall(*hotel, call, "cut");
            if (queriesBeforeSend)
                failCallsAfterNext(*hotel, query);
            else
                failNextCall(*hotel, query);
            const auto firstFault = sendRequest();
            QVERIFY2(firstFault && PendingRequest::isPendingFault(*firstFault) &&
                         !PendingRequest::isSafeToResend(*firstFault),
                     call);
            QCOMPARE(countEntries(), countBeforeRetry + addedEntries);
            loadLatestEntries();
            const auto secondFault = sendRequest();
            QVERIFY2(secondFault && secondFault->kind == Fault::Business, call);
            QCOMPARE(countEntries(), countBeforeRetry + addedEntries);
        }
        QVERIFY(balance(guest) >= Money(2 * price));

        // A colleague has moved the line, and then the reply to its reversal or split is lost. The outcome stays
        // unknown.
        loadLatestEntries();
        callAndWait(AccountFacadeService::transferAccount, guest.toString(), guests[1].toString(), "F", 1, "",
                    QStringList{firstLine.id.toString()}, "");
        for (const auto &[call, request] :
             {std::pair("balanceAccountReason", changeFirstLine(reverse, Account::Reversal)),
              {"splitAccount", changeFirstLine(split, "", 1)}}) {
            failNextCall(*hotel, call, "lost");
            std::optional<Fault> fault;
            request({}, {this, [&](const Fault &error) { fault = error; }});
            QTRY_VERIFY2(fault && PendingRequest::isPendingFault(*fault), call);
            PendingRequest::find(*fault).first().deleteFromStore();
        }
    }

    // If the server fails right after a change, a request that was never sent isn't reported as successful.
    void unsentRequestIsNotReportedAsDelivered()
    {
        Accredit hold;
        hold.accnt = guests[0];
        hold.accntType = Accredit::StayAccount;
        hold.taCode = ForeignCard;
        hold.amount = 300;
        hold.createDatetime = createUniqueTimestamp();
        failNextCalls(*hotel, "listAccreditTagR", "cut", 2);
        const auto fault = runAndGetFault([&](const Callback<> &done, const Callback<Fault> &failed) {
            const auto postHold = [=] { Deposits::saveHoldOnServer(hold, done, failed); };
            AccountFacadeService::updateTaremark(0, "", {done, postHold}, failed);
        });
        QVERIFY(fault);
        QCOMPARE(fault->faultString, connectionFaultText("Client.Error.MessageSend"));
    }

    // A request never arrives. An earlier entry with the same data, or a colleague's, isn't mistaken for its result.
    void similarEntryIsNotMistakenForLostOne_data()
    {
        QTest::addColumn<QString>("call");
        QTest::addColumn<RequestFunction>("request");
        const auto addRow = [](const char *call, const RequestFunction &request) {
            QTest::addRow("%s", call) << call << request;
        };
        const auto guest = guests[0];
        addRow("saveAccredit", [=](const Callback<> &done, const Callback<Fault> &failed) {
            Accredit hold;
            hold.accnt = guest;
            hold.accntType = Accredit::StayAccount;
            hold.taCode = ForeignCard;
            hold.amount = 300;
            hold.createDatetime = createUniqueTimestamp();
            Deposits::saveHoldOnServer(hold, done, failed);
        });
        addRow("saveOrUpdateCmsList", [=](const Callback<> &done, const Callback<Fault> &failed) {
            CmsList commission;
            commission.sta = CommissionSta::New;
            commission.isAuto = "F";
            commission.accnt = guest;
            commission.belongId = 3;
            commission.amount = 38;
            saveCommission(commission, {}, createUniqueTimestamp(), done, failed);
        });
        addRow("breakFastUsed", [=, this](const Callback<> &done, const Callback<Fault> &failed) {
            const auto meals =
                hotel->database.queryRowsWithFieldNames("select * from meal_today where quantity - quantity_used > 1");
            useMeal(toRecord<PackageBfDetail>(meals.last()), 1, {}, done, failed);
        });
        addRow("savePosAccntToMaster", [=, this](const Callback<> &done, const Callback<Fault> &failed) {
            PosBfStation station;
            station.taCode = Breakfast;
            chargeMealToRoom(queryValue("select rmno from master_base where id = ?", guest), station, done, failed);
        });
        addRow("addAccountByType", [](const Callback<> &done, const Callback<Fault> &failed) {
            CardBase card;
            card.innerCardNo = "1";
            card.id = 1;
            createCardAccount(card, "MON", "Dining", "", createUniqueTimestamp(),
                              {done, [done](const CardAccountMaster &) { done(); }}, failed);
        });
        addRow("addArAccount", [](const Callback<> &done, const Callback<Fault> &failed) {
            ArAccountDto account;
            account.name = "Harbour Ltd";
            ReceivableChanges::openAccount(account, createUniqueTimestamp(), {done, [done](Num) { done(); }}, failed);
        });
        addRow("saveRatecodeAdjustAndSub", [](const Callback<> &done, const Callback<Fault> &failed) {
            CodeRatecodeDetailAdjust adjustment;
            adjustment.name = "Fair";
            adjustment.isAudit = "F";
            saveRateAdjustment(adjustment, {}, createUniqueTimestamp(), done, failed);
        });
        const auto saveNewStay = [](const FMasterDto &stay, const Callback<> &done, const Callback<Fault> &failed) {
            StayDesk::checkInOrSaveStay(stay, {}, {done, [done](const FMasterDto &) { done(); }}, failed);
        };
        addRow("saveReserve", [=](const Callback<> &done, const Callback<Fault> &failed) {
            saveNewStay(createReservationRecord("Nina Twice", 1), done, failed);
        });
        addRow("saveHMaster", [=](const Callback<> &done, const Callback<Fault> &failed) {
            FMasterDto account;
            account.masterBase.rsvClass = StayClass::HOUSE_ACCOUNT;
            account.masterGuest.name = "Banquets";
            saveNewStay(account, done, failed);
        });
    }
    void similarEntryIsNotMistakenForLostOne()
    {
        QFETCH(QString, call);
        QFETCH(RequestFunction, request);
        const auto firstFault = runAndGetFault(request);
        QVERIFY2(!firstFault, firstFault ? qPrintable(firstFault->faultString) : "");
        for (const auto *kind : {"lost", "colleague"}) {
            failNextCall(*hotel, call, kind);
            const auto lostRequest = runAndGetFault(request);
            QVERIFY2(lostRequest && PendingRequest::isPendingFault(*lostRequest),
                     lostRequest ? qPrintable(lostRequest->faultString) : kind);
            for (const auto &pending : PendingRequest::find(*lostRequest))
                pending.deleteFromStore();
        }
        failNextCall(*hotel, call, "cut");
        const auto repeatedRequest = runAndGetFault(request);
        QVERIFY2(!repeatedRequest, repeatedRequest ? qPrintable(repeatedRequest->faultString) : "");
    }

    // The program is still searching for similar records when the user enters the same again.
    void requestEnteredTwiceDuringSearchIsSentOnce()
    {
        hotel->database.run("delete from pos_bf_cost");
        const auto meal = toRecord<PackageBfDetail>(
            hotel->database.queryRowsWithFieldNames("select * from meal_today where quantity > 1").first());
        int doneCount = 0, refusedCount = 0;
        for (int attempt = 0; attempt < 2; ++attempt)
            useMeal(meal, 1, {}, {this, [&] { ++doneCount; }}, {this, [&](const Fault &) { ++refusedCount; }});
        QTRY_COMPARE(doneCount + refusedCount, 2);
        QCOMPARE(refusedCount, 1);
        QCOMPARE(hotel->database.queryValue("select count(*) from pos_bf_cost").toInt(), 1);
    }

    // The guest has paid something else while the program was searching for similar pre-authorisations.
    void otherPaymentDuringSearchDoesNotStopHold()
    {
        Accredit hold;
        hold.accnt = guests[0];
        hold.accntType = Accredit::StayAccount;
        hold.taCode = ForeignCard;
        hold.amount = 450;
        hold.createDatetime = createUniqueTimestamp();
        const auto fault = runAndGetFault([&](const Callback<> &done, const Callback<Fault> &failed) {
            Deposits::saveHoldOnServer(hold, done, failed);
            PendingRequest otherPayment;
            otherPayment.subject = "payment " + guests[0].toString();
            otherPayment.key = "cash";
            otherPayment.markDone();
        });
        QVERIFY2(!fault, fault ? qPrintable(fault->faultString) : "");
    }

    // The first of two linked rooms is free, so the server posts a charge only for the second one. The reply is lost.
    // The program has to find this single charge, and must not report an error.
    void linkedRoomsAreChargedOnce()
    {
        const auto firstRoom = guests[0].toString(), bothRooms = FolioOperationParameters::joinIds(guests.mid(0, 2));
        hotel->database.run("update master_base set link_id = 1 where id in (" + bothRooms + ')');
        hotel->database.run("create trigger free after insert on account when new.accnt = " + firstRoom +
                            " begin delete from account where id = new.id; end");
        AccountDto roomCharge;
        roomCharge.fixedCharge = FixedCharge();
        roomCharge.fixedCharge->taCode = "group";
        roomCharge.fixedCharge->arrangeCode = bothRooms;
        roomCharge.fixedCharge->amount = 1;
        failNextCall(*hotel, "addRoomCharge", "cut");
        const auto fault = runAndGetFault([&](const Callback<> &done, const Callback<Fault> &failed) {
            FolioChanges::addRoomCharge(roomCharge, "201", createUniqueTimestamp(), done, failed);
        });
        hotel->database.run("drop trigger free");
        QVERIFY2(!fault, fault ? qPrintable(fault->faultString) : "");
    }

    // The server calculated the commission. A user who raises it can't approve it.
    void userCannotApproveRaisedCommission()
    {
        hotel->database.run("update cms_list set is_auto = 'T', create_user = 'ZHOU', amount = 38 where sta = 'I'");
        const auto newCommissions = [&] {
            CmsList filter;
            filter.sta = CommissionSta::New;
            return toRecords<CmsList>(
                callAndWait(CmsCoodeFacadeService::listCmsList, filter, QDateTime(), QDateTime(), 0, 1).results);
        };
        for (const double amount : {30., 380.}) {
            const auto before = newCommissions();
            QCOMPARE(selfAuditError(before, "LIN"), "");
            auto editedCommission = before.value(0);
            editedCommission.amount = amount;
            QVERIFY(!runAndGetFault([&](const Callback<> &done, const Callback<Fault> &failed) {
                saveCommission(editedCommission, before.value(0), createUniqueTimestamp(), done, failed);
            }));
        }
        QVERIFY(!selfAuditError(newCommissions(), "LIN").isEmpty());
    }

    // The payment of another commission, with the same number and amount, isn't mistaken for a lost one.
    void commissionPaymentIsMatchedByRecords()
    {
        const auto payCommission = [&](const Callback<> &done, const Callback<Fault> &failed) {
            hotel->database.run("insert into cms_list(sta, accnt, belong_id, amount) values ('A', 1, 3, 50)");
            CmsList filter;
            filter.sta = CommissionSta::Audited;
            const auto approvedCommissions =
                callAndWait(CmsCoodeFacadeService::listCmsList, filter, QDateTime(), QDateTime(), 0, 1).results;
            const auto records = toRecords<CmsList>(approvedCommissions);
            auto payment = *createPaymentForCommissions(records);
            payment.payNo = "P1";
            payCommissions(records, payment, done, failed);
        };
        QVERIFY(!runAndGetFault(payCommission));
        failNextCall(*hotel, "cmsListPay", "lost");
        const auto lostRequest = runAndGetFault(payCommission);
        QVERIFY(lostRequest && PendingRequest::isPendingFault(*lostRequest));
    }

    // The result of the first request is unknown; the second one has different data.
    void uncertainRequestDoesNotBlockOthers()
    {
        using Send = std::function<void(const QString &name, const Callback<> &done, const Callback<Fault> &failed)>;
        const Send lend = [&](const QString &name, const Callback<> &done, const Callback<Fault> &failed) {
            Rental rental;
            rental.accnt = guests[0];
            rental.pluCode = name;
            Rental::lendItem(rental, done, failed);
        };
        const Send receiveArticles = [](const QString &name, const Callback<> &done, const Callback<Fault> &failed) {
            ArticleReceiptDto goods;
            goods.articleReceiptMaster.descript = name;
            ArticleReceiptDto::save(goods, createUniqueTimestamp(), done, failed);
        };
        const Send adjustRates = [](const QString &name, const Callback<> &done, const Callback<Fault> &failed) {
            CodeRatecodeDetailAdjust adjustment;
            adjustment.name = name;
            adjustment.isAudit = "F";
            saveRateAdjustment(adjustment, {}, createUniqueTimestamp(), done, failed);
        };
        for (const auto &[call, query, send] :
             {std::tuple("saveRental", "findRentalByAccntId", lend),
              {"saveOrUpdateArticleReceiptDto", "listBySyslistMeta", receiveArticles},
              {"saveRatecodeAdjustAndSub", "listRatecodeAdjustUnAudit", adjustRates}}) {
            const auto sendRequest = [&, &send = send](const char *name) {
                return runAndGetFault(
                    [&](const Callback<> &done, const Callback<Fault> &failed) { send(name, done, failed); });
            };
            failNextCall(*hotel, call, "cut");
            failNextCall(*hotel, query, "fail");
            QVERIFY2(sendRequest("ONE"), call);
            QVERIFY2(!sendRequest("TWO"), call);
        }
    }

    void phoneAndMarketplacePaymentsArePosted()
    {
        const auto guest = guests[0];
        postCharge(guest, RoomCharge, 300);
        Account payment;
        payment.accnt = guest;
        payment.taCode = Alipay;
        payment.arrangeCode = ArrangeCode::Payment;
        payment.pay = 100;
        payment.genDate = QDateTime::currentDateTime();
        const auto payByPhone = [&](const char *phoneCode) {
            return callAndWait(AccountFacadeService::scanAndCharge, payment, phoneCode, groupId, hotelId, "ALIPAY", "",
                               "", "", "", "");
        };
        // The practice hotel rejects phone codes that end in 13, for lack of money.
        QVERIFY(!(payByPhone("280000000000000013") > 0) && !lastServerError.isEmpty());
        QVERIFY(payByPhone("280000000000000001") > 0);

        const auto setMarketplace = [&](const char *webClass) {
            hotel->database.run("insert or replace into master_sub(id, web_class) values (?, ?)",
                                {guest.toDouble(), webClass});
        };
        setMarketplace("TAOBAO_FACE");
        OfflineCreditCancel cancellation;
        cancellation.masterId = guest;
        QVERIFY(callAndWait(OfflineCreditFacadeService::cancel, cancellation).success);
        QVERIFY(!callAndWait(OfflineCreditFacadeService::findMain, guest));
        QVERIFY(callAndWait(FAccountSubFacadeService::findTaoBaoFaceResrvListAndBalance, guest).isEmpty());
        setMarketplace("TAOBAO_FACE");
        const auto bill = callAndWait(FAccountSubFacadeService::findTaoBaoFaceResrvListAndBalance, guest);
        QCOMPARE(bill["balance"].toDouble(), 200.);
        const auto checkOut = [&](double balance) {
            callAndWait(FAccountSubFacadeService::updateCheckOutTaoBaoFace, guest, bill["accounts"].toString(), balance,
                        "");
        };
        checkOut(150);
        QVERIFY2(!lastServerError.isEmpty(), "an outdated balance must be rejected");
        checkOut(200);
        QVERIFY2(lastServerError.isEmpty(), qPrintable(lastServerError));
        QCOMPARE(queryValue("select sta from master_base where id = ?", guest), "O");
        QVERIFY(fetchOpenLines(guest).isEmpty());
    }

    // The server failed, but the guest can still confirm the payment on the phone. It therefore stays pending, no
    // matter how much time passes.
    void failedPhonePaymentStaysPending()
    {
        const auto defaultTime = std::exchange(PendingRequest::maxTransitTimeAfterDisconnect, std::chrono::seconds(0));
        const auto restore = qScopeGuard([=] { PendingRequest::maxTransitTimeAfterDisconnect = defaultTime; });
        hotel->database.run("delete from scan_log");
        Account line;
        line.accnt = guests[0];
        line.taCode = Alipay;
        line.arrangeCode = ArrangeCode::Payment;
        line.pay = 100;
        line.genDate = createUniqueTimestamp();
        QString outcome;
        const Callback<Fault> failed{this, [&](const Fault &fault) {
                                         outcome = PendingRequest::isSafeToResend(fault) &&
                                                           PendingRequest::isPhonePaymentFault(fault)
                                                       ? "pending"
                                                       : "failed";
                                     }};
        const auto payByPhoneCode = [&](const QString &phoneCode) {
            outcome.clear();
            Deposits::postPaymentOrCharge(line, {this, [&](Num) { outcome = "paid"; }}, failed, phoneCode);
            return QTest::qWaitFor([&] { return !outcome.isEmpty(); }, 20000) ? outcome : "no reply";
        };
        failNextCall(*hotel, "scanAndCharge");
        QCOMPARE(payByPhoneCode("280000000000000001"), "pending");
        QCOMPARE(payByPhoneCode("280000000000000002"), "pending");
        line.taCode = Cash; // the next payment
        QCOMPARE(payByPhoneCode({}), "pending");
        outcome.clear();
        Deposits::ensureNoPendingPayment({guests[1], guests[0]}, {this, [&] { outcome = "nothing pending"; }}, failed);
        QTRY_COMPARE(outcome, "pending");

        hotel->database.run("insert into scan_log(scan_channel, log_type, accnt_type, master_id, accnt, total_fee, "
                            "create_datetime, posted) values ('ALIPAY', 'NOT_IN_PMS', 'FO', ?1, ?1, 100, ?2, 0)",
                            {line.accnt.toDouble(), line.genDate});
        line.taCode = Alipay;
        QCOMPARE(payByPhoneCode("280000000000000003"), "paid");
        QCOMPARE(balance(guests[0]), Money(-100));
        QCOMPARE(fetchOpenLines(guests[0]).size(), 1);
    }

    // If a payment never arrived, it is sent again before the next one, and each is posted once.
    void lostPaymentIsSentBeforeNext()
    {
        const auto defaultTime = std::exchange(PendingRequest::maxTransitTimeAfterDisconnect, std::chrono::seconds(0));
        const auto restore = qScopeGuard([=] { PendingRequest::maxTransitTimeAfterDisconnect = defaultTime; });
        Account line;
        line.accnt = guests[0];
        line.taCode = Cash;
        line.arrangeCode = ArrangeCode::Payment;
        std::optional<Fault> fault;
        QList<double> paid;
        const Callback<Fault> failed{this, [&](const Fault &error) { fault = error; }};
        const auto payCash = [&](double amount) {
            fault = {};
            line.pay = amount;
            line.genDate = createUniqueTimestamp();
            Deposits::postPaymentOrCharge(line, {this, [&, amount](Num) { paid << amount; }}, failed);
        };
        const auto postedAmounts = [&] {
            return queryValue(
                "select group_concat(cast(pay as integer)) from (select pay from account where accnt = ? and "
                "pay > 0 order by id)",
                guests[0]);
        };
        failNextCall(*hotel, "saveAccount", "lost");
        payCash(100);
        QTRY_VERIFY(fault);
        payCash(70);
        QTRY_VERIFY(fault);
        QVERIFY(PendingRequest::isFaultAboutEarlierRequest(*fault) && PendingRequest::isSafeToResend(*fault) &&
                fault->faultString.contains("100.00"));
        QCOMPARE(postedAmounts(), "");
        // The reply is lost again, but the payment is posted.
        failNextCall(*hotel, "saveAccount", "cut");
        fault->resendEarlierRequestAndRetry();
        QTRY_COMPARE(paid, QList{70.});
        QCOMPARE(postedAmounts(), "100,70");

        // Resending a lost payment changes the balance, so the next payment doesn't continue by itself.
        bool isNonePending = false;
        failNextCall(*hotel, "saveAccount", "lost");
        payCash(30);
        QTRY_VERIFY(fault);
        fault = {};
        Deposits::ensureNoPendingPayment({guests[0]}, {this, [&] { isNonePending = true; }}, failed);
        QTRY_VERIFY(fault);
        std::exchange(fault, {})->resendEarlierRequestAndRetry();
        QTRY_VERIFY(fault);
        QVERIFY(fault->isUserInformed && PendingRequest::isAlreadyProcessedFault(*fault) && !isNonePending);
        QCOMPARE(postedAmounts(), "100,70,30");
        Deposits::ensureNoPendingPayment({guests[0]}, {this, [&] { isNonePending = true; }}, failed);
        QTRY_VERIFY(isNonePending);

        // If another query has found the lost payment meanwhile, retrying reports that it is already posted.
        QList<Callback<>> retries;
        failNextCall(*hotel, "saveAccount", "cut");
        for (const double amount : {20, 40}) {
            failNextCall(*hotel, "listAccountByAccnt", "fail");
            payCash(amount);
            QTRY_VERIFY(fault);
            retries << fault->retry;
        }
        PendingRequest::find(*std::exchange(fault, {})).value(0).markDoneWithoutReply();
        retries[1]();
        QTRY_VERIFY(fault);
        QVERIFY(PendingRequest::isAlreadyProcessedFault(*fault));
        retries[0]();
        QTRY_COMPARE(paid.last(), 20.);
        QCOMPARE(postedAmounts(), "100,70,30,20");
    }

    void chargeAfterLostPaymentIsReportedAsUnsent_data()
    {
        QTest::addColumn<QString>("paymentFailure");
        QTest::addColumn<int>("failedSearches");
        QTest::newRow("the payment never arrived") << "lost" << 0;
        QTest::newRow("the payment arrived") << "cut" << 1;
        QTest::newRow("the server can't be asked") << "cut" << 2;
    }
    void chargeAfterLostPaymentIsReportedAsUnsent()
    {
        QFETCH(QString, paymentFailure);
        QFETCH(int, failedSearches);
        Account paid;
        paid.accnt = guests[0];
        paid.taCode = Cash;
        paid.arrangeCode = ArrangeCode::Payment;
        paid.pay = 100;
        paid.genDate = createUniqueTimestamp();
        auto charged = paid;
        charged.taCode = Minibar;
        charged.pay = 0;
        charged.charge = 58;
        charged.genDate = createUniqueTimestamp();
        failNextCall(*hotel, "saveAccount", paymentFailure);
        for (int i = 0; i < failedSearches; ++i)
            failNextCall(*hotel, "listAccountByAccnt", "fail");
        const auto forgetPayment = qScopeGuard([] {
            for (const auto &sent : PendingRequest::all())
                sent.deleteFromStore();
        });
        for (const auto &[line, isChargeNamed] : {std::pair(paid, false), {charged, true}}) {
            std::optional<Fault> fault;
            Deposits::postPaymentOrCharge(line, {}, {this, [&](const Fault &error) { fault = error; }});
            QTRY_VERIFY(fault);
            QVERIFY2(fault->faultString.contains("100.00") && fault->faultString.contains("58.00") == isChargeNamed,
                     qPrintable(fault->faultString));
        }
        QCOMPARE(queryValue("select count(*) from account where accnt = ? and charge > 0", guests[0]), "0");
    }

    // Just before the check-out, a request was lost. It posts a half-day charge, or transfers a minibar charge from a
    // friend's room.
    void pendingChargeBlocksCheckOut()
    {
        const auto defaultTime = std::exchange(PendingRequest::maxTransitTimeAfterDisconnect, std::chrono::seconds(0));
        const auto restore = qScopeGuard([=] { PendingRequest::maxTransitTimeAfterDisconnect = defaultTime; });
        const auto guest = guests[0], other = guests[1];
        AccountDto halfDayCharge;
        halfDayCharge.fixedCharge = FixedCharge();
        halfDayCharge.fixedCharge->taCode = "accnt";
        halfDayCharge.fixedCharge->arrangeCode = guest.toString();
        halfDayCharge.fixedCharge->amount = 0;
        const auto price =
            value(callAndWait(FAccountSubFacadeService::preAddRoomCharge, halfDayCharge).value(0), "halfDay")
                .toDouble();
        const auto minibar = postCharge(guest, Minibar, 58);
        auto minibarLine = fetchOpenLines(guest).value(0);
        minibarLine.actFlag = Account::Transferred;
        minibarLine.transAccnt = other;
        auto lunchLine = minibarLine; // a charge from a linked room, transferred together with the minibar charge
        lunchLine.id = minibar.toDouble() + 1;
        lunchLine.accnt = guests[3];
        const FolioChanges::SendRequest transfer = [&](const Callback<> &done, const Callback<Fault> &failed) {
            AccountFacadeService::transferAccount(guest.toString(), other.toString(), "F", 1, "", {minibar.toString()},
                                                  "", done, failed);
        };
        struct LostRequest
        {
            const char *call;
            QList<Num> departingGuests;
            Num unaffectedGuest;
            RequestFunction send;
        };
        for (const auto &[call, departingGuests, unaffectedGuest, send] :
             {LostRequest{"addRoomCharge",
                          {guest},
                          other,
                          [&](const Callback<> &done, const Callback<Fault> &failed) {
                              FolioChanges::addRoomCharge(halfDayCharge, "201", createUniqueTimestamp(), done, failed);
                          }},
              LostRequest{"transferAccount",
                          {lunchLine.accnt, other},
                          guests[2],
                          [&](const Callback<> &done, const Callback<Fault> &failed) {
                              FolioChanges::sendLineChangeRequest({minibarLine, lunchLine}, "Minibar",
                                                                  createUniqueTimestamp(), transfer, done, failed);
                          }}}) {
            failNextCall(*hotel, call, "lost");
            QVERIFY(runAndGetFault(send));
            int approvedCount = 0;
            std::optional<Fault> fault;
            const Callback<> approve{this, [&] { ++approvedCount; }};
            const Callback<Fault> failed{this, [&](const Fault &error) { fault = error; }};
            FolioChanges::ensureNoPendingAccountChanges({unaffectedGuest}, approve, failed);
            QCOMPARE(approvedCount, 1);
            for (const auto account : departingGuests) {
                fault.reset();
                FolioChanges::ensureNoPendingAccountChanges({unaffectedGuest, account}, approve, failed);
                QTRY_VERIFY(fault);
            }
            QVERIFY(approvedCount == 1 && PendingRequest::isFaultAboutEarlierRequest(*fault) &&
                    fault->resendEarlierRequestAndRetry);
            // The pending transfer blocks the minibar charge, but not the breakfast. A pending room charge blocks
            // neither.
            int approvedLines = 0;
            std::optional<Fault> blocked;
            const Num breakfast = minibar.toDouble() + 2;
            for (const auto line : {breakfast, minibar})
                FolioChanges::ensureNoPendingLineChanges({line}, {this, [&] { ++approvedLines; }},
                                                         {this, [&](const Fault &error) { blocked = error; }});
            QTRY_COMPARE(approvedLines + blocked.has_value(), 2);
            QCOMPARE(blocked.has_value(), call == QByteArray("transferAccount"));
            fault->resendEarlierRequestAndRetry();
            QTRY_COMPARE(approvedCount, 2);
        }
        QCOMPARE(balance(guest), Money(price));
        QCOMPARE(balance(other), Money(58));
    }

    void severalRoomsCheckOutOnOneBill()
    {
        const auto rooms = guests.mid(0, 3);
        for (const auto guest : rooms)
            postCharge(guest, RoomCharge, 100);
        postPayment(rooms[0], Cash, 250);
        checkOut(rooms);
        QVERIFY2(lastServerError.contains("50.00"), qPrintable(lastServerError));
        QCOMPARE(queryValue("select sta from master_base where id = ?", rooms[1]), "I");

        hotel->database.run("update master_base set dep = datetime('now', 'localtime', '2 days') where id = ?",
                            {rooms[1].toDouble()});
        const auto questions =
            callAndWait(AccountSubFacadeService::getCheckOutPromp, FolioOperationParameters{rooms}.toAccountDto());
        QVERIFY2(questions.join(' ').contains(queryValue("select rmno from master_base where id = ?", rooms[1])),
                 "the question must name the room that is booked longer");

        postPayment(rooms[0], BankCard, 50);
        const auto settlementId = checkOut(rooms);
        QVERIFY2(settlementId > 0, qPrintable(lastServerError));
        QCOMPARE(checkOut(rooms), settlementId); // a repeated request returns the same settlement
        const auto vacantAndDirty = "VD";
        const auto roomStateQuery =
            "select occ_sta || room_sta from room_now where code = (select rmno from master_base where "
            "id = ?)";
        for (const auto guest : rooms) {
            QCOMPARE(queryValue(roomStateQuery, guest), vacantAndDirty);
            QVERIFY(fetchOpenLines(guest).isEmpty());
            QCOMPARE(queryValue("select charge || ' ' || pay from master_base where id = ?", guest),
                     "100 100"); // the folio is settled, no matter which account paid
        }
        QVERIFY(!(postCharge(rooms[0], Minibar, 5) > 0));

        callAndWait(AccountSubFacadeService::revocationCheckOut,
                    FolioOperationParameters{{rooms[0]}, {}, settlementId}.toAccountDto());
        QVERIFY2(lastServerError.isEmpty(), qPrintable(lastServerError));
        QCOMPARE(queryValue(roomStateQuery, rooms[1]).left(1), "O"); // occupied
        QCOMPARE(fetchOpenLines(rooms[0]).size(), 3);
        QVERIFY(queryValue("select dep > datetime('now', 'localtime', '1 day') from master_base where id = ?", rooms[1])
                    .toInt());

        callAndWait(AccountSubFacadeService::addRoomChargeAndsuspend,
                    FolioOperationParameters{{rooms[2]}}.toAccountDto());
        QCOMPARE(queryValue("select sta from master_base where id = ?", rooms[2]), "S");
        QCOMPARE(queryValue(roomStateQuery, rooms[2]), vacantAndDirty);
        QVERIFY2(postPayment(rooms[2], Cash, 100) > 0, "a guest who left without paying must be able to pay later");
    }

    // A guest has paid a charge of another guest, who has checked out since. Until that check-out is undone, the joint
    // settlement can't be undone either.
    void jointSettlementCannotBeUndoneAfterCheckOut()
    {
        const auto host = guests[3], otherGuest = guests[4];
        const QList<Num> lines{postCharge(otherGuest, Minibar, 30), postPayment(host, Cash, 30)};
        FolioOperationParameters jointSettlement{{host}}, otherCheckOut{{otherGuest}};
        jointSettlement.closeId = callAndWait(AccountSubFacadeService::anticipatedCheckOut,
                                              FolioOperationParameters{{host}, lines}.toAccountDto());
        postCharge(host, Minibar, 8);
        const auto bill =
            callAndWait(BillFacadeService::getXmlFormat, host.toString(), QString("205"), QString("checkoutBill"),
                        "a.accnt = " + host.toString(), QVariantMap(), 0, QVariant(), QString());
        const auto page = ReportDocument::fromXml(bill.result.toString())->pages[0];
        const auto amountDue =
            std::ranges::find_if(page, [](const ReportPageItem &item) { return item.content.contains(u"Amount due"); });
        QVERIFY2(amountDue != page.end() && (amountDue + 1)->content == u"8.00",
                 "settled lines must be neither due nor credited");
        otherCheckOut.closeId = checkOut({otherGuest});
        callAndWait(AccountSubFacadeService::revocationCheckOut, jointSettlement.toAccountDto());
        QVERIFY2(lastServerError.contains(queryValue("select rmno from master_base where id = ?", otherGuest)),
                 qPrintable(lastServerError));
        QCOMPARE(balance(host), Money(8));
        for (const auto &request : {otherCheckOut, jointSettlement}) {
            callAndWait(AccountSubFacadeService::revocationCheckOut, request.toAccountDto());
            QCOMPARE(lastServerError, "");
        }
        QCOMPARE(balance(host), Money(8 - 30));
        QCOMPARE(balance(otherGuest), Money(30));
        for (const auto guest : {host, otherGuest})
            for (const auto &line : fetchOpenLines(guest))
                callAndWait(AccountFacadeService::balanceAccountReason, QStringList{line.id.toString()},
                            guest.toString(), "");
    }

    void undoneCheckOutRestoresNights()
    {
        const auto guest = guests[4];
        const auto room = queryValue("select rmno from master_base where id = ?", guest);
        const auto noonIn = [&](int days) { return QDateTime(QDate::currentDate().addDays(days), QTime(12, 0)); };
        const auto stayState = [&] {
            return queryValue("select sta || ' ' || dep from master_base where id = ?", guest);
        };
        const auto inHouseUntil = [](const QDateTime &day) { return "I " + day.toString("yyyy-MM-dd HH:mm:ss"); };
        hotel->database.run("update master_base set dep = ? where id = ?", {noonIn(3), guest.toDouble()});

        for (const bool isPaid : {true, false}) {
            const auto settlementId = isPaid ? checkOut({guest}) : Num();
            if (!isPaid)
                callAndWait(AccountSubFacadeService::addRoomChargeAndsuspend,
                            FolioOperationParameters{{guest}}.toAccountDto());
            QVERIFY(!stayState().startsWith("I"));
            // The room is reserved for another guest from the day after tomorrow. The stay that is restored would end a
            // day later.
            hotel->database.run(
                "insert into master_base(id, master_id, sta, rmno, arr, dep) values (7, 7, 'R', ?, ?, ?)",
                {room, noonIn(2), noonIn(4)});
            callAndWait(FMasterFacadeService::reCheckin, guest);
            QVERIFY(lastServerError.contains(room));
            if (isPaid) {
                callAndWait(AccountSubFacadeService::revocationCheckOut,
                            FolioOperationParameters{{guest}, {}, settlementId}.toAccountDto());
                QVERIFY(lastServerError.contains(room));
            }
            QVERIFY(!stayState().startsWith("I"));
            hotel->database.run("delete from master_base where id = 7");
            callAndWait(FMasterFacadeService::reCheckin, guest);
            QCOMPARE(stayState(), inHouseUntil(noonIn(3)));
            QVERIFY2(callAndWait(AccountFacadeService::listAccountClose, guest).isEmpty(),
                     "an undone check-out must not leave a settlement");
        }
    }

    void unlinkedRoomLeavesOthersLinked()
    {
        const auto linkRooms = [&](int first, int other) {
            callAndWait(FMasterFacadeService::updateAddMasterLink, guests[first], guests[other]);
        };
        linkRooms(0, 1);
        linkRooms(0, 2);
        callAndWait(FMasterFacadeService::updateDeleteMasterLink, guests[2], guests[0]);
        linkRooms(0, 3);
        auto main = *callAndWait(FMasterFacadeService::findByMasterId, guests[0]);
        main.masterLiveList = {StayDesk::createSharer(main)};
        callAndWait(FMasterFacadeService::updateMaster, main);
        QCOMPARE(findAccountsOnSameBill(guests[0]), (QList{guests[0], guests[3]}));
        QCOMPARE(findAccountsOnSameBill(guests[1]), (QList{guests[1], guests[2]}));
        QCOMPARE(queryValue("select count(distinct link_id) from master_base where master_id = ?", guests[0]), "1");
        callAndWait(FMasterFacadeService::updateDeleteMasterLink, guests[2], guests[1]);
        QCOMPARE(queryValue("select link_id from master_base where id = ?", guests[2]), "0");
    }

    void groupSettlementIncludesItsMembers()
    {
        const Num group = guests[0];
        hotel->database.run("update master_base set rsv_id = ?1, grp_accnt = iif(id = ?1, 0, ?1), rsv_class = iif(id = "
                            "?1, 'G', 'F') where id in (?1, ?2, ?3)",
                            {group.toDouble(), guests[1].toDouble(), guests[2].toDouble()});
        callAndWait(FMasterFacadeService::outGroup, *callAndWait(FMasterFacadeService::findByMasterId, guests[1]));
        callAndWait(FMasterFacadeService::inGroup, group,
                    *callAndWait(FMasterFacadeService::findByMasterId, guests[3]));
        QCOMPARE(findAccountsOnSameBill(group), (QList{group, guests[2], guests[3]}));
        for (int i = 0; i < 4; ++i)
            postCharge(guests[i], Minibar, 1 << i); // 1, 2, 4 and 8
        const Money chargesOfGroup = 1 + 4 + 8;
        QCOMPARE(FolioSummary::parse(callAndWait(AccountFacadeService::findPreAccountInfoLink, group)).balance,
                 chargesOfGroup);
        Money charged;
        for (const auto &room : callAndWait(AccountFacadeService::listResrvAllAccount, group, true))
            charged = charged + Money(value(room, "charge").toDouble());
        QCOMPARE(charged, chargesOfGroup);
    }
};

QTEST_GUILESS_MAIN(FolioTest)
#include "folio.moc"
