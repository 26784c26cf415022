#include "hotel/commission/commission_rules.h"

#include <QtTest>

class CommissionsTest : public QObject
{
    Q_OBJECT

private Q_SLOTS:
    void commissionIsCalculatedByRule_data()
    {
        QTest::addColumn<QVariantMap>("rule");
        QTest::addColumn<double>("nights");
        QTest::addColumn<double>("amount");
        const auto addRow = [](const char *name, const QVariantMap &rule, double nights, double amount) {
            QTest::newRow(name) << rule << nights << amount;
        };
        addRow("percentage of each night", {{"rmrateMode", "0"}, {"rate", 0.125}}, 2, 100);
        addRow("fixed amount for the whole stay", {{"inhseMode", "1"}, {"rate", 30}}, 3, 30);
        addRow("price above the base price", {{"rmrateMode", "2"}, {"rate", 380}}, 2, 40);
        addRow("price below the base price", {{"rmrateMode", "2"}, {"rate", 500}}, 2, 0);
        addRow("level depends on nights", {{"rate", 10}, {"amount1", 3}, {"rate1", 20}, {"amount2", 7}, {"rate2", 30}},
               4, 80);
        addRow("level depends on price", {{"inhseMode", "2"}, {"rate", 10}, {"amount1", 400}, {"rate1", 15}}, 1, 15);
        addRow("minimum commission", {{"rate", 10}, {"lowest", 25}}, 1, 25);
        addRow("maximum commission", {{"rate", 10}, {"highest", 25}}, 9, 25);
        addRow("missing nights are taken from the dates", {{"rate", 10}}, 0, 20);
    }
    void commissionIsCalculatedByRule()
    {
        QFETCH(QVariantMap, rule);
        QFETCH(double, nights);
        QFETCH(double, amount);
        CmsList record;
        record.arr = QDateTime({2026, 5, 1}, {14, 0});
        record.dep = QDateTime({2026, 5, 3}, {12, 0});
        record.nights = nights;
        record.realRate = 400;
        QCOMPARE(CommissionRule::calculate(toRecord<CodeCmsDetail>(rule), record).amount, Money(amount));
    }

    void excludedChargesEarnNoCommission()
    {
        CmsList record;
        record.nights = 2;
        record.realRate = 400;
        record.rmFeeSrv = 40;
        record.rmFeePack = 60;
        CodeCmsDetail rule;
        rule.rmrateMode = CommissionRule::PercentageOfRoomPrice;
        rule.rate = 0.1;
        QCOMPARE(CommissionRule::calculate(rule, record).amount, Money(60));
        rule.isIncPkg = "T";
        QCOMPARE(CommissionRule::calculate(rule, record).amount, Money(72));
    }

    void commissionLevelCountsEarlierNights()
    {
        CmsList record;
        record.nights = 2;
        CodeCmsDetail rule;
        rule.rate = 10;
        rule.amount1 = 5;
        rule.rate1 = 20;
        QCOMPARE(CommissionRule::calculate(rule, record, {record}).amount, Money(20));
        QCOMPARE(CommissionRule::calculate(rule, record, {record, record}).amount, Money(40));
    }

    void commissionPeriodDependsOnMode()
    {
        CodeCms code;
        code.dateBegin = QDateTime({2026, 3, 9}, {});
        code.dateEnd = QDateTime({2027, 3, 9}, {});
        const QDate day(2026, 11, 30);
        // A month, a quarter, a year, and the whole time for which the code is valid.
        const std::tuple<const char *, QDate, QDate> periods[] = {{"M", {2026, 11, 1}, {2026, 11, 30}},
                                                                  {"Q", {2026, 10, 1}, {2026, 12, 31}},
                                                                  {"Y", {2026, 1, 1}, {2026, 12, 31}},
                                                                  {"N", {2026, 3, 9}, {2027, 3, 9}}};
        for (const auto &[mode, begin, end] : periods) {
            code.periodMode = mode;
            QCOMPARE(CommissionRule::periodForDate(code, day), std::pair(begin, end));
        }
    }

    void paidRecordCannotChangeStatus()
    {
        using namespace CommissionSta;
        for (const auto status : {New, Audited, Cancelled, Paid})
            QVERIFY2(!CommissionStateCommand::isStateChangeAllowed(Paid, status), status.data());
        QVERIFY(!CommissionStateCommand::isStateChangeAllowed(New, Paid)); // has to be audited before it is paid
        QVERIFY(!CommissionStateCommand::isStateChangeAllowed(Cancelled, Audited));
    }
};

QTEST_GUILESS_MAIN(CommissionsTest)
#include "commissions.moc"
