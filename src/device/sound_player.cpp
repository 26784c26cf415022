/*
 * Runs one external program at a time, either a player for the next queued file or a speech
 * synthesizer. The end of a process, or its failure to start, leads to playNext(), which takes the
 * next file or calls the callback once the queue is empty. Both playFiles() and speakNumber() call
 * stop() first, so a new request replaces the current one without calling its callback.
 */
#include "device/sound_player.h"

#include <QCoreApplication>
#include <QDir>
#include <QStandardPaths>
#include <QTimer>

QString SoundPlayer::filePath(const QString &name)
{
    const QDir folder(QDir(QCoreApplication::applicationDirPath()).canonicalPath());
    const auto path = QFileInfo(folder.filePath(name)).canonicalFilePath();
    // The canonical path has links and ".." resolved, so "../a.wav" yields an empty text. The
    // slash keeps a folder "app2" from matching "app".
    const bool isFileInFolder = path.startsWith(folder.path() + u'/') && QFileInfo(path).isFile();
    return isFileInFolder ? path : QString();
}

void SoundPlayer::playFiles(const QStringList &files, const Callback<> &done)
{
    stop();
    queue = files;
    onFinished = done;
    playNext();
}

void SoundPlayer::stop()
{
    queue.clear();
    onFinished = {};
    if (!playerProcess)
        return;
    // Must come before kill(), or the end of the old process would call playNext() and disturb the
    // next request.
    playerProcess->disconnect(this);
    playerProcess->kill();
    playerProcess->deleteLater();
    playerProcess.clear();
}

// Returns an empty text if the system has no player for the file.
static QString findPlayerProgram(const QString &soundFile)
{
    QStringList names{"pw-play", "paplay"};
    if (soundFile.endsWith(u".wav"))
        names << "aplay"; // plays no other format
    for (const auto &name : names)
        if (const auto program = QStandardPaths::findExecutable(name); !program.isEmpty())
            return program;
    return {};
}

void SoundPlayer::playNext()
{
    if (playerProcess)
        playerProcess->deleteLater();
    playerProcess.clear();
    if (queue.isEmpty()) {
        // Emptied before the call, because the callback may start new files and set `onFinished`
        // again.
        const auto done = std::exchange(onFinished, {}); // empty after speakNumber()
        done();
        return;
    }
    const auto sound = queue.takeFirst();
    const auto program = findPlayerProgram(sound);
    if (program.isEmpty())
        playNext();
    else
        startProcess(program, {sound});
}

void SoundPlayer::speakNumber(const QString &number)
{
    stop();
    // For example, "305" becomes "3 0 5".
    const QString separateDigits = number.split(QString(), Qt::SkipEmptyParts).join(u' ');
    for (const auto *name : {"spd-say", "espeak-ng"})
        if (const auto voice = QStandardPaths::findExecutable(name); !voice.isEmpty()) {
            startProcess(voice, {"--", separateDigits}); // after "--", nothing is read as an option
            return;
        }
}

void SoundPlayer::startProcess(const QString &program, const QStringList &arguments)
{
    playerProcess = new QProcess(this);
    connect(playerProcess, &QProcess::finished, this, &SoundPlayer::playNext);
    connect(playerProcess, &QProcess::errorOccurred, this, [this](QProcess::ProcessError error) {
        if (error == QProcess::FailedToStart) // the only error after which finished() isn't emitted
            playNext();
    });
    // If the player hangs, it is stopped, and the next sound is played.
    QTimer::singleShot(std::chrono::seconds(20), playerProcess, &QProcess::kill);
    playerProcess->start(program, arguments);
}
