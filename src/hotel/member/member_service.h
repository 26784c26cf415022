#pragma once

#include "hotel/member/coupon.h"
#include "hotel/member/member.h"
#include "hotel/stay/stay_query.h"
#include "remote/remote.h"

struct MasterGuest;

namespace FMemberFacadeService {
inline constexpr auto destination = "memberFacadeService";
// The server expects nulls here instead of the ids of the group and the hotel.
inline constexpr Remote<QList<VipGuestInfoDto>(NullHotelIds, MemberQueryDto)> listByMemberQueryDto{
    destination, "listByMemberQueryDto", NoBusyMask};
// The same request, but the window shows that it is busy. For users who wait for the result.
inline constexpr decltype(listByMemberQueryDto) listByMemberQueryDtoWithBusyMask{destination, "listByMemberQueryDto"};
// Registers a member and creates a card. The reply contains the card as "CardBase". Call this through NewMember, which
// avoids duplicates.
inline constexpr Remote<QVariantMap(HotelIds, MasterGuest, QString cardType, QString cardLevel, QString src,
                                    QString salesman)>
    registerMember{destination, "registerMember"};
// Calls `found` only if the card has a holder.
void fetchCardHolder(const QString &cardNo, const Callback<VipGuestInfoDto> &found);
} // namespace FMemberFacadeService

// Member cards and their benefits. `innerCardNo` is the internal number of a card, which some methods call its id.
// `item` is a benefit such as "RateCode". `isSelf` is "T" for the card's holder, and "F" for other guests, who may get
// fewer benefits.
namespace CardFacadeService {
inline constexpr auto destination = "cardFacadeService";
inline constexpr Remote<std::optional<MemberWithCardDto>(QString cardNo, QString alwaysF)> findPersonWithCardByCardNo{
    destination, "findPersonWithCardByCardNo"};
inline void fetchCardAndHolder(const QString &cardNo, const Callback<std::optional<MemberWithCardDto>> &found,
                               const Callback<Fault> &failed = {})
{
    const QString alwaysF("F");
    findPersonWithCardByCardNo(cardNo, alwaysF, found, failed);
}
inline constexpr Remote<std::optional<CardBase>(Num innerCardNo)> findCardBaseById{destination, "findCardBaseById"};
inline constexpr Remote<std::optional<CardInfoDto>(QString innerCardNo)> findCardInfoDtoByInnerCardNo{
    destination, "findCardInfoDtoByCardId"};
// These two requests do the same: they return the values of a benefit, separated by ",".
inline constexpr Remote<QString(Num group, Num innerCardNo, QString item, QString isSelf)>
    findCardExtraByTypeAndLevelByCardId{destination, "findCardExtraByTypeAndLevelByCardId"};
inline constexpr Remote<QString(QString innerCardNo, QString item, QString isSelf)> getExtraItemByCardId{
    destination, "getExtraItemByCardId"};
// Whether `payCode` is the member's payment code, which some hotels ask for instead of the card's password. `Writes`
// prevents that the call is automatically sent again.
inline constexpr Remote<bool(Num member, QString payCode)> findAndCheckCardPayCodeByMemberId{
    destination, "findAndCheckCardPayCodeByMemberId", Writes};
// Applies for a silver card (misspelled) in the external member system of the hotel's group.
inline constexpr Remote<void(MasterGuest)> vqApplySliverCard{destination, "vqApplySliverCard"};
// Returns for each card whether it is linked to an account of the type, such as "WEIXIN". In spite of the method's
// name, the server expects card numbers.
inline constexpr Remote<QVariantList(Num group, QVariantList cardNos, QString accountType)>
    isExistMemberOpenByMemberIds{destination, "isExistMemberOpenByMemberIds"};
} // namespace CardFacadeService

// Each QString or QVariant without a name is always empty.
namespace CouponFacadeService {
inline constexpr auto destination = "couponFacadeService";
// `kind` is 1 for a member's coupons and 2 for a card's. `history` is 0 for valid and 1 for former coupons. Pages count
// from 1.
inline constexpr Remote<Container(Num group, QString owner, int kind, int history, QString sta, QString code,
                                  QString page, QString size)>
    findCouponDetailByMerMemberId{destination, "findCouponDetailByMerMemberId"};
inline constexpr Remote<void(HotelIds, QStringList coupons, QString code, QString cardNo, QString rmtype,
                             QString ratecode, TextOrNull day, QString remark, QString, QString, QString how)>
    saveCouponUse{destination, "saveCouponUse"}; // `how` is always "BACKUSE"
// Returns the coupons that the stay still uses.
inline constexpr Remote<QVariantList(HotelIds, QVariantList coupons, QString remark, QString crsNo)>
    saveCancelCouponUse{destination, "saveCancelCouponUse"};
inline constexpr Remote<std::optional<CouponInfoDto>(QVariant id)> findCouponInfoDtoByCouponId{
    destination, "findCouponInfoDtoByCouponId"};
inline constexpr Remote<std::optional<CouponPacks>(QVariant id)> findCouponPacksById{destination,
                                                                                     "findCouponPacksById"};
// The server expects two flags whose meaning isn't known.
inline constexpr Remote<void(CouponSalesDto, bool alwaysTrue, bool alsoAlwaysTrue)> saveCouponSales{destination,
                                                                                                    "saveCouponSales"};
// `card` may be null; `isMember` tells whether it is set. `scene` is always "CP_SALE".
inline constexpr Remote<void(HotelIds, QVariant card, QString pack, QString mobile, QString email, QVariant, QVariant,
                             QVariant basicValue, bool isMember, QString alwaysF, QString scene, QString name, QString,
                             QString)>
    saveSalesCouponPacksPromotion{destination, "saveSalesCouponPacksPromotion"};
} // namespace CouponFacadeService
