#include "device/sound_player.h"

#include <QTemporaryDir>
#include <QTest>

class SoundPlayerTest : public QObject
{
    Q_OBJECT

private Q_SLOTS:
    void soundsPlayInSequence()
    {
        QTemporaryDir folder;
        QFile player(folder.filePath("paplay"));
        const auto playLog = folder.filePath("heard");
        QVERIFY(player.open(QFile::WriteOnly));
        player.write("#!/bin/sh\necho $1 begins >> " + playLog.toUtf8() + "\nsleep 0.1\necho $1 ends >> " +
                     playLog.toUtf8() + '\n');
        player.close();
        player.setPermissions(QFile::ReadOwner | QFile::ExeOwner);
        qputenv("PATH", folder.path().toUtf8() + ':' + qgetenv("PATH"));

        SoundPlayer sounds;
        int finishedCount = 0;
        const Callback<> done{this, [&] { ++finishedCount; }};
        sounds.playFiles({"a", "b"}, done);
        QTRY_COMPARE(finishedCount, 1);
        const auto played = [&] {
            QFile file(playLog);
            return file.open(QFile::ReadOnly) ? file.readAll() : QByteArray();
        };
        const QByteArray firstTwoSounds = "a begins\na ends\nb begins\nb ends\n";
        QCOMPARE(played(), firstTwoSounds);
        sounds.playFiles({"c", "d"}, done);
        QTRY_COMPARE(played(), firstTwoSounds + "c begins\n");
        sounds.stop();
        QTest::qWait(300);
        QVERIFY(!played().contains("d begins"));
        QCOMPARE(finishedCount, 1);
        sounds.playFiles({}, done);
        QCOMPARE(finishedCount, 2);
    }

    void onlyBundledSoundsAreFound()
    {
        const auto program = QFileInfo(QCoreApplication::applicationFilePath());
        QCOMPARE(SoundPlayer::filePath(program.fileName()), program.canonicalFilePath());
        QCOMPARE(SoundPlayer::filePath(""), "");
        QCOMPARE(SoundPlayer::filePath("../CMakeCache.txt"), "");
        QCOMPARE(SoundPlayer::filePath("/etc/passwd"), "");
    }
};

QTEST_GUILESS_MAIN(SoundPlayerTest)
#include "sound_player.moc"
