#pragma once

#include "base/callback.h"

#include <QProcess>

// Plays sound files one after another with the system's player, if there is one.
class SoundPlayer : public QObject
{
    Q_OBJECT

public:
    using QObject::QObject;
    ~SoundPlayer() override { stop(); }

    // Returns the path of a file in the program's folder, or an empty text if it doesn't exist.
    static QString filePath(const QString &name);

    void playFiles(const QStringList &files, const Callback<> &done);
    // Speaks the number digit by digit if the system has a speech synthesizer.
    void speakNumber(const QString &number);
    void stop();

private:
    void startProcess(const QString &program, const QStringList &arguments);
    void playNext();

    QStringList queue;
    Callback<> onFinished;
    QPointer<QProcess> playerProcess;
};
