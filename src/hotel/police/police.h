#pragma once

#include "base/entity.h"
#include "local/codes/fields.h"

// A guest as the police's own machine is told of him. Dates are "YYYYMMDD", times "YYYYMMDDJJNNSS".
struct PoliceDto : Record
{
    Q_GADGET
    Q_CLASSINFO("package", "com.ostrel.dto")
    Q_CLASSINFO("index_1", "id,flag")
    FIELD(QString, uid)
    FIELDS(int, , checked, processTimes)
    FIELD(QString, flag) // "checkin" or "checkout"
    FIELD(Num, id)       // the stay
    FIELDS(QString, , name, sex, race, birth, idType, idNo, division, address, arr, dep, rmno)
    FIELD(QByteArray, pic)
    FIELD(bool, urlCheck)
    FIELDS(QString, , systemId, wwm, wwx, qzyxq, gj, jddw, qzzl, rjka, qzNo, qzsq)
};

// A guest whom the police know already, and what the hotel knows of the room.
struct PoliceGuestLog : OperationInfo
{
    Q_GADGET
    FIELDS(QString, , serialNo, rmno, rmtype)
    FIELDS(QDateTime, , arr, dep)
    FIELDS(QString, , name, idCode, idNo, sex)
    FIELD(QDateTime, birth)
    FIELDS(QString, , address, race, country, division, remark)
    FIELD(QString, isAllowFlag) // "F": the hotel has no such room
    FIELD(QString, isDone)      // "T": was checked in from here
    FIELD(QString, hasLive)     // "T": somebody lives there, in the stay hasMasterId
    FIELDS(QString, , hasMasterId, cardNo, rateCode, masterId)
};

// A picture of a guest's document that waits for the stay to be saved.
struct PolicePicDto : Record
{
    Q_GADGET
    Q_CLASSINFO("package", "com.ostrel.dto")
    FIELD(Num, masterId)
    FIELD(QByteArray, pic)
};
