#include "hotel/receivable/payment_match.h"
#include "hotel/receivable/shown_receivable.h"

#include <QtTest>

class ReceivablesTest : public QObject
{
    Q_OBJECT

    static ArAccount createEntry(int number, double amount, const char *guest = "")
    {
        ArAccount entry;
        entry.accnt = "803";
        entry.number = QString::number(number);
        entry.guestName = guest;
        entry.auditTag = "1";
        entry.bizDate = entry.createDatetime = entry.genDate = QDateTime({2026, 5, number}, {11, 0});
        (amount < 0 ? entry.pay : entry.charge) = Money(std::abs(amount)).toString();
        return entry;
    }
    // Returns text such as "1<4:500" if payment 4 covers 500 of charge 1.
    static QString describePaymentAssignments(const PaymentMatch &paymentMatch)
    {
        QStringList pairs;
        for (const auto &pair : paymentMatch.paymentAssignments())
            pairs << pair.number.toString() + '<' + pair.inumber.toString() + ':' + pair.charge.toString();
        return pairs.join(' ');
    }

private Q_SLOTS:
    void paymentCoversOldestChargesFirst()
    {
        auto partlyPaid = createEntry(2, 500);
        partlyPaid.charge9 = "100";
        auto reversedCharge = createEntry(5, 40);
        reversedCharge.charge = "-40";
        // The entries are in the order of the list, the latest first.
        PaymentMatch paymentMatch({createEntry(6, -1000), reversedCharge, createEntry(4, -700), createEntry(3, 500),
                                   partlyPaid, createEntry(1, 500)});
        QCOMPARE(paymentMatch.charges.size(), 3);
        QCOMPARE(paymentMatch.payments.size(), 3);
        paymentMatch.coverOldestCharges();
        QCOMPARE(describePaymentAssignments(paymentMatch), ""); // no payment is selected

        paymentMatch.setPaymentSelected(0, true);
        paymentMatch.coverOldestCharges();
        QCOMPARE(describePaymentAssignments(paymentMatch), "1<4:500 2<4:200");
        paymentMatch.setPaymentSelected(1, true);
        QCOMPARE(paymentMatch.remainingPaymentTotal(), Money(40));
        paymentMatch.setCoveredAmount(2, 500);
        QCOMPARE(describePaymentAssignments(paymentMatch), "1<4:500 2<4:200 3<5:40");
        paymentMatch.setCoveredAmount(0, 0);
        paymentMatch.setCoveredAmount(1, 1000);
        QCOMPARE(paymentMatch.coveredAmount(1), Money(400)); // 1000 was entered, but only 400 of this charge is open
        paymentMatch.setPaymentSelected(0, false);
        QCOMPARE(describePaymentAssignments(paymentMatch), "2<5:40");
        QCOMPARE(paymentMatch.remainingPaymentTotal(), Money(0));
    }

    void partialPaymentLeavesRestOpen()
    {
        for (const double amount : {500., -500.}) {
            auto item = createEntry(1, amount);
            item.subtractFromEntryOpenAmount(amount / 2);
            QCOMPARE(item.entryOpenAmount(), Money(amount / 2));
            item.subtractFromEntryOpenAmount(-amount / 2);
            QCOMPARE(item.entryOpenAmount(), Money(amount));
        }
    }

    void accountStateLimitsActions()
    {
        ShownReceivable view;
        view.account.id = "803";
        view.account.sta = "I"; // in use
        view.account.balance = "0.00";
        QVERIFY(!view.canCloseAccount()); // the entries haven't arrived from the server yet
        view.areEntriesLoaded = true;
        for (const auto &[balance, mayClose] : {std::pair("0.00", true), {"", true}, {"0.01", false}, {"?", false}}) {
            view.account.balance = balance;
            QVERIFY2(view.canCloseAccount() == mayClose, balance);
        }
        view.entries = {createEntry(3, 500), createEntry(2, -500), createEntry(4, 500)};
        QCOMPARE(view.oldestDebtDate(), QDate(2026, 5, 3));
        QCOMPARE(view.paymentMatchError(), "");
        QCOMPARE(view.transferError(), "select_effect_account");
        view.entries[2].auditTag = "0";
        QCOMPARE(view.paymentMatchError(), "is_hander_shenhe");
        view.selectedEntries = {view.entries[0]};
        QCOMPARE(view.paymentMatchError() + view.transferError(), "");
    }

    void entriesAreFilteredBySearch_data()
    {
        QTest::addColumn<QVariantMap>("filter");
        QTest::addColumn<QString>("found");
        const QVariantMap period{{"dateBegin", QDateTime({2026, 5, 2}, {18, 0})},
                                 {"dateEnd", QDateTime({2026, 5, 4}, {})}};
        const auto addRow = [&](const char *name, QVariantMap searchValues, const char *found) {
            searchValues.insert(period);
            QTest::newRow(name) << searchValues << found;
        };
        addRow("whole days", {}, "2 3 4");
        addRow("of a guest", {{"guestName", "Li"}}, "3");
        addRow("by amount", {{"mon", "700"}}, "4");
        addRow("an empty value", {{"guestName", "null"}, {"rmno", " "}}, "2 3 4");
        addRow("an unknown kind of date", {{"dateType", "other"}}, "");
        QTest::newRow("without dates") << QVariantMap{{"guestName", "Li"}} << "";
    }
    void entriesAreFilteredBySearch()
    {
        QFETCH(QVariantMap, filter);
        QFETCH(QString, found);
        QStringList numbers;
        for (const auto &match : toRecord<ReceivableEntryFilter>(filter).filterEntries(
                 {createEntry(1, 500, "Li"), createEntry(2, 38), createEntry(3, 500, "Li"), createEntry(4, -700)}))
            numbers << match.number;
        QCOMPARE(numbers.join(' '), found);
    }

    void accountIsSplitIntoServerRecords()
    {
        const auto toServerRecord = [](const char *kind, const char *profile, const char *sta = "I") {
            ArAccountDto account;
            account.profileType = kind;
            account.profileId = profile;
            account.sta = sta;
            account.manualNo = "AR-3";
            const auto master = ArMaster::fromAccount(account);
            return QStringList{master.profileType, master.profileId, master.sta, master.arno,
                               ArMasterGuest::fromAccount(account).coding}
                .join('/');
        };
        QCOMPARE(toServerRecord("COMPANY", "3"), "COMPANY/3/I/AR-3/AR-3");
        QCOMPARE(toServerRecord("GUEST", "abc"), "GUEST/0/I/AR-3/AR-3");
        QCOMPARE(toServerRecord("NO", "3", "O"), "NO/0/O/AR-3/AR-3"); // a stopped account stays stopped
        QCOMPARE(toServerRecord("", "3", ""), "/0/I/AR-3/AR-3");
    }
};

QTEST_GUILESS_MAIN(ReceivablesTest)
#include "receivables.moc"
