#include "code_fixtures.h"
#include "device_fixture.h"
#include "hotel_fixture.h"
#include "other_process.h"

#include "base/text/language.h"
#include "device/device_channel.h"
#include "hotel/calls/pending_request.h"
#include "hotel/cashier/card_payments.h"
#include "hotel/cashier/card_slips.h"
#include "hotel/cashier/deposits.h"
#include "hotel/staff/session.h"
#include "local/codes/pos_util.h"
#include "local/store/database.h"
#include "local/store/sealed_store.h"
#include "local/store/storage.h"
#include "remote/http.h"
#include "remote/service.h"
#include "remote/with_timeout.h"

#include <QSignalSpy>
#include <QTemporaryDir>
#include <QTest>

using namespace TransactionCode;

class CardPaymentsTest : public QObject
{
    Q_OBJECT

    QTemporaryDir temporaryFolder;
    std::unique_ptr<PracticeHotel> hotel;
    std::unique_ptr<PracticeDevices> practiceDevices;
    Num guest;
    QString errorText;
    CardPayment lastPayment;

    Account createPaymentLine(double amount) const
    {
        Account line;
        line.accnt = guest;
        line.taCode = BankCard;
        line.arrangeCode = ArrangeCode::Payment;
        line.pay = amount;
        line.genDate = QDateTime::currentDateTime();
        return line;
    }
    // Returns the number that identifies a card payment at the terminal.
    static QString operationNumber(const Account &payment) { return payment.taRemark.section(';', 2, 2); }
    // Background tasks also use the terminal, so it may be busy for a moment.
    static bool isTerminalBusyError(const QString &text)
    {
        return text == Language::text("card_terminal_busy") ||
               text.endsWith(Language::text("taking_open").section("{0}", 1));
    }
    bool payByCard(const CardPayment &payment, const CardPaymentEntryMethod &entry = {})
    {
        std::optional<bool> isPaid;
        CardPayments::instance()->executeAndPostPayment(payment,
                                                        {this,
                                                         [&](const CardPayment &done) {
                                                             lastPayment = done;
                                                             isPaid = true;
                                                         }},
                                                        {this,
                                                         [&](const CardPaymentError &error) {
                                                             errorText = error.text;
                                                             isPaid = false;
                                                         }},
                                                        entry);
        if (!QTest::qWaitFor([&] { return isPaid.has_value(); }, 20000))
            qFatal("no reply");
        return !*isPaid && isTerminalBusyError(errorText) ? payByCard(payment, entry) : *isPaid;
    }
    // Returns the error of a pending payment, which blocks further payments for the account. Empty if there is none.
    CardPaymentError findPendingPaymentError(Num account)
    {
        std::optional<CardPaymentError> result;
        CardPayments::instance()->ensureNoPendingPayments(
            {account}, {this, [&] { result = CardPaymentError(); }},
            {this, [&](const CardPaymentError &error) { result = error; }});
        if (!QTest::qWaitFor([&] { return result.has_value(); }, 20000))
            qFatal("no reply");
        return isTerminalBusyError(result->text) ? findPendingPaymentError(account) : *result;
    }
    // `state` is one of the commands that PracticeDevices::setSimulatedState() describes.
    void setTerminalState(const QString &state) { practiceDevices->setSimulatedState(IntSocketUtil::POS301, state); }
    void delayReplies(int milliseconds)
    {
        bool done = false;
        Http::postForm(QUrl(hotel->address() + "practice/slow?ms=" + QString::number(milliseconds)), {},
                       {this, [&](const Http::Response &) { done = true; }});
        QTRY_VERIFY(done);
    }
    bool payByCard(double amount) { return payByCard(CardPayment::fromUnpostedFolioLine(createPaymentLine(amount))); }
    QString queryValue(const char *sql) { return hotel->database.queryValue(sql).toString(); }
    double paidAmount()
    {
        return hotel->database.queryValue("select pay from master_base where id = ?", {guest.toDouble()}).toDouble();
    }
    // Simulates that a colleague has changed an amount that is reserved on a card, after the program has listed it.
    void simulateHeldAmountChange(const QString &condition)
    {
        hotel->database.run("update accredit set modify_datetime = datetime(modify_datetime, '+9 seconds') where " +
                            condition);
    }
    bool hasDuplicatePaymentWarning(Money amount) const
    {
        return !CardPayments::instance()->takeDuplicatePaymentWarning(guest, amount).isEmpty();
    }
    int cardChargeCount() const { return int(practiceDevices->receivedCommands.filter("consumeLow").size()); }

private Q_SLOTS:
    void initTestCase()
    {
        setStorageFolder(temporaryFolder.path());
        DeviceChannel::commandInterval = std::chrono::milliseconds(5);
        CardPayments::retryInterval = std::chrono::milliseconds(50);
        practiceDevices = startPracticeDevices(temporaryFolder.path(), "pos_ip_301");
        QVERIFY(hotel = startHotelAndLogIn(temporaryFolder.path()));
        QVERIFY(fetchCodeTables());
    }
    void init()
    {
        guest = hotel->database.queryValue("select min(id) from master_base where sta = 'I'").toDouble();
        hotel->database.runAll("delete from account; update master_base set pay = 0");
        setTerminalState("works");
        setTerminalState("card,6222000011112222");
        practiceDevices->receivedCommands.clear();
    }

    void cleanup() { QTRY_COMPARE(CardPayments::instance()->pendingCount(), 0); }

    void aCardIsChargedAndPosted()
    {
        QVERIFY2(payByCard(388.5), qPrintable(errorText));
        QCOMPARE(paidAmount(), 388.5);
        QVERIFY(!payByCard(100.13)); // amounts ending in .13 are rejected for lack of money
        setTerminalState("fail");
        QVERIFY(!payByCard(10));
        QCOMPARE(errorText, "设备故障");
        QCOMPARE(paidAmount(), 388.5);
        QCOMPARE(CardPayments::instance()->pendingCount(), 0);
    }

    // The form is destroyed as soon as the payment has finished, before it gets the result.
    void resultIsReportedIfFormIsClosed()
    {
        auto form = std::make_unique<QObject>();
        connect(CardPayments::instance(), &CardPayments::paymentFinished, form.get(), [&] { form.reset(); });
        QSignalSpy resolved(CardPayments::instance(), &CardPayments::pendingPaymentResolved);
        CardPayments::instance()->executeAndPostPayment(CardPayment::fromUnpostedFolioLine(createPaymentLine(30)),
                                                        {form.get(), [](const CardPayment &) {}},
                                                        {form.get(), [](const CardPaymentError &) {}});
        QTRY_COMPARE_WITH_TIMEOUT(resolved.size(), 1, 20000);
        QVERIFY(resolved[0][1].toBool());
        QCOMPARE(paidAmount(), 30.);
    }

    // The card was charged before the connection was lost.
    void lostConnectionPostsPaymentOnce()
    {
        setTerminalState("lose");
        QVERIFY(!payByCard(200));
        QVERIFY(!payByCard(200));
        QCOMPARE(cardChargeCount(), 1);
        QCOMPARE(paidAmount(), 0.);
        QSignalSpy resolved(CardPayments::instance(), &CardPayments::pendingPaymentResolved);
        setTerminalState("works");
        QVERIFY(resolved.wait(20000));
        QCOMPARE(paidAmount(), 200.);
        QCOMPARE(CardPayments::instance()->pendingCount(), 0);
        QCOMPARE(cardChargeCount(), 1);
        // The next attempt to charge the same amount is reported as a possible duplicate, but only once.
        QVERIFY(!hasDuplicatePaymentWarning(100) && hasDuplicatePaymentWarning(200) &&
                !hasDuplicatePaymentWarning(200));
    }

    // The connection is lost during a payment. The next user gets one notice that its result is unknown, and another
    // one when it is completed.
    void pendingPaymentIsReportedOnceUntilFinished()
    {
        QSignalSpy unknownOutcomes(CardPayments::instance(), &CardPayments::paymentOutcomeUnknown),
            finished(CardPayments::instance(), &CardPayments::paymentFinished);
        setTerminalState("lose");
        const auto startPayment = [&] { // fails while the terminal is busy with the previous payment
            CardPayments::instance()->executeAndPostPayment(CardPayment::fromUnpostedFolioLine(createPaymentLine(25)),
                                                            {}, {});
            return CardPayments::instance()->pendingCount() == 1;
        };
        QVERIFY(QTest::qWaitFor(startPayment, 20000));
        const auto outcomeQueryCount = [this] { return practiceDevices->receivedCommands.filter("retry").size(); };
        QTRY_VERIFY_WITH_TIMEOUT(outcomeQueryCount() > 3, 20000);
        QCOMPARE(unknownOutcomes.size(), 1);
        QCOMPARE(finished.size(), 0);
        setTerminalState("works");
        QTRY_COMPARE_WITH_TIMEOUT(finished.size(), 1, 20000);
        QCOMPARE(paidAmount(), 25.);
    }

    // The connection was lost during a payment, and the terminal can't say either whether the card was charged.
    void unclearTerminalReplyKeepsPaymentPending_data()
    {
        QTest::addColumn<QString>("terminalState");
        for (const auto *terminalState : {"fail", "off", "lose", "close"})
            QTest::addRow("%s", terminalState) << terminalState;
    }
    void unclearTerminalReplyKeepsPaymentPending()
    {
        setTerminalState("lose");
        QVERIFY(!payByCard(200));
        QFETCH(QString, terminalState);
        setTerminalState(terminalState);
        QVERIFY(!payByCard(200));
        QVERIFY(
            !findPendingPaymentError(guest).unresolvedPaymentNumber.isEmpty()); // a cash payment isn't possible either
        QCOMPARE(CardPayments::instance()->pendingCount(), 1);
        const auto isPaymentPending = [this] { return CardPayments::instance()->hasPendingPayment(guest, 200); };
        QVERIFY(isPaymentPending() && !CardPayments::instance()->hasPendingPayment(guest, 100));
        setTerminalState("works");
        QTRY_COMPARE_WITH_TIMEOUT(CardPayments::instance()->pendingCount(), 0, 20000);
        QVERIFY(!isPaymentPending());
        QCOMPARE(paidAmount(), 200.);
        QCOMPARE(cardChargeCount(), 1);
        QCOMPARE(findPendingPaymentError(guest).text, QString());
    }
    // While the guest is typing the PIN, the terminal replies that it doesn't know the payment. The guest may still
    // complete it, so it stays pending.
    void unconfirmedPinKeepsPaymentPending()
    {
        setTerminalState("pin");
        QVERIFY(!payByCard(45));
        setTerminalState("works");
        QVERIFY(!findPendingPaymentError(guest).unresolvedPaymentNumber.isEmpty());
        setTerminalState("done");
        QTRY_COMPARE_WITH_TIMEOUT(paidAmount(), 45., 20000);
        QCOMPARE(cardChargeCount(), 1);
    }
    void unchargedPaymentCanBeRepeated()
    {
        setTerminalState("close"); // the terminal closes the connection before the request arrives
        QVERIFY(!payByCard(50));
        setTerminalState("works");
        // A timeout of zero simulates that the guest has left the terminal long ago.
        const auto defaultTimeout = std::exchange(IPosMisService::cardTerminalOperationTimeout, {});
        QTRY_COMPARE(CardPayments::instance()->pendingCount(), 0);
        IPosMisService::cardTerminalOperationTimeout = defaultTimeout;
        QVERIFY2(payByCard(50), qPrintable(errorText));
        QCOMPARE(paidAmount(), 50.);
    }

    // While the terminal is unreachable, the user sees on the printed slip whether the card was charged, and tells the
    // program.
    void userResolvesPaymentOfDeadTerminal()
    {
        for (const bool wasCharged : {false, true}) {
            setTerminalState("close");
            QVERIFY(!payByCard(60));
            const auto pendingPayment = findPendingPaymentError(guest).unresolvedPaymentNumber;
            QVERIFY(!pendingPayment.isEmpty());
            // The user enters the number of the pending payment for another guest's account, which is refused.
            CardPaymentEntryMethod entry{CardPaymentEntryMethod::QueryStatus, {}};
            entry.terminalDataTypedByUser.creditNo = pendingPayment;
            auto paymentOfOtherGuest = createPaymentLine(60);
            paymentOfOtherGuest.accnt = guest.toDouble() + 1;
            QVERIFY(!payByCard(CardPayment::fromUnpostedFolioLine(paymentOfOtherGuest), entry));
            QVERIFY(CardPayments::instance()->setOutcomeReportedByUser(pendingPayment, wasCharged));
            QVERIFY(!CardPayments::instance()->setOutcomeReportedByUser(pendingPayment, false));
            QTRY_COMPARE(CardPayments::instance()->pendingCount(), 0);
            QCOMPARE(paidAmount(), wasCharged ? 60. : 0.);
            QVERIFY2(!hasDuplicatePaymentWarning(-60) && !hasDuplicatePaymentWarning(60),
                     "a resolved payment must not be reported as a duplicate");
        }
    }

    // The guest of the failed payment has left meanwhile.
    void failedPaymentDoesNotBlockOthers()
    {
        const auto otherGuest = std::exchange(
            guest, Num(hotel->database.queryValue("select max(id) from master_base where sta = 'I'").toDouble()));
        failNextCall(*hotel, "saveAccount");
        QVERIFY(!payByCard(30));
        hotel->database.run("update master_base set sta = 'O' where id = ?", {guest.toDouble()});
        QSignalSpy rejectedPostings(CardPayments::instance(), &CardPayments::postingRejected);
        const auto departedGuest = std::exchange(guest, otherGuest);
        failNextCall(*hotel, "saveAccount"); // fails the first posting, which may be the retry or the new one
        payByCard(40);
        QTRY_COMPARE_WITH_TIMEOUT(paidAmount(), 40., 20000);
        QTRY_COMPARE(rejectedPostings.size(), 1);
        hotel->database.run("update master_base set sta = 'I' where id = ?", {departedGuest.toDouble()});
        QTRY_COMPARE(CardPayments::instance()->pendingCount(), 0);
        QCOMPARE(cardChargeCount(), 2);
    }

    // The program doesn't know yet whether a cash payment of the same amount was posted. Until then, the card isn't
    // charged.
    void pendingCashPaymentBlocksCardPayment()
    {
        hotel->lateFailureDelay = std::chrono::seconds(15); // long enough for the next attempt on a busy machine
        failNextCall(*hotel, "saveAccount", "late");
        auto cashPayment = createPaymentLine(90);
        cashPayment.taCode = Cash;
        bool failed = false;
        Deposits::postPaymentOrCharge(
            cashPayment, nullptr, {this, [&](const Fault &fault) { failed = PendingRequest::isPendingFault(fault); }});
        QTest::qWait(500);
        Service::cancelBlockingCalls();
        QTRY_VERIFY(failed);
        QVERIFY(!payByCard(90));
        QTRY_COMPARE_WITH_TIMEOUT(paidAmount(), 90., 20000);
        QVERIFY(!payByCard(90));
        QCOMPARE(cardChargeCount(), 0);
        QVERIFY2(payByCard(10), qPrintable(errorText)); // the user has seen the warning and continues
    }

    // Another hotel has different guests with the same ids.
    void paymentIsNotPostedInOtherHotel()
    {
        const int otherHotelId = 10;
        auto logInToHotel = [login = UserManager::instance(),
                             token = UserManager::getToken()](int hotelNumber) mutable {
            UserManager::clearUserManager();
            UserManager::setToken(token);
            login.hotel->id = hotelNumber;
            UserManager::setLoginReply(login);
        };
        CardPayments::instance()->executeAndPostPayment(CardPayment::fromUnpostedFolioLine(createPaymentLine(35)), {},
                                                        {});
        QCOMPARE(CardPayments::instance()->pendingCount(), 1);
        logInToHotel(otherHotelId);
        QTRY_COMPARE(cardChargeCount(), 1);
        QTest::qWait(300);
        QCOMPARE(CardPayments::instance()->pendingCount(), 0);
        QCOMPARE(paidAmount(), 0.);
        logInToHotel(hotelId);
        CardPayments::instance()->retryNextPendingPayment();
        QTRY_COMPARE(paidAmount(), 35.);
        QCOMPARE(cardChargeCount(), 1);

        // The next user logs in while the card is still being charged.
        QTRY_COMPARE(CardPayments::instance()->pendingCount(), 0);
        const auto startPayment = [&] { // fails while the terminal is busy with the previous payment
            CardPayments::instance()->executeAndPostPayment(CardPayment::fromUnpostedFolioLine(createPaymentLine(20)),
                                                            {}, {});
            return CardPayments::instance()->pendingCount() == 1;
        };
        QVERIFY(QTest::qWaitFor(startPayment, 60000));
        logInToHotel(hotelId);
        CardPayments::instance()->retryNextPendingPayment();
        QTRY_COMPARE_WITH_TIMEOUT(paidAmount(), 35. + 20, 20000);
        QCOMPARE(cardChargeCount(), 2);

        // The next user also logs in while a pre-authorisation is being reported to the hotel.
        QTRY_COMPARE(CardPayments::instance()->pendingCount(), 0);
        Accredit hold;
        hold.accnt = guest;
        hold.taCode = CardHold;
        hold.amount = 70;
        QVERIFY2(payByCard(CardPayment::makeHold(hold)), qPrintable(errorText));
        const auto savedHold = hotel->database.find<Accredit>("amount = 70").value(0);
        delayReplies(300);
        CardPayments::instance()->executeAndPostPayment(CardPayment::makeCapture(savedHold, createPaymentLine(45)), {},
                                                        {});
        QTRY_COMPARE(queryValue("select amount_use from accredit where amount = 70"), "45");
        logInToHotel(otherHotelId);
        QTest::qWait(1000);
        delayReplies(0);
        QCOMPARE(CardPayments::instance()->pendingCount(), 0);
        QCOMPARE(paidAmount(), 35. + 20);
        logInToHotel(hotelId);
        CardPayments::instance()->retryNextPendingPayment();
        QTRY_COMPARE(paidAmount(), 35. + 20 + 45);
        hotel->database.run("delete from accredit where amount = 70");
    }

    void refusedPostingIsRetried()
    {
        failNextCall(*hotel, "saveAccount");
        auto payment = CardPayment::fromUnpostedFolioLine(createPaymentLine(70));
        payment.settled = "7";
        QVERIFY(!payByCard(payment));
        QSignalSpy resolved(CardPayments::instance(), &CardPayments::pendingPaymentResolved);
        QVERIFY(resolved.wait(20000));
        QCOMPARE(paidAmount(), 70.);
        QCOMPARE(cardChargeCount(), 1);
        CardPayments::instance()->markPaymentAsSeen(resolved[0][0].value<CardPayment>());
        QVERIFY(!hasDuplicatePaymentWarning(70));
        // The guest has paid for line 7 of the folio. When the user settles this line later, the program finds the
        // payment.
        QCOMPARE(Deposits::recoverLinesOfLostPayments({7}, hotel->database.find<Account>("pay = 70")).size(), 1);

        // The reply to the posting is lost. The background retry finds the payment, gives it a voucher number, and
        // marks the request as done.
        failNextCall(*hotel, "saveAccount", "cut");
        failNextCall(*hotel, "listAccountByAccnt");
        QVERIFY(!payByCard(71));
        QVERIFY(resolved.wait(20000));
        QCOMPARE(paidAmount(), 70. + 71);
        QCOMPARE(queryValue("select count(distinct nullif(ta_no, '')) from account"), "2");
        QVERIFY(PendingRequest::find("payment " + guest.toString())->isDone);
    }

    // The amount is held at the check-in and captured at the check-out.
    void preauthorisationIsCaptured()
    {
        Accredit hold;
        hold.accnt = guest;
        hold.accntType = Accredit::StayAccount;
        hold.taCode = CardHold;
        hold.amount = 500;
        QVERIFY2(payByCard(CardPayment::makeHold(hold)), qPrintable(errorText));
        const auto findHold = [this] { return hotel->database.find<Accredit>("auth_no <> ''").value(0); };
        const auto savedHold = findHold();
        QCOMPARE(savedHold.amount, Money(500));
        QCOMPARE(savedHold.tag, "R");
        QCOMPARE(savedHold.cardNo, "6222000011112222");
        QCOMPARE(savedHold.expiryDate.date(), QDate(2029, 12, 1));

        practiceDevices->receivedCommands.clear();
        QVERIFY2(payByCard(CardPayment::makeCapture(savedHold, createPaymentLine(300))), qPrintable(errorText));
        QVERIFY(practiceDevices->receivedCommands.value(0).contains("Finish") && // charges the hold
                practiceDevices->receivedCommands[0].contains(savedHold.authNo));
        QCOMPARE(findHold().amountUse, Money(300));
        QCOMPARE(findHold().tag, "O");
        QCOMPARE(queryValue("select ta_code from account"), CardHold);
        QCOMPARE(paidAmount(), 300.);

        failNextCall(*hotel, "updateAccreditCloseId");
        CardPayments::instance()->linkSlipsToSettlement({guest}, 76,
                                                        {Num(99999)}); // this id is a line of another payment
        CardPayments::instance()->linkSlipsToSettlement({guest}, 77);
        QTRY_COMPARE(queryValue("select close_id from accredit where auth_no <> ''"), "77");
        const auto slip =
            "select count(*) from card_slip where close_id = 77 and sign = '" + lastPayment.st->signId + '\'';
        QTRY_COMPARE(queryValue(qPrintable(slip)), "1");
    }

    // The user can't cancel while the program waits for the hotel's reply, so a lost reply must be detected quickly.
    void lostHotelReplyIsDetectedQuickly()
    {
        const auto defaultDelay = std::exchange(connectionCheckDelay, std::chrono::milliseconds(200));
        const auto restore = qScopeGuard([=] { connectionCheckDelay = defaultDelay; });
        failNextCall(*hotel, "saveAccredit", "stall");
        Accredit hold;
        hold.accnt = guest;
        hold.accntType = Accredit::StayAccount;
        hold.taCode = CardHold;
        hold.amount = 90;
        QVERIFY2(payByCard(CardPayment::makeHold(hold)), qPrintable(errorText));
        QCOMPARE(queryValue("select count(*) from accredit where amount = 90"), "1");

        failNextCall(*hotel, "updateAccredit", "stall");
        QVERIFY(!payByCard(CardPayment::makeHoldRelease(hotel->database.find<Accredit>("amount = 90").value(0))));
        simulateHeldAmountChange("amount = 90");
        QTRY_COMPARE(CardPayments::instance()->pendingCount(), 0); // no pending payment blocks the next one
    }

    void preauthorisationIsReleased()
    {
        Accredit hold;
        hold.accnt = guest;
        hold.taCode = CardHold;
        hold.amount = 80;
        QVERIFY2(payByCard(CardPayment::makeHold(hold)), qPrintable(errorText));
        const auto savedHold = hotel->database.find<Accredit>("amount = 80").value(0);
        practiceDevices->receivedCommands.clear();
        simulateHeldAmountChange("amount = 80");
        QVERIFY(!payByCard(CardPayment::makeHoldRelease(savedHold)));
        QTRY_COMPARE(queryValue("select tag from accredit where amount = 80"), "X"); // released
        QTRY_COMPARE(CardPayments::instance()->pendingCount(), 0);
        QCOMPARE(practiceDevices->receivedCommands.filter("AuthorizationCancel|").size(), 1);
        QVERIFY(practiceDevices->receivedCommands[0].contains(savedHold.authNo));
        QCOMPARE(paidAmount(), 0.);
    }

    // The card payments of a sale aren't posted before the sale.
    void cardPaymentIsPostedWithItsSale()
    {
        auto payment = CardPayment::fromUnpostedFolioLine(createPaymentLine(20));
        payment.isSale = true;
        QVERIFY(payByCard(payment));
        const auto firstPayment = lastPayment;
        QVERIFY(payByCard(payment));
        QCOMPARE(CardPayments::instance()->pendingCount(), 2);
        CardPayments::instance()->retryNextPendingPayment();
        QCOMPARE(paidAmount(), 0.);
        CardPayments::instance()->linkPaymentsToSettlement({lastPayment}, 75);
        QCOMPARE(CardPayments::instance()->pendingCount(), 1);
        CardPayments::instance()->deleteStoredPayments({firstPayment});
    }

    // The terminal confirms a payment only after the connection has returned. If the user has begun another sale
    // meanwhile, the payment is posted without a sale.
    void latePaymentIsAddedToCurrentSale()
    {
        QList<CardPayment> latePayments;
        auto payment = CardPayment::fromUnpostedFolioLine(createPaymentLine(20));
        payment.isSale = true;
        for (const bool isSaleStillOpen : {true, false}) {
            CardPayments::instance()->prepareForNewArticleSale(
                {this, [&](const CardPayment &arrived) { latePayments += arrived; }});
            setTerminalState("lose");
            QVERIFY(!payByCard(payment));
            if (!isSaleStillOpen)
                CardPayments::instance()->prepareForNewArticleSale({});
            setTerminalState("works");
            if (isSaleStillOpen)
                QTRY_COMPARE_WITH_TIMEOUT(latePayments.size(), 1, 20000);
            else
                QTRY_COMPARE_WITH_TIMEOUT(paidAmount(), 20., 20000);
        }
        QCOMPARE(latePayments.size(), 1);
        CardPayments::instance()->deleteStoredPayments(latePayments);
        QTRY_COMPARE(CardPayments::instance()->pendingCount(), 0);
    }

    void refundRefersToOriginalPayment()
    {
        QVERIFY(payByCard(70) && payByCard(100));
        const auto folio = hotel->database.find<Account>("accnt = ? order by id", {guest.toDouble()});
        practiceDevices->receivedCommands.clear();
        QVERIFY2(payByCard(CardPayment::makeRefundFromFolio(createPaymentLine(-80), folio)), qPrintable(errorText));
        QVERIFY2(practiceDevices->receivedCommands.value(0).contains("consumeCancel") &&
                     practiceDevices->receivedCommands[0].contains("80.00|6222000011112222|") &&
                     practiceDevices->receivedCommands[0].contains('|' + operationNumber(folio.value(1)) + '|'),
                 qPrintable(practiceDevices->receivedCommands.value(0)));
        QCOMPARE(paidAmount(), 70. + 100 - 80);

        // The guest can get back 70 of the first payment and 20 of the second one. A refund above the amount of a
        // single payment is split.
        const auto firstPayment = folio.value(0), secondPayment = folio.value(1);
        for (const auto &[requestedAmount, refundedAmount, originalPayment, remainingAmount] :
             {std::tuple(60., "60.00", firstPayment, 30.),
              {30., "20.00", secondPayment, 10.},
              {10., "10.00", firstPayment, 0.}}) {
            const auto lines = hotel->database.find<Account>("accnt = ? order by id", {guest.toDouble()});
            practiceDevices->receivedCommands.clear();
            QVERIFY2(payByCard(CardPayment::makeRefundFromFolio(createPaymentLine(-requestedAmount), lines)),
                     qPrintable(errorText));
            const auto command = practiceDevices->receivedCommands.value(0);
            QVERIFY2(command.contains(QString("|%1|6222").arg(refundedAmount)) &&
                         command.contains('|' + operationNumber(originalPayment) + '|'),
                     qPrintable(command));
            QCOMPARE(paidAmount(), remainingAmount);
        }
    }

    // The guest has paid with three cards. What can be refunded to a card depends only on the payments and refunds of
    // that card.
    void refundGoesToPayingCard()
    {
        Accredit manualHold;
        manualHold.id = 1;
        manualHold.accnt = guest;
        manualHold.taCode = ForeignCard;
        manualHold.amount = 500;
        const std::pair<QString, CardPayment> payments[] = {
            {"6222000011111111", CardPayment::fromUnpostedFolioLine(createPaymentLine(90))},
            {"6222000022222222", CardPayment::fromUnpostedFolioLine(createPaymentLine(100))},
            {"6222000033333333", CardPayment::makeCapture(manualHold, createPaymentLine(300))}};
        for (const auto &[card, payment] : payments) {
            setTerminalState("card," + card);
            QVERIFY2(payByCard(payment), qPrintable(errorText));
        }
        const auto folio = [&] { return hotel->database.find<Account>("accnt = ? order by id", {guest.toDouble()}); };
        const auto capturedHold = folio().value(2);
        QCOMPARE(capturedHold.taCode, "9110");
        QVERIFY(CardPayment::isTerminalPayment(capturedHold));
        auto salePayment = capturedHold; // a charge for sold articles can have the terminal's data, too
        salePayment.arrangeCode = "20";
        QVERIFY(!CardPayment::isTerminalPayment(salePayment));
        for (const auto &[selectedLine, requestedAmount, expectedRefund] :
             {std::tuple(0, 60., "60.00|6222000011111111"),
              {0, 60., "30.00|6222000011111111"},
              {2, 80., "80.00|6222000033333333"},
              {1, 100., "100.00|6222000022222222"}}) {
            practiceDevices->receivedCommands.clear();
            QVERIFY(payByCard(CardPayment::makeRefundFromFolio(createPaymentLine(-requestedAmount), folio(),
                                                               {folio().value(selectedLine).id})));
            QVERIFY2(practiceDevices->receivedCommands.value(0).contains(expectedRefund),
                     qPrintable(practiceDevices->receivedCommands.value(0)));
        }
        QCOMPARE(paidAmount(), (90. - 60 - 30) + (100 - 100) + (300 - 80));
    }

    // If the charged amount is unknown, no other payment is possible until the user has checked the slip.
    void unreadableAmountBlocksFurtherPayments()
    {
        for (const auto &[terminalState, requestedAmount] : {std::pair("says,", 1250.), {"says,1,251.00", 1251.}}) {
            setTerminalState(terminalState);
            QVERIFY(!payByCard(requestedAmount));
            const auto pendingPayment = findPendingPaymentError(guest).unresolvedPaymentNumber;
            QVERIFY(!pendingPayment.isEmpty());
            QVERIFY(CardPayments::instance()->setOutcomeReportedByUser(pendingPayment, true));
            QTRY_COMPARE(CardPayments::instance()->pendingCount(), 0);
        }
        QCOMPARE(paidAmount(), 1250. + 1251);
        QCOMPARE(cardChargeCount(), 2);
    }

    void errorNamesPendingOperation()
    {
        Accredit hold;
        hold.accnt = guest;
        hold.taCode = CardHold;
        hold.amount = 90;
        for (const auto &[payment, kind] :
             {std::pair(CardPayment::fromUnpostedFolioLine(createPaymentLine(90)), "payment_of"),
              {CardPayment::fromUnpostedFolioLine(createPaymentLine(-90)), "refund_of"},
              {CardPayment::makeHold(hold), "hold_of"},
              {CardPayment::makeHoldRelease(hold), "release_of"}}) {
            const auto text = Language::text(kind, "90.00");
            setTerminalState("lose");
            QVERIFY(!payByCard(payment));
            QVERIFY2(errorText.contains(text), qPrintable(errorText));
            QSignalSpy resolved(CardPayments::instance(), &CardPayments::pendingPaymentResolved);
            setTerminalState("works");
            QVERIFY(resolved.wait(20000));
            QCOMPARE(resolved[0][0].value<CardPayment>().description(), text);
            QVERIFY(resolved[0][1].toBool());
        }
    }

    // The card is refunded, but the hotel's server fails to record it at the first attempt.
    void paymentIsRefundedOnce()
    {
        failNextCall(*hotel, "updateCancelAccount");
        const QVariantMap transaction{{"id", "5"},
                                      {"type", RequiredCardReversals::Payment},
                                      {"taCode", BankCard},
                                      {"money", "20.00"},
                                      {"creditNo", "700001"}};
        const auto refund = CardPayment::makeReversalOfTransaction(transaction, 78);
        QVERIFY(!payByCard(refund));
        QTRY_COMPARE(CardPayments::instance()->pendingCount(), 0);
        QCOMPARE(practiceDevices->receivedCommands.filter("consumeCancel").size(), 1);
        QCOMPARE(queryValue("select group_concat(id) from cancelled_card_payment"), "5");
        QTRY_COMPARE(queryValue("select count(sign) from card_slip where close_id = 78"),
                     "1"); // the signed slip of the refund
    }

    // The background retry skips a payment that another process or the user is handling.
    void paymentIsPostedByOneProcess()
    {
        QSignalSpy resolved(CardPayments::instance(), &CardPayments::pendingPaymentResolved);
        failNextCall(*hotel, "updateCancelAccount", "slow");
        QTimer retryTimer;
        connect(&retryTimer, &QTimer::timeout, [] { CardPayments::instance()->retryNextPendingPayment(); });
        retryTimer.start(50);
        QVERIFY(payByCard(CardPayment::makeReversalOfTransaction(
            QVariantMap{{"id", "6"}, {"type", RequiredCardReversals::Payment}, {"taCode", BankCard}})));
        QCOMPARE(resolved.size(), 0);
        retryTimer.stop();

        OtherProcess claimingProcess;
        failNextCall(*hotel, "saveAccount");
        QVERIFY(!payByCard(45));
        claimingProcess.claimPendingTasks("card payments");
        CardPayments::instance()->retryNextPendingPayment();
        QTest::qWait(200);
        QCOMPARE(paidAmount(), 0.);
        claimingProcess.terminate();
        QTRY_COMPARE(paidAmount(), 45.);
    }

    // The background retry must not mistake the reply to another posting on the same account for its own.
    void backgroundRetrySkipsActivePayment()
    {
        const auto defaultInterval = std::exchange(CardPayments::retryInterval, std::chrono::hours(1));
        failNextCall(*hotel, "saveAccount");
        QVERIFY(!payByCard(30));
        CardPayments::retryInterval = defaultInterval;
        QSignalSpy rejectedPostings(CardPayments::instance(), &CardPayments::postingRejected);
        failNextCall(*hotel, "saveAccount", "slow");
        auto charge = createPaymentLine(0);
        charge.taCode = Breakfast;
        charge.charge = 11;
        bool isPosted = false;
        Deposits::postPaymentOrCharge(charge, {this, [&](Num) { isPosted = true; }}, {});
        QTRY_COMPARE(queryValue("select charge from account"), "11");
        CardPayments::instance()->retryNextPendingPayment();
        QTRY_COMPARE(paidAmount(), 30.);
        QVERIFY(isPosted);
        QCOMPARE(rejectedPostings.size(), 0);
    }

    // The user who sold the articles has logged out. The program ended either before the hotel's confirmation arrived
    // or before the sale was sent.
    void paymentOfAbandonedSaleIsPosted()
    {
        auto payment = CardPayment::fromUnpostedFolioLine(createPaymentLine(20));
        payment.isSale = true;
        for (const int settlementId : {79, 0}) {
            QVERIFY(payByCard(payment));
            if (settlementId > 0)
                hotel->database.run("insert into account(accnt, ta_code, pay, close_flag, close_id, ta_remark) "
                                    "values (?, '9100', 20, 'B', ?, ?)",
                                    {guest.toDouble(), settlementId, lastPayment.line->taRemark});
            const auto login = UserManager::instance();
            const auto token = UserManager::getToken();
            UserManager::clearUserManager();
            UserManager::setToken(token);
            UserManager::setLoginReply(login);
            QSignalSpy resolved(CardPayments::instance(), &CardPayments::pendingPaymentResolved);
            CardPayments::instance()->retryNextPendingPayment();
            QTRY_COMPARE(resolved.size(), 1);
            QCOMPARE(resolved[0][0].value<CardPayment>().line->closeId.orZero(), settlementId);
            QTRY_COMPARE(queryValue("select count(*) from card_slip where close_id = 79"), "1");
        }
        QCOMPARE(queryValue("select sum(pay) from account"), "40");
    }

    // The user has charged a card at the terminal, without the program. When the user enters the reference number of
    // the payment, it is posted once.
    void paymentIsFoundByTerminalNumber()
    {
        QVERIFY(payByCard(40));
        hotel->database.run("delete from account");
        CardPaymentEntryMethod entry{CardPaymentEntryMethod::QueryStatus, {}};
        entry.terminalDataTypedByUser.creditNo = lastPayment.st->creditNo;
        auto makeLaterPayment = [&, seconds = 0](double amount) mutable {
            auto line = createPaymentLine(amount);
            line.genDate = line.genDate.addSecs(seconds += 60);
            return CardPayment::fromUnpostedFolioLine(line);
        };
        QVERIFY2(payByCard(makeLaterPayment(40), entry), qPrintable(errorText));
        QCOMPARE(paidAmount(), 40.);
        QVERIFY2(!payByCard(makeLaterPayment(40), entry), "the payment is already posted");
        auto paymentOfOtherGuest = createPaymentLine(40);
        paymentOfOtherGuest.accnt =
            hotel->database.queryValue("select max(id) from master_base where sta = 'I'").toDouble();
        QVERIFY2(!payByCard(CardPayment::fromUnpostedFolioLine(paymentOfOtherGuest), entry),
                 "the payment belongs to another guest");
        auto salePayment = CardPayment::fromUnpostedFolioLine(createPaymentLine(40));
        salePayment.isSale = true;
        QVERIFY2(!payByCard(salePayment, entry), "a payment of a folio can't pay a sale");
        QVERIFY2(!payByCard(CardPayment::fromUnpostedFolioLine(createPaymentLine(-40)), entry),
                 "a payment can't be posted as a refund");
        hotel->database.run("update account set close_id = 5");
        QVERIFY2(!payByCard(CardPayment::fromUnpostedFolioLine(createPaymentLine(40)), entry),
                 "a settled payment can't be posted again");
        entry.terminalDataTypedByUser.creditNo = "1";
        QVERIFY(!payByCard(CardPayment::fromUnpostedFolioLine(createPaymentLine(40)), entry));
        entry = {CardPaymentEntryMethod::EnterAlreadyChargedPayment, {}, "0815"};
        entry.terminalDataTypedByUser.referNo = "700099";
        QVERIFY(payByCard(CardPayment::fromUnpostedFolioLine(createPaymentLine(25)), entry));
        QCOMPARE(lastPayment.st->signId, "S0815");
        QCOMPARE(paidAmount(), 40. + 25);
        QVERIFY(!payByCard(CardPayment::fromUnpostedFolioLine(paymentOfOtherGuest), entry));
        QVERIFY2(!payByCard(makeLaterPayment(25), entry), "the slip is already posted");
        // A colleague enters the slip of a payment that is already posted.
        QVERIFY(payByCard(15));
        entry.terminalDataTypedByUser.referNo = lastPayment.st->referNo;
        QVERIFY2(!payByCard(makeLaterPayment(15), entry), "the slip belongs to another payment");
        QCOMPARE(paidAmount(), 40. + 25 + 15);
    }

    // The program remembers the slips of the last payments, so that no other guest can pay with them.
    void latestSlipIsRememberedIfStoreIsReadOnly()
    {
        for (int i = 0; i < 500; ++i)
            SealedStore::save(hotelStorePath("paid by card"), "old slip " + QString::number(i), 1);
        Database::of("Kept.db").execute("PRAGMA query_only = ON");
        CardPaymentEntryMethod entry{CardPaymentEntryMethod::EnterAlreadyChargedPayment};
        entry.terminalDataTypedByUser.referNo = "700088";
        const bool isPaid = payByCard(CardPayment::fromUnpostedFolioLine(createPaymentLine(25)), entry);
        Database::of("Kept.db").execute("PRAGMA query_only = OFF");
        QVERIFY(isPaid);
        auto paymentOfOtherGuest = createPaymentLine(25);
        paymentOfOtherGuest.accnt =
            hotel->database.queryValue("select max(id) from master_base where sta = 'I'").toDouble();
        QVERIFY2(!payByCard(CardPayment::fromUnpostedFolioLine(paymentOfOtherGuest), entry),
                 "the slip belongs to another guest");
    }

    void paymentCodeSelectsTerminalType()
    {
        setHotelOption("interface", "icbcmis_tacode", "9501,9502");
        setHotelOption("interface", "credit_tacode", "9503");
        setHotelOption("interface", "abc_tacode", "9503");
        for (const auto &[code, category] :
             {std::pair("9601", "KW"), {"9602", "X,KW2"}, {"9603", "TL,02"}, {"9604", "TL,03"}})
            insertCodeRow<CodeTransaction>({{"code", code}, {"extraCategroy2", category}});
        // The types have names in PosUtil, such as HSMIS for "7". "0" means that the payment needs no terminal.
        const std::pair<const char *, QString> expected[] = {
            {"", "7"},     {BankCard, "7"}, {"9502", "2"}, {"950", "0"},  {"9503", "1"},
            {"9601", "7"}, {"9602", "8"},   {"9603", "4"}, {"9604", "0"}, {Cash, "0"}};
        for (const auto &[code, terminalType] : expected)
            QVERIFY2(PosUtil::posType(code) == terminalType, code);
    }
};

QTEST_GUILESS_MAIN(CardPaymentsTest)
#include "card_payments.moc"
