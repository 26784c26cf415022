#include "hotel/stay/stay_query.h"

#include "moc_stay_query.cpp"

RECORDS(MasterQueryDto, CRSQueryDto, ResrvListDto, VipGuestInfoDto, CodeRuleDto, MetaOtaDto, CodeRsvType,
        RsvSrcQueryDto, LastLeaveDto)
