#include "open_hotel.h"

#include "hotel/calls/underway.h"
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

// What companies owe, with the program's own services.
class ReceivablesTest : public QObject
{
    Q_OBJECT

    QTemporaryDir folder;
    std::unique_ptr<PracticeHotel> hotel;

    static QList<ArAccount> open(const char *account)
    {
        return ask(findArAccountByAccntEffective, HotelIds(), account, true);
    }
    static Money balance(const char *account) { return ask(findArByArid, account, "0").value(0).owed(); }
    static void audit(const QList<ArAccount> &entries)
    {
        for (const auto &entry : entries)
            ask(auditArAccount, entry.id.toString(), entry.transAccnt, entry.closeId, "", "", "");
    }

private Q_SLOTS:
    void initTestCase() { QVERIFY(hotel = openHotel(folder.path())); }

    // What a reader can add up by hand.
    void balancesAreSumsOfEntries()
    {
        for (const auto &[account, owed] :
             {std::pair("801", 2880), {"802", 7200}, {"803", 7038}, {"804", 0}, {"805", 3000}, {"806", 0}}) {
            Money sum = 0;
            for (const auto &entry : open(account))
                sum += entry.owed();
            QCOMPARE(balance(account), Money(owed));
            QCOMPARE(sum, Money(owed));
        }
    }

    void aGuestLeavesAndTheCompanyPaysLater()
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
        ask(AccountFacadeService::saveAccount, charge);
        auto payment = charge;
        payment.taCode = "9500";
        payment.arrangeCode = "98";
        payment.charge = 0;
        payment.pay = owes();
        payment.cardNo = "CAR804";
        ask(AccountFacadeService::saveAccount, payment);
        QVERIFY(!refusal.isEmpty()); // that one is stopped
        QCOMPARE(owes(), payment.pay);

        payment.cardNo = "CAR806";
        const auto line = ask(AccountFacadeService::saveAccount, payment);
        QCOMPARE(owes(), Money(0));
        QCOMPARE(balance("806"), payment.pay);
        const auto number = ask(AccountSubFacadeService::checkOut, Account(), FolioRequest::listed({guest, companion}));
        const auto entry = open("806").value(0);
        QVERIFY(entry.isFromFolio() && !entry.isAudited());
        QCOMPARE(entry.transAccnt + ' ' + entry.closeId, guest.toString() + ' ' + number.toString());
        Money rest = 0; // of all that was settled together
        for (const auto &line : ask(findArDetailByAccount, entry.id.toString()))
            rest += value(line, "charge").toDouble() - value(line, "pay").toDouble();
        QCOMPARE(rest, Money(0));

        // The wrong company was charged, and the office has moved the entry since.
        audit({entry});
        const auto before = balance("802");
        ask(updateArDetailById, QVariantList{entry.id.toString()}, "802", "");
        QCOMPARE(balance("802"), before + payment.pay);
        ask(AccountSubFacadeService::revocationCheckOut, FolioRequest{{guest}, {}, number}.dto());
        ask(AccountFacadeService::balanceAccountReason, QStringList{line.toString()}, guest.toString(), "");
        QCOMPARE(balance("806"), Money(0));
        QCOMPARE(balance("802"), before);
    }

    void aPaymentIsWrittenOffOnce()
    {
        WriteOff writeOff(open("803"));
        QCOMPARE(writeOff.payments.size(), 1);
        writeOff.use(0, true);
        writeOff.cover(0, 500);
        writeOff.cover(1, 250);
        const auto begun = newMoment();
        const auto order = [&](const Reply<> &done, const Reply<Fault> &failed) {
            ReceivableChanges::writeOff(writeOff.pairs(), begun, done, failed);
        };
        const auto rest = [&] { return open("803").value(0).owed(); };
        trouble(*hotel, "updateOutAmount", "cut");
        QVERIFY(!sent(order)); // it was there
        QCOMPARE(open("803").size(), 41);
        QCOMPARE(rest(), Money(250));
        const auto asked =
            hotel->store.cell("select total(charge - pay) from receivable_bill where ar_accnt = 803 and charge <> 0");
        QCOMPARE(Money(asked.toDouble()),
                 balance("803") + Money(12250)); // what is left of the payment covers nothing yet
        QVERIFY(!sent(order));
        QCOMPARE(rest(), Money(250));
        QCOMPARE(balance("803"), Money(7038));

        const auto known = ask(findArApplyByAccount, "803");
        QCOMPARE(known.size(), 1);
        const Num number = value(known[0], "closeId").toDouble();
        const auto back = [&](const Reply<> &done, const Reply<Fault> &failed) {
            ReceivableChanges::takeBack("803", number, begun, done, failed);
        };
        trouble(*hotel, "updateApplyBack", "cut");
        QVERIFY(!sent(back));
        QVERIFY(!sent(back));
        QCOMPARE(open("803").size(), 42);
        QCOMPARE(rest(), Money(500));

        // A colleague was quicker with a part of it.
        auto pairs = writeOff.pairs();
        QVERIFY(!sent([&](const auto &done, const auto &failed) {
            ReceivableChanges::writeOff({pairs[1]}, newMoment(), done, failed);
        }));
        QVERIFY(value(ask(findArApplyByAccount, "803")[0], "closeId").toDouble() > number.toDouble());
        pairs[1].charge = 300;
        const auto why = sent([&](const auto &done, const auto &failed) {
            ReceivableChanges::writeOff(pairs, newMoment(), done, failed);
        });
        QVERIFY(why && why->kind == Fault::Business);
        QCOMPARE(rest(), Money(500)); // nor is the other pair of it
    }

    void aLostAnswerPostsNothingTwice()
    {
        CodeTransaction transfer;
        transfer.code = "9320";
        transfer.arrangeCode = "98";
        auto entry = ReceivableChanges::entryOf("801", transfer, 880, newMoment());
        const auto order = [&](const Reply<> &done, const Reply<Fault> &failed) {
            const Reply<Num> posted{done, [done](Num) { done(); }};
            ReceivableChanges::post(entry, {}, posted, failed);
        };
        trouble(*hotel, "addaccount", "cut");
        QVERIFY(!sent(order));
        QVERIFY(!sent(order));
        QCOMPARE(balance("801"), Money(2000));

        // The user corrects the code before it is known that the first one arrived.
        entry = ReceivableChanges::entryOf("801", transfer, 100, newMoment());
        trouble(*hotel, "addaccount", "cut");
        trouble(*hotel, "findArAccountByAccnt", "fail");
        trouble(*hotel, "findArAccountByAccnt", ""); // before it leaves
        QVERIFY(sent(order));
        entry.taCode = "9310";
        const auto why = sent(order);
        QVERIFY(why && why->extendedData.contains("arrived"));
        QCOMPARE(balance("801"), Money(1900));
    }

    void aLostAnswerOpensOneAccount()
    {
        ArAccountDto account;
        account.name = "Heron & Co";
        const auto begun = newMoment();
        QString id;
        const auto order = [&](const Reply<> &done, const Reply<Fault> &failed) {
            const Reply<Num> opened{done, [&id, done](Num answer) {
                                        id = answer.toString();
                                        done();
                                    }};
            ReceivableChanges::open(account, begun, opened, failed);
        };
        trouble(*hotel, "addArAccount", "cut");
        QVERIFY(!sent(order));
        QVERIFY(!sent(order));
        QCOMPARE(hotel->store.cell("select count(*) from ar_master_guest where name = ?", {account.name}).toInt(), 1);
        QCOMPARE(ask(findArByArid, id, "0").value(0).name, account.name);
        QTRY_VERIFY(!ask(findAraccountSubByAccntId, id).isEmpty()); // and takes every charge

        ask(addParty, id, "803");
        QCOMPARE(ask(findArByArid, "0", "803").size(), 3);
        ask(removeParty, id);
        ask(addParty, id, "802");
        QCOMPARE(ask(findArByArid, "0", id).size(), 2);
    }

    // A charge that was taken back covers a part of another, whatever is worked out anew.
    void whatIsWrittenOffIsWorkedOutAnew()
    {
        CodeTransaction room;
        room.code = "1000";
        room.arrangeCode = "10";
        for (const int amount : {500, -200})
            ask(addaccount, "806", "", "", ReceivableChanges::entryOf("806", room, amount, newMoment()));
        audit(open("806"));
        WriteOff writeOff(open("806"));
        for (int payment = 0; payment < writeOff.payments.size(); ++payment)
            writeOff.use(payment, true);
        writeOff.coverOldest();
        QVERIFY(!sent([&](const auto &done, const auto &failed) {
            ReceivableChanges::writeOff(writeOff.pairs(), newMoment(), done, failed);
        }));
        for (int i = 0; i < 2; ++i) {
            QCOMPARE(open("806").size(), 1);
            QCOMPARE(open("806").value(0).owed(), Money(300));
            ask(ArFacadeService::updateRebuildAr, "806");
        }
    }

    void whoIsAddedJoinsTheLink()
    {
        ask(addParty, "806", "801");
        QCOMPARE(ask(findArByArid, "0", "803").size(), 3);
        ask(removeParty, "801");
        QCOMPARE(ask(findArByArid, "0", "803").size(), 2);
    }

    void entriesMoveAndAccountsClose()
    {
        const auto first = open("805").value(0);
        const QVariantList moved{first.id.toString()};
        ask(updateArDetailById, moved, "804", "");
        QVERIFY(!refusal.isEmpty());
        ask(updateArDetailById, moved, "801", "");
        QCOMPARE(balance("805"), Money(1500));
        QCOMPARE(balance("801"), Money(3400));
        ask(ArFacadeService::updateClearAr, "805");
        QVERIFY(!refusal.isEmpty());
    }

    // One invoice, of what was charged less what was taken off again; the cash for it is in the shift.
    void aCorrectionLowersTheInvoice()
    {
        ArAccount entry;
        entry.accnt = "802";
        entry.taCode = "1000";
        entry.charge = "-300";
        const auto post = [&] { return ask(addaccount, "802", "", "", entry).toString(); };
        const auto correction = post();
        entry.charge = "1000";
        InvoceDto request;
        request.accntType = "AR";
        const auto issue = [&](const QVariantList &entries) {
            request.closeIds = entries;
            ask(AccountSubFacadeService::saveInvoceInterface, Num(2), Num(9), request);
            return hotel->store.cell(
                "select group_concat(distinct receipt_no) || ' ' || total(amount) from receipt_line");
        };
        issue({correction});
        QVERIFY(!refusal.isEmpty());
        const auto charge = post();
        QVERIFY(issue({charge, correction}).toString().endsWith(charge + " 700.0"));

        const auto cash = [] { return ask(AccountFacadeService::findCashInfo).section(u',', 1, 1).toDouble(); };
        const auto before = cash();
        entry.charge = "";
        entry.pay = "700";
        entry.taCode = "9000";
        post();
        QCOMPARE(cash(), before + 700);
    }

    void anAccountKeepsWhatItHasBecome()
    {
        auto account = ask(findArByArid, "803", "0").value(0);
        account.name = "Egret";
        account.limitType = "1";
        ask(updateAraccount, "803", ArMaster::of(account), ArMasterGuest::of(account), account.name);
        const auto now = ask(findArByArid, "803", "0").value(0);
        QCOMPARE(now.name + now.limitType + now.credit + now.linkId, "Egret130000.00803");
        QCOMPARE(now.owed(), account.owed());
        QCOMPARE(ask(findArByArid, "0", "803").size(), 2);
    }

    // Before the first payment by phone there is none that the hotel could look at, which some refuse to do.
    void theFirstOneByPhoneIsTaken()
    {
        CodeTransaction phone;
        phone.code = "9200";
        phone.arrangeCode = "98";
        const auto entry = ReceivableChanges::entryOf("802", phone, 60, newMoment());
        trouble(*hotel, "getLastScan", "refuse");
        QVERIFY(!sent([&](const Reply<> &done, const Reply<Fault> &failed) {
            ReceivableChanges::post(entry, "28123", {done, [done](Num) { done(); }}, failed);
        }));
        QCOMPARE(open("802").last().paid(), Money(60));
    }
};

QTEST_GUILESS_MAIN(ReceivablesTest)
#include "receivables.moc"
