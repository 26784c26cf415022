#include "hotel/member/member_service.h"

void FMemberFacadeService::findHolder(const QString &cardNo, const Reply<VipGuestInfoDto> &found)
{
    MemberQueryDto query;
    query.cardNo = cardNo;
    listByMemberQueryDto({}, {}, query, {found, [found](const QList<VipGuestInfoDto> &members) {
                                             if (!members.isEmpty())
                                                 found(members.first());
                                         }});
}
