// Measures how long the code tables take to synchronize and to query.
#include "../tests/remote/fake_http_server.h"
#include "base/program/process.h"
#include "local/codes/code_lists.h"
#include "local/codes/pay_ways.h"
#include "local/options.h"
#include "local/store/key_value_store.h"
#include "local/store/storage.h"
#include "local/sync.h"
#include "remote/compress.h"
#include "remote/envelope.h"
#include "remote/remote_conn.h"

#include <QCoreApplication>
#include <QElapsedTimer>
#include <QTemporaryDir>

// Generates four code tables in memory, serves them from a fake HTTP server in this process and
// lets the program's own synchronisation fetch them into a temporary folder. This map holds what
// the server sends, so generateCodeTable() has to run for each table before the map is compressed.
// After the first synchronisation the reply is replaced with an empty one, and the second run
// measures the case without changes. The lookups come last, because they need the tables that were
// synchronised.
static QVariantMap generatedCodeTables;

// Sets the common fields first, so the fill callback can overwrite them. The callback gets the
// index from 0, while the ids start at 1. Each call adds two entries to the map: the rows under
// the wire name of the type, and the time of the last change under the same name with the prefix
// "time.".
template <IsRecord T>
static void generateCodeTable(int rows, const std::function<void(T &row, int number)> &fill)
{
    QVariantList list;
    for (int i = 0; i < rows; ++i) {
        T row;
        row.id = i + 1;
        row.hotelGroupId = row.hotelId = 1;
        row.createDatetime = row.modifyDatetime = QDateTime::fromMSecsSinceEpoch(1714527000000);
        fill(row, i);
        list.append(QVariant::fromValue(row));
    }
    const QString name = QString::fromLatin1(RecordType::of<T>().wireName);
    CodeCache lastChange; // tells the program whether its copy of the table is outdated
    // The map grows by two entries per table, so these ids are 1, 3, 5 and 7.
    lastChange.id = generatedCodeTables.size() + 1;
    lastChange.hotelGroupId = lastChange.hotelId = 1;
    lastChange.entityName = name;
    lastChange.modifyDatetime = QDateTime::fromMSecsSinceEpoch(1714527000000);
    generatedCodeTables.insert(name, list);
    generatedCodeTables.insert("time." + name, QVariant::fromValue(lastChange));
}

static double measureMilliseconds(const std::function<void()> &work)
{
    QElapsedTimer timer;
    timer.start();
    work();
    return timer.nsecsElapsed() / 1e6;
}

// Blocks until the synchronisation succeeds, so it can be timed like a plain function. A failure
// ends the program, as the loop would otherwise never quit.
static void downloadCodeTables()
{
    SyncDBUtil sync;
    QEventLoop loop;
    QObject::connect(&sync, &SyncDBUtil::syncSuccess, &loop, &QEventLoop::quit);
    QObject::connect(&sync, &SyncDBUtil::syncFailed, [](const QString &error) { qFatal("%s", qPrintable(error)); });
    sync.run();
    loop.exec();
}

// Times the first call alone, so that work done only once doesn't disappear in the average of the
// later calls.
static void printLookupDurations(const char *label, const std::function<void()> &work)
{
    const double firstMicroseconds = measureMilliseconds(work) * 1000;
    // The milliseconds for 1000 calls are the microseconds for one.
    const double repeatedMicroseconds = measureMilliseconds([&] {
        for (int i = 0; i < 1000; ++i)
            work();
    });
    printf("%-36s %7.1f us first, %5.2f us later\n", label, firstMicroseconds, repeatedMicroseconds);
}

int main(int argc, char **argv)
{
    configureEnvironment();
    QCoreApplication app(argc, argv);
    QTemporaryDir folder;
    setStorageFolder(folder.path());

    const auto fillCodeAndDescriptions = [](auto &row, int i) {
        row.code = QString::number(i);
        row.descript = QStringLiteral("代码 %1").arg(i);
        row.descriptEn = QStringLiteral("Code %1").arg(i);
    };
    generateCodeTable<CodeBase>(10000, [&](CodeBase &row, int i) {
        fillCodeAndDescriptions(row, i);
        // Gives 200 lists, list0 to list199. The last code of list77 is 77 * 50 + 49 = 3899, which
        // is looked up below.
        row.parentCode = QStringLiteral("list%1").arg(i / 50);
    });
    generateCodeTable<TranslateTable>(7000, [&](TranslateTable &row, int i) {
        fillCodeAndDescriptions(row, i);
        row.catalog = QStringLiteral("rate_code");
    });
    generateCodeTable<SysOption>(2000, [](SysOption &row, int i) {
        row.catalog = QStringLiteral("reserve");
        row.item = QStringLiteral("item%1").arg(i);
        row.setValue = u'T';
    });
    generateCodeTable<CodeTransaction>(1000, [&](CodeTransaction &row, int i) {
        fillCodeAndDescriptions(row, i);
        row.arrangeCode = i % 2 ? QStringLiteral("98") : QStringLiteral("10");
        row.codeTag = QStringLiteral("0%10%2").arg(i % 6).arg(i % 9); // marks codes for bank cards and cheques
        row.categoryCode = QStringLiteral("C1");
    });

    FakeHttpServer server;
    QByteArray compressedTables = SimpleBytesCompress::compress(generatedCodeTables);
    // Captures the reply data by reference, so replacing it below changes what later requests get.
    server.createReply = [&](const QByteArray &, const QByteArray &body) {
        return FakeHttpServer::response(amf::packReply(amf::parsePacket(body), compressedTables));
    };
    Service::session_invalid = false;
    // These are the same ids as in the generated rows.
    Service::hotelIdsProvider = [] { return HotelIds(1, 1); };
    RemoteConn::setEndpoint(server.url(QStringLiteral("amf")));

    printf("synchronisation of 20,000 rows       %7.1f ms\n", measureMilliseconds(downloadCodeTables));
    compressedTables = SimpleBytesCompress::compress(QVariantMap()); // no table has changed
    // If the tables were for training, all would be fetched again.
    EncryptedLocalStoreUtil::setItem(EncryptedLocalStoreUtil::LAST_IS_TRAIN, QStringLiteral("false"));
    printf("a later one without changes          %7.1f ms\n", measureMilliseconds(downloadCodeTables));

    printf("opening the database                 %7.1f ms\n",
           measureMilliseconds([] { Database database(Database::getInstance().path); }));

    printLookupDurations("an option", [] { LocalDBUtil::getSysOptionByCatalogItem("reserve", "item1500"); });
    // Each list has 50 codes.
    printLookupDurations("the last code of a list",
                         [] { LocalDBUtil::getCodeBaseByKeyCode("list77", QString::number(77 * 50 + 49)); });
    printLookupDurations("the payment tree", [] { LocalDBUtil::getPayWay2(); });
}
