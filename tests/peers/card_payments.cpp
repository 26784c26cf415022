#include "code_fixtures.h"
#include "device_fixture.h"
#include "hotel_fixture.h"
#include "other_process.h"

#include "base/text/language.h"
#include "device/device_channel.h"
#include "hotel/calls/pending_request.h"
#include "hotel/cashier/card_payments.h"
#include "hotel/cashier/deposits.h"
#include "hotel/staff/session.h"
#include "local/codes/pos_util.h"
#include "local/store/storage.h"
#include "remote/http.h"
#include "remote/service.h"
#include "remote/with_timeout.h"

#include <QSignalSpy>
#include <QTemporaryDir>
#include <QTest>

class CardPaymentsTest : public QObject
{
    Q_OBJECT

    QTemporaryDir folder;
    std::unique_ptr<PracticeHotel> hotel;
    std::unique_ptr<PracticeDevices> devices;
    Num guest;
    QString errorText;
    CardPayment last;

    Account line(double amount) const
    {
        Account line;
        line.accnt = guest;
        line.taCode = "9100";
        line.arrangeCode = "98";
        line.pay = amount;
        line.genDate = QDateTime::currentDateTime();
        return line;
    }
    // Background tasks also use the terminal, so it may be busy for a moment.
    static bool isTerminalBusy(const QString &text)
    {
        return text == Language::text("card_terminal_busy") ||
               text.endsWith(Language::text("taking_open").section("{0}", 1));
    }
    bool payByCard(const CardPayment &payment, const CardPaymentEntry &entry = {})
    {
        std::optional<bool> taken;
        CardPayments::instance()->execute(payment,
                                          {this,
                                           [&](const CardPayment &done) {
                                               last = done;
                                               taken = true;
                                           }},
                                          {this,
                                           [&](const CardPaymentError &error) {
                                               errorText = error.text;
                                               taken = false;
                                           }},
                                          entry);
        if (!QTest::qWaitFor([&] { return taken.has_value(); }, 20000))
            qFatal("no reply");
        return !*taken && isTerminalBusy(errorText) ? payByCard(payment, entry) : *taken;
    }
    // Returns the reason why the account can't be paid now, or an empty error.
    CardPaymentError openPaymentError(Num account)
    {
        std::optional<CardPaymentError> answer;
        CardPayments::instance()->ensureNonePending({account}, {this, [&] { answer = CardPaymentError(); }},
                                                    {this, [&](const CardPaymentError &error) { answer = error; }});
        if (!QTest::qWaitFor([&] { return answer.has_value(); }, 20000))
            qFatal("no reply");
        return isTerminalBusy(answer->text) ? openPaymentError(account) : *answer;
    }
    void delayReplies(int milliseconds)
    {
        bool done = false;
        Http::postForm(QUrl(hotel->address() + "practice/slow?ms=" + QString::number(milliseconds)), {},
                       {this, [&](const Http::Response &) { done = true; }});
        QTRY_VERIFY(done);
    }
    bool payByCard(double amount) { return payByCard(CardPayment::of(line(amount))); }
    QString cell(const char *sql) { return hotel->store.cell(sql).toString(); }
    double paidAmount()
    {
        return hotel->store.cell("select pay from master_base where id = ?", {guest.toDouble()}).toDouble();
    }
    // Simulates that a colleague has changed a held amount since it was listed.
    void changeHeldAmount(const QString &condition)
    {
        hotel->store.run("update accredit set modify_datetime = datetime(modify_datetime, '+9 seconds') where " +
                         condition);
    }
    bool findsSimilarPayment(Money amount) const
    {
        return !CardPayments::instance()->duplicateWarning(guest, amount).isEmpty();
    }
    int chargeCount() const { return int(devices->receivedCommands.filter("consumeLow").size()); }

private Q_SLOTS:
    void initTestCase()
    {
        setStorageFolder(folder.path());
        DeviceChannel::commandInterval = std::chrono::milliseconds(5);
        CardPayments::retryInterval = std::chrono::milliseconds(50);
        devices = startDevices(folder.path(), "pos_ip_301");
        QVERIFY(hotel = startHotelAndLogIn(folder.path()));
        QVERIFY(fetchCodes());
    }
    void init()
    {
        guest = hotel->store.cell("select min(id) from master_base where sta = 'I'").toDouble();
        hotel->store.runAll("delete from account; update master_base set pay = 0");
        devices->setSimulatedState("301", "works");
        devices->setSimulatedState("301", "card,6222000011112222");
        devices->receivedCommands.clear();
    }

    void cleanup() { QTRY_COMPARE(CardPayments::instance()->pendingCount(), 0); }

    void aCardIsChargedAndPosted()
    {
        QVERIFY2(payByCard(388.5), qPrintable(errorText));
        QCOMPARE(paidAmount(), 388.5);
        QVERIFY(!payByCard(100.13)); // amounts ending in .13 are rejected for lack of money
        devices->setSimulatedState("301", "fail");
        QVERIFY(!payByCard(10));
        QCOMPARE(errorText, "设备故障");
        QCOMPARE(paidAmount(), 388.5);
        QCOMPARE(CardPayments::instance()->pendingCount(), 0);
    }

    // The card was charged before the connection was lost.
    void lostConnectionPostsPaymentOnce()
    {
        devices->setSimulatedState("301", "lose");
        QVERIFY(!payByCard(200));
        QVERIFY(!payByCard(200));
        QCOMPARE(chargeCount(), 1);
        QCOMPARE(paidAmount(), 0.);
        QSignalSpy settled(CardPayments::instance(), &CardPayments::resolved);
        devices->setSimulatedState("301", "works");
        QVERIFY(settled.wait(20000));
        QCOMPARE(paidAmount(), 200.);
        QCOMPARE(CardPayments::instance()->pendingCount(), 0);
        QCOMPARE(chargeCount(), 1);
        // The next attempt to charge the same amount is reported as a possible duplicate, but only once.
        QVERIFY(!findsSimilarPayment(100) && findsSimilarPayment(200) && !findsSimilarPayment(200));
    }

    // The next user gets a single notice about the pending payment, and another when it is completed.
    void nextUserSeesPendingPayment()
    {
        QSignalSpy unclear(CardPayments::instance(), &CardPayments::outcomeUnknown),
            ended(CardPayments::instance(), &CardPayments::finished);
        devices->setSimulatedState("301", "lose");
        const auto begins = [&] { // the terminal may still be busy with the query for the last payment
            CardPayments::instance()->execute(CardPayment::of(line(25)), {}, {});
            return CardPayments::instance()->pendingCount() == 1;
        };
        QVERIFY(QTest::qWaitFor(begins, 20000));
        QTRY_VERIFY_WITH_TIMEOUT(devices->receivedCommands.filter("retry").size() > 3, 20000);
        QCOMPARE(unclear.size(), 1);
        QCOMPARE(ended.size(), 0);
        devices->setSimulatedState("301", "works");
        QTRY_COMPARE_WITH_TIMEOUT(ended.size(), 1, 20000);
        QCOMPARE(paidAmount(), 25.);
    }

    // Another payment is possible only after the terminal has confirmed that the first one doesn't exist.
    void unclearTerminalReplyKeepsPaymentPending_data()
    {
        QTest::addColumn<QString>("trouble");
        for (const auto *trouble : {"fail", "off", "lose", "close"})
            QTest::addRow("%s", trouble) << trouble;
    }
    void unclearTerminalReplyKeepsPaymentPending()
    {
        devices->setSimulatedState("301", "lose");
        QVERIFY(!payByCard(200));
        QFETCH(QString, trouble);
        devices->setSimulatedState("301", trouble);
        QVERIFY(!payByCard(200));
        QVERIFY(!openPaymentError(guest).unresolvedPayment.isEmpty()); // a cash payment isn't possible either
        QCOMPARE(CardPayments::instance()->pendingCount(), 1);
        const auto mayTake = [this] { return CardPayments::instance()->hasPendingPayment(guest, 200); };
        QVERIFY(mayTake() && !CardPayments::instance()->hasPendingPayment(guest, 100));
        devices->setSimulatedState("301", "works");
        QTRY_COMPARE_WITH_TIMEOUT(CardPayments::instance()->pendingCount(), 0, 20000);
        QVERIFY(!mayTake());
        QCOMPARE(paidAmount(), 200.);
        QCOMPARE(chargeCount(), 1);
        QCOMPARE(openPaymentError(guest).text, QString());
    }
    // While the guest is typing the PIN, the terminal doesn't know the payment yet, so its reply isn't final.
    void unconfirmedPinKeepsPaymentPending()
    {
        devices->setSimulatedState("301", "pin");
        QVERIFY(!payByCard(45));
        devices->setSimulatedState("301", "works");
        QVERIFY(!openPaymentError(guest).unresolvedPayment.isEmpty());
        devices->setSimulatedState("301", "done");
        QTRY_COMPARE_WITH_TIMEOUT(paidAmount(), 45., 20000);
        QCOMPARE(chargeCount(), 1);
    }
    void unchargedPaymentCanBeRepeated()
    {
        devices->setSimulatedState("301", "close"); // the terminal closes the connection before the request arrives
        QVERIFY(!payByCard(50));
        devices->setSimulatedState("301", "works");
        // Expires the operation, as if the guest had left.
        const auto defaultTimeout = std::exchange(IPosMisService::operationTimeout, {});
        QTRY_COMPARE(CardPayments::instance()->pendingCount(), 0);
        IPosMisService::operationTimeout = defaultTimeout;
        QVERIFY2(payByCard(50), qPrintable(errorText));
        QCOMPARE(paidAmount(), 50.);
    }

    // If the terminal stays unreachable, the user decides by the printed slips whether the card was charged.
    void userResolvesPaymentOfDeadTerminal()
    {
        for (const bool wasCharged : {false, true}) {
            devices->setSimulatedState("301", "close");
            QVERIFY(!payByCard(60));
            const auto open = openPaymentError(guest).unresolvedPayment;
            QVERIFY(!open.isEmpty());
            // The pending payment can't be used for another account.
            CardPaymentEntry entry{CardPaymentEntry::QueryStatus, {}};
            entry.st.creditNo = open;
            auto other = line(60);
            other.accnt = guest.toDouble() + 1;
            QVERIFY(!payByCard(CardPayment::of(other), entry));
            QVERIFY(CardPayments::instance()->resolveUnknownPayment(open, wasCharged));
            QVERIFY(!CardPayments::instance()->resolveUnknownPayment(open, false));
            QTRY_COMPARE(CardPayments::instance()->pendingCount(), 0);
            QCOMPARE(paidAmount(), wasCharged ? 60. : 0.);
            QVERIFY2(!findsSimilarPayment(-60) && !findsSimilarPayment(60),
                     "a resolved payment must not be reported as a duplicate");
        }
    }

    // The guest of the failed payment has left meanwhile.
    void failedPaymentDoesNotBlockOthers()
    {
        const auto other =
            std::exchange(guest, Num(hotel->store.cell("select max(id) from master_base where sta = 'I'").toDouble()));
        simulateFailure(*hotel, "saveAccount");
        QVERIFY(!payByCard(30));
        hotel->store.run("update master_base set sta = 'O' where id = ?", {guest.toDouble()});
        QSignalSpy refused(CardPayments::instance(), &CardPayments::postingRejected);
        const auto departedGuest = std::exchange(guest, other);
        simulateFailure(*hotel, "saveAccount"); // fails the first posting, which may be the retry or the new one
        payByCard(40);
        QTRY_COMPARE_WITH_TIMEOUT(paidAmount(), 40., 20000);
        QTRY_COMPARE(refused.size(), 1);
        hotel->store.run("update master_base set sta = 'I' where id = ?", {departedGuest.toDouble()});
        QTRY_COMPARE(CardPayments::instance()->pendingCount(), 0);
        QCOMPARE(chargeCount(), 2);
    }

    // The guest may have paid by phone already, so the card isn't charged yet.
    void pendingPhonePaymentBlocksCardPayment()
    {
        hotel->lateCallDelay = std::chrono::seconds(15); // the delay is longer than the retry of a busy machine
        simulateFailure(*hotel, "saveAccount", "late");
        auto earlier = line(90);
        earlier.taCode = "9000";
        bool failed = false;
        Deposits::post(earlier, nullptr,
                       {this, [&](const Fault &fault) { failed = PendingRequest::isPendingFault(fault); }});
        QTest::qWait(500);
        Service::cancelAwaitedCalls();
        QTRY_VERIFY(failed);
        QVERIFY(!payByCard(90));
        QTRY_COMPARE_WITH_TIMEOUT(paidAmount(), 90., 20000);
        QVERIFY(!payByCard(90));
        QCOMPARE(chargeCount(), 0);
        QVERIFY2(payByCard(10), qPrintable(errorText)); // the user has seen the warning and continues
    }

    // Another hotel has different guests with the same ids.
    void lateReplyStaysWithItsHotel()
    {
        auto workFor = [login = UserManager::instance(), token = UserManager::getToken()](int number) mutable {
            UserManager::clearUserManager();
            UserManager::setToken(token);
            login.hotel->id = number;
            UserManager::logIn(login);
        };
        CardPayments::instance()->execute(CardPayment::of(line(35)), {}, {});
        QCOMPARE(CardPayments::instance()->pendingCount(), 1);
        workFor(10);
        QTRY_COMPARE(chargeCount(), 1);
        QTest::qWait(300);
        QCOMPARE(CardPayments::instance()->pendingCount(), 0);
        QCOMPARE(paidAmount(), 0.);
        workFor(hotelId);
        CardPayments::instance()->retryPending();
        QTRY_COMPARE(paidAmount(), 35.);
        QCOMPARE(chargeCount(), 1);

        // The next user logs in while the card is still being charged.
        QTRY_COMPARE(CardPayments::instance()->pendingCount(), 0);
        const auto begins = [&] { // the terminal may still be busy with the query for the last payment
            CardPayments::instance()->execute(CardPayment::of(line(20)), {}, {});
            return CardPayments::instance()->pendingCount() == 1;
        };
        QVERIFY(QTest::qWaitFor(begins, 60000));
        workFor(hotelId);
        CardPayments::instance()->retryPending();
        QTRY_COMPARE_WITH_TIMEOUT(paidAmount(), 55., 20000);
        QCOMPARE(chargeCount(), 2);

        // The next user also logs in while a pre-authorisation is being reported to the hotel.
        QTRY_COMPARE(CardPayments::instance()->pendingCount(), 0);
        Accredit amount;
        amount.accnt = guest;
        amount.taCode = "9120";
        amount.amount = 70;
        QVERIFY2(payByCard(CardPayment::placeHold(amount)), qPrintable(errorText));
        const auto held = hotel->store.find<Accredit>("amount = 70").value(0);
        delayReplies(300);
        CardPayments::instance()->execute(CardPayment::captureHold(held, line(45)), {}, {});
        QTRY_COMPARE(cell("select amount_use from accredit where amount = 70"), "45");
        workFor(10);
        QTest::qWait(1000);
        delayReplies(0);
        QCOMPARE(CardPayments::instance()->pendingCount(), 0);
        QCOMPARE(paidAmount(), 55.);
        workFor(hotelId);
        CardPayments::instance()->retryPending();
        QTRY_COMPARE(paidAmount(), 100.);
        hotel->store.run("delete from accredit where amount = 70");
    }

    void refusedPostingIsRetried()
    {
        simulateFailure(*hotel, "saveAccount");
        auto part = CardPayment::of(line(70));
        part.settled = "7";
        QVERIFY(!payByCard(part));
        QSignalSpy settled(CardPayments::instance(), &CardPayments::resolved);
        QVERIFY(settled.wait(20000));
        QCOMPARE(paidAmount(), 70.);
        QCOMPARE(chargeCount(), 1);
        CardPayments::instance()->acknowledge(settled[0][0].value<CardPayment>());
        QVERIFY(!findsSimilarPayment(70));
        // A later settlement that contains this line finds the payment.
        QCOMPARE(Deposits::acceptUnreportedPayments({7}, hotel->store.find<Account>("pay = 70")).size(), 1);

        // A payment that is found this way also gets its voucher number, and isn't reported again.
        simulateFailure(*hotel, "saveAccount", "cut");
        simulateFailure(*hotel, "listAccountByAccnt");
        QVERIFY(!payByCard(71));
        QVERIFY(settled.wait(20000));
        QCOMPARE(paidAmount(), 141.);
        QCOMPARE(cell("select count(distinct nullif(ta_no, '')) from account"), "2");
        QVERIFY(PendingRequest::find("payment " + guest.toString())->isDone);
    }

    // The amount is held at the check-in and captured at the check-out.
    void preauthorisationIsCaptured()
    {
        Accredit amount;
        amount.accnt = guest;
        amount.accntType = "F";
        amount.taCode = "9120";
        amount.amount = 500;
        QVERIFY2(payByCard(CardPayment::placeHold(amount)), qPrintable(errorText));
        QCOMPARE(cell("select amount || tag || card_no || date(expiry_date) from accredit where auth_no <> ''"),
                 "500R62220000111122222029-12-01");

        const auto held = hotel->store.find<Accredit>("auth_no <> ''").value(0);
        devices->receivedCommands.clear();
        QVERIFY2(payByCard(CardPayment::captureHold(held, line(300))), qPrintable(errorText));
        QVERIFY(devices->receivedCommands.value(0).contains("Finish") &&
                devices->receivedCommands[0].contains(held.authNo));
        QCOMPARE(cell("select amount_use || tag from accredit where auth_no <> ''"), "300O");
        QCOMPARE(cell("select ta_code from account"), "9120");
        QCOMPARE(paidAmount(), 300.);

        simulateFailure(*hotel, "updateAccreditCloseId");
        CardPayments::instance()->linkToSettlement({guest}, 76, {Num(99999)}); // this id is a line of another payment
        CardPayments::instance()->linkToSettlement({guest}, 77);
        QTRY_COMPARE(cell("select close_id from accredit where auth_no <> ''"), "77");
        const auto slip = "select count(*) from card_slip where close_id = 77 and sign = '" + last.st->signId + '\'';
        QTRY_COMPARE(cell(qPrintable(slip)), "1");
    }

    // The user can't cancel the wait for a reply, so a lost one must be noticed quickly.
    void lostReplyIsVerifiedQuickly()
    {
        const auto defaultDelay = std::exchange(connectionCheckDelay, std::chrono::milliseconds(200));
        const auto restore = qScopeGuard([=] { connectionCheckDelay = defaultDelay; });
        simulateFailure(*hotel, "saveAccredit", "stall");
        Accredit amount;
        amount.accnt = guest;
        amount.accntType = "F";
        amount.taCode = "9120";
        amount.amount = 90;
        QVERIFY2(payByCard(CardPayment::placeHold(amount)), qPrintable(errorText));
        QCOMPARE(cell("select count(*) from accredit where amount = 90"), "1");

        simulateFailure(*hotel, "updateAccredit", "stall");
        QVERIFY(!payByCard(CardPayment::releaseHold(hotel->store.find<Accredit>("amount = 90").value(0))));
        changeHeldAmount("amount = 90");
        QTRY_COMPARE(CardPayments::instance()->pendingCount(), 0); // no pending payment blocks the next one
    }

    void preauthorisationIsReleased()
    {
        Accredit amount;
        amount.accnt = guest;
        amount.taCode = "9120";
        amount.amount = 80;
        QVERIFY2(payByCard(CardPayment::placeHold(amount)), qPrintable(errorText));
        const auto held = hotel->store.find<Accredit>("amount = 80").value(0);
        devices->receivedCommands.clear();
        changeHeldAmount("amount = 80");
        QVERIFY(!payByCard(CardPayment::releaseHold(held)));
        QTRY_COMPARE(cell("select tag || amount from accredit where amount = 80"), "X80");
        QTRY_COMPARE(CardPayments::instance()->pendingCount(), 0);
        QCOMPARE(devices->receivedCommands.filter("AuthorizationCancel|").size(), 1);
        QVERIFY(devices->receivedCommands[0].contains(held.authNo));
        QCOMPARE(paidAmount(), 0.);
    }

    // A card payment is posted with its sale, or on its own if the program ended before.
    void salePostsItsCardPayments()
    {
        auto payment = CardPayment::of(line(20));
        payment.isSale = true;
        QVERIFY(payByCard(payment));
        const auto first = last;
        QVERIFY(payByCard(payment));
        QCOMPARE(CardPayments::instance()->pendingCount(), 2);
        CardPayments::instance()->retryPending();
        QCOMPARE(paidAmount(), 0.);
        CardPayments::instance()->linkSaleToSettlement({last}, 75);
        QCOMPARE(CardPayments::instance()->pendingCount(), 1);
        CardPayments::instance()->discardPayments({first});
    }

    // After a lost connection, the payment is used for the current sale. If the sale was abandoned, the payment is
    // posted on its own.
    void latePaymentBelongsToItsSale()
    {
        QList<CardPayment> late;
        auto payment = CardPayment::of(line(20));
        payment.isSale = true;
        for (const bool isSold : {true, false}) {
            CardPayments::instance()->beginSale({this, [&](const CardPayment &arrived) { late += arrived; }});
            devices->setSimulatedState("301", "lose");
            QVERIFY(!payByCard(payment));
            if (!isSold)
                CardPayments::instance()->beginSale({});
            devices->setSimulatedState("301", "works");
            QTRY_COMPARE_WITH_TIMEOUT(isSold ? late.size() : int(paidAmount()), isSold ? 1 : 20, 20000);
        }
        QCOMPARE(late.size(), 1);
        CardPayments::instance()->discardPayments(late);
        QTRY_COMPARE(CardPayments::instance()->pendingCount(), 0);
    }

    void refundNamesOriginalPayment()
    {
        QVERIFY(payByCard(70) && payByCard(100));
        const auto folio = hotel->store.find<Account>("accnt = ? order by id", {guest.toDouble()});
        devices->receivedCommands.clear();
        QVERIFY2(payByCard(CardPayment::refund(line(-80), folio)), qPrintable(errorText));
        QVERIFY2(devices->receivedCommands.value(0).contains("consumeCancel") &&
                     devices->receivedCommands[0].contains("80.00|6222000011112222|") &&
                     devices->receivedCommands[0].contains('|' + folio.value(1).taRemark.section(';', 2, 2) + '|'),
                 qPrintable(devices->receivedCommands.value(0)));
        QCOMPARE(paidAmount(), 90.);

        // 70 and 20 can be refunded. An amount above a single payment is refunded in parts.
        for (const auto &[asked, back, left] :
             {std::tuple(60., "60.00", 30.), {30., "20.00", 10.}, {10., "10.00", 0.}}) {
            const auto lines = hotel->store.find<Account>("accnt = ? order by id", {guest.toDouble()});
            const auto &from = folio.value(back == QString("20.00"));
            devices->receivedCommands.clear();
            QVERIFY2(payByCard(CardPayment::refund(line(-asked), lines)), qPrintable(errorText));
            const auto command = devices->receivedCommands.value(0);
            QVERIFY2(command.contains(QString("|%1|6222").arg(back)) &&
                         command.contains('|' + from.taRemark.section(';', 2, 2) + '|'),
                     qPrintable(command));
            QCOMPARE(paidAmount(), left);
        }
    }

    // Two cards have paid. Earlier refunds count only for their own card.
    void refundGoesToPayingCard()
    {
        Accredit typed;
        typed.id = 1;
        typed.accnt = guest;
        typed.taCode = "9110";
        typed.amount = 500;
        const std::pair<QString, CardPayment> payments[] = {
            {"6222000011111111", CardPayment::of(line(90))},
            {"6222000022222222", CardPayment::of(line(100))},
            {"6222000033333333", CardPayment::captureHold(typed, line(300))}};
        for (const auto &[card, payment] : payments) {
            devices->setSimulatedState("301", "card," + card);
            QVERIFY2(payByCard(payment), qPrintable(errorText));
        }
        const auto folio = [&] { return hotel->store.find<Account>("accnt = ? order by id", {guest.toDouble()}); };
        const auto held = folio().value(2);
        QCOMPARE(held.taCode, "9110");
        QVERIFY(CardPayment::isTerminalPayment(held));
        auto sold = held; // a payment in a sale also has its number, and can be reversed
        sold.arrangeCode = "20";
        QVERIFY(!CardPayment::isTerminalPayment(sold));
        for (const auto &[chosen, asked, back] : {std::tuple(0, 60., "60.00|6222000011111111"),
                                                  {0, 60., "30.00|6222000011111111"},
                                                  {2, 80., "80.00|6222000033333333"},
                                                  {1, 100., "100.00|6222000022222222"}}) {
            devices->receivedCommands.clear();
            QVERIFY(payByCard(CardPayment::refund(line(-asked), folio(), {folio().value(chosen).id})));
            QVERIFY2(devices->receivedCommands.value(0).contains(back), qPrintable(devices->receivedCommands.value(0)));
        }
        QCOMPARE(paidAmount(), 220.);
    }

    // If the charged amount is unknown, no other payment is possible until the user has checked the slip.
    void unreadableAmountBlocksFurtherPayments()
    {
        for (const auto &[says, asked] : {std::pair("says,", 1250.), {"says,1,251.00", 1251.}}) {
            devices->setSimulatedState("301", says);
            QVERIFY(!payByCard(asked));
            const auto unknown = openPaymentError(guest).unresolvedPayment;
            QVERIFY(!unknown.isEmpty());
            QVERIFY(CardPayments::instance()->resolveUnknownPayment(unknown, true));
            QTRY_COMPARE(CardPayments::instance()->pendingCount(), 0);
        }
        QCOMPARE(paidAmount(), 2501.);
        QCOMPARE(chargeCount(), 2);
    }

    void pendingOperationNamesItsKind()
    {
        Accredit amount;
        amount.accnt = guest;
        amount.taCode = "9120";
        amount.amount = 90;
        for (const auto &[payment, kind] : {std::pair(CardPayment::of(line(90)), "payment_of"),
                                            {CardPayment::of(line(-90)), "refund_of"},
                                            {CardPayment::placeHold(amount), "hold_of"},
                                            {CardPayment::releaseHold(amount), "release_of"}}) {
            const auto text = LanguageUtil::getMessage(Language::text(kind), "90.00");
            devices->setSimulatedState("301", "lose");
            QVERIFY(!payByCard(payment));
            QVERIFY2(errorText.contains(text), qPrintable(errorText));
            QSignalSpy settled(CardPayments::instance(), &CardPayments::resolved);
            devices->setSimulatedState("301", "works");
            QVERIFY(settled.wait(20000));
            QCOMPARE(settled[0][0].value<CardPayment>().description(), text);
            QVERIFY(settled[0][1].toBool());
        }
    }

    // The hotel records the refund late.
    void paymentIsRefundedOnce()
    {
        simulateFailure(*hotel, "updateCancelAccount");
        const auto back = CardPayment::reverseTransaction(
            QVariantMap{{"id", "5"}, {"type", "A"}, {"taCode", "9100"}, {"money", "20.00"}, {"creditNo", "700001"}},
            78);
        QVERIFY(!payByCard(back));
        QTRY_COMPARE(CardPayments::instance()->pendingCount(), 0);
        QCOMPARE(devices->receivedCommands.filter("consumeCancel").size(), 1);
        QCOMPARE(cell("select group_concat(id) from cancelled_card_payment"), "5");
        QTRY_COMPARE(cell("select count(sign) from card_slip where close_id = 78"),
                     "1"); // the signed slip of the refund
    }

    // The background retry skips a payment that another process or the user is handling.
    void paymentIsPostedByOneProcess()
    {
        QSignalSpy settled(CardPayments::instance(), &CardPayments::resolved);
        simulateFailure(*hotel, "updateCancelAccount", "slow");
        QTimer later;
        connect(&later, &QTimer::timeout, [] { CardPayments::instance()->retryPending(); });
        later.start(50);
        QVERIFY(
            payByCard(CardPayment::reverseTransaction(QVariantMap{{"id", "6"}, {"type", "A"}, {"taCode", "9100"}})));
        QCOMPARE(settled.size(), 0);
        later.stop();

        OtherProcess other;
        simulateFailure(*hotel, "saveAccount");
        QVERIFY(!payByCard(45));
        other.claimPendingTasks("card payments");
        CardPayments::instance()->retryPending();
        QTest::qWait(200);
        QCOMPARE(paidAmount(), 0.);
        other.terminate();
        QTRY_COMPARE(paidAmount(), 45.);
    }

    // The background retry doesn't take the reply to another posting on the same account.
    void backgroundRetrySkipsActivePayment()
    {
        const auto defaultInterval = std::exchange(CardPayments::retryInterval, std::chrono::hours(1));
        simulateFailure(*hotel, "saveAccount");
        QVERIFY(!payByCard(30));
        CardPayments::retryInterval = defaultInterval;
        QSignalSpy refused(CardPayments::instance(), &CardPayments::postingRejected);
        simulateFailure(*hotel, "saveAccount", "slow");
        auto charge = line(0);
        charge.taCode = "2000";
        charge.charge = 11;
        bool isPosted = false;
        Deposits::post(charge, {this, [&](Num) { isPosted = true; }}, {});
        QTRY_COMPARE(cell("select charge from account"), "11");
        CardPayments::instance()->retryPending();
        QTRY_COMPARE(paidAmount(), 30.);
        QVERIFY(isPosted);
        QCOMPARE(refused.size(), 0);
    }

    // The user who sold the articles has logged out. The program ended either before the hotel's confirmation arrived
    // or before the sale was sent.
    void abandonedSalePostsItsPayment()
    {
        auto payment = CardPayment::of(line(20));
        payment.isSale = true;
        for (const int sale : {79, 0}) {
            QVERIFY(payByCard(payment));
            if (sale > 0)
                hotel->store.run("insert into account(accnt, ta_code, pay, close_flag, close_id, ta_remark) "
                                 "values (?, '9100', 20, 'B', ?, ?)",
                                 {guest.toDouble(), sale, last.line->taRemark});
            const auto login = UserManager::instance();
            const auto token = UserManager::getToken();
            UserManager::clearUserManager();
            UserManager::setToken(token);
            UserManager::logIn(login);
            QSignalSpy settled(CardPayments::instance(), &CardPayments::resolved);
            CardPayments::instance()->retryPending();
            QTRY_COMPARE(settled.size(), 1);
            QCOMPARE(settled[0][0].value<CardPayment>().line->closeId.orZero(), sale);
            QTRY_COMPARE(cell("select count(*) from card_slip where close_id = 79"), "1");
        }
        QCOMPARE(cell("select sum(pay) from account"), "40");
    }

    // A payment that was made at the terminal without the program is posted once, by its reference number.
    void paymentIsFoundByTerminalNumber()
    {
        QVERIFY(payByCard(40));
        hotel->store.run("delete from account");
        CardPaymentEntry entry{CardPaymentEntry::QueryStatus, {}};
        entry.st.creditNo = last.st->creditNo;
        auto later = [&, seconds = 0](double amount) mutable {
            auto line = this->line(amount);
            line.genDate = line.genDate.addSecs(seconds += 60);
            return CardPayment::of(line);
        };
        QVERIFY2(payByCard(later(40), entry), qPrintable(errorText));
        QCOMPARE(paidAmount(), 40.);
        QVERIFY2(!payByCard(later(40), entry), "the payment is already posted");
        auto other = line(40);
        other.accnt = hotel->store.cell("select max(id) from master_base where sta = 'I'").toDouble();
        QVERIFY2(!payByCard(CardPayment::of(other), entry), "the payment belongs to another guest");
        auto sale = CardPayment::of(line(40));
        sale.isSale = true;
        QVERIFY2(!payByCard(sale, entry), "a payment of a folio can't pay a sale");
        QVERIFY2(!payByCard(CardPayment::of(line(-40)), entry), "a payment can't be posted as a refund");
        hotel->store.run("update account set close_id = 5");
        QVERIFY2(!payByCard(CardPayment::of(line(40)), entry), "a settled payment can't be posted again");
        entry.st.creditNo = "1";
        QVERIFY(!payByCard(CardPayment::of(line(40)), entry));
        entry = {CardPaymentEntry::Manual, {}, "0815"};
        entry.st.referNo = "700099";
        QVERIFY(payByCard(CardPayment::of(line(25)), entry));
        QCOMPARE(last.st->signId, "S0815");
        QCOMPARE(paidAmount(), 65.);
        QVERIFY(!payByCard(CardPayment::of(other), entry));
        QVERIFY2(!payByCard(later(25), entry), "the slip is already posted");
        // A colleague enters the slip of a payment that is already posted.
        QVERIFY(payByCard(15));
        entry.st.referNo = last.st->referNo;
        QVERIFY2(!payByCard(later(15), entry), "the slip belongs to another payment");
        QCOMPARE(paidAmount(), 80.);
    }

    void paymentCodeDecidesTerminal()
    {
        setOption("interface", "icbcmis_tacode", "9501,9502");
        setOption("interface", "credit_tacode", "9503");
        setOption("interface", "abc_tacode", "9503");
        for (const auto &[code, category] :
             {std::pair("9601", "KW"), {"9602", "X,KW2"}, {"9603", "TL,02"}, {"9604", "TL,03"}})
            insertCode<CodeTransaction>({{"code", code}, {"extraCategroy2", category}});
        const std::pair<const char *, QString> expected[] = {{"", "7"},     {"9100", "7"}, {"9502", "2"}, {"950", "0"},
                                                             {"9503", "1"}, {"9601", "7"}, {"9602", "8"}, {"9603", "4"},
                                                             {"9604", "0"}, {"9000", "0"}};
        for (const auto &[code, family] : expected)
            QCOMPARE(code + PosUtil::posType(code), code + family);
    }
};

QTEST_GUILESS_MAIN(CardPaymentsTest)
#include "card_payments.moc"
