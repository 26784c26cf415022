#include "open_hotel.h"

#include "hotel/calls/underway.h"
#include "hotel/cashier/accredit.h"
#include "hotel/folio/folio_service.h"
#include "hotel/member/card_changes.h"
#include "hotel/member/card_service.h"

#include <QTemporaryDir>

// Money on members' cards, with the program's own services.
class MemberCardsTest : public QObject
{
    Q_OBJECT

    QTemporaryDir folder;
    std::unique_ptr<PracticeHotel> hotel;

    double onCard(const char *what)
    {
        return hotel->store.cell(QStringLiteral("select %1 from card_sum where card_no = 'V80001'").arg(what))
            .toDouble();
    }

private Q_SLOTS:
    void initTestCase() { QVERIFY(hotel = openHotel(folder.path())); }

    void aFolioIsPaidFromTheCard_data()
    {
        QTest::addColumn<QString>("code");
        QTest::addColumn<QString>("what");
        QTest::addColumn<double>("taken");
        QTest::addRow("money") << "9400"
                               << "pay - charge" << 30.;
        QTest::addRow("points") << "9410"
                                << "point_pay - point_charge" << 3000.;
    }
    void aFolioIsPaidFromTheCard()
    {
        QFETCH(QString, code);
        QFETCH(QString, what);
        const auto held = [&] { return onCard(qPrintable(what)); };
        const auto before = held();
        Account payment;
        payment.accnt = hotel->store.cell("select min(id) from master_base where sta = 'I'").toDouble();
        payment.taCode = code;
        payment.arrangeCode = "98";
        payment.cardNo = "V80001";
        payment.cardId = onCard("id");
        payment.pay = 30;
        payment.genDate = QDateTime::currentDateTime();
        const auto line = ask(AccountFacadeService::saveAccount, payment);
        QTEST(before - held(), "taken");

        payment.pay = 5000;
        ask(AccountFacadeService::saveAccount, payment);
        QVERIFY(!refusal.isEmpty());
        QCOMPARE(hotel->store.cell("select count(*) from account where pay = 5000 and ta_code = ?", {code}).toInt(), 0);

        ask(AccountFacadeService::balanceAccountReason, QStringList{line.toString()}, "", "wrong card");
        QCOMPARE(refusal, QString());
        QCOMPARE(held(), before);
    }

    // Nobody else gets what is held for a stay, until that pays with it or it is given up.
    void aHoldFreezesTheCard()
    {
        const auto frozen = onCard("freeze"), free = onCard("pay - charge") - frozen;
        const Num stay = hotel->store.cell("select min(id) from master_base where sta = 'I'").toDouble();
        Accredit hold;
        hold.taCode = "9400";
        hold.cardNo = "V80001";
        hold.amount = free;
        ask(AccreditFacadeService::saveAccredit, 1, hold, "zhou", stay);
        QCOMPARE(onCard("freeze"), frozen + free);
        ask(AccreditFacadeService::saveAccredit, 1, hold, "zhou", stay);
        QVERIFY(!refusal.isEmpty());

        hold = hotel->store.find<Accredit>("card_no = 'V80001'").value(0);
        hold.tag = "X";
        ask(AccreditFacadeService::updateAccredit, "", hold, "zhou", stay);
        QCOMPARE(onCard("freeze"), frozen);

        hold.tag = "R";
        ask(AccreditFacadeService::saveAccredit, 4, hold, "zhou", stay);
        QCOMPARE(onCard("freeze"), frozen + free);
        Account payment;
        payment.accnt = stay;
        payment.taCode = "9400";
        payment.cardNo = "V80001";
        payment.pay = free;
        ask(AccountFacadeService::saveAccount, payment);
        QCOMPARE(refusal, QString());
        QCOMPARE(onCard("freeze"), frozen);
    }

    // The hotel failed, and when it works again it has no payment: the guest may still have paid.
    void aPhonePaymentStaysOpen()
    {
        Underway::longestWay = std::chrono::seconds(0);
        trouble(*hotel, "saveScanAccountForCard");
        const auto card = QString::number(onCard("id"));
        CardChange change{.card = card, .text = "50.00", .begun = QDateTime::currentDateTime(), .byPhone = true};
        change.trace = {"listScanPayForCard", " ca.card_id = " + card, {{"pay", 50}}};
        change.send = [&](const Reply<> &done, const Reply<Fault> &failed) {
            CardFacadeService::saveScanAccountForCard({}, "ALIPAY", {}, "28", "", "", card, "50.00",
                                                      {this, [done](const QString &) { done(); }}, failed);
        };
        QString outcome;
        change({this, [&] { outcome = "paid"; }}, {this, [&](const Fault &) { outcome = "failed"; }});
        QTRY_COMPARE(outcome, QString("failed"));
        CardChange::settlePhone(card, {{this, [&] { outcome = "free"; }},
                                       {this, [&] { outcome = "arrived"; }},
                                       {this, [&](const Fault &) { outcome = "open"; }}});
        QTRY_VERIFY(outcome != "failed");
        QCOMPARE(outcome, QString("open"));
    }
};

QTEST_GUILESS_MAIN(MemberCardsTest)
#include "member_cards.moc"
