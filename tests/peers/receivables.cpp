#include "hotel_fixture.h"

#include "hotel/calls/pending_request.h"
#include "hotel/folio/folio_request.h"
#include "hotel/folio/folio_service.h"
#include "hotel/invoice/invoice.h"
#include "hotel/receivable/receivable_account.h"
#include "hotel/receivable/receivable_changes.h"
#include "hotel/receivable/receivable_service.h"
#include "hotel/receivable/write_off.h"

#include <QTemporaryDir>
#include <QTest>

using namespace ArAccountFacade;

class ReceivablesTest : public QObject
{
    Q_OBJECT

    QTemporaryDir folder;
    std::unique_ptr<PracticeHotel> hotel;

    static QList<ArAccount> open(const char *account)
    {
        return callAndWait(findArAccountByAccntEffective, HotelIds(), account, true);
    }
    static Money balance(const char *account) { return callAndWait(findArByArid, account, "0").value(0).amountOwed(); }
    static void audit(const QList<ArAccount> &entries)
    {
        for (const auto &entry : entries)
            callAndWait(auditArAccount, entry.id.toString(), entry.transAccnt, entry.closeId, "", "", "");
    }

private Q_SLOTS:
    void initTestCase() { QVERIFY(hotel = startHotelAndLogIn(folder.path())); }

    // The expected sums are easy to check by hand.
    void balancesAreSumsOfEntries()
    {
        for (const auto &[account, owed] :
             {std::pair("801", 2880), {"802", 7200}, {"803", 7038}, {"804", 0}, {"805", 3000}, {"806", 0}}) {
            Money sum = 0;
            for (const auto &entry : open(account))
                sum += entry.openAmount();
            QCOMPARE(balance(account), Money(owed));
            QCOMPARE(sum, Money(owed));
        }
    }

    void checkOutOnAccountCreatesReceivable()
    {
        const Num guest = hotel->store.cell("select min(id) from master_base where sta = 'I'").toDouble();
        const Num companion =
            hotel->store.cell("select max(id) from master_base where sta = 'I' and charge <> pay").toDouble();
        const auto owes = [&] {
            return Money(hotel->store
                             .cell("select total(charge - pay) from master_base where id in (?, ?)",
                                   {guest.toDouble(), companion.toDouble()})
                             .toDouble());
        };
        Account charge;
        charge.accnt = guest;
        charge.taCode = "1000";
        charge.arrangeCode = "10";
        charge.charge = 2000;
        charge.genDate = QDateTime::currentDateTime();
        callAndWait(AccountFacadeService::saveAccount, charge);
        auto payment = charge;
        payment.taCode = "9500";
        payment.arrangeCode = "98";
        payment.charge = 0;
        payment.pay = owes();
        payment.cardNo = "CAR804";
        callAndWait(AccountFacadeService::saveAccount, payment);
        QVERIFY(!lastRefusal.isEmpty()); // the account is closed
        QCOMPARE(owes(), payment.pay);

        payment.cardNo = "CAR806";
        const auto line = callAndWait(AccountFacadeService::saveAccount, payment);
        QCOMPARE(owes(), Money(0));
        QCOMPARE(balance("806"), payment.pay);
        const auto number =
            callAndWait(AccountSubFacadeService::checkOut, Account(), FolioRequest::joinIds({guest, companion}));
        const auto entry = open("806").value(0);
        QVERIFY(entry.isFromFolio() && !entry.isAudited());
        QCOMPARE(entry.transAccnt + ' ' + entry.closeId, guest.toString() + ' ' + number.toString());
        Money rest = 0; // the balance of all accounts that were settled together
        for (const auto &line : callAndWait(findArDetailByAccount, entry.id.toString()))
            rest += value(line, "charge").toDouble() - value(line, "pay").toDouble();
        QCOMPARE(rest, Money(0));

        // The wrong company was charged, and the entry was moved to another account since.
        audit({entry});
        const auto before = balance("802");
        callAndWait(updateArDetailById, QVariantList{entry.id.toString()}, "802", "");
        QCOMPARE(balance("802"), before + payment.pay);
        callAndWait(AccountSubFacadeService::revocationCheckOut, FolioRequest{{guest}, {}, number}.toDto());
        callAndWait(AccountFacadeService::balanceAccountReason, QStringList{line.toString()}, guest.toString(), "");
        QCOMPARE(balance("806"), Money(0));
        QCOMPARE(balance("802"), before);
    }

    void paymentIsMatchedOnce()
    {
        WriteOff writeOff(open("803"));
        QCOMPARE(writeOff.payments.size(), 1);
        writeOff.setUsed(0, true);
        writeOff.cover(0, 500);
        writeOff.cover(1, 250);
        const auto begun = newTimestamp();
        const auto request = [&](const Callback<> &done, const Callback<Fault> &failed) {
            ReceivableChanges::writeOff(writeOff.pairs(), begun, done, failed);
        };
        const auto rest = [&] { return open("803").value(0).openAmount(); };
        simulateFailure(*hotel, "updateOutAmount", "cut");
        QVERIFY(!sendAndWait(request)); // the program finds the result although the reply is lost
        QCOMPARE(open("803").size(), 41);
        QCOMPARE(rest(), Money(250));
        const auto statementTotal =
            hotel->store.cell("select total(charge - pay) from receivable_bill where ar_accnt = 803 and charge <> 0");
        QCOMPARE(Money(statementTotal.toDouble()),
                 balance("803") + Money(12250)); // the rest of the payment isn't matched yet
        QVERIFY(!sendAndWait(request));
        QCOMPARE(rest(), Money(250));
        QCOMPARE(balance("803"), Money(7038));

        const auto known = callAndWait(findArApplyByAccount, "803");
        QCOMPARE(known.size(), 1);
        const Num number = value(known[0], "closeId").toDouble();
        const auto back = [&](const Callback<> &done, const Callback<Fault> &failed) {
            ReceivableChanges::reverseWriteOff("803", number, begun, done, failed);
        };
        simulateFailure(*hotel, "updateApplyBack", "cut");
        QVERIFY(!sendAndWait(back));
        QVERIFY(!sendAndWait(back));
        QCOMPARE(open("803").size(), 42);
        QCOMPARE(rest(), Money(500));

        // A colleague has already matched a part of the amount.
        auto pairs = writeOff.pairs();
        QVERIFY(!sendAndWait([&](const auto &done, const auto &failed) {
            ReceivableChanges::writeOff({pairs[1]}, newTimestamp(), done, failed);
        }));
        QVERIFY(value(callAndWait(findArApplyByAccount, "803")[0], "closeId").toDouble() > number.toDouble());
        pairs[1].charge = 300;
        const auto fault = sendAndWait([&](const auto &done, const auto &failed) {
            ReceivableChanges::writeOff(pairs, newTimestamp(), done, failed);
        });
        QVERIFY(fault && fault->kind == Fault::Business);
        QCOMPARE(rest(), Money(500));
    }

    void lostReplyPostsEntryOnce()
    {
        CodeTransaction transfer;
        transfer.code = "9320";
        transfer.arrangeCode = "98";
        auto entry = ReceivableChanges::toEntry("801", transfer, 880, newTimestamp());
        const auto request = [&](const Callback<> &done, const Callback<Fault> &failed) {
            const Callback<Num> posted{done, [done](Num) { done(); }};
            ReceivableChanges::post(entry, {}, posted, failed);
        };
        simulateFailure(*hotel, "addaccount", "cut");
        QVERIFY(!sendAndWait(request));
        QVERIFY(!sendAndWait(request));
        QCOMPARE(balance("801"), Money(2000));

        // The user corrects the code before the result of the first request is known.
        entry = ReceivableChanges::toEntry("801", transfer, 100, newTimestamp());
        simulateFailure(*hotel, "addaccount", "cut");
        simulateFailure(*hotel, "findArAccountByAccnt", "fail");
        simulateFailure(*hotel, "findArAccountByAccnt", ""); // the query before the request succeeds
        QVERIFY(sendAndWait(request));
        entry.taCode = "9310";
        const auto fault = sendAndWait(request);
        QVERIFY(fault && fault->extendedData.contains("arrived"));
        QCOMPARE(balance("801"), Money(1900));
    }

    void lostReplyOpensOneAccount()
    {
        ArAccountDto account;
        account.name = "Heron & Co";
        const auto begun = newTimestamp();
        QString id;
        const auto request = [&](const Callback<> &done, const Callback<Fault> &failed) {
            const Callback<Num> opened{done, [&id, done](Num answer) {
                                           id = answer.toString();
                                           done();
                                       }};
            ReceivableChanges::openAccount(account, begun, opened, failed);
        };
        simulateFailure(*hotel, "addArAccount", "cut");
        QVERIFY(!sendAndWait(request));
        QVERIFY(!sendAndWait(request));
        QCOMPARE(hotel->store.cell("select count(*) from ar_master_guest where name = ?", {account.name}).toInt(), 1);
        QCOMPARE(callAndWait(findArByArid, id, "0").value(0).name, account.name);
        QTRY_VERIFY(!callAndWait(findAraccountSubByAccntId, id).isEmpty()); // the account accepts all charges

        callAndWait(addParty, id, "803");
        QCOMPARE(callAndWait(findArByArid, "0", "803").size(), 3);
        callAndWait(removeParty, id);
        callAndWait(addParty, id, "802");
        QCOMPARE(callAndWait(findArByArid, "0", id).size(), 2);
    }

    // A reversed charge covers a part of another one.
    void repeatedMatchingIsRecalculated()
    {
        CodeTransaction room;
        room.code = "1000";
        room.arrangeCode = "10";
        for (const int amount : {500, -200})
            callAndWait(addaccount, "806", "", "", ReceivableChanges::toEntry("806", room, amount, newTimestamp()));
        audit(open("806"));
        WriteOff writeOff(open("806"));
        for (int payment = 0; payment < writeOff.payments.size(); ++payment)
            writeOff.setUsed(payment, true);
        writeOff.coverOldest();
        QVERIFY(!sendAndWait([&](const auto &done, const auto &failed) {
            ReceivableChanges::writeOff(writeOff.pairs(), newTimestamp(), done, failed);
        }));
        for (int i = 0; i < 2; ++i) {
            QCOMPARE(open("806").size(), 1);
            QCOMPARE(open("806").value(0).openAmount(), Money(300));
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

    void entriesMoveAndAccountsClose()
    {
        const auto first = open("805").value(0);
        const QVariantList moved{first.id.toString()};
        callAndWait(updateArDetailById, moved, "804", "");
        QVERIFY(!lastRefusal.isEmpty());
        callAndWait(updateArDetailById, moved, "801", "");
        QCOMPARE(balance("805"), Money(1500));
        QCOMPARE(balance("801"), Money(3400));
        callAndWait(ArFacadeService::updateClearAr, "805");
        QVERIFY(!lastRefusal.isEmpty());
    }

    // One invoice contains all charges less the corrections. The cash payment appears in the shift.
    void aCorrectionLowersTheInvoice()
    {
        ArAccount entry;
        entry.accnt = "802";
        entry.taCode = "1000";
        entry.charge = "-300";
        const auto post = [&] { return callAndWait(addaccount, "802", "", "", entry).toString(); };
        const auto correction = post();
        entry.charge = "1000";
        InvoceDto request;
        request.accntType = "AR";
        const auto issue = [&](const QVariantList &entries) {
            request.closeIds = entries;
            callAndWait(AccountSubFacadeService::saveInvoceInterface, Num(2), Num(9), request);
            return hotel->store.cell(
                "select group_concat(distinct receipt_no) || ' ' || total(amount) from receipt_line");
        };
        issue({correction});
        QVERIFY(!lastRefusal.isEmpty());
        const auto charge = post();
        QVERIFY(issue({charge, correction}).toString().endsWith(charge + " 700.0"));

        const auto cash = [] { return callAndWait(AccountFacadeService::findCashInfo).section(u',', 1, 1).toDouble(); };
        const auto before = cash();
        entry.charge = "";
        entry.pay = "700";
        entry.taCode = "9000";
        post();
        QCOMPARE(cash(), before + 700);
    }

    void savedAccountKeepsBalanceAndLinks()
    {
        auto account = callAndWait(findArByArid, "803", "0").value(0);
        account.name = "Egret";
        account.limitType = "1";
        callAndWait(updateAraccount, "803", ArMaster::of(account), ArMasterGuest::of(account), account.name);
        const auto now = callAndWait(findArByArid, "803", "0").value(0);
        QCOMPARE(now.name + now.limitType + now.credit + now.linkId, "Egret130000.00803");
        QCOMPARE(now.amountOwed(), account.amountOwed());
        QCOMPARE(callAndWait(findArByArid, "0", "803").size(), 2);
    }

    // Before the first payment by phone, the log is empty, and some servers reject a query for it.
    void firstPhonePaymentIsAccepted()
    {
        CodeTransaction phone;
        phone.code = "9200";
        phone.arrangeCode = "98";
        const auto entry = ReceivableChanges::toEntry("802", phone, 60, newTimestamp());
        simulateFailure(*hotel, "getLastScan", "refuse");
        QVERIFY(!sendAndWait([&](const Callback<> &done, const Callback<Fault> &failed) {
            ReceivableChanges::post(entry, "28123", {done, [done](Num) { done(); }}, failed);
        }));
        QCOMPARE(open("802").last().paid(), Money(60));
    }
};

QTEST_GUILESS_MAIN(ReceivablesTest)
#include "receivables.moc"
