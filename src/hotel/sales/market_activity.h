#pragma once

#include "base/entity.h"
#include "local/codes/fields.h"

// A promotion of the hotel group, which hotels sign up for.
struct MarketActivity : OperationInfo
{
    Q_GADGET
    FIELDS(QString, , code, codeGroup, descript)
    FIELD(QString, category) // "0" offline, "1" online, "2" both
    FIELD(QString, remark)
    FIELDS(QDateTime, , beginDatetime, endDatetime)
    FIELDS(QString, , hotelCalendar, channels, hotels, groupTotal, hotelLimit)
    FIELDS(QString, , hotelUpperLimitPer, hotelLowerLimitPer) // of a hotel's rooms, for the quota of a day
    FIELDS(QString, , rateCat, rateCode, isGroup)
    FIELD(QString, sta) // "R" until it is audited
    FIELDS(QString, , src, market, channel, canSignUp, tag, flag, listOrder, memberLevel)
    FIELD(QString, canEditLimit) // "F" when a hotel may not change its quota
    FIELD(QString, grpArId)
};

struct MarketActivityAuditedDto : MarketActivity
{
    Q_GADGET
    Q_CLASSINFO("package", "com.ostrel.dto")
    FIELD(bool, signUp)
};

// What a hotel sells of an activity on the weekdays of a period: how its price is changed, how many rooms, and whether
// it is open. 0 is Sunday; what is not set stays null.
struct MarketActivityHotelLimit : OperationInfo
{
    Q_GADGET
    FIELD(QString, activityCode)
    FIELDS(QDateTime, , activityBeginDatetime, activityEndDatetime)
    FIELD(QString, rmtypes)
    FIELDS(QString, , w1, w2, w3, w4, w5, w6, w0)
    FIELDS(QString, , w1Value, w2Value, w3Value, w4Value, w5Value, w6Value, w0Value)
    FIELDS(QString, , w1Num, w2Num, w3Num, w4Num, w5Num, w6Num, w0Num)
    FIELDS(QString, , w1Open, w2Open, w3Open, w4Open, w5Open, w6Open, w0Open)
};

// The same for a group of activities.
struct MarketActivityCodegroupLimit : OperationInfo
{
    Q_GADGET
    FIELDS(QString, , codeGroup, rmtypes)
    FIELDS(QDateTime, , beginDatetime, endDatetime)
    FIELDS(QString, , w0Open, w1Open, w2Open, w3Open, w4Open, w5Open, w6Open)
    FIELDS(QString, , w0Num, w1Num, w2Num, w3Num, w4Num, w5Num, w6Num)
};
