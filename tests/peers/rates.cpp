#include "hotel_fixture.h"

#include "hotel/calls/pending_request.h"
#include "hotel/member/member_service.h"
#include "hotel/price/rate_adjustment.h"
#include "hotel/rate/rate_service.h"
#include "hotel/rate/selected_ratecode_prices.h"
#include "hotel/room/room_service.h"
#include "hotel/shared/constants.h"
#include "hotel/stay/stay_desk.h"
#include "hotel/stay/stay_service.h"
#include "hotel/stay/stay_text.h"

#include <QSignalSpy>
#include <QTemporaryDir>
#include <QTest>

class RatesTest : public QObject
{
    Q_OBJECT

    QTemporaryDir temporaryFolder;
    std::unique_ptr<PracticeHotel> hotel;

    template <class Answer, class Ask>
    Answer waitForReply(Ask ask)
    {
        std::optional<Answer> answer;
        ask(Callback<Answer>{this, [&](const Answer &got) { answer = got; }});
        if (!QTest::qWaitFor([&] { return answer.has_value(); }, 20000))
            QTest::qFail("no answer", __FILE__, __LINE__);
        return answer.value_or(Answer());
    }
    CardBenefits fetchCardBenefits(const QString &cardNo, bool isSelf, bool isNewStay = true)
    {
        const auto member = waitForReply<std::optional<MemberWithCardDto>>(
            [&](auto done) { CardFacadeService::findPersonWithCardByCardNo(cardNo, "F", done); });
        return waitForReply<CardBenefits>([&](auto done) {
            CardBenefits::fetch(member->cardInfoDto.cardBase.innerCardNo.toDouble(), isSelf, isNewStay, done);
        });
    }

private Q_SLOTS:
    void initTestCase() { QVERIFY(hotel = startHotelAndLogIn(temporaryFolder.path())); }

    void cardGivesMoreBenefitsToItsHolder()
    {
        const auto benefitsOfHolder = fetchCardBenefits("V80002", true),
                   benefitsOfFriend = fetchCardBenefits("V80002", false);
        QCOMPARE(benefitsOfHolder.ratecodes, (QStringList{"MEMB", "MEMBB"}));
        QCOMPARE(benefitsOfHolder.checkOutTime, QTime(16, 0));
        QCOMPARE(benefitsOfHolder.reservationHeldUntil, QTime(22, 0));
        QCOMPARE(benefitsOfFriend.ratecodes, benefitsOfHolder.ratecodes);
        QVERIFY(!benefitsOfFriend.checkOutTime.isValid());
        QVERIFY(!fetchCardBenefits("V80002", true, false).reservationHeldUntil.isValid()); // not for an existing stay
        QVERIFY(fetchCardBenefits("V80003", true).ratecodes.isEmpty());
    }

    void ratecodesContainTheirCommissionCode()
    {
        hotel->database.run("update code_ratecode set cms_code = 'C10' where code = 'AGENT'");
        RateQueryDto query;
        query.arr = hotel->businessDate();
        const auto ratecodes = callAndWait(FRoomFacadeService::listByRateQueryDto, query);
        const auto agentRate = std::ranges::find_if(
            ratecodes, [](const QVariant &row) { return value(row, "code") == QVariant("AGENT"); });
        QVERIFY(agentRate != ratecodes.end());
        QCOMPARE(value(*agentRate, "cms_code").toString(), "C10");
        QCOMPARE(value(*agentRate, "descriptEn").toString(), "Agent Rate");
    }

    // One user assigns a room and adds a remark, while another reserves one more room.
    void concurrentReservationChangesAreMerged()
    {
        hotel->database.run("update room_type set over_quan = 9");
        const auto id = hotel->database.queryValue("select accnt from rsv_src where rmnum = 5").toDouble();
        const auto loadReservation = [&] {
            return *waitForReply<std::optional<FMasterDto>>(
                [&](auto done) { FMasterFacadeService::findByMasterId(id, done); });
        };
        const auto loaded = loadReservation();
        auto ours = loaded, theirs = loaded;
        theirs.masterBase.remark = "late";
        ResrvListDto room;
        room.masterRsvSrcId = loaded.rsvSrcList[0].id.toString();
        room.rmno =
            hotel->database
                .queryValue("select code from room_now where occ_sta = 'V' and room_sta = 'R' and rmtype = ? and code "
                            "not in (select rmno from master_base where sta = 'R')",
                            {loaded.rsvSrcList[0].rmtype})
                .toString();
        callAndWait(FMasterFacadeService::saveOrUpdateArrangedRooms, QList{room});
        ours.rsvSrcList[0].rmnum = 6;
        for (const auto &stay : {theirs, ours})
            waitForReply<FMasterDto>([&](auto done) { StayDesk::checkInOrSaveStay(stay, loaded, done, {}); });
        const auto saved = loadReservation();
        QCOMPARE(saved.masterBase.remark, QString("late"));
        QCOMPARE(saved.rsvSrcList.size(), 1);
        QCOMPARE(saved.rsvSrcList[0].rmnum, 6 - 1); // without the room that was assigned
    }

    // While a new rate code is loading, the prices of the previous one can't be edited.
    void newSelectionClearsFormerRateCode()
    {
        SelectedRatecodePrices selection;
        QSignalSpy failed(&selection, &SelectedRatecodePrices::queryFailed);
        const auto selectedCode = [&] { return selection.ratecode() ? selection.ratecode()->code : QString(); };
        selection.selectRatecodeAndRoomType("RACK", {"SU", {}, {}, {}}, hotel->businessDate().date().addDays(6));
        QTRY_COMPARE(selectedCode(), "RACK");
        QTRY_COMPARE(selection.prices().size(), 7);
        selection.selectRatecode("CORP");
        QVERIFY(!selection.canChangePrices());
        selection.selectRatecode("DAY");
        QTRY_COMPARE(selectedCode(), "DAY");
        QVERIFY(selection.isByHour());
        QTest::qWait(100);
        QCOMPARE(selectedCode(), "DAY");
        failNextCall(*hotel, "findCodeRatecodeByCodeAndDate");
        selection.selectRatecode("GROUP");
        QTRY_COMPARE(failed.size(), 1);
        QCOMPARE(selectedCode(), QString());
    }

    void lostReplyAppliesAdjustmentOnce()
    {
        const auto day = hotel->businessDate().date().addDays(8).startOfDay();
        const auto adjustedPrice = [&] {
            return hotel->database
                .queryValue("select rate1 from code_ratecode_detail where code = 'RACK' and rmtype = 'SU' and date = ?",
                            {day})
                .toDouble();
        };
        const auto priceBefore = adjustedPrice();
        CodeRatecodeDetailAdjust adjustment;
        adjustment.name = "Fair";
        adjustment.ratecodes = "RACK";
        adjustment.rmtypes = "SU";
        adjustment.beginDate = adjustment.endDate = day;
        adjustment.isGroup = adjustment.isAudit = "F";
        for (int weekday = 0; weekday < 7; ++weekday)
            adjustment.setWeekdayAdjustment(weekday, "+", "10.00");
        auto requestTime = createUniqueTimestamp();
        const auto saveAdjustment = [&](const Callback<> &done, const Callback<Fault> &failed) {
            saveRateAdjustment(adjustment, {}, requestTime, done, failed);
        };
        const auto unapprovedAdjustments = [] {
            return callAndWait(RatecodeFacadeService::listRatecodeAdjustUnAudit, groupId, "");
        };
        const auto countBefore = unapprovedAdjustments().size();
        failNextCall(*hotel, "saveRatecodeAdjustAndSub", "cut");
        QVERIFY(!runAndGetFault(saveAdjustment));
        QVERIFY(!runAndGetFault(saveAdjustment));
        QCOMPARE(unapprovedAdjustments().size(), countBefore + 1);

        adjustment = unapprovedAdjustments().first();
        adjustment.isAudit = "T";
        requestTime = adjustment.modifyDatetime;
        for (int i = 0; i < 2; ++i) // the query before the request fails, and so does its automatic repetition
            failNextCall(*hotel, "listRatecodeAdjustUnAudit", "cut");
        const auto queryFault = runAndGetFault(saveAdjustment);
        QVERIFY(queryFault && !PendingRequest::isPendingFault(*queryFault));
        failNextCall(*hotel, "updateRatecodeAdjustAndSub", "cut");
        QVERIFY(!runAndGetFault(saveAdjustment));
        QVERIFY(!runAndGetFault(saveAdjustment));
        QCOMPARE(adjustedPrice(), priceBefore + 10);
        requestTime = requestTime.addSecs(1); // the request is based on an outdated list
        const auto fault = runAndGetFault(saveAdjustment);
        QVERIFY(fault && fault->kind == Fault::Business);
        QCOMPARE(adjustedPrice(), priceBefore + 10);
    }

    void changedNightPriceSurvivesNextSave()
    {
        const auto id = hotel->database
                            .queryValue("select id from master_base where sta = 'I' and ratecode = 'RACK' and "
                                        "julianday(date(dep)) - julianday(date(arr)) >= 2")
                            .toDouble();
        const auto saveStay = [&](FMasterDto stay) {
            return waitForReply<FMasterDto>([&](auto done) { StayDesk::checkInOrSaveStay(stay, {}, done, {}); });
        };
        const auto loadStay = [&] {
            return *waitForReply<std::optional<FMasterDto>>(
                [&](auto done) { FMasterFacadeService::findByMasterId(id, done); });
        };
        auto stay = loadStay();
        stay.masterBase.mktactCode = "LONGER";
        stay = saveStay(stay);
        const auto &base = stay.masterBase;
        const auto nights = [&] {
            return waitForReply<QList<RsvRate>>(
                [&](auto done) { FMasterFacadeService::listRsvRate(base.rsvSrcId, base.rmtype, base.ratecode, done); });
        };
        auto tonight = nights();
        tonight.removeIf([&](const RsvRate &night) {
            return night.type != MarketActivityConstant::DIS_RMFEE ||
                   night.rsvDate.date() != hotel->businessDate().date();
        });
        QCOMPARE(tonight.size(), 1);
        tonight[0].realRate = "444";
        waitForReply<QVariant>(
            [&](auto done) { FMasterFacadeService::updateRsvRateList(QVariant::fromValue(tonight), done); });
        stay = loadStay();
        stay.masterBase.remark = "saved again";
        stay = saveStay(stay);
        QVariantList rows;
        for (const auto &night : nights())
            rows.append(QVariant::fromValue(night));
        const auto rate = MivoUtil::getRealRateByMarketActivity(rows);
        QVERIFY(rate.hasMarketActivity);
        QCOMPARE(rate.realRate, Money(444 - 20)); // "LONGER" is a discount of 20 for each night
        // The stay is shortened to one night. The discount for longer stays is removed.
        stay.masterBase.dep = stay.masterBase.arr.addDays(1);
        saveStay(stay);
        QCOMPARE(hotel->database.queryValue("select count(*) from rsv_rate where rsv_src_id = ? and type = 'RMFEE_AD'",
                                            {id}),
                 0);
    }
};

QTEST_GUILESS_MAIN(RatesTest)
#include "rates.moc"
