#include "device/sounds.h"

#include <QTemporaryDir>
#include <QTest>

class SoundsTest : public QObject
{
    Q_OBJECT

private Q_SLOTS:
    void playsOneAfterAnother()
    {
        QTemporaryDir folder;
        QFile player(folder.filePath("paplay"));
        const auto heard = folder.filePath("heard");
        QVERIFY(player.open(QFile::WriteOnly));
        player.write("#!/bin/sh\necho $1 begins >> " + heard.toUtf8() + "\nsleep 0.1\necho $1 ends >> " +
                     heard.toUtf8() + '\n');
        player.close();
        player.setPermissions(QFile::ReadOwner | QFile::ExeOwner);
        qputenv("PATH", folder.path().toUtf8() + ':' + qgetenv("PATH"));

        Sounds sounds;
        int rounds = 0;
        const Reply<> done{this, [&] { ++rounds; }};
        sounds.play({"a", "b"}, done);
        QTRY_COMPARE(rounds, 1);
        const auto all = [&] {
            QFile file(heard);
            return file.open(QFile::ReadOnly) ? file.readAll() : QByteArray();
        };
        const QByteArray first = "a begins\na ends\nb begins\nb ends\n";
        QCOMPARE(all(), first);
        sounds.play({"c", "d"}, done);
        QTRY_COMPARE(all(), first + "c begins\n");
        sounds.stop();
        QTest::qWait(300);
        QVERIFY(!all().contains("d begins"));
        QCOMPARE(rounds, 1);
        sounds.play({}, done);
        QCOMPARE(rounds, 2);
    }

    void findsOnlyTheProgramsOwnFiles()
    {
        const auto self = QFileInfo(QCoreApplication::applicationFilePath());
        QCOMPARE(Sounds::file(self.fileName()), self.canonicalFilePath());
        QCOMPARE(Sounds::file(""), "");
        QCOMPARE(Sounds::file("../CMakeCache.txt"), "");
        QCOMPARE(Sounds::file("/etc/passwd"), "");
    }
};

QTEST_GUILESS_MAIN(SoundsTest)
#include "sounds.moc"
