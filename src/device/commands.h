#pragma once

#include "base/value.h"
#include "device/device_channel.h"

#include <QDateTime>
#include <QVariant>

// Where a command comes from: the hotel, the workstation and its user.
struct CommandOrigin
{
    Num hotelGroupId, hotelId, workStationId;
    QString workStationCode, userCode;
};

// A bill or report that the hotel's server lays out.
struct ReportDocument
{
    QString code;
    QString dataId{}; // the record it is about
    QString listMetaCode{}, filterSql{};
    QVariantMap parameters{};
    QString language{};
    QString name{}; // for the user
};

struct DoorCardJob
{
    QString rmno{}, lockNo{}, cardType{}; // "true": a new card, else a copy
    QDateTime arr{}, dep{};
    QString name{}, lotno{}, building{}, floor{}, accnt{}, vyRsvNo{};
    QString extFlag{}; // of the lock, for an encoder that is reached directly
};

// A card that belongs to no stay.
struct SpecialCard
{
    QString kind; // "2" manager, "3" time, "4" setting
    QString port, no, type;
};

struct PoliceReport
{
    QString flag; // "checkin" or "checkout"
    QString masterId, name, sex, race, birth, idCode, idNo, division, street, arr, dep, rmno;
    bool operator==(const PoliceReport &) const = default;
};

namespace IntSocketUtil {

DeviceCommand printReport(const CommandOrigin &place, const ReportDocument &report);
DeviceCommand printBill(const CommandOrigin &place, const ReportDocument &bill, int copies = 1);
DeviceCommand printFile(const QByteArray &file);
DeviceCommand printFile2(const QString &text, int number, const QByteArray &file);

DeviceCommand scanIdCard(const QString &command = QStringLiteral("E"), int number = 10); // reads the document
DeviceCommand scanIdCardPic(const QString &idNo, const QString &command = QStringLiteral("F"));
DeviceCommand scanPolice(const QString &command = QStringLiteral("M"), int number = 10); // who is registered there
DeviceCommand policeInfo(const PoliceReport &report);

// "3" writes the data, "4" reads, "5" prints data and text on a visual card.
DeviceCommand memCard(const QString &operation, const QString &data = {}, const QString &text = {});
// "10" or "40" writes a card, "20" reads the one on the encoder, "30" cancels it.
DeviceCommand doorCard(const QString &operation, const DoorCardJob &card = {},
                       const std::optional<SpecialCard> &special = {});
// The same to an encoder that is reached without the gateway. It may be told which card is cancelled.
DeviceCommand directDoorCard(const QString &operation, const DoorCardJob &card = {});

DeviceCommand ipdaSignature(const CommandOrigin &place, const ReportDocument &bill);
// The pad captures a signature ("10"), shows the signed document ("20") or closes it ("30"). It is shown a file of the
// folder that it shares with this program.
DeviceCommand wacomSignature(const QString &operation, const CommandOrigin &place, const QString &path = {});
DeviceCommand helper(const QString &operation); // "10" hands the guest's screen over

DeviceCommand bursarOut(int number, const QStringList &texts);
// These two go out as they are.
DeviceCommand bursarOut1(const QStringList &fields);
DeviceCommand posSend(QLatin1String channel, const QString &text);

} // namespace IntSocketUtil
