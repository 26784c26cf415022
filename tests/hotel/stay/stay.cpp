#include "hotel/stay/stay.h"
#include "remote/amf.h"

#include <QTest>

class StayTest : public QObject
{
    Q_OBJECT

private Q_SLOTS:
    void staySurvivesSerialization()
    {
        FMasterDto stay;
        stay.masterBase.id = stay.masterBase.masterId = 1234567;
        stay.masterBase.realRate = 300.456;
        stay.masterBase.ratecodeCategory = QString();
        stay.masterGuest.name = "Taylor";
        stay.valueMap.insert("rmnoChanged", true);
        stay.masterLiveList.append(FMasterDto());
        stay.masterLiveList.first().masterGuest.name = "Sandra";
        RsvRate night;
        night.realRate = "300.46";
        stay.stayRsvRate.append(night);

        const auto bytes = amf::encode(QVariant::fromValue(stay));
        FMasterDto decoded;
        amf::Reader reader(bytes);
        QVERIFY2(reader.read(QMetaType::fromType<FMasterDto>(), &decoded), qPrintable(reader.error()));
        QVERIFY(decoded == stay);
        QCOMPARE(decoded.masterBase.realRate.toString(), "300.46");
        QVERIFY(decoded.isMainGuest() && !decoded.isWholeReservation() && !decoded.isNew());
        QCOMPARE(decoded.localId(), stay.localId());
        QVERIFY(FMasterDto().localId() > stay.localId());
    }
};

QTEST_GUILESS_MAIN(StayTest)
#include "stay.moc"
