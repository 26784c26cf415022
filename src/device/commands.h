#pragma once

#include "base/value.h"
#include "device/device_channel.h"

#include <QDateTime>
#include <QVariant>

struct WorkstationAndUser
{
    Num hotelGroupId, hotelId, workStationId;
    QString workStationCode, userCode;
};

// A bill or report. The server creates the document from this data.
struct BillOrReportRequest
{
    QString code;
    QString printedRecordId{};           // the id of the record that the document shows
    QString listMetaCode{}, filterSql{}; // the server's list with the rows, and an SQL condition for it
    QVariantMap parameters{};
    QString language{};
    QString name{}; // for messages to the user
};

struct DoorCardData
{
    QString rmno{}, lockNo{}, cardType{}; // `cardType` is "true" for a new card, not a copy
    QDateTime arr{}, dep{};
    QString name{}, lotno{}, building{}, floor{}, accnt{}; // `lotno` is the serial number of the card
    QString vyRsvNo{};                                     // number of the reservation in the central booking system
    QString extFlag{}; // the lock's flag, only for an encoder that is connected without the device gateway
};

// What the encoder does with the card that lies on it.
namespace DoorCardOperation {
inline constexpr QLatin1String Write{"10"}, Read{"20"}, Cancel{"30"};
inline constexpr QLatin1String WriteAndReportOverwritten{"40"}; // the reply also contains the card's earlier data
} // namespace DoorCardOperation

// What the member-card reader does with a card.
namespace MemberCardOperation {
inline constexpr QLatin1String Write{"3"}, Read{"4"}, PrintOnSurface{"5"};
} // namespace MemberCardOperation

// What the signature pad does with a document.
namespace SignaturePadOperation {
inline constexpr QLatin1String CaptureSignature{"10"}, ShowSigned{"20"}, Close{"30"};
} // namespace SignaturePadOperation

// A door card that isn't for a guest.
struct StaffDoorCard
{
    QString kind;           // "2" for a manager, "3" to set a lock's time, "4" to change its settings
    QString port, no, type; // port of the encoder, number and type of the card
};

struct PoliceReport
{
    QString flag;     // "checkin" or "checkout"
    QString masterId; // id of the stay
    QString name, sex, race, birth;
    QString idCode, idNo;     // kind and number of the identity document
    QString division, street; // the region and the rest of the address
    QString arr, dep, rmno;
    bool operator==(const PoliceReport &) const = default;
};

namespace IntSocketUtil {

DeviceCommand printReport(const WorkstationAndUser &origin, const BillOrReportRequest &report);
DeviceCommand printBill(const WorkstationAndUser &origin, const BillOrReportRequest &bill, int copies = 1);
DeviceCommand printFile(const QByteArray &file);
// Also sends a text and a number. No screen uses this command.
DeviceCommand printFile2(const QString &text, int number, const QByteArray &file);

// The letter `command` selects what the device does. It gets `number` as it is.
DeviceCommand scanIdCard(const QString &command = QStringLiteral("E"), int number = 10);        // reads the document
DeviceCommand scanIdCardPic(const QString &idNo, const QString &command = QStringLiteral("F")); // reads its photo
DeviceCommand scanPolice(const QString &command = QStringLiteral("M"), int number = 10); // reads the registered guests
DeviceCommand policeInfo(const PoliceReport &report);

// `operation` is one of MemberCardOperation. `text` is only for the surface of the card.
DeviceCommand memCard(const QString &operation, const QString &data = {}, const QString &text = {});
// `operation` is one of DoorCardOperation.
DeviceCommand doorCard(const QString &operation, const DoorCardData &card = {},
                       const std::optional<StaffDoorCard> &staffCard = {});
// Like doorCard(), but for an encoder that is connected without the device gateway. To cancel a card, `card` can also
// name its room and its lock.
DeviceCommand createCommandForDirectEncoder(const QString &operation, const DoorCardData &card = {});

// Shows a bill on the signing tablet, so that the guest signs it.
DeviceCommand ipdaSignature(const WorkstationAndUser &origin, const BillOrReportRequest &bill);
// `operation` is one of SignaturePadOperation. `path` is the document, in a folder that the signature pad can read.
DeviceCommand wacomSignature(const QString &operation, const WorkstationAndUser &origin, const QString &path = {});
DeviceCommand helper(const QString &operation); // "10" shows this program on the guest's screen

// Sends an accounting voucher. No screen uses these two commands.
DeviceCommand bursarOut(int number, const QStringList &texts);
// In this function and the next one, a text may already contain several fields, separated by "|".
DeviceCommand bursarOut1(const QStringList &fields);
DeviceCommand posSend(QLatin1String channel, const QString &text);

} // namespace IntSocketUtil
