#pragma once

#include "device/device_channel.h"

#include <QDate>

// A guest as an identity document or the police registration system knows them.
struct ScannedGuest
{
    QString name;
    QString sex; // "1" or "2"
    QString race, address, idNo, country, idType;
    QString division; // the region that issued a national identity card
    QDate birth;
    QString rmno, serialNo; // from the police system only
    QString scanText;       // as the device sent it
    QByteArray pic{};       // arrives later
    QString name2{};        // in Latin letters, as the hotel spells it
};

namespace MasterUtil {

// The guests of a text reply of the scanner; none for any other reply.
QList<ScannedGuest> restrutScanData(const DeviceReply &reply);
// The same of the police system. Who has no year, month or day of birth there is left out, with a text for the user.
QList<ScannedGuest> restrutScanDataByDVRN(const DeviceReply &reply, QStringList &skipped);
// The photo of a photo reply, empty when there is none of that document; nothing for any other reply.
std::optional<QByteArray> scannedPhoto(const DeviceReply &reply);

} // namespace MasterUtil
