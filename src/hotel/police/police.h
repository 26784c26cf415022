#pragma once

#include "base/entity.h"
#include "base/record.h"

// A guest as reported to the local police system. Dates have the form "YYYYMMDD", times "YYYYMMDDhhmmss".
struct PoliceDto : Record
{
    Q_GADGET
    Q_CLASSINFO("package", "com.ostrel.dto")
    Q_CLASSINFO("index_1", "id,flag")
    FIELD(QString, uid)                // not used by this program
    FIELDS(int, checked, processTimes) // not used by this program
    FIELD(QString, flag)               // "checkin" or "checkout"
    FIELD(Num, id)                     // id of the stay
    FIELDS(QString, name, sex, race, birth, idType, idNo, division, address, arr, dep, rmno)
    FIELD(QByteArray, pic)
    FIELD(bool, urlCheck) // not used by this program
    // Names, nationality, visa and entry of a foreign guest. Not used by this program.
    FIELDS(QString, systemId, wwm, wwx, qzyxq, gj, jddw, qzzl, rjka, qzNo, qzsq)
};

// A guest who was registered with the police before the check-in. The server adds data about the room.
struct PoliceGuestLog : OperationInfo
{
    Q_GADGET
    FIELDS(QString, serialNo, rmno, rmtype)
    FIELDS(QDateTime, arr, dep)
    FIELDS(QString, name, idCode, idNo, sex)
    FIELD(QDateTime, birth)
    FIELDS(QString, address, race, country, division, remark)
    FIELD(QString, isAllowFlag)       // "F" if the hotel has no such room
    FIELD(QString, isDone)            // "T" once the guest was checked in from this record
    FIELD(QString, hasLive)           // "T" if the room is occupied
    FIELD(QString, hasMasterId)       // id of the stay that occupies the room
    FIELDS(QString, cardNo, rateCode) // member card of the guest, and its rate code
    FIELD(QString, masterId)          // not used by this program
};

// A picture of a guest's document, kept until the stay is saved.
struct PolicePicDto : Record
{
    Q_GADGET
    Q_CLASSINFO("package", "com.ostrel.dto")
    FIELD(Num, masterId)
    FIELD(QByteArray, pic)
};
