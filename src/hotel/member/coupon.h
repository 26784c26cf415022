#pragma once

#include "base/entity.h"
#include "base/record.h"

// A type of coupon that the hotel group sells. `isHalt` is "T" if it isn't sold any more.
struct Coupon : OperationInfo
{
    Q_GADGET
    FIELDS(QString, code, descript, descriptEn, isHalt)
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
    FIELDS(QString, code, descript, descriptEn, isHalt)
};

// A sale of `num` coupons. This program doesn't set saleType, basicValue, couponSourceType, couponSourceId, sDate and
// eDate.
struct CouponSalesDto : BaseDto
{
    Q_GADGET
    FIELDS(QString, cardNo, num, saleType, couponCode, mobile, email, basicValue, couponSourceType, couponSourceId)
    FIELDS(QDateTime, sDate, eDate)
    FIELDS(Num, hotelGroupId, saleHotelId)
};

// Checks for selected rows of the coupon list.
namespace CouponRules {

// The data that decides whether the use of a coupon can be cancelled.
struct CancellationContext
{
    QString hotelCode; // empty if the user is logged in to the group, not to a hotel
    QDateTime now;
    bool canCancelAnyDay = false;
};

// couponUseError() returns an error text if the coupons can't be used together, and couponUseCancellationError() if
// their use can't be cancelled. Both return an empty text if there is no error.
QString couponUseError(const QVariantList &coupons, const QDateTime &now);
QString couponUseCancellationError(const QVariantList &coupons, const CancellationContext &context);

} // namespace CouponRules
