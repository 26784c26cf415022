#include "hotel/member/card_changes.h"
#include "hotel/member/coupon.h"

#include <QtTest>

class MemberCardsTest : public QObject
{
    Q_OBJECT

private Q_SLOTS:
    void overdraftLimitFieldDependsOnAccountType_data()
    {
        QTest::addColumn<QString>("tag");
        QTest::addColumn<QString>("cardMaster");
        QTest::addColumn<QString>("changed");
        QTest::addRow("main card") << "BASE"
                                   << ""
                                   << "credit";
        QTest::addRow("secondary card") << "BASE"
                                        << "7"
                                        << "chargeLimit";
        QTest::addRow("additional money account") << "MONEY"
                                                  << "7"
                                                  << "credit";
        QTest::addRow("account that counts uses") << "TIMES"
                                                  << ""
                                                  << "";
        QTest::addRow("account for refunds by the hotel") << "TREAT"
                                                          << ""
                                                          << "";
    }
    void overdraftLimitFieldDependsOnAccountType()
    {
        QFETCH(QString, tag);
        QFETCH(QString, cardMaster);
        QFETCH(QString, changed);
        CardAccountMaster account;
        account.tag = tag;
        CardBase card;
        card.cardMaster = cardMaster;
        if (const auto limit = account.overdraftLimitField(card))
            account.*limit = 500;
        QCOMPARE(account.credit == Money(500), changed == "credit");
        QCOMPARE(account.chargeLimit == Money(500), changed == "chargeLimit");
    }

    void groupCardRefusesDisabledOperations()
    {
        CardType type;
        type.grpCardCtl = QString(24, 'T').replace(15, 1, 'F'); // the position of PayWithCard
        QVERIFY(MemberCardRules::cardOperationError(type, CardOperation::PayWithCard).isEmpty());
        type.isGroupCard = "T";
        QVERIFY(!MemberCardRules::cardOperationError(type, CardOperation::PayWithCard).isEmpty());
        QVERIFY(MemberCardRules::cardOperationError(type, CardOperation::TopUp).isEmpty());
    }

    void cardPaymentAsksForPassword_data()
    {
        QTest::addColumn<QString>("readCardOption");
        QTest::addColumn<QString>("level"); // whether the card level requires a password
        QTest::addColumn<QString>("type");  // whether the card type requires a password
        QTest::addColumn<QString>("password");
        QTest::addColumn<bool>("asks");
        QTest::addRow("required by the card level") << "FFFFFFTT"
                                                    << "T"
                                                    << "F"
                                                    << "x" << true;
        QTest::addRow("not required by the card level") << "FFFFFFTT"
                                                        << "F"
                                                        << "T"
                                                        << "x" << false;
        QTest::addRow("required by the card type") << "FFFFFFTT"
                                                   << ""
                                                   << "T"
                                                   << "x" << true;
        QTest::addRow("card has no password") << "FFFFFFTT"
                                              << "T"
                                              << "T"
                                              << "" << false;
        QTest::addRow("not required in this hotel") << "TTTTTTTF"
                                                    << "T"
                                                    << "T"
                                                    << "x" << false;
        QTest::addRow("incomplete setting") << "TT"
                                            << "T"
                                            << "T"
                                            << "x" << false;
    }
    void cardPaymentAsksForPassword()
    {
        QFETCH(QString, readCardOption);
        QFETCH(QString, level);
        QFETCH(QString, type);
        QFETCH(QString, password);
        CardInfoDto card;
        card.cardLevel.passwordValidate = level;
        card.cardType.passwordValidate = type;
        card.cardBase.password = password;
        QTEST(MemberCardRules::requiresPasswordOrPaymentCode(card, readCardOption, true), "asks");
    }

    void cardIsValidOnLastDay()
    {
        CardBase card;
        const QDateTime evening({2026, 5, 3}, {22, 0});
        QVERIFY(!MemberCardRules::isExpired(card, evening));
        card.dateEnd = QDateTime({2026, 5, 3}, {0, 0});
        QVERIFY(!MemberCardRules::isExpired(card, evening));
        QVERIFY(MemberCardRules::isExpired(card, evening.addDays(1)));
    }

    // The reply to a charge of 12.50 got lost. Its entry is searched in the list by amount and code.
    void unconfirmedCardEntryIsFound()
    {
        const CardEntryQuery query{{}, {}, {{"charge", 12.5}, {"ta_code", "2010"}}};
        const auto createEntry = [](double id, const QVariant &charge, const char *code) {
            return QVariant(QVariantMap{{"id", id}, {"charge", charge}, {"ta_code", code}});
        };
        QCOMPARE(query
                     .entriesWithExpectedValues(
                         {createEntry(5, 12.5, "2000"), createEntry(6, 12.49, "2010"), createEntry(7, "12.50", "2010")})
                     .size(),
                 1);

        // The server books a deduction either as a charge or as a negative payment.
        const auto deduction = CardEntryQuery::forAccount({}, -5);
        const auto createDeductionEntry = [](double pay, double charge) {
            return QVariant(QVariantMap{{"pay", pay}, {"charge", charge}});
        };
        QCOMPARE(deduction
                     .entriesWithExpectedValues({createDeductionEntry(0, 5), createDeductionEntry(-5, 0),
                                                 createDeductionEntry(5, 0), createDeductionEntry(0, -5)})
                     .size(),
                 2);
    }

    void couponCombinationsAreValidated()
    {
        const auto createCoupon = [](const char *code, const char *sta = "I", const char *buyer = "V1",
                                     bool isDiscount = false) {
            return QVariant(QVariantMap{
                {"coupon_code", code}, {"sta", sta}, {"sale_card_no", buyer}, {"isDis", isDiscount ? "T" : "F"}});
        };
        const QDateTime now({2026, 5, 3}, {22, 0});
        const auto useFault = [now](const QVariantList &coupons) { return CouponRules::couponUseError(coupons, now); };
        const auto couponValidUntil = [&](const QDateTime &end) {
            auto ending = createCoupon("A").toMap();
            ending["e_date"] = end;
            return QVariantList{ending};
        };
        QVERIFY(useFault(couponValidUntil(now.addSecs(-3600))).isEmpty());
        QVERIFY(!useFault(couponValidUntil(now.addDays(-1))).isEmpty());
        QVERIFY(!useFault({}).isEmpty());
        QVERIFY(useFault({createCoupon("A"), createCoupon("A")}).isEmpty());
        QVERIFY(useFault({createCoupon("A", "I", "V1", true)}).isEmpty());
        for (const auto &other : {createCoupon("B"), createCoupon("A", "U"), createCoupon("A", "I", "V2"),
                                  createCoupon("A", "I", "V1", true)})
            QVERIFY(!useFault({createCoupon("A"), other}).isEmpty());
    }

    void couponUseCanBeUndoneSameDay()
    {
        const QDateTime now({2026, 5, 3}, {22, 0});
        const auto createCouponUse = [](const QDateTime &at, const char *hotel = "LAKE", int stay = 0) {
            return QVariantList{
                QVariantMap{{"sta", "U"}, {"use_date", at}, {"use_hotel_code", hotel}, {"use_master_id", stay}}};
        };
        const CouponRules::CancellationContext desk{"LAKE", now}, chief{"LAKE", now, true}, group{{}, now};
        using CouponRules::couponUseCancellationError;
        QVERIFY(couponUseCancellationError(createCouponUse(now.addSecs(-3600)), desk).isEmpty());
        QVERIFY(!couponUseCancellationError(createCouponUse(now.addDays(-1)), desk).isEmpty());
        QVERIFY(couponUseCancellationError(createCouponUse(now.addDays(-1)), chief).isEmpty());
        QVERIFY(!couponUseCancellationError(createCouponUse(now, "HILL"), desk).isEmpty());
        QVERIFY(couponUseCancellationError(createCouponUse(now, "HILL"), group).isEmpty());
        QVERIFY(!couponUseCancellationError(createCouponUse(now, "LAKE", 803), desk).isEmpty());
    }
};

QTEST_GUILESS_MAIN(MemberCardsTest)
#include "member_cards.moc"
