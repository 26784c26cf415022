#include "screens/stay/stay_save.h"

#include "device/police_reports.h"
#include "peers/open_hotel.h"
#include "ui/panels/the_alert.h"

#include <QSignalSpy>
#include <QTemporaryDir>

// What becomes of a check-in after it was sent.
class StaySaveTest : public QObject
{
    Q_OBJECT

    QTemporaryDir folder;
    std::unique_ptr<PracticeHotel> hotel;

private Q_SLOTS:
    void initTestCase() { QVERIFY(hotel = openHotel(folder.path())); }

    void thePoliceHearOfWhoWasReserved()
    {
        const auto stay =
            hotel->store.cell("select id from master_base where sta = 'R' and rmno <> '' order by arr").toString();
        trouble(*hotel, "checkIn", "cut");
        StaySave::checkIn(0, {stay}, {}, {}, {});
        QTRY_COMPARE(hotel->store.cell("select group_concat(accnt) from police_report").toString(), stay);
    }

    // The answer gets lost, and nobody is at the desk to press "Look again".
    void whatFollowsWaitsForNobody()
    {
        PoliceReports::retryAfter = std::chrono::milliseconds(200);
        QWidget desk;
        desk.show();
        FMasterDto stay;
        auto &base = stay.masterBase;
        base.sta = StaySta::IN_HOUSE;
        base.rsvClass = StayClass::ORDINARY;
        base.rmno = hotel->store.cell("select code from room_now where occ_sta = 'V' and room_sta = 'R'").toString();
        base.rmtype = hotel->store.cell("select rmtype from room_no where code = ?", {base.rmno}).toString();
        base.arr = QDateTime::currentDateTime();
        base.dep = base.arr.addDays(2);
        base.realRate = 388;
        stay.masterGuest.name = "Nora Holm";
        trouble(*hotel, "saveWalkIn", "cut");
        trouble(*hotel, "findMasterBaseInHotel", "fail");

        auto *save = new StaySave(stay, {});
        QSignalSpy failed(save, &StaySave::failed), saved(save, &StaySave::saved);
        save->begin();
        QTRY_COMPARE(failed.size(), 1);
        QVERIFY(desk.findChild<TheAlert *>());
        QTRY_COMPARE(saved.size(), 1);
        QTRY_VERIFY(!desk.findChild<TheAlert *>());
        QTRY_COMPARE(hotel->store.cell("select count(*) from police_report"), 2);
        QCOMPARE(hotel->store.cell("select count(*) from master_guest where name = 'Nora Holm'"), 1);
    }
};

QTEST_MAIN(StaySaveTest)
#include "stay_save.moc"
