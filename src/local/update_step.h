#pragma once

#include <QObject>

// Something that the hotel's server may have newer: the program, its resource files, the hotel's own texts.
class UpdateStep : public QObject
{
    Q_OBJECT

public:
    virtual void check() = 0;
    // Fetches what the last check found.
    virtual void update() = 0;

    bool available = false;
    bool force = false; // nobody logs in without it

Q_SIGNALS:
    void checkResult();
    void checkFault();
    void updateProgress(int percent, const QString &file);
    void updateResult();
    void updateFault();
};

// An address that a file of the server names, which may be relative to the file's own.
QString resolveUrl(const QString &address, const QString &file);
// A name without any path, so that a file stays in the folder that is meant for it.
bool isPlainFileName(const QString &name);
