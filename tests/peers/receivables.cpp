#include "hotel_fixture.h"

#include "hotel/calls/pending_request.h"
#include "hotel/folio/folio_operation_parameters.h"
#include "hotel/folio/folio_service.h"
#include "hotel/invoice/invoice.h"
#include "hotel/receivable/payment_match.h"
#include "hotel/receivable/receivable_account.h"
#include "hotel/receivable/receivable_changes.h"
#include "hotel/receivable/receivable_service.h"

#include <QTemporaryDir>
#include <QTest>

using namespace ArAccountFacade;
using namespace TransactionCode;

class ReceivablesTest : public QObject
{
    Q_OBJECT

    QTemporaryDir temporaryFolder;
    std::unique_ptr<PracticeHotel> hotel;

    static QList<ArAccount> fetchOpenEntries(const char *account)
    {
        return callAndWait(findArAccountByAccntEffective, account, true);
    }
    static Money balance(const char *account) { return callAndWait(findArByArid, account, "0").value(0).amountOwed(); }
    static void approveEntries(const QList<ArAccount> &entries)
    {
        for (const auto &entry : entries)
            callAndWait(auditArAccount, entry.id.toString(), entry.transAccnt, entry.closeId, "", "", "");
    }

private Q_SLOTS:
    void initTestCase() { QVERIFY(hotel = startHotelAndLogIn(temporaryFolder.path())); }

    // peers/hotel/opening/receivables.sql contains the entries and these sums.
    void balancesAreSumsOfEntries()
    {
        for (const auto &[account, owed] :
             {std::pair("801", 2880), {"802", 7200}, {"803", 7038}, {"804", 0}, {"805", 3000}, {"806", 0}}) {
            Money sum = 0;
            for (const auto &entry : fetchOpenEntries(account))
                sum += entry.entryOpenAmount();
            QCOMPARE(balance(account), Money(owed));
            QCOMPARE(sum, Money(owed));
        }
    }

    void checkOutOnAccountCreatesReceivable()
    {
        const Num guest = hotel->database.queryValue("select min(id) from master_base where sta = 'I'").toDouble();
        const Num companion =
            hotel->database.queryValue("select max(id) from master_base where sta = 'I' and charge <> pay").toDouble();
        const auto amountDue = [&] {
            return Money(hotel->database
                             .queryValue("select total(charge - pay) from master_base where id in (?, ?)",
                                         {guest.toDouble(), companion.toDouble()})
                             .toDouble());
        };
        Account charge;
        charge.accnt = guest;
        charge.taCode = RoomCharge;
        charge.arrangeCode = ArrangeCode::Rooms;
        charge.charge = 2000;
        charge.genDate = QDateTime::currentDateTime();
        callAndWait(AccountFacadeService::saveAccount, charge);
        auto payment = charge;
        payment.taCode = Receivable;
        payment.arrangeCode = ArrangeCode::Payment;
        payment.charge = 0;
        payment.pay = amountDue();
        payment.cardNo = "CAR804";
        callAndWait(AccountFacadeService::saveAccount, payment);
        QVERIFY(!lastServerError.isEmpty()); // the account is closed
        QCOMPARE(amountDue(), payment.pay);

        payment.cardNo = "CAR806";
        const auto line = callAndWait(AccountFacadeService::saveAccount, payment);
        QCOMPARE(amountDue(), Money(0));
        QCOMPARE(balance("806"), payment.pay);
        const auto settlementId = callAndWait(AccountSubFacadeService::checkOut, Account(),
                                              FolioOperationParameters::joinIds({guest, companion}));
        const auto entry = fetchOpenEntries("806").value(0);
        QVERIFY(entry.isEntryFromFolio() && !entry.isEntryAudited());
        QCOMPARE(entry.transAccnt + ' ' + entry.closeId, guest.toString() + ' ' + settlementId.toString());
        Money settlementBalance = 0; // the balance of all accounts that were settled together
        for (const auto &line : callAndWait(findArDetailByAccount, entry.id.toString()))
            settlementBalance += value(line, "charge").toDouble() - value(line, "pay").toDouble();
        QCOMPARE(settlementBalance, Money(0));

        // The check-out is undone after the entry was moved to another company's account.
        approveEntries({entry});
        const auto balanceBefore = balance("802");
        callAndWait(updateArDetailById, QVariantList{entry.id.toString()}, "802", "");
        QCOMPARE(balance("802"), balanceBefore + payment.pay);
        callAndWait(AccountSubFacadeService::revocationCheckOut,
                    FolioOperationParameters{{guest}, {}, settlementId}.toAccountDto());
        callAndWait(AccountFacadeService::balanceAccountReason, QStringList{line.toString()}, guest.toString(), "");
        QCOMPARE(balance("806"), Money(0));
        QCOMPARE(balance("802"), balanceBefore);
    }

    void paymentIsMatchedOnce()
    {
        const int openEntriesBefore = 42;
        PaymentMatch paymentMatch(fetchOpenEntries("803"));
        QCOMPARE(paymentMatch.payments.size(), 1);
        paymentMatch.setPaymentSelected(0, true);
        paymentMatch.setCoveredAmount(0, 500);
        paymentMatch.setCoveredAmount(1, 250);
        const auto startTime = createUniqueTimestamp();
        const auto sendPaymentMatch = [&](const Callback<> &done, const Callback<Fault> &failed) {
            ReceivableChanges::postPaymentMatch(paymentMatch.paymentAssignments(), startTime, done, failed);
        };
        const auto remainingAmount = [&] { return fetchOpenEntries("803").value(0).entryOpenAmount(); };
        failNextCall(*hotel, "updateOutAmount", "cut");
        QVERIFY(!runAndGetFault(sendPaymentMatch)); // the program finds the result although the reply is lost
        QCOMPARE(fetchOpenEntries("803").size(), openEntriesBefore - 1);
        QCOMPARE(remainingAmount(), Money(250));
        const auto statementTotal = hotel->database.queryValue(
            "select total(charge - pay) from receivable_bill where ar_accnt = 803 and charge <> 0");
        QCOMPARE(Money(statementTotal.toDouble()),
                 balance("803") + Money(13000 - 500 - 250)); // the rest of the payment isn't matched yet
        QVERIFY(!runAndGetFault(sendPaymentMatch));
        QCOMPARE(remainingAmount(), Money(250));
        QCOMPARE(balance("803"), Money(7038));

        const auto matchings = callAndWait(findArApplyByAccount, "803");
        QCOMPARE(matchings.size(), 1);
        const Num matchingId = value(matchings[0], "closeId").toDouble();
        const auto reverseMatching = [&](const Callback<> &done, const Callback<Fault> &failed) {
            ReceivableChanges::undoPaymentMatch("803", matchingId, startTime, done, failed);
        };
        failNextCall(*hotel, "updateApplyBack", "cut");
        QVERIFY(!runAndGetFault(reverseMatching));
        QVERIFY(!runAndGetFault(reverseMatching));
        QCOMPARE(fetchOpenEntries("803").size(), openEntriesBefore);
        QCOMPARE(remainingAmount(), Money(500));

        // A colleague has already matched a part of the amount.
        auto pairs = paymentMatch.paymentAssignments();
        QVERIFY(!runAndGetFault([&](const auto &done, const auto &failed) {
            ReceivableChanges::postPaymentMatch({pairs[1]}, createUniqueTimestamp(), done, failed);
        }));
        const auto nextMatching = callAndWait(findArApplyByAccount, "803")[0];
        QVERIFY2(value(nextMatching, "closeId").toDouble() > matchingId.toDouble(),
                 "the number of the undone matching must not be used again");
        pairs[1].charge = 300;
        const auto fault = runAndGetFault([&](const auto &done, const auto &failed) {
            ReceivableChanges::postPaymentMatch(pairs, createUniqueTimestamp(), done, failed);
        });
        QVERIFY(fault && fault->kind == Fault::Business);
        QCOMPARE(remainingAmount(), Money(500));
    }

    void lostReplyPostsEntryOnce()
    {
        CodeTransaction transfer;
        transfer.code = "9320";
        transfer.arrangeCode = ArrangeCode::Payment;
        auto entry = ReceivableChanges::createUnpostedEntry("801", transfer, 880, createUniqueTimestamp());
        const auto postEntryAgain = [&](const Callback<> &done, const Callback<Fault> &failed) {
            const Callback<Num> posted{done, [done](Num) { done(); }};
            ReceivableChanges::postEntry(entry, {}, posted, failed);
        };
        failNextCall(*hotel, "addaccount", "cut");
        QVERIFY(!runAndGetFault(postEntryAgain));
        QVERIFY(!runAndGetFault(postEntryAgain));
        QCOMPARE(balance("801"), Money(2880 - 880));

        // The reply is lost, and the user changes the payment code before the program knows the result.
        entry = ReceivableChanges::createUnpostedEntry("801", transfer, 100, createUniqueTimestamp());
        failNextCall(*hotel, "addaccount", "cut");
        failCallsAfterNext(*hotel, "findArAccountByAccnt"); // the query before the request succeeds
        QVERIFY(runAndGetFault(postEntryAgain));
        entry.taCode = "9310";
        const auto fault = runAndGetFault(postEntryAgain);
        QVERIFY(fault && PendingRequest::isAlreadyProcessedFault(*fault));
        QCOMPARE(balance("801"), Money(2880 - 880 - 100));
    }

    void lostReplyOpensOneAccount()
    {
        ArAccountDto account;
        account.name = "Heron & Co";
        const auto startTime = createUniqueTimestamp();
        QString id;
        const auto openNewAccount = [&](const Callback<> &done, const Callback<Fault> &failed) {
            const Callback<Num> opened{done, [&id, done](Num accountId) {
                                           id = accountId.toString();
                                           done();
                                       }};
            ReceivableChanges::openAccount(account, startTime, opened, failed);
        };
        failNextCall(*hotel, "addArAccount", "cut");
        QVERIFY(!runAndGetFault(openNewAccount));
        QVERIFY(!runAndGetFault(openNewAccount));
        QCOMPARE(
            hotel->database.queryValue("select count(*) from ar_master_guest where name = ?", {account.name}).toInt(),
            1);
        QCOMPARE(callAndWait(findArByArid, id, "0").value(0).name, account.name);
        QTRY_VERIFY(!callAndWait(findAraccountSubByAccntId, id).isEmpty()); // the program has allowed all charges

        callAndWait(addParty, id, "803");
        QCOMPARE(callAndWait(findArByArid, "0", "803").size(), 3);
        callAndWait(removeParty, id);
        callAndWait(addParty, id, "802");
        QCOMPARE(callAndWait(findArByArid, "0", id).size(), 2);
    }

    // A negative charge is matched with a part of another charge. The server then calculates the account again.
    void recalculatedAccountKeepsMatchedAmounts()
    {
        CodeTransaction room;
        room.code = RoomCharge;
        room.arrangeCode = ArrangeCode::Rooms;
        for (const int amount : {500, -200})
            callAndWait(addaccount, "806", "", "",
                        ReceivableChanges::createUnpostedEntry("806", room, amount, createUniqueTimestamp()));
        approveEntries(fetchOpenEntries("806"));
        PaymentMatch paymentMatch(fetchOpenEntries("806"));
        for (int payment = 0; payment < paymentMatch.payments.size(); ++payment)
            paymentMatch.setPaymentSelected(payment, true);
        paymentMatch.coverOldestCharges();
        QVERIFY(!runAndGetFault([&](const auto &done, const auto &failed) {
            ReceivableChanges::postPaymentMatch(paymentMatch.paymentAssignments(), createUniqueTimestamp(), done,
                                                failed);
        }));
        for (int i = 0; i < 2; ++i) {
            QCOMPARE(fetchOpenEntries("806").size(), 1);
            QCOMPARE(fetchOpenEntries("806").value(0).entryOpenAmount(), Money(300));
            callAndWait(ArFacadeService::updateRebuildAr, "806");
        }
    }

    void addedAccountJoinsLinkedAccounts()
    {
        callAndWait(addParty, "806", "801");
        QCOMPARE(callAndWait(findArByArid, "0", "803").size(), 3);
        callAndWait(removeParty, "801");
        QCOMPARE(callAndWait(findArByArid, "0", "803").size(), 2);
    }

    void closedAccountAcceptsNoEntries()
    {
        const auto entry = fetchOpenEntries("805").value(0);
        const QVariantList entryIds{entry.id.toString()};
        callAndWait(updateArDetailById, entryIds, "804", "");
        QVERIFY(!lastServerError.isEmpty());
        callAndWait(updateArDetailById, entryIds, "801", "");
        QCOMPARE(balance("805"), Money(3000 - 1500));
        QCOMPARE(balance("801"), Money(2880 - 880 - 100 + 1500));
        callAndWait(ArFacadeService::updateClearAr, "805");
        QVERIFY(!lastServerError.isEmpty());
    }

    void entryTransferredByColleagueStaysThere()
    {
        const auto entry = fetchOpenEntries("802").value(0);
        const auto transferTo = [&](const char *account) {
            return runAndGetFault([&](const Callback<> &done, const Callback<Fault> &failed) {
                ReceivableChanges::transferEntries({entry}, account, "", done, failed);
            });
        };
        const auto balanceBefore = balance("801");
        QVERIFY(!transferTo("801"));
        const auto fault = transferTo("805"); // by a user whose list still shows the entry on account 802
        QVERIFY(fault && fault->kind == Fault::Business);
        QCOMPARE(balance("801"), balanceBefore + entry.entryOpenAmount());
    }

    // A negative correction can't be invoiced alone, only together with a charge.
    void correctionReducesInvoice()
    {
        ArAccount entry;
        entry.accnt = "802";
        entry.taCode = RoomCharge;
        entry.charge = "-300";
        const auto postEntry = [&] { return callAndWait(addaccount, "802", "", "", entry).toString(); };
        const auto correction = postEntry();
        entry.charge = "1000";
        InvoceDto request;
        request.accntType = AccntType::Receivable;
        const auto issueInvoice = [&](const QVariantList &entries) {
            request.closeIds = entries;
            callAndWait(AccountSubFacadeService::saveInvoceInterface, Num(groupId), Num(hotelId), request);
            return hotel->database.queryValue(
                "select group_concat(distinct receipt_no) || ' ' || total(amount) from receipt_line");
        };
        issueInvoice({correction});
        QVERIFY(!lastServerError.isEmpty());
        const auto charge = postEntry();
        QVERIFY(issueInvoice({charge, correction}).toString().endsWith(charge + " 700.0"));

        const auto cashInShift = [] {
            return callAndWait(AccountFacadeService::findCashInfo).section(u',', 1, 1).toDouble();
        };
        const auto cashBefore = cashInShift();
        entry.charge = "";
        entry.pay = "700";
        entry.taCode = Cash;
        postEntry();
        QCOMPARE(cashInShift(), cashBefore + 700);
    }

    void savedAccountKeepsBalanceAndLinks()
    {
        auto account = callAndWait(findArByArid, "803", "0").value(0);
        account.name = "Egret";
        account.limitType = "1";
        callAndWait(updateAraccount, "803", ArMaster::fromAccount(account), ArMasterGuest::fromAccount(account),
                    account.name);
        const auto savedAccount = callAndWait(findArByArid, "803", "0").value(0);
        QCOMPARE(savedAccount.name, "Egret");
        QCOMPARE(savedAccount.limitType, "1");
        QCOMPARE(savedAccount.credit, "30000.00");
        QCOMPARE(savedAccount.linkId, "803");
        QCOMPARE(savedAccount.amountOwed(), account.amountOwed());
        QCOMPARE(callAndWait(findArByArid, "0", "803").size(), 2);
    }

    // Before the first payment by phone, the log is empty, and some servers reject a query for it.
    void firstPhonePaymentIsAccepted()
    {
        CodeTransaction phone;
        phone.code = Alipay;
        phone.arrangeCode = ArrangeCode::Payment;
        const auto entry = ReceivableChanges::createUnpostedEntry("802", phone, 60, createUniqueTimestamp());
        failNextCall(*hotel, "getLastScan", "refuse");
        QVERIFY(!runAndGetFault([&](const Callback<> &done, const Callback<Fault> &failed) {
            ReceivableChanges::postEntry(entry, "28123", {done, [done](Num) { done(); }}, failed);
        }));
        QCOMPARE(fetchOpenEntries("802").last().entryPaymentAmount(), Money(60));
    }
};

QTEST_GUILESS_MAIN(ReceivablesTest)
#include "receivables.moc"
