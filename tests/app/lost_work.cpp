#include "app/lost_work.h"

#include "app/window/notice_bar.h"
#include "hotel/calls/unfinished.h"
#include "hotel/cashier/deposits.h"
#include "peers/open_hotel.h"

#include <QPushButton>
#include <QTemporaryDir>

// Money was taken, its posting got lost, and nobody comes back to the form.
class LostWorkTest : public QObject
{
    Q_OBJECT

private Q_SLOTS:
    void whatNeverArrivedIsTold()
    {
        QTemporaryDir folder;
        const auto hotel = openHotel(folder.path());
        QVERIFY(hotel);
        Unfinished::retryAfter = std::chrono::milliseconds(50);
        Underway::longestWay = std::chrono::seconds(0);
        LostWork::start();
        NoticeBar bar;
        Account line;
        line.accnt = hotel->store.cell("select id from master_base where rmno = '205' and sta = 'I'").toDouble();
        line.taCode = "9000";
        line.arrangeCode = "98";
        const auto booked = [&](double amount) {
            return hotel->store.cell("select count(*) from account where accnt = ? and pay = ?",
                                     {line.accnt.toDouble(), amount});
        };
        // The first is there, though nobody could be asked at once.
        for (const auto &[amount, trouble] : {std::pair(111., "cut"), {112., "lost"}}) {
            line.pay = amount;
            line.genDate = newMoment();
            std::optional<Fault> fault;
            ::trouble(*hotel, "saveAccount", trouble);
            if (amount == 111)
                ::trouble(*hotel, "listAccountByAccnt", "fail");
            Deposits::post(line, {}, {this, [&](const Fault &why) { fault = why; }});
            QTRY_VERIFY(fault);
            if (amount == 112)
                break;
            QTRY_VERIFY(Underway::of(*fault).value(0).hasArrived);
            QVERIFY(bar.isHidden());
        }
        QTRY_VERIFY(!bar.isHidden());
        const auto texts = bar.findChildren<QLabel *>();
        QVERIFY(std::ranges::any_of(texts, [](const QLabel *label) { return label->text().startsWith("205 "); }));
        QTest::qWait(500); // whoever reached for an earlier notice hasn't read this one
        bar.findChild<QPushButton *>()->click();
        QTRY_COMPARE(booked(112), 1);
        QCOMPARE(booked(111), 1);
        QVERIFY(bar.isHidden());
    }
};

QTEST_MAIN(LostWorkTest)
#include "lost_work.moc"
