#pragma once

#include "hotel/member/member.h"
#include "hotel/stay/stay_query.h"
#include "remote/remote.h"

namespace FMemberFacadeService {
inline constexpr auto destination = "memberFacadeService";
// The ids of the hotel stay empty.
inline constexpr Remote<QList<VipGuestInfoDto>(QVariant, QVariant, MemberQueryDto)> listByMemberQueryDto{
    destination, "listByMemberQueryDto", NoMask};
} // namespace FMemberFacadeService

// What the level of a card grants has names such as "RateCode"; `isSelf` is "T" for its holder and "F" for others.
namespace CardFacadeService {
inline constexpr auto destination = "cardFacadeService";
inline constexpr Remote<std::optional<MemberWithCardDto>(QString cardNo, QString f)> findPersonWithCardByCardNo{
    destination, "findPersonWithCardByCardNo"};
inline constexpr Remote<std::optional<CardBase>(Num innerCardNo)> findCardBaseById{destination, "findCardBaseById"};
inline constexpr Remote<QString(Num group, Num innerCardNo, QString item, QString isSelf)>
    findCardExtraByTypeAndLevelByCardId{destination, "findCardExtraByTypeAndLevelByCardId"};
inline constexpr Remote<QString(QString innerCardNo, QString item, QString isSelf)> getExtraItemByCardId{
    destination, "getExtraItemByCardId"};
// Yes or no for each card: it is linked to an account of the type, such as "WEIXIN".
inline constexpr Remote<QVariantList(Num group, QVariantList cardNos, QString accountType)>
    isExistMemberOpenByMemberIds{destination, "isExistMemberOpenByMemberIds"};
} // namespace CardFacadeService
