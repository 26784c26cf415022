#pragma once

#include "remote/service.h"

// Copies the hotel's code tables, such as room types and payment methods, from the server to the local database. This
// happens in a background thread. Until all new rows are stored, the program still reads the old ones.
class SyncDBUtil : public QObject
{
    Q_OBJECT

public:
    // Selects the local database and the texts of a hotel or its training system. Each hotel has its own files, because
    // another instance of the program may be used for another hotel at the same time.
    static void selectHotelDatabaseAndTexts(const QString &hotelCode, bool training = false);
    // Fetches the tables that have changed. Fetches all tables if the local database is new, or if the setting
    // "db_build_flag" is "true". Emits syncSuccess or syncFailed at the end.
    void run();
    // Called when the server has announced that a table was changed. If the local copy is older, begins to fetch the
    // table and returns true.
    bool asyncCode(const HotelIds &hotel, const QString &entityName, const QDateTime &modifyDatetime);
    // Clears the cached rows if another instance of the program on this workstation has updated the database.
    static void clearCacheIfTablesChanged();

Q_SIGNALS:
    void progressChanged(int percent);
    void syncSuccess();
    // The program can go on with the old tables.
    void syncFailed(const QString &message);

private:
    struct TableRequest;
    void storeReply(const TableRequest &request, const QByteArray &compressed);
    void handleFault(const Fault &fault);
};
