#pragma once

#include <QObject>

// Updates one thing from the server: the program, its resource files or the hotel's own texts.
class UpdateStep : public QObject
{
    Q_OBJECT

public:
    virtual void check() = 0;
    // Downloads the update that check() found.
    virtual void update() = 0;

    bool available = false;
    bool force = false; // the user can't log in without this update

Q_SIGNALS:
    void checkResult();
    void checkFault();
    void updateProgress(int percent, const QString &file);
    void updateResult();
    void updateFault();
};

// Returns the absolute URL for an address in a file. The address may be relative to the file's own URL.
QString resolveUrl(const QString &address, const QString &file);
// Returns false if the name contains a path, so that a downloaded file can't be written outside its folder.
bool isPlainFileName(const QString &name);
