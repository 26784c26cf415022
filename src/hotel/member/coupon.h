#pragma once

#include "base/entity.h"
#include "local/codes/fields.h"

// A type of coupon that the hotel group sells.
struct Coupon : OperationInfo
{
    Q_GADGET
    FIELDS(QString, , code, descript, descriptEn, isHalt)
};

struct CouponInfoDto : BaseDto
{
    Q_GADGET
    FIELD(Coupon, coupon)
    FIELD(QVariant, couponWechatInfo)
};

// Several coupons that are sold together.
struct CouponPacks : OperationInfo
{
    Q_GADGET
    FIELDS(QString, , code, descript, descriptEn, isHalt)
};

struct CouponSalesDto : BaseDto
{
    Q_GADGET
    FIELDS(QString, , cardNo, num, saleType, couponCode, mobile, email, basicValue, couponSourceType, couponSourceId)
    FIELDS(QDateTime, , sDate, eDate)
    FIELDS(Num, , hotelGroupId, saleHotelId)
};

// Rows of the list of coupons.
namespace CouponRules {

// Who wants to take back a use, and where.
struct CancellationContext
{
    QString hotelCode; // empty for a login of the group
    QDateTime now;
    bool canCancelAnyDay = false;
};

// Why these can't be used together, or at all; nothing when they can.
QString useError(const QVariantList &coupons, const QDateTime &now);
QString cancelUseError(const QVariantList &coupons, const CancellationContext &desk);

} // namespace CouponRules
