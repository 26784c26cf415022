#pragma once

#include "base/entity.h"
#include "base/record.h"
#include "local/codes/code_tables.h"

// Search criteria for available room types, rate codes or hourly rates.
struct RateQueryDto : Record
{
    Q_GADGET
    Q_CLASSINFO("package", "com.ostrel.dto")
    FIELDS(QDateTime, arr, dep)
    FIELD(Num, dateDayCount, 1) // number of nights
    FIELDS(QString, childrenCount, personCount)
    FIELD(Num, roomCount)
    FIELDS(QString, rmtypes, roomPriceBegin, roomPriceEnd, rateCodes, guestCode)
    FIELDS(QString, corCode, agentCode, centerCode) // ids of a company, a travel agent and a booking centre
    FIELDS(QString, nego, hasHalt)                  // not used by this program
    // These three are the same in all requests.
    FIELD(QString, isWalkIn, "F")
    FIELD(QString, showPrice, "first")
    FIELD(QString, fillType, "ratecode")
    FIELDS(QString, cardNo, guestName, salesChannel)
    FIELD(bool, isAdd, true)    // the same in all requests
    FIELD(bool, isGroupCompany) // whether the company was selected from those of the hotel group
    FIELD(QString, rsvClass)    // StayClass::DAY_USE for hourly rates
};

// A rate code, which is a price list. Its prices are CodeRatecodeDetail.
struct CodeRatecode : OperationInfo
{
    Q_GADGET
    FIELDS_WITH_DEFAULT(QString, "", code, category, descript, descriptEn)
    FIELD(QString, parentCode) // rate code from which this one derives its prices
    FIELDS_WITH_DEFAULT(QString, "", src, market)
    FIELD(QString, cmsCode)
    FIELD(QString, packages, "")
    FIELDS(QString, amenities, depositRule, cancelRule)
    FIELDS(QDateTime, dateBegin, dateEnd)                        // first and last day on which the rate code is valid
    FIELDS(int, advMin, advMax, stayMin, stayMax)                // not used by this program
    FIELDS(Money, multi, addition)                               // not used by this program
    FIELDS(QString, roundSize, roundTail)                        // always "0.00" and "NORMAL"
    FIELD(QString, taCode)                                       // not used by this program
    FIELD(QString, isNego, "F")                                  // whether the prices were negotiated with a company
    FIELD(QString, isHouseuse, "F")                              // not used by this program
    FIELD(QString, isDayuse, "F")                                // whether rooms are sold by the hour
    FIELDS_WITH_DEFAULT(QString, "F", isComplimentary, isSecret) // not used by this program
    FIELD(QString, isGroup, "F")                                 // "T" if the rate code belongs to the hotel group
    FIELD(QString, groupCode)
    FIELD(QString, extraFlag, "") // not used by this program
    FIELD(QString, remark)
    static constexpr QLatin1String WaitingForApproval{"X"}; // a value of `isHalt`, until a manager has approved it
    FIELD(QString, isHalt, "F")                             // "T" if the rate code isn't sold any more
    FIELD(int, listOrder, 100)
    FIELD(QString, codeType, "1")      // always the same
    FIELD(QString, isLocalModify, "F") // not used by this program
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
    FIELD(Money, extraRate, 0)         // not used by this program
    FIELDS_WITH_DEFAULT(QString, "", market, src, packages)
    FIELD(QString, isGroup, "F")
};

// The price for one weekday, when prices are changed for a period.
struct Sdetail : Record
{
    Q_GADGET
    Q_CLASSINFO("package", "com.ostrel.dto")
    FIELD(QString, rate1) // the price
    FIELDS(QString, extraRate, packages)
    FIELD(QString, week)             // number of the weekday; "0" is Sunday, unlike in RsvLimitQueryDto
    FIELDS(QString, multi, addition) // not used by this program
};

// A request to change the prices of a rate code for a period.
struct CodeRatecodeDetailDtoS : Record
{
    Q_GADGET
    Q_CLASSINFO("package", "com.ostrel.dto")
    FIELD(QString, rateCodeLogid) // not used by this program
    FIELDS(QDateTime, dateBegin, dateEnd)
    FIELDS(QString, market, src, rmtypes, hotelId, hotelGroupId, ratecode)
    // These four are the same in all requests.
    FIELD(QString, roundTail, "NORMAL")
    FIELD(QString, roundSize, "0.00")
    FIELD(bool, isEffect)
    FIELD(QDateTime, effectDate)
    FIELD(QList<Sdetail>, sDetails)
};

// An hourly rate.
struct RateCodeHourDto : Record
{
    Q_GADGET
    Q_CLASSINFO("package", "com.ostrel.dto")
    FIELDS(QString, code, descript, descriptEn, market, src)
    FIELDS(Num, baseRate, baseHour) // the price for the first hours, and their number
    FIELD(Num, unitRate)            // the price of each further unit
    FIELD(QString, openTime)        // when guests can arrive, for example "08:00-12:00,14:00-18:00"
    FIELD(Num, maxHour)             // longest duration; 0 is unlimited
};

// An hourly rate for one room type.
struct RoomTypeHourDto : Record
{
    Q_GADGET
    Q_CLASSINFO("package", "com.ostrel.dto")
    FIELDS(QString, rmtype, descript, descriptEn)
    FIELDS(Num, baseRate, baseHour) // the price for the first hours, and their number
    FIELD(Num, unitRate)            // the price of each further unit
    FIELD(int, sellable)            // number of rooms that are still free
    FIELDS(QString, rateCode, openTime)
    FIELD(Num, listOrder)
};

// The hourly price of a room type. Numbers of hours also have the type Money, because they have two decimals.
struct RoomDayuseDefine : OperationInfo
{
    Q_GADGET
    FIELDS(QString, rmType, rateCode)
    FIELDS(Money, baseHour, baseRate) // number of the first hours, and their price
    FIELDS(Money, unitHour, unitRate) // hours in each further unit, and its price
    FIELD(Money, maxHour)             // longest duration; 0 is unlimited
    FIELDS(QString, openTime, isHalt)
    FIELD(int, listOrder)
};

// A day use with its price. Not used by this program.
struct DayUseCheckDto : Record
{
    Q_GADGET
    Q_CLASSINFO("package", "com.ostrel.dto")
    FIELDS(QString, accnt, name, rmno, rsvClass)
    FIELDS(QDateTime, arr, dep)
    FIELDS(QString, rmType, sta, masterId, rsvId, remark, rate, charge, addRoomNum)
    PART(RoomDayuseDefine, roomDayuseDefine)
};

// The number of rooms by which a room type may be overbooked in a period. Also the criteria to search such limits.
struct RsvLimitQueryDto : Record
{
    Q_GADGET
    Q_CLASSINFO("package", "com.ostrel.dto")
    FIELDS(QDateTime, startDate, endDate)
    FIELD(QString, day) // weekdays, separated by commas: "1,7" is Sunday and Saturday
    FIELDS(QString, roomClass, roomType, overBookingNum)
};

// The numbers of rooms by which each room type and the whole hotel may be overbooked.
struct RmtypeControlNumDto : BaseEntity
{
    Q_GADGET
    Q_CLASSINFO("package", "com.ostrel.dto")
    FIELD(QList<RoomType>, roomTypes)
    FIELD(QString, isRoomGlobleControl)   // "T" if there is a limit for the whole hotel
    FIELD(QString, roomGlobleOverbookNum) // this limit
};
