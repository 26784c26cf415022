#pragma once

#include "remote/service.h"

// Keeps the hotel's code tables here as they are on the server. Rows are decoded and stored beside the main thread, and
// whoever reads goes on with the old ones until all new ones are there.
class SyncDBUtil : public QObject
{
    Q_OBJECT

public:
    // Reads and stores the tables and texts of this hotel from now on. Each has its own, and so have those who train:
    // another program on this workstation may work for another hotel.
    static void selectHotel(const QString &hotelCode, bool training = false);
    // Fetches what changed since the last time, or everything for another hotel, another database or when the setting
    // "db_build_flag" asks for it. Ends with syncSuccess or syncFailed.
    void run();
    // The server announced a change of a table: fetches it unless the one here is as new. Answers whether it does.
    bool asyncCode(const HotelIds &hotel, const QString &entityName, const QDateTime &modifyDatetime);
    // Another program on this workstation may have stored new tables: they are read anew then.
    static void reloadIfChanged();

Q_SIGNALS:
    void progress(int percent);
    void syncSuccess();
    // What was stored before is still there.
    void syncFailed(const QString &message);
};
