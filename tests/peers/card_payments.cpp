#include "open_devices.h"
#include "open_hotel.h"
#include "other_program.h"
#include "own_codes.h"

#include "base/text/language.h"
#include "device/device_channel.h"
#include "hotel/calls/underway.h"
#include "hotel/cashier/card_payments.h"
#include "hotel/cashier/deposits.h"
#include "hotel/staff/session.h"
#include "local/codes/pos_util.h"
#include "local/store/storage.h"
#include "remote/http.h"
#include "remote/patience.h"
#include "remote/service.h"

#include <QSignalSpy>
#include <QTemporaryDir>
#include <QTest>

// From the card terminal to the folio, whatever breaks off on the way.
class CardPaymentsTest : public QObject
{
    Q_OBJECT

    QTemporaryDir folder;
    std::unique_ptr<PracticeHotel> hotel;
    std::unique_ptr<PracticeDevices> devices;
    Num guest;
    QString said;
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
    // What is looked after in the background takes its turns at the terminal.
    static bool isBusy(const QString &text)
    {
        return text == Language::text("card_terminal_busy") ||
               text.endsWith(Language::text("taking_open").section("{0}", 1));
    }
    // Whether the payment is in the books at once.
    bool take(const CardPayment &payment, const CardEntered &entry = {})
    {
        std::optional<bool> taken;
        CardPayments::desk()->take(payment,
                                   {this,
                                    [&](const CardPayment &done) {
                                        last = done;
                                        taken = true;
                                    }},
                                   {this,
                                    [&](const CardFault &why) {
                                        said = why.text;
                                        taken = false;
                                    }},
                                   entry);
        if (!QTest::qWaitFor([&] { return taken.has_value(); }, 20000))
            qFatal("no answer");
        return !*taken && isBusy(said) ? take(payment, entry) : *taken;
    }
    // Why nothing else can be paid for the account, or nothing.
    CardFault askFor(Num account)
    {
        std::optional<CardFault> answer;
        CardPayments::desk()->afterEarlier({account}, {this, [&] { answer = CardFault(); }},
                                           {this, [&](const CardFault &why) { answer = why; }});
        if (!QTest::qWaitFor([&] { return answer.has_value(); }, 20000))
            qFatal("no answer");
        return isBusy(answer->text) ? askFor(account) : *answer;
    }
    // Each answer of the hotel takes so long from now on.
    void slow(int milliseconds)
    {
        bool done = false;
        Http::postForm(QUrl(hotel->address() + "practice/slow?ms=" + QString::number(milliseconds)), {},
                       {this, [&](const Http::Answer &) { done = true; }});
        QTRY_VERIFY(done);
    }
    bool take(double amount) { return take(CardPayment::of(line(amount))); }
    QString cell(const char *sql) { return hotel->store.cell(sql).toString(); }
    double paid()
    {
        return hotel->store.cell("select pay from master_base where id = ?", {guest.toDouble()}).toDouble();
    }
    // Somebody has changed a held amount since it was listed.
    void touch(const QString &which)
    {
        hotel->store.run("update accredit set modify_datetime = datetime(modify_datetime, '+9 seconds') where " +
                         which);
    }
    bool asksOfLike(Money amount) const { return !CardPayments::desk()->askOfLike(guest, amount).isEmpty(); }
    int charged() const { return int(devices->received.filter("consumeLow").size()); }

private Q_SLOTS:
    void initTestCase()
    {
        setStorageFolder(folder.path());
        DeviceChannel::pause = std::chrono::milliseconds(5);
        CardPayments::retryAfter = std::chrono::milliseconds(50);
        devices = openDevices(folder.path(), "pos_ip_301");
        QVERIFY(hotel = openHotel(folder.path()));
        QVERIFY(fetchCodes());
    }
    void init()
    {
        guest = hotel->store.cell("select min(id) from master_base where sta = 'I'").toDouble();
        hotel->store.runAll("delete from account; update master_base set pay = 0");
        devices->tell("301", "works");
        devices->tell("301", "card,6222000011112222");
        devices->received.clear();
    }

    void cleanup() { QTRY_COMPARE(CardPayments::desk()->waiting(), 0); }

    void aCardIsChargedAndPosted()
    {
        QVERIFY2(take(388.5), qPrintable(said));
        QCOMPARE(paid(), 388.5);
        QVERIFY(!take(100.13)); // the card has no money
        devices->tell("301", "fail");
        QVERIFY(!take(10));
        QCOMPARE(said, "设备故障");
        QCOMPARE(paid(), 388.5);
        QCOMPARE(CardPayments::desk()->waiting(), 0);
    }

    // The card was charged when the line broke. Nothing else is charged until that is known, and it is posted once.
    void aLostLineLosesNoMoney()
    {
        devices->tell("301", "lose");
        QVERIFY(!take(200));
        QVERIFY(!take(200));
        QCOMPARE(charged(), 1);
        QCOMPARE(paid(), 0.);
        QSignalSpy settled(CardPayments::desk(), &CardPayments::settled);
        devices->tell("301", "works");
        QVERIFY(settled.wait(20000));
        QCOMPARE(paid(), 200.);
        QCOMPARE(CardPayments::desk()->waiting(), 0);
        QCOMPARE(charged(), 1);
        // Whoever hasn't heard of it and begins the same is asked once.
        QVERIFY(!asksOfLike(100) && asksOfLike(200) && !asksOfLike(200));
    }

    // Whoever comes after the one who took it hears once that it is open, and when that is over.
    void whoComesNextHearsOfIt()
    {
        QSignalSpy unclear(CardPayments::desk(), &CardPayments::unclear),
            ended(CardPayments::desk(), &CardPayments::ended);
        devices->tell("301", "lose");
        const auto begins = [&] { // the terminal may still be asked for the last one
            CardPayments::desk()->take(CardPayment::of(line(25)), {}, {});
            return CardPayments::desk()->waiting() == 1;
        };
        QVERIFY(QTest::qWaitFor(begins, 20000));
        QTRY_VERIFY_WITH_TIMEOUT(devices->received.filter("retry").size() > 3, 20000);
        QCOMPARE(unclear.size(), 1);
        QCOMPARE(ended.size(), 0);
        devices->tell("301", "works");
        QTRY_COMPARE_WITH_TIMEOUT(ended.size(), 1, 20000);
        QCOMPARE(paid(), 25.);
    }

    // Only the terminal's own word that there was no such payment frees the way for another one.
    void whoCannotSayLeavesItOpen_data()
    {
        QTest::addColumn<QString>("trouble");
        for (const auto *trouble : {"fail", "off", "lose", "close"})
            QTest::addRow("%s", trouble) << trouble;
    }
    void whoCannotSayLeavesItOpen()
    {
        devices->tell("301", "lose");
        QVERIFY(!take(200));
        QFETCH(QString, trouble);
        devices->tell("301", trouble);
        QVERIFY(!take(200));
        QVERIFY(!askFor(guest).unknown.isEmpty()); // nor in cash
        QCOMPARE(CardPayments::desk()->waiting(), 1);
        const auto mayTake = [this] { return CardPayments::desk()->mayTake(guest, 200); };
        QVERIFY(mayTake() && !CardPayments::desk()->mayTake(guest, 100));
        devices->tell("301", "works");
        QTRY_COMPARE_WITH_TIMEOUT(CardPayments::desk()->waiting(), 0, 20000);
        QVERIFY(!mayTake());
        QCOMPARE(paid(), 200.);
        QCOMPARE(charged(), 1);
        QCOMPARE(askFor(guest).text, QString());
    }
    // The terminal knows of no payment either while the guest still types the secret number.
    void whatMayStillBeConfirmedIsOpen()
    {
        devices->tell("301", "pin");
        QVERIFY(!take(45));
        devices->tell("301", "works");
        QVERIFY(!askFor(guest).unknown.isEmpty());
        devices->tell("301", "done");
        QTRY_COMPARE_WITH_TIMEOUT(paid(), 45., 20000);
        QCOMPARE(charged(), 1);
    }
    void whatWasNeverChargedIsFree()
    {
        devices->tell("301", "close"); // before it hears of it
        QVERIFY(!take(50));
        devices->tell("301", "works");
        const auto patience = std::exchange(IPosMisService::patience, {}); // the guest has gone
        QTRY_COMPARE(CardPayments::desk()->waiting(), 0);
        IPosMisService::patience = patience;
        QVERIFY2(take(50), qPrintable(said));
        QCOMPARE(paid(), 50.);
    }

    // As the slips say that lie beside it.
    void somebodyDecidesForADeadTerminal()
    {
        for (const bool wasCharged : {false, true}) {
            devices->tell("301", "close");
            QVERIFY(!take(60));
            const auto open = askFor(guest).unknown;
            QVERIFY(!open.isEmpty());
            // Nobody else pays with it.
            CardEntered entry{CardEntered::AskAgain, {}};
            entry.st.creditNo = open;
            auto other = line(60);
            other.accnt = guest.toDouble() + 1;
            QVERIFY(!take(CardPayment::of(other), entry));
            QVERIFY(CardPayments::desk()->decide(open, wasCharged));
            QVERIFY(!CardPayments::desk()->decide(open, false));
            QTRY_COMPARE(CardPayments::desk()->waiting(), 0);
            QCOMPARE(paid(), wasCharged ? 60. : 0.);
            QVERIFY2(!asksOfLike(-60) && !asksOfLike(60), "who gives it back knows of it");
        }
    }

    // Who left meanwhile is told of, and holds up nobody else.
    void eachPaymentHasItsTurn()
    {
        const auto other =
            std::exchange(guest, Num(hotel->store.cell("select max(id) from master_base where sta = 'I'").toDouble()));
        trouble(*hotel, "saveAccount");
        QVERIFY(!take(30));
        hotel->store.run("update master_base set sta = 'O' where id = ?", {guest.toDouble()});
        QSignalSpy refused(CardPayments::desk(), &CardPayments::refused);
        const auto gone = std::exchange(guest, other);
        trouble(*hotel, "saveAccount"); // whichever of them meets it
        take(40);
        QTRY_COMPARE_WITH_TIMEOUT(paid(), 40., 20000);
        QTRY_COMPARE(refused.size(), 1);
        hotel->store.run("update master_base set sta = 'I' where id = ?", {gone.toDouble()});
        QTRY_COMPARE(CardPayments::desk()->waiting(), 0);
        QCOMPARE(charged(), 2);
    }

    // The guest's phone may have paid it.
    void whatMayStillArriveIsNotChargedToo()
    {
        hotel->lateness = std::chrono::seconds(15); // a busy machine has tried again by then
        trouble(*hotel, "saveAccount", "late");
        auto earlier = line(90);
        earlier.taCode = "9000";
        bool failed = false;
        Deposits::post(earlier, nullptr, {this, [&](const Fault &fault) { failed = Underway::isOpen(fault); }});
        QTest::qWait(500);
        Service::stopWaiting();
        QTRY_VERIFY(failed);
        QVERIFY(!take(90));
        QTRY_COMPARE_WITH_TIMEOUT(paid(), 90., 20000);
        QVERIFY(!take(90));
        QCOMPARE(charged(), 0);
        QVERIFY2(take(10), qPrintable(said)); // now that the user knows
    }

    // Whoever works for another hotel by then has other guests under the same numbers.
    void aLateAnswerStaysWithItsHotel()
    {
        auto workFor = [login = UserManager::instance(), token = UserManager::getToken()](int number) mutable {
            UserManager::clearUserManager();
            UserManager::setToken(token);
            login.hotel->id = number;
            UserManager::logIn(login);
        };
        CardPayments::desk()->take(CardPayment::of(line(35)), {}, {});
        QCOMPARE(CardPayments::desk()->waiting(), 1);
        workFor(10);
        QTRY_COMPARE(charged(), 1);
        QTest::qWait(300);
        QCOMPARE(CardPayments::desk()->waiting(), 0);
        QCOMPARE(paid(), 0.);
        workFor(hotelId);
        CardPayments::desk()->goOn();
        QTRY_COMPARE(paid(), 35.);
        QCOMPARE(charged(), 1);

        // The next one logs in while the card is still being charged.
        QTRY_COMPARE(CardPayments::desk()->waiting(), 0);
        const auto begins = [&] { // the terminal may still be asked for the last one
            CardPayments::desk()->take(CardPayment::of(line(20)), {}, {});
            return CardPayments::desk()->waiting() == 1;
        };
        QVERIFY(QTest::qWaitFor(begins, 60000));
        workFor(hotelId);
        CardPayments::desk()->goOn();
        QTRY_COMPARE_WITH_TIMEOUT(paid(), 55., 20000);
        QCOMPARE(charged(), 2);

        // The same while the hotel is hearing of what the card held.
        QTRY_COMPARE(CardPayments::desk()->waiting(), 0);
        Accredit amount;
        amount.accnt = guest;
        amount.taCode = "9120";
        amount.amount = 70;
        QVERIFY2(take(CardPayment::holding(amount)), qPrintable(said));
        const auto held = hotel->store.find<Accredit>("amount = 70").value(0);
        slow(300);
        CardPayments::desk()->take(CardPayment::from(held, line(45)), {}, {});
        QTRY_COMPARE(cell("select amount_use from accredit where amount = 70"), "45");
        workFor(10);
        QTest::qWait(1000);
        slow(0);
        QCOMPARE(CardPayments::desk()->waiting(), 0);
        QCOMPARE(paid(), 55.);
        workFor(hotelId);
        CardPayments::desk()->goOn();
        QTRY_COMPARE(paid(), 100.);
        hotel->store.run("delete from accredit where amount = 70");
    }

    void whatTheHotelRefusesArrivesLater()
    {
        trouble(*hotel, "saveAccount");
        auto part = CardPayment::of(line(70));
        part.settled = "7";
        QVERIFY(!take(part));
        QSignalSpy settled(CardPayments::desk(), &CardPayments::settled);
        QVERIFY(settled.wait(20000));
        QCOMPARE(paid(), 70.);
        QCOMPARE(charged(), 1);
        CardPayments::desk()->heard(settled[0][0].value<CardPayment>());
        QVERIFY(!asksOfLike(70));
        // Whoever settles that line by then finds it.
        QCOMPARE(Deposits::takeUnheard({7}, hotel->store.find<Account>("pay = 70")).size(), 1);

        // What is found there gets its voucher's number, too, and isn't told of any more.
        trouble(*hotel, "saveAccount", "cut");
        trouble(*hotel, "listAccountByAccnt");
        QVERIFY(!take(71));
        QVERIFY(settled.wait(20000));
        QCOMPARE(paid(), 141.);
        QCOMPARE(cell("select count(distinct nullif(ta_no, '')) from account"), "2");
        QVERIFY(Underway::of("payment " + guest.toString())->isDone);
    }

    // Held at check-in, paid from there at the end, and both belong to the settlement.
    void aHeldAmountIsPaidFrom()
    {
        Accredit amount;
        amount.accnt = guest;
        amount.accntType = "F";
        amount.taCode = "9120";
        amount.amount = 500;
        QVERIFY2(take(CardPayment::holding(amount)), qPrintable(said));
        QCOMPARE(cell("select amount || tag || card_no || date(expiry_date) from accredit where auth_no <> ''"),
                 "500R62220000111122222029-12-01");

        const auto held = hotel->store.find<Accredit>("auth_no <> ''").value(0);
        devices->received.clear();
        QVERIFY2(take(CardPayment::from(held, line(300))), qPrintable(said));
        QVERIFY(devices->received.value(0).contains("Finish") && devices->received[0].contains(held.authNo));
        QCOMPARE(cell("select amount_use || tag from accredit where auth_no <> ''"), "300O");
        QCOMPARE(cell("select ta_code from account"), "9120");
        QCOMPARE(paid(), 300.);

        trouble(*hotel, "updateAccreditCloseId");
        CardPayments::desk()->closed({guest}, 76, {Num(99999)}); // of another line
        CardPayments::desk()->closed({guest}, 77);
        QTRY_COMPARE(cell("select close_id from accredit where auth_no <> ''"), "77");
        const auto slip = "select count(*) from card_slip where close_id = 77 and sign = '" + last.st->signId + '\'';
        QTRY_COMPARE(cell(qPrintable(slip)), "1");
    }

    // Nobody can end the waiting for the hotel's answer, and it may be lost.
    void whatArrivedUnheardIsKnownSoon()
    {
        const auto usual = std::exchange(silence, std::chrono::milliseconds(200));
        const auto restore = qScopeGuard([=] { silence = usual; });
        trouble(*hotel, "saveAccredit", "stall");
        Accredit amount;
        amount.accnt = guest;
        amount.accntType = "F";
        amount.taCode = "9120";
        amount.amount = 90;
        QVERIFY2(take(CardPayment::holding(amount)), qPrintable(said));
        QCOMPARE(cell("select count(*) from accredit where amount = 90"), "1");

        trouble(*hotel, "updateAccredit", "stall");
        QVERIFY(!take(CardPayment::releasing(hotel->store.find<Accredit>("amount = 90").value(0))));
        touch("amount = 90");
        QTRY_COMPARE(CardPayments::desk()->waiting(), 0); // the next one can be paid
    }

    void aHeldAmountIsReleased()
    {
        Accredit amount;
        amount.accnt = guest;
        amount.taCode = "9120";
        amount.amount = 80;
        QVERIFY2(take(CardPayment::holding(amount)), qPrintable(said));
        const auto held = hotel->store.find<Accredit>("amount = 80").value(0);
        devices->received.clear();
        touch("amount = 80");
        QVERIFY(!take(CardPayment::releasing(held)));
        QTRY_COMPARE(cell("select tag || amount from accredit where amount = 80"), "X80");
        QTRY_COMPARE(CardPayments::desk()->waiting(), 0);
        QCOMPARE(devices->received.filter("AuthorizationCancel|").size(), 1);
        QVERIFY(devices->received[0].contains(held.authNo));
        QCOMPARE(paid(), 0.);
    }

    // The payment is posted with what was sold, or by itself where the program ended before.
    void aSaleTakesItsPayments()
    {
        auto payment = CardPayment::of(line(20));
        payment.isSale = true;
        QVERIFY(take(payment));
        const auto first = last;
        QVERIFY(take(payment));
        QCOMPARE(CardPayments::desk()->waiting(), 2);
        CardPayments::desk()->goOn();
        QCOMPARE(paid(), 0.);
        CardPayments::desk()->sold({last}, 75);
        QCOMPARE(CardPayments::desk()->waiting(), 1);
        CardPayments::desk()->dropped({first});
    }

    // The line broke: what the terminal did pays for what is being sold, or stands alone when nobody sells it any more.
    void whatArrivesLateBelongsToItsSale()
    {
        QList<CardPayment> late;
        auto payment = CardPayment::of(line(20));
        payment.isSale = true;
        for (const bool isSold : {true, false}) {
            CardPayments::desk()->sell({this, [&](const CardPayment &arrived) { late += arrived; }});
            devices->tell("301", "lose");
            QVERIFY(!take(payment));
            if (!isSold)
                CardPayments::desk()->sell({});
            devices->tell("301", "works");
            QTRY_COMPARE_WITH_TIMEOUT(isSold ? late.size() : int(paid()), isSold ? 1 : 20, 20000);
        }
        QCOMPARE(late.size(), 1);
        CardPayments::desk()->dropped(late);
        QTRY_COMPARE(CardPayments::desk()->waiting(), 0);
    }

    void theTerminalHearsWhatItGivesBack()
    {
        QVERIFY(take(70) && take(100));
        const auto folio = hotel->store.find<Account>("accnt = ? order by id", {guest.toDouble()});
        devices->received.clear();
        QVERIFY2(take(CardPayment::refund(line(-80), folio)), qPrintable(said));
        QVERIFY2(devices->received.value(0).contains("consumeCancel") &&
                     devices->received[0].contains("80.00|6222000011112222|") &&
                     devices->received[0].contains('|' + folio.value(1).taRemark.section(';', 2, 2) + '|'),
                 qPrintable(devices->received.value(0)));
        QCOMPARE(paid(), 90.);

        // 70 and 20 are left: what no payment covers goes back in parts.
        for (const auto &[asked, back, left] :
             {std::tuple(60., "60.00", 30.), {30., "20.00", 10.}, {10., "10.00", 0.}}) {
            const auto lines = hotel->store.find<Account>("accnt = ? order by id", {guest.toDouble()});
            const auto &from = folio.value(back == QString("20.00"));
            devices->received.clear();
            QVERIFY2(take(CardPayment::refund(line(-asked), lines)), qPrintable(said));
            const auto order = devices->received.value(0);
            QVERIFY2(order.contains(QString("|%1|6222").arg(back)) &&
                         order.contains('|' + from.taRemark.section(';', 2, 2) + '|'),
                     qPrintable(order));
            QCOMPARE(paid(), left);
        }
    }

    // Two cards have paid: it goes back to the one whose payment was chosen, also where that was held under another
    // code, and what went back already counts for its own card.
    void eachCardGetsItsOwnBack()
    {
        Accredit typed;
        typed.id = 1;
        typed.accnt = guest;
        typed.taCode = "9110";
        typed.amount = 500;
        const std::pair<QString, CardPayment> payments[] = {{"6222000011111111", CardPayment::of(line(90))},
                                                            {"6222000022222222", CardPayment::of(line(100))},
                                                            {"6222000033333333", CardPayment::from(typed, line(300))}};
        for (const auto &[card, payment] : payments) {
            devices->tell("301", "card," + card);
            QVERIFY2(take(payment), qPrintable(said));
        }
        const auto folio = [&] { return hotel->store.find<Account>("accnt = ? order by id", {guest.toDouble()}); };
        const auto held = folio().value(2);
        QCOMPARE(held.taCode, "9110");
        QVERIFY(CardPayment::isAtTerminal(held));
        auto sold = held; // names its payment, and may be reversed
        sold.arrangeCode = "20";
        QVERIFY(!CardPayment::isAtTerminal(sold));
        for (const auto &[chosen, asked, back] : {std::tuple(0, 60., "60.00|6222000011111111"),
                                                  {0, 60., "30.00|6222000011111111"},
                                                  {2, 80., "80.00|6222000033333333"},
                                                  {1, 100., "100.00|6222000022222222"}}) {
            devices->received.clear();
            QVERIFY(take(CardPayment::refund(line(-asked), folio(), {folio().value(chosen).id})));
            QVERIFY2(devices->received.value(0).contains(back), qPrintable(devices->received.value(0)));
        }
        QCOMPARE(paid(), 220.);
    }

    // What it took isn't known, so nothing else is charged before somebody has looked at its slip.
    void anAmountThatCannotBeReadIsInDoubt()
    {
        for (const auto &[says, asked] : {std::pair("says,", 1250.), {"says,1,251.00", 1251.}}) {
            devices->tell("301", says);
            QVERIFY(!take(asked));
            const auto unknown = askFor(guest).unknown;
            QVERIFY(!unknown.isEmpty());
            QVERIFY(CardPayments::desk()->decide(unknown, true));
            QTRY_COMPARE(CardPayments::desk()->waiting(), 0);
        }
        QCOMPARE(paid(), 2501.);
        QCOMPARE(charged(), 2);
    }

    // A refund or a pre-authorisation whose answer was lost is told as what it is, and so is its end.
    void eachKindIsToldAsWhatItIs()
    {
        Accredit amount;
        amount.accnt = guest;
        amount.taCode = "9120";
        amount.amount = 90;
        for (const auto &[payment, kind] : {std::pair(CardPayment::of(line(90)), "payment_of"),
                                            {CardPayment::of(line(-90)), "refund_of"},
                                            {CardPayment::holding(amount), "hold_of"},
                                            {CardPayment::releasing(amount), "release_of"}}) {
            const auto text = LanguageUtil::getMessage(Language::text(kind), "90.00");
            devices->tell("301", "lose");
            QVERIFY(!take(payment));
            QVERIFY2(said.contains(text), qPrintable(said));
            QSignalSpy settled(CardPayments::desk(), &CardPayments::settled);
            devices->tell("301", "works");
            QVERIFY(settled.wait(20000));
            QCOMPARE(settled[0][0].value<CardPayment>().text(), text);
            QVERIFY(settled[0][1].toBool());
        }
    }

    // A payment is given back once, also when the hotel hears of it late.
    void whatWasPaidIsTakenBackOnce()
    {
        trouble(*hotel, "updateCancelAccount");
        const auto back = CardPayment::undoing(
            QVariantMap{{"id", "5"}, {"type", "A"}, {"taCode", "9100"}, {"money", "20.00"}, {"creditNo", "700001"}},
            78);
        QVERIFY(!take(back));
        QTRY_COMPARE(CardPayments::desk()->waiting(), 0);
        QCOMPARE(devices->received.filter("consumeCancel").size(), 1);
        QCOMPARE(cell("select group_concat(id) from card_undone"), "5");
        QTRY_COMPARE(cell("select count(sign) from card_slip where close_id = 78"), "1"); // what was signed for that
    }

    // What is looked after later leaves alone what somebody is at, here or in another program.
    void eachPaymentIsBookedByOne()
    {
        QSignalSpy settled(CardPayments::desk(), &CardPayments::settled);
        trouble(*hotel, "updateCancelAccount", "slow");
        QTimer later;
        connect(&later, &QTimer::timeout, [] { CardPayments::desk()->goOn(); });
        later.start(50);
        QVERIFY(take(CardPayment::undoing(QVariantMap{{"id", "6"}, {"type", "A"}, {"taCode", "9100"}})));
        QCOMPARE(settled.size(), 0);
        later.stop();

        OtherProgram other;
        trouble(*hotel, "saveAccount");
        QVERIFY(!take(45));
        other.take("card payments");
        CardPayments::desk()->goOn();
        QTest::qWait(200);
        QCOMPARE(paid(), 0.);
        other.end();
        QTRY_COMPARE(paid(), 45.);
    }

    // Nor does it take the answer to what somebody posts on the same account.
    void aChargeOnItsWayIsLeftToItsUser()
    {
        const auto usual = std::exchange(CardPayments::retryAfter, std::chrono::hours(1));
        trouble(*hotel, "saveAccount");
        QVERIFY(!take(30));
        CardPayments::retryAfter = usual;
        QSignalSpy refused(CardPayments::desk(), &CardPayments::refused);
        trouble(*hotel, "saveAccount", "slow");
        auto charge = line(0);
        charge.taCode = "2000";
        charge.charge = 11;
        bool isPosted = false;
        Deposits::post(charge, {this, [&](Num) { isPosted = true; }}, {});
        QTRY_COMPARE(cell("select charge from account"), "11");
        CardPayments::desk()->goOn();
        QTRY_COMPARE(paid(), 30.);
        QVERIFY(isPosted);
        QCOMPARE(refused.size(), 0);
    }

    // Whoever sold something has left, and the next one doesn't know of it.
    // The program ended before it heard that the hotel has the sale, or before it was sent.
    void aSaleThatIsLeftLeavesItsPayment()
    {
        auto payment = CardPayment::of(line(20));
        payment.isSale = true;
        for (const int sale : {79, 0}) {
            QVERIFY(take(payment));
            if (sale > 0)
                hotel->store.run("insert into account(accnt, ta_code, pay, close_flag, close_id, ta_remark) "
                                 "values (?, '9100', 20, 'B', ?, ?)",
                                 {guest.toDouble(), sale, last.line->taRemark});
            const auto login = UserManager::instance();
            const auto token = UserManager::getToken();
            UserManager::clearUserManager();
            UserManager::setToken(token);
            UserManager::logIn(login);
            QSignalSpy settled(CardPayments::desk(), &CardPayments::settled);
            CardPayments::desk()->goOn();
            QTRY_COMPARE(settled.size(), 1);
            QCOMPARE(settled[0][0].value<CardPayment>().line->closeId.orZero(), sale);
            QTRY_COMPARE(cell("select count(*) from card_slip where close_id = 79"), "1");
        }
        QCOMPARE(cell("select sum(pay) from account"), "40");
    }

    // The terminal did its work without the program: by its number it is posted once.
    void whatTheTerminalKnowsIsFound()
    {
        QVERIFY(take(40));
        hotel->store.run("delete from account");
        CardEntered entry{CardEntered::AskAgain, {}};
        entry.st.creditNo = last.st->creditNo;
        auto later = [&, seconds = 0](double amount) mutable {
            auto line = this->line(amount);
            line.genDate = line.genDate.addSecs(seconds += 60);
            return CardPayment::of(line);
        };
        QVERIFY2(take(later(40), entry), qPrintable(said));
        QCOMPARE(paid(), 40.);
        QVERIFY2(!take(later(40), entry), "it has paid already");
        auto other = line(40);
        other.accnt = hotel->store.cell("select max(id) from master_base where sta = 'I'").toDouble();
        QVERIFY2(!take(CardPayment::of(other), entry), "another guest has paid with it");
        auto sale = CardPayment::of(line(40));
        sale.isSale = true;
        QVERIFY2(!take(sale, entry), "it has paid something else");
        QVERIFY2(!take(CardPayment::of(line(-40)), entry), "it gave nothing back");
        hotel->store.run("update account set close_id = 5");
        QVERIFY2(!take(CardPayment::of(line(40)), entry), "it belongs to a settlement");
        entry.st.creditNo = "1";
        QVERIFY(!take(CardPayment::of(line(40)), entry));
        entry = {CardEntered::ByHand, {}, "0815"};
        entry.st.referNo = "700099";
        QVERIFY(take(CardPayment::of(line(25)), entry));
        QCOMPARE(last.st->signId, "S0815");
        QCOMPARE(paid(), 65.);
        QVERIFY(!take(CardPayment::of(other), entry));
        QVERIFY2(!take(later(25), entry), "the same slip");
        // A colleague types the slip of what the terminal has posted.
        QVERIFY(take(15));
        entry.st.referNo = last.st->referNo;
        QVERIFY2(!take(later(15), entry), "the slip of another payment");
        QCOMPARE(paid(), 80.);
    }

    void eachCodeHasItsTerminal()
    {
        setOption("interface", "icbcmis_tacode", "9501,9502");
        setOption("interface", "credit_tacode", "9503");
        setOption("interface", "abc_tacode", "9503");
        for (const auto &[code, category] :
             {std::pair("9601", "KW"), {"9602", "X,KW2"}, {"9603", "TL,02"}, {"9604", "TL,03"}})
            addCode<CodeTransaction>({{"code", code}, {"extraCategroy2", category}});
        const std::pair<const char *, QString> expected[] = {{"", "7"},     {"9100", "7"}, {"9502", "2"}, {"950", "0"},
                                                             {"9503", "1"}, {"9601", "7"}, {"9602", "8"}, {"9603", "4"},
                                                             {"9604", "0"}, {"9000", "0"}};
        for (const auto &[code, family] : expected)
            QCOMPARE(code + PosUtil::posType(code), code + family);
    }
};

QTEST_GUILESS_MAIN(CardPaymentsTest)
#include "card_payments.moc"
