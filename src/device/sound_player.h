#pragma once

#include "base/callback.h"

#include <QProcess>

// Plays sound files, one after another, with the player that the system has. Without one, or without a loudspeaker,
// nothing is heard.
class SoundPlayer : public QObject
{
    Q_OBJECT

public:
    using QObject::QObject;
    ~SoundPlayer() override { stop(); }

    // A file in the program's own folder by its name there; empty when it has none.
    static QString filePath(const QString &name);

    void play(const QStringList &files, const Callback<> &done);
    // Spoken digit by digit by the voice that the system has, if any.
    void speakNumber(const QString &number);
    void stop();

private:
    void start(const QString &program, const QStringList &arguments);
    void playNext();

    QStringList queue;
    Callback<> done;
    QPointer<QProcess> player;
};
