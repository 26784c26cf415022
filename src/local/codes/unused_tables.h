#pragma once

#include "base/entity.h"
#include "base/record.h"

// These tables are copied from the server like all others, but no screen uses them yet. Their fields and default values
// are those of the server.

struct CodeCurrency : OperationInfo
{
    Q_GADGET
    Q_CLASSINFO("index_1", "hotelGroupId,hotelId,code")
    Q_CLASSINFO("index_2", "hotelGroupId,hotelId,descript")
    FIELDS_WITH_DEFAULT(QString, "", code, descript, descriptEn)
    FIELDS_WITH_DEFAULT(Money, 0, discount, base)
    FIELDS_WITH_DEFAULT(Num, 0, buyingRate, cashBuyingRate, sellingRate)
    FIELD(QString, isHalt, "F")
    FIELD(int, listOrder, 0)
};

struct CodeRentalShowPeriod : OperationInfo
{
    Q_GADGET
    Q_CLASSINFO("index_1", "hotelGroupId,hotelId,code,timeBegin")
    FIELDS_WITH_DEFAULT(QString, "", code, parentCode, descript, descriptEn, timeBegin, timeEnd)
    FIELDS_WITH_DEFAULT(QString, "F", isGroup, isHalt)
    FIELDS(QString, groupCode, codeType, isIndependent)
    FIELD(int, listOrder, 0)
};

struct CodeRound : OperationInfo
{
    Q_GADGET
    Q_CLASSINFO("index_1", "hotelGroupId,hotelId,code")
    FIELDS_WITH_DEFAULT(QString, "", code, descript)
    FIELD(QString, descriptEn)
    FIELD(QString, roundSize, "0.01")
    FIELD(QString, roundTail, "NORMAL")
};

struct ShortcutKey : OperationInfo
{
    Q_GADGET
    Q_CLASSINFO("index_1", "hotelGroupId,hotelId,ctrl,shift,alt,keycode")
    FIELDS_WITH_DEFAULT(QString, "F", ctrl, shift, alt)
    FIELD(int, keycode, 0)
    FIELD(QString, descript, "")
    FIELD(QString, toolbarCode)
};

struct TabToolbar : OperationInfo
{
    Q_GADGET
    Q_CLASSINFO("index_1", "hotelGroupId,hotelId,winName")
    Q_CLASSINFO("index_2", "hotelGroupId,hotelId,category")
    Q_CLASSINFO("index_3", "hotelGroupId,hotelId,entityType")
    Q_CLASSINFO("index_4", "hotelGroupId,hotelId,entityPeriod")
    Q_CLASSINFO("index_5", "hotelGroupId,hotelId,entityStatus")
    FIELDS(QString, winName, code, descript, descriptEn, category, entityType, entityPeriod, pageStatus, entityStatus,
           isHalt)
    FIELDS_WITH_DEFAULT(QString, "''", functionName, winUrl)
    FIELD(QString, winType, "win")
    FIELD(QString, winPara, "''''''''")
    FIELD(int, listOrder, 0)
};

struct Toolbar : OperationInfo
{
    Q_GADGET
    Q_CLASSINFO("index_1", "hotelGroupId,hotelId,appCode,parentCode,code")
    FIELDS_WITH_DEFAULT(QString, "", appCode, code, parentCode, descript, descriptEn, winType, winName, winPara)
    FIELDS_WITH_DEFAULT(QString, "T", isShow, isMenu, isToolbar)
    FIELDS_WITH_DEFAULT(QString, " ", authCode, licCode)
    FIELD(QString, isMulti, "F")
    FIELD(QString, picture)
    FIELD(int, listOrder, 0)
};

struct SysConstraint : OperationInfo
{
    Q_GADGET
    Q_CLASSINFO("index_1", "hotelGroupId,hotelId,parentCode,code")
    FIELDS_WITH_DEFAULT(QString, "", code, parentCode, descript, descriptEn, enabled)
    FIELDS(QString, valueDefault, valueCheck)
    FIELD(QString, isHalt, "F")
    FIELD(int, listOrder, 0)
};

struct SysConstraintRule : OperationInfo
{
    Q_GADGET
    Q_CLASSINFO("index_1", "hotelGroupId,hotelId,code")
    FIELDS_WITH_DEFAULT(QString, "", code, category, descript, descriptEn, rule)
    FIELD(QString, isHalt, "F")
};

struct MrtReport : OperationInfo
{
    Q_GADGET
    Q_CLASSINFO("index_1", "hotelGroupId,hotelId,code")
    FIELDS(QString, code, reportString)
};

struct PhoneCallno : OperationInfo
{
    Q_GADGET
    Q_CLASSINFO("index_1", "hotelGroupId,hotelId,code")
    FIELDS_WITH_DEFAULT(QString, "", code, descript, callnoType)
    FIELD(QString, descriptEn)
};

struct PhoneChargeCode : OperationInfo
{
    Q_GADGET
    Q_CLASSINFO("index_1", "hotelGroupId,hotelId,code")
    FIELDS_WITH_DEFAULT(QString, "", code, descript)
    FIELD(QString, descriptEn)
    FIELDS_WITH_DEFAULT(Num, 0, minBegin, sndDelay, sndBase, sndStep, sndTime)
    FIELD(Num, minEnd, 99999)
    FIELDS_WITH_DEFAULT(Money, 0, baseFee, stepRate, sumFee)
};

struct PhoneParams : OperationInfo
{
    Q_GADGET
    Q_CLASSINFO("index_1", "hotelGroupId,hotelId,extnoType,extno,callnoType,callno")
    FIELDS_WITH_DEFAULT(QString, "", extnoType, extno, callnoType, callno, chargeCode, serviceCode, roundCode)
};

struct PhonePeriodDiscount : OperationInfo
{
    Q_GADGET
    Q_CLASSINFO("index_1", "hotelGroupId,hotelId,code")
    FIELDS_WITH_DEFAULT(QString, "", code, descript, periodCode, periodDefine)
    FIELD(QString, descriptEn)
    FIELDS(QDateTime, timeBegin, timeEnd)
    FIELD(Money, discRate, 1)
};

struct PhoneServiceCode : OperationInfo
{
    Q_GADGET
    Q_CLASSINFO("index_1", "hotelGroupId,hotelId,code")
    FIELD(QString, code, "")
    FIELD(Money, realRate, 1)
    FIELDS_WITH_DEFAULT(Money, 0, srvRate, minSrvFee, dialFee, extFee, otherFee)
};

struct PosSortAll : OperationInfo
{
    Q_GADGET
    FIELDS(QString, code, descript, descriptEn, pluCode, condst, tocode, isHalt, listOrder, codeType, groupCode,
           isGroup)
    FIELD(int, itemNum, 0)
};

struct PosPluAll : OperationInfo
{
    Q_GADGET
    FIELDS(QString, code, sortCode, descript, descriptEn, helpcode, price, unit, costPrice, mode, menu, flag, condGp1,
           tocode, timeCode, ptNum, hasPic, picPath1, isCentral, introduction, pluMaterial, remark)
    FIELDS(QString, isHalt, listOrder, codeType, groupCode, isGroup)
    FIELD(bool, itemClear, false)
    FIELD(int, itemNum, -1)
};

struct PosCondst : OperationInfo
{
    Q_GADGET
    FIELDS(QString, code, descript, descriptEn, pccode, sortCode, isHalt, listOrder, codeType, groupCode, isGroup)
    FIELD(int, itemNum, 0)
};

struct PosConddtl : OperationInfo
{
    Q_GADGET
    FIELDS(QString, code, descript, descriptEn, helpcode, unit, price, empflag, barflag, condstCode, empid, logid,
           wpcode, numbmode, number, ratemode, dscmode, dscrate, paycode, billprint, isHalt, kitchenmsg)
    FIELDS(QString, listOrder, codeType, groupCode, isGroup)
    FIELD(QDateTime, date)
};

struct PosPccodeNote : OperationInfo
{
    Q_GADGET
    FIELDS(QString, pccode, noteCode, isHalt, listOrder, isGroup, groupCode, codeType)
};

struct UserPosAuth : OperationInfo
{
    Q_GADGET
    FIELDS(QString, appCode, code, parentCode, descript, descriptEn, authFlag, isHalt, listOrder)
};

struct UserPosAuthUserAuth : OperationInfo
{
    Q_GADGET
    FIELDS(QString, userCode, roleCode, authCode, authHotelGroupId, authHotelId)
};

struct PosIp : OperationInfo
{
    Q_GADGET
    FIELDS(QString, code, descript, serverIp)
};

QList<const RecordType *> downloadedButUnusedTableTypes();
