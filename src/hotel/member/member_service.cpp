#include "hotel/member/member_service.h"

void FMemberFacadeService::fetchCardHolder(const QString &cardNo, const Callback<VipGuestInfoDto> &found)
{
    MemberQueryDto query;
    query.cardNo = cardNo;
    // The query has an empty ID number. Some servers therefore also return all members without one.
    const auto passHolder = [found, cardNo](const QList<VipGuestInfoDto> &members) {
        for (const auto &member : members)
            if (member.cardNo.compare(cardNo, Qt::CaseInsensitive) == 0)
                return found(member);
        // The card has no holder, so `found` isn't called.
    };
    listByMemberQueryDto(query, {found.owner(), passHolder});
}
