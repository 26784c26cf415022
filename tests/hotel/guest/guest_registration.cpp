#include "hotel/guest/guest_registration.h"

#include <QTest>

class GuestRegistrationTest : public QObject
{
    Q_OBJECT

private Q_SLOTS:
    void missingGuestDataIsFilledIn()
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

    void missingFieldsAreReported()
    {
        FMasterDto stay;
        auto &guest = stay.masterGuest;
        const auto invalidField = [&] { return QByteArray(MasterUtil::validateGuest(stay).field); };
        guest.name = "NoName";
        QCOMPARE(invalidField(), "name");
        guest.name = "Grace Taylor";
        QCOMPARE(invalidField(), "idCode");
        guest.idCode = "01";
        QCOMPARE(invalidField(), "");
        guest.mobile = "12";
        QCOMPARE(invalidField(), "mobile");
        // The form only has fields for the name and the type of the document, so the invalid mobile number is ignored.
        QVERIFY(!MasterUtil::validateGuest(stay, MasterUtil::RequiredGuestField::RealName |
                                                     MasterUtil::RequiredGuestField::IdType)
                     .field);
    }
};

QTEST_GUILESS_MAIN(GuestRegistrationTest)
#include "guest_registration.moc"
