// Measures how fast the codec reads and writes rows, in MB of wire format per second. An argument selects the
// measurement.
#include "base/entity.h"
#include "base/program/process.h"
#include "remote/amf.h"

#include <QElapsedTimer>

// Fills twenty thousand stays with varied and repeated values, encodes them once, and times
// encoding and decoding of this same data. The rows are decoded in two ways: into a typed list,
// and without naming a type. At the end the stays are turned into maps, encoded separately and
// decoded too. Each measurement goes through printThroughput(), which divides the size of the
// encoded bytes by the time taken.
struct Stay : OperationInfo
{
    Q_GADGET
    FIELD(QString, rmno)
    FIELD(QString, name)
    FIELD(QString, sta)
    FIELD(QString, rmtype)
    FIELD(QString, ratecode)
    FIELD(QString, market)
    FIELD(QString, src)
    FIELD(QString, channel)
    FIELD(QString, remark)
    FIELD(QString, mobile)
    FIELD(QDateTime, arr)
    FIELD(QDateTime, dep)
    FIELD(Num, accnt)
    FIELD(Num, linkId)
    FIELD(Money, realRate)
    FIELD(Money, rackRate)
    FIELD(Money, balance)
    FIELD(int, adult, 0)
    FIELD(int, children, 0)
    FIELD(QString, isHalt)
};

RECORDS(Stay)

static const char *selectedMeasurement = "";

// Runs the work seven times and reports the fastest round, which other load on the machine
// disturbs least. The label is matched by substring: the argument "read" selects three
// measurements, and "maps" only the last.
template <class F>
static void printThroughput(const char *label, qsizetype byteCount, F work)
{
    const bool isSelected = strstr(label, selectedMeasurement);
    if (!isSelected)
        return;
    double best = 0;
    for (int round = 0; round < 7; ++round) {
        QElapsedTimer timer;
        timer.start();
        const auto result = work(); // its destruction isn't measured
        // For example, 6,000,000 bytes in 0.02 s are 6 / 0.02 = 300 MB/s.
        best = std::max(best, byteCount / 1e6 / (timer.nsecsElapsed() / 1e9));
    }
    printf("%-28s %6.0f MB/s\n", label, best);
}

int main(int argc, char **argv)
{
    if (argc > 1)
        selectedMeasurement = argv[1];
    configureEnvironment();
    QList<Stay> stays(20000);
    const auto now = QDateTime::fromMSecsSinceEpoch(1714527000000); // 1 May 2024
    for (qsizetype i = 0; i < stays.size(); ++i) {
        auto &stay = stays[i];
        stay.id = stay.accnt = stay.linkId = 1000000 + i;
        stay.hotelGroupId = stay.hotelId = 1;
        stay.createUser = stay.modifyUser = QStringLiteral("ADMIN");
        stay.createDatetime = stay.modifyDatetime = now.addSecs(i * 60);
        stay.arr = now.addDays(i % 60);
        stay.dep = stay.arr.addDays(1);
        stay.rmno = QString::number(100 + i % 900);
        stay.name = QStringLiteral("Guest number %1").arg(i);
        // Every third stay has a remark of its own, and the others have a null string.
        stay.remark =
            i % 3 ? QString() : QStringLiteral("A quiet room away from the lift, please; late arrival %1").arg(i);
        stay.mobile = QString::number(13800000000 + i);
        stay.sta = stay.market = stay.src = stay.isHalt = QStringLiteral("I");
        stay.rmtype = stay.ratecode = stay.channel = QStringLiteral("STD");
        // Amounts are given in cents: stay 250 has a rate of 290.50 and a balance of -2.50.
        stay.realRate = stay.rackRate = Money::ofCents(28800 + i);
        stay.balance = Money::ofCents(-i);
        stay.adult = 2;
    }
    const auto rows = QVariant::fromValue(stays);
    const auto bytes = amf::encode(rows, amf::Writer::Collections);
    printf("%lld stays, %.1f MB\n", static_cast<long long>(stays.size()), bytes.size() / 1e6);
    printThroughput("write typed rows", bytes.size(), [&] { return amf::encode(rows); });
    printThroughput("read typed rows", bytes.size(), [&] {
        QList<Stay> read;
        // The check is inside the measured work, so it has to stay cheap: it compares the last row
        // only.
        if (!amf::Reader(bytes).read(QMetaType::fromType<QList<Stay>>(), &read) || !(read.last() == stays.last()))
            qFatal("wrong rows");
        return read;
    });
    printThroughput("read rows of unknown type", bytes.size(), [&] { return amf::decode(bytes); });

    QVariantList maps;
    // The conversion to maps isn't measured.
    for (const auto &stay : stays)
        maps.append(toMap(QVariant::fromValue(stay)));
    const auto plain = amf::encode(maps, amf::Writer::Collections);
    printThroughput("read maps", plain.size(), [&] { return amf::decode(plain); });
}

#include "codec.moc"
