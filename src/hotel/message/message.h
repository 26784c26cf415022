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
    FIELD(Num, timestamp)  // time of the server's clock, in milliseconds
    FIELD(Num, timeToLive) // in milliseconds

    // Values of `timeToLive` that aren't a duration. Undelivered: the guest hasn't got the message yet.
    static constexpr int Done = 0, Undelivered = -1;
    bool isDone() const { return timeToLive == Done; }
};

// A reminder for the front desk, such as for a guest's wake-up call. `times` is the time at which it rings.
struct AlarmClock : OperationInfo
{
    Q_GADGET
    FIELDS(QString, fromClient, toClient, header, body)
    FIELD(Num, accnt)
    FIELD(QDateTime, times)
    FIELDS(Num, timestamp, timeToLive)

    // Updates the room number at the beginning of the text, because the guest may have moved to another room. `guest`
    // is the current room and name, such as "301 Smith".
    void updateRoomNumber(const QString &guest);
};

// A message that the front desk has to pass on to a guest.
struct MessageLocator : OperationInfo
{
    Q_GADGET
    FIELD(QString, msgType, QStringLiteral(""))
    static constexpr QLatin1String Pending{"I"}; // value of `sta` until the guest has got the message
    FIELD(QString, sta, Pending)
    FIELD(QString, lamp, QStringLiteral("INIT"))
    FIELD(QString, accntType, QStringLiteral(""))
    FIELD(Num, accnt, 0)
    FIELD(QString, content, QStringLiteral(""))
    FIELDS(QDateTime, activeBegin, activeEnd)
    FIELD(QString, printUser, QStringLiteral(""))
    FIELD(QDateTime, printDatetime)
};

// A note for the front desk that is shown when a stay is opened.
struct Alerts : OperationInfo
{
    Q_GADGET
    FIELDS(QString, sta, masterType)
    FIELD(Num, masterId)
    FIELDS(QString, alertType, remark, deleteUser)
    FIELD(QDateTime, deleteDatetime)
};
