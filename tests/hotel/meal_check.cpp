#include "hotel/housekeeping/meal_check.h"

#include <QTest>

class MealCheckTest : public QObject
{
    Q_OBJECT

    static PackageBfDetail createMeal(const char *granted, const char *used, const char *sta = "I")
    {
        PackageBfDetail meal;
        meal.quantity = granted;
        meal.quantityUsed = used;
        meal.sta = sta;
        return meal;
    }

private Q_SLOTS:
    void remainingMealsAreCounted()
    {
        const char *const cases[][3] = {{"2", "1", "1"},  {"1.5", "", "1.5"}, {"30", "12", "18"},   {"", "", "0"},
                                        {"1", "2", "-1"}, {"x", "0", "NaN"},  {"0.3", "0.1", "0.2"}};
        for (const auto &[granted, used, remaining] : cases)
            QCOMPARE(remainingQuantityText(granted, used), remaining);
        QVERIFY(!(createMeal("x", "0").remainingPortions() > 0));
    }

    void mealIsGrantedOrRefused_data()
    {
        using Meals = QList<PackageBfDetail>;
        QTest::addColumn<Meals>("meals");
        QTest::addColumn<MealCheckSettings>("rules");
        QTest::addColumn<int>("next");
        const Meals none, onePortionLeft{createMeal("1", "1"), createMeal("2", "1")}, usedUp{createMeal("2", "2")},
            departed{createMeal("1", "0", "O")};
        const MealCheckSettings usesPortionAtOnce{.usesPortionWithoutAsking = true}, asksForPortions,
            offersRoomCharge{.usesPortionWithoutAsking = true, .canChargeRoom = true};
        QTest::newRow("a portion is left") << onePortionLeft << usesPortionAtOnce << int(MealCheck::UsePortion);
        QTest::newRow("the user selects the portions")
            << onePortionLeft << asksForPortions << int(MealCheck::ChoosePortions);
        QTest::newRow("departed guest, no confirmation required")
            << departed << usesPortionAtOnce << int(MealCheck::UsePortion);
        QTest::newRow("departed guest, confirmation required")
            << departed << MealCheckSettings{.usesPortionWithoutAsking = true, .confirmsDepartedGuest = true}
            << int(MealCheck::ConfirmDepartedGuest);
        QTest::newRow("used up") << usedUp << usesPortionAtOnce << int(MealCheck::Reject);
        QTest::newRow("used up, payment is offered")
            << usedUp << MealCheckSettings{.canChargeRoom = true} << int(MealCheck::OfferToPay);
        QTest::newRow("no meals") << none << usesPortionAtOnce << int(MealCheck::Reject);
        QTest::newRow("no meals, payment is offered") << none << offersRoomCharge << int(MealCheck::OfferToPay);
        QTest::newRow("no meals, the user selects the portions")
            << none << MealCheckSettings{.canChargeRoom = true} << int(MealCheck::ShowMeals);
    }
    void mealIsGrantedOrRefused()
    {
        QFETCH(QList<PackageBfDetail>, meals);
        QFETCH(MealCheckSettings, rules);
        MealCheck check{.rmno = "301", .meals = meals};
        QTEST(int(check.nextStep(rules)), "next");
        check.onlyShowsMeals = true;
        QCOMPARE(check.nextStep(rules), MealCheck::ShowMeals);
    }

    void paymentOptionsFollowHotelGroup()
    {
        using Settings = MealCheckSettings;
        const std::pair<Settings, Settings::PaymentOption> cases[] = {
            {{.acceptsPoints = true}, Settings::Room},
            {{}, Settings::NotAllowed},
            {{.canChargeRoom = true, .acceptsPoints = true, .hotelGroupSupportsPoints = true}, Settings::PointsOrRoom},
            {{.acceptsPoints = true, .hotelGroupSupportsPoints = true}, Settings::Points},
            {{.canChargeRoom = true, .hotelGroupSupportsPoints = true}, Settings::Room}};
        for (const auto &[settings, allowedPayment] : cases)
            QCOMPARE(settings.allowedPayment(), allowedPayment);
    }

    void cardLeftOnReaderCountsOnce()
    {
        CardChangeDetector reader;
        QVERIFY(reader.detectNewCard("301") && !reader.detectNewCard("301"));
        QVERIFY(reader.detectNewCard("302") && reader.detectNewCard("301"));
        reader.reset();
        QVERIFY(reader.detectNewCard("301"));
    }
};

QTEST_GUILESS_MAIN(MealCheckTest)
#include "meal_check.moc"
