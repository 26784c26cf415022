#include "hotel/member/coupon.h"

#include "base/date_utils.h"
#include "base/text/language.h"

#include "moc_coupon.cpp"

RECORDS(Coupon, CouponInfoDto, CouponPacks, CouponSalesDto)

static constexpr QLatin1String validCouponSta{"I"}, usedCouponSta{"U"};

static QString fieldText(const QVariant &coupon, const char *field) { return value(coupon, field).toString(); }

QString CouponRules::couponUseError(const QVariantList &coupons, const QDateTime &now)
{
    if (coupons.isEmpty())
        return Language::text("coupon_select");
    const auto &first = coupons.first();
    for (const auto &coupon : coupons) {
        if (fieldText(coupon, "sta") != validCouponSta)
            return Language::text("coupon_not_usable");
        const auto end = value(coupon, "e_date").toDateTime();
        if (end.isValid() && DateUtils::dateCompare(now, end) > 0)
            return Language::text("coupon_expired");
        const bool topsUpCard = fieldText(coupon, "isPayCard") == u'T';
        if (topsUpCard) // isn't supported: the request can't say which card to top up
            return Language::text("coupon_tops_up");
        const bool givesDiscount = fieldText(coupon, "isDis") == u'T';
        if (givesDiscount && coupons.size() > 1)
            return Language::text("coupon_discount_alone");
        // All coupons are used with one request, which contains only one type and one buyer.
        if (fieldText(coupon, "coupon_code") != fieldText(first, "coupon_code"))
            return Language::text("coupon_one_type");
        if (fieldText(coupon, "sale_card_no") != fieldText(first, "sale_card_no"))
            return Language::text("coupon_one_buyer");
    }
    return {};
}

QString CouponRules::couponUseCancellationError(const QVariantList &coupons, const CancellationContext &context)
{
    if (coupons.isEmpty())
        return Language::text("coupon_select_use");
    for (const auto &coupon : coupons) {
        if (fieldText(coupon, "sta") != usedCouponSta)
            return Language::text("coupon_not_used");
        if (!context.hotelCode.isEmpty() && fieldText(coupon, "use_hotel_code") != context.hotelCode)
            return Language::text("coupon_other_hotel");
        const bool wasUsedToday = DateUtils::dateEquals(value(coupon, "use_date").toDateTime(), context.now);
        if (!wasUsedToday && !context.canCancelAnyDay)
            return Language::text("coupon_used_earlier");
        const bool isUsedForStay = value(coupon, "use_master_id").toDouble() > 0;
        if (isUsedForStay)
            return Language::text("coupon_on_stay"); // "The coupon was used on a stay. Undo it there."
    }
    return {};
}
