#pragma once

#include "base/entity.h"
#include "base/record.h"

// A scanned identity document. The values of `picType` and `masterType` are in InterfacePictureConstant.
struct InterfacePicture : OperationInfo
{
    Q_GADGET
    FIELDS(QString, picType, name)
    FIELD(QString, remark, QStringLiteral("")) // first letter of `masterType`, followed by `masterId`
    FIELDS(QString, masterType, masterId, scanText)
    FIELD(QByteArray, scanPic)
    FIELDS(QString, stationId, linkUser)
    FIELD(QDateTime, linkDatetime)
    FIELD(QString, groupAccnt)
};

// Defines which external system is notified of an event in the hotel. For example, the telephone system may have to
// know of every check-in.
// `bizpoint` is the code of the event, and `intCode` the code of the external system.
struct InterfaceMap : EntityInfo
{
    Q_GADGET
    FIELD(QString, createUser)
    FIELD(QDateTime, createDatetime)
    FIELD(QString, modifyUser)
    FIELD(QDateTime, modifyDatetime)
    FIELDS(QString, bizpoint, intCode, argsList, isHalt)
};

// A command that was sent to an external system for a room, and its result.
struct InterfaceCmd : OperationInfo
{
    Q_GADGET
    FIELDS(QString, rmno, accnt, intCode, intCmd, cmdName, argsList, isDone, intResult)
};

// Something that an external system has to do for a room, such as a wake-up call.
struct InterfaceAction : OperationInfo
{
    Q_GADGET
    FIELDS(QString, accnt, rmtype, rmno, rmnoTo, intType, intCmd, isDone)
    FIELD(QDateTime, wakeTime)
};

// Maps a code of the restaurant's point-of-sale system to the hotel's own code.
struct PosInterfaceMap : OperationInfo
{
    Q_GADGET
    FIELDS(QString, code, linkType, descript, descriptEn, posCode, sysCode)
};
