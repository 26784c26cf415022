#pragma once

#include "base/entity.h"
#include "base/record.h"

// A message to users or workstations.
struct AsyncMessage : OperationInfo
{
    Q_GADGET
    Q_CLASSINFO("index_1", "hotelGroupId,hotelId,timestamp")
    // Messages between programs have the header "CODE_SYNC" or "LocalStoreDB". Announcements for the top bar begin with
    // "MARQUEE". All others are for users.
    FIELD(QString, header)
    FIELD(QString, fromClient)
    // The receivers, separated by ",": codes of users, "DEP:" with a department, or workstations. Empty for everybody.
    FIELD(QString, toClient)
    FIELD(QString, body)
    FIELD(Num, timestamp) // time of the server's clock, in milliseconds
    // In milliseconds, or one of these states: a user has read the message, or a guest hasn't got it yet.
    static constexpr int Done = 0, Undelivered = -1;
    FIELD(Num, timeToLive)

    bool isDone() const { return timeToLive == Done; }
};

// A reminder for the front desk, such as for a guest's wake-up call.
struct AlarmClock : OperationInfo
{
    Q_GADGET
    FIELDS(QString, fromClient, toClient, header, body)
    FIELD(Num, accnt)                  // id of the stay
    FIELD(QDateTime, times)            // when it rings
    FIELDS(Num, timestamp, timeToLive) // as in AsyncMessage

    // Updates the room number at the beginning of the text, because the guest may have moved to another room.
    // `roomAndName` is the guest's current room and name, such as "301 Smith".
    void updateRoomNumber(const QString &roomAndName);
};

// A message that the front desk has to pass on to a guest.
struct MessageLocator : OperationInfo
{
    Q_GADGET
    FIELD(QString, msgType, QStringLiteral(""))
    static constexpr QLatin1String Pending{"I"}; // value of `sta` until the guest has got the message
    FIELD(QString, sta, Pending)
    FIELD(QString, lamp, QStringLiteral("INIT"))  // not used by this program
    FIELD(QString, accntType, QStringLiteral("")) // "MASTER" if `accnt` is the id of a stay
    FIELD(Num, accnt, 0)
    FIELD(QString, content, QStringLiteral(""))
    FIELDS(QDateTime, activeBegin, activeEnd) // when the guest should get the message
    FIELD(QString, printUser, QStringLiteral(""))
    FIELD(QDateTime, printDatetime)
};

// A note for the front desk that is shown when a stay is opened.
struct Alerts : OperationInfo
{
    Q_GADGET
    FIELD(QString, sta)
    FIELD(QString, masterType) // "MASTER" if `masterId` is the id of a stay
    FIELD(Num, masterId)
    FIELDS(QString, alertType, remark, deleteUser)
    FIELD(QDateTime, deleteDatetime)
};
