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

void SoundPlayer::playFiles(const QStringList &files, const Callback<> &whenDone)
{
    stop();
    queue = files;
    onFinished = whenDone;
    playNext();
}

void SoundPlayer::stop()
{
    queue.clear();
    onFinished = {};
    if (!playerProcess)
        return;
    playerProcess->disconnect(this);
    playerProcess->kill();
    playerProcess->deleteLater();
    playerProcess.clear();
}

void SoundPlayer::playNext()
{
    if (playerProcess)
        playerProcess->deleteLater();
    playerProcess.clear();
    if (queue.isEmpty())
        return std::exchange(onFinished, {})();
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
    playerProcess = new QProcess(this);
    connect(playerProcess, &QProcess::finished, this, &SoundPlayer::playNext);
    connect(playerProcess, &QProcess::errorOccurred, this, [this](QProcess::ProcessError error) {
        if (error == QProcess::FailedToStart)
            playNext();
    });
    // If the player hangs, it is stopped, and the next sound is played.
    QTimer::singleShot(std::chrono::seconds(20), playerProcess, &QProcess::kill);
    playerProcess->start(program, arguments);
}
