#pragma once

#include "base/entity.h"
#include "base/record.h"
#include "local/codes/code_tables.h"

// Search criteria for available room types, rate codes or hourly rates. `corCode` is the id of a company, and
// `centerCode` that of a booking centre. `isWalkIn`, `showPrice`, `fillType` and `isAdd` are the same in all requests.
struct RateQueryDto : Record
{
    Q_GADGET
    Q_CLASSINFO("package", "com.ostrel.dto")
    FIELDS(QDateTime, arr, dep)
    FIELD(Num, dateDayCount, 1)
    FIELDS(QString, childrenCount, personCount)
    FIELD(Num, roomCount)
    FIELDS(QString, rmtypes, roomPriceBegin, roomPriceEnd, rateCodes, guestCode, corCode, agentCode, centerCode, nego,
           hasHalt)
    FIELD(QString, isWalkIn, "F")
    FIELD(QString, showPrice, "first")
    FIELD(QString, fillType, "ratecode")
    FIELDS(QString, cardNo, guestName, salesChannel)
    FIELD(bool, isAdd, true)
    FIELD(bool, isGroupCompany)
    FIELD(QString, rsvClass)
};

// A rate code, which is a price list. Its prices are CodeRatecodeDetail.
struct CodeRatecode : OperationInfo
{
    Q_GADGET
    FIELDS_WITH_DEFAULT(QString, "", code, category, descript, descriptEn)
    FIELD(QString, parentCode)
    FIELDS_WITH_DEFAULT(QString, "", src, market)
    FIELD(QString, cmsCode)
    FIELD(QString, packages, "")
    FIELDS(QString, amenities, depositRule, cancelRule)
    FIELDS(QDateTime, dateBegin, dateEnd)
    FIELDS(int, advMin, advMax, stayMin, stayMax)
    FIELDS(Money, multi, addition)
    FIELDS(QString, roundSize, roundTail, taCode)
    FIELDS_WITH_DEFAULT(QString, "F", isNego, isHouseuse, isDayuse, isComplimentary, isSecret, isGroup)
    FIELD(QString, groupCode)
    FIELD(QString, extraFlag, "")
    FIELD(QString, remark)
    FIELD(QString, isHalt, "F")
    FIELD(int, listOrder, 100)
    FIELD(QString, codeType, "1")
    FIELD(QString, isLocalModify, "F")
};

// The price of a rate code for one room type and one day.
struct CodeRatecodeDetail : OperationInfo
{
    Q_GADGET
    FIELD(QString, code, "")
    FIELD(QDateTime, date)
    FIELD(QString, rmtype, "")
    FIELD(Money, rate1, 0)             // the price
    FIELDS(Money, rate2, rate3, rate4) // not used by this program
    FIELD(Money, extraRate, 0)
    FIELDS_WITH_DEFAULT(QString, "", market, src, packages)
    FIELD(QString, isGroup, "F")
};

// The price for one weekday, when prices are changed for a period. Sunday is 0.
struct Sdetail : Record
{
    Q_GADGET
    Q_CLASSINFO("package", "com.ostrel.dto")
    FIELDS(QString, rate1, extraRate, packages, week, multi, addition)
};

// A request to change the prices of a rate code for a period.
struct CodeRatecodeDetailDtoS : Record
{
    Q_GADGET
    Q_CLASSINFO("package", "com.ostrel.dto")
    FIELD(QString, rateCodeLogid)
    FIELDS(QDateTime, dateBegin, dateEnd)
    FIELDS(QString, market, src, rmtypes, hotelId, hotelGroupId, ratecode)
    FIELD(QString, roundTail, "NORMAL")
    FIELD(QString, roundSize, "0.00")
    FIELD(bool, isEffect)
    FIELD(QDateTime, effectDate)
    FIELD(QList<Sdetail>, sDetails)
};

// An hourly rate. `baseRate` is the price for the first `baseHour` hours, and `unitRate` that of each further unit.
// RoomTypeHourDto is the same for one room type.
struct RateCodeHourDto : Record
{
    Q_GADGET
    Q_CLASSINFO("package", "com.ostrel.dto")
    FIELDS(QString, code, descript, descriptEn, market, src)
    FIELDS(Num, baseRate, baseHour, unitRate)
    FIELD(QString, openTime)
    FIELD(Num, maxHour)
};

struct RoomTypeHourDto : Record
{
    Q_GADGET
    Q_CLASSINFO("package", "com.ostrel.dto")
    FIELDS(QString, rmtype, descript, descriptEn)
    FIELDS(Num, baseRate, baseHour, unitRate)
    FIELD(int, sellable)
    FIELDS(QString, rateCode, openTime)
    FIELD(Num, listOrder)
};

// The hourly price of a room type.
struct RoomDayuseDefine : OperationInfo
{
    Q_GADGET
    FIELDS(QString, rmType, rateCode)
    FIELDS(Money, baseHour, baseRate, unitHour, unitRate, maxHour)
    FIELDS(QString, openTime, isHalt)
    FIELD(int, listOrder)
};

// A day use with its price.
struct DayUseCheckDto : Record
{
    Q_GADGET
    Q_CLASSINFO("package", "com.ostrel.dto")
    FIELDS(QString, accnt, name, rmno, rsvClass)
    FIELDS(QDateTime, arr, dep)
    FIELDS(QString, rmType, sta, masterId, rsvId, remark, rate, charge, addRoomNum)
    PART(RoomDayuseDefine, roomDayuseDefine)
};

// The number of rooms by which a room type may be overbooked.
struct RsvLimitQueryDto : Record
{
    Q_GADGET
    Q_CLASSINFO("package", "com.ostrel.dto")
    FIELDS(QDateTime, startDate, endDate)
    FIELDS(QString, day, roomClass, roomType, overBookingNum)
};

struct RmtypeControlNumDto : BaseEntity
{
    Q_GADGET
    Q_CLASSINFO("package", "com.ostrel.dto")
    FIELD(QList<RoomType>, roomTypes)
    FIELDS(QString, isRoomGlobleControl, roomGlobleOverbookNum)
};
