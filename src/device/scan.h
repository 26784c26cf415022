#pragma once

#include "device/device_channel.h"

#include <QDate>

// A guest's data from an identity document or the police registration system.
struct ScannedGuest
{
    QString name;
    QString sex; // StaticConst::SEX_MALE or SEX_FEMALE
    QString race, address, idNo, country, idType;
    QString division; // the region that issued a national identity card
    QDate birth;
    QString rmno, serialNo; // only from the police system
    QString scanText;       // the original text from the device
    QByteArray pic{};       // the photo, which arrives in a later reply
    QString name2{};        // in Latin letters, as the hotel spells it
};

namespace MasterUtil {

// Returns the guests in a text reply of the scanner; none for any other reply.
QList<ScannedGuest> restrutScanData(const DeviceReply &reply);
// Returns the guests in a reply of the police system, which this name calls DVRN. Guests without a complete date of
// birth are omitted. For each of them, `skipped` gets a message for the user.
QList<ScannedGuest> restrutScanDataByDVRN(const DeviceReply &reply, QStringList &skipped);
// Returns the photo in a reply: empty if the document has none, nullopt if the reply isn't about photos.
std::optional<QByteArray> scannedPhoto(const DeviceReply &reply);

} // namespace MasterUtil
