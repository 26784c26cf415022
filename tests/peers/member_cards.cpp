#include "hotel_fixture.h"

#include "base/date_utils.h"
#include "hotel/calls/pending_request.h"
#include "hotel/cashier/accredit.h"
#include "hotel/folio/folio_service.h"
#include "hotel/housekeeping/meal_check.h"
#include "hotel/member/card_changes.h"
#include "hotel/member/card_service.h"
#include "hotel/member/member_service.h"
#include "hotel/member/new_member.h"
#include "hotel/receivable/receivable_changes.h"
#include "hotel/stay/stay_service.h"

#include <QSignalSpy>
#include <QTemporaryDir>

class MemberCardsTest : public QObject
{
    Q_OBJECT

    QTemporaryDir temporaryFolder;
    std::unique_ptr<PracticeHotel> hotel;
    QStringList requestsWithoutUser;

    double cardBalance(const char *column)
    {
        return hotel->database
            .queryValue(QStringLiteral("select %1 from card_sum where card_no = 'V80001'").arg(column))
            .toDouble();
    }

private Q_SLOTS:
    void initTestCase()
    {
        QVERIFY(hotel = startHotelAndLogIn(temporaryFolder.path()));
        PendingRequest::onFoundRowWithoutCreator = [this](const PendingRequest &sent) {
            requestsWithoutUser << sent.text;
        };
    }

    void aFolioIsPaidFromTheCard_data()
    {
        QTest::addColumn<QString>("code");
        QTest::addColumn<QString>("balanceColumn");
        QTest::addColumn<double>("deduction");
        QTest::addRow("money") << TransactionCode::MemberCard << "pay - charge" << 30.;
        QTest::addRow("points") << TransactionCode::MemberPoints << "point_pay - point_charge" << 3000.;
    }
    void aFolioIsPaidFromTheCard()
    {
        QFETCH(QString, code);
        QFETCH(QString, balanceColumn);
        const auto currentBalance = [&] { return cardBalance(qPrintable(balanceColumn)); };
        const auto initialBalance = currentBalance();
        Account payment;
        payment.accnt = hotel->database.queryValue("select min(id) from master_base where sta = 'I'").toDouble();
        payment.taCode = code;
        payment.arrangeCode = ArrangeCode::Payment;
        payment.cardNo = "V80001";
        payment.cardId = cardBalance("id");
        payment.pay = 30;
        payment.genDate = QDateTime::currentDateTime();
        const auto line = callAndWait(AccountFacadeService::saveAccount, payment);
        QTEST(initialBalance - currentBalance(), "deduction");
        // The bill was paid with the card. The server refuses to reverse only the card's entry, because the bill would
        // stay paid.
        const auto cardEntries =
            hotel->database.queryRows("select id, accnt from card_account where charge = 30 and struck = 0");
        for (const auto &entry : cardEntries)
            callAndWait(CardFacadeService::strikeAccount, QString::number(cardBalance("id")),
                        value(entry, "accnt").toString(), "", value(entry, "id").toString(), "", "wrong");
        QCOMPARE(lastServerError.isEmpty(), cardEntries.isEmpty());
        QTEST(initialBalance - currentBalance(), "deduction");

        payment.pay = 5000;
        callAndWait(AccountFacadeService::saveAccount, payment);
        QVERIFY(!lastServerError.isEmpty());
        QCOMPARE(
            hotel->database.queryValue("select count(*) from account where pay = 5000 and ta_code = ?", {code}).toInt(),
            0);

        callAndWait(AccountFacadeService::balanceAccountReason, QStringList{line.toString()}, "", "wrong card");
        QCOMPARE(lastServerError, QString());
        QCOMPARE(currentBalance(), initialBalance);
    }

    // Some members have no ID number or country. Each reply is lost, and each person is registered once.
    void lostReplyCreatesOneMember()
    {
        for (const auto &[name, nation, idNo, country] : {std::tuple("Paul Ray", "GB", "", "GB"),
                                                          {"Ann Berg", "SE", "", "SE"},
                                                          {"Bo Lind", "CN", "P1230001", ""}}) {
            NewMember member{.cardLevel = "SIL"};
            member.person.name = name;
            member.person.nation = nation;
            member.person.idNo = idNo;
            QString cardNo;
            bool isAlreadyMember = false;
            const auto registerMember = [&](const Callback<> &done, const Callback<Fault> &failed) {
                const auto registered = [&, done](const CardBase &card) {
                    cardNo = card.cardNo;
                    done();
                };
                const auto rejected = [&, done] {
                    isAlreadyMember = true;
                    done();
                };
                member.registerMember({done, registered}, {done, rejected}, failed);
            };
            failNextCall(*hotel, "listBySyslistMeta"); // the query fails, as on servers whose list has other columns
            failNextCall(*hotel, "registerMember", "cut");
            failNextCall(*hotel, "findCardBaseById"); // the check of the result fails, too
            const auto fault = runAndGetFault(registerMember);
            QVERIFY(fault && PendingRequest::isPendingFault(*fault));
            QVERIFY(!runAndGetFault(registerMember) && !isAlreadyMember);
            QString savedPerson;
            FMemberFacadeService::fetchCardHolder(cardNo, {this, [&](const VipGuestInfoDto &holder) {
                                                               savedPerson = holder.name + ' ' + holder.nation;
                                                           }});
            QTRY_COMPARE(savedPerson, QString(name) + ' ' + country);
            QCOMPARE(hotel->database.queryValue("select count(*) from member where name = ?", {name}), 1);
            if (!member.person.idNo.isEmpty())
                QVERIFY(!runAndGetFault(registerMember) && isAlreadyMember);
        }
    }

    // The reply is lost, and later the user registers a person with the same name. Soon after, it is the same person.
    // Otherwise, the program first tells the user that the earlier registration has succeeded.
    void lostRegistrationIsOnlyContinuedSoonAfter()
    {
        for (const bool isSoon : {true, false}) {
            NewMember member{.cardLevel = "SIL"};
            member.person.name = isSoon ? "Eva Sund" : "Ida Sund";
            const auto registerMember = [&](const Callback<> &done, const Callback<Fault> &failed) {
                member.registerMember({done, [done](const CardBase &) { done(); }}, done, failed);
            };
            failNextCall(*hotel, "registerMember", "cut");
            failNextCall(*hotel, "findCardBaseById"); // the check of the result fails, too
            QVERIFY(runAndGetFault(registerMember));
            DateUtils::setServerTimestamp(
                QDateTime::currentDateTime().addSecs(isSoon ? 3600 : 10 * 3600).toMSecsSinceEpoch());
            const auto fault = runAndGetFault(registerMember);
            QCOMPARE(fault && PendingRequest::isAlreadyProcessedFault(*fault), !isSoon);
            if (fault)
                QVERIFY(!runAndGetFault(registerMember));
            QCOMPARE(hotel->database.queryValue("select count(*) from member where name = ?", {member.person.name}),
                     isSoon ? 1 : 2);
        }
    }

    // The reply is lost, and the hotel is one of those in which the list of cards can't be searched. The program then
    // finds the new member only by the ID number. If there is none, the user has to decide whether to send the request
    // again.
    void lostRegistrationIsRepeatableIfCheckFails()
    {
        failNextCalls(*hotel, "listBySyslistMeta", "fail", 4);
        NewMember member{.cardLevel = "SIL"};
        const auto registerAsMember = [&](const Callback<> &done, const Callback<Fault> &failed) {
            member.registerMember({done, [done](const CardBase &) { done(); }}, done, failed);
        };
        member.person.name = "Cy Holm";
        member.person.idNo = "P1230002";
        failNextCall(*hotel, "registerMember", "cut");
        QVERIFY(!runAndGetFault(registerAsMember));

        member.person.name = "Di Holm";
        member.person.idNo = "";
        failNextCall(*hotel, "registerMember", "lost");
        const auto lostReplyFault = runAndGetFault(registerAsMember);
        QVERIFY(lostReplyFault && !PendingRequest::isSafeToResend(*lostReplyFault));
        auto lostRequest = PendingRequest::find(*lostReplyFault).value(0);
        lostRequest.until = QDateTime::currentDateTime();
        lostRequest.save();
        const auto retryFault = runAndGetFault(registerAsMember);
        QVERIFY(retryFault && PendingRequest::isSafeToResend(*retryFault));
        lostRequest.deleteFromStore(); // the user sends it again
        QVERIFY(!runAndGetFault(registerAsMember));
        QCOMPARE(hotel->database.queryValue("select group_concat(name) from member where name like '% Holm'"),
                 "Cy Holm,Di Holm");
    }

    // An amount on a member's card is reserved for a stay. It stays frozen until the guest pays with it, or it is
    // released.
    void heldAmountIsFrozen()
    {
        const auto frozen = cardBalance("freeze"), available = cardBalance("pay - charge") - frozen;
        const int stay = hotel->database.queryValue("select min(id) from master_base where sta = 'I'").toInt();
        Accredit hold;
        hold.taCode = TransactionCode::MemberCard;
        hold.cardNo = "V80001";
        hold.amount = available;
        callAndWait(AccreditFacadeService::saveAccredit, Accredit::MemberCard, hold, "zhou", stay);
        QCOMPARE(cardBalance("freeze"), frozen + available);
        callAndWait(AccreditFacadeService::saveAccredit, Accredit::MemberCard, hold, "zhou", stay);
        QVERIFY(!lastServerError.isEmpty());

        const auto savedHold = [&] { return hotel->database.find<Accredit>("card_no = 'V80001'").value(0); };
        hold = savedHold();
        hold.tag = Accredit::Released;
        callAndWait(AccreditFacadeService::updateAccredit, "", hold, "zhou", stay);
        QCOMPARE(cardBalance("freeze"), frozen);

        hold = savedHold(); // the server rejects an outdated record
        hold.tag = Accredit::Reserved;
        callAndWait(AccreditFacadeService::saveAccredit, Accredit::OtherVendorMemberCard, hold, "zhou", stay);
        QCOMPARE(cardBalance("freeze"), frozen + available);
        Account payment;
        payment.accnt = stay;
        payment.taCode = TransactionCode::MemberCard;
        payment.cardNo = "V80001";
        payment.pay = available;
        callAndWait(AccountFacadeService::saveAccount, payment);
        QCOMPARE(lastServerError, QString());
        QCOMPARE(cardBalance("freeze"), frozen);
    }

    void lostReplyOpensOneAccount()
    {
        const auto card = callAndWait(CardFacadeService::findCardInfoDtoByCardNo, "V80001")->cardBase;
        const auto startTime = createUniqueTimestamp();
        Num accountId;
        const auto openAccountOnCard = [&](const Callback<> &done, const Callback<Fault> &failed) {
            const Callback<CardAccountMaster> succeeded{done, [&accountId, done](const CardAccountMaster &account) {
                                                            accountId = account.id;
                                                            done();
                                                        }};
            createCardAccount(card, "MON", "Dining", "", startTime, succeeded, failed);
        };
        // The request never arrives, and its data is kept for the next attempt.
        failNextCall(*hotel, "addAccountByType");
        const auto fault = runAndGetFault(openAccountOnCard);
        QVERIFY(fault && PendingRequest::isCertainlyNotProcessed(*fault));
        failNextCall(*hotel, "addAccountByType", "cut");
        for (int i = 0; i < 2; ++i) {
            QVERIFY(!runAndGetFault(openAccountOnCard));
            QCOMPARE(
                hotel->database.queryValue("select group_concat(id) from card_account_master where name = 'Dining'"),
                accountId.toString());
        }
    }
    void lostReplyChargesPointsOnce()
    {
        const auto stay = callAndWait(FMasterFacadeService::findByMasterId, 10016);
        const auto payment = CardBalanceChangeRequest::createPointsPaymentForNights(*stay, createUniqueTimestamp());
        failNextCall(*hotel, "exchangeNightsPoint", "cut");
        for (int i = 0; i < 2; ++i) {
            QVERIFY(!runAndGetFault(payment));
            QCOMPARE(hotel->database.queryValue("select count(*) from card_point where apply > 0 and card_no = ?",
                                                {stay->masterBase.innerCardId.toId()}),
                     1);
        }
        QVERIFY2(runAndGetFault(CardBalanceChangeRequest::createPointsPaymentForNights(
                     *stay, createUniqueTimestamp().addSecs(60))),
                 "a paid night must not be paid again");
        failNextCall(*hotel, "packagePointExchange", "cut");
        QVERIFY(!runAndGetFault([](const Callback<> &done, const Callback<Fault> &failed) {
            payMealWithPoints("201", "V80001", 20, done, failed);
        }));
        QCOMPARE(hotel->database.queryValue("select count(*) from card_point where apply = 20"), 1);
    }

    // The reply is lost, and the query for the result fails, too. If the user tries again, even an hour later, the
    // program only reports that the entry exists. If the user then sends the request once more, it creates a second
    // entry.
    void repeatedEntryReportsFirstOne()
    {
        const auto card = callAndWait(CardFacadeService::findCardInfoDtoByCardNo, "V80001")->cardBase;
        const auto addPoints = [&](const QString &remark) {
            return runAndGetFault(CardBalanceChangeRequest{
                .subject = "V80001",
                .description = "7 points",
                .formOpenedAt = createUniqueTimestamp(),
                .formValues = {{"remark", remark}},
                .resultingEntryQuery = CardEntryQuery::forPointsChange(card, 7),
                .send = [&](const Callback<> &done, const Callback<Fault> &failed) {
                    CardFacadeService::adjustPoint(card.innerCardNo, "7", "INPUT", remark, QDateTime(), done, failed);
                }});
        };
        const auto payMeal = [&](const QString &) {
            return runAndGetFault([](const Callback<> &done, const Callback<Fault> &failed) {
                payMealWithPoints("201", "V80001", 21, done, failed);
            });
        };
        const auto repeatAfterLostReply = [&](const char *call, const auto &request, int secondsLater) {
            failNextCall(*hotel, call, "cut");
            failCallsAfterNext(*hotel, "listBySyslistMeta"); // the query before the request succeeds
            const auto firstFault = request("birthday");
            QVERIFY2(firstFault && PendingRequest::isPendingFault(*firstFault), call);
            for (auto &pending : PendingRequest::find(*firstFault)) {
                pending.foundAt = QDateTime::currentDateTime().addSecs(-secondsLater);
                pending.save();
            }
            const auto secondFault = request("");
            QVERIFY2(secondFault && PendingRequest::isAlreadyProcessedFault(*secondFault), call);
            QVERIFY2(!request(""), "a deliberate repetition must be accepted");
        };
        repeatAfterLostReply("adjustPoint", addPoints, 0);
        repeatAfterLostReply("packagePointExchange", payMeal, 3600);
        QCOMPARE(hotel->database.queryValue("select count(*) from card_point where produce = 7 or apply = 21"),
                 2 * 2); // two entries for each request
    }

    // After a lost reply, the program finds the entry in a list of the server. If the list doesn't name the user, a
    // colleague may have created the entry, so the user is warned.
    void ambiguousEntryIsReported()
    {
        CouponSalesDto coupons;
        coupons.couponCode = hotel->database.queryValue("select min(code) from coupon_type").toString();
        coupons.num = "1";
        coupons.cardNo = "V80001";
        CardBalanceChangeRequest sale{
            .subject = "V80001", .description = "a coupon", .formOpenedAt = createUniqueTimestamp()};
        sale.resultingEntryQuery = {"listCouponDetailByCon", "a.sale_card_no = 'V80001'", {}};
        sale.send = [coupons](const Callback<> &done, const Callback<Fault> &failed) {
            CouponFacadeService::saveCouponSales(coupons, true, true, done, failed);
        };
        failNextCall(*hotel, "saveCouponSales", "cut");
        QVERIFY(!runAndGetFault(sale));
        QCOMPARE(requestsWithoutUser, QStringList("a coupon"));

        // The list of accounts names the user, so there is no further warning.
        failNextCall(*hotel, "addArAccount", "cut");
        QVERIFY(!runAndGetFault([](const Callback<> &done, const Callback<Fault> &failed) {
            ArAccountDto company;
            company.name = "Harbour Ltd";
            ReceivableChanges::openAccount(company, createUniqueTimestamp(), {done, [done](Num) { done(); }}, failed);
        }));
        QCOMPARE(requestsWithoutUser.size(), 1);
    }

    // The reply is lost and the query for the result fails. Then the cashier selects another card.
    void transferToOtherCardIsNotTakenForRepetition()
    {
        const auto source =
            callAndWait(CardFacadeService::findCardAccountMasterBaseByCardId, QString::number(cardBalance("id")));
        const auto targets = hotel->database.queryRows(
            "select id, card_id from card_account_master where tag = 'BASE' and id <> ?", {source->id.toId()});
        hotel->database.run("insert into card_account(accnt, pay) values (?, 100)", {source->id.toId()});
        CardBalanceChangeRequest change{
            .subject = "V80001", .description = "5.00", .formOpenedAt = createUniqueTimestamp()};
        change.resultingEntryQuery = CardEntryQuery::forAccount(*source, -5);
        const auto transferTo = [&](const QVariant &target) {
            change.formValues = {{"target", value(target, "id")}};
            change.send = [=](const Callback<> &done, const Callback<Fault> &failed) {
                CardFacadeService::transferAccount(source->cardId.toString(), source->id.toString(),
                                                   value(target, "card_id").toString(), value(target, "id").toString(),
                                                   "5.00", "", "", QDateTime(), done, failed);
            };
            return runAndGetFault(change);
        };
        failNextCall(*hotel, "transferAccount", "cut");
        failCallsAfterNext(*hotel, "listBySyslistMeta"); // the query before the request succeeds
        const auto firstFault = transferTo(targets[0]);
        QVERIFY(firstFault && PendingRequest::isPendingFault(*firstFault));
        const auto secondFault = transferTo(targets[1]);
        QVERIFY2(secondFault && secondFault->kind == Fault::Business,
                 "the earlier transfer must be reported, because its target was different");
        QVERIFY(!transferTo(targets[1]));
        QCOMPARE(hotel->database.queryValue("select group_concat(accnt) from card_account where pay = 5"),
                 value(targets[0], "id").toString() + ',' + value(targets[1], "id").toString());

        // The transfer is reversed on one of the cards, which also reverses it on the other card.
        const auto entry = hotel->database.queryValue("select max(id) from card_account where charge = 5").toString();
        callAndWait(CardFacadeService::strikeAccount, source->cardId.toString(), source->id.toString(), "", entry, "",
                    "");
        QCOMPARE(lastServerError, QString());
        QCOMPARE(hotel->database.queryValue(
                     "select total(pay) || ' ' || total(charge) from card_account where abs(pay) = 5 or "
                     "abs(charge) = 5"),
                 "5.0 5.0");
    }

    void failedBalanceCheckShowsNoError()
    {
        CardInfoDto card;
        card.cardBase.id = cardBalance("id");
        card.cardLevel.limitBalance = "1000000";
        QString minimum;
        const Callback<QString> belowMinimum{this, [&](const QString &limit) { minimum = limit; }};
        MemberCardRules::checkMinimumBalance(card, belowMinimum);
        QTRY_COMPARE(minimum, QString("1000000"));

        failNextCall(*hotel, "findCardAccountMasterByCardId"); // the second request, which is sent after a reply
        QSignalSpy failures(Service::dispatcher(), &Service::remoteCallFailed);
        MemberCardRules::checkMinimumBalance(card, belowMinimum);
        QTRY_COMPARE(failures.size(), 1);
        const bool isErrorShown = failures[0][1].toBool();
        QVERIFY(!isErrorShown);
    }

    // The server failed and doesn't know the payment, but the guest may still confirm it on the phone.
    void failedPhonePaymentStaysPending()
    {
        PendingRequest::maxTransitTimeAfterDisconnect = std::chrono::seconds(0);
        failNextCall(*hotel, "saveScanAccountForCard");
        const auto card = QString::number(cardBalance("id"));
        CardBalanceChangeRequest change{.subject = card,
                                        .description = "50.00",
                                        .formOpenedAt = QDateTime::currentDateTime(),
                                        .isPhonePayment = true};
        change.resultingEntryQuery = {"listScanPayForCard", " ca.card_id = " + card, {{"pay", 50}}};
        change.send = [&](const Callback<> &done, const Callback<Fault> &failed) {
            CardFacadeService::saveScanAccountForCard({}, "ALIPAY", "28", "", "", card, "50.00",
                                                      {this, [done](const QString &) { done(); }}, failed);
        };
        QString outcome;
        change({this, [&] { outcome = "paid"; }}, {this, [&](const Fault &) { outcome = "failed"; }});
        QTRY_COMPARE(outcome, QString("failed"));
        CardBalanceChangeRequest::resolveEarlierPhonePayment(card,
                                                             {{this, [&] { outcome = "nothing pending"; }},
                                                              {this, [&] { outcome = "arrived"; }},
                                                              {this, [&](const Fault &) { outcome = "pending"; }}});
        QTRY_VERIFY(outcome != "failed");
        QCOMPARE(outcome, QString("pending"));
    }
};

QTEST_GUILESS_MAIN(MemberCardsTest)
#include "member_cards.moc"
