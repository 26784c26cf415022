#pragma once

#include "base/timer.h"
#include "hotel/workstation/zip_archive_reader.h"
#include "remote/http.h"

// Lists that the front desk needs if the server can't be reached: the guests in the house, the free rooms and the
// expected arrivals. While a user is logged in, they are downloaded every few minutes and stored as an encrypted file.
class EmergencyPlanUtil : public QObject
{
    Q_OBJECT

public:
    static EmergencyPlanUtil &getInstance();

    // A setting contains the number of minutes between two downloads. These functions return its key and its value. The
    // value is 0 if the downloads are switched off.
    static QString getEmergency_treatment(const QString &hotelCode, bool training);
    static int downloadIntervalMinutes(const QString &hotelCode, bool training);

    // Starts or stops the downloads, depending on the setting. To be called after each login, and after the setting was
    // changed.
    void start();
    void stop();

    static QString archivePath(const QString &hotelCode, bool training);
    static ZipArchiveReader decryptoFile(const QString &path);
    // Returns the title of a list. `fileName` is its name in the archive.
    static QString titleOfListFile(const QString &fileName);

private:
    EmergencyPlanUtil();
    void download();

    PeriodicTask periodicDownloadTask;
    bool isDownloading = false;
};
