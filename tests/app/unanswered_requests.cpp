#include "app/unanswered_requests.h"

#include "app/window/notice_bar.h"
#include "app/window/tray.h"
#include "hotel/calls/pending_task.h"
#include "hotel/calls/send_once.h"
#include "hotel/cashier/deposits.h"
#include "hotel/folio/folio_changes.h"
#include "hotel/folio/folio_operation_parameters.h"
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

    QTemporaryDir temporaryFolder;
    std::unique_ptr<PracticeHotel> hotel;
    Num stayId;
    QVariant lastFolioLineBeforeTest;
    static constexpr const char *cashDuringStay = "9310", *roomServiceCharge = "2010";

    // Posts a payment or a charge, as from a newly opened form. Returns the fault if that fails.
    std::optional<Fault> postLineFromNewForm(const char *paymentOrChargeCode, double amount,
                                             const QString &article = {}, const QList<Num> &settledLines = {},
                                             const QDateTime &formOpenedAt = createUniqueTimestamp(),
                                             const QString &phoneCode = {})
    {
        const bool isPayment = *paymentOrChargeCode == '9'; // the codes of charges begin with other digits
        Account line;
        line.accnt = stayId;
        line.taCode = paymentOrChargeCode;
        line.arrangeCode = isPayment ? ArrangeCode::Payment : ArrangeCode::FoodAndBeverage;
        (isPayment ? line.pay : line.charge) = amount;
        line.articleCode = article;
        line.genDate = formOpenedAt;
        // Shared with the callbacks, which may run after this function has returned: a request that got no reply can be
        // sent again later.
        const auto failure = std::make_shared<std::optional<Fault>>();
        const auto isDone = std::make_shared<bool>();
        Deposits::postPaymentOrCharge(line, {this, [=](Num) { *isDone = true; }},
                                      {this,
                                       [=](const Fault &fault) {
                                           *failure = fault;
                                           *isDone = true;
                                       }},
                                      phoneCode, settledLines);
        return QTest::qWaitFor([&] { return *isDone; }, 20000) ? *failure
                                                               : Fault::createLocalBusinessFault("no answer");
    }
    int postedLineCount(double amount) const
    {
        return hotel->database
            .queryValue("select count(*) from account where accnt = ? and pay + charge = ?",
                        {stayId.toDouble(), amount})
            .toInt();
    }
    // Whether the client has marked the payment as done. This happens a moment after the server has stored it.
    bool isPaymentMarkedDone() const
    {
        return PendingRequest::find("payment " + stayId.toString()).value_or(PendingRequest()).isDone;
    }

private Q_SLOTS:
    void initTestCase()
    {
        hotel = startHotelAndLogIn(temporaryFolder.path());
        QVERIFY(hotel);
        // Gives payments in cash another code during the stay than before the arrival.
        hotel->database.run("update code_transaction set code_tag = '2000' where code = ?", {cashDuringStay});
        QVERIFY(fetchCodeTables());
        PendingTask::retryDelay = std::chrono::milliseconds(50);
        PendingRequest::maxTransitTimeAfterDisconnect = std::chrono::seconds(0);
        stayId = hotel->database.queryValue("select id from master_base where rmno = '205' and sta = 'I'").toDouble();
        lastFolioLineBeforeTest = hotel->database.queryValue("select max(id) from account");
    }

    // Each payment must have its own voucher number.
    void cleanup()
    {
        QCOMPARE(
            hotel->database
                .queryValue("select group_concat(pay) from account a where id > ?1 and pay <> 0 and split_flag <> 'T' "
                            "and (ta_no = '' or exists (select 1 from account where ta_no = a.ta_no and id <> a.id))",
                            {lastFolioLineBeforeTest})
                .toString(),
            "");
    }

    void repeatedPostingAsksWhetherToPostTwice()
    {
        for (const int expectedPostings : {1, 2})
            for (const char *code : {TransactionCode::Cash, TransactionCode::Minibar}) {
                const double amount = 550 + expectedPostings;
                failNextCall(*hotel, "saveAccount", "lost");
                QVERIFY(postLineFromNewForm(code, amount));
                const auto repetitionFault = postLineFromNewForm(code, amount);
                QVERIFY(repetitionFault);
                const auto recoveryActions = MivoUtil::recoveryActions(*repetitionFault);
                QCOMPARE(recoveryActions.size(), 2);
                QVERIFY2(recoveryActions[0].caption.endsWith(expectedPostings == 1 ? " 551.00" : " 552.00") &&
                             recoveryActions[1].caption.contains("2 × "),
                         qPrintable(recoveryActions[0].caption));
                const int countBefore = postedLineCount(amount);
                recoveryActions[expectedPostings - 1].run();
                QTRY_COMPARE(postedLineCount(amount), countBefore + expectedPostings);
                QTRY_VERIFY(isPaymentMarkedDone());
            }
    }

    void onlyRepeatedPostingCountsAsDuplicate()
    {
        failNextCall(*hotel, "saveAccount", "cut");
        failNextCall(*hotel, "listAccountByAccnt", "fail");
        QVERIFY(postLineFromNewForm(TransactionCode::Minibar, 66));
        const auto faultOfNextPosting = postLineFromNewForm(TransactionCode::Minibar, 67);
        QVERIFY2(faultOfNextPosting && PendingRequest::isAlreadyProcessedFault(*faultOfNextPosting) &&
                     !PendingRequest::isDuplicateOfProcessedRequest(*faultOfNextPosting),
                 "the earlier posting arrived, but this one is still to be sent");
        QVERIFY(!postLineFromNewForm(TransactionCode::Minibar, 67));

        UnansweredRequests::start();
        NoticeBar bar;
        // The reply to a posting is lost. If the user then posts the same amount with another code or article, that is
        // a new charge.
        for (const auto &[code, article, isRepeatedInSameForm, expectedPostings] :
             {std::tuple(roomServiceCharge, "", true, 2), {TransactionCode::Minibar, "COLA", false, 4}}) {
            failNextCall(*hotel, "saveAccount", "cut");
            failNextCall(*hotel, "listAccountByAccnt", "fail");
            const auto formOpenedAt = createUniqueTimestamp();
            const auto lostReplyFault = postLineFromNewForm(TransactionCode::Minibar, 58, "WATER", {}, formOpenedAt);
            QVERIFY(lostReplyFault);
            QTRY_VERIFY(PendingRequest::find(*lostReplyFault).value(0).wasFoundOnServer());
            QVERIFY(bar.isHidden());
            QVERIFY2(!postLineFromNewForm(code, 58, article), code);
            QCOMPARE(postedLineCount(58), expectedPostings);
            // The user repeats the posting whose reply was lost. It must not be charged twice.
            const auto repetitionFault =
                postLineFromNewForm(TransactionCode::Minibar, 58, "WATER", {},
                                    isRepeatedInSameForm ? formOpenedAt : createUniqueTimestamp());
            QVERIFY(isRepeatedInSameForm
                        ? !repetitionFault
                        : repetitionFault && PendingRequest::isDuplicateOfProcessedRequest(*repetitionFault));
            QCOMPARE(postedLineCount(58), expectedPostings);
        }
        // The replies to two postings are lost. If the user repeats the postings, both are recognized as duplicates.
        for (const int amount : {61, 62}) {
            failNextCall(*hotel, "saveAccount", "cut");
            failNextCall(*hotel, "listAccountByAccnt", "fail");
            const auto lostReplyFault = postLineFromNewForm(TransactionCode::Minibar, amount);
            QVERIFY(lostReplyFault);
            QTRY_VERIFY(PendingRequest::find(*lostReplyFault).value(0).wasFoundOnServer());
        }
        QVERIFY(!postLineFromNewForm(TransactionCode::Minibar, 63));
        for (const int amount : {61, 62}) {
            const auto repetitionFault = postLineFromNewForm(TransactionCode::Minibar, amount);
            QVERIFY(repetitionFault && PendingRequest::isDuplicateOfProcessedRequest(*repetitionFault));
            QCOMPARE(postedLineCount(amount), 1);
        }

        failNextCall(*hotel, "saveAccount", "lost");
        QVERIFY(postLineFromNewForm(TransactionCode::Cash, 112));
        QTRY_VERIFY(!bar.isHidden());
        const auto noticeLabels = bar.findChildren<QLabel *>();
        QVERIFY(
            std::ranges::any_of(noticeLabels, [](const QLabel *label) { return label->text().startsWith("205 "); }));
        QTest::qWait(500); // a new notice ignores clicks at first
        // When the payment is sent again, the server refuses it, because the books are closed. The notice reappears.
        failNextCall(*hotel, "saveAccount", "refuse");
        bar.findChild<QPushButton *>()->click();
        QVERIFY(bar.isHidden());
        QTRY_VERIFY(!bar.isHidden());
        QCOMPARE(postedLineCount(112), 0);
        QTest::qWait(500);
        bool isFolioReloaded = false;
        EventLocator::listen(EventTypes::DATAGRID_REFRESH, &bar, [&](const QList<Num> &) { isFolioReloaded = true; });
        bar.findChild<QPushButton *>()->click();
        QTRY_COMPARE(postedLineCount(112), 1);
        QTRY_VERIFY(bar.isHidden());
        QTRY_VERIFY2(isFolioReloaded, "the folio on the screen must reload");
        QTRY_VERIFY(isPaymentMarkedDone());
        // The payment is repeated. It counts as a duplicate if the same user repeats it within ten minutes, otherwise
        // as a new payment.
        auto arrivedPayment = *PendingRequest::find("payment " + stayId.toString());
        const auto user = arrivedPayment.user;
        int expectedPostings = 1;
        for (const auto &[otherUser, minutes, isDuplicate] :
             {std::tuple(user, 0, true), {user, 9, true}, {user, 11, false}, {QStringLiteral("ANN"), 0, false}}) {
            arrivedPayment.user = otherUser;
            arrivedPayment.foundAt = QDateTime::currentDateTime().addSecs(-60 * minutes);
            arrivedPayment.save();
            const auto fault = postLineFromNewForm(TransactionCode::Cash, 112);
            QVERIFY(fault && PendingRequest::isAlreadyProcessedFault(*fault));
            QCOMPARE(PendingRequest::isDuplicateOfProcessedRequest(*fault), isDuplicate);
            QCOMPARE(fault->faultString.contains("(ANN)"), otherUser != user);
            QCOMPARE(postedLineCount(112), expectedPostings);
            QVERIFY(!postLineFromNewForm(TransactionCode::Cash, 112));
            QCOMPARE(postedLineCount(112), ++expectedPostings);
        }
        // The lost payment was a deposit. Then a folio line is paid with the same amount, which is a new payment.
        arrivedPayment.user = user;
        arrivedPayment.foundAt = QDateTime::currentDateTime();
        arrivedPayment.save();
        QVERIFY(!postLineFromNewForm(TransactionCode::Cash, 112, {}, {lastFolioLineBeforeTest.toDouble()}));
        QCOMPARE(postedLineCount(112), ++expectedPostings);
        // The lost payment was reversed meanwhile. The same amount can be paid again without a question.
        Account line;
        line.accnt = stayId;
        line.genDate = arrivedPayment.begun;
        for (const bool isFound : {true, false}) {
            arrivedPayment.isDone = isFound;
            arrivedPayment.foundAt = isFound ? QDateTime::currentDateTime() : QDateTime();
            arrivedPayment.save();
            bool isReversed = false;
            FolioChanges::sendLineChangeRequest({line}, "Cash", createUniqueTimestamp(),
                                                [](const Callback<> &done, const Callback<Fault> &) { done(); },
                                                {this, [&] { isReversed = true; }}, {});
            QTRY_VERIFY(isReversed);
            QVERIFY(!postLineFromNewForm(TransactionCode::Cash, 112));
            QCOMPARE(postedLineCount(112), ++expectedPostings);
        }
    }

    // A reservation was lost on the way to the server, and its form is kept in the tray, the list of unfinished work.
    // When the reservation is sent again, the form must disappear from the tray.
    void resentReservationLeavesTray()
    {
        UnansweredRequests::start();
        NoticeBar bar;
        auto &tray = TrayManager::getInstance();
        const auto stay = createReservationRecord("Rolf Late", 1);
        tray.addTray({.id = stay.localId(), .data = QVariant::fromValue(stay), .isSaved = false});
        failNextCall(*hotel, "saveReserve", "lost");
        StayDesk::checkInOrSaveStay(stay, {}, {}, {this, [](const Fault &) {}});
        QTRY_VERIFY(!bar.isHidden());
        QTest::qWait(500); // a new notice ignores clicks at first
        bar.findChild<QPushButton *>()->click();
        QTRY_VERIFY(!tray.hasUnsavedItems());

        // The form is still open, and the user saves it again. Nothing is sent, but the saved reservation is found.
        std::optional<Fault> fault;
        StayDesk::checkInOrSaveStay(stay, {}, {}, {this, [&](const Fault &error) { fault = error; }});
        QTRY_VERIFY(fault);
        QVERIFY(PendingRequest::isAlreadyProcessedFault(*fault));
        std::optional<FMasterDto> saved;
        StayDesk::fetchSavedVersion(stay, {this, [&](const std::optional<FMasterDto> &found) { saved = found; }});
        QTRY_VERIFY(saved);
        QCOMPARE(hotel->database.queryValue("select count(*) from master_guest where name = 'Rolf Late'"), 1);
    }

    // The reply to a payment for some folio lines was lost. If the user pays the same lines again, the lost payment is
    // deducted.
    void lostPaymentIsDeductedFromItsLines()
    {
        const Num minibar = 7, beer = 8;
        const auto acceptedPayments = [&](const QList<Num> &selectedLines) {
            return Deposits::recoverLinesOfLostPayments(
                selectedLines, hotel->database.find<Account>("accnt = ?", {stayId.toDouble()}));
        };
        const auto paymentLine = [&](double amount) {
            return Num(hotel->database.queryValue("select id from account where pay = ?", {amount}).toDouble());
        };
        failNextCall(*hotel, "saveAccount", "cut");
        failNextCall(*hotel, "listAccountByAccnt", "fail");
        QVERIFY(postLineFromNewForm(TransactionCode::Cash, 35, {}, {minibar}));
        QCOMPARE(acceptedPayments({beer}), {});
        const auto lostPaymentLines = acceptedPayments({beer, minibar});
        QCOMPARE(lostPaymentLines, {paymentLine(35)});
        QCOMPARE(acceptedPayments(QList{minibar} + lostPaymentLines), {});
        QVERIFY(!postLineFromNewForm(TransactionCode::Cash, 35, {}, {beer}));
        QVERIFY(!postLineFromNewForm(TransactionCode::Cash, 36, {}, QList{minibar} + lostPaymentLines));
        const auto repetitionFault =
            postLineFromNewForm(TransactionCode::Cash, 35, {}, QList{minibar} + lostPaymentLines);
        QVERIFY(repetitionFault && PendingRequest::isDuplicateOfProcessedRequest(*repetitionFault));
        QCOMPARE(postedLineCount(35), 2);

        // The earlier payment never arrived, so it is sent before the next one.
        failNextCall(*hotel, "saveAccount", "lost");
        QVERIFY(postLineFromNewForm(TransactionCode::Cash, 37, {}, {minibar}));
        const auto nextPaymentFault = postLineFromNewForm(TransactionCode::Cash, 38, {}, {minibar});
        QVERIFY(nextPaymentFault && nextPaymentFault->resendEarlierRequestAndRetry);
        nextPaymentFault->resendEarlierRequestAndRetry();
        QTRY_COMPARE(postedLineCount(38), 1);
        QTRY_VERIFY(isPaymentMarkedDone());
        QCOMPARE(acceptedPayments({minibar}), QList{paymentLine(37)} + lostPaymentLines);

        // The lost payment is deducted in two more cases: if the program has told the user at the next posting that it
        // has arrived, and if the user has sent it again from the notice bar.
        const Num water = 9, juice = 10;
        failNextCall(*hotel, "saveAccount", "cut");
        failNextCall(*hotel, "listAccountByAccnt", "fail");
        QVERIFY(postLineFromNewForm(TransactionCode::Cash, 39, {}, {water}));
        const auto fault = postLineFromNewForm(TransactionCode::Cash, 40);
        QVERIFY(fault && PendingRequest::isAlreadyProcessedFault(*fault));
        QCOMPARE(acceptedPayments({water}), {paymentLine(39)});
        failNextCall(*hotel, "saveAccount", "lost");
        const auto lostReplyFault = postLineFromNewForm(TransactionCode::Cash, 41, {}, {juice});
        QVERIFY(lostReplyFault);
        const auto lostRequest = PendingRequest::find(*lostReplyFault).value(0);
        bool isSent = false;
        const auto markSent = [&] {
            lostRequest.markDoneWithoutReply();
            isSent = true;
        };
        LostRequestHandler::find(lostRequest)->resend(lostRequest, {this, markSent}, {});
        QTRY_VERIFY(isSent);
        QCOMPARE(acceptedPayments({juice}), {paymentLine(41)});
    }

    // The reply to a payment was lost. Before the user repeats the payment, the guest may check in, or a colleague may
    // split or reverse it.
    void repeatedPostingMatchesDeliveredOne()
    {
        UnansweredRequests::start();
        const auto reversePayment = [&](double amount) {
            hotel->database.run("update account set act_flag = 'CO' where pay = ?", {amount});
        };
        const auto splitPayment = [&](double amount) {
            FolioOperationParameters request;
            request.lineToSplit = hotel->database.find<Account>("pay = ?", {amount}).value(0);
            request.splitAmount = 100;
            AccountSubFacadeService::splitAccount(request.toAccountDto(), {}, {});
            QTRY_COMPARE(postedLineCount(amount), 0);
        };
        double amount = 300;
        for (const auto &[code, repeatedCode, changePayment, isStillPosted] :
             {std::tuple(TransactionCode::Cash, cashDuringStay, std::function<void(double)>(), true),
              {TransactionCode::Cash, TransactionCode::Cash, splitPayment, true},
              {TransactionCode::Cash, TransactionCode::Cash, reversePayment, false},
              {TransactionCode::Alipay, TransactionCode::Alipay, reversePayment, false}})
            for (const auto &[wasSentAgain, isRepeatedInSameForm] :
                 {std::pair(false, false), {true, false}, {false, true}}) {
                const bool isOnPhone = QLatin1String(code) == QLatin1String(TransactionCode::Alipay);
                const QString phoneCode = isOnPhone ? "280000000000000001" : "";
                failNextCall(*hotel, isOnPhone ? "scanAndCharge" : "saveAccount", "cut");
                failNextCall(*hotel, isOnPhone ? "getLastScan" : "listAccountByAccnt", "fail");
                const auto formOpenedAt = createUniqueTimestamp();
                const auto lostReplyFault = postLineFromNewForm(code, ++amount, {}, {}, formOpenedAt, phoneCode);
                QVERIFY(lostReplyFault);
                QTRY_VERIFY(PendingRequest::find(*lostReplyFault).value(0).wasFoundOnServer());
                if (wasSentAgain) // resent from the notice bar
                    PendingRequest::find(*lostReplyFault).value(0).markDoneWithoutReply();
                if (changePayment)
                    changePayment(amount);
                const auto totalPaid = [&] {
                    return hotel->database
                        .queryValue("select total(pay) from account where accnt = ?", {stayId.toDouble()})
                        .toDouble();
                };
                const auto totalBefore = totalPaid();
                const auto repetitionFault =
                    postLineFromNewForm(repeatedCode, amount, {}, {},
                                        isRepeatedInSameForm ? formOpenedAt : createUniqueTimestamp(), phoneCode);
                QCOMPARE(repetitionFault && PendingRequest::isDuplicateOfProcessedRequest(*repetitionFault),
                         isStillPosted && !isRepeatedInSameForm);
                QCOMPARE(totalPaid(), isStillPosted ? totalBefore : totalBefore + amount);
            }
    }
};

QTEST_MAIN(UnansweredRequestsTest)
#include "unanswered_requests.moc"
