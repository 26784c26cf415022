#include "local/store/kept.h"

#include "base/reply.h"
#include "local/store/database.h"
#include "local/store/storage.h"
#include "other_program.h"

#include <QTemporaryDir>
#include <QTest>
#include <csignal>
#include <sys/resource.h>

class TestKept : public QObject
{
    Q_OBJECT

private Q_SLOTS:
    // A payment that isn't known any more would be taken twice.
    void aFullDiskTakesNothingAway()
    {
        QTemporaryDir folder;
        setStorageFolder(folder.path());
        Kept::retryAfter = std::chrono::milliseconds(20);
        QStringList errors;
        setUncaughtErrorHandler([&](const QString &error) { errors << error; });

        // The key was cut off when it was first written.
        QFile key(folder.filePath("sealed.key"));
        QVERIFY(key.open(QFile::WriteOnly) && key.write("cut") == 3);
        key.close();
        Kept::keep("ann", "1", "first");
        Kept::keep("ann", "1", "second");
        QCOMPARE(Kept::all("ann"), QVariantList{"second"});
        QCOMPARE(errors, QStringList());

        // What is replaced may go by itself meanwhile.
        Kept::keep("ann", "2", "answered", QDateTime::currentDateTime().addDays(-1));
        Database::of("Kept.db").execute("PRAGMA max_page_count = 1"); // as many as there are
        const QString large(100'000, 'x');
        for (const auto *key : {"1", "2"})
            Kept::keep("ann", key, large);
        QVERIFY2(errors.size() == 1, "it is said once");
        QCOMPARE(Kept::all("ann"), QVariantList({large, large}));
        QCOMPARE(Kept::get("ann", "1"), large);
        QCOMPARE(Kept::versions("ann").size(), 2);
        Kept::forget("ann", "1");
        QCOMPARE(Kept::all("ann"), QVariantList{large});
        const auto versions = Kept::versions("ann");
        Database::of("Kept.db").execute("PRAGMA max_page_count = 100000");
        QTRY_COMPARE(Database::of("Kept.db").value("SELECT group_concat(key) FROM KeptWork"), "2");
        QVERIFY2(Kept::versions("ann") == versions, "it is the same piece of work");
        Kept::keep("ann", "2", "third");
        QCOMPARE(Kept::all("ann"), QVariantList{"third"});
    }

    // Not even the key has room.
    void aDiskThatIsFullFromTheStart()
    {
        QTemporaryDir folder;
        setStorageFolder(folder.path());
        setUncaughtErrorHandler([](const QString &) {});
        Kept::retryAfter = std::chrono::milliseconds(20);
        Kept::all("ann"); // makes the file
        signal(SIGXFSZ, SIG_IGN);
        rlimit size;
        getrlimit(RLIMIT_FSIZE, &size);
        const auto room = std::exchange(size.rlim_cur, 0);
        setrlimit(RLIMIT_FSIZE, &size);
        for (const auto *key : {"1", "2", "3"})
            Kept::keep("ann", key, key);
        size.rlim_cur = room;
        setrlimit(RLIMIT_FSIZE, &size);
        QTRY_COMPARE(Database::of("Kept.db").value("SELECT count(*) FROM KeptWork"), 3);
        QCOMPARE(Kept::all("ann"), QVariantList({"3", "2", "1"}));
    }

    // A workstation isn't closed for weeks.
    void whatHasAnEndGoesByItself()
    {
        QTemporaryDir folder;
        setStorageFolder(folder.path());
        const auto now = QDateTime::currentDateTime();
        Kept::keep("ann", "1", "answered", now.addDays(1));
        Kept::keep("ann", "2", "long ago", now.addDays(-1));
        Kept::keep("ann", "3", "open");
        QCOMPARE(Kept::all("ann"), QVariantList{"open"});
        QCOMPARE(Kept::get("ann", "1"), "answered");
        QVERIFY(!Kept::get("ann", "2").isValid());
    }

    void oneAtATime()
    {
        QTemporaryDir folder;
        setStorageFolder(folder.path());
        OtherProgram other;
        Kept::keep("ann", "1", "first");
        auto claimed = Kept::claim("ann", "1");
        QVERIFY(claimed && !Kept::claim("ann", "1"));
        Kept::keep("ann", "1", "second");
        QCOMPARE(Database::of("Kept.db").value("SELECT program FROM KeptWork"), QCoreApplication::applicationPid());
        claimed.reset();
        other.take("ann");
        QVERIFY(Kept::isClaimed("ann", "1") && !Kept::claim("ann", "1"));
        other.end();
        QVERIFY(Kept::claim("ann", "1"));
        Database::of("Kept.db").execute("UPDATE KeptWork SET program = 1"); // something else runs under that number
        QVERIFY(!Kept::isClaimed("ann", "1"));
    }

    // The file stays where it is, and the user hears of it once.
    void whatCantBeReadIsTold()
    {
        QTemporaryDir folder;
        setStorageFolder(folder.path());
        int losses = 0;
        setLossHandler([&](const QString &, const QString &) { ++losses; });
        Kept::keep("ann", "1", "parked");
        QFile key(folder.filePath("sealed.key"));
        QVERIFY(key.open(QFile::ReadWrite));
        const auto right = key.readAll();
        key.seek(0);
        key.write(QByteArray(right.size(), 'x'));
        key.flush();
        for (int i = 0; i < 2; ++i)
            QVERIFY(Kept::all("ann").isEmpty());
        QCOMPARE(losses, 1);
        key.seek(0);
        key.write(right);
        key.flush();
        QCOMPARE(Kept::all("ann"), QVariantList{"parked"});
        setLossHandler({});
    }
};

QTEST_GUILESS_MAIN(TestKept)
#include "kept.moc"
