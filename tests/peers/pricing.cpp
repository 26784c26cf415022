#include "code_fixtures.h"
#include "hotel_fixture.h"

#include "base/date_utils.h"
#include "hotel/calls/common_service.h"
#include "hotel/company/company.h"
#include "hotel/company/company_search.h"
#include "hotel/rate/pricing.h"
#include "hotel/stay/new_stay_defaults.h"
#include "hotel/stay/stay_query.h"

#include <QSignalSpy>
#include <QTemporaryDir>
#include <QTest>

// The practice hotel has these rate categories: "R" rack rate, "C" company, "A" booking centre, "G" group, "M" member,
// "P" promotion, "L" long stay, "T" day use, "O" free of charge.
class PricingTest : public QObject
{
    Q_OBJECT

    QTemporaryDir temporaryFolder;
    std::unique_ptr<PracticeHotel> hotel;
    FMasterDto stay;
    MasterBase &base = stay.masterBase;
    std::unique_ptr<Pricing> pricing;

    // Returns the price of a rate code for a room type. Some nights cost ten percent more.
    Money findPrice(const QString &ratecode, const QString &rmtype, const QDateTime &day)
    {
        return hotel->database
            .queryValue("select rate1 from code_ratecode_detail where code = ? and rmtype = ? and date(date) = date(?)",
                        {ratecode, rmtype, day})
            .toDouble();
    }
    // Waits until the price is loaded and valid, as the program does before it saves a stay.
    bool waitForPrice() { return waitForPrice(*pricing); }
    bool waitForPrice(Pricing &instance)
    {
        bool done = false;
        instance.checkPricePermission({this, [&] { done = true; }});
        return QTest::qWaitFor([&] { return done; }, 10000);
    }
    QString joinRateAndMarketCodes() const
    {
        return QStringList{base.ratecodeCategory, base.ratecode, base.market, base.src, base.packages}.join(' ');
    }

    QString fetchOfferedRateCategories()
    {
        QString categories;
        bool isReplied = false;
        pricing->fetchRatecodes({this, [&](const QVariantList &rows) {
                                     for (const auto &row : rows)
                                         if (const auto rowCategory = value(row, "category").toString();
                                             !categories.contains(rowCategory))
                                             categories += rowCategory;
                                     isReplied = true;
                                 }});
        return QTest::qWaitFor([&] { return isReplied; }, 10000) ? categories : "no answer";
    }

private Q_SLOTS:
    void initTestCase()
    {
        QVERIFY(hotel = startHotelAndLogIn(temporaryFolder.path()));
        QVERIFY(fetchCodeTables());
    }
    void init()
    {
        stay = DataUtil::generateInitFMasterDto();
        base.rmtype = "ST";
        pricing = std::make_unique<Pricing>([this]() -> FMasterDto & { return stay; });
        pricing->resetForLoadedStay(stay);
        QVERIFY(waitForPrice());
    }

    void rateCodeSetsMarketAndPackages()
    {
        QCOMPARE(base.realRate, findPrice("RACK", "ST", DateUtils::serverTime()));
        base.mktactCode = "LONGER";
        base.ratecode = "RACKB";
        pricing->handleEditedRateFields();
        QVERIFY(waitForPrice()); // saving waits for the price of the new code
        QCOMPARE(joinRateAndMarketCodes(), "R RACKB WLK WI BF1");
        QCOMPARE(base.realRate, findPrice("RACKB", "ST", DateUtils::serverTime()));
        QCOMPARE(base.negoRate, base.realRate);
        QVERIFY(base.mktactCode.isEmpty());
        base.upRmtype = "SU"; // the guest pays for the suite
        pricing->handleEditedRateFields();
        QVERIFY(waitForPrice());
        QCOMPARE(base.realRate, findPrice("RACKB", "SU", DateUtils::serverTime()));
    }

    // A rate code can include packages, such as a breakfast. The default rate code also sets its packages, although the
    // user hasn't selected it.
    void defaultRateCodeSetsPackages()
    {
        base.ratecode = "RACKB";
        base.negoRate = base.realRate = 0;
        pricing->resetForLoadedStay(stay);
        QVERIFY(waitForPrice());
        QCOMPARE(base.packages, "BF1");
        hotel->database.run("update code_ratecode set packages = 'BF1' where code = 'FREE'");
        for (const auto &[category, code] : {std::pair{"R", "RACKB"}, {"O", "FREE"}}) {
            base.ratecodeCategory = category;
            pricing->handleEditedRateFields();
            base.ratecode = code;
            pricing->handleEditedRateFields();
            QVERIFY(waitForPrice());
            QCOMPARE(base.packages, "BF1");
            base.packages = ""; // the guest doesn't want any packages
            base.rmtype = base.rmtype == u"SU" ? "ST" : "SU";
            pricing->handleEditedRateFields();
            QVERIFY(waitForPrice());
            QCOMPARE(base.packages, "");
        }
    }

    void contractIsValidOnLastDay()
    {
        setHotelOption("reserve", "company_type_filter_date", "T");
        const auto isCompanyFound = [&](const char *days, bool isSoldTo = true) {
            hotel->database.run("update company_type set valid_end = datetime(date(now()), ?)", {days});
            return !callAndWait(FCommonFacadeService::listBySyslistMeta, "list_company_f",
                                MivoUtil::companySearchCondition(CompanyType::Company, {}, false, isSoldTo))
                        .isEmpty();
        };
        QVERIFY(isCompanyFound("0 days"));
        QVERIFY(!isCompanyFound("-1 day"));
        QVERIFY(isCompanyFound("-1 day", false)); // still found for the payment of earlier commissions
    }

    // A guest who arrives after midnight and leaves on the same day pays for the night that began on the previous day.
    // This is possible until the night audit has closed that day.
    void priceFollowsSoldNight()
    {
        const auto today = DateUtils::bizDate.value();
        int expensiveDay = 1;
        while (findPrice("RACK", "ST", today.addDays(expensiveDay)) <=
               findPrice("RACK", "ST", today.addDays(expensiveDay - 1)))
            ++expensiveDay;
        base.id = 7;
        base.sta = StaySta::RESERVED;
        base.ratecode = "RACK";
        base.realRate = base.negoRate = findPrice("RACK", "ST", today);
        pricing->resetForLoadedStay(stay);
        const auto priceOf = [&](int arrival, int departure) {
            base.arr = today.addDays(arrival).addSecs(3600);
            base.dep = today.addDays(departure).addSecs(12 * 3600);
            pricing->handleEditedRateFields();
            return waitForPrice() ? base.realRate : Money();
        };
        QCOMPARE(priceOf(expensiveDay, expensiveDay + 1), findPrice("RACK", "ST", today.addDays(expensiveDay)));
        DateUtils::bizDate = today.addDays(expensiveDay - 1);
        QCOMPARE(priceOf(expensiveDay, expensiveDay), findPrice("RACK", "ST", today.addDays(expensiveDay - 1)));
        QCOMPARE(priceOf(expensiveDay, expensiveDay + 1), findPrice("RACK", "ST", today.addDays(expensiveDay)));
        DateUtils::bizDate = today;
    }

    void newCategoryClearsFormerCodes()
    {
        base.ratecodeCategory = "P";
        pricing->handleEditedRateFields();
        base.promotion = "LAKE";
        pricing->applySelectedRatecode("PROMO");
        QVERIFY(waitForPrice());
        base.ratecodeCategory = "C";
        pricing->handleEditedRateFields();
        QVERIFY(base.promotion.isEmpty() && base.ratecode.isEmpty());
        QCOMPARE(base.market, "COR");
        pricing->applySelectedCompany(QVariantMap{{"id", 2},
                                                  {"sys_cat", CompanyType::Company},
                                                  {"code1", "CORP,RACK"},
                                                  {"code3", "CM1"},
                                                  {"saleman", "S01"},
                                                  {"market", "COR"},
                                                  {"src", "SAL"}});
        QVERIFY(waitForPrice());
        QCOMPARE(joinRateAndMarketCodes(), "C CORP COR SAL BF1");
        QCOMPARE(base.companyId, Num(2));
        QCOMPARE(base.salesman, "S01");
        QCOMPARE(base.realRate, findPrice("CORP", "ST", DateUtils::serverTime()));
        base.ratecodeCategory = "O";
        pricing->handleEditedRateFields();
        QVERIFY(base.companyId == Num(0) && base.salesman.isEmpty() && base.cmscode.isEmpty());
        QVERIFY(base.realRate == Money(0) && !pricing->requiresPriceReason());
    }

    // The company's salesman, source and commission disappear together with the company, except for values that the
    // user has typed.
    void changedCompanyRevertsItsDefaults()
    {
        hotel->database.run("update code_ratecode set src = 'SAL' where code = 'CORP'");
        base.ratecodeCategory = "C";
        pricing->handleEditedRateFields();
        const auto selectCompany = [&](int id, const char *salesman, const char *src, const char *commission) {
            pricing->applySelectedCompany(QVariantMap{{"id", id},
                                                      {"sys_cat", CompanyType::Company},
                                                      {"code1", "CORP"},
                                                      {"saleman", salesman},
                                                      {"src", src},
                                                      {"code3", commission}});
            return waitForPrice();
        };
        const auto defaultsOfCompany = [&] { return QStringList{base.salesman, base.src, base.cmscode}.join(' '); };
        QVERIFY(selectCompany(2, "S01", "SAL", "CM1"));
        QCOMPARE(defaultsOfCompany(), "S01 SAL CM1");
        QVERIFY(selectCompany(3, "", "", "")); // the source comes from the rate code
        QCOMPARE(defaultsOfCompany(), " SAL ");
        QVERIFY(selectCompany(2, "S01", "SAL", "CM1"));
        base.salesman = "S02";
        pricing->applySelectedCompany({});
        QVERIFY(waitForPrice());
        QCOMPARE(defaultsOfCompany(), "S02 WI ");
        QVERIFY(!base.market.isEmpty());

        const auto selectCard = [&](const char *number) {
            pricing->applySelectedCard(number, true);
            return waitForPrice();
        };
        base.ratecodeCategory = "M";
        pricing->handleEditedRateFields();
        QVERIFY(selectCard("V80002"));
        QCOMPARE(base.dep.time(), QTime(16, 0));
        QCOMPARE(base.packages, "BF2,PKG");
        QVERIFY(selectCard("V80001"));
        QCOMPARE(base.dep.time(), QTime(14, 0));
        QCOMPARE(base.packages, "BF1");
    }

    // In forms that ask for the type of guest, the type decides which rate codes are offered, and the selected rate
    // code sets its category.
    void guestTypeLimitsRateCodes()
    {
        pricing = std::make_unique<Pricing>([this]() -> FMasterDto & { return stay; }, Pricing::SelectGuestType);
        pricing->resetForLoadedStay(stay);
        QCOMPARE(fetchOfferedRateCategories(), "RPO");
        pricing->applySelectedRatecode("FREE");
        QVERIFY(waitForPrice());
        QCOMPARE(base.ratecodeCategory + ' ' + base.market, "O FRE");
        QCOMPARE(base.realRate, Money(0));
        pricing->applySelectedRatecode("PROMO");
        QVERIFY(waitForPrice());
        QCOMPARE(base.ratecodeCategory, "P");
        QCOMPARE(base.realRate, findPrice("PROMO", "ST", DateUtils::serverTime()));
        const auto normalPrice = base.realRate;
        pricing->setUserPrice(normalPrice + 10);
        QVERIFY(waitForPrice());
        QVERIFY(base.rateChanged);
        QCOMPARE(base.oldRate, Num(normalPrice.toDouble()));
        base.rmtype = "XX"; // a room type without a price
        pricing->handleEditedRateFields();
        QVERIFY(waitForPrice());
        QVERIFY(!base.realRate.hasValue());
        base.rmtype = "ST";

        pricing->applySelectedGuestType(GuestTypeDefinition::Agent);
        QCOMPARE(fetchOfferedRateCategories(), "A");
        QVERIFY(base.ratecode.isEmpty() && base.realRate == Money(0));
        // The company search found an agency, which changes the type of guest.
        pricing->applySelectedCompany(QVariantMap{{"id", 5}, {"sys_cat", "A"}, {"code1", "AGENT"}});
        QCOMPARE(base.sourceId, Num(5));
        QCOMPARE(GuestTypeDefinition::forStay(stay).type, GuestTypeDefinition::Agent);

        pricing->applySelectedGuestType(GuestTypeDefinition::Member);
        QCOMPARE(base.sourceId, Num(0));
        QCOMPARE(fetchOfferedRateCategories(), "RMP");
        pricing->applySelectedRatecode("RACK");
        QVERIFY(waitForPrice());
        QCOMPARE(base.ratecodeCategory, "R");
        QCOMPARE(pricing->guestType()->type, GuestTypeDefinition::Member);

        pricing->applySelectedStayClass(StayClass::LONG_STAY);
        QVERIFY(waitForPrice());
        pricing->applySelectedGuestType(GuestTypeDefinition::Member);
        QCOMPARE(joinRateAndMarketCodes().section(' ', 0, 2), "L LONG LON");
        QCOMPARE(fetchOfferedRateCategories(), "L");
    }

    // If the form asks for neither guest type nor category, the rate code determines both.
    void rateCodeSetsGuestTypeAndCategory()
    {
        pricing = std::make_unique<Pricing>([this]() -> FMasterDto & { return stay; }, Pricing::SelectRatecode);
        pricing->resetForLoadedStay(stay);
        const auto allCategories = fetchOfferedRateCategories();
        QVERIFY(allCategories.contains('R') && allCategories.contains('C') && !allCategories.contains('G') &&
                !allCategories.contains('T'));
        base.memberNo = "V80001";
        const std::tuple<const char *, const char *, RateKind::RequiredPartnerType> expected[] = {
            {"CORP", "C COR", RateKind::Company},
            {"MEMB", "M MEM", RateKind::Member},
            {"FREE", "O FRE", RateKind::Nobody},
            {"RACK", "R WLK", RateKind::Nobody}};
        for (const auto &[code, expectedCodes, partner] : expected) {
            pricing->applySelectedRatecode(code);
            QVERIFY(waitForPrice());
            QCOMPARE(base.ratecode, code); // the member's card doesn't replace the rate code
            QCOMPARE(base.ratecodeCategory + ' ' + base.market, expectedCodes);
            QCOMPARE(pricing->payerRateKind().requiredPartner, partner);
            QCOMPARE(base.realRate, base.ratecode == "FREE" ? 0 : findPrice(code, "ST", DateUtils::serverTime()));
            QCOMPARE(fetchOfferedRateCategories(), allCategories);
        }
        QVERIFY(base.innerCardId > 0);
        pricing->applySelectedRatecode("CORP");
        QVERIFY(waitForPrice());
        pricing->applySelectedCompany(QVariantMap{{"id", 2}, {"sys_cat", CompanyType::Company}, {"code1", ""}});
        QVERIFY(waitForPrice());
        QCOMPARE(base.ratecode, "CORP");
        QCOMPARE(base.companyId, Num(2));
    }

    void missingCategoryIsOnlyReportedForDayUse()
    {
        const auto hideCategoriesWithFlag = [&](QLatin1String flag, bool hides) {
            hotel->database.run("update code_base set flag = ? where parent_code = 'ratecode_categroy' and flag = ?",
                                hides ? QVariantList{"?", flag} : QVariantList{flag, "?"});
            return fetchCodeTables();
        };
        for (const auto &[rsvClass, flag, expectedCount] :
             {std::tuple{StayClass::DAY_USE, RateFlag::DAY_USE, 1}, {StayClass::LONG_STAY, RateFlag::LONG_STAY, 0}}) {
            init();
            QVERIFY(hideCategoriesWithFlag(flag, true));
            QSignalSpy rejected(pricing.get(), &Pricing::rateSelectionRejected);
            pricing->applySelectedStayClass(rsvClass);
            const auto count = rejected.count({"hour_category_missing"});
            QVERIFY(hideCategoriesWithFlag(flag, false));
            QVERIFY(waitForPrice());
            QCOMPARE(count, expectedCount);
        }
    }

    void typedPriceIsValidated()
    {
        const auto normalPrice = base.realRate;
        QSignalSpy rejectedPrices(pricing.get(), &Pricing::rateSelectionRejected);
        base.realRate = 1;
        QVERIFY(pricing->requiresPriceReason());
        QSignalSpy pricesWithoutReason(pricing.get(), &Pricing::enteredPriceRejected);
        pricing->checkPricePermission({}); // the user hasn't selected a reason yet
        QTRY_COMPARE(pricesWithoutReason.size(), 1);
        QCOMPARE(base.realRate, Money(1));
        pricing->checkPricePermission({this, [] { QFAIL("the price was accepted"); }});
        QTRY_COMPARE(rejectedPrices.size(), 1);
        QCOMPARE(base.realRate, normalPrice);
        base.realRate = normalPrice + 10;
        QVERIFY(waitForPrice());
        QVERIFY(pricing->requiresPriceReason());
        // The arrival moves to the next day. The agreed price is kept.
        base.arr = base.arr.addDays(1);
        pricing->handleEditedRateFields();
        QVERIFY(waitForPrice());
        QCOMPARE(base.realRate, normalPrice + 10);
        base.rmtype = "SU";
        pricing->handleEditedRateFields();
        QVERIFY(waitForPrice());
        QCOMPARE(base.realRate, findPrice("RACK", "SU", DateUtils::serverTime()));
        // If the same price was agreed for the new room type, it is kept, no matter which reply arrives first.
        pricing->setUserPrice(1200);
        QVERIFY(waitForPrice());
        base.rmtype = "ST";
        pricing->handleEditedRateFields();
        pricing->setUserPrice(1200);
        QVERIFY(waitForPrice());
        QCOMPARE(base.realRate, Money(1200));
        // The user clears the price, so the next room type sets it again.
        pricing->setUserPrice(Money());
        base.rmtype = "SU";
        pricing->handleEditedRateFields();
        QVERIFY(waitForPrice());
        QCOMPARE(base.realRate, findPrice("RACK", "SU", DateUtils::serverTime()));
    }

    // Additional nights were sold at a fixed price, independent of the rate code.
    void savedPriceNeedsNoReason()
    {
        base.id = 7;
        base.negoRate = base.realRate + 40;
        pricing->resetForLoadedStay(stay);
        QVERIFY(!pricing->requiresPriceReason());
        base.realRate = base.realRate - 1;
        QVERIFY(pricing->requiresPriceReason());
    }

    // The form shows another stay before the reply arrives.
    void lateReplyListsNightsOfRequestedStay()
    {
        base.id = 7;
        base.dep = base.arr.addDays(1); // one night, even if the guest arrives before dawn
        auto displayedStay = std::make_unique<FMasterDto>(stay);
        Pricing pricingOfForm([&displayedStay]() -> FMasterDto & { return *displayedStay; });
        pricingOfForm.resetForLoadedStay(*displayedStay);
        qsizetype nights = 0;
        fetchNightlyRates(pricingOfForm, {this, [&](const QVariantList &rows) { nights = rows.size(); }});
        displayedStay = std::make_unique<FMasterDto>();
        QTRY_COMPARE(nights, 1);
    }

    void missingPriceIsRequestedAgain()
    {
        failNextCall(*hotel, "findRateCodeDetailByCodeRmtypeDate");
        QSignalSpy failed(pricing.get(), &Pricing::queryFailed);
        base.rmtype = "SU";
        pricing->handleEditedRateFields();
        pricing->checkPricePermission({this, [] { QFAIL("the stay was saved without its price"); }});
        QTRY_COMPARE(failed.size(), 1);
        QVERIFY(pricing->needsPriceQueryRetry());
        QCOMPARE(base.realRate, Money(0));
        pricing->retryPriceQuery();
        QVERIFY(waitForPrice());
        QCOMPARE(base.realRate, findPrice("RACK", "SU", DateUtils::serverTime()));

        // The price of a block can't be loaded, and the user switches to another block and back. The price is then
        // loaded again, and doesn't become 0.
        RsvSrc block;
        block.rsvArrDate = DateUtils::serverTime();
        block.rsvDepDate = block.rsvArrDate.addDays(1);
        block.rmtype = "ST";
        block.ratecodeCategory = "R";
        block.ratecode = "RACK";
        block.negoRate = block.realRate = findPrice("RACK", "ST", block.rsvArrDate);
        for (const int id : {8, 9}) {
            block.id = id;
            stay.rsvSrcList.append(block);
        }
        base.id = base.rsvId = 7;
        const auto savedStay = stay;
        pricing->resetForLoadedStay(savedStay, 0);
        failNextCall(*hotel, "findRateCodeDetailByCodeRmtypeDate");
        stay.rsvSrcList[0].rmtype = "SU";
        pricing->handleEditedRateFields();
        QTRY_COMPARE(failed.size(), 2);
        pricing->resetForLoadedStay(savedStay, 1);
        pricing->resetForLoadedStay(savedStay, 0);
        QVERIFY(waitForPrice());
        QCOMPARE(stay.rsvSrcList[0].realRate, findPrice("RACK", "SU", block.rsvArrDate));
    }

    void removedCardRevertsDepartureTime()
    {
        VipGuestInfoDto member;
        member.cardNo = "V80002";
        member.name = "Vera";
        const auto normalDeparture = base.dep.time();
        QSignalSpy offered(pricing.get(), &Pricing::ratecodeSelectionRequired);
        pricing->applyMember(member, true);
        QVERIFY(waitForPrice());
        QCOMPARE(offered.size(), 1);
        pricing->applySelectedRatecode("MEMBB");
        QVERIFY(waitForPrice());
        QCOMPARE(base.dep.time(), QTime(16, 0));
        QCOMPARE(base.ratecodeCategory, "M");
        QCOMPARE(base.realRate, findPrice("MEMBB", "ST", DateUtils::serverTime()));
        pricing->removeMember();
        QVERIFY(waitForPrice());
        QCOMPARE(base.dep.time(), normalDeparture);
        QCOMPARE(joinRateAndMarketCodes(), "R RACK WLK WI ");
        QVERIFY(base.memberNo.isEmpty());
    }

    // A card was read by mistake, and the room type may have changed since.
    void removedCardRestoresAgreedPrice()
    {
        VipGuestInfoDto member;
        member.cardNo = "V80001";
        for (const auto &[id, rmtype] : {std::pair{7, "ST"}, {7, "SU"}, {0, "ST"}}) { // id 0: a new stay
            init();
            base.id = id;
            base.ratecodeCategory = "R";
            base.ratecode = "RACK";
            base.negoRate = findPrice("RACK", "ST", base.arr);
            base.realRate = base.negoRate - Money(1);
            const auto agreedPrice = base.realRate;
            pricing->resetForLoadedStay(stay);
            QVERIFY(waitForPrice());
            pricing->setUserPrice(agreedPrice);
            pricing->applyMember(member, true);
            QVERIFY(waitForPrice());
            QCOMPARE(base.ratecode, "MEMB");
            base.rmtype = rmtype;
            pricing->handleEditedRateFields();
            pricing->removeMember();
            QVERIFY(waitForPrice());
            QCOMPARE(base.ratecodeCategory + ' ' + base.ratecode + base.memberNo, "R RACK");
            QCOMPARE(base.realRate, base.rmtype == u"ST" ? agreedPrice : findPrice("RACK", rmtype, base.arr));
        }
    }

    // A member gets the member rate for an ordinary stay of some nights. A long stay, or a room that is only used
    // during the day, keeps its own rate.
    void memberCardSetsGuestType()
    {
        VipGuestInfoDto member;
        member.cardNo = "V80001";
        member.innerCardNo = "1";
        member.salesman = "S01";
        const std::tuple<QLatin1String, const char *, const char *> classes[] = {
            {StayClass::ORDINARY, "M MEMB", "R RACK"},
            {StayClass::LONG_STAY, "L LONG", "L LONG"},
            {StayClass::DAY_USE, "T DAY", "T DAY"}};
        for (const auto &[rsvClass, codesWithCard, codesWithoutCard] : classes) {
            init();
            pricing = std::make_unique<Pricing>([this]() -> FMasterDto & { return stay; }, Pricing::SelectGuestType);
            pricing->resetForLoadedStay(stay);
            pricing->applySelectedStayClass(rsvClass);
            QVERIFY(waitForPrice());
            pricing->applyMember(member, true);
            QVERIFY(waitForPrice());
            QCOMPARE(pricing->guestType()->type, GuestTypeDefinition::Member);
            QCOMPARE(joinRateAndMarketCodes().section(' ', 0, 1), codesWithCard);
            QCOMPARE(base.salesman, "S01");
            if (pricing->isLongStayOrDayUse())
                // For long stays and day use, the member's card doesn't change the hour of departure.
                QVERIFY(!QSignalSpy(pricing.get(), &Pricing::stayDatesAdjustedToRate).wait(300));
            pricing->removeMember();
            QVERIFY(waitForPrice());
            QCOMPARE(pricing->guestType()->type, GuestTypeDefinition::Individual);
            QCOMPARE(joinRateAndMarketCodes().section(' ', 0, 1), codesWithoutCard);
        }
    }

    // The user selects day use for a member by mistake, and then changes back to nights.
    void memberRateReturnsAfterHourlyRate()
    {
        VipGuestInfoDto member;
        member.cardNo = "V80001";
        for (const auto mode : {Pricing::SelectRateCategory, Pricing::SelectGuestType}) {
            init();
            pricing = std::make_unique<Pricing>([this]() -> FMasterDto & { return stay; }, mode);
            pricing->resetForLoadedStay(stay);
            pricing->applyMember(member, true);
            QVERIFY(waitForPrice());
            const auto codesBefore = joinRateAndMarketCodes();
            QVERIFY(codesBefore.startsWith("M MEMB "));
            for (const auto rsvClass : {StayClass::DAY_USE, StayClass::ORDINARY}) {
                pricing->applySelectedStayClass(rsvClass);
                QVERIFY(waitForPrice());
            }
            QCOMPARE(joinRateAndMarketCodes(), codesBefore);
        }
    }

    // The user selects other rates before the reply about the member's card arrives.
    void lateCardReplyDoesNotOverrideNewSelection()
    {
        VipGuestInfoDto member;
        member.cardNo = "V80001";
        member.innerCardNo = "1";
        const auto selectClass = [&](QLatin1String rsvClass) {
            return [&, rsvClass] { pricing->applySelectedStayClass(rsvClass); };
        };
        using namespace StayClass;
        const std::tuple<QLatin1String, std::function<void()>, const char *> cases[] = {
            {ORDINARY, selectClass(DAY_USE), "T DAY"},
            {ORDINARY, selectClass(LONG_STAY), "L LONG"},
            {DAY_USE, selectClass(ORDINARY), "R RACK"},
            {ORDINARY, [&] { pricing->applySelectedGuestType(GuestTypeDefinition::Company); }, "C "},
            {ORDINARY, [&] { pricing->removeMember(); }, "R RACK"},
            {DAY_USE, [&] { pricing->removeMember(); }, "T DAY"}};
        for (const auto &[firstClass, selectOther, expectedCodes] : cases)
            for (const int replyCount : {0, 1, 2}) {
                init();
                pricing =
                    std::make_unique<Pricing>([this]() -> FMasterDto & { return stay; }, Pricing::SelectGuestType);
                pricing->resetForLoadedStay(stay);
                pricing->applySelectedStayClass(firstClass);
                QVERIFY(waitForPrice());
                QSignalSpy changed(pricing.get(), &Pricing::rateFieldsRecalculated);
                const auto departure = base.dep.time();
                pricing->applyMember(member, true);
                for (int i = 0; i < replyCount; ++i)
                    changed.wait(200);
                selectOther();
                QVERIFY(waitForPrice());
                QCOMPARE(joinRateAndMarketCodes().section(' ', 0, 1), expectedCodes);
                const bool isOrdinaryStayWithoutCard = firstClass == ORDINARY && expectedCodes == QByteArray("R RACK");
                if (isOrdinaryStayWithoutCard)
                    QCOMPARE(base.dep.time(), departure);
            }
    }

    // The agreed price is kept if the member rate is higher or has no price. Groups keep their own rates.
    void agreedPriceSurvivesMemberCard_data()
    {
        QTest::addColumn<double>("agreedPrice");
        QTest::addColumn<double>("group");
        QTest::addColumn<QString>("codes");
        QTest::addColumn<bool>("isOffered");
        QTest::addColumn<QVariant>("share"); // member rate as a share of the normal price
        QTest::addRow("a discount") << 300. << 0. << "R RACK" << true << QVariant(.88);
        QTest::addRow("more than members pay") << 388. << 0. << "M MEMB" << false << QVariant(.88);
        QTest::addRow("members have no price") << 300. << 0. << "R RACK" << false << QVariant();
        QTest::addRow("a group's rate") << 388. << 9. << "R RACK" << false << QVariant(.88);
    }
    void agreedPriceSurvivesMemberCard()
    {
        QFETCH(double, agreedPrice);
        QFETCH(double, group);
        QFETCH(QVariant, share);
        hotel->database.run("update code_ratecode set share = ? where code = 'MEMB'", {share});
        base.id = 7;
        base.grpAccnt = group;
        base.negoRate = 388;
        base.realRate = agreedPrice;
        base.dscReason = agreedPrice < 388 ? "VIP" : "";
        pricing->resetForLoadedStay(stay);
        VipGuestInfoDto member;
        member.cardNo = "V80001";
        QSignalSpy offered(pricing.get(), &Pricing::higherMemberPriceFound);
        pricing->applyMember(member, true);
        QVERIFY(waitForPrice());
        QTEST(joinRateAndMarketCodes().section(' ', 0, 1), "codes");
        QCOMPARE(base.memberNo, "V80001");
        QTEST(!offered.isEmpty(), "isOffered");
        if (agreedPrice < 388)
            QCOMPARE(base.realRate.toString() + ' ' + base.dscReason, "300.00 VIP");
        if (offered.isEmpty())
            return;
        pricing->applyMember(member, true, true);
        QVERIFY(waitForPrice());
        QCOMPARE(joinRateAndMarketCodes().section(' ', 0, 1), "M MEMB");
        QCOMPARE(base.realRate, findPrice("MEMB", "ST", DateUtils::serverTime()));
    }

    // The rate agreed by the booking centre applies to other dates, but not to other room types.
    void lockedRateIsKept()
    {
        setHotelOption("reserve", "crs_reserve_type_modify", "F");
        base.id = base.rsvId = 7;
        base.sta = StaySta::RESERVED;
        base.crsNo = "C1";
        RsvSrc block;
        block.id = 8;
        block.rsvArrDate = DateUtils::serverTime();
        block.rsvDepDate = block.rsvArrDate.addDays(1);
        block.rmtype = "ST";
        block.ratecodeCategory = "R";
        block.ratecode = "RACK";
        block.negoRate = block.realRate = 300;
        stay.rsvSrcList = {block};
        const auto savedStay = stay;
        pricing->resetForLoadedStay(savedStay, 0);
        auto &currentBlock = stay.rsvSrcList[0];
        currentBlock.rsvArrDate = currentBlock.rsvArrDate.addDays(3);
        currentBlock.rsvDepDate = currentBlock.rsvDepDate.addDays(3);
        pricing->handleEditedRateFields();
        pricing->resetForLoadedStay(savedStay, 0); // meanwhile another block was displayed
        QVERIFY(waitForPrice());
        QCOMPARE(currentBlock.realRate, Money(300));
        currentBlock.rmtype = "SU";
        pricing->handleEditedRateFields();
        QVERIFY(waitForPrice());
        QCOMPARE(currentBlock.realRate, findPrice("RACK", "SU", currentBlock.rsvArrDate));
        setHotelOption("reserve", "crs_reserve_type_modify", "T");
    }

    // If one query fails, the results of the others are used.
    void failedBenefitQueryKeepsOtherCardBenefits()
    {
        failNextCall(*hotel, "findCardExtraByTypeAndLevelByCardId");
        QSignalSpy failed(pricing.get(), &Pricing::queryFailed);
        const auto ratecode = base.ratecode;
        pricing->applySelectedCard("V80002", true);
        QTRY_COMPARE(failed.size(), 1);
        QTRY_COMPARE(base.dep.time(), QTime(16, 0));
        QCOMPARE(base.ratecode, ratecode);
    }

    void dayUseGetsMinimumHoursOfRateCode()
    {
        const auto normalDeparture = base.dep.time();
        QSignalSpy minimumHoursApplied(pricing.get(), &Pricing::stayHoursIncreasedToMinimum);
        pricing->applySelectedStayClass(StayClass::DAY_USE);
        QVERIFY(waitForPrice());
        QCOMPARE(joinRateAndMarketCodes(), "T DAY DAY WI ");
        QCOMPARE(minimumHoursApplied.size(), 1);
        const auto hours = [this] { return StayPeriod({base.arr, base.dep}).hoursRoundedUp(); };
        QCOMPARE(hours(), 4);
        // If the user hasn't typed the hours, they follow the rate code.
        hotel->database.run("insert into room_dayuse_define(rm_type, rate_code, base_hour, base_rate) values "
                            "('ST', 'DAY3', 3, 100)");
        for (const auto &[typedHours, expectedHours] : {std::pair(0, 3), std::pair(5, 5)}) {
            pricing->applySelectedRatecode("DAY");
            QVERIFY(waitForPrice());
            if (typedHours > 0)
                base.dep = base.arr.addSecs(typedHours * 3600);
            pricing->applySelectedRatecode("DAY3");
            QVERIFY(waitForPrice());
            QCOMPARE(hours(), expectedHours);
        }
        // A member's card is added to a day use and removed again. The stay remains a day use.
        const auto dep = base.dep;
        VipGuestInfoDto member;
        member.cardNo = "V80002";
        pricing->applyMember(member, true);
        QVERIFY(waitForPrice());
        pricing->removeMember();
        QVERIFY(waitForPrice());
        QCOMPARE(base.dep, dep);
        pricing->applySelectedStayClass(StayClass::LONG_STAY);
        QVERIFY(waitForPrice());
        QCOMPARE(base.ratecode, "LONG");
        QCOMPARE(StayPeriod({base.arr, base.dep}).nights(), 30);
        QCOMPARE(base.dep.time(), normalDeparture);
    }

    // The hours are also checked after the form has loaded the stay again.
    void hoursOutsideOpeningTimeAreRefused()
    {
        hotel->database.run(
            "insert into room_dayuse_define(rm_type, rate_code, base_hour, base_rate, max_hour, open_time) "
            "values ('ST', 'DAY8', 4, 100, 8, '08:00-18:00'), ('ST', 'DAY0', 4, 100, 0, '')");
        const struct
        {
            const char *ratecode;
            int from, bookedHours;
            bool isOpen, isSold;
        } cases[] = {{"DAY8", 8, 8, true, true}, {"DAY8", 7, 9, false, false}, {"DAY0", 3, 20, true, true}};
        pricing->applySelectedStayClass(StayClass::DAY_USE);
        for (const auto &[ratecode, from, bookedHours, isOpen, isSold] : cases) {
            pricing->applySelectedRatecode(ratecode);
            QVERIFY(waitForPrice());
            pricing->resetForLoadedStay(stay);
            StayPeriod days{QDateTime(base.arr.date(), {from, 0}), {}};
            days.setHours(bookedHours);
            QCOMPARE(pricing->dayUseOpeningHoursError(days).isEmpty(), isOpen);
            QCOMPARE(pricing->dayUseDurationError(days).isEmpty(), isSold);
        }
        base.id = 8; // a saved stay keeps the agreed price
        QVERIFY(pricing->dayUseOpeningHoursError({{}, {}}).isEmpty());
    }

    // The hotel no longer sells a rate code. Existing stays keep it, and reservations keep it until their dates change.
    void stoppedRateCodeIsRefused()
    {
        bool isAllowed = false;
        QSignalSpy rejections(pricing.get(), &Pricing::ratecodeNotOffered);
        const auto isRatecodeAccepted = [&] {
            isAllowed = false;
            rejections.clear();
            pricing->checkRatecodeIsOffered({this, [&] { isAllowed = true; }});
            return QTest::qWaitFor([&] { return isAllowed || !rejections.isEmpty(); }, 10000) && isAllowed;
        };
        QVERIFY(isRatecodeAccepted());
        hotel->database.run("update code_ratecode set is_halt = 'T' where code = 'RACK'");
        pricing->resetForLoadedStay(stay);
        // A member's card may require this code, and then allows no other.
        CardBenefits benefits;
        benefits.ratecodes = {"RACK"};
        benefits.determinesRatecode = benefits.hasOwnRatecode = true;
        pricing->applyCardBenefits(benefits);
        QVERIFY(pricing->isRatecodeFixedByCard());
        QVERIFY(!isRatecodeAccepted());
        QVERIFY(!pricing->isRatecodeFixedByCard());
        base.id = 8;
        QVERIFY(isRatecodeAccepted());

        RsvSrc block;
        block.id = 9;
        block.rmnum = 1;
        block.rsvArrDate = DateUtils::serverTime();
        block.rsvDepDate = block.rsvArrDate.addDays(1);
        block.rmtype = "ST";
        block.ratecodeCategory = "R";
        block.ratecode = "RACK";
        base.sta = StaySta::RESERVED;
        stay.rsvSrcList = {block};
        pricing->resetForLoadedStay(stay, 0);
        QVERIFY(isRatecodeAccepted());
        stay.rsvSrcList[0].rsvArrDate = block.rsvDepDate;
        QVERIFY(!isRatecodeAccepted());
        hotel->database.run("update code_ratecode set is_halt = 'F' where code = 'RACK'");
    }

    // Without a default code, the hotel's first day-use code for the room applies.
    void hourlyStayUsesHourlyRateCode()
    {
        pricing = std::make_unique<Pricing>([this]() -> FMasterDto & { return stay; }, Pricing::SelectGuestType);
        pricing->resetForLoadedStay(stay);
        pricing->applySelectedStayClass(StayClass::DAY_USE);
        pricing->applySelectedRatecode({});
        QVERIFY(waitForPrice());
        QVERIFY(base.ratecode.isEmpty()); // the user has cleared the field to select another code
        base.rmtype = "SK";
        pricing->handleEditedRateFields();
        QVERIFY(waitForPrice());
        QCOMPARE(base.ratecode, "DAY");
        QVERIFY(base.realRate > Money(0));
    }

    // The user changes the stay of a guest in the house to day use, then to a long stay, and back. Each change selects
    // the rate for the new class. The last one restores the original stay, because the user may only have passed the
    // other classes with the arrow keys.
    void changedStayClassChangesRate()
    {
        base.id = 1;
        base.arr = base.arr.addDays(-1);
        base.ratecode = "CORP";
        base.ratecodeCategory = "C";
        base.companyId = 2;
        base.channel = "PHO";
        pricing = std::make_unique<Pricing>([this]() -> FMasterDto & { return stay; }, Pricing::SelectGuestType);
        pricing->resetForLoadedStay(stay);
        QVERIFY(waitForPrice());
        const auto initialBase = base;
        pricing->applySelectedStayClass(StayClass::DAY_USE);
        QVERIFY(waitForPrice());
        QCOMPARE(joinRateAndMarketCodes().section(' ', 0, 1), "T DAY");
        QCOMPARE(base.arr.date(), DateUtils::serverTime().date());
        QCOMPARE(base.channel, "PHO");
        pricing->applySelectedStayClass(StayClass::LONG_STAY);
        QVERIFY(waitForPrice());
        QCOMPARE(joinRateAndMarketCodes().section(' ', 0, 1), "L LONG");
        QVERIFY(base.arr == initialBase.arr && base.dep == initialBase.dep);
        pricing->applySelectedStayClass(StayClass::ORDINARY);
        QVERIFY(waitForPrice());
        QVERIFY(base == initialBase);
        QCOMPARE(pricing->guestType()->type, GuestTypeDefinition::Company);
        // A day use from 21:00 to 1:00 becomes a stay of one night.
        base.rsvClass = StayClass::DAY_USE;
        base.arr = QDateTime(initialBase.dep.date().addDays(-1), QTime(21, 0));
        base.dep = base.arr.addSecs(4 * 3600);
        pricing->resetForLoadedStay(stay);
        pricing->applySelectedStayClass(StayClass::ORDINARY);
        QVERIFY(waitForPrice());
        QCOMPARE(base.dep, initialBase.dep);
        // A guest who arrived today pays for the hours since then.
        const auto now = DateUtils::serverTime();
        base.arr = DateUtils::bizDate.value();
        pricing->resetForLoadedStay(stay);
        pricing->applySelectedStayClass(StayClass::DAY_USE);
        QVERIFY(waitForPrice());
        QCOMPARE(base.arr, DateUtils::bizDate.value());
        QVERIFY(base.dep >= now && StayPeriod({base.arr, base.dep}).hoursRoundedUp() >= 4);
    }

    // A block is a group of rooms with the same type and dates. On the single-page form, each block has its own price,
    // and the codes of the reservation come from the first block.
    void blocksOnOnePageArePricedSeparately()
    {
        stay = {};
        std::vector<std::unique_ptr<Pricing>> pricings;
        for (const auto *rmtype : {"ST", "SU"}) {
            RsvSrc block;
            block.rsvArrDate = DateUtils::serverTime();
            block.rsvDepDate = block.rsvArrDate.addDays(1);
            block.rmtype = rmtype;
            stay.rsvSrcList.append(block);
            pricings.push_back(
                std::make_unique<Pricing>([this]() -> FMasterDto & { return stay; }, Pricing::SelectGuestType));
        }
        const auto &blocks = stay.rsvSrcList;
        for (int i = 0; i < 2; ++i) {
            pricings[i]->resetForLoadedStay(stay, i);
            pricings[i]->applySelectedGuestType(GuestTypeDefinition::Company);
            pricings[i]->applySelectedCompany(
                QVariantMap{{"id", 2}, {"sys_cat", CompanyType::Company}, {"code1", "CORP"}});
            QVERIFY(waitForPrice(*pricings[i]));
            QCOMPARE(blocks[i].ratecodeCategory + ' ' + blocks[i].ratecode, "C CORP");
            QCOMPARE(blocks[i].realRate, findPrice("CORP", blocks[i].rmtype, blocks[i].rsvArrDate));
        }
        // The company search found an agency, which has no company rates.
        pricings[1]->applySelectedCompany(QVariantMap{{"id", 3}, {"sys_cat", "A"}, {"code1", "GROUP"}, {"src", "AGT"}});
        QCOMPARE(blocks[1].ratecode + ' ' + base.src, "CORP AGT");
        pricings[1]->applySelectedRatecode({});
        QCOMPARE(blocks[1].realRate, Money(0)); // the price of another code must not be displayed
        QCOMPARE(base.ratecodeCategory + ' ' + base.ratecode, "C CORP");

        // A reserved block keeps its rate until another one is selected. If one of its rooms has a number, the rate
        // can't change any more.
        base.id = stay.rsvSrcList[0].id = 8;
        FMasterDto room;
        room.masterBase.masterRsvSrcId = 8;
        room.masterBase.rmno = "801";
        pricings[0]->resetForLoadedStay(stay, 0);
        pricings[0]->applySelectedGuestType(GuestTypeDefinition::Individual);
        QCOMPARE(blocks[0].ratecode, "CORP");
        stay.masterLinkList = {room};
        pricings[0]->applySelectedRatecode("RACK");
        QCOMPARE(blocks[0].ratecode, "CORP");
        stay.masterLinkList.clear();
        pricings[0]->applySelectedRatecode("RACK");
        QCOMPARE(blocks[0].ratecode, "RACK");
        pricings[0]->applySelectedGuestType(GuestTypeDefinition::Member);
        pricings[0]->applySelectedCard("V80002", true);
        QVERIFY(waitForPrice(*pricings[0]));
        QCOMPARE(blocks[0].packages, "BF2,PKG");
        QCOMPARE(base.cutoffDate.time(), QTime(22, 0));
        base.rsvClass = StayClass::GROUP; // the stay now belongs to a group, which has its own rates
        QCOMPARE(GuestTypeDefinition::forStay(stay).type, GuestTypeDefinition::Group);
    }

    // The step-by-step form shows one block at a time. A member who was selected on the room board already has a card
    // and a rate code.
    void memberRateAppliesToAllBlocks()
    {
        stay = {};
        VipGuestInfoDto member;
        member.isSelf = true;
        stay.value = QVariantMap{{"vipDto", QVariant::fromValue(member)}};
        base.sta = StaySta::RESERVED;
        base.memberNo = "V80002";
        for (const auto *rmtype : {"ST", "SU"}) {
            RsvSrc block;
            block.rmnum = 1;
            block.rsvArrDate = DateUtils::serverTime();
            block.rsvDepDate = QDateTime(block.rsvArrDate.date().addDays(1), {12, 0});
            block.rmtype = rmtype;
            block.ratecodeCategory = "M";
            block.ratecode = "MEMBB";
            stay.rsvSrcList.append(block);
        }
        pricing->resetForLoadedStay(stay, 0);
        pricing->fetchCardHolderAndBenefits();
        QVERIFY(waitForPrice());
        QCOMPARE(base.cutoffDate.time(), QTime(22, 0));
        for (const auto &block : stay.rsvSrcList)
            QCOMPARE(block.ratecode + ' ' + block.packages + block.rsvDepDate.toString(" H:mm"), "MEMBB BF2,PKG 16:00");
    }

    // When the user selects another type of guest, the stay keeps the member's card. The card is removed when the user
    // selects another rate code.
    void cardStaysUntilRateCodeChanges()
    {
        stay = {};
        RsvSrc block;
        base.id = block.id = 8;
        base.sta = StaySta::RESERVED;
        base.memberNo = "V80001";
        block.rsvArrDate = DateUtils::serverTime();
        block.rsvDepDate = block.rsvArrDate.addDays(1);
        block.rmtype = "ST";
        block.ratecodeCategory = "M";
        block.ratecode = "MEMB";
        stay.rsvSrcList = {block};
        pricing = std::make_unique<Pricing>([this]() -> FMasterDto & { return stay; }, Pricing::SelectGuestType);
        pricing->resetForLoadedStay(stay, 0);
        QCOMPARE(pricing->guestType()->type, GuestTypeDefinition::Member);
        pricing->applySelectedGuestType(GuestTypeDefinition::Individual);
        QCOMPARE(base.memberNo, "V80001");
        pricing->applySelectedRatecode("RACK");
        QVERIFY(waitForPrice());
        QCOMPARE(base.memberNo, "");
        QCOMPARE(GuestTypeDefinition::forStay(stay).type, GuestTypeDefinition::Individual);
    }

    void eachBlockIsPricedForItsDates()
    {
        stay = {};
        base.isResrv = "T";
        base.sta = StaySta::RESERVED;
        base.rsvClass = StayClass::ORDINARY;
        const auto today = DateUtils::serverTime();
        for (const int days : {1, 2, 3, 4, 5, 6, 7}) {
            RsvSrc block;
            block.rsvArrDate = today.addDays(days);
            block.rsvDepDate = today.addDays(days + 1);
            block.rmtype = "DK";
            block.ratecodeCategory = "R";
            block.ratecode = "RACK";
            stay.rsvSrcList.append(block);
        }
        QSet<qint64> prices;
        for (int i = 0; i < stay.rsvSrcList.size(); ++i) {
            pricing->resetForLoadedStay(stay, i);
            QVERIFY(waitForPrice());
            const auto &block = stay.rsvSrcList[i];
            QCOMPARE(block.realRate, findPrice("RACK", "DK", block.rsvArrDate));
            prices.insert(block.realRate.cents());
        }
        QCOMPARE(prices.size(), 2); // the prices differ, because some nights cost more
        // The user changes the room type of a block, and switches to another block and back before the price arrives.
        // The block still gets its price. This also works in a form that was restored from the tray of unsaved stays.
        stay.isTray = true;
        for (const auto *rmtype : {"SU", "DK"}) {
            pricing->pricedFields().rmtype = rmtype;
            pricing->handleEditedRateFields();
            pricing->resetForLoadedStay(stay, 0);
            pricing->resetForLoadedStay(stay, 6);
            QVERIFY(waitForPrice());
            QCOMPARE(stay.rsvSrcList[6].realRate, findPrice("RACK", rmtype, stay.rsvSrcList[6].rsvArrDate));
        }
        const auto categoryAndPrice = [](const RsvSrc &block) {
            return block.ratecodeCategory + ' ' + block.realRate.toString();
        };
        pricing->pricedFields().ratecodeCategory = "O";
        pricing->handleEditedRateFields();
        for (const auto &block : stay.rsvSrcList)
            QCOMPARE(categoryAndPrice(block), "O 0.00");
        // The user changes the block from complimentary back to a paid rate. Its price returns.
        pricing->pricedFields().ratecodeCategory = "R";
        pricing->handleEditedRateFields();
        pricing->applySelectedRatecode("RACK");
        QVERIFY(waitForPrice());
        for (const auto &block : stay.rsvSrcList)
            QCOMPARE(block.realRate, findPrice("RACK", "DK", block.rsvArrDate));
        // A room of the first block has a number. When the user makes all blocks complimentary, this block keeps its
        // price.
        auto &firstBlock = stay.rsvSrcList[0];
        FMasterDto room;
        base.id = firstBlock.id = room.masterBase.masterRsvSrcId = 8;
        room.masterBase.rmno = "801";
        stay.masterLinkList = {room};
        const auto agreedPrice = firstBlock.realRate;
        pricing->pricedFields().ratecodeCategory = "O";
        pricing->handleEditedRateFields();
        QCOMPARE(categoryAndPrice(stay.rsvSrcList[1]), "O 0.00");
        QCOMPARE(categoryAndPrice(firstBlock), "R " + agreedPrice.toString());
    }
};

QTEST_GUILESS_MAIN(PricingTest)
#include "pricing.moc"
