#include "hotel/room/room.h"

#include "moc_room.cpp"

RECORDS(RoomNo, RoomFloor, RoomStaClass, RealTimeRoomSta, RealTimeRoomStaPag, RoomInfoDto, RoomDailyDto,
        RoomStaQueryDto, RoomStaOSQueryDto, RoomQueryDto, RoomOccQueryDto, RoomItemDto, RoomToopTip, HouseStatusDto)
