#include "app/unanswered_requests.h"

#include "app/window/notice_bar.h"
#include "app/window/tray.h"
#include "hotel/calls/pending_task.h"
#include "hotel/calls/send_once.h"
#include "hotel/cashier/deposits.h"
#include "hotel/folio/folio_changes.h"
#include "hotel/folio/folio_request.h"
#include "hotel/folio/folio_service.h"
#include "hotel/shared/event_types.h"
#include "hotel/stay/stay_desk.h"
#include "peers/hotel_fixture.h"
#include "ui/panels/fault_message.h"

#include <QPushButton>
#include <QTemporaryDir>

// The reply to a payment is lost, and its form is closed. The payment must be posted exactly once.
class UnansweredRequestsTest : public QObject
{
    Q_OBJECT

    QTemporaryDir folder;
    std::unique_ptr<PracticeHotel> hotel;
    Num guest;
    QVariant lastLineBefore; // the last folio line before the tests

    // Returns the fault, or nothing if it succeeded.
    std::optional<Fault> postInNewForm(const char *code, double amount, const QString &article = {},
                                       const QList<Num> &settled = {}, const QDateTime &begun = newTimestamp(),
                                       const QString &phoneCode = {})
    {
        Account line;
        line.accnt = guest;
        line.taCode = code;
        line.arrangeCode = *code == '9' ? "98" : "20";
        (*code == '9' ? line.pay : line.charge) = amount;
        line.articleCode = article;
        line.genDate = begun;
        // Shared, because the reply may come from a later resend.
        const auto failure = std::make_shared<std::optional<Fault>>();
        const auto isDone = std::make_shared<bool>();
        Deposits::post(line, {this, [=](Num) { *isDone = true; }},
                       {this,
                        [=](const Fault &fault) {
                            *failure = fault;
                            *isDone = true;
                        }},
                       phoneCode, settled);
        return QTest::qWaitFor([&] { return *isDone; }, 20000) ? *failure : Fault::businessFault("no answer");
    }
    int bookedCount(double amount) const
    {
        return hotel->store
            .cell("select count(*) from account where accnt = ? and pay + charge = ?", {guest.toDouble(), amount})
            .toInt();
    }
    // The server has the payment a moment before the client marks it as done.
    bool isPaymentDone() const
    {
        return PendingRequest::find("payment " + guest.toString()).value_or(PendingRequest()).isDone;
    }

private Q_SLOTS:
    void initTestCase()
    {
        hotel = startHotelAndLogIn(folder.path());
        QVERIFY(hotel);
        // Cash gets a second code for another stage of the stay.
        hotel->store.run("update code_transaction set code_tag = '2000' where code = '9310'");
        QVERIFY(fetchCodes());
        PendingTask::retryDelay = std::chrono::milliseconds(50);
        PendingRequest::maxDeliveryTime = std::chrono::seconds(0);
        guest = hotel->store.cell("select id from master_base where rmno = '205' and sta = 'I'").toDouble();
        lastLineBefore = hotel->store.cell("select max(id) from account");
    }

    // Each payment must have its own voucher number.
    void cleanup()
    {
        QCOMPARE(hotel->store
                     .cell("select group_concat(pay) from account a where id > ?1 and pay <> 0 and split_flag <> 'T' "
                           "and (ta_no = '' or exists (select 1 from account where ta_no = a.ta_no and id <> a.id))",
                           {lastLineBefore})
                     .toString(),
                 "");
    }

    void repeatedPostingAsksForCount()
    {
        for (const int times : {1, 2})
            for (const char *code : {"9000", "2020"}) {
                const double amount = 550 + times;
                simulateFailure(*hotel, "saveAccount", "lost");
                QVERIFY(postInNewForm(code, amount));
                const auto again = postInNewForm(code, amount);
                QVERIFY(again);
                const auto ways = MivoUtil::recoveryActions(*again);
                QCOMPARE(ways.size(), 2);
                QVERIFY2(ways[0].first.endsWith(times == 1 ? " 551.00" : " 552.00") && ways[1].first.contains("2 × "),
                         qPrintable(ways[0].first));
                const int before = bookedCount(amount);
                ways[times - 1].second();
                QTRY_COMPARE(bookedCount(amount), before + times);
                QTRY_VERIFY(isPaymentDone());
            }
    }

    void undeliveredPostingIsReported()
    {
        simulateFailure(*hotel, "saveAccount", "cut");
        simulateFailure(*hotel, "listAccountByAccnt", "fail");
        QVERIFY(postInNewForm("2020", 66));
        const auto earlier = postInNewForm("2020", 67);
        QVERIFY2(earlier && PendingRequest::isAlreadySent(*earlier) &&
                     !PendingRequest::isDuplicateAlreadySent(*earlier),
                 "the earlier posting arrived, but this one is still to be sent");
        QVERIFY(!postInNewForm("2020", 67));

        UnansweredRequests::start();
        NoticeBar bar;
        // The posting arrived, but the first check for it failed. Another code or article means another charge.
        for (const auto &[code, article, times] : {std::tuple("2010", "", 2), {"2020", "COLA", 4}}) {
            simulateFailure(*hotel, "saveAccount", "cut");
            simulateFailure(*hotel, "listAccountByAccnt", "fail");
            const auto begun = newTimestamp();
            const auto lostReply = postInNewForm("2020", 58, "WATER", {}, begun);
            QVERIFY(lostReply);
            QTRY_VERIFY(PendingRequest::find(*lostReply).value(0).isFoundOnServer());
            QVERIFY(bar.isHidden());
            QVERIFY2(!postInNewForm(code, 58, article), code);
            QCOMPARE(bookedCount(58), times);
            // The posting must not be charged twice when the user repeats it.
            const bool isSameForm = times == 2;
            const auto again = postInNewForm("2020", 58, "WATER", {}, isSameForm ? begun : newTimestamp());
            QVERIFY(isSameForm ? !again : again && PendingRequest::isDuplicateAlreadySent(*again));
            QCOMPARE(bookedCount(58), times);
        }
        // Two postings arrived without a reply. Both are recognized as duplicates.
        for (const int amount : {61, 62}) {
            simulateFailure(*hotel, "saveAccount", "cut");
            simulateFailure(*hotel, "listAccountByAccnt", "fail");
            const auto lostReply = postInNewForm("2020", amount);
            QVERIFY(lostReply);
            QTRY_VERIFY(PendingRequest::find(*lostReply).value(0).isFoundOnServer());
        }
        QVERIFY(!postInNewForm("2020", 63));
        for (const int amount : {61, 62}) {
            const auto again = postInNewForm("2020", amount);
            QVERIFY(again && PendingRequest::isDuplicateAlreadySent(*again));
            QCOMPARE(bookedCount(amount), 1);
        }

        simulateFailure(*hotel, "saveAccount", "lost");
        QVERIFY(postInNewForm("9000", 112));
        QTRY_VERIFY(!bar.isHidden());
        const auto texts = bar.findChildren<QLabel *>();
        QVERIFY(std::ranges::any_of(texts, [](const QLabel *label) { return label->text().startsWith("205 "); }));
        QTest::qWait(500); // a new notice ignores clicks at first
        // The server refuses the first resend, as the books are closed.
        simulateFailure(*hotel, "saveAccount", "refuse");
        bar.findChild<QPushButton *>()->click();
        QVERIFY(bar.isHidden());
        QTRY_VERIFY(!bar.isHidden());
        QCOMPARE(bookedCount(112), 0);
        QTest::qWait(500);
        bool isFolioReloaded = false;
        EventLocator::listen(EventTypes::DATAGRID_REFRESH, &bar, [&](const QList<Num> &) { isFolioReloaded = true; });
        bar.findChild<QPushButton *>()->click();
        QTRY_COMPARE(bookedCount(112), 1);
        QTRY_VERIFY(bar.isHidden());
        QTRY_VERIFY2(isFolioReloaded, "the folio on the screen must reload");
        QTRY_VERIFY(isPaymentDone());
        // The same user within ten minutes means the same payment. Another user, or a later time, means a new one.
        auto arrived = *PendingRequest::find("payment " + guest.toString());
        const auto user = arrived.user;
        int times = 1;
        for (const auto &[otherUser, minutes, isSame] :
             {std::tuple(user, 0, true), {user, 9, true}, {user, 11, false}, {QStringLiteral("ANN"), 0, false}}) {
            arrived.user = otherUser;
            arrived.foundAt = QDateTime::currentDateTime().addSecs(-60 * minutes);
            arrived.save();
            const auto fault = postInNewForm("9000", 112);
            QVERIFY(fault && PendingRequest::isAlreadySent(*fault));
            QCOMPARE(PendingRequest::isDuplicateAlreadySent(*fault), isSame);
            QCOMPARE(fault->faultString.contains("(ANN)"), otherUser != user);
            QCOMPARE(bookedCount(112), times);
            QVERIFY(!postInNewForm("9000", 112));
            QCOMPARE(bookedCount(112), ++times);
        }
        // A deposit isn't counted as payment of the lines that are settled next.
        arrived.user = user;
        arrived.foundAt = QDateTime::currentDateTime();
        arrived.save();
        QVERIFY(!postInNewForm("9000", 112, {}, {lastLineBefore.toDouble()}));
        QCOMPARE(bookedCount(112), ++times);
        // A reversed payment can be taken again without a question.
        Account line;
        line.accnt = guest;
        line.genDate = arrived.begun;
        for (const bool isFound : {true, false}) {
            arrived.isDone = isFound;
            arrived.foundAt = isFound ? QDateTime::currentDateTime() : QDateTime();
            arrived.save();
            bool isReversed = false;
            FolioChanges::changeLines({line}, "Cash", newTimestamp(),
                                      [](const Callback<> &done, const Callback<Fault> &) { done(); },
                                      {this, [&] { isReversed = true; }}, {});
            QTRY_VERIFY(isReversed);
            QVERIFY(!postInNewForm("9000", 112));
            QCOMPARE(bookedCount(112), ++times);
        }
    }

    // The user has left the form of a reservation whose request was lost.
    void resentReservationLeavesTray()
    {
        UnansweredRequests::start();
        NoticeBar bar;
        auto &tray = TrayManager::getInstance();
        const auto stay = makeReservation("Rolf Late", 1);
        tray.addTray({.id = stay.serialVersionUID, .data = QVariant::fromValue(stay), .isSaved = false});
        simulateFailure(*hotel, "saveReserve", "lost");
        StayDesk::save(stay, {}, {}, {this, [](const Fault &) {}});
        QTRY_VERIFY(!bar.isHidden());
        QTest::qWait(500); // a new notice ignores clicks at first
        bar.findChild<QPushButton *>()->click();
        QTRY_VERIFY(!tray.hasUnsaved());
        QCOMPARE(hotel->store.cell("select count(*) from master_guest where name = 'Rolf Late'"), 1);
    }

    // If the same lines are settled again, only the rest has to be paid.
    void lostPaymentIsDeductedFromItsLines()
    {
        const Num minibar = 7, beer = 8;
        const auto acceptedPayments = [&](const QList<Num> &selectedLines) {
            return Deposits::recoverLostPayments(selectedLines,
                                                 hotel->store.find<Account>("accnt = ?", {guest.toDouble()}));
        };
        const auto lineOf = [&](double amount) {
            return Num(hotel->store.cell("select id from account where pay = ?", {amount}).toDouble());
        };
        simulateFailure(*hotel, "saveAccount", "cut");
        simulateFailure(*hotel, "listAccountByAccnt", "fail");
        QVERIFY(postInNewForm("9000", 35, {}, {minibar}));
        QCOMPARE(acceptedPayments({beer}), {});
        const auto paid = acceptedPayments({beer, minibar});
        QCOMPARE(paid, {lineOf(35)});
        QCOMPARE(acceptedPayments(QList{minibar} + paid), {});
        QVERIFY(!postInNewForm("9000", 35, {}, {beer}));
        QVERIFY(!postInNewForm("9000", 36, {}, QList{minibar} + paid));
        const auto again = postInNewForm("9000", 35, {}, QList{minibar} + paid);
        QVERIFY(again && PendingRequest::isDuplicateAlreadySent(*again));
        QCOMPARE(bookedCount(35), 2);

        // The earlier payment never arrived, so it is sent before the next one.
        simulateFailure(*hotel, "saveAccount", "lost");
        QVERIFY(postInNewForm("9000", 37, {}, {minibar}));
        const auto first = postInNewForm("9000", 38, {}, {minibar});
        QVERIFY(first && first->resendEarlierAndRetry);
        first->resendEarlierAndRetry();
        QTRY_COMPARE(bookedCount(38), 1);
        QTRY_VERIFY(isPaymentDone());
        QCOMPARE(acceptedPayments({minibar}), QList{lineOf(37)} + paid);

        // A lost payment also counts if the user learned of it otherwise, or resent it from the notice bar.
        const Num water = 9, juice = 10;
        simulateFailure(*hotel, "saveAccount", "cut");
        simulateFailure(*hotel, "listAccountByAccnt", "fail");
        QVERIFY(postInNewForm("9000", 39, {}, {water}));
        const auto fault = postInNewForm("9000", 40);
        QVERIFY(fault && PendingRequest::isAlreadySent(*fault));
        QCOMPARE(acceptedPayments({water}), {lineOf(39)});
        simulateFailure(*hotel, "saveAccount", "lost");
        const auto lost = postInNewForm("9000", 41, {}, {juice});
        QVERIFY(lost);
        const auto sent = PendingRequest::find(*lost).value(0);
        bool isSent = false;
        const auto markSent = [&] {
            sent.markDoneWithoutReply();
            isSent = true;
        };
        RequestKind::find(sent)->resend(sent, {this, markSent}, {});
        QTRY_VERIFY(isSent);
        QCOMPARE(acceptedPayments({juice}), {lineOf(41)});
    }

    // Meanwhile the guest may have checked in, or a colleague may have split or reversed the payment.
    void repeatedPostingMatchesDeliveredOne()
    {
        UnansweredRequests::start();
        const auto reverse = [&](double amount) {
            hotel->store.run("update account set act_flag = 'CO' where pay = ?", {amount});
        };
        const auto split = [&](double amount) {
            FolioRequest request;
            request.line = hotel->store.find<Account>("pay = ?", {amount}).value(0);
            request.splitAmount = 100;
            AccountSubFacadeService::splitAccount(request.toDto(), {}, {});
            QTRY_COMPARE(bookedCount(amount), 0);
        };
        double amount = 300;
        for (const auto &[code, next, change, isStillPosted] :
             {std::tuple("9000", "9310", std::function<void(double)>(), true),
              {"9000", "9000", split, true},
              {"9000", "9000", reverse, false},
              {"9200", "9200", reverse, false}})
            for (const auto &[wasSentAgain, isSameForm] : {std::pair(false, false), {true, false}, {false, true}}) {
                const bool isOnPhone = QLatin1String(code) == u"9200";
                const QString phoneCode = isOnPhone ? "280000000000000001" : "";
                simulateFailure(*hotel, isOnPhone ? "scanAndCharge" : "saveAccount", "cut");
                simulateFailure(*hotel, isOnPhone ? "getLastScan" : "listAccountByAccnt", "fail");
                const auto begun = newTimestamp();
                const auto lostReply = postInNewForm(code, ++amount, {}, {}, begun, phoneCode);
                QVERIFY(lostReply);
                QTRY_VERIFY(PendingRequest::find(*lostReply).value(0).isFoundOnServer());
                if (wasSentAgain) // resent from the notice bar
                    PendingRequest::find(*lostReply).value(0).markDoneWithoutReply();
                if (change)
                    change(amount);
                const auto paid = [&] {
                    return hotel->store.cell("select total(pay) from account where accnt = ?", {guest.toDouble()})
                        .toDouble();
                };
                const auto sum = paid();
                const auto fault = postInNewForm(next, amount, {}, {}, isSameForm ? begun : newTimestamp(), phoneCode);
                QCOMPARE(fault && PendingRequest::isDuplicateAlreadySent(*fault), isStillPosted && !isSameForm);
                QCOMPARE(paid(), isStillPosted ? sum : sum + amount);
            }
    }
};

QTEST_MAIN(UnansweredRequestsTest)
#include "unanswered_requests.moc"
