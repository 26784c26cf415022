#include "hotel/guest_registration.h"

#include <QTest>

class GuestRegistrationTest : public QObject
{
    Q_OBJECT

private Q_SLOTS:
    void completesTheGuests()
    {
        FMasterDto stay;
        stay.masterGuest.name = " Lin ";
        stay.masterGuest.name2 = "Lin Xiao";
        stay.masterLiveList.resize(1);
        MasterUtil::prepareData(stay);
        QCOMPARE(stay.masterGuest.nation, "CN");
        QCOMPARE(stay.masterGuest.race, "HA");
        QCOMPARE(stay.masterGuest.nameCombine, "LinLin Xiao");
        QCOMPARE(stay.masterLiveList[0].masterGuest.nation, "");
    }

    void asksForWhatIsMissing()
    {
        using Fault = MasterUtil::GuestFault;
        FMasterDto stay;
        stay.masterGuest.name = "NoName";
        QCOMPARE(MasterUtil::faultOf(stay).field, Fault::Name);
        stay.masterGuest.name = "Grace Taylor";
        QCOMPARE(MasterUtil::faultOf(stay).field, Fault::IdType);
        stay.masterGuest.idCode = "01";
        QCOMPARE(MasterUtil::faultOf(stay).field, Fault::None);
        stay.masterGuest.mobile = "12";
        QCOMPARE(MasterUtil::faultOf(stay).field, Fault::Mobile);
    }

    void aScanBelongsToOnePerson()
    {
        MasterGuest guest;
        guest.profileId = 7;
        guest.photoPic = 9;
        ScannedGuest scan;
        scan.name = "Lin Xiao ";
        scan.idNo = "110101199001012345";
        scan.birth = {1990, 1, 1};
        MasterUtil::takeScan(guest, scan);
        QCOMPARE(guest.name, "Lin Xiao");
        QCOMPARE(guest.birth.date(), QDate(1990, 1, 1));
        QCOMPARE(guest.profileId.orZero(), 0.);
        QVERIFY(!guest.photoPic.isSet());
    }
};

QTEST_GUILESS_MAIN(GuestRegistrationTest)
#include "guest_registration.moc"
