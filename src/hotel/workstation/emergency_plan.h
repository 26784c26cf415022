#pragma once

#include "base/timer.h"
#include "hotel/workstation/zip_file.h"
#include "remote/http.h"

// The hotel's lists for the hour when its server can't be reached: who is in the house, which rooms are free, who is to
// come. While somebody is logged in, the newest ones are fetched every few minutes; they stay on the disk as the server
// encrypted them, and are opened in memory only.
class EmergencyPlanUtil : public QObject
{
    Q_OBJECT

public:
    static EmergencyPlanUtil &getInstance();

    // The stored setting with the minutes between two downloads, and those minutes; 0: switched off.
    static QString getEmergency_treatment(const QString &hotelCode, bool training);
    static int downloadInterval(const QString &hotelCode, bool training);

    // Follows the setting; to be called after each login and when the setting changed.
    void start();
    void stop();

    // Where the newest archive of a hotel lies.
    static QString archivePath(const QString &hotelCode, bool training);
    static ZipFile decryptoFile(const QString &path);
    // What a list is called on screen.
    static QString listTitle(const QString &entry);

private:
    EmergencyPlanUtil();
    void download();

    PeriodicTask job;
    bool isDownloading = false;
};
