#pragma once

#include "base/entity.h"
#include "local/codes/fields.h"

// A message of the server to users or workstations.
struct AsyncMessage : OperationInfo
{
    Q_GADGET
    Q_CLASSINFO("index_1", "hotelGroupId,hotelId,timestamp")
    FIELD(QString, header) // kind: "CODE_SYNC", "LocalStoreDB", "MARQUEE..."; any other is for people
    FIELD(QString, fromClient)
    FIELD(QString, toClient) // user codes, "DEP:" and a department, workstations; empty: everyone
    FIELD(QString, body)
    FIELD(Num, timestamp)  // milliseconds by the server's clock
    FIELD(Num, timeToLive) // milliseconds; 0 once it is dealt with
};

struct AlarmClock : OperationInfo
{
    Q_GADGET
    FIELDS(QString, , fromClient, toClient, header, body)
    FIELD(Num, accnt)
    FIELD(QDateTime, times)
    FIELDS(Num, , timestamp, timeToLive)

    // A wake-up call says "301 Smith", and the guest may be "502 Smith" since.
    void updateRoomNumber(const QString &guest);
};

// A message left for a guest or an account.
struct MessageLocator : OperationInfo
{
    Q_GADGET
    FIELD(QString, msgType, QStringLiteral(""))
    FIELD(QString, sta, QStringLiteral("I")) // not yet conveyed
    FIELD(QString, lamp, QStringLiteral("INIT"))
    FIELD(QString, accntType, QStringLiteral(""))
    FIELD(Num, accnt, 0)
    FIELD(QString, content, QStringLiteral(""))
    FIELDS(QDateTime, , activeBegin, activeEnd)
    FIELD(QString, printUser, QStringLiteral(""))
    FIELD(QDateTime, printDatetime)
};

// What the desk is to know of a stay.
struct Alerts : OperationInfo
{
    Q_GADGET
    FIELDS(QString, , sta, masterType)
    FIELD(Num, masterId)
    FIELDS(QString, , alertType, remark, deleteUser)
    FIELD(QDateTime, deleteDatetime)
};
