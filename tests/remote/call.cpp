#include "base/entity.h"
#include "remote/remote.h"

#include <QTest>

namespace BedFacade {
inline constexpr auto destination = "bedFacade";
inline constexpr Remote<Container(HotelIds, QString name)> listBeds{destination, "listBeds"};
inline constexpr Remote<void()> ping{destination, "ping", NoMask | Forced};
} // namespace BedFacade

class CallTest : public QObject
{
    Q_OBJECT

private Q_SLOTS:
    void refusesLaterWhileThereIsNoSession()
    {
        int refused = 0;
        BedFacade::listBeds({}, QStringLiteral("double"), {this, [](const Container &) { QFAIL("was sent"); }},
                            {this, [&](const Fault &fault) { refused += fault.kind == Fault::Refused; }});
        QCOMPARE(refused, 0);
        QTRY_COMPARE(refused, 1);
        QCOMPARE(Service::num(), 0);
    }
};

QTEST_GUILESS_MAIN(CallTest)
#include "call.moc"
