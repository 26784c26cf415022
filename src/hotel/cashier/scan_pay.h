#pragma once

#include "base/entity.h"
#include "local/codes/fields.h"

// What two calls of the folio carry that the hotel offers, and that nothing here makes yet.
struct ScanPayParamDto : Record
{
    Q_GADGET
    Q_CLASSINFO("package", "com.ostrel.dto")
    FIELD(QString, refundNum)
};

// A coupon of the member system that some hotel groups have.
struct QvldCouponDto : Record
{
    Q_GADGET
    Q_CLASSINFO("package", "com.ostrel.dto")
    FIELDS(QString, , couponId, couponCheckCode, couponName, couponType, couponTypeName, couponDiscountFee,
           suitHotelCode, suitHotelDescript, suitRoomType, suitRoomTypeDes, validDateInfo, useTimeBegin, useTimeEnd)
};
