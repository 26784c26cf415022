#include "hotel/rate/rate.h"

#include "moc_rate.cpp"

RECORDS(RateQueryDto, CodeRatecode, CodeRatecodeDetail, Sdetail, CodeRatecodeDetailDtoS, RateCodeHourDto,
        RoomTypeHourDto, RoomDayuseDefine, DayUseCheckDto, RsvLimitQueryDto, RmtypeControlNumDto)
