#include "app/lost_work.h"

#include "app/window/notice_bar.h"
#include "hotel/calls/send_once.h"
#include "hotel/calls/unfinished.h"
#include "hotel/cashier/deposits.h"
#include "hotel/folio/folio_changes.h"
#include "hotel/folio/folio_request.h"
#include "hotel/folio/folio_service.h"
#include "hotel/shared/event_types.h"
#include "peers/open_hotel.h"
#include "ui/panels/fault_message.h"

#include <QPushButton>
#include <QTemporaryDir>

// Money was taken, its posting got lost, and the form is gone: nobody pays twice, nor for nothing.
class LostWorkTest : public QObject
{
    Q_OBJECT

    QTemporaryDir folder;
    std::unique_ptr<PracticeHotel> hotel;
    Num guest;
    QVariant before; // the last line that was there

    // Each time in a form of its own. Answers why not.
    std::optional<Fault> post(const char *code, double amount, const QString &article = {},
                              const QList<Num> &settled = {}, const QDateTime &begun = newMoment(),
                              const QString &phoneCode = {})
    {
        Account line;
        line.accnt = guest;
        line.taCode = code;
        line.arrangeCode = *code == '9' ? "98" : "20";
        (*code == '9' ? line.pay : line.charge) = amount;
        line.articleCode = article;
        line.genDate = begun;
        // What is sent again later answers here, too.
        const auto why = std::make_shared<std::optional<Fault>>();
        const auto isDone = std::make_shared<bool>();
        Deposits::post(line, {this, [=](Num) { *isDone = true; }},
                       {this,
                        [=](const Fault &fault) {
                            *why = fault;
                            *isDone = true;
                        }},
                       phoneCode, settled);
        return QTest::qWaitFor([&] { return *isDone; }, 20000) ? *why : Fault::business("no answer");
    }
    int booked(double amount) const
    {
        return hotel->store
            .cell("select count(*) from account where accnt = ? and pay + charge = ?", {guest.toDouble(), amount})
            .toInt();
    }
    // The hotel has it a moment before the program knows.
    bool isHeard() const { return Underway::of("payment " + guest.toString()).value_or(Underway()).isDone; }

private Q_SLOTS:
    void initTestCase()
    {
        hotel = openHotel(folder.path());
        QVERIFY(hotel);
        // Cash has a code for each stage.
        hotel->store.run("update code_transaction set code_tag = '2000' where code = '9310'");
        QVERIFY(fetchCodes());
        Unfinished::retryAfter = std::chrono::milliseconds(50);
        Underway::longestWay = std::chrono::seconds(0);
        guest = hotel->store.cell("select id from master_base where rmno = '205' and sta = 'I'").toDouble();
        before = hotel->store.cell("select max(id) from account");
    }

    // However it arrived, each payment has a voucher of its own.
    void cleanup()
    {
        QCOMPARE(hotel->store
                     .cell("select group_concat(pay) from account a where id > ?1 and pay <> 0 and split_flag <> 'T' "
                           "and (ta_no = '' or exists (select 1 from account where ta_no = a.ta_no and id <> a.id))",
                           {before})
                     .toString(),
                 "");
    }

    void whoTypesItAgainSaysHowOften()
    {
        for (const int times : {1, 2})
            for (const char *code : {"9000", "2020"}) {
                const double amount = 550 + times;
                trouble(*hotel, "saveAccount", "lost");
                QVERIFY(post(code, amount));
                const auto again = post(code, amount);
                QVERIFY(again);
                const auto ways = MivoUtil::waysOut(*again);
                QCOMPARE(ways.size(), 2);
                QVERIFY2(ways[0].first.endsWith(times == 1 ? " 551.00" : " 552.00") && ways[1].first.contains("2 × "),
                         qPrintable(ways[0].first));
                const int before = booked(amount);
                ways[times - 1].second();
                QTRY_COMPARE(booked(amount), before + times);
                QTRY_VERIFY(isHeard());
            }
    }

    void whatNeverArrivedIsTold()
    {
        trouble(*hotel, "saveAccount", "cut");
        trouble(*hotel, "listAccountByAccnt", "fail");
        QVERIFY(post("2020", 66));
        const auto earlier = post("2020", 67);
        QVERIFY2(earlier && Underway::isThere(*earlier) && !Underway::isThisThere(*earlier), "that is yet to be sent");
        QVERIFY(!post("2020", 67));

        LostWork::start();
        NoticeBar bar;
        // It is there, though nobody could be asked at once. Of the same sum is another charge, too, or another
        // article.
        for (const auto &[code, article, times] : {std::tuple("2010", "", 2), {"2020", "COLA", 4}}) {
            trouble(*hotel, "saveAccount", "cut");
            trouble(*hotel, "listAccountByAccnt", "fail");
            const auto begun = newMoment();
            const auto unheard = post("2020", 58, "WATER", {}, begun);
            QVERIFY(unheard);
            QTRY_VERIFY(Underway::of(*unheard).value(0).hasArrived());
            QVERIFY(bar.isHidden());
            QVERIFY2(!post(code, 58, article), code);
            QCOMPARE(booked(58), times);
            // Whatever was charged since, it is sent from the same form, or typed again, and not charged twice.
            const bool isSameForm = times == 2;
            const auto again = post("2020", 58, "WATER", {}, isSameForm ? begun : newMoment());
            QVERIFY(isSameForm ? !again : again && Underway::isThisThere(*again));
            QCOMPARE(booked(58), times);
        }
        // Of two that arrived unheard both are known.
        for (const int amount : {61, 62}) {
            trouble(*hotel, "saveAccount", "cut");
            trouble(*hotel, "listAccountByAccnt", "fail");
            const auto unheard = post("2020", amount);
            QVERIFY(unheard);
            QTRY_VERIFY(Underway::of(*unheard).value(0).hasArrived());
        }
        QVERIFY(!post("2020", 63));
        for (const int amount : {61, 62}) {
            const auto again = post("2020", amount);
            QVERIFY(again && Underway::isThisThere(*again));
            QCOMPARE(booked(amount), 1);
        }

        trouble(*hotel, "saveAccount", "lost");
        QVERIFY(post("9000", 112));
        QTRY_VERIFY(!bar.isHidden());
        const auto texts = bar.findChildren<QLabel *>();
        QVERIFY(std::ranges::any_of(texts, [](const QLabel *label) { return label->text().startsWith("205 "); }));
        QTest::qWait(500); // whoever reached for an earlier notice hasn't read this one
        // The books are closed just now.
        trouble(*hotel, "saveAccount", "refuse");
        bar.findChild<QPushButton *>()->click();
        QVERIFY(bar.isHidden());
        QTRY_VERIFY(!bar.isHidden());
        QCOMPARE(booked(112), 0);
        QTest::qWait(500);
        bool isReadAgain = false;
        EventLocator::listen(EventTypes::DATAGRID_REFRESH, &bar, [&](const QList<Num> &) { isReadAgain = true; });
        bar.findChild<QPushButton *>()->click();
        QTRY_COMPARE(booked(112), 1);
        QTRY_VERIFY(bar.isHidden());
        QTRY_VERIFY2(isReadAgain, "the folio that is shown");
        QTRY_VERIFY(isHeard());
        // Whoever lost it types it again; a colleague, or the next hour, means another one, and is told of this.
        auto arrived = *Underway::of("payment " + guest.toString());
        const auto user = arrived.user;
        int times = 1;
        for (const auto &[who, minutes, isSame] :
             {std::tuple(user, 0, true), {user, 9, true}, {user, 11, false}, {QStringLiteral("ANN"), 0, false}}) {
            arrived.user = who;
            arrived.foundAt = QDateTime::currentDateTime().addSecs(-60 * minutes);
            arrived.keep();
            const auto told = post("9000", 112);
            QVERIFY(told && Underway::isThere(*told));
            QCOMPARE(Underway::isThisThere(*told), isSame);
            QCOMPARE(told->faultString.contains("(ANN)"), who != user);
            QCOMPARE(booked(112), times);
            QVERIFY(!post("9000", 112));
            QCOMPARE(booked(112), ++times);
        }
        // Nor does a deposit pay for the lines that are settled next.
        arrived.user = user;
        arrived.foundAt = QDateTime::currentDateTime();
        arrived.keep();
        QVERIFY(!post("9000", 112, {}, {before.toDouble()}));
        QCOMPARE(booked(112), ++times);
        // Who has reversed it takes it anew, whether it was looked for by then or not.
        Account line;
        line.accnt = guest;
        line.genDate = arrived.begun;
        for (const bool isFound : {true, false}) {
            arrived.isDone = isFound;
            arrived.foundAt = isFound ? QDateTime::currentDateTime() : QDateTime();
            arrived.keep();
            bool isReversed = false;
            FolioChanges::changeLines({line}, "Cash", newMoment(),
                                      [](const Reply<> &done, const Reply<Fault> &) { done(); },
                                      {this, [&] { isReversed = true; }}, {});
            QTRY_VERIFY(isReversed);
            QVERIFY(!post("9000", 112));
            QCOMPARE(booked(112), ++times);
        }
    }

    // Whoever settles chosen lines is asked for the rest of them.
    void whatWasPaidUnheardForLinesIsAPartOfThem()
    {
        const Num minibar = 7, beer = 8;
        const auto known = [&](const QList<Num> &chosen) {
            return Deposits::takeUnheard(chosen, hotel->store.find<Account>("accnt = ?", {guest.toDouble()}));
        };
        const auto lineOf = [&](double amount) {
            return Num(hotel->store.cell("select id from account where pay = ?", {amount}).toDouble());
        };
        trouble(*hotel, "saveAccount", "cut");
        trouble(*hotel, "listAccountByAccnt", "fail");
        QVERIFY(post("9000", 35, {}, {minibar}));
        QCOMPARE(known({beer}), {});
        const auto paid = known({beer, minibar});
        QCOMPARE(paid, {lineOf(35)});
        QCOMPARE(known(QList{minibar} + paid), {});
        QVERIFY(!post("9000", 35, {}, {beer}));
        QVERIFY(!post("9000", 36, {}, QList{minibar} + paid));
        const auto again = post("9000", 35, {}, QList{minibar} + paid);
        QVERIFY(again && Underway::isThisThere(*again));
        QCOMPARE(booked(35), 2);

        // What never arrived is sent before the next one.
        trouble(*hotel, "saveAccount", "lost");
        QVERIFY(post("9000", 37, {}, {minibar}));
        const auto first = post("9000", 38, {}, {minibar});
        QVERIFY(first && first->earlierFirst);
        first->earlierFirst();
        QTRY_COMPARE(booked(38), 1);
        QTRY_VERIFY(isHeard());
        QCOMPARE(known({minibar}), QList{lineOf(37)} + paid);

        // Also where the user hears of it as something else is paid, or has sent it from the notice bar.
        const Num water = 9, juice = 10;
        trouble(*hotel, "saveAccount", "cut");
        trouble(*hotel, "listAccountByAccnt", "fail");
        QVERIFY(post("9000", 39, {}, {water}));
        const auto told = post("9000", 40);
        QVERIFY(told && Underway::isThere(*told));
        QCOMPARE(known({water}), {lineOf(39)});
        trouble(*hotel, "saveAccount", "lost");
        const auto lost = post("9000", 41, {}, {juice});
        QVERIFY(lost);
        const auto sent = Underway::of(*lost).value(0);
        bool isSent = false;
        const auto noteIt = [&] {
            sent.closeUnheard();
            isSent = true;
        };
        LostKind::of(sent)->sendKept(sent, {this, noteIt}, {});
        QTRY_VERIFY(isSent);
        QCOMPARE(known({juice}), {lineOf(41)});
    }

    // The guest has come since, or a colleague has done something with what arrived.
    void whoTypesItAgainMeansWhatIsThere()
    {
        LostWork::start();
        const auto reverse = [&](double amount) {
            hotel->store.run("update account set act_flag = 'CO' where pay = ?", {amount});
        };
        const auto split = [&](double amount) {
            FolioRequest request;
            request.line = hotel->store.find<Account>("pay = ?", {amount}).value(0);
            request.part = 100;
            AccountSubFacadeService::splitAccount(request.dto(), {}, {});
            QTRY_COMPARE(booked(amount), 0);
        };
        double amount = 300;
        for (const auto &[code, next, change, isThere] :
             {std::tuple("9000", "9310", std::function<void(double)>(), true),
              {"9000", "9000", split, true},
              {"9000", "9000", reverse, false},
              {"9200", "9200", reverse, false}})
            for (const auto &[wasSentAgain, isSameForm] : {std::pair(false, false), {true, false}, {false, true}}) {
                const bool isOnPhone = QLatin1String(code) == u"9200";
                const QString phoneCode = isOnPhone ? "280000000000000001" : "";
                trouble(*hotel, isOnPhone ? "scanAndCharge" : "saveAccount", "cut");
                trouble(*hotel, isOnPhone ? "getLastScan" : "listAccountByAccnt", "fail");
                const auto begun = newMoment();
                const auto unheard = post(code, ++amount, {}, {}, begun, phoneCode);
                QVERIFY(unheard);
                QTRY_VERIFY(Underway::of(*unheard).value(0).hasArrived());
                if (wasSentAgain) // from the notice bar
                    Underway::of(*unheard).value(0).closeUnheard();
                if (change)
                    change(amount);
                const auto paid = [&] {
                    return hotel->store.cell("select total(pay) from account where accnt = ?", {guest.toDouble()})
                        .toDouble();
                };
                const auto sum = paid();
                const auto told = post(next, amount, {}, {}, isSameForm ? begun : newMoment(), phoneCode);
                QCOMPARE(told && Underway::isThisThere(*told), isThere && !isSameForm);
                QCOMPARE(paid(), isThere ? sum : sum + amount);
            }
    }
};

QTEST_MAIN(LostWorkTest)
#include "lost_work.moc"
