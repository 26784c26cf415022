#pragma once

#include "base/entity.h"

// A scanned identity document.
struct InterfacePicture : OperationInfo
{
    Q_GADGET
    FIELD(QString, picType)
    FIELD(QString, name)
    FIELD(QString, remark, QStringLiteral("")) // first letter of masterType and the owner's id
    FIELD(QString, masterType)
    FIELD(QString, masterId)
    FIELD(QString, scanText)
    FIELD(QByteArray, scanPic)
    FIELD(QString, stationId)
    FIELD(QString, linkUser)
    FIELD(QDateTime, linkDatetime)
    FIELD(QString, groupAccnt)
};

// Which outside interface is told of what.
struct InterfaceMap : EntityInfo
{
    Q_GADGET
    FIELD(QString, createUser)
    FIELD(QDateTime, createDatetime)
    FIELD(QString, modifyUser)
    FIELD(QDateTime, modifyDatetime)
    FIELD(QString, bizpoint)
    FIELD(QString, intCode)
    FIELD(QString, argsList)
    FIELD(QString, isHalt)
};

struct InterfaceCmd : OperationInfo
{
    Q_GADGET
    FIELD(QString, rmno)
    FIELD(QString, accnt)
    FIELD(QString, intCode)
    FIELD(QString, intCmd)
    FIELD(QString, cmdName)
    FIELD(QString, argsList)
    FIELD(QString, isDone)
    FIELD(QString, intResult)
};

struct InterfaceAction : OperationInfo
{
    Q_GADGET
    FIELD(QString, accnt)
    FIELD(QString, rmtype)
    FIELD(QString, rmno)
    FIELD(QString, rmnoTo)
    FIELD(QString, intType)
    FIELD(QString, intCmd)
    FIELD(QString, isDone)
    FIELD(QDateTime, wakeTime)
};

// A code of the point of sale and what it is here.
struct PosInterfaceMap : OperationInfo
{
    Q_GADGET
    FIELD(QString, code)
    FIELD(QString, linkType)
    FIELD(QString, descript)
    FIELD(QString, descriptEn)
    FIELD(QString, posCode)
    FIELD(QString, sysCode)
};
