#include "local/store/sealed_store.h"

#include "base/callback.h"
#include "local/store/database.h"
#include "local/store/storage.h"
#include "other_process.h"

#include <QTemporaryDir>
#include <QTest>
#include <QThread>
#include <csignal>
#include <sys/resource.h>
#include <thread>

class SealedStoreTest : public QObject
{
    Q_OBJECT

private Q_SLOTS:
    // The entries contain payments. If one is lost, the payment could be posted twice.
    void fullDiskLosesNoEntries()
    {
        QTemporaryDir folder;
        setStorageFolder(folder.path());
        SealedStore::writeRetryInterval = std::chrono::milliseconds(20);
        QStringList errors;
        setUncaughtErrorHandler([&](const QString &error) { errors << error; });

        // The key file was truncated when it was first written.
        QFile key(folder.filePath("sealed.key"));
        QVERIFY(key.open(QFile::WriteOnly) && key.write("cut") == 3);
        key.close();
        SealedStore::save("ann", "1", "first");
        SealedStore::save("ann", "1", "second");
        QCOMPARE(SealedStore::loadValuesOfOwner("ann"), QVariantList{"second"});
        QCOMPARE(errors, QStringList());

        // The old entry may expire before the new value can be written.
        SealedStore::save("ann", "2", "answered", QDateTime::currentDateTime().addDays(-1));
        Database::of("Kept.db").execute("PRAGMA max_page_count = 1"); // the database can't grow
        const QString large(100'000, 'x');
        for (const auto *key : {"1", "2"})
            SealedStore::save("ann", key, large);
        QVERIFY2(errors.size() == 1, "the full disk is reported once");
        QCOMPARE(SealedStore::loadValuesOfOwner("ann"), QVariantList({large, large}));
        QCOMPARE(SealedStore::load("ann", "1"), large);
        QCOMPARE(SealedStore::versionNumbersByKey("ann").size(), 2);
        SealedStore::remove("ann", "1");
        QCOMPARE(SealedStore::loadValuesOfOwner("ann"), QVariantList{large});
        const auto versions = SealedStore::versionNumbersByKey("ann");
        Database::of("Kept.db").execute("PRAGMA max_page_count = 100000");
        QTRY_COMPARE(Database::of("Kept.db").value("SELECT group_concat(key) FROM KeptWork"), "2");
        QVERIFY2(SealedStore::versionNumbersByKey("ann") == versions,
                 "writing the entry later must not change its version");
        SealedStore::save("ann", "2", "third");
        QCOMPARE(SealedStore::loadValuesOfOwner("ann"), QVariantList{"third"});
    }

    // The disk is already full before the key file is created.
    void entriesAreWrittenOnceDiskHasSpace()
    {
        QTemporaryDir folder;
        setStorageFolder(folder.path());
        setUncaughtErrorHandler([](const QString &) {});
        SealedStore::writeRetryInterval = std::chrono::milliseconds(20);
        SealedStore::loadValuesOfOwner("ann"); // creates the database
        signal(SIGXFSZ, SIG_IGN);
        rlimit limit;
        getrlimit(RLIMIT_FSIZE, &limit);
        const auto previousLimit = std::exchange(limit.rlim_cur, 0);
        setrlimit(RLIMIT_FSIZE, &limit);
        for (const auto *key : {"1", "2", "3"})
            SealedStore::save("ann", key, key);
        const auto valuesBeforeWriting = SealedStore::loadValuesOfOwner("ann");
        limit.rlim_cur = previousLimit;
        setrlimit(RLIMIT_FSIZE, &limit);
        QCOMPARE(valuesBeforeWriting, QVariantList({"3", "2", "1"}));
        QTRY_COMPARE(Database::of("Kept.db").value("SELECT count(*) FROM KeptWork"), 3);
        QCOMPARE(SealedStore::loadValuesOfOwner("ann"), QVariantList({"3", "2", "1"}));
    }

    // The program runs for weeks, so entries must expire without a restart.
    void expiredEntriesAreRemoved()
    {
        QTemporaryDir folder;
        setStorageFolder(folder.path());
        const auto now = QDateTime::currentDateTime();
        SealedStore::save("ann", "1", "answered", now.addDays(1));
        SealedStore::save("ann", "2", "long ago", now.addDays(-1));
        SealedStore::save("ann", "3", "open");
        QCOMPARE(SealedStore::loadValuesOfOwner("ann"), QVariantList{"open"});
        QCOMPARE(SealedStore::load("ann", "1"), "answered");
        QVERIFY(!SealedStore::load("ann", "2").isValid());
    }

    void claimIsExclusive()
    {
        QTemporaryDir folder;
        setStorageFolder(folder.path());
        OtherProcess other;
        SealedStore::save("ann", "1", "first");
        auto claimed = SealedStore::tryAcquireValueLock("ann", "1");
        QVERIFY(claimed && !SealedStore::tryAcquireValueLock("ann", "1"));
        SealedStore::save("ann", "1", "second");
        QCOMPARE(Database::of("Kept.db").value("SELECT program FROM KeptWork"), QCoreApplication::applicationPid());
        claimed.reset();
        {
            Database otherConnection(Database::of("Kept.db").path);
            otherConnection.execute("BEGIN IMMEDIATE");
            other.claimPendingTasks("ann", otherConnection);
            const std::jthread committing([&] {
                QThread::msleep(100);
                otherConnection.execute("COMMIT");
            });
            QVERIFY2(!SealedStore::tryAcquireValueLock("ann", "1"), "both instances have claimed the entry");
        }
        other.claimPendingTasks("ann");
        QVERIFY(SealedStore::isValueLockedByAnyInstance("ann", "1") && !SealedStore::tryAcquireValueLock("ann", "1"));
        other.terminate();
        QVERIFY(SealedStore::tryAcquireValueLock("ann", "1"));
        Database::of("Kept.db").execute("UPDATE KeptWork SET program = 1"); // another program now has this process id
        QVERIFY(!SealedStore::isValueLockedByAnyInstance("ann", "1"));
    }

    void damagedKeyIsReportedOnceAndKeepsEntries()
    {
        QTemporaryDir folder;
        setStorageFolder(folder.path());
        int reportCount = 0;
        setDataLossHandler([&](const QString &, const QString &) { ++reportCount; });
        SealedStore::save("ann", "1", "parked");
        QFile key(folder.filePath("sealed.key"));
        QVERIFY(key.open(QFile::ReadWrite));
        const auto validKey = key.readAll();
        key.seek(0);
        key.write(QByteArray(validKey.size(), 'x'));
        key.flush();
        for (int i = 0; i < 2; ++i)
            QVERIFY(SealedStore::loadValuesOfOwner("ann").isEmpty());
        QCOMPARE(reportCount, 1);
        key.seek(0);
        key.write(validKey);
        key.flush();
        QCOMPARE(SealedStore::loadValuesOfOwner("ann"), QVariantList{"parked"});
        setDataLossHandler({});
    }
};

QTEST_GUILESS_MAIN(SealedStoreTest)
#include "sealed_store.moc"
