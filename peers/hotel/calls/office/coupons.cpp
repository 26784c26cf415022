#include "practice_hotel.h"

#include "hotel/member/coupon.h"

// The practice hotel simulates the hotel's server for tests.
//
// In SQL statements, names such as ACTIVE stand for codes: see sql_codes.h.

namespace {

// Creates `count` coupons of a type. `buyer` contains the fields of the coupon that name the card and its owner.
void sellCoupons(Call &call, const QString &code, int count, const QVariantMap &buyer)
{
    const auto types =
        call.database.queryRowsWithFieldNames("select * from coupon_type where code = ? and is_halt = 'F'", {code});
    if (types.isEmpty())
        throw CallRejected{call.localized("此类型优惠券已停用", "This type of coupon is inactive")};
    const auto &type = types.first();
    const auto *nameField = call.locale.startsWith("zh") ? "descript" : "descriptEn";
    for (int i = 0; i < count; ++i) {
        auto coupon = buyer;
        coupon.insert({{"couponCode", code},
                       {"couponName", value(type, nameField)},
                       // For example "C90001".
                       {"couponNo", call.database.queryValue("select 'C' || (90001 + count(*)) from coupon")},
                       {"eDate", call.hotel.businessDate().addDays(value(type, "days").toInt())}});
        call.database.upsert("coupon", coupon);
    }
}

void sellCouponPack(Call &call, Ignored, Ignored, const QVariant &card, const QString &pack, const QString &mobile,
                    const QString &email)
{
    const auto details = call.database.queryRowsWithFieldNames(
        "select * from coupon_pack_detail where coupon_pack_code = ? and is_halt = 'F'", {pack});
    for (const auto &detail : details)
        sellCoupons(call, value(detail, "couponCode").toString(), value(detail, "quantity").toInt(),
                    // A coupon refers to the card's inner number, not to its id.
                    {{"cardId", value(card, "innerCardNo").toString().toLongLong()},
                     {"saleCardNo", value(card, "cardNo").toString()},
                     {"saleCardMobile", mobile},
                     {"saleCardEmail", email}});
}

void useCoupons(Call &call, Ignored, Ignored, const QStringList &coupons, Ignored, Ignored, const QString &rmtype,
                const QString &ratecode)
{
    // Coupons for room charges ("RM") can only be used with a room.
    const bool hasRoom = !rmtype.isEmpty() && !ratecode.isEmpty();
    for (const auto &number : coupons)
        if (!call.database.queryBool("select 1 from coupon "
                                     "where coupon_no = ?1 and sta = ACTIVE and date(e_date) >= date(?2) and "
                                     "    (?3 or suit_cashier_point <> 'RM')",
                                     {number, call.hotel.businessDate(), hasRoom}))
            throw CallRejected{call.localized("电子券不可用：", "This coupon can't be used: ") + number};
    // "U" is the state of a used coupon.
    for (const auto &number : coupons)
        call.database.run(
            "update coupon set sta = 'U', used = now(), use_hotel_code = (select code from hotel where id = ?) "
            "where coupon_no = ?",
            {hotelId, number});
}

// Returns the coupons that couldn't be released. There are none in the practice hotel.
QVariantList undoCouponUses(Call &call, Ignored, Ignored, const QVariantList &ids)
{
    for (const auto &id : ids)
        call.database.run("update coupon set sta = ACTIVE, used = null, use_hotel_code = null "
                          "where id = ? and sta = 'U'",
                          {id.toDouble()});
    return {};
}

// Returns the valid coupons of a member, or the former ones if `isFormer` is 1. `owner` is the id of the member if
// `ownerKind` is 1, and that of a card if it is 2.
Container listCouponsOfMember(Call &call, Ignored, const QString &owner, int ownerKind, int isFormer,
                              const QString &sta, const QString &code, const QString &page, const QString &size)
{
    const bool isOwnerMember = ownerKind == 1; // then ?1 is compared with member_id, otherwise with inner_card_no
    const auto coupons = call.database.queryRowsWithFieldNames(
        "with own_card as ("
        "    select inner_card_no from member_card where ?1 = iif(?2, member_id, inner_card_no)), "
        "selected_coupon as ("
        "    select *, sta <> ACTIVE as is_former from coupon where ?4 in ('', sta) and ?5 in ('', coupon_code)) "
        "select id, coupon_no as no, coupon_code, coupon_name, sta, sale_card_no, e_date "
        "from selected_coupon "
        "where card_id in own_card and is_former = ?3 "
        "order by id desc",
        {owner.toLongLong(), isOwnerMember, isFormer, sta.isNull() ? "" : sta, code.isNull() ? "" : code});
    Container answer;
    answer.totalRows = int(coupons.size());
    const int pageNumber = std::max(1, page.toInt()), pageSize = size.toInt();
    answer.results = coupons.mid((pageNumber - 1) * pageSize, pageSize);
    return answer;
}

} // namespace

CallHandlers couponCallHandlers()
{
    return {
        {"couponFacadeService.findCouponDetailByMerMemberId", listCouponsOfMember},
        {"couponFacadeService.findCouponInfoDtoByCouponId",
         [](Call &call, const QVariant &id) {
             CouponInfoDto info;
             // A Coupon is a type of coupon, not a single one.
             info.coupon = toRecord<Coupon>(
                 call.database.queryRowWithFieldNames("select * from coupon_type where id = ?", {id.toDouble()}));
             return info;
         }},
        {"couponFacadeService.findCouponPacksById", returnRow("select * from coupon_pack where id = ?1")},
        {"couponFacadeService.saveCouponSales",
         [](Call &call, const CouponSalesDto &sale) {
             const auto card =
                 call.database.queryValue("select inner_card_no from member_card where card_no = ?", {sale.cardNo});
             sellCoupons(call, sale.couponCode, sale.num.toInt(),
                         {{"cardId", card},
                          {"saleCardNo", sale.cardNo},
                          {"saleCardMobile", sale.mobile},
                          {"saleCardEmail", sale.email}});
         }},
        {"couponFacadeService.saveSalesCouponPacksPromotion", sellCouponPack},
        {"couponFacadeService.saveCouponUse", useCoupons},
        {"couponFacadeService.saveCancelCouponUse", undoCouponUses},
    };
}
