#pragma once

#include "base/reply.h"

#include <QProcess>

// Plays sound files, one after another, with the player that the system has. Without one, or without a loudspeaker,
// nothing is heard.
class Sounds : public QObject
{
    Q_OBJECT

public:
    using QObject::QObject;
    ~Sounds() override { stop(); }

    // A file in the program's own folder by its name there; empty when it has none.
    static QString file(const QString &name);

    void play(const QStringList &files, const Reply<> &done);
    // Spoken digit by digit by the voice that the system has, if any.
    void say(const QString &number);
    void stop();

private:
    void start(const QString &program, const QStringList &arguments);
    void next();

    QStringList queue;
    Reply<> done;
    QPointer<QProcess> player;
};
