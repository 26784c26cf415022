#include "device/sound_player.h"

#include <QCoreApplication>
#include <QDir>
#include <QStandardPaths>
#include <QTimer>

QString SoundPlayer::filePath(const QString &name)
{
    const QDir folder(QDir(QCoreApplication::applicationDirPath()).canonicalPath());
    const auto path = QFileInfo(folder.filePath(name)).canonicalFilePath();
    return path.startsWith(folder.path() + u'/') && QFileInfo(path).isFile() ? path : QString();
}

void SoundPlayer::play(const QStringList &files, const Callback<> &whenDone)
{
    stop();
    queue = files;
    done = whenDone;
    playNext();
}

void SoundPlayer::stop()
{
    queue.clear();
    done = {};
    if (!player)
        return;
    player->disconnect(this);
    player->kill();
    player->deleteLater();
    player.clear();
}

void SoundPlayer::playNext()
{
    if (player)
        player->deleteLater();
    player.clear();
    if (queue.isEmpty())
        return std::exchange(done, {})();
    const auto sound = queue.takeFirst();
    QString program;
    for (const auto *name : {"pw-play", "paplay", "aplay"})
        if (program.isEmpty() && (name != QByteArrayView("aplay") || sound.endsWith(u".wav")))
            program = QStandardPaths::findExecutable(name);
    if (program.isEmpty())
        return playNext();
    startProcess(program, {sound});
}

void SoundPlayer::speakNumber(const QString &number)
{
    stop();
    for (const auto *name : {"spd-say", "espeak-ng"})
        if (const auto voice = QStandardPaths::findExecutable(name); !voice.isEmpty())
            return startProcess(voice, {"--", QStringList(number.split(QString(), Qt::SkipEmptyParts)).join(u' ')});
}

void SoundPlayer::startProcess(const QString &program, const QStringList &arguments)
{
    player = new QProcess(this);
    connect(player, &QProcess::finished, this, &SoundPlayer::playNext);
    connect(player, &QProcess::errorOccurred, this, [this](QProcess::ProcessError error) {
        if (error == QProcess::FailedToStart)
            playNext();
    });
    // If the player hangs, it is stopped, and the next sound is played.
    QTimer::singleShot(std::chrono::seconds(20), player, &QProcess::kill);
    player->start(program, arguments);
}
