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
        const auto heard = folder.filePath("heard");
        QVERIFY(player.open(QFile::WriteOnly));
        player.write("#!/bin/sh\necho $1 begins >> " + heard.toUtf8() + "\nsleep 0.1\necho $1 ends >> " +
                     heard.toUtf8() + '\n');
        player.close();
        player.setPermissions(QFile::ReadOwner | QFile::ExeOwner);
        qputenv("PATH", folder.path().toUtf8() + ':' + qgetenv("PATH"));

        SoundPlayer sounds;
        int rounds = 0;
        const Callback<> done{this, [&] { ++rounds; }};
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

    void onlyBundledSoundsAreFound()
    {
        const auto self = QFileInfo(QCoreApplication::applicationFilePath());
        QCOMPARE(SoundPlayer::filePath(self.fileName()), self.canonicalFilePath());
        QCOMPARE(SoundPlayer::filePath(""), "");
        QCOMPARE(SoundPlayer::filePath("../CMakeCache.txt"), "");
        QCOMPARE(SoundPlayer::filePath("/etc/passwd"), "");
    }
};

QTEST_GUILESS_MAIN(SoundPlayerTest)
#include "sound_player.moc"
