#pragma once

#include <QObject>

// Base class for updates from the server. There is one for the program, for its resource files and for the hotel's own
// texts.
class UpdateStep : public QObject
{
    Q_OBJECT

public:
    // Asks the server for an update, and emits updateCheckFinished() or updateCheckFailed().
    virtual void check() = 0;
    // Downloads the update that check() found.
    virtual void update() = 0;

    bool available = false; // the last check() has found an update
    bool force = false;     // the user can't log in without this update

Q_SIGNALS:
    void updateCheckFinished();
    void updateCheckFailed();
    void updateProgressChanged(int percent, const QString &file);
    void updateSucceeded();
    void updateFailed();
};

// Returns the absolute URL for an address that a downloaded file contains. The address may be relative to the file's
// URL.
QString resolveUrlRelativeToFile(const QString &address, const QString &fileUrl);
// Returns false if the name contains a path, so that a downloaded file can't be written outside its folder.
bool isPlainFileName(const QString &name);
