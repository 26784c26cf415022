#include "local/store/database.h"

#include "base/callback.h"
#include "local/store/storage.h"

#include <QTemporaryDir>
#include <QtTest>

struct Price : Record
{
    Q_GADGET
    Q_CLASSINFO("index_1", "code,amount")
    FIELD(Num, id)
    FIELD(QString, code, "new")
    FIELD(Money, amount)
    FIELD(int, listOrder, 7)
    FIELD(bool, open, true)
    FIELD(QDateTime, changed)
    FIELD(QByteArray, picture)
};

struct Note : Record
{
    Q_GADGET
    Q_CLASSINFO("id", "auto")
    FIELD(int, id)
    FIELD(QString, text)
};
RECORDS(Price, Note)

class DatabaseTest : public QObject
{
    Q_OBJECT

    QTemporaryDir temporaryFolder;
    QString path;
    QStringList reportedErrors;

private Q_SLOTS:
    void initTestCase()
    {
        setUncaughtErrorHandler([this](const QString &error) { reportedErrors.append(error); });
    }
    void init()
    {
        static int number = 0;
        path = temporaryFolder.filePath(QStringLiteral("%1.db").arg(++number));
        reportedErrors.clear();
    }
    void cleanup() { QCOMPARE(reportedErrors, QStringList()); }

    void recordsSurviveRoundTrip()
    {
        Database database(path);
        const auto moment = QDateTime::fromMSecsSinceEpoch(1714527000123);
        QList<Price> prices{{{}, 1234567, "O'Neil", 12.35, 3, false, moment, QByteArray("\0x", 2)},
                            {{}, 2, QString(), {}, 0, true, {}, {}},
                            {{}, 1, "", 0, -1, true, {}, {}}};
        for (auto &price : prices)
            QCOMPARE(database.save(price), 1);
        QCOMPARE(database.select<Price>(), prices);
        QCOMPARE(database.get<Price>(2), prices[1]);
        QCOMPARE(database.get<Price>(3), std::nullopt);

        prices[0].amount = Money::ofCents(1);
        QCOMPARE(database.update(prices[0]), 1);
        QCOMPARE(database.select<Price>("WHERE amount = ?", {0.01}), prices.first(1));
        QCOMPARE(database.remove(prices[0]), 1);
        QCOMPARE(database.update(prices[0]), 0);
        QCOMPARE(database.select<Price>(), prices.sliced(1));
    }

    void missingIdIsAssignedOnSave()
    {
        Database database(path);
        Note note{{}, 0, "first"}, other{{}, 0, "other"};
        database.saveOrUpdate(note);
        database.saveOrUpdate(other);
        QCOMPARE(other.id, 2);
        note.text = "second";
        database.saveOrUpdate(note);
        QCOMPARE(database.select<Note>(), (QList<Note>{note, other}));

        Price price;
        QCOMPARE(database.runStatementsUntilError([&] { database.saveOrUpdate(price); }),
                 QStringLiteral("can't distinguish  save or update "));
    }

    void olderTableGetsMissingColumns()
    {
        Database database(path);
        database.execute("CREATE TABLE Price (id NUMERIC PRIMARY KEY, code TEXT, removed TEXT)");
        database.execute("INSERT INTO Price VALUES (5, 'old', 'x')");
        const auto oldPrice = database.get<Price>(5).value();
        QCOMPARE(oldPrice.code, QStringLiteral("old"));
        QVERIFY(!oldPrice.amount.hasValue());
        QCOMPARE(database.value("SELECT count(*) FROM pragma_index_list('Price') WHERE name = 'Price_index_1'"), 1);

        database.drop(RecordType::of<Price>());
        QCOMPARE(database.select<Price>(), QList<Price>());
    }

    void failedTransactionIsRolledBack()
    {
        Database database(path);
        Price price{{}, 1};
        database.save(price);
        const auto saveDuplicate = [&] {
            price.id = 2;
            database.save(price);
            database.save(price);
            price.id = 3;
            database.save(price);
        };
        QVERIFY(database.runInTransaction(saveDuplicate).contains("UNIQUE"));
        QCOMPARE(database.select<Price>().size(), 1);
        QCOMPARE(database.runInTransaction([&] {
            QVERIFY(!database.runInTransaction(saveDuplicate).isEmpty());
            price.id = 4;
            database.save(price);
        }),
                 QString());
        QCOMPARE(database.value("SELECT group_concat(id) FROM Price").toString(), QStringLiteral("1,4"));

        database.execute("INSERT INTO Price (id) VALUES (4)");
        QCOMPARE(reportedErrors.size(), 1);
        reportedErrors.clear();
    }

    void onlyCommittedRowsSurviveCrash()
    {
        Database database(path);
        Price price{{}, 1};
        database.save(price);
        const QString crashedCopy = path + "crashed";
        database.runInTransaction([&] {
            database.execute("DELETE FROM Price");
            for (price.id = 2; price.id < 5000; price.id = price.id.toDouble() + 1)
                database.save(price);
            for (const auto *suffix : {"", "-wal"}) // copies the files as a crash would leave them
                QVERIFY(QFile::copy(path + suffix, crashedCopy + suffix));
        });
        QCOMPARE(database.value("SELECT count(*) FROM Price"), 4998);
        QCOMPARE(Database(crashedCopy).value("SELECT group_concat(id) FROM Price").toString(), QString("1"));
    }

    void queriesAreReadOnly()
    {
        Database database(path);
        database.loadClass<Price>();
        for (const auto *sql : {"DELETE FROM Price", "DROP TABLE Price", "ATTACH 'other.db' AS other"})
            QVERIFY2(!database.runStatementsUntilError([&] { database.queryRows(sql); }).isEmpty(), sql);
        QVERIFY(!database.runStatementsUntilError([&] { database.queryRows("SELECT ?"); }).isEmpty());
    }

    void unopenableFileIsReportedOnce()
    {
        Database database(temporaryFolder.filePath("nowhere/a.db"));
        QVERIFY(database.runInTransaction([&] { database.loadClass<Price>(); }).contains("unable to open"));
        QCOMPARE(database.select<Price>().size() + database.select<Price>().size(), 0);
        QCOMPARE(reportedErrors.size(), 1);
        reportedErrors.clear();
    }

    // Two processes that start at the same time both try to create the missing table.
    void tableCreationIsSafeAcrossProcesses()
    {
        QStringList errors(4);
        std::atomic_int readyCount = 0;
        std::vector<std::unique_ptr<QThread>> threads;
        for (auto &error : errors)
            threads
                .emplace_back(QThread::create([&] {
                    Database database(path);
                    for (++readyCount; readyCount < 4;)
                        QThread::yieldCurrentThread();
                    error = database.runStatementsUntilError([&] { database.loadClass<Price>(); });
                }))
                ->start();
        for (const auto &thread : threads)
            thread->wait();
        QCOMPARE(errors, QStringList(4));
    }

    void damagedFileIsRenamed()
    {
        QFile file(path);
        QVERIFY(file.open(QIODevice::WriteOnly));
        file.write(QByteArray(9000, 'x'));
        file.close();
        Database database(path);
        Price price{{}, 1};
        QCOMPARE(database.save(price), 1);
        QFile damaged(path + ".damaged");
        QVERIFY(damaged.open(QIODevice::ReadOnly));
        QCOMPARE(damaged.readAll(), QByteArray(9000, 'x'));
    }

    void unwritableDiskFallsBackToMemory()
    {
        setStorageFolder("/proc/mivo"); // no folder can be created there
        QVERIFY(useMemoryIfDiskUnwritable());
        Price price{{}, 1};
        QCOMPARE(Database::of("Price.db").save(price), 1);
        setStorageFolder(temporaryFolder.path());
        QVERIFY(!useMemoryIfDiskUnwritable());
    }
};

QTEST_GUILESS_MAIN(DatabaseTest)
#include "database.moc"
