#include "hotel/member/coupon.h"

#include "base/date_utils.h"
#include "base/text/language.h"

#include "moc_coupon.cpp"

RECORDS(Coupon, CouponInfoDto, CouponPacks, CouponSalesDto)

static QString text(const QVariant &coupon, const char *field) { return value(coupon, field).toString(); }

QString CouponRules::useError(const QVariantList &coupons, const QDateTime &now)
{
    if (coupons.isEmpty())
        return Language::text("coupon_select");
    const auto &first = coupons.first();
    for (const auto &coupon : coupons) {
        if (text(coupon, "sta") != u'I')
            return Language::text("coupon_not_usable");
        const auto end = value(coupon, "e_date").toDateTime();
        if (end.isValid() && DateUtils::dateCompare(now, end) > 0)
            return Language::text("coupon_expired");
        // Such coupons top up a card, but the server call has no parameters for the card and its password.
        if (text(coupon, "isPayCard") == u'T')
            return Language::text("coupon_tops_up");
        if (coupons.size() > 1 && text(coupon, "isDis") == u'T')
            return Language::text("coupon_discount_alone");
        if (text(coupon, "coupon_code") != text(first, "coupon_code"))
            return Language::text("coupon_one_type");
        if (text(coupon, "sale_card_no") != text(first, "sale_card_no"))
            return Language::text("coupon_one_buyer");
    }
    return {};
}

QString CouponRules::cancelUseError(const QVariantList &coupons, const CancellationContext &context)
{
    if (coupons.isEmpty())
        return Language::text("coupon_select_use");
    for (const auto &coupon : coupons) {
        if (text(coupon, "sta") != u'U')
            return Language::text("coupon_not_used");
        if (!context.hotelCode.isEmpty() && text(coupon, "use_hotel_code") != context.hotelCode)
            return Language::text("coupon_other_hotel");
        if (!context.canCancelAnyDay &&
            DateUtils::dateCompare(value(coupon, "use_date").toDateTime(), context.now) != 0)
            return Language::text("coupon_used_earlier");
        if (value(coupon, "use_master_id").toDouble() > 0)
            return Language::text("coupon_on_stay");
    }
    return {};
}
