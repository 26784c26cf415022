#pragma once

#include "base/entity.h"
#include "base/record.h"

// A promotion of the hotel group that hotels can sign up for.
struct MarketActivity : OperationInfo
{
    Q_GADGET
    FIELD(QString, code)
    FIELD(QString, codeGroup) // group of promotions that share a quota; empty if it belongs to none
    FIELD(QString, descript)
    FIELD(QString, category)
    static constexpr QLatin1String Offline{"0"}, Online{"1"}, OfflineAndOnline{"2"}; // values of `category`
    FIELD(QString, remark)
    FIELDS(QDateTime, beginDatetime, endDatetime)
    FIELDS(QString, hotelCalendar, channels, hotels, groupTotal, hotelLimit) // not used by this program
    // Limits for the number of rooms that a hotel can offer each day, as shares of all its rooms.
    FIELDS(QString, hotelUpperLimitPer, hotelLowerLimitPer)
    FIELDS(QString, rateCat, rateCode, isGroup)
    static constexpr QLatin1String WaitingForApproval{"R"}; // a value of `sta`
    FIELD(QString, sta)
    FIELDS(QString, src, market, channel)
    FIELD(QString, canSignUp) // "T" as long as hotels can sign up, or cancel
    FIELDS(QString, tag, flag, listOrder, memberLevel)
    FIELD(QString, canEditLimit) // "F" if hotels can't change their quota; they can if it is empty
    FIELD(QString, grpArId)      // this program never sends it
};

// A promotion as a hotel sees it. `signUp`: the hotel has signed up for it.
struct MarketActivityAuditedDto : MarketActivity
{
    Q_GADGET
    Q_CLASSINFO("package", "com.ostrel.dto")
    FIELD(bool, signUp)
};

// The number of rooms that a hotel offers in a promotion on each weekday. The digit in a field's name is the weekday,
// from 0 for Sunday to 6 for Saturday. For example, `w1Num` is the number of rooms on Mondays, and `w1Open` is "T" if
// they can be sold. `w1` and `w1Value` change the price: "*" and "0.9" reduce it by 10 %. If a weekday has no quota,
// its fields are null.
struct MarketActivityHotelLimit : OperationInfo
{
    Q_GADGET
    FIELD(QString, activityCode)
    FIELDS(QDateTime, activityBeginDatetime, activityEndDatetime)
    FIELD(QString, rmtypes)
    FIELDS(QString, w1, w2, w3, w4, w5, w6, w0)
    FIELDS(QString, w1Value, w2Value, w3Value, w4Value, w5Value, w6Value, w0Value)
    FIELDS(QString, w1Num, w2Num, w3Num, w4Num, w5Num, w6Num, w0Num)
    FIELDS(QString, w1Open, w2Open, w3Open, w4Open, w5Open, w6Open, w0Open)
};

// The number of rooms that a hotel offers in a group of promotions on each weekday. The fields have the same meaning as
// in MarketActivityHotelLimit.
struct MarketActivityCodegroupLimit : OperationInfo
{
    Q_GADGET
    FIELDS(QString, codeGroup, rmtypes)
    FIELDS(QDateTime, beginDatetime, endDatetime)
    FIELDS(QString, w0Open, w1Open, w2Open, w3Open, w4Open, w5Open, w6Open)
    FIELDS(QString, w0Num, w1Num, w2Num, w3Num, w4Num, w5Num, w6Num)
};
