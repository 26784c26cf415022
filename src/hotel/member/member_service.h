#pragma once

#include "hotel/member/coupon.h"
#include "hotel/member/member.h"
#include "hotel/stay/stay_query.h"
#include "remote/remote.h"

struct MasterGuest;

namespace FMemberFacadeService {
inline constexpr auto destination = "memberFacadeService";
// The ids of the hotel stay empty.
inline constexpr Remote<QList<VipGuestInfoDto>(QVariant, QVariant, MemberQueryDto)> listByMemberQueryDto{
    destination, "listByMemberQueryDto", NoBusyMask};
// With a card of that type and level, which the answer has under "CardBase". NewMember sends it once.
inline constexpr Remote<QVariantMap(HotelIds, MasterGuest, QString cardType, QString cardLevel, QString src,
                                    QString salesman)>
    registerMember{destination, "registerMember", Writes};
// The holder of a card, if there is one.
void findCardHolder(const QString &cardNo, const Callback<VipGuestInfoDto> &found);
} // namespace FMemberFacadeService

// What the level of a card grants has names such as "RateCode"; `isSelf` is "T" for its holder and "F" for others.
namespace CardFacadeService {
inline constexpr auto destination = "cardFacadeService";
inline constexpr Remote<std::optional<MemberWithCardDto>(QString cardNo, QString f)> findPersonWithCardByCardNo{
    destination, "findPersonWithCardByCardNo"};
inline constexpr Remote<std::optional<CardBase>(Num innerCardNo)> findCardBaseById{destination, "findCardBaseById"};
inline constexpr Remote<std::optional<CardInfoDto>(QString innerCardNo)> findCardInfoDtoByInnerCardNo{
    destination, "findCardInfoDtoByCardId"};
inline constexpr Remote<QString(Num group, Num innerCardNo, QString item, QString isSelf)>
    findCardExtraByTypeAndLevelByCardId{destination, "findCardExtraByTypeAndLevelByCardId"};
inline constexpr Remote<QString(QString innerCardNo, QString item, QString isSelf)> getExtraItemByCardId{
    destination, "getExtraItemByCardId"};
inline constexpr Remote<bool(Num member, QString payCode)> findAndCheckCardPayCodeByMemberId{
    destination, "findAndCheckCardPayCodeByMemberId", Writes};
// Asks the outside member system of the hotel's group for a card.
inline constexpr Remote<void(MasterGuest)> vqApplySliverCard{destination, "vqApplySliverCard"};
// Yes or no for each card: it is linked to an account of the type, such as "WEIXIN".
inline constexpr Remote<QVariantList(Num group, QVariantList cardNos, QString accountType)>
    isExistMemberOpenByMemberIds{destination, "isExistMemberOpenByMemberIds"};
} // namespace CardFacadeService

// Coupons of members; their rows have no type.
namespace CouponFacadeService {
inline constexpr auto destination = "couponFacadeService";
// By a member (1) or card (2), those that count (0) or did (1). Pages count from 1.
inline constexpr Remote<Container(Num group, QString owner, int kind, int history, QString sta, QString code,
                                  QString page, QString size)>
    findCouponDetailByMerMemberId{destination, "findCouponDetailByMerMemberId"};
inline constexpr Remote<void(HotelIds, QStringList coupons, QString code, QString cardNo, QString rmtype,
                             QString ratecode, TextOrNull day, QString remark, QString, QString, QString how)>
    saveCouponUse{destination, "saveCouponUse"}; // "BACKUSE"
// Answers the uses that are left on the stay.
inline constexpr Remote<QVariantList(HotelIds, QVariantList coupons, QString remark, QString crsNo)>
    saveCancelCouponUse{destination, "saveCancelCouponUse", Writes};
inline constexpr Remote<std::optional<CouponInfoDto>(QVariant id)> findCouponInfoDtoByCouponId{
    destination, "findCouponInfoDtoByCouponId"};
inline constexpr Remote<std::optional<CouponPacks>(QVariant id)> findCouponPacksById{destination,
                                                                                     "findCouponPacksById"};
inline constexpr Remote<void(CouponSalesDto, bool, bool)> saveCouponSales{destination, "saveCouponSales", Writes};
// The card may be null. Then: whether there is one, "F", "CP_SALE" and its name.
inline constexpr Remote<void(HotelIds, QVariant card, QString pack, QString mobile, QString email, QVariant, QVariant,
                             QVariant basicValue, bool isMember, QString, QString scene, QString name, QString,
                             QString)>
    saveSalesCouponPacksPromotion{destination, "saveSalesCouponPacksPromotion", Writes};
} // namespace CouponFacadeService
