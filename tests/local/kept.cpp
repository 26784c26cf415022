#include "local/kept.h"

#include "base/reply.h"
#include "local/database.h"
#include "local/storage.h"

#include <QTemporaryDir>
#include <QTest>

class TestKept : public QObject
{
    Q_OBJECT

private Q_SLOTS:
    void aFullDiskTakesNothingAway()
    {
        QTemporaryDir folder;
        setStorageFolder(folder.path());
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

        Database::of("Kept.db").execute("PRAGMA max_page_count = 1"); // as many as there are
        Kept::keep("ann", "1", QString(100'000, 'x'));
        QCOMPARE(errors.size(), 1);
        QCOMPARE(Kept::all("ann"), QVariantList{"second"});
    }
};

QTEST_GUILESS_MAIN(TestKept)
#include "kept.moc"
